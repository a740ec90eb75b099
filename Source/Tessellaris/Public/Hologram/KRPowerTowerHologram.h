#pragma once

#include "Hologram/KRFactoryHologram.h"

#include "KRPowerTowerHologram.generated.h"

/** The preview of a power tower that is placed like a factory building, and neither splits wires nor replaces poles. */
UCLASS()
class TESSELLARIS_API AKRPowerTowerHologram : public AKRFactoryHologram
{
	GENERATED_BODY()
};
