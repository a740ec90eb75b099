#pragma once

#include "Hologram/KRBuildableHologram.h"
#include "KRConveyorBeltHologram.generated.h"

/** Places a conveyor belt. */
// TODO(Hologram): its base class, the spline hologram, and all of its behaviour.
UCLASS()
class TESSELLARIS_API AKRConveyorBeltHologram : public AKRBuildableHologram
{
	GENERATED_BODY()
};
