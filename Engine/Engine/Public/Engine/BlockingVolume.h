/*
 * Adds only a constructor to AVolume, so what sets this volume apart is set there.
 */
#pragma once

#include "GameFramework/Volume.h"
#include "BlockingVolume.generated.h"

/** An invisible obstacle. */
UCLASS()
class ENGINE_API ABlockingVolume : public AVolume
{
	GENERATED_BODY()

public:
	ABlockingVolume(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
