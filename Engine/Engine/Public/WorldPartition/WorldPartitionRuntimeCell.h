#pragma once

#include "CoreMinimal.h"
#include "Engine/LevelStreaming.h"
#include "UObject/Object.h"
#include "WorldPartitionRuntimeCell.generated.h"

class ULevel;
class UWorldPartition;

UENUM(BlueprintType)
enum class EWorldPartitionRuntimeCellState : uint8
{
	Unloaded,
	Loaded,
	Activated,
};

/** One square cell of a partitioned world, with a level that holds the actors in that area. */
UCLASS(Abstract)
class ENGINE_API UWorldPartitionRuntimeCell : public UObject
{
	GENERATED_BODY()

public:
	UWorldPartitionRuntimeCell(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	virtual ULevel* GetLevel() const { return nullptr; }
	virtual EWorldPartitionRuntimeCellState GetCurrentState() const { return EWorldPartitionRuntimeCellState::Unloaded; }
	virtual EStreamingStatus GetStreamingStatus() const { return LEVEL_Unloaded; }
	virtual void Load() const {}
	virtual void Activate() const {}
	virtual void Deactivate() const {}
	virtual void Unload() const {}

	bool IsAlwaysLoaded() const { return bIsAlwaysLoaded; }
	/** Returns whether the cell holds low-detail proxies of other cells, for viewing from a distance. */
	bool GetIsHLOD() const { return bIsHLOD; }
	void SetIsHLOD(bool bInIsHLOD) { bIsHLOD = bInIsHLOD; }
	const FBox& GetContentBounds() const { return ContentBounds; }
	const FBox& GetCellBounds() const { return CellBounds; }
	virtual FString GetDebugName() const { return GetName(); }

	UPROPERTY()
	FBox ContentBounds;

	UPROPERTY()
	FBox CellBounds;

protected:
	UPROPERTY()
	bool bIsAlwaysLoaded = false;

	UPROPERTY()
	bool bIsHLOD = false;
};
