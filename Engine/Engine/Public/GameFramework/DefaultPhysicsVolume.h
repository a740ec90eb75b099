#pragma once

#include "GameFramework/PhysicsVolume.h"
#include "DefaultPhysicsVolume.generated.h"

/** The physics volume that applies wherever no other one does. */
UCLASS(notplaceable, transient, MinimalAPI)
class ENGINE_API ADefaultPhysicsVolume : public APhysicsVolume
{
	GENERATED_BODY()

public:
	ADefaultPhysicsVolume(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
