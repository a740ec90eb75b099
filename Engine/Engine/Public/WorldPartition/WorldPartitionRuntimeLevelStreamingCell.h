#pragma once

#include "WorldPartition/WorldPartitionRuntimeCell.h"
#include "WorldPartitionRuntimeLevelStreamingCell.generated.h"

class UWorldPartitionLevelStreamingDynamic;

/** A cell that is loaded by a streaming level. */
UCLASS()
class ENGINE_API UWorldPartitionRuntimeLevelStreamingCell : public UWorldPartitionRuntimeCell
{
	GENERATED_BODY()

public:
	/** The parsed map file, and the sections of it that describe the cell's actors. */
	TSharedPtr<class FMapFile> Map;
	TArray<int32> ActorSections;

	virtual ULevel* GetLevel() const override;
	virtual EWorldPartitionRuntimeCellState GetCurrentState() const override;
	virtual EStreamingStatus GetStreamingStatus() const override;
	virtual void Load() const override;
	virtual void Activate() const override;
	virtual void Deactivate() const override;
	virtual void Unload() const override;
	UWorldPartitionLevelStreamingDynamic* GetLevelStreaming() const { return LevelStreaming; }

private:
	UWorldPartitionLevelStreamingDynamic* GetOrCreateLevelStreaming() const;

	UPROPERTY(Transient)
	mutable TObjectPtr<UWorldPartitionLevelStreamingDynamic> LevelStreaming;
};
