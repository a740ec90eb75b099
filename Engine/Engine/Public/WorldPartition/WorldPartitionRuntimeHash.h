#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"
#include "WorldPartitionRuntimeHash.generated.h"

class URuntimeHashExternalStreamingObjectBase;
class UWorldPartition;
class UWorldPartitionRuntimeCell;

/** A set of cells from outside the map that can be added and removed at run time. */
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

	/** Calls Func for every cell, until it returns false. */
	virtual void ForEachStreamingCells(TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const {}
	virtual void ForEachStreamingCellsQuery(
		const FWorldPartitionStreamingQuerySource& QuerySource, TFunctionRef<bool(const UWorldPartitionRuntimeCell*)> Func) const
	{}
	virtual void ForEachStreamingCellsSources(
		const TArray<FWorldPartitionStreamingSource>& Sources, TFunctionRef<bool(const UWorldPartitionRuntimeCell*, EStreamingSourceTargetState)> Func) const
	{}
	/** Adds the cells of an external streaming object. Returns false if the object was not accepted. */
	virtual bool InjectExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject);
	virtual bool RemoveExternalStreamingObject(URuntimeHashExternalStreamingObjectBase* ExternalStreamingObject);

protected:
	UPROPERTY(Transient)
	TArray<TObjectPtr<URuntimeHashExternalStreamingObjectBase>> InjectedExternalStreamingObjects;
};
