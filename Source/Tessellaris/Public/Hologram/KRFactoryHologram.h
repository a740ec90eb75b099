#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRFactoryHologram.generated.h"

/** The preview of a factory building. It snaps to guidelines while the player asks for that. */
UCLASS()
class TESSELLARIS_API AKRFactoryHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
};
