#pragma once

#include "GameFramework/Actor.h"
#include "KRProximitySubsystem.generated.h"

/** Tells effects what is near the player. */
UCLASS()
class TESSELLARIS_API AKRProximitySubsystem : public AActor
{
	GENERATED_BODY()
};
