#pragma once

#include "GameFramework/PlayerController.h"
#include "KRPlayerControllerBase.generated.h"

/** The base class of the player controllers of the game and of its menus. */
UCLASS()
class TESSELLARIS_API AKRPlayerControllerBase : public APlayerController
{
	GENERATED_BODY()

public:
	/** Returns the short name of the key with which the player uses objects. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	FText GetKeyNameForUseAction();
};
