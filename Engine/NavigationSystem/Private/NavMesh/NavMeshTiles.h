#pragma once

#include "NavMesh/NavTile.h"
#include "NavigationData.h"

class dtNavMesh;
class dtNavMeshQuery;

/** The tiles of one navigation mesh, and the queries on them. Game thread only. */
class FNavMeshTiles
{
public:
	/** What is known of a tile that some invoker needs. */
	struct FTile
	{
		/** What the tile was built from, or is being built from. */
		TSharedPtr<const FNavTileSource> Source;
		bool bBuilt = false;
		/** Whether the collision may have changed since Source was copied. */
		bool bDirty = true;
		/** Whether the tile waits in the builder's queue. */
		bool bQueued = false;
	};

	FNavMeshTiles();
	~FNavMeshTiles();

	/** Takes over new settings, and drops all tiles. */
	void SetSettings(const FNavTileSettings& InSettings, int32 InMaxTiles);
	const FNavTileSettings& GetSettings() const { return Settings; }
	/** Marks all tiles to be rebuilt. They stay in use until then. */
	void MarkAllDirty();

	FIntPoint GetTileAt(const FVector& Point) const;
	/** Returns the squared distance from a point to the ground plan of a tile. */
	double GetDistanceSquared(const FIntPoint& Tile, const FVector& Point) const;
	const TMap<FIntPoint, FTile>& GetTiles() const { return Tiles; }
	FTile* Find(const FIntPoint& Tile) { return Tiles.Find(Tile); }
	/** Returns how many of the tiles that are wanted fit into the mesh. Logs the first time that some do not. */
	int32 GetNumThatFit(int32 NumWanted);
	/** Returns a tile, and adds it if it is new. The caller keeps to GetNumThatFit. */
	FTile& FindOrAdd(const FIntPoint& Tile) { return Tiles.FindOrAdd(Tile); }
	void Remove(const FIntPoint& Tile);
	/** Replaces the data of a tile by newly built data. */
	void Replace(const FIntPoint& Tile, FNavTileData&& Data);
	bool IsComplete(const FVector& Center, double Radius) const;

	bool ProjectPoint(const FVector& Point, FNavLocation& OutLocation, const FVector& Extent, const FNavigationQueryFilter& Filter) const;
	bool GetRandomReachablePoint(
		const FVector& Origin, const FVector& Extent, double Radius, FNavLocation& OutResult, const FNavigationQueryFilter& Filter) const;
	bool Raycast(const FVector& Start, const FVector& End, const FVector& Extent, FVector& OutLast, const FNavigationQueryFilter& Filter) const;
	FPathFindingResult FindPath(const FPathFindingQuery& Query, const FVector& Extent) const;
	bool AreNodesValid(const TArray<NavNodeRef>& Nodes) const;

private:
	FNavTileSettings Settings;
	int32 MaxTiles = 0;
	TMap<FIntPoint, FTile> Tiles;
	/** Both are null until a tile with ground has been added. */
	dtNavMesh* Mesh = nullptr;
	dtNavMeshQuery* Query = nullptr;
	bool bWasFull = false;

	void CreateMesh();
	void DestroyMesh();
};
