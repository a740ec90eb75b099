/*
 * Removes foliage instances from their components and records their world locations in the save
 * data of the cell and foliage type, so that listeners can be told which bucket is new. An
 * instance can be named by its index or by a hash of its location. Hashes for a cell whose foliage
 * actor is not loaded wait in mPendingRemovalHashes. Once TryResolveRemovalHashes runs with that
 * cell loaded, they are turned into indices and take the same path as a direct removal.
 */
#include "World/KRFoliageRemovalSubsystem.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "FoliageType.h"
#include "GameFramework/PlayerController.h"
#include "InstancedFoliageActor.h"
#include "KRGameplayEventTags.h"
#include "KRLogCategories.h"
#include "World/KRFoliageResourceUserData.h"

// A null type or a source that is not a static mesh leaves Mesh null, which IsValid turns into
// false.
bool AKRFoliageRemovalSubsystem::IsRemovable( const UFoliageType* foliageType )
{
	const UStaticMesh* const Mesh = foliageType ? Cast<UStaticMesh>( foliageType->GetSource() ) : nullptr;
	return IsValid( Mesh ) && Mesh->GetAssetUserData<UKRFoliageResourceUserData>();
}

bool AKRFoliageRemovalSubsystem::RemoveFoliageInstance( UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex, FTransform* out_transform )
{
	check( component );
	// The cell is derived from the foliage actor that owns the component, so a component with
	// another outer stops at the check.
	const AInstancedFoliageActor* const FoliageActor = Cast<AInstancedFoliageActor>( component->GetOuter() );
	check( FoliageActor );

	FTransform Transform;
	if( !component->GetInstanceTransform( instanceIndex, Transform, true ) )
	{
		UE_LOG( LogFactory, Error,
			TEXT( "AKRFoliageRemovalSubsystem::RemoveFoliageInstance cannot get transform for foliage instance id '%d' in hism with '%d' instances" ),
			instanceIndex, component->GetInstanceCount() );
		return false;
	}
	const UFoliageType* const FoliageType = GetFoliageType( component );
	if( !FoliageType )
	{
		return false;
	}

	const FIntVector Cell = GetFoliageCellForIFA( FoliageActor );
	FFoliageRemovalSaveDataForFoliageType& Removals = GetOrCreateSaveDataForCellForFoliageType( Cell, FoliageType );
	// Read before the location is added: with 3 buckets present, listeners receive 3, and the
	// replication proxy reads from that index onwards.
	const int32 Bucket = Removals.RemovalBuckets.Num();
	if( Removals.AddRemovedLocation( Transform.GetLocation() ) )
	{
		mOnFoliageBucketRemoved.Broadcast( Cell, FoliageType, Bucket );
	}
	// This comes after the transform has been read, because the index no longer stands for this
	// instance once it is removed.
	component->RemoveInstance( instanceIndex );
	if( out_transform )
	{
		*out_transform = Transform;
	}
	return true;
}

bool AKRFoliageRemovalSubsystem::RemoveFoliageInstances(
	APlayerController* player, UHierarchicalInstancedStaticMeshComponent* component, const TArray<int32>& instances, TArray<FTransform>* out_transforms )
{
	check( component );
	const AInstancedFoliageActor* const FoliageActor = Cast<AInstancedFoliageActor>( component->GetOuter() );
	check( FoliageActor );

	if( const UFoliageType* const FoliageType = GetFoliageType( component ) )
	{
		TArray<FTransform> Transforms;
		TArray<FVector> Locations;
		Transforms.SetNum( instances.Num() );
		Locations.Reserve( instances.Num() );
		for( int32 Index = 0; Index < instances.Num(); ++Index )
		{
			// The call sits in verify rather than check because verify still evaluates its
			// expression in builds where checks are compiled out. Otherwise the transforms would
			// stay unset there.
			verify( component->GetInstanceTransform( instances[ Index ], Transforms[ Index ], true ) );
			Locations.Add( Transforms[ Index ].GetLocation() );
		}

		const FIntVector Cell = GetFoliageCellForIFA( FoliageActor );
		FFoliageRemovalSaveDataForFoliageType& Removals = GetOrCreateSaveDataForCellForFoliageType( Cell, FoliageType );
		const int32 Bucket = Removals.RemovalBuckets.Num();
		if( Removals.AddRemovedLocations( Locations ) )
		{
			mOnFoliageBucketRemoved.Broadcast( Cell, FoliageType, Bucket );
			// Gameplay is told once for the whole batch, with the number of instances, and only on
			// the authority when a valid player caused the removal.
			if( IsValid( player ) && HasAuthority() )
			{
				KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::FoliageInstancesRemoved, player, instances.Num() );
			}
		}
		if( out_transforms )
		{
			*out_transforms = MoveTemp( Transforms );
		}
	}
	// An empty list returns false without touching the component.
	return !instances.IsEmpty() && component->RemoveInstances( instances );
}

