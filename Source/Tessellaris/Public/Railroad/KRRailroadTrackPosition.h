#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRRailroadTrackPosition.generated.h"

class AKRBuildableRailroadTrack;

/** A point on a railroad track, with a facing. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FRailroadTrackPosition
{
	GENERATED_BODY()

	// TODO(Railroad): the offsets, connections and tracks ahead and behind, and serialization.

	/** Gives the point and the direction that the position faces. Both are zero if the track is gone. */
	void GetWorldLocationAndDirection( FVector& out_location, FVector& out_direction ) const;

	UPROPERTY()
	TWeakObjectPtr<AKRBuildableRailroadTrack> Track;

	/** The distance along the track's spline. */
	UPROPERTY()
	float Offset = 0.f;

	/** 1 faces towards the end of the spline and -1 towards its start; 0 without a track. */
	UPROPERTY()
	float Forward = 0.f;
};
