#pragma once

#include "Physics/PhysicsScene.h"

class UPrimitiveComponent;

/**
 * Searches for places where a component's shape overlaps nothing that blocks it.
 *
 * It is used for characters that stand in the way of something new, and for those that arrive at a place that is taken. Landscapes have
 * no thickness, and buildings may be built into them. So it is not enough that a place is free: it must not lie behind a surface either.
 */
class FFreePlaceSearch
{
public:
	/** The component may belong to a default object. What it ignores when it moves does not block it here either. Without collision, it is free everywhere. */
	FFreePlaceSearch(const UWorld& World, const UPrimitiveComponent& Component, const FQuat& Rotation);

	bool IsFree(const FVector& Place) const;
	/** Returns false if the place is free. OutPush leads out of each single overlap by the shortest way. */
	bool FindPush(const FVector& Place, FVector& OutPush) const;

	/**
	 * Leaves all overlaps by a few short pushes. None of them carries the centre through a blocking surface, and they do not end behind a landscape.
	 *
	 * @param FirstPush Where the first push leads. If zero, it is found.
	 * @return false if there is no such way. The place is then unchanged.
	 */
	bool PushFree(FVector& InOutPlace, const FVector& FirstPush = FVector::ZeroVector) const;

	/**
	 * Finds the nearest free place on the ground or on a building, for a place that no push frees. The ground is searched for from above, so
	 * that the place never lies below a landscape or inside of what covers the old one.
	 *
	 * @return false if there is none within two hundred metres. The place is then unchanged.
	 */
	bool FindGround(FVector& InOutPlace) const;

private:
	bool IsSurfaceBetween(const FVector& Start, const FVector& End) const;
	/** Returns whether the place is covered by a landscape. A character there would be under the ground. */
	bool IsBehindLandscape(const FVector& Place) const;
	/** Returns whether only the bodies that cover the start stand between two places. */
	bool IsWayOpen(const FVector& Start, const FVector& End, const TArray<int32>& Covers) const;
	/** Returns the bodies with a volume that overlap the upright axis of the shape. */
	TArray<int32> FindCovers(const FVector& Place) const;
	/** Calls the function for all places above and below a point where the shape can stand. bIsHighest is set if nothing but pawns is above one. */
	void ForEachStandingPlace(const FVector& Point, TFunctionRef<void(const FVector& Place, bool bIsHighest)> Function) const;

	const FSpatialScene& Scene;
	TSharedPtr<const FCollisionGeometry> Geometry;
	FQuat Rotation;
	FVector Scale;
	FBox Bounds; // relative to the place
	FCollisionQueryParams Params;
	FSpatialFilter Filter; // Refers to Params.
};