bool AKRFoliageRemovalSubsystem::RemoveFoliageInstance( APlayerController* player, FFoliageInstanceStableId stableId )
{
	if( !stableId.IsValid() )
	{
		return false;
	}
	if( !FindLoadedFoliageActor( stableId.FoliageCell ) )
	{
		// The instance cannot be looked up while its cell is unloaded, so true here means that the
		// request was queued, not that anything has gone yet.
		RemoveFoliageInstanceHashes( player, stableId.FoliageCell, stableId.FoliageType, { stableId.InstanceHash } );
		return true;
	}
	UHierarchicalInstancedStaticMeshComponent* const Component = GetHISM( stableId );
	if( !Component )
	{
		return false;
	}
	const TArray<int32> Instances = FindInstanceIdsForHashes( Component, { stableId.InstanceHash } );
	return !Instances.IsEmpty() && RemoveFoliageInstances( player, Component, Instances, nullptr );
}

void AKRFoliageRemovalSubsystem::RemoveFoliageInstanceHashes(
	APlayerController* player, FIntVector cell, const UFoliageType* foliageType, const TSet<uint32>& hashes )
{
	if( foliageType )
	{
		// Hashes are kept in a set per cell and type, so asking twice for the same instance stores
		// it once. The cast is needed because the map key is a pointer to a non-const type.
		mPendingRemovalHashes.FindOrAdd( cell ).FindOrAdd( const_cast<UFoliageType*>( foliageType ) ).Append( hashes );
		TryResolveRemovalHashes( player, { cell } );
	}
}

void AKRFoliageRemovalSubsystem::TryResolveRemovalHashes( APlayerController* player, const TSet<FIntVector>& cells )
{
	for( const FIntVector& Cell : cells )
	{
		TMap<TObjectPtr<UFoliageType>, TSet<uint32>> HashesOfTypes;
		// The order of the two tests matters: the entry leaves the map only if the actor is
		// loaded, so other cells keep their hashes. From here on the loop works on a local copy,
		// and hashes that match no instance are dropped with it.
		if( !FindLoadedFoliageActor( Cell ) || !mPendingRemovalHashes.RemoveAndCopyValue( Cell, HashesOfTypes ) )
		{
			continue;
		}
		for( const auto& [ FoliageType, Hashes ] : HashesOfTypes )
		{
			UHierarchicalInstancedStaticMeshComponent* const Component = GetHISM( Cell, FoliageType );
			const TArray<int32> Instances = Component ? FindInstanceIdsForHashes( Component, Hashes ) : TArray<int32>();
			if( !Instances.IsEmpty() )
			{
				RemoveFoliageInstances( player, Component, Instances, nullptr );
			}
		}
	}
}

int32 AKRFoliageRemovalSubsystem::GetNumPendingRemovalHashes() const
{
	int32 Num = 0;
	for( const auto& [ Cell, HashesOfTypes ] : mPendingRemovalHashes )
	{
		for( const auto& [ FoliageType, Hashes ] : HashesOfTypes )
		{
			Num += Hashes.Num();
		}
	}
	return Num;
}

// Scans all instances and returns the matching indices in ascending order. Two instances with the
// same hash are both returned. The indices hold only until the component's instances change, so
// callers use them at once.
TArray<int32> AKRFoliageRemovalSubsystem::FindInstanceIdsForHashes( const UHierarchicalInstancedStaticMeshComponent* component, const TSet<uint32>& hashes )
{
	TArray<int32> Instances;
	const int32 NumInstances = component->GetInstanceCount();
	Instances.Reserve( FMath::Min( hashes.Num(), NumInstances ) );
	FTransform Transform;
	for( int32 Index = 0; Index < NumInstances; ++Index )
	{
		// The transform is requested in world space, the same space as the locations that the
		// removal methods record.
		if( component->GetInstanceTransform( Index, Transform, true ) && hashes.Contains( HashFoliageInstanceLocation( Transform.GetLocation() ) ) )
		{
			Instances.Add( Index );
		}
	}
	return Instances;
}
