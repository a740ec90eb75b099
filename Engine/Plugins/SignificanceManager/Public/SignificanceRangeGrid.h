#pragma once

#include "CoreMinimal.h"

/**
 * Holds numbered spheres, and finds those that contain a point without looking at distant ones.
 * Spheres of similar radius share a layer: a hashed grid whose cells are at least as wide as that radius. A search visits at most 27 cells of each layer.
 */
class SIGNIFICANCEMANAGER_API FSignificanceRangeGrid
{
public:
	/** Adds a sphere under an id that is not in use. Ids index an array, so they should be small. */
	void Add(int32 Id, const FVector& Center, double Radius);
	/** Removes the sphere with the id, if there is one. */
	void Remove(int32 Id);

	/** Calls Visit with the id of each sphere that contains the point, the surface included, and with the squared distance to its centre. */
	void ForEachContaining(const FVector& Point, TFunctionRef<void(int32 Id, double DistanceSquared)> Visit) const;

private:
	struct FRangeSphere
	{
		FVector Center;
		double RadiusSquared;
		int32 Id;
	};

	struct FLayer
	{
		double CellSize = 0.0;
		double MaxRadius = 0.0;
		TMap<FIntVector, TArray<FRangeSphere>> Cells;

		FIntVector GetCell(const FVector& Point) const;
	};

	/** Where a sphere is stored. */
	struct FPlace
	{
		int32 Layer = INDEX_NONE;
		FIntVector Cell = FIntVector(0, 0, 0);
		int32 Slot = INDEX_NONE;
	};

	int32 FindOrAddLayer(double Radius);

	TArray<FLayer> Layers;
	TArray<FPlace> PlacesById;
};
