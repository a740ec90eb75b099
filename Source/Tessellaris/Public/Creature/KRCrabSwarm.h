#pragma once

#include "CoreMinimal.h"

class AKRFlyingBabyCrab;

/**
 * The places of all flying crabs at the start of a frame.
 *
 * Each crab looks at all others, so this is the hot loop of their parallel pass. Every coordinate has an array of its own, and the processor reads four
 * crabs at once.
 */
class TESSELLARIS_API FKRCrabSwarm
{
public:
	/** What the neighbours of a crab have in common. */
	struct FNeighbourSums
	{
		FVector Offsets = FVector::ZeroVector; // From the crab to each neighbour.
		FVector Directions = FVector::ZeroVector; // The forward vectors of the neighbours.
		FVector Avoidance = FVector::ZeroVector; // The weighted directions from each neighbour to the crab.
		double AvoidanceWeights = 0.0; // A weight falls from 1 at the crab to 0 at its avoidance radius.
	};

	/** Copies the places of the crabs. Entries that are not valid are nobody's neighbours. */
	void Assign( const TArray<TObjectPtr<AKRFlyingBabyCrab>>& crabs );

	/** Finds the other crabs within viewDistance of the crab at an index, in their order. Safe on any thread until the next call of Assign. */
	FNeighbourSums FindNeighbours( int32 index, float viewDistance, float avoidanceRadius, TArray<TObjectPtr<AKRFlyingBabyCrab>>& out_neighbours ) const;

private:
	struct FCoordinates
	{
		TArray<float> X, Y, Z;

		void SetNum( int32 num );
		void Set( int32 index, const FVector& value );
	};

	// All arrays are filled up to a multiple of four.
	TArray<AKRFlyingBabyCrab*> mCrabs;
	FCoordinates mLocations; // Relative to the first crab, which keeps them exact far from the origin of the world.
	FCoordinates mDirections;
};
