#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRCeilingLightHologram.generated.h"

/** The preview of a light that hangs under a foundation. Anywhere else it follows the aim, but cannot be built. */
UCLASS()
class TESSELLARIS_API AKRCeilingLightHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRCeilingLightHologram();

	void BeginPlay() override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;

protected:
	/** Asks only for a ceiling; clearance is not tested. */
	void CheckValidPlacement() override;
};
