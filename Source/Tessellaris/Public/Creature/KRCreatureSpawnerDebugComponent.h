#pragma once

#include "Components/ActorComponent.h"
#include "KRCreatureSpawnerDebugComponent.generated.h"

/** Marks a spawner for which an editor draws debug information. */
UCLASS()
class TESSELLARIS_API UKRCreatureSpawnerDebugComponent : public UActorComponent
{
	GENERATED_BODY()
};
