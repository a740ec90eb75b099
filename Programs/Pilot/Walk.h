#pragma once

#include "Pilot.h"

/** Where a player wants to get. */
struct FGoal
{
	/** He walks towards its middle, until he is near one of its sides. */
	FBox Bounds;
	/** How near that side he has to be. */
	double Distance = 0.0;
	/** Returns a sentence about what hides a thing from a player while the middle of his body is at a place, or nothing if he sees it. Null for a mere place. */
	TFunction<FString(const FVector& Body)> DescribeCover;

	FString GetCover(const FVector& Body) const { return DescribeCover ? DescribeCover(Body) : FString(); }
};

/**
 * Holds the keys that bring the player nearer to a goal for one frame, straight ahead, until he is there. He jumps at what stands in his way. While something
 * hides the goal he goes on, until he stands over it or comes no nearer to its side.
 */
FObstacle Approach(FPilot& Pilot, const FGoal& Goal);

/**
 * Adds the steps that lead the player to a goal, where he comes to rest. He walks straight ahead. If that leads no farther, or to where he does not see the thing
 * that he walks up to, he looks for a way round. He follows it, and looks up to twice more where he fails on it, as after a jump that was too short. Then he
 * walks straight ahead again until he is there or his patience ends.
 */
void ThenWalk(FPilot& Pilot, const FGoal& Goal);
