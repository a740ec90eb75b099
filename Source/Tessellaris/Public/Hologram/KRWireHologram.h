#pragma once

#include "Hologram/KRBuildableHologram.h"
#include "KRWireHologram.generated.h"

/** The preview of a wire. */
UCLASS()
class TESSELLARIS_API AKRWireHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

	// TODO(Hologram): snapping to connections, the length limits and building the wire.
};
