#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "PlayerInput.generated.h"

/** Turns a player's keys into actions. */
UCLASS(Within=PlayerController, config=Input, transient)
class ENGINE_API UPlayerInput : public UObject
{
	GENERATED_BODY()
};
