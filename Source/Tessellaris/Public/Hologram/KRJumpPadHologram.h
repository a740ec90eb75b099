#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "WorldCollision.h"
#include "KRJumpPadHologram.generated.h"

class AKRBuildableJumppad;

/** A hologram that shows its builder the arcs of the jump pads nearby. */
UCLASS()
class TESSELLARIS_API AKRJumpPadHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	AKRJumpPadHologram();

	void BeginPlay() override;
	void Tick( float DeltaSeconds ) override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Jump Pad" )
	float mTrajectorySearchRadius = 10000.f;

private:
	/** Hides the arcs of the pads that are out of range, and looks for new pads unless a search is under way. */
	void DisplayNearbyJumpPadTrajectories();
	void OnTraceCompleted( const FTraceHandle& handle, FOverlapDatum& result );

	/** The pads whose arcs this hologram has asked for. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableJumppad>> mNearbyJumpPads;

	FTraceHandle mOverlapHandle;
	FOverlapDelegate mOverlapDelegate;
};
