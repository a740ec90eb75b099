#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRSignPoleHologram.generated.h"

/** The preview of a pole that carries a sign. */
UCLASS()
class TESSELLARIS_API AKRSignPoleHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
