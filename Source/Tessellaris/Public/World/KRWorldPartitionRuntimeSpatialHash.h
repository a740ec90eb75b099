#pragma once

#include "WorldPartition/WorldPartitionRuntimeSpatialHash.h"
#include "KRWorldPartitionRuntimeSpatialHash.generated.h"

/** Finds the cells of a partitioned world also by their name, as saves know them. */
UCLASS()
class TESSELLARIS_API UKRWorldPartitionRuntimeSpatialHash : public UWorldPartitionRuntimeSpatialHash
{
	GENERATED_BODY()

public:
	bool InjectExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject ) override;
	bool RemoveExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject ) override;

	const UWorldPartitionRuntimeCell* FindCellByName( FName cellName ) const;

private:
	void RebuildNameToCellMap() const;

	UPROPERTY( Transient )
	mutable TMap<FName, TObjectPtr<const UWorldPartitionRuntimeCell>> mNameToCellMap;

	/** Cells have come or gone. */
	mutable bool mNameToCellMapDirty = true;
};
