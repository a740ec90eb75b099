#pragma once

#include "Hologram/KRWallHologram.h"

#include "KRFenceHologram.generated.h"

/** The preview of a fence or a railing: a wall that stands anywhere on a floor or on the ground, and never zoops vertically. */
UCLASS()
class TESSELLARIS_API AKRFenceHologram : public AKRWallHologram
{
	GENERATED_BODY()

public:
	AKRFenceHologram();

	bool TrySnapToActor( const FHitResult& hitResult ) override;
	int32 GetRotationStep() const override { return mSnappedBuilding ? mRotationStep : 0; }

protected:
	/** The rotation step on a building, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	int32 mRotationStep = 15;
};
