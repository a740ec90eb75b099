/*
 * Keeps the tiles of a navigation mesh in Detour and answers location, ray and path queries on
 * them. SetSettings has to come first, because it fixes the limits with which the first Replace
 * that brings ground creates the mesh and its query object. Until then ProjectPoint fails, and
 * with it the random point, ray and path queries that start from it. These queries hand Detour a
 * filter made from the caller's one, and FRecastVector converts between the world's axes and
 * Recast's, where height comes second.
 */
#include "NavMesh/NavMeshTiles.h"

#include <DetourCommon.h>
#include <DetourNavMesh.h>
#include <DetourNavMeshQuery.h>

DEFINE_LOG_CATEGORY_STATIC(LogNavMesh, Log, All);

namespace
{
	/** The bits that a polygon's reference has for its tile and its number in the tile. */
	constexpr int32 ReferenceBits = 22;
	// A path search that uses up these nodes ends early with the best corridor found so far, which
	// FindPath then sees as partial.
	constexpr int32 MaxSearchNodes = 4096;
	constexpr int32 MaxPathPolygons = 1024;
	constexpr int32 MaxPathPoints = 512;

	// Each area has its own flag bit, which BuildNavTile sets on the polygons. Excluding the areas
	// 1 and 3 gives the flags 2 + 8 = 10, and Detour skips polygons that have one of these bits.
	dtQueryFilter MakeFilter(const FNavigationQueryFilter& Filter)
	{
		dtQueryFilter Result;
		uint16 Excluded = 0;
		for (int32 Area = 0; Area < FNavigationQueryFilter::MaxAreas; ++Area)
		{
			Result.setAreaCost(Area, Filter.GetAreaCost(uint8(Area)));
			Excluded |= Filter.IsExcluded(uint8(Area)) ? uint16(1u << Area) : 0;
		}
		Result.setExcludeFlags(Excluded);
		return Result;
	}

	float GetRandomFraction() { return FMath::FRand(); }
}

FNavMeshTiles::FNavMeshTiles() = default;

FNavMeshTiles::~FNavMeshTiles() { DestroyMesh(); }

// ---------------------------------------------------------------------------------------------------------------------
// Tiles

void FNavMeshTiles::SetSettings(const FNavTileSettings& InSettings, int32 InMaxTiles)
{
	// The limits of a Detour mesh are fixed when it is initialised, so the old mesh has to go.
	DestroyMesh();
	Tiles.Empty();
	Settings = InSettings;
	// Tile and polygon share the 22 bits, so more tiles mean fewer polygons in each. A wish for
	// 1000 tiles takes 10 bits, which gives 1024 tiles of up to 4096 polygons. The clamp leaves at
	// least 8 bits for the polygons.
	const int32 TileBits = FMath::Clamp(int32(FMath::CeilLogTwo(uint32(FMath::Max(InMaxTiles, 1)))), 4, ReferenceBits - 8);
	MaxTiles = 1 << TileBits;
	Settings.MaxPolygons = 1 << (ReferenceBits - TileBits);
}

void FNavMeshTiles::CreateMesh()
{
	dtNavMeshParams Params = {};
	Params.tileWidth = Params.tileHeight = float(Settings.GetTileSize());
	Params.maxTiles = MaxTiles;
	Params.maxPolys = Settings.MaxPolygons;
	Mesh = dtAllocNavMesh();
	// The expression in verify also runs in builds without checks, which check would not
	// guarantee.
	verify(dtStatusSucceed(Mesh->init(&Params)));
	Query = dtAllocNavMeshQuery();
	verify(dtStatusSucceed(Query->init(Mesh, MaxSearchNodes)));
}

// The query object refers to the mesh, so it is freed first. Both may be null, and clearing them
// makes the next Replace with ground create a new pair.
void FNavMeshTiles::DestroyMesh()
{
	dtFreeNavMeshQuery(Query);
	dtFreeNavMesh(Mesh);
	Query = nullptr;
	Mesh = nullptr;
}

