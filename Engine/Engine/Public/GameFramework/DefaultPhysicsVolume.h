#pragma once

#include "GameFramework/PhysicsVolume.h"
#include "DefaultPhysicsVolume.generated.h"

/** Everywhere where no other volume is. */
UCLASS(notplaceable, transient, MinimalAPI)
class ENGINE_API ADefaultPhysicsVolume : public APhysicsVolume
{
	GENERATED_BODY()

public:
	ADefaultPhysicsVolume(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
