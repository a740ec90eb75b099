#include "World/KRWorldPartitionRuntimeSpatialHash.h"

#include "Engine/World.h"
#include "KRLogCategories.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWorldPartitionRuntimeSpatialHash)

bool UKRWorldPartitionRuntimeSpatialHash::InjectExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject )
{
	const bool IsTaken = Super::InjectExternalStreamingObject( externalStreamingObject );
	mNameToCellMapDirty |= IsTaken;
	return IsTaken;
}

bool UKRWorldPartitionRuntimeSpatialHash::RemoveExternalStreamingObject( URuntimeHashExternalStreamingObjectBase* externalStreamingObject )
{
	const bool IsRemoved = Super::RemoveExternalStreamingObject( externalStreamingObject );
	mNameToCellMapDirty |= IsRemoved;
	return IsRemoved;
}

const UWorldPartitionRuntimeCell* UKRWorldPartitionRuntimeSpatialHash::FindCellByName( FName cellName ) const
{
	if( mNameToCellMapDirty )
	{
		RebuildNameToCellMap();
		mNameToCellMapDirty = false;
	}
	return mNameToCellMap.FindRef( cellName );
}

void UKRWorldPartitionRuntimeSpatialHash::RebuildNameToCellMap() const
{
	mNameToCellMap.Reset();
	ForEachStreamingCells(
		[ this ]( const UWorldPartitionRuntimeCell* cell )
		{
			const UWorldPartitionRuntimeCell* const Other = mNameToCellMap.FindRef( cell->GetFName() );
			UE_CLOG(
				Other, LogGame, Fatal, TEXT( "World Partition Cells with Duplicate Names found: '%s' and '%s'" ), *cell->GetFullName(), *Other->GetFullName() );
			mNameToCellMap.Add( cell->GetFName(), cell );
			return true;
		} );
	UE_LOG( LogGame, Log, TEXT( "Built World Partition cell cache for World '%s', %d cells in cache." ), *GetPathNameSafe( GetWorld() ), mNameToCellMap.Num() );
}
