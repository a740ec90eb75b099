#pragma once

#include "Engine/DataTable.h"
#include "GameplayTagContainer.h"
#include "MVVMViewModelBase.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "UObject/SoftObjectPtr.h"
#include "KRErrorHandlingSubsystem.generated.h"

class UKRPopupWidgetContent;
struct FGameplayEvent;

/** What the player is told about an error. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FErrorDescriptor : public FTableRowBase
{
	GENERATED_BODY()

	/** The gameplay events that this row describes. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Error" )
	FGameplayTagContainer ErrorTags;

	/** The content of the popup. Without a usable class, it is the default one of the UI settings. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Error" )
	TSoftClassPtr<UKRPopupWidgetContent> PopupClass;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Error" )
	FName ErrorCode;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Error" )
	FText ErrorCodeName;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Error" )
	FText ErrorDescription;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Error" )
	bool bShowPopup = false;

	/** For content; no code reads it. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Error" )
	bool bShowPopupInShippingBuild = false;
};

/** The view model of an error's popup. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRErrorDescriptor : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	UPROPERTY( BlueprintReadOnly, Category = "Error" )
	FName ErrorCode;

	UPROPERTY( BlueprintReadOnly, Category = "Error" )
	FText ErrorCodeName;

	UPROPERTY( BlueprintReadOnly, Category = "Error" )
	FText ErrorDescription;

	/** The text that came with the error. */
	UPROPERTY( BlueprintReadOnly, Category = "Error" )
	FString ErrorDetails;
};

/** Turns online errors into popups. They arrive as gameplay events, and the table in the UI settings says which of them the player sees. */
UCLASS()
class TESSELLARIS_API UKRErrorHandlingSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& collection ) override;

private:
	void HandleGameplayEvent( const FGameplayEvent& event );
	/** Returns the content of the error's popup, with its view model. Null if there is no player or no class to make it for. */
	UKRPopupWidgetContent* CreatePopupContent( const FErrorDescriptor& descriptor, const FGameplayEvent& event ) const;
};
