#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRPipelineSupportHologram.generated.h"

/** The preview of a pipe support. */
UCLASS()
class TESSELLARIS_API AKRPipelineSupportHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
