#pragma once

#include "CoreMinimal.h"
#include "WorldPartition/WorldPartitionRuntimeHash.h"
#include "WorldPartitionRuntimeSpatialHash.generated.h"

/** The cells at one position of one grid level, one for each set of data layers. */
USTRUCT()
struct FSpatialHashStreamingGridLayerCell
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY()
	TArray<TObjectPtr<UWorldPartitionRuntimeCell>> GridCells;
};

/** The cells of one size. */
USTRUCT()
struct FSpatialHashStreamingGridLevel
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY()
	TArray<FSpatialHashStreamingGridLayerCell> LayerCells;

	/** Maps a cell's key (row * cells per side + column) to its index in LayerCells. */
	UPROPERTY()
	TMap<int64, int32> LayerCellsMapping;
};

/** A hierarchy of square grids over an area. The cells of each level are twice as wide as those of the level below. */
struct ENGINE_API FSquare2DGridHelper
{
	struct FGridLevel
	{
		FVector2D Origin;
		int64 CellSize;
		int64 GridSize; // cells on each side

		/** Finds the cell at a position. Returns false outside the grid. */
		bool GetCellCoords(const FVector2D& InPos, FIntVector2& OutCoords) const;
		FBox2D GetCellBounds(const FIntVector2& Coords) const;
		int64 GetCellIndex(const FIntVector2& Coords) const { return int64(Coords.Y) * GridSize + Coords.X; }
	};

	FSquare2DGridHelper(const FBox& InWorldBounds, const FVector& InOrigin, int64 InCellSize);

	FVector2D Origin;
	int64 CellSize;
	TArray<FGridLevel> Levels;
};

/** A named grid of cells with a range at which they load. */
USTRUCT()
struct ENGINE_API FSpatialHashStreamingGrid
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY()
	FName GridName;

	UPROPERTY()
	FVector Origin = FVector::ZeroVector;

	UPROPERTY()
	int32 CellSize = 12800;

	UPROPERTY()
	float LoadingRange = 25600.f;

	UPROPERTY()
	FBox WorldBounds;

	UPROPERTY()
	TArray<FSpatialHashStreamingGridLevel> GridLevels;

	UPROPERTY()
	int32 GridIndex = INDEX_NONE;

	/** Returns the effective loading range, which a console command may have overridden. */
	float GetLoadingRange() const { return OverrideLoadingRange >= 0.f ? OverrideLoadingRange : LoadingRange; }
	FSquare2DGridHelper GetGridHelper() const { return FSquare2DGridHelper(WorldBounds, Origin, CellSize); }
	/** Collects the cells that touch a circle around the source. */
	void GetCells(
		const FWorldPartitionStreamingQuerySource& QuerySource, TSet<const UWorldPartitionRuntimeCell*>& OutCells, bool bEnableZCulling = false) const;
	void ForEachRuntimeCell(TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const;
	void AddCell(UWorldPartitionRuntimeCell* Cell, int32 GridLevel, const FIntVector2& Coords);
	/** These add or remove the cells of another grid, which must have the same geometry. */
	void InjectExternalStreamingObjectGrid(const FSpatialHashStreamingGrid& Other);
	void RemoveExternalStreamingObjectGrid(const FSpatialHashStreamingGrid& Other);

	float OverrideLoadingRange = -1.f;
};

/** Cells that join the grids of a spatial hash while they are injected. Each grid adds to the hash's grid of the same name. */
UCLASS()
class ENGINE_API URuntimeSpatialHashExternalStreamingObject : public URuntimeHashExternalStreamingObjectBase
{
	GENERATED_BODY()

public:
	virtual void ForEachStreamingCells(TFunctionRef<void(UWorldPartitionRuntimeCell&)> Func) override;

	UPROPERTY()
	TArray<FSpatialHashStreamingGrid> StreamingGrids;
};

/** Keeps the cells in square grids. */
UCLASS(AutoExpandCategories=(WorldPartition))
class ENGINE_API UWorldPartitionRuntimeSpatialHash : public UWorldPartitionRuntimeHash
{
	GENERATED_BODY()

public:
	virtual void ForEachStreamingCells(TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const override;
	virtual void ForEachStreamingCellsQuery(
		const FWorldPartitionStreamingQuerySource& QuerySource, TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const override;
	virtual void ForEachStreamingCellsSources(const TArray<FWorldPartitionStreamingSource>& Sources,
		TFunctionRef<bool(const UWorldPartitionRuntimeCell*, EStreamingSourceTargetState)> Func) const override;
	virtual bool InjectExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject) override;
	virtual bool RemoveExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject) override;

	const FSpatialHashStreamingGrid* GetStreamingGridByName(FName InGridName) const;
	FSpatialHashStreamingGrid* GetStreamingGridByIndex(int32 Index) { return StreamingGrids.IsValidIndex(Index) ? &StreamingGrids[Index] : nullptr; }

	UPROPERTY()
	TArray<FSpatialHashStreamingGrid> StreamingGrids;

private:
	/** Calls Change on each own grid, with the external object's grid of the same name. */
	void ChangeGrids(const URuntimeHashExternalStreamingObjectBase* External, void (FSpatialHashStreamingGrid::*Change)(const FSpatialHashStreamingGrid&));
};
