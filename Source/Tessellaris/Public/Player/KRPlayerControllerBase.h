#pragma once

#include "GameFramework/PlayerController.h"
#include "KRPlayerControllerBase.generated.h"

/** What the controllers of the game and of its menus have in common. */
UCLASS()
class TESSELLARIS_API AKRPlayerControllerBase : public APlayerController
{
	GENERATED_BODY()
};
