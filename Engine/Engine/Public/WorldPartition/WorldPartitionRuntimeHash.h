#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"
#include "WorldPartitionRuntimeHash.generated.h"

class URuntimeHashExternalStreamingObjectBase;
class UWorldPartition;
class UWorldPartitionRuntimeCell;

/** Cells that come from outside of the map, and go again. */
UCLASS()
class ENGINE_API URuntimeHashExternalStreamingObjectBase : public UObject
{
	GENERATED_BODY()

public:
	virtual void ForEachStreamingCells(TFunctionRef<void(UWorldPartitionRuntimeCell&)> Func) {}
};

/** Finds the cells of a partitioned world. */
UCLASS(Abstract, AutoExpandCategories=(WorldPartition), Within=WorldPartition)
class ENGINE_API UWorldPartitionRuntimeHash : public UObject
{
	GENERATED_BODY()

public:
	virtual UWorld* GetWorld() const override;
	UWorldPartition* GetOuterUWorldPartition() const;

	/** Calls with every cell until the function returns false. */
	virtual void ForEachStreamingCells(TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const {}
	virtual void ForEachStreamingCellsQuery(
		const FWorldPartitionStreamingQuerySource& QuerySource, TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const
	{}
	virtual void ForEachStreamingCellsSources(
		const TArray<FWorldPartitionStreamingSource>& Sources, TFunctionRef<bool(const UWorldPartitionRuntimeCell*, EStreamingSourceTargetState)> Func) const
	{}
	/** @return false when the object was not taken. */
	virtual bool InjectExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject);
	virtual bool RemoveExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject);

protected:
	UPROPERTY(Transient)
	TArray<TObjectPtr<URuntimeHashExternalStreamingObjectBase>> InjectedExternalStreamingObjects;
};
