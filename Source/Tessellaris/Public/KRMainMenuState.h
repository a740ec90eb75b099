#pragma once

#include "GameFramework/GameState.h"
#include "KRMainMenuState.generated.h"

class UKRFrontendStateComponent;

/** The game state of the main menu. It owns the component that leads the player from the start of the program to the menu. */
UCLASS()
class TESSELLARIS_API AKRMainMenuState : public AGameState
{
	GENERATED_BODY()

public:
	AKRMainMenuState();

private:
	UPROPERTY( VisibleAnywhere, Category = "Menu" )
	TObjectPtr<UKRFrontendStateComponent> mFrontendState;
};