void FNavMeshTiles::MarkAllDirty()
{
	for (auto& [Place, Tile] : Tiles)
	{
		Tile.bDirty = true;
		Tile.Source = nullptr;
	}
}

// Rounds down, so with a tile size of 1000 the X values -1 and 999 lie in the tiles -1 and 0,
// where truncation would put both into tile 0. The clamp precedes the conversion, because a larger
// number could overflow int32.
FIntPoint FNavMeshTiles::GetTileAt(const FVector& Point) const
{
	const double Size = Settings.GetTileSize();
	constexpr double Limit = 1.e6; // the limit gives points far outside of the world a valid tile, too
	return FIntPoint(int32(FMath::Clamp(std::floor(Point.X / Size), -Limit, Limit)), int32(FMath::Clamp(std::floor(Point.Y / Size), -Limit, Limit)));
}

// A height of zero lies inside the area's height range, so only the horizontal distance counts.
double FNavMeshTiles::GetDistanceSquared(const FIntPoint& Tile, const FVector& Point) const
{
	return Settings.GetArea(Tile, false).ComputeSquaredDistanceToPoint(FVector(Point.X, Point.Y, 0.0));
}

int32 FNavMeshTiles::GetNumThatFit(int32 NumWanted)
{
	if (NumWanted > MaxTiles && !bWasFull)
	{
		UE_LOG(LogNavMesh, Warning, TEXT("A navigation mesh has room for %d of the %d tiles that its invokers want, so they get less ground."), MaxTiles,
			NumWanted);
		bWasFull = true;
	}
	return FMath::Min(NumWanted, MaxTiles);
}

// Empty data takes the tile out of Detour. Without its entry, IsComplete then treats the place as
// missing.
void FNavMeshTiles::Remove(const FIntPoint& Tile)
{
	Replace(Tile, FNavTileData());
	Tiles.Remove(Tile);
}

// The old tile has to leave first, because Detour refuses a second one at the same place. Data
// without ground leaves the place empty. The flags in Tiles are not touched here, so they are up
// to the caller.
void FNavMeshTiles::Replace(const FIntPoint& Tile, FNavTileData&& Data)
{
	if (Mesh)
	{
		if (const dtTileRef Old = Mesh->getTileRefAt(Tile.X, Tile.Y, 0))
		{
			Mesh->removeTile(Old, nullptr, nullptr);
		}
	}
	UE_CLOG(Data.bIsTooComplex, LogNavMesh, Warning, TEXT("The tile (%d, %d) of a navigation mesh has no ground, because it has more than %d polygons."),
		Tile.X, Tile.Y, Settings.MaxPolygons);
	if (Data.Size > 0)
	{
		if (!Mesh)
		{
			CreateMesh();
		}
		// Release sets the size to zero, so it has to be read before.
		const int32 Size = Data.Size;
		uint8* const Memory = Data.Release();
		// Once the tile is added, DT_TILE_FREE_DATA makes the mesh the owner of the memory. If the
		// tile is refused, the memory still has to be freed here.
		if (dtStatusFailed(Mesh->addTile(Memory, Size, DT_TILE_FREE_DATA, 0, nullptr)))
		{
			dtFree(Memory);
			UE_LOG(LogNavMesh, Error, TEXT("The tile (%d, %d) of a navigation mesh was refused."), Tile.X, Tile.Y);
		}
	}
}

