#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRPoleHologram.generated.h"

/** The preview of a conveyor pole. */
UCLASS()
class TESSELLARIS_API AKRPoleHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
