/*
 * Stores the streaming cells of a world in named grids and finds those that a streaming source
 * reaches. Cells lie in levels of a grid, grouped under an index; queries walk them and compare
 * each cell's bounds with a circle around the source. External streaming objects bring further
 * cells: the base class records the object, and the spatial hash then merges its grids into those
 * of the same name. Removal unloads the cells before it takes them out of the grids.
 */
#include "WorldPartition/WorldPartitionRuntimeHash.h"

#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "Misc/Parse.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"
#include "WorldPartition/WorldPartitionRuntimeSpatialHash.h"

UWorld* UWorldPartitionRuntimeHash::GetWorld() const { return GetTypedOuter<UWorld>(); }

UWorldPartition* UWorldPartitionRuntimeHash::GetOuterUWorldPartition() const { return GetTypedOuter<UWorldPartition>(); }

bool UWorldPartitionRuntimeHash::InjectExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject)
{
	// The record makes injection repeatable, which matters because the world partition tries it in
	// every update.
	if (!ExternalStreamingObject || InjectedExternalStreamingObjects.Contains(ExternalStreamingObject))
	{
		return false;
	}
	InjectedExternalStreamingObjects.Add(ExternalStreamingObject);
	return true;
}

bool UWorldPartitionRuntimeHash::RemoveExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject)
{
	if (InjectedExternalStreamingObjects.Remove(ExternalStreamingObject) == 0)
	{
		return false;
	}
	// The cells are unloaded now, because an update no longer reaches them once they have left the
	// grids.
	ExternalStreamingObject->ForEachStreamingCells([](UWorldPartitionRuntimeCell& Cell) { Cell.Unload(); });
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------

FSquare2DGridHelper::FSquare2DGridHelper(const FBox& InWorldBounds, const FVector& InOrigin, int64 InCellSize)
	: Origin(InOrigin)
	, CellSize(InCellSize)
{
	// Stays zero for invalid bounds, and a positive cell size then gives a single level with one
	// cell.
	double Reach = 0.0; // the distance from the origin to the farthest side of the bounds
	if (InWorldBounds.IsValid)
	{
		for (const FVector& Corner : { InWorldBounds.Min, InWorldBounds.Max })
		{
			Reach = FMath::Max(Reach, FMath::Max(FMath::Abs(Corner.X - InOrigin.X), FMath::Abs(Corner.Y - InOrigin.Y)));
		}
	}
	int32 NumLevels = 1;
	// Levels are added until half a cell of the top level exceeds the reach, so that one cell
	// around the origin covers the bounds. With a cell size of 12800 and a reach of 30000, the
	// halves are 6400, 12800, 25600 and 51200, which makes four levels. An equal reach needs
	// another level, as the upper edge of a cell is not part of it.
	while (double(CellSize << (NumLevels - 1)) * 0.5 <= Reach && NumLevels < 32)
	{
		++NumLevels;
	}
	for (int32 Level = 0; Level < NumLevels; ++Level)
	{
		// The number of cells on a side is odd, so that the edges of the cells of one level do not lie on those of another.
		Levels.Add({ Origin, CellSize << Level, Level == NumLevels - 1 ? 1 : (int64(1) << (NumLevels - 1 - Level)) + 1 });
	}
}

bool FSquare2DGridHelper::FGridLevel::GetCellCoords(const FVector2D& InPos, FIntVector2& OutCoords) const
{
	// Half the grid size moves the origin to the middle of the central cell. With 9 cells of
	// 12800, the origin gives 4.5 and so cell 4, and a point 6400 to the right gives 5.0 and so
	// cell 5.
	const double X = FMath::FloorToDouble((InPos.X - Origin.X) / CellSize + GridSize * 0.5);
	const double Y = FMath::FloorToDouble((InPos.Y - Origin.Y) / CellSize + GridSize * 0.5);
	// The range is tested on doubles, before the cast, so a far position cannot overflow an int32.
	// The negated form also rejects NaN. OutCoords is not written on failure.
	if (!(X >= 0.0 && X < GridSize && Y >= 0.0 && Y < GridSize))
	{
		return false;
	}
	OutCoords = FIntVector2(static_cast<int32>(X), static_cast<int32>(Y));
	return true;
}

FBox2D FSquare2DGridHelper::FGridLevel::GetCellBounds(const FIntVector2& Coords) const
{
	// The inverse of GetCellCoords: cell 4 of 9 begins at (4 - 4.5) * 12800 = -6400 from the
	// origin and ends at 6400.
	const FVector2D Min = Origin + (FVector2D(Coords.X, Coords.Y) - FVector2D(GridSize * 0.5, GridSize * 0.5)) * CellSize;
	return FBox2D(Min, Min + FVector2D(CellSize, CellSize));
}

static TArray<TObjectPtr<UWorldPartitionRuntimeCell>>& FindOrAddGridCells(FSpatialHashStreamingGridLevel& Level, int64 Key)
{
	const int32* Index = Level.LayerCellsMapping.Find(Key);
	if (!Index)
	{
		// The map stores the position of the new entry in LayerCells. The reference returned below
		// points into that array, so it must be used before another entry is added.
		Index = &Level.LayerCellsMapping.Add(Key, Level.LayerCells.AddDefaulted());
	}
	return Level.LayerCells[*Index].GridCells;
}

void FSpatialHashStreamingGrid::AddCell(UWorldPartitionRuntimeCell* Cell, int32 GridLevel, const FIntVector2& Coords)
{
	const FSquare2DGridHelper Helper = GetGridHelper();
	// The maximum keeps the array from shrinking, which would drop the cells of higher levels.
	// GridLevel must be a level of the helper.
	GridLevels.SetNum(FMath::Max(GridLevels.Num(), Helper.Levels.Num()));
	FindOrAddGridCells(GridLevels[GridLevel], Helper.Levels[GridLevel].GetCellIndex(Coords)).Add(Cell);
}

void FSpatialHashStreamingGrid::InjectExternalStreamingObjectGrid(const FSpatialHashStreamingGrid& Other)
{
	GridLevels.SetNum(FMath::Max(GridLevels.Num(), Other.GridLevels.Num()));
	for (int32 Level = 0; Level < Other.GridLevels.Num(); ++Level)
	{
		for (const auto& Entry : Other.GridLevels[Level].LayerCellsMapping)
		{
			// Append does not look for duplicates, so the same grid must not be injected twice;
			// the record in the base class sees to that.
			FindOrAddGridCells(GridLevels[Level], Entry.Key).Append(Other.GridLevels[Level].LayerCells[Entry.Value].GridCells);
		}
	}
}

void FSpatialHashStreamingGrid::RemoveExternalStreamingObjectGrid(const FSpatialHashStreamingGrid& Other)
{
	for (int32 Level = 0; Level < Other.GridLevels.Num(); ++Level)
	{
		for (const auto& Entry : Other.GridLevels[Level].LayerCellsMapping)
		{
			for (const TObjectPtr<UWorldPartitionRuntimeCell>& Cell : Other.GridLevels[Level].LayerCells[Entry.Value].GridCells)
			{
				// The cell is sought under the level and key that the injection used. That
				// injection must have come first, as it also made GridLevels large enough. An
				// emptied entry stays in place, so the positions in the mapping remain right.
				FindOrAddGridCells(GridLevels[Level], Entry.Key).Remove(Cell);
			}
		}
	}
}

void FSpatialHashStreamingGrid::ForEachRuntimeCell(TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const
{
	for (const FSpatialHashStreamingGridLevel& Level : GridLevels)
	{
		for (const FSpatialHashStreamingGridLayerCell& LayerCell : Level.LayerCells)
		{
			for (const TObjectPtr<UWorldPartitionRuntimeCell>& Cell : LayerCell.GridCells)
			{
				if (!Func(Cell))
				{
					return;
				}
			}
		}
	}
}

void FSpatialHashStreamingGrid::GetCells(
	const FWorldPartitionStreamingQuerySource& QuerySource, TSet<const UWorldPartitionRuntimeCell*>& OutCells, bool bEnableZCulling) const
{
	// The source either leaves the range to the grid or brings a radius of its own.
	const double Radius = QuerySource.bUseGridLoadingRange ? GetLoadingRange() : QuerySource.Radius;
	const FVector2D Centre(QuerySource.Location);
	ForEachRuntimeCell(
		[&](const UWorldPartitionRuntimeCell* Cell)
		{
			const FBox& Bounds = Cell->GetCellBounds();
			// Clamping the centre to the bounds gives the nearest point of the cell, or the centre
			// itself if it lies inside. With a radius of 1000 and the same Y, a cell that begins
			// 900 away is found and one that begins 1100 away is not.
			const FVector2D Nearest(FMath::Clamp(Centre.X, Bounds.Min.X, Bounds.Max.X), FMath::Clamp(Centre.Y, Bounds.Min.Y, Bounds.Max.Y));
			if (FVector2D::DistSquared(Nearest, Centre) <= Radius * Radius)
			{
				OutCells.Add(Cell);
			}
			return true;
		});
}

void URuntimeSpatialHashExternalStreamingObject::ForEachStreamingCells(TFunctionRef<void(UWorldPartitionRuntimeCell&)> Func)
{
	for (const FSpatialHashStreamingGrid& Grid : StreamingGrids)
	{
		Grid.ForEachRuntimeCell(
			[&Func](const UWorldPartitionRuntimeCell* Cell)
			{
				// ForEachRuntimeCell hands out const cells, but callers of this method may need to
				// change them.
				Func(*const_cast<UWorldPartitionRuntimeCell*>(Cell));
				return true;
			});
	}
}

bool UWorldPartitionRuntimeSpatialHash::InjectExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject)
{
	const bool bIsInjected = Super::InjectExternalStreamingObject(ExternalStreamingObject);
	// The grids change only if the base class accepted the object, or its cells would be appended
	// again in each update.
	if (bIsInjected)
	{
		ChangeGrids(ExternalStreamingObject, &FSpatialHashStreamingGrid::InjectExternalStreamingObjectGrid);
	}
	return bIsInjected;
}

bool UWorldPartitionRuntimeSpatialHash::RemoveExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject)
{
	// The base class unloads the cells first, while the external object still lists them.
	const bool bIsRemoved = Super::RemoveExternalStreamingObject(ExternalStreamingObject);
	if (bIsRemoved)
	{
		ChangeGrids(ExternalStreamingObject, &FSpatialHashStreamingGrid::RemoveExternalStreamingObjectGrid);
	}
	return bIsRemoved;
}

