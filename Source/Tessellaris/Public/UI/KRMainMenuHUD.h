#pragma once

#include "UI/KRHUDBase.h"
#include "KRMainMenuHUD.generated.h"

/** The HUD of the main menu. Content builds the menu. */
UCLASS()
class TESSELLARIS_API AKRMainMenuHUD : public AKRHUDBase
{
	GENERATED_BODY()

public:
	/** The frontend state component calls this when the player may choose. */
	void Native_ShowMainMenu() { ShowMainMenu(); }

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Menu" )
	void ShowMainMenu();
};
