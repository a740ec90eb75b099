#pragma once

#include "UI/KRHUDBase.h"
#include "KRMainMenuHUD.generated.h"

/** The HUD of the main menu. */
// TODO(UI): the menu's widgets, and the game state that owns the frontend state component.
UCLASS()
class TESSELLARIS_API AKRMainMenuHUD : public AKRHUDBase
{
	GENERATED_BODY()

public:
	void Native_ShowMainMenu() { ShowMainMenu(); }

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Menu" )
	void ShowMainMenu();
};
