#pragma once

#include "CoreMinimal.h"

class AActor;

/** When something is due to be replicated. All values count replication frames. */
struct TESSELLARIS_API FConveyorFrequency_Schedule
{
	int32 Period = 0; // 0 for none: it is never due.
	int32 FramesTillReplicate = 0; // Negative when it is overdue.
	int32 LastFrame = 0;

	/** Takes the period and works out FramesTillReplicate. What had no period before is due at once. */
	void SetPeriod( int32 period, int32 frame );
	bool HasPeriod() const { return Period >= 1; }
	bool IsDue() const { return HasPeriod() && FramesTillReplicate <= 0; }
};

/** The actors of a frequency cell between two heights: a range of the cell's actors, which are sorted by height. */
struct FConveyorFrequency_ZBucketNode : FConveyorFrequency_Schedule
{
	static constexpr float MaxHalfHeight = 150000.f;
	static constexpr int32 NumBucketsFromSplit = 3;
	static constexpr int32 NumActorsToSubdivide = 20;
	static constexpr float MinZBucketHeight = 6000.f;

	/** The range is half-open. Both ends are INDEX_NONE in a bucket that a split has left without actors, until it gets one. */
	int32 StartIndex = INDEX_NONE;
	int32 EndIndex = INDEX_NONE;
	float MinZ = -MaxHalfHeight;
	float MaxZ = MaxHalfHeight;

	bool HasRange() const { return StartIndex != INDEX_NONE; }
	int32 NumActors() const { return EndIndex - StartIndex; }
	float GetHeight() const { return FMath::Abs( MaxZ - MinZ ); }
	bool ShouldSplit() const { return NumActors() >= NumActorsToSubdivide && GetHeight() > MinZBucketHeight; }
};

/** One square of a frequency grid. Its buckets are ordered by height, and their ranges cover every actor of the cell exactly once. */
struct TESSELLARIS_API FFrequencyGrid2D_Cell
{
	/** Conveyors and pipes below these lengths are short pieces. */
	static constexpr float ShortConveyorLength = 201.f;
	static constexpr float ShortPipeLength = 499.f;

	explicit FFrequencyGrid2D_Cell( const FVector& location );

	/** Adds a conveyor or a pipeline. Returns false for any other actor, and for one that the cell has already. */
	bool AddActor( AActor* actor );
	/** Returns false if the cell does not have the actor. */
	bool RemoveActor( AActor* actor );

	/** Splits the crowded buckets of a cell that has changed, and clears IsChanged. */
	void PreReplication();
	/** Replaces a bucket with three of a third of its height, and splits those again that are still crowded. */
	void SplitBucket( int32 bucketIndex );
	/** Returns the index of the bucket that holds the actor at this index, or INDEX_NONE. */
	int32 GetZBucketForActorIndex( int32 actorIndex ) const;
	/** Grows or shrinks a bucket by delta actors, and moves the ranges of the buckets above it. */
	void OnActorChangedInBucket( int32 bucketIndex, int32 delta );
	void RebuildShortPieces();

	/** Gives the period to the bucket at the focus height. It doubles from bucket to bucket above and below, as far as maxPeriod allows. */
	void SetBucketPeriods( int32 period, double focusZ, int32 maxPeriod, int32 frame );

	FVector Location; // Z is always 0.
	TArray<AActor*> Actors; // From the lowest to the highest.
	TArray<AActor*> ShortPieces;
	TArray<FConveyorFrequency_ZBucketNode> ZBuckets;

	int32 LastChangeFrame = 0; // The replication frame in which an actor was last added or removed.
	bool IsChanged = false; // Set from such a change until the next PreReplication.
	bool AreBucketsChanged = false;
	bool IsForced = false; // Set for a frame after a change: the cell is due, however far away it is.

private:
	/** Returns the bucket that takes an actor of height z which is inserted at actorIndex. */
	int32 FindBucketForNewActor( int32 actorIndex, double z ) const;
	/** Returns the end of the actors from start on that belong into a bucket with this top. The last actor before end always goes with the one before it. */
	int32 FindEndOfSplitRange( int32 start, int32 end, float maxZ ) const;
};

/** A square grid of frequency cells. The axes are mirrored: the cell with index 0 lies at the greatest X and Y. */
struct TESSELLARIS_API FFrequencyGrid2D
{
	/** Makes cellsPerSide times cellsPerSide cells; none if that is below 1. */
	FFrequencyGrid2D( int32 cellsPerSide, const FVector2D& center, const FVector2D& size );

	/** Puts a conveyor or a pipeline into the cell at its location. */
	void AddActor( AActor* actor, int32 frame );
	void RemoveActor( AActor* actor, int32 frame );

	/** These return the nearest cell for a location outside the grid, and fail only for a grid without cells. */
	int32 GetCellIndexForLocation( const FVector& location ) const;
	FFrequencyGrid2D_Cell* GetCellForLocation( const FVector& location );

	/** Clears IsForced in the cells whose last change lies before the frame. */
	void ClearForcedBefore( int32 frame );
	/** Calls PreReplication on the cells that need it. */
	void PreReplication();

	TArray<FFrequencyGrid2D_Cell> FrequencyCells; // Row by row. The array never changes, so pointers to cells stay valid.
	uint32 GridNumber = 0; // Tells the grids of a process apart while debugging.
	FVector2D Center;
	FVector2D Size;
	FVector2D CellSize = FVector2D::ZeroVector;
	int32 CellsPerSide = 0;

private:
	void MarkChanged( FFrequencyGrid2D_Cell& cell, int32 frame );

	static uint32 GridsCreated;

	/** The cells that have one of their three flags set, so that a frame without changes need not look at any cell. */
	TArray<FFrequencyGrid2D_Cell*> mFlaggedCells;
};
