#pragma once

#include "Components/SplineComponent.h"
#include "KRConveyorChainTypes.generated.h"

class AKRBuildableConveyorBase;
class AKRConveyorChainActor;
class UPackageMap;

/** Reads or writes a reference. A damaged save that names an object of another class, or a destroyed one, gives null. */
template<class T> void SerializeSavedReference( FArchive& ar, TObjectPtr<T>& reference )
{
	UObject* Object = reference.Get();
	ar << Object;
	if( ar.IsLoading() )
	{
		reference = IsValid( Object ) ? Cast<T>( Object ) : nullptr;
	}
}

/**
 * The part of a chain that one conveyor makes up, together with the gap upstream of that conveyor.
 *
 * Its items are one run of slots of the chain's item ring, from FirstItemIndex to LastItemIndex. The run may wrap around the end of the ring.
 */
USTRUCT()
struct TESSELLARIS_API FConveyorChainSplineSegment
{
	GENERATED_BODY()

	FConveyorChainSplineSegment() = default;
	/** accumulatedLength is the length of all segments upstream of this one. */
	FConveyorChainSplineSegment( AKRConveyorChainActor* chain, AKRBuildableConveyorBase* conveyor, float gap, float accumulatedLength );

	/** Takes over the shape and the speed of the conveyor, and appends the shape to the chain's spline without updating it. */
	void Initialize( USplineComponent* chainSpline, float gap );
	/** Appends SplinePointData to the chain's spline without updating it. */
	void AddPointsToSpline( USplineComponent* chainSpline ) const;
	/** Stores the segment's index, here and in its conveyor. */
	void SetIndexInChainArray( int32 index );

	/** Reads or writes the segment for a save. What is read is not checked yet; see AKRConveyorChainActor::PostLoadGame. */
	void SerializeForSave( FArchive& ar );
	/** Reads or writes the shape and the speed for a client. The conveyor and the run of items are not sent. */
	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );
	/** Makes a received segment an empty part of the chain, and appends its shape to the chain's spline without updating it. */
	void ClientInitalize( AKRConveyorChainActor* chain, USplineComponent* chainSpline );

	/** Returns the chain offset at which the gap ends and the conveyor begins. */
	float GetConveyorStart() const { return StartsAtLength + OffsetAtStart; }
	bool IsLift() const;
	bool HasItems() const { return FirstItemIndex != INDEX_NONE; }

	// These functions only move the ends of the run. The caller moves the items.

	/** Gives up the front item. */
	void ShiftExistingItemFromFront();
	/** Gives up the back item. */
	void ShiftExistingItemFromBack();
	/** Takes over the slot in front of the run. */
	void ShiftExistingItemToFront( int32 index );
	/** Takes over the slot behind the run. The item in it jumps over the gap. */
	void ShiftExistingItemToBack( int32 index );
	/** Gives up any item of the run. The items behind it move up, so the run shrinks at its back. */
	void RemoveItemFromIndex( int32 index );
	/** Moves the whole run up by one slot, after an item of a segment further downstream was removed. */
	void ShiftFirstAndLastForItemRemoval();

	UPROPERTY()
	TObjectPtr<AKRConveyorChainActor> ChainActor;

	/** Null on a client that does not know the conveyor yet. */
	UPROPERTY()
	TObjectPtr<AKRBuildableConveyorBase> ConveyorBase;

	/** The conveyor's share of the chain's spline, in world space. */
	UPROPERTY()
	TArray<FSplinePointData> SplinePointData;

	/** The length of the gap between the upstream neighbour and this conveyor. Items never rest in it. */
	float OffsetAtStart = 0.f;
	/** The chain offset at which the gap begins. */
	float StartsAtLength = 0.f;
	/** The chain offset at which the conveyor ends. */
	float EndsAtLength = 0.f;
	float Speed = 0.f;

	/** The slots of the item nearest to the output and of the item nearest to the input. Both are INDEX_NONE without items. */
	int32 FirstItemIndex = INDEX_NONE;
	int32 LastItemIndex = INDEX_NONE;

	int32 IndexInChainArray = INDEX_NONE;

private:
	void SerializePoints( FArchive& ar );
	/** Shortens the two tangents that point out of the segment, so that the spline does not swing out between two conveyors. */
	void NormalizeOuterTangents();
};
