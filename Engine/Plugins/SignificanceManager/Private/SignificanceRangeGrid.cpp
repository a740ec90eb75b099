/*
 * Sorts spheres into layers by radius and into cells by centre, so that a search checks only the
 * cells around a point. Add and Remove keep PlacesById in step with the cell arrays, so that a
 * sphere can be found by its id alone. Layers are never removed, which keeps the layer indexes in
 * PlacesById valid.
 */
#include "SignificanceRangeGrid.h"

namespace
{
	constexpr double MinRangeCellSize = 1024.0;
	/** Larger radii are cut to this one, which covers any world, so that an infinite range still has a layer. */
	constexpr double MaxRangeRadius = 1e12;

	/** Returns the cell along one axis. Coordinates that are too large or not a number share the outermost cells. */
	int32 ToRangeCell(double Coordinate, double CellSize)
	{
		constexpr double Limit = 1 << 30;
		// Rounding down puts -100 in cell -1 at size 1024. Truncating would put it in cell 0 and
		// make that cell twice as wide.
		const double Cell = FMath::FloorToDouble(Coordinate / CellSize);
		return (int32)(Cell > -Limit ? FMath::Min(Cell, Limit) : -Limit);
	}
}

FIntVector FSignificanceRangeGrid::FLayer::GetCell(const FVector& Point) const
{
	return FIntVector(ToRangeCell(Point.X, CellSize), ToRangeCell(Point.Y, CellSize), ToRangeCell(Point.Z, CellSize));
}

int32 FSignificanceRangeGrid::FindOrAddLayer(double Radius)
{
	double CellSize = MinRangeCellSize;
	// A radius of 3000 gets cells of 4096. Equal sizes come from the same doublings, so the exact
	// comparison below works.
	while (CellSize < Radius)
	{
		CellSize *= 2.0;
	}

	int32 Index = Layers.IndexOfByPredicate([CellSize](const FLayer& Layer) { return Layer.CellSize == CellSize; });
	if (Index == INDEX_NONE)
	{
		Index = Layers.AddDefaulted();
		Layers[Index].CellSize = CellSize;
	}
	return Index;
}

void FSignificanceRangeGrid::Add(int32 Id, const FVector& Center, double Radius)
{
	Radius = FMath::Min(Radius, MaxRangeRadius);
	if (Id >= PlacesById.Num())
	{
		PlacesById.AddDefaulted(Id + 1 - PlacesById.Num());
	}

	FPlace& Place = PlacesById[Id];
	Place.Layer = FindOrAddLayer(Radius);
	FLayer& Layer = Layers[Place.Layer];
	Layer.MaxRadius = FMath::Max(Layer.MaxRadius, Radius);
	Place.Cell = Layer.GetCell(Center);
	Place.Slot = Layer.Cells.FindOrAdd(Place.Cell).Add({ Center, Radius * Radius, Id });
}

void FSignificanceRangeGrid::Remove(int32 Id)
{
	if (!PlacesById.IsValidIndex(Id) || PlacesById[Id].Layer == INDEX_NONE)
	{
		return;
	}

	const FPlace Place = PlacesById[Id];
	TArray<FRangeSphere>& Spheres = Layers[Place.Layer].Cells.FindChecked(Place.Cell);
	// The last sphere will move into the freed slot, so its place is changed first. If it is the
	// removed sphere itself, the next line clears that place again.
	PlacesById[Spheres.Last().Id].Slot = Place.Slot;
	PlacesById[Id] = FPlace();
	Spheres.RemoveAtSwap(Place.Slot);
	if (Spheres.IsEmpty())
	{
		Layers[Place.Layer].Cells.Remove(Place.Cell);
	}
}

void FSignificanceRangeGrid::ForEachContaining(const FVector& Point, TFunctionRef<void(int32 Id, double DistanceSquared)> Visit) const
{
	const auto VisitCell = [&](const TArray<FRangeSphere>& Spheres)
	{
		for (const FRangeSphere& Sphere : Spheres)
		{
			const double DistanceSquared = FVector::DistSquared(Sphere.Center, Point);
			if (DistanceSquared <= Sphere.RadiusSquared)
			{
				// Visit must not add or remove spheres, as the cell arrays are being walked.
				Visit(Sphere.Id, DistanceSquared);
			}
		}
	};

	for (const FLayer& Layer : Layers)
	{
		// Spheres are stored by centre, so the search reaches out by the largest radius. With
		// cells of 1024, a point at X = 1000 and a MaxRadius of 300 need cells 0 and 1.
		const FIntVector Min = Layer.GetCell(Point - FVector(Layer.MaxRadius));
		const FIntVector Max = Layer.GetCell(Point + FVector(Layer.MaxRadius));
		for (int32 X = Min.X; X <= Max.X; ++X)
		{
			for (int32 Y = Min.Y; Y <= Max.Y; ++Y)
			{
				for (int32 Z = Min.Z; Z <= Max.Z; ++Z)
				{
					if (const TArray<FRangeSphere>* Spheres = Layer.Cells.Find(FIntVector(X, Y, Z)))
					{
						VisitCell(*Spheres);
					}
				}
			}
		}
	}
}
