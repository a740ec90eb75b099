#pragma once

#include "Railroad/KRRailroadPath.h"
#include "UObject/ObjectMacros.h"
#include "KRRailroadNavigation.generated.h"

class AKRLocomotive;

/** How a path search has ended. */
UENUM( BlueprintType )
enum class ERailroadPathFindingResult : uint8
{
	RPFR_Error,
	RPFR_Unreachable,
	RPFR_Success,
};

/** The outcome of a path search. Everything but Result is set only on success. */
struct FRailroadPathFindingResult
{
	bool IsSuccess() const { return Result == ERailroadPathFindingResult::RPFR_Success; }

	/** The locomotive that the path starts at. */
	TWeakObjectPtr<AKRLocomotive> Locomotive;

	/** The end of the station's track, where the path ends. */
	TWeakObjectPtr<UKRRailroadTrackConnectionComponent> DestinationConnection;

	TSharedPtr<FRailroadPath> Path;
	ERailroadPathFindingResult Result = ERailroadPathFindingResult::RPFR_Error;
};

/** A node of the path search: the track end at which a train arrives. */
struct FRailroadGraphAStarPathPoint
{
	/** Makes the invalid node, for which the search passes INDEX_NONE. */
	FRailroadGraphAStarPathPoint( int32 noConnection = INDEX_NONE ) { check( noConnection == INDEX_NONE ); }
	FRailroadGraphAStarPathPoint( UKRRailroadTrackConnectionComponent* connection, bool hasOvershot = false )
		: Connection( connection )
		, HasOvershot( hasOvershot )
	{}

	bool operator==( const FRailroadGraphAStarPathPoint& other ) const = default;
	friend uint32 GetTypeHash( const FRailroadGraphAStarPathPoint& point ) { return PointerHash( point.Connection ); }

	/** Null for the invalid node. The pointer is only held during a search. */
	UKRRailroadTrackConnectionComponent* Connection = nullptr;

	/** Whether the train has run past the place where it stops for the goal. Such a start is not the goal, so the path must come round again. */
	bool HasOvershot = false;
};

/** The track network as the path search sees it. From a track end, a train reaches the far end of every joined track, however the switch is set. */
struct TESSELLARIS_API FRailroadGraphAStarHelper
{
	using FNodeRef = FRailroadGraphAStarPathPoint;

	bool IsValidRef( const FNodeRef& point ) const { return point.Connection != nullptr; }
	int32 GetNeighbourCount( const FNodeRef& point ) const;
	FNodeRef GetNeighbour( const FNodeRef& point, int32 index ) const;
};

/** Tells the path search what each step costs, and where a train may go. */
struct TESSELLARIS_API FRailroadGraphAStarFilter
{
	float GetHeuristicScale() const { return 1.f; }
	float GetHeuristicCost( const FRailroadGraphAStarPathPoint& from, const FRailroadGraphAStarPathPoint& to ) const;

	/** Returns the length of the track, and a penalty for running through a station. */
	float GetTraversalCost( const FRailroadGraphAStarPathPoint& from, const FRailroadGraphAStarPathPoint& to ) const;

	/** Returns whether the train may leave the track end that it starts the step from: not past a signal that stands only for the other direction. */
	bool IsTraversalAllowed( const FRailroadGraphAStarPathPoint& from, const FRailroadGraphAStarPathPoint& to ) const;
	bool WantsPartialSolution() const { return bWantsPartialSolution; }

	bool bWantsPartialSolution = false;

	/** Lets the path pass signals from behind. Such a path only serves to tell the player why there is no real one. */
	bool bIgnoreSignalDirection = false;
};

/** Finds the way of a locomotive to a station. */
struct TESSELLARIS_API FRailroadNavigation
{
	/**
	 * Searches the shortest path that starts in the locomotive's direction and ends on the station's track. Server only.
	 *
	 * @return an error if the locomotive or the station is gone or off the track.
	 */
	static FRailroadPathFindingResult FindPathSync( AKRLocomotive* locomotive, AKRBuildableRailroadStation* station, FRailroadGraphAStarFilter filter );

private:
	/** Fills out_points with the way from start to goal, both included. Returns an EGraphAStarResult. */
	static int32 FindPathSyncInternal( const FRailroadGraphAStarPathPoint& start, const FRailroadGraphAStarPathPoint& goal,
		const FRailroadGraphAStarFilter& filter, TArray<FRailroadGraphAStarPathPoint>& out_points );
};
