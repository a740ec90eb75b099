#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "KRRoadConnectionComponent.generated.h"

/** Marks an end of a road, where the hologram of the next road snaps on. */
UCLASS( meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRRoadConnectionComponent : public UKRConnectionComponent
{
	GENERATED_BODY()
};
