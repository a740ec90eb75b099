#pragma once

#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Stations.h"

/** A station with the platforms that stand behind it, as their holograms would join them. */
struct FPlatformRow
{
	AKRBuildableRailroadStation* Station = nullptr;
	/** The platform next to the station comes first. */
	TArray<AKRBuildableTrainPlatform*> Platforms;
	/** Where trains enter the row. */
	FVector Entry = FVector::ZeroVector;

	AKRBuildableTrainPlatformCargo* GetCargo(int32 Index = 0) const { return CastChecked<AKRBuildableTrainPlatformCargo>(Platforms[Index]); }

	/** Looks for the same buildings in another world, which may be a client's or one from a save of this one. */
	FPlatformRow FindIn(UWorld* OtherWorld) const;

	/** The locations of the station and the platforms. */
	TArray<FVector> Places;
};

/**
 * Builds a row, each piece with a track of its own. Trains run through it in a direction, and out of the station at the end.
 *
 * The drawing begins at the station, so that it lines up with that of a docked train: in "SQQ" and "DHH", each platform serves the wagon below it.
 *
 *   S  the station       Q  a platform for items       O  one for fluids       G  an empty one       s q o g  the same, but turned around
 */
FPlatformRow PlaceRow(UWorld* World, const FVector& End, const FVector& Direction, const FString& Drawing);
