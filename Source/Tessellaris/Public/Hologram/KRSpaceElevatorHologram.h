#pragma once

#include "Hologram/KRFactoryHologram.h"

#include "KRSpaceElevatorHologram.generated.h"

/** The preview of the space elevator, of which a world can have only one. */
UCLASS()
class TESSELLARIS_API AKRSpaceElevatorHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

protected:
	void CheckValidPlacement() override;
};
