#pragma once

#include "WorldPartition/WorldPartitionRuntimeSpatialHash.h"
#include "KRWorldPartitionRuntimeSpatialHash.generated.h"

/** A spatial hash that can also find cells by name, which is how saves refer to them, and tell whether a place is streamed in. */
UCLASS()
class TESSELLARIS_API UKRWorldPartitionRuntimeSpatialHash : public UWorldPartitionRuntimeSpatialHash
{
	GENERATED_BODY()

public:
	bool InjectExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject ) override;
	bool RemoveExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject ) override;

	const UWorldPartitionRuntimeCell* FindCellByName( FName cellName ) const;

	/** Returns whether a cell of the named grid that contains the location is loaded and visible. */
	bool IsCellContainingWorldLocationLoaded( FName gridName, const FVector& location ) const;
	/** Returns whether the named grid has a cell that contains the location, loaded or not. Where the map has no actors, there is none. */
	bool HasCellContainingWorldLocation( FName gridName, const FVector& location ) const;

private:
	void RebuildNameToCellMap() const;

	UPROPERTY( Transient )
	mutable TMap<FName, TObjectPtr<const UWorldPartitionRuntimeCell>> mNameToCellMap;

	/** Whether cells were added or removed since the map of names was built. */
	mutable bool mNameToCellMapDirty = true;
};
