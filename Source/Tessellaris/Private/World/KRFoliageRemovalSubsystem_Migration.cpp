/*
 * Brings older removals in line with the current grid and the loaded foliage. Locations known only
 * by type name are filed by cell in mUnresolvedSaveData and wait there until the cell's foliage
 * actor is loaded, when TryResolveOldSavedRemovals matches them to instances and removes these.
 * RebuildSaveData sorts both stores into cells of another size, for which the stored locations
 * suffice.
 */
#include "World/KRFoliageRemovalSubsystem.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "FoliageType.h"
#include "HAL/PlatformTime.h"
#include "InstancedFoliageActor.h"
#include "KRLogCategories.h"

/** Adds each location to the removals that findRemovals returns for its cell. Leaves out locations that are not finite. */
template<class T>
static void FileFoliageLocations( const T& locations, uint32 gridSize, TFunctionRef<FFoliageRemovalSaveDataForFoliageType&( const FIntVector& )> findRemovals )
{
	// Neighbours mostly lie in the same cell.
	FFoliageRemovalSaveDataForFoliageType* Removals = nullptr;
	FIntVector CellOfRemovals = FIntVector::ZeroValue;
	for( const FVector& Location : locations )
	{
		if( Location.ContainsNaN() )
		{
			continue;
		}
		const FIntVector Cell = AKRFoliageRemovalSubsystem::GetFoliageCellForLocation( Location, gridSize );
		// Without the null test, a first location in cell zero would match the initial
		// CellOfRemovals and use a null pointer.
		if( !Removals || Cell != CellOfRemovals )
		{
			// findRemovals may add to a map and so move older entries, which is why the pointer is
			// replaced here and not kept per cell.
			Removals = &findRemovals( Cell );
			CellOfRemovals = Cell;
		}
		Removals->AddRemovedLocation( Location );
	}
}

void AKRFoliageRemovalSubsystem::RecordUnregisteredRemovalLocations( const TSet<FVector>& locations, const FName& foliageTypeName )
{
	// Without a grid, the removals keep the cells with which they were saved.
	const uint32 GridSize = mFoliageGridSize != 0 ? mFoliageGridSize : mSavedFoliageGridSize;
	TSet<FIntVector> Cells;
	FileFoliageLocations( locations, GridSize,
		[ & ]( const FIntVector& cell ) -> FFoliageRemovalSaveDataForFoliageType&
		{
			Cells.Add( cell );
			return GetOrCreateUnresolvedSaveDataForCellForFoliageType( cell, foliageTypeName );
		} );
	// Cells whose actor is loaded are settled now; the others wait for CacheFoliageHISMsForLevel.
	TryResolveOldSavedRemovals( Cells );
}

void AKRFoliageRemovalSubsystem::TryResolveOldSavedRemovals( const TSet<FIntVector>& cells )
{
	for( const FIntVector& Cell : cells )
	{
		AInstancedFoliageActor* const FoliageActor = FindLoadedFoliageActor( Cell );
		FFoliageRemovalUnresolvedSaveDataPerCell Unresolved;
		// The order of the tests counts: an entry is taken out only if its actor is loaded, so the
		// others keep waiting. Once out, it is not tried again, and names or locations without a
		// match are dropped with it.
		if( !FoliageActor || !mUnresolvedSaveData.RemoveAndCopyValue( Cell, Unresolved ) )
		{
			continue;
		}
		for( const auto& [ TypeName, Removals ] : Unresolved.SaveDataMap )
		{
			FoliageActor->ForEachFoliageInfo(
				[ &, Name = TypeName, &Hashes = Removals.RemovedLocationLookup ]( const UFoliageType* foliageType, const FFoliageInfo& info )
				{
					if( foliageType && foliageType->GetFName() == Name && info.GetComponent() )
					{
						const TArray<int32> Instances = FindInstanceIdsForHashes( info.GetComponent(), Hashes );
						if( !Instances.IsEmpty() )
						{
							RemoveFoliageInstances( nullptr, info.GetComponent(), Instances, nullptr );
						}
					}
					return true;
				} );
		}
	}
}

void AKRFoliageRemovalSubsystem::TryResolveDeprecatedTypesInSaves( const TSet<FIntVector>& cells )
{
	if( !HasAuthority() )
	{
		return;
	}
	for( const FIntVector& Cell : cells )
	{
		FFoliageRemovalSaveDataPerCell* const CellData = mSaveData.Find( Cell );
		const AInstancedFoliageActor* const FoliageActor = FindLoadedFoliageActor( Cell );
		if( !CellData || !FoliageActor )
		{
			continue;
		}
		for( auto It = CellData->SaveDataMap.CreateIterator(); It; ++It )
		{
			// Drops the removals of types that the cell's actor does not contain. Cells without a
			// loaded actor were skipped above, as nothing is known of their types.
			if( It.Key() && !FoliageActor->FindInfo( It.Key() ) )
			{
				It.RemoveCurrent();
			}
		}
	}
}

/** Returns the removals in cells of another size, without empty ones, and with one bucket in each. */
template<class CellDataType> static TMap<FIntVector, CellDataType> DivideFoliageRemovals( const TMap<FIntVector, CellDataType>& cells, uint32 gridSize )
{
	TMap<FIntVector, CellDataType> Result;
	for( const auto& [ OldCell, CellData ] : cells )
	{
		for( const auto& [ FoliageType, Removals ] : CellData.SaveDataMap )
		{
			// The old cell plays no part: when the size goes from 1000 to 2000, X = 1500 moves
			// from cell 1 to 0 and X = 2500 from 2 to 1. Several old cells may feed one new cell.
			FileFoliageLocations( Removals.RemovedLocations, gridSize,
				[ &Result, &Type = FoliageType ]( const FIntVector& cell ) -> FFoliageRemovalSaveDataForFoliageType&
				{ return Result.FindOrAdd( cell ).SaveDataMap.FindOrAdd( Type ); } );
		}
	}
	for( auto& [ Cell, CellData ] : Result )
	{
		for( auto& [ FoliageType, Removals ] : CellData.SaveDataMap )
		{
			Removals.MergeBuckets();
		}
	}
	return Result;
}

void AKRFoliageRemovalSubsystem::RebuildSaveData( int32 saveVersion, int32 gridSize )
{
	UE_LOG( LogFactory, Log, TEXT( "Detected foliage grid size change. Rebuilding save data." ) );
	const double StartTime = FPlatformTime::Seconds();
	mSaveData = DivideFoliageRemovals( mSaveData, uint32( gridSize ) );
	mUnresolvedSaveData = DivideFoliageRemovals( mUnresolvedSaveData, uint32( gridSize ) );
	UE_LOG( LogFactory, Log, TEXT( "Done. Took %.4f seconds" ), FPlatformTime::Seconds() - StartTime );
}
