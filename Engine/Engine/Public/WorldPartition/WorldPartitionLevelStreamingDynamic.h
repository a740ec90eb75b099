/*
 * Links a dynamic streaming level to the runtime cell it serves, and replaces the inherited way of
 * creating the level.
 */
#pragma once

#include "Engine/LevelStreamingDynamic.h"
#include "WorldPartitionLevelStreamingDynamic.generated.h"

class UWorldPartitionRuntimeLevelStreamingCell;

/** Streams the level of one cell. */
UCLASS()
class ENGINE_API UWorldPartitionLevelStreamingDynamic : public ULevelStreamingDynamic
{
	GENERATED_BODY()

public:
	void Initialize(const UWorldPartitionRuntimeLevelStreamingCell& InCell);
	const UWorldPartitionRuntimeLevelStreamingCell* GetWorldPartitionRuntimeCell() const { return StreamingCell; }

protected:
	virtual ULevel* CreateLevel() override;

private:
	/* Being a reflected property, this reference keeps the cell from being garbage collected;
	   Transient leaves it out of saved data. */
	UPROPERTY(Transient)
	TObjectPtr<const UWorldPartitionRuntimeLevelStreamingCell> StreamingCell;
};
