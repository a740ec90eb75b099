/*
 * Keeps the subsystem's picture of loaded foliage in step with the levels of its world. LevelFound
 * enters a level's foliage in the octree, the component-to-type map and the cell-to-actor map,
 * settles removals that waited for those cells, and then removes the instances that the save data
 * lists. RemoveComponentsInLevel takes the entries out again before a level leaves.
 * mFoliageComponentOctreeIds tells where each component sits in the octree, so both must change
 * together.
 */
#include "World/KRFoliageRemovalSubsystem.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "InstancedFoliageActor.h"

// ---------------------------------------------------------------------------------------------------------------------
// The octree

FBoxCenterAndExtent AKRFoliageRemovalSubsystem::FOctreeSemantics::GetBoundingBox( const FOctreeElement& element )
{
	const UHierarchicalInstancedStaticMeshComponent* const Component = element.Component.Get();
	// A component that no longer exists gets an empty box at the origin.
	return Component ? FBoxCenterAndExtent( Component->Bounds ) : FBoxCenterAndExtent( FVector::ZeroVector, FVector::ZeroVector );
}

// The octree calls this whenever it places or moves an element, which keeps the ids usable for
// RemoveFromOctree. Add replaces an older id.
void AKRFoliageRemovalSubsystem::FOctreeSemantics::SetElementId( const FOctreeElement& element, FOctreeElementId2 id )
{
	element.Subsystem->mFoliageComponentOctreeIds.Add( element.Component, id );
}

AKRFoliageRemovalSubsystem::FFoliageComponentOctree AKRFoliageRemovalSubsystem::MakeOctree()
{
	constexpr double HalfExtent = 1048576.0; // Foliage outside of it is still found, but every search tests it.
	return FFoliageComponentOctree( FVector::ZeroVector, HalfExtent );
}

void AKRFoliageRemovalSubsystem::AddToOctree( UHierarchicalInstancedStaticMeshComponent* component )
{
	// There is room for one id per component, so an older element must go first; otherwise it
	// would stay in the tree with no way to remove it.
	RemoveFromOctree( component );
	mFoliageComponentOctree.AddElement( { component, this } );
}

void AKRFoliageRemovalSubsystem::RemoveFromOctree( const UHierarchicalInstancedStaticMeshComponent* component )
{
	const TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent> Key = const_cast<UHierarchicalInstancedStaticMeshComponent*>( component );
	if( const FOctreeElementId2* const Id = mFoliageComponentOctreeIds.Find( Key ) )
	{
		// This may shift another element into the free place, whose new id the octree reports
		// through SetElementId.
		mFoliageComponentOctree.RemoveElement( *Id );
		mFoliageComponentOctreeIds.Remove( Key );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Levels that come and go

void AKRFoliageRemovalSubsystem::LevelFound( ULevel* level )
{
	check( level );
	if( level->OwningWorld != GetWorld() || mFoliageGridSize == 0 )
	{
		return;
	}
	// Waiting removals are settled in here, so the save data is up to date when
	// ApplyInitialRemovals reads it.
	CacheFoliageHISMsForLevel( level );
	for( AActor* const Actor : level->Actors )
	{
		if( AInstancedFoliageActor* const FoliageActor = Cast<AInstancedFoliageActor>( Actor ) )
		{
			ApplyInitialRemovals( FoliageActor );
		}
	}
}

void AKRFoliageRemovalSubsystem::CacheFoliageHISMsForLevel( ULevel* level )
{
	TSet<FIntVector> Cells;
	for( AActor* const Actor : level->Actors )
	{
		AInstancedFoliageActor* const FoliageActor = Cast<AInstancedFoliageActor>( Actor );
		if( !IsValid( FoliageActor ) )
		{
			continue;
		}
		const FIntVector Cell = GetFoliageCellForIFA( FoliageActor );
		// A later actor for the same cell replaces the earlier one.
		mCellToLoadedIFAMap.Add( Cell, FoliageActor );
		Cells.Add( Cell );
		FoliageActor->ForEachFoliageInfo(
			[ this ]( UFoliageType* foliageType, FFoliageInfo& info )
			{
				if( foliageType && info.GetComponent() )
				{
					AddToOctree( info.GetComponent() );
					mFoliageComponentTypeMapping.Add( info.GetComponent(), foliageType );
				}
				return true;
			} );
	}

	// These remove instances and remember them, so they need the types of the whole level.
	TryResolveOldSavedRemovals( Cells );
	TryResolveDeprecatedTypesInSaves( Cells );
	TryResolveRemovalHashes( nullptr, Cells );
}

// Removes what the save data already lists, so it calls RemoveInstances directly and records
// nothing.
void AKRFoliageRemovalSubsystem::ApplyInitialRemovals( AInstancedFoliageActor* foliageActor )
{
	const FIntVector Cell = GetFoliageCellForIFA( foliageActor );
	foliageActor->ForEachFoliageInfo(
		[ & ]( UFoliageType* foliageType, FFoliageInfo& info )
		{
			const FFoliageRemovalSaveDataForFoliageType* const Removals = GetSaveDataForCellForFoliageType( Cell, foliageType );
			if( foliageType && Removals && info.GetComponent() )
			{
				// The indices are gathered first and removed in one call, since each removal can
				// change the indices of other instances.
				const TArray<int32> Removed = FindInstanceIdsForHashes( info.GetComponent(), Removals->RemovedLocationLookup );
				if( !Removed.IsEmpty() )
				{
					info.GetComponent()->RemoveInstances( Removed );
				}
			}
			return true;
		} );
}

void AKRFoliageRemovalSubsystem::RemoveComponentsInLevel( ULevel* level )
{
	// No level means that all of them go at once, as on a map change.
	if( !level )
	{
		mFoliageComponentOctree = MakeOctree();
		mFoliageComponentOctreeIds.Empty();
		return;
	}
	for( AActor* const Actor : level->Actors )
	{
		AInstancedFoliageActor* const FoliageActor = Cast<AInstancedFoliageActor>( Actor );
		if( !IsValid( FoliageActor ) )
		{
			continue;
		}
		// This may leave a null entry for a cell that was not registered, which
		// FindLoadedFoliageActor treats as not loaded.
		TObjectPtr<AInstancedFoliageActor>& Registered = mCellToLoadedIFAMap.FindOrAdd( GetFoliageCellForIFA( FoliageActor ) );
		if( Registered == FoliageActor ) // Another level may have brought a later actor for the cell.
		{
			Registered = nullptr;
		}
		FoliageActor->ForEachFoliageInfo(
			[ this ]( UFoliageType* foliageType, FFoliageInfo& info )
			{
				// An info without a component passes null, for which no id is stored, so nothing
				// happens.
				RemoveFromOctree( info.GetComponent() );
				mFoliageComponentTypeMapping.Remove( info.GetComponent() );
				return true;
			} );
	}
}

void AKRFoliageRemovalSubsystem::OnLevelAddedToWorld( ULevel* inLevel, UWorld* inWorld )
{
	check( inLevel );
	if( inWorld == GetWorld() )
	{
		LevelFound( inLevel );
	}
}

void AKRFoliageRemovalSubsystem::OnPreLevelRemovedFromWorld( ULevel* inLevel, UWorld* inWorld )
{
	// The process may hold other worlds, whose foliage lies in the same cells.
	if( inWorld == GetWorld() )
	{
		RemoveComponentsInLevel( inLevel );
	}
}
