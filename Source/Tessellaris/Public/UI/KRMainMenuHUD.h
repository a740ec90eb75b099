#pragma once

#include "GameFramework/HUD.h"
#include "KRMainMenuHUD.generated.h"

/** The HUD of the main menu. */
// TODO(UI): the menu's widgets, and the game state that owns the frontend state component.
UCLASS()
class TESSELLARIS_API AKRMainMenuHUD : public AHUD
{
	GENERATED_BODY()

public:
	void Native_ShowMainMenu() { ShowMainMenu(); }

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Menu" )
	void ShowMainMenu();
};
