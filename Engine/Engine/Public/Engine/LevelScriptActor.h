#pragma once

#include "GameFramework/Actor.h"
#include "LevelScriptActor.generated.h"

/** The base of the actor that runs the script of a level. Maps have no scripts here, so no level has one. */
UCLASS(NotPlaceable)
class ENGINE_API ALevelScriptActor : public AActor
{
	GENERATED_BODY()
};
