#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRErrorMessage.generated.h"

/** What the game does about an error. */
UENUM( BlueprintType )
enum class EErrorResponse : uint8
{
	ER_NonIntrusivePopup UMETA( DisplayName = "Non-intrusive popup" ),
	ER_SendToMainMenu UMETA( DisplayName = "Send to main menu" ),
	ER_Quit UMETA( DisplayName = "Quit" ),
};

/** One kind of error that a player is told about. Content derives a class for each; only their default objects are used. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRErrorMessage : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Error" )
	FText GetErrorMessage() const { return mErrorMessage; }

	UFUNCTION( BlueprintPure, Category = "Error" )
	EErrorResponse GetErrorResponse() const { return mErrorResponse; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Error" )
	FText mErrorMessage = FText::FromString( TEXT( "UNSET ERROR" ) );

	UPROPERTY( EditDefaultsOnly, Category = "Error" )
	EErrorResponse mErrorResponse = EErrorResponse::ER_NonIntrusivePopup;
};