// Looks at the square around the circle, and skips its corner tiles that the circle does not
// reach. A built tile without ground counts as complete.
bool FNavMeshTiles::IsComplete(const FVector& Center, double Radius) const
{
	const FIntPoint First = GetTileAt(Center - FVector(Radius));
	const FIntPoint Last = GetTileAt(Center + FVector(Radius));
	for (int32 Y = First.Y; Y <= Last.Y; ++Y)
	{
		for (int32 X = First.X; X <= Last.X; ++X)
		{
			const FTile* const Tile = Tiles.Find(FIntPoint(X, Y));
			if ((!Tile || !Tile->bBuilt || Tile->bDirty) && GetDistanceSquared(FIntPoint(X, Y), Center) <= FMath::Square(Radius))
			{
				return false;
			}
		}
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

bool FNavMeshTiles::ProjectPoint(const FVector& Point, FNavLocation& OutLocation, const FVector& Extent, const FNavigationQueryFilter& Filter) const
{
	if (!Query || Point.ContainsNaN())
	{
		return false;
	}
	const dtQueryFilter Used = MakeFilter(Filter);
	// Detour also reports success if it finds no polygon, so the reference, which then stays zero,
	// has to be tested.
	dtPolyRef Node = 0;
	FRecastVector Nearest;
	Query->findNearestPoly(FRecastVector(Point), FRecastVector(Extent), &Used, &Node, Nearest);
	const FVector Location = Nearest.ToWorld();
	// The search looks at whole polygons, so what it finds may lie outside of the extent.
	constexpr double Tolerance = 1.0;
	if (!Node || !FBox(Point - Extent, Point + Extent).ExpandBy(Tolerance).IsInsideOrOn(Location))
	{
		return false;
	}
	OutLocation = FNavLocation(Location, Node);
	return true;
}

// The radius counts from Origin, but the search runs around the projected start, so results may
// have to be rejected. After the last try, the walk is shortened by the distance between the two.
// With a radius of 500 and a start 100 away from Origin, it aims at most 400 far.
bool FNavMeshTiles::GetRandomReachablePoint(
	const FVector& Origin, const FVector& Extent, double Radius, FNavLocation& OutResult, const FNavigationQueryFilter& Filter) const
{
	FNavLocation Start;
	if (!ProjectPoint(Origin, Start, Extent, Filter))
	{
		return false;
	}
	const dtQueryFilter Used = MakeFilter(Filter);
	const FRecastVector Center(Start.Location);
	dtPolyRef Node = 0;
	FRecastVector Found;
	constexpr int32 MaxTries = 8;
	for (int32 Try = 0; Try < MaxTries; ++Try)
	{
		if (dtStatusFailed(Query->findRandomPointAroundCircle(dtPolyRef(Start.NodeRef), Center, float(Radius), &Used, GetRandomFraction, &Node, Found)))
		{
			return false;
		}
		// The search picks from whole polygons that meet the circle.
		if (FVector::DistSquared2D(Found.ToWorld(), Origin) <= FMath::Square(Radius))
		{
			OutResult = FNavLocation(Found.ToWorld(), Node);
			return true;
		}
	}

	// The point lies outside of the circle. Walk towards it, as far as the radius allows.
	const FVector Way = (Found.ToWorld() - Start.Location).GetClampedToMaxSize(FMath::Max(Radius - FVector::Dist2D(Start.Location, Origin), 0.0));
	dtPolyRef Visited[64];
	int NumVisited = 0;
	if (dtStatusFailed(Query->moveAlongSurface(
			dtPolyRef(Start.NodeRef), Center, FRecastVector(Start.Location + Way), &Used, Found, Visited, &NumVisited, UE_ARRAY_COUNT(Visited)))
		|| NumVisited == 0)
	{
		return false;
	}
	Node = Visited[NumVisited - 1];
	// Walking along the surface does not adjust the height, so it is taken from the last polygon.
	// Element 1 is the height in Recast's order.
	Query->getPolyHeight(Node, Found, &Found[1]);
	OutResult = FNavLocation(Found.ToWorld(), Node);
	return true;
}

// Returns true if the way is blocked, and also if Start has no ground nearby, in which case
// OutLast is Start.
bool FNavMeshTiles::Raycast(const FVector& Start, const FVector& End, const FVector& Extent, FVector& OutLast, const FNavigationQueryFilter& Filter) const
{
	FNavLocation Ground;
	OutLast = Start;
	if (!ProjectPoint(Start, Ground, Extent, Filter))
	{
		return true;
	}
	const dtQueryFilter Used = MakeFilter(Filter);
	float Time = 0.f;
	FRecastVector Normal;
	dtPolyRef Nodes[MaxPathPolygons];
	int NumNodes = 0;
	Query->raycast(dtPolyRef(Ground.NodeRef), FRecastVector(Ground.Location), FRecastVector(End), &Used, &Time, Normal, Nodes, &NumNodes, MaxPathPolygons);
	// Detour sets a huge time if nothing is hit, hence the limit of 1. A time of 0.25 on a way of
	// 400 puts the last point 100 from the start, on the straight line and not on the ground.
	OutLast = FMath::Lerp(Ground.Location, End, double(FMath::Min(Time, 1.f)));
	return Time < 1.f;
}

// The result is Error if an end cannot be projected, and Fail if no acceptable path connects them.
// The query's filter must not be null.
FPathFindingResult FNavMeshTiles::FindPath(const FPathFindingQuery& PathQuery, const FVector& Extent) const
{
	FPathFindingResult Result;
	Result.Result = ENavigationQueryResult::Error;
	const FNavigationQueryFilter& Filter = *PathQuery.QueryFilter;
	FNavLocation Start;
	FNavLocation End;
	if (!ProjectPoint(PathQuery.StartLocation, Start, Extent, Filter) || !ProjectPoint(PathQuery.EndLocation, End, Extent, Filter))
	{
		return Result;
	}

	const dtQueryFilter Used = MakeFilter(Filter);
	dtPolyRef Nodes[MaxPathPolygons];
	int NumNodes = 0;
	const dtStatus Status = Query->findPath(
		dtPolyRef(Start.NodeRef), dtPolyRef(End.NodeRef), FRecastVector(Start.Location), FRecastVector(End.Location), &Used, Nodes, &NumNodes, MaxPathPolygons);
	// If the goal cannot be reached, the corridor ends at the polygon that came closest to it.
	const bool bIsPartial = NumNodes > 0 && Nodes[NumNodes - 1] != End.NodeRef;
	if (dtStatusFailed(Status) || NumNodes == 0 || (bIsPartial && !PathQuery.bAllowPartialPaths))
	{
		Result.Result = ENavigationQueryResult::Fail;
		return Result;
	}

	// The straight path has to end on the corridor, so a partial one ends at the point of its last
	// polygon that is nearest to the goal.
	FRecastVector Last(End.Location);
	if (bIsPartial)
	{
		Query->closestPointOnPoly(Nodes[NumNodes - 1], FRecastVector(End.Location), Last, nullptr);
	}
	float Points[MaxPathPoints * 3];
	dtPolyRef PointNodes[MaxPathPoints];
	int NumPoints = 0;
	Query->findStraightPath(FRecastVector(Start.Location), Last, Nodes, NumNodes, Points, nullptr, PointNodes, &NumPoints, MaxPathPoints);

	Result.Path = MakeShared<FNavigationPath>();
	Result.Path->SetGoalLocation(PathQuery.EndLocation);
	Result.Path->SetIsPartial(bIsPartial);
	for (int32 Index = 0; Index < NumPoints; ++Index)
	{
		// Swaps the last two coordinates back, so (10, 5, 20) becomes X 10, Y 20 and Z 5.
		Result.Path->GetPathPoints().Add(FNavPathPoint(FVector(Points[Index * 3], Points[Index * 3 + 2], Points[Index * 3 + 1]), PointNodes[Index]));
	}
	for (int32 Index = 0; Index < NumNodes; ++Index)
	{
		// The corridor also has the polygons that the path crosses without a turn.
		Result.Path->GetPathCorridor().Add(Nodes[Index]);
	}
	Result.Path->MarkReady();
	Result.Result = ENavigationQueryResult::Success;
	return Result;
}

// Detour changes a counter in the references when it removes a tile, so old ones become invalid
// even if the rebuilt ground is equal. An empty list is valid, even without a mesh.
bool FNavMeshTiles::AreNodesValid(const TArray<NavNodeRef>& Nodes) const
{
	for (const NavNodeRef Node : Nodes)
	{
		if (!Mesh || !Mesh->isValidPolyRef(dtPolyRef(Node)))
		{
			return false;
		}
	}
	return true;
}
