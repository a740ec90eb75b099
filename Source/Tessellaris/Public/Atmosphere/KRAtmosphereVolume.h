#pragma once

#include "GameFramework/Volume.h"
#include "KRAtmosphereVolume.generated.h"

/** A volume with its own atmosphere settings. */
UCLASS()
class TESSELLARIS_API AKRAtmosphereVolume : public AVolume
{
	GENERATED_BODY()
};
