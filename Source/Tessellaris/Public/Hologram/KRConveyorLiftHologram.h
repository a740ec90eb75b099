#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRConveyorLiftHologram.generated.h"

/** The preview of a conveyor lift. */
UCLASS()
class TESSELLARIS_API AKRConveyorLiftHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
