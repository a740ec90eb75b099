#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildablePowerTower.generated.h"

/** The base of power towers whose connections and wire limits are all set by content. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePowerTower : public AKRBuildable
{
	GENERATED_BODY()
};
