#pragma once

#include "CoreMinimal.h"
#include "GraphAStar.h"

class AKRHologram;
class UWorld;
struct FHologramPathingGrid;

/** One cell of a pathing grid. */
struct TESSELLARIS_API FHologramPathingPoint
{
	FHologramPathingPoint() = default;
	FHologramPathingPoint( const FVector& worldLocation, const FVector& gridIndex, FHologramPathingGrid* grid );

	/** The centre of the cell, and the same truncated to whole units. */
	FVector mWorldLocation = FVector::ZeroVector;
	FIntVector mTruncatedLocation = FIntVector::ZeroValue;

	/** Whether a path may not enter the cell. */
	bool mIsBlocked = false;

	FVector mGridIndex = FVector::ZeroVector;
	FHologramPathingGrid* mGrid = nullptr;

	/** The cells that a path may move to from here. */
	TArray<FHologramPathingPoint*> mNeighbours;
};

/** Names a cell for the graph search. Nodes are equal when their cells have the same location, or when both are invalid. */
struct TESSELLARIS_API FHologramAStarNode
{
	FHologramAStarNode() = default;
	explicit FHologramAStarNode( FHologramPathingPoint* point )
		: mPathingPoint( point )
	{}

	/** Makes the invalid node. Any index but INDEX_NONE fails a check. */
	explicit FHologramAStarNode( int32 index ) { check( index == INDEX_NONE ); }

	bool operator==( const FHologramAStarNode& other ) const;
	friend uint32 GetTypeHash( const FHologramAStarNode& node ) { return node.mPathingPoint ? GetTypeHash( node.mPathingPoint->mWorldLocation ) : 0; }

	/** Null for the invalid node. */
	FHologramPathingPoint* mPathingPoint = nullptr;
};

/** Presents a pathing grid to FGraphAStar as a graph. */
struct TESSELLARIS_API FHolgramAStarHelper
{
	using FNodeRef = FHologramAStarNode;

	bool IsValidRef( const FNodeRef& node ) const { return node.mPathingPoint != nullptr; }
	int32 GetNeighbourCount( const FNodeRef& node ) const { return node.mPathingPoint->mNeighbours.Num(); }

	/** Returns the invalid node for an index out of range. */
	FNodeRef GetNeighbour( const FNodeRef& node, int32 index ) const;

	/** Returns the unit vector from b to a. */
	FVector GetDirectionNormal( const FNodeRef& a, const FNodeRef& b ) const;
};

/** Tells FGraphAStar which steps through a pathing grid are allowed, and what they cost. */
struct TESSELLARIS_API FHologramAStarFilter
{
	float GetHeuristicScale() const { return 1.f; }

	/** Returns a small fraction of the Manhattan distance to the goal. */
	float GetHeuristicCost( const FHologramAStarNode& node, const FHologramAStarNode& goal ) const;

	/** Returns the Manhattan distance. */
	float GetTraversalCost( const FHologramAStarNode& from, const FHologramAStarNode& to ) const;

	bool IsTraversalAllowed( const FHologramAStarNode& from, const FHologramAStarNode& to ) const;
	bool WantsPartialSolution() const { return mWantsPartialSolution; }

	/** Returns a penalty for a step that leaves the reference axis, and a higher one if it is a turn too. The search itself does not weigh turns. */
	float GetDirectionChangeCost( const FVector& previousDirection, const FVector& newDirection, const FVector& referenceDirection ) const;

	bool mWantsPartialSolution = false;
};

/**
 * A lattice of cells around the two ends of a route, in which a path around obstacles is searched. The number of cells grows with the cube of the distance.
 *
 * A grid serves one attempt: construct it, then call InitializeGridPoints, CalculateGridNodeCollision and GetHologramPath. The cells and the nodes of
 * a path point into the grid, so it must be neither copied nor moved once it is initialized, and must outlive the path.
 */
struct TESSELLARIS_API FHologramPathingGrid
{
	FHologramPathingGrid() = default;

	/** Lays the grid out with X along startDirection, Y along sideDirection, and Z upwards only if the end lies higher than the start. */
	FHologramPathingGrid( const FVector& startDirection, const FVector& sideDirection, const FVector& start, const FVector& end, AKRHologram* hologram );

	/** Creates the cells and links each to its neighbours. */
	void InitializeGridPoints();

	/** Blocks each cell that collides with anything but the hologram. */
	void CalculateGridNodeCollision();

	/**
	 * Searches a path, which begins with the start's cell. It leaves the start against the start direction, and reaches the end from the cell that
	 * endDirection points to. The other cells around both ends are blocked for that, and stay so.
	 */
	EGraphAStarResult GetHologramPath( const FVector& start, const FVector& end, const FVector& endDirection, TArray<FHologramAStarNode>& out_path );

	/** Returns the cell that holds the location. For one outside the grid, warns and returns the first cell, or null if there are no cells. */
	FHologramPathingPoint* GetPathPointForWorldLocation( const FVector& worldLocation );

	FVector GetWorldSpaceOfGridIndex( const FVector& index ) const;
	bool IsValidGridIndex( const FVector& index ) const;

	/** Logs why a grid between two ends would not line up with both. Such a grid still works, so the result is always true. */
	static bool CanConstructGridFrom( const FVector& a, const FVector& b, const FVector& directionA, const FVector& directionB );

	/** The axes of the lattice, with the origin in its centre cell. */
	FTransform mGridTransform = FTransform::Identity;

	AKRHologram* mHologram = nullptr;
	UWorld* mWorld = nullptr;

	/** The world location and the index of the centre cell. */
	FVector mGridCenter = FVector::ZeroVector;
	FVector mGridHalfIndex = FVector::ZeroVector;

	/** Half the size of the grid in units, and its whole size in cells. */
	FVector mGridExtents = FVector::ZeroVector;
	FVector mGridSize = FVector::ZeroVector;

	int32 mGridSpacing = 100;

	/** Whether InitializeGridPoints also links the horizontal diagonals. */
	bool mAllowDiagonalMovement = false;

	FVector mStartDirection = FVector::ZeroVector;

	/** The cells of the last search's two ends. */
	FVector mStartGridIndex = FVector::ZeroVector;
	FVector mEndGridIndex = FVector::ZeroVector;

	/** The cells by X, Y and Z. */
	TArray<TArray<TArray<FHologramPathingPoint>>> mGridPoints;

	/** The world offset from the first cell to the centre cell. */
	FVector mGridCornerOffset = FVector::ZeroVector;

private:
	/** Returns null for an index outside the grid. */
	FHologramPathingPoint* FindPoint( const FVector& index );

	void ForEachPoint( TFunctionRef<void( FHologramPathingPoint& )> visit );
	void LinkNeighbours( FHologramPathingPoint& point );

	/** Blocks the cells around a point, except for the one through which a path is to pass. */
	void BlockAround( const FHologramPathingPoint& point, const FHologramPathingPoint* opening );
};
