#pragma once

#include "Hologram/KRBuildableHologram.h"
#include "KRFactoryHologram.generated.h"

/** The preview of a factory building. */
UCLASS()
class TESSELLARIS_API AKRFactoryHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement of factories.
};
