#pragma once

#include "Blueprint/UserWidget.h"
#include "KRPlayerNameTagWidget.generated.h"

class AKRHUD;
class UTexture2D;

/** The name that floats above a player's body. Content draws it from the properties. It is hidden while the local player's HUD is. */
UCLASS()
class TESSELLARIS_API UKRPlayerNameTagWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;

	/** Stores the values, and tells content. */
	void UpdatePlayerData( const FString& name, FLinearColor color, bool isOnline, bool isCheckmarked );
	UFUNCTION( BlueprintImplementableEvent, Category = "Name Tag" )
	void OnPlayerDataUpdated();

	/** Follows the hidden mode of mCachedLocalHUD. */
	UFUNCTION()
	void OnHiddenHUDModeChanged( bool hideHUD );

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Name Tag" )
	FString mPlayerName;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Name Tag" )
	FLinearColor mPlayerColor = FLinearColor::White;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Name Tag" )
	bool mIsPlayerOnline = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Name Tag" )
	bool mIsPlayerCheckmarked = false;

	/** Takes the place of the usual icon. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Name Tag" )
	TObjectPtr<UTexture2D> mOverrideIcon;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Name Tag" )
	TObjectPtr<AKRHUD> mCachedLocalHUD;

	/** For content; no code reads it. */
	UPROPERTY( Transient, BlueprintReadWrite, Category = "Name Tag" )
	TObjectPtr<UTexture2D> mCachedIcon;
};
