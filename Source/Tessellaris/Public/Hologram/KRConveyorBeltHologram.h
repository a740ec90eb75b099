#pragma once

#include "Hologram/KRSplineHologram.h"
#include "KRConveyorBeltHologram.generated.h"

/** Places a conveyor belt. */
// TODO(Hologram): the placement and the construction of belts.
UCLASS()
class TESSELLARIS_API AKRConveyorBeltHologram : public AKRSplineHologram
{
	GENERATED_BODY()
};
