#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRPipeReservoirHologram.generated.h"

/** The preview of a tank. */
UCLASS()
class TESSELLARIS_API AKRPipeReservoirHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
