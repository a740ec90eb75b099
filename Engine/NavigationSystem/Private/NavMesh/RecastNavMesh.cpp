/*
 * Connects a navigation data actor to the tiles that do its work. Generation properties are merged
 * with the agent's configuration, limited to usable ranges and handed to the tiles. Queries go to
 * the same tiles, once a missing filter or extent has been replaced by the default one. A path
 * that comes back is tied to this actor before the caller gets it.
 */
#include "NavMesh/RecastNavMesh.h"

#include "NavMesh/NavMeshTiles.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(RecastNavMesh)

ARecastNavMesh::ARecastNavMesh()
	: Tiles(MakeUnique<FNavMeshTiles>())
{}

// Defined here because the header only declares FNavMeshTiles, and the unique pointer needs the
// whole type to destroy it.
ARecastNavMesh::~ARecastNavMesh() = default;

void ARecastNavMesh::SetConfig(const FNavDataConfig& Src)
{
	// The base class comes first, because the update below reads the agent back through GetConfig.
	Super::SetConfig(Src);
	UpdateGenerationProperties(NavMeshGenerationProperties);
}

void ARecastNavMesh::UpdateGenerationProperties(const FRecastNavMeshGenerationProperties& GenerationProps)
{
	// SetConfig passes this very member, so the assignment may be to itself. That leaves the
	// values as they are.
	NavMeshGenerationProperties = GenerationProps;
	FRecastNavMeshGenerationProperties& Used = NavMeshGenerationProperties;
	// An invalid configuration leaves the radius and height of the given properties in force. The
	// step height is taken over separately, only if the configuration overrides it.
	if (GetConfig().IsValid())
	{
		Used.AgentRadius = GetConfig().AgentRadius;
		Used.AgentHeight = GetConfig().AgentHeight;
	}
	if (GetConfig().HasStepHeightOverride())
	{
		Used.AgentMaxStepHeight = GetConfig().AgentStepHeight;
	}

	// Only this copy for the tiles is limited. NavMeshGenerationProperties keeps the values as
	// they were given.
	FNavTileSettings Settings;
	Settings.CellSize = FMath::Max(Used.CellSize, 1.f);
	Settings.CellHeight = FMath::Max(Used.CellHeight, 1.f);
	// A tile is a whole number of cells, so its real side can differ from TileSizeUU. A side of
	// 1000 with cells of 19 gives 52.6, which becomes 53 cells or 1007 units.
	Settings.TileCells = FMath::Clamp(FMath::RoundToInt(Used.TileSizeUU / Settings.CellSize), 8, 256);
	// The limit of 50 cells also bounds the border from GetBorderCells, to 53 cells. The default
	// radius of 35 with cells of 20 needs 2 + 3 = 5.
	Settings.AgentRadius = FMath::Clamp(Used.AgentRadius, 0.f, 50.f * Settings.CellSize);
	Settings.AgentHeight = FMath::Max(Used.AgentHeight, 3.f * Settings.CellHeight);
	Settings.AgentMaxSlope = FMath::Clamp(Used.AgentMaxSlope, 0.f, 89.f);
	Settings.AgentMaxStepHeight = FMath::Max(Used.AgentMaxStepHeight, 0.f);
	Settings.MinRegionArea = FMath::Max(Used.MinRegionArea, 0.f);
	Settings.MergeRegionSize = FMath::Max(Used.MergeRegionSize, 0.f);
	Settings.MaxSimplificationError = FMath::Max(Used.MaxSimplificationError, 0.f);
	Tiles->SetSettings(Settings, Used.TilePoolSize);
}

bool ARecastNavMesh::HasCompleteDataInRadius(const FVector& TestLocation, FVector::FReal TestRadius) const
{
	return Tiles->IsComplete(TestLocation, TestRadius);
}

int32 ARecastNavMesh::GetNavMeshTilesCount() const { return Tiles->GetTiles().Num(); }

// ---------------------------------------------------------------------------------------------------------------------
// Queries

bool ARecastNavMesh::ProjectPoint(
	const FVector& Point, FNavLocation& OutLocation, const FVector& Extent, FSharedConstNavQueryFilter Filter, const UObject* Querier) const
{
	const FVector UsedExtent = Extent == INVALID_NAVEXTENT ? GetDefaultQueryExtent() : Extent;
	return Tiles->ProjectPoint(Point, OutLocation, UsedExtent, Filter ? *Filter : *GetDefaultQueryFilter());
}

bool ARecastNavMesh::GetRandomReachablePointInRadius(
	const FVector& Origin, float Radius, FNavLocation& OutResult, FSharedConstNavQueryFilter Filter, const UObject* Querier) const
{
	return Tiles->GetRandomReachablePoint(Origin, GetDefaultQueryExtent(), Radius, OutResult, Filter ? *Filter : *GetDefaultQueryFilter());
}

bool ARecastNavMesh::Raycast(
	const FVector& RayStart, const FVector& RayEnd, FVector& HitLocation, FSharedConstNavQueryFilter Filter, const UObject* Querier) const
{
	return Tiles->Raycast(RayStart, RayEnd, GetDefaultQueryExtent(), HitLocation, Filter ? *Filter : *GetDefaultQueryFilter());
}

FPathFindingResult ARecastNavMesh::FindPath(const FNavAgentProperties& AgentProperties, const FPathFindingQuery& Query) const
{
	// The caller's query is const, so the default filter is filled in on a copy.
	FPathFindingQuery Used = Query;
	Used.QueryFilter = Query.QueryFilter ? Query.QueryFilter : GetDefaultQueryFilter();
	const FPathFindingResult Result = Tiles->FindPath(Used, GetDefaultQueryExtent());
	if (Result.Path)
	{
		// The test is for a path, not for success. FNavigationPath::IsUpToDate later asks the
		// navigation data about the path's nodes, and the cast is needed because this method is
		// const.
		Result.Path->SetNavigationDataUsed(const_cast<ARecastNavMesh*>(this));
	}
	return Result;
}

bool ARecastNavMesh::AreNodesValid(const TArray<NavNodeRef>& Nodes) const { return Tiles->AreNodesValid(Nodes); }