void UWorldPartitionRuntimeSpatialHash::ChangeGrids(
	const URuntimeHashExternalStreamingObjectBase* External, void (FSpatialHashStreamingGrid::*Change)(const FSpatialHashStreamingGrid&))
{
	// Another kind of external object has no grids to merge; ForEachStreamingCells visits its
	// cells separately.
	const URuntimeSpatialHashExternalStreamingObject* const Spatial = Cast<URuntimeSpatialHashExternalStreamingObject>(External);
	if (!Spatial)
	{
		return;
	}
	for (FSpatialHashStreamingGrid& Grid : StreamingGrids)
	{
		for (const FSpatialHashStreamingGrid& Other : Spatial->StreamingGrids)
		{
			// Grids are matched by name, as the two objects may list them in different orders.
			if (Other.GridName == Grid.GridName)
			{
				(Grid.*Change)(Other);
			}
		}
	}
}

const FSpatialHashStreamingGrid* UWorldPartitionRuntimeSpatialHash::GetStreamingGridByName(FName InGridName) const
{
	return StreamingGrids.FindByPredicate([InGridName](const FSpatialHashStreamingGrid& Grid) { return Grid.GridName == InGridName; });
}

void UWorldPartitionRuntimeSpatialHash::ForEachStreamingCells(TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const
{
	bool bGoOn = true;
	for (int32 Index = 0; bGoOn && Index < StreamingGrids.Num(); ++Index)
	{
		// Returning false ends only the walk through this grid, so the answer is also kept in
		// bGoOn to stop the outer loop.
		StreamingGrids[Index].ForEachRuntimeCell([&](const UWorldPartitionRuntimeCell* Cell) { return bGoOn = Func(Cell); });
	}
	for (URuntimeHashExternalStreamingObjectBase* External : InjectedExternalStreamingObjects)
	{
		// The grids already contain the cells of a spatial object.
		if (!External->IsA<URuntimeSpatialHashExternalStreamingObject>())
		{
			// This callback returns nothing and cannot end the walk, so after a stop the remaining
			// cells are passed over without calling Func.
			External->ForEachStreamingCells([&](UWorldPartitionRuntimeCell& Cell) { bGoOn = bGoOn && Func(&Cell); });
		}
	}
}

void UWorldPartitionRuntimeSpatialHash::ForEachStreamingCellsQuery(
	const FWorldPartitionStreamingQuerySource& QuerySource, TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const
{
	// The set gives a cell to Func once even if several grids find it.
	TSet<const UWorldPartitionRuntimeCell*> Cells;
	for (const FSpatialHashStreamingGrid& Grid : StreamingGrids)
	{
		// An empty list of target grids means no restriction.
		if (QuerySource.TargetGrids.Num() == 0 || QuerySource.TargetGrids.Contains(Grid.GridName))
		{
			Grid.GetCells(QuerySource, Cells);
		}
	}
	for (const UWorldPartitionRuntimeCell* Cell : Cells)
	{
		if (!Func(Cell))
		{
			return;
		}
	}
}

void UWorldPartitionRuntimeSpatialHash::ForEachStreamingCellsSources(
	const TArray<FWorldPartitionStreamingSource>& Sources, TFunctionRef<bool(const UWorldPartitionRuntimeCell*, EStreamingSourceTargetState)> Func) const
{
	bool bGoOn = true;
	for (int32 Index = 0; bGoOn && Index < Sources.Num(); ++Index)
	{
		// A cell within reach of several sources is reported once for each of them, with that
		// source's target state; UpdateStreamingState merges these reports.
		ForEachStreamingCellsQuery(FWorldPartitionStreamingQuerySource(Sources[Index].Location),
			[&](const UWorldPartitionRuntimeCell* Cell) { return bGoOn = Func(Cell, Sources[Index].TargetState); });
	}
}

namespace
{
	FAutoConsoleCommandWithWorldAndArgs OverrideLoadingRange(TEXT("wp.Runtime.OverrideRuntimeSpatialHashLoadingRange"),
		TEXT("Sets the loading range of a grid of the partitioned world. -grid=[index] -range=[range, negative for the map's own]"),
		FConsoleCommandWithWorldAndArgsDelegate::CreateStatic(
			[](const TArray<FString>& Args, UWorld* World)
			{
				const UWorldPartition* Partition = World ? World->GetWorldPartition() : nullptr;
				UWorldPartitionRuntimeSpatialHash* Hash = Partition ? Cast<UWorldPartitionRuntimeSpatialHash>(Partition->RuntimeHash) : nullptr;
				// The console splits the arguments at blanks, and FParse searches a single string,
				// so they are joined again.
				const FString Line = FString::Join(Args, TEXT(" "));
				int32 GridIndex = 0;
				float Range = 0.f;
				// Both values must be given: -grid=0 -range=25600 sets the range of the first
				// grid, while -grid=0 alone changes nothing.
				FSpatialHashStreamingGrid* Grid = Hash && FParse::Value(*Line, TEXT("grid="), GridIndex) && FParse::Value(*Line, TEXT("range="), Range)
					? Hash->GetStreamingGridByIndex(GridIndex)
					: nullptr;
				if (Grid)
				{
					Grid->OverrideLoadingRange = Range;
				}
			}));
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldPartitionRuntimeHash)
#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldPartitionRuntimeSpatialHash)
