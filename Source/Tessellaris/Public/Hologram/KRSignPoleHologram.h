#pragma once

#include "Hologram/KRPoleHologram.h"
#include "KRSignPoleHologram.generated.h"

/** The preview of a pole that carries a sign. It stands on the ground or on a foundation, or hangs under a foundation. */
UCLASS()
class TESSELLARIS_API AKRSignPoleHologram : public AKRPoleHologram
{
	GENERATED_BODY()

public:
	AKRSignPoleHologram() { mUseBuildClearanceOverlapSnapp = false; }

	/** Snaps to the top or the bottom face of a foundation. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;

	/** Returns 1 while the pole stands and -1 while it hangs. */
	float GetDirectionFactor() const { return mDirectionFactor; }

private:
	float mDirectionFactor = 1.f;
};
