#pragma once

#include "GameFramework/Volume.h"
#include "KRAtmosphereVolume.generated.h"

/** A part of the world with air of its own. */
UCLASS()
class TESSELLARIS_API AKRAtmosphereVolume : public AVolume
{
	GENERATED_BODY()
};
