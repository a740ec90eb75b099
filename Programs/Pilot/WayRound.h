#pragma once

#include "CoreMinimal.h"

class ACharacter;

/**
 * Looks for a way on which a character gets round what stands before him. He walks, jumps onto what is low enough, and drops from what is not too high. Only
 * what is solid in his own world counts.
 *
 * The way may end wherever IsEnd returns true for the middle of his body, except on a belt and where he already stands. The search tries what is near the goal
 * first. Returns the points at which the way turns, and its end as the last one; none if there is no way, or only a very long one.
 */
TArray<FVector> FindWayRound(const ACharacter& Character, const FBox& Goal, TFunctionRef<bool(const FVector& Body)> IsEnd);
