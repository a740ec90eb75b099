#pragma once

#include "GameFramework/Volume.h"
#include "KRAmbientVolume.generated.h"

/** A part of the world with sounds of its own. */
UCLASS()
class TESSELLARIS_API AKRAmbientVolume : public AVolume
{
	GENERATED_BODY()
};
