#pragma once

#include "GameFramework/HUD.h"
#include "SessionCreationInteractionHandler.h"
#include "UI/KRDebugOverlayWidget.h"
#include "KRHUDBase.generated.h"

class UKRBaseUI;

/** What the HUD of the game and that of the main menu have in common: the base UI, the offline session prompt, and the console commands of the debug overlay. */
UCLASS()
class TESSELLARIS_API AKRHUDBase : public AHUD, public ISessionCreationInteractionHandler
{
	GENERATED_BODY()

public:
	/** The base UI calls this when it is constructed. */
	void SetBaseUI( UKRBaseUI* baseUI ) { mBaseUI = baseUI; }
	/** Returns null until the base UI has been constructed. */
	UFUNCTION( BlueprintPure, Category = "UI" )
	UKRBaseUI* GetBaseUI() const { return mBaseUI; }

	/** Offers to create an offline session. Without a prompt class in the UI settings, tells the player and accepts for him at once. */
	void ShowSessionCreationFailurePopup( FOnOfflineSessionPromptResult delegate ) override;
	/** Removes all prompts, also the one that is shown. */
	void HideSessionCreationFailurePopup() override;

	/** Shows a page of the debug overlay, or hides the overlay if it shows that page already. */
	static void ToggleDebugOverlayWidget( UWorld* world, EDebugOverlayType type );

	UFUNCTION( Exec )
	void ToggleDebugOverlay() { ToggleDebugOverlayWidget( GetWorld(), EDebugOverlayType::DOT_Default ); }
	UFUNCTION( Exec )
	void ToggleStoryDebugOverlay() { ToggleDebugOverlayWidget( GetWorld(), EDebugOverlayType::DOT_Story ); }
	UFUNCTION( Exec )
	void ToggleOptionsDebugOverlay() { ToggleDebugOverlayWidget( GetWorld(), EDebugOverlayType::DOT_Options ); }
	UFUNCTION( Exec )
	void ToggleStatisticsDebugOverlay() { ToggleDebugOverlayWidget( GetWorld(), EDebugOverlayType::DOT_Statistics ); }
	UFUNCTION( Exec )
	void ToggleShoppingListDebugOverlay() { ToggleDebugOverlayWidget( GetWorld(), EDebugOverlayType::DOT_ShoppingList ); }
	UFUNCTION( Exec )
	void ToggleAdvancedGameSettingsDebugOverlay() { ToggleDebugOverlayWidget( GetWorld(), EDebugOverlayType::DOT_AdvancedGameSettings ); }
	UFUNCTION( Exec )
	void ToggleOnlineInfoDebugOverlay() { ToggleDebugOverlayWidget( GetWorld(), EDebugOverlayType::DOT_OnlineInfo ); }

	UFUNCTION( Exec )
	void QuickSwitchLanguage();

protected:
	UPROPERTY()
	TObjectPtr<UKRBaseUI> mBaseUI;
};
