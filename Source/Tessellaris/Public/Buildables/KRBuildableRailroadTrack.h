#pragma once

#include "Buildables/KRBuildable.h"
#include "Railroad/KRRailroadTrackPosition.h"

#include "KRBuildableRailroadTrack.generated.h"

class USplineComponent;

/** A piece of railroad track. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadTrack : public AKRBuildable
{
	GENERATED_BODY()

public:
	// TODO(Railroad): the points of the spline, the two connections, the signal block, and saving them.
	AKRBuildableRailroadTrack();

	USplineComponent* GetSplineComponent() const { return mSplineComponent; }

	/** Returns the position on this track that is nearest to a location. It faces towards the end of the spline. */
	FRailroadTrackPosition FindTrackPositionClosestToWorldLocation( const FVector& worldLocation );

private:
	UPROPERTY( VisibleAnywhere, Category = "Track" )
	TObjectPtr<USplineComponent> mSplineComponent;
};
