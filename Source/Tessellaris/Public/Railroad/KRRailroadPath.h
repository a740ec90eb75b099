#pragma once

#include "CoreMinimal.h"
#include "UObject/WeakObjectPtr.h"

class AKRBuildableRailroadStation;
class UKRRailroadTrackConnectionComponent;

/** A track end that a train reaches on its path. */
struct FRailroadPathPoint
{
	TWeakObjectPtr<UKRRailroadTrackConnectionComponent> TrackConnection;

	/** The length of track from here to the last point. */
	float Distance = 0.f;
};

/**
 * The way of a train to a station. Its holders share one object and compare it by identity, so a new search always makes a new path.
 *
 * The index of a point is called a path segment. It stands for the track at whose far end the point lies.
 */
struct FRailroadPath
{
	TWeakObjectPtr<AKRBuildableRailroadStation> Station;

	/** The points in the order of travel, from the end of the track that the locomotive stands on to the end of the station's track. */
	TArray<FRailroadPathPoint> PathPoints;
};
