#pragma once

#include "Components/SplineComponent.h"
#include "CoreMinimal.h"

/** One piece of a belt, a pipeline, a track or a truck's path. The points are relative to the location. */
struct FRoutePiece
{
	FVector Location;
	TArray<FSplinePointData> Points;
};

/** Returns the pieces of a level line through the corners, each of which becomes an arc of this radius. No piece turns by more than a right angle. */
TArray<FRoutePiece> PlanRoundedRoute( const TArray<FVector>& corners, double radius, double maxPieceLength );
