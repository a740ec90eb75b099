#pragma once

#include "Components/ActorComponent.h"
#include "GameplayEventsControllerComponent.generated.h"

/** Connects a player controller to the gameplay events. A shell: no event travels through it. */
UCLASS()
class GAMEPLAYEVENTS_API UGameplayEventsControllerComponent : public UActorComponent
{
	GENERATED_BODY()
};
