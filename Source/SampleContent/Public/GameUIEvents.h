#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "UI/KRPopupData.h"
#include "GameUIEvents.generated.h"

class AKRHUD;
class UKRBaseUI;
class UKRGameUI;
class UKRInteractWidget;
class UKRPopupWidget;
class UNamedSlot;

/**
 * The bodies of the events that the HUD and the game UI answer. The game UI keeps its windows, popups and menus in widgets with the names that
 * these functions look for (Content/UI/GameUI.txt).
 */
UCLASS()
class SAMPLECONTENT_API UGameUIEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Opens a window for an object, unless one of its class is open for it. */
	UFUNCTION()
	static void OpenInteractUI( AKRHUD* hud, TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject );
	UFUNCTION()
	static void ToggleInteractWidget( UKRGameUI* gameUI, TSubclassOf<UKRInteractWidget> widgetToToggle, UObject* interactObject );

	UFUNCTION()
	static void PushWidget( UKRGameUI* gameUI, UKRInteractWidget* widget );
	UFUNCTION()
	static bool PopWidget( UKRGameUI* gameUI, UKRInteractWidget* widgetToRemove );
	UFUNCTION()
	static void PopAllWidgets( UKRGameUI* gameUI );

	/** The pause key also closes the pause menu. */
	UFUNCTION()
	static bool HandlePauseGamePressed( UKRGameUI* gameUI );
	UFUNCTION()
	static void ShowPauseMenu( UKRGameUI* gameUI );
	UFUNCTION()
	static void HidePauseMenu( UKRGameUI* gameUI );

	UFUNCTION()
	static UKRPopupWidget* CreatePopupWidget( UKRBaseUI* baseUI, FPopupData popupData );
	UFUNCTION()
	static void ClosePopup( UKRBaseUI* baseUI );

	/** Shows a text for some seconds, beside those that are already there. */
	UFUNCTION()
	static void ShowTextNotification( UKRGameUI* gameUI, const FText& text );

	UFUNCTION()
	static UNamedSlot* GetAudioMessageSlot( UKRGameUI* gameUI );
	UFUNCTION()
	static UNamedSlot* GetTutorialInfoSlot( UKRGameUI* gameUI );
	UFUNCTION()
	static void AddPawnHUD( UKRGameUI* gameUI, UUserWidget* newContent );
	UFUNCTION()
	static void RemovePawnHUD( UKRGameUI* gameUI );
};
