#pragma once

#include "GameFramework/Volume.h"
#include "KRAmbientVolume.generated.h"

/** A volume with its own ambient sounds. */
UCLASS()
class TESSELLARIS_API AKRAmbientVolume : public AVolume
{
	GENERATED_BODY()
};
