#pragma once

#include "CollisionGeometry.h"
#include "Containers/Array.h"
#include "Math/Box.h"
#include "Math/IntPoint.h"
#include "Math/Transform.h"

/** How the tiles of one mesh are built. Lengths are in world units unless a name says cells. */
struct FNavTileSettings
{
	float CellSize = 20.f;
	float CellHeight = 10.f;
	int32 TileCells = 50;
	float AgentRadius = 35.f;
	float AgentHeight = 144.f;
	float AgentMaxSlope = 44.f; // in degrees
	float AgentMaxStepHeight = 35.f;
	float MinRegionArea = 0.f; // in square units
	float MergeRegionSize = 400.f;
	float MaxSimplificationError = 1.3f; // in cells
	int32 MaxPolygons = 1024;

	double GetTileSize() const { return double(CellSize) * TileCells; }
	int32 GetBorderCells() const { return FMath::CeilToInt(AgentRadius / CellSize) + 3; }
	/** Returns the area of a tile, optionally with the border that is needed to build it. Its height is unlimited. */
	FBox GetArea(const FIntPoint& Tile, bool bWithBorder) const;
};

/** The collision of one body. */
struct FNavTileBody
{
	TSharedPtr<const FCollisionGeometry> Geometry;
	FTransform Transform;
};

/** A box in which all ground becomes an area of another kind. */
struct FNavTileModifier
{
	FBox Box{ ForceInit };
	uint8 AreaID = 0;

	bool operator==(const FNavTileModifier& Other) const { return AreaID == Other.AreaID && Box.Min == Other.Box.Min && Box.Max == Other.Box.Max; }
};

/** Copies of all that decides how a tile looks, so that any thread can build it. */
struct FNavTileSource
{
	FNavTileSettings Settings;
	FIntPoint Tile;
	TArray<FNavTileBody> Bodies;
	TArray<FNavTileModifier> Modifiers;

	/** Sorts the bodies, so that their order does not depend on when they were added. */
	void Sort();
	/** Returns whether both sources give the same tile. Both must be sorted. */
	bool IsSameAs(const FNavTileSource& Other) const;
};

/** The finished data of a tile, in the form that Detour takes. It is empty where there is no ground. */
struct FNavTileData
{
	FNavTileData() = default;
	FNavTileData(FNavTileData&& Other);
	FNavTileData& operator=(FNavTileData&& Other);
	~FNavTileData();

	/** Passes the memory on to the caller. */
	uint8* Release();

	uint8* Memory = nullptr;
	int32 Size = 0;
	/** Whether the tile is empty only because Detour has no room for so many polygons. */
	bool bIsTooComplex = false;
};

/** Builds a tile. It reads nothing but the source, and may run on any thread. */
FNavTileData BuildNavTile(const FNavTileSource& Source);

/** Recast's axes: its Y points up. */
struct FRecastVector
{
	explicit FRecastVector(const FVector& World)
		: Values{ float(World.X), float(World.Z), float(World.Y) }
	{}
	FRecastVector() = default;

	operator float*() { return Values; }
	operator const float*() const { return Values; }
	FVector ToWorld() const { return FVector(Values[0], Values[2], Values[1]); }

	float Values[3] = {};
};
