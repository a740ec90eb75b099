#pragma once

#include "GameFramework/PhysicsVolume.h"
#include "KRWaterVolume.generated.h"

/** Water to swim in and to pump. */
UCLASS()
class TESSELLARIS_API AKRWaterVolume : public APhysicsVolume
{
	GENERATED_BODY()
};
