#pragma once

#include "WorldPartition/WorldPartitionRuntimeCell.h"
#include "WorldPartitionRuntimeLevelStreamingCell.generated.h"

class UWorldPartitionLevelStreamingDynamic;

/** A cell that a streaming level brings in. */
UCLASS()
class ENGINE_API UWorldPartitionRuntimeLevelStreamingCell : public UWorldPartitionRuntimeCell
{
	GENERATED_BODY()

public:
	/** The part of the map's text that places the cell's actors. */
	FString MapText;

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
