#pragma once

#include "Blueprint/UserWidget.h"
#include "KRInteractWidget.generated.h"

/** The screen that opens when a player uses an object. */
UCLASS()
class TESSELLARIS_API UKRInteractWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	/** The object that the widget was opened for. */
	UPROPERTY( BlueprintReadOnly, Category = "UI" )
	TObjectPtr<UObject> mInteractObject;

	/** Whether the mouse buttons that are held count as released when the widget opens. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	bool mFlushMouseKeysOnOpen = false;

	/** Offers the widget a hotbar key. Returns whether the widget has consumed it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	bool OnShortcutPressed( int32 index );

	/** Offers the widget the ping key. Returns whether the widget has consumed it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	bool OnAttentionPingPressed();

	/** These two tell a radial menu that its entries have changed. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Radial Menu" )
	void ClearRadialMenuSelection();
	UFUNCTION( BlueprintImplementableEvent, Category = "Radial Menu" )
	void RefreshRadialMenuItems();

	/** These three tell which of the player's inputs are disabled while the widget is open. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mDisablePlayerActions = true;

	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mDisableBuildGunActions = true;

	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mDisablePlayerEquipmentManagement = true;
};
