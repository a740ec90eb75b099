/*
 * Declares the concrete landscape actor, which adds only a constructor to the abstract proxy that
 * owns the ground.
 */
#pragma once

#include "LandscapeProxy.h"
#include "Landscape.generated.h"

UCLASS(MinimalAPI, showcategories=(Display, Movement, Collision, Lighting, LOD, Input), hidecategories=(Mobility))
class LANDSCAPE_API ALandscape : public ALandscapeProxy
{
	GENERATED_BODY()

public:
	ALandscape(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
