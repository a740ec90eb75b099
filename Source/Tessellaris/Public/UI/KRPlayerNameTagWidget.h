#pragma once

#include "Blueprint/UserWidget.h"
#include "KRPlayerNameTagWidget.generated.h"

/** The name that floats above a player's body. Content draws it from the properties. */
UCLASS()
class TESSELLARIS_API UKRPlayerNameTagWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintNativeEvent, Category = "Name Tag" )
	void UpdatePlayerData( const FString& name, FLinearColor color, bool isOnline, bool isCheckmarked );

	UPROPERTY( BlueprintReadOnly, Category = "Name Tag" )
	FString mPlayerName;

	UPROPERTY( BlueprintReadOnly, Category = "Name Tag" )
	FLinearColor mPlayerColor = FLinearColor::White;

	UPROPERTY( BlueprintReadOnly, Category = "Name Tag" )
	bool mIsOnline = false;

	UPROPERTY( BlueprintReadOnly, Category = "Name Tag" )
	bool mIsCheckmarked = false;
};
