/*
 * Lets real buildable actors stand in for lightweight instances while something needs an actor,
 * and takes them away again. FindOrSpawnBuildableForRuntimeData returns the record for a class and
 * index, or makes one around an actor from the pool or a plain spawn. The records are owned by
 * mTemporaryBuildables, while mTemporariesByKey, mRefreshedTemporaries and the converters refer to
 * them by pointer, so a removal must end in ForgetTemporary, which clears those pointers before
 * the record dies. Hovering a blueprint proxy creates records and holds them, and
 * RemoveStaleTemporaryBuildables removes those that nothing holds.
 */
#include "Factory/KRLightweightBuildableSubsystem.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Factory/KRLightweightBuildableOptions.h"
#include "Factory/KRLightweightBuildableRepProxy.h"

// Null means that the data has no handles, that class and index no longer name a valid
// lightweight, or that no actor could be had. out_spawned is true only when this call made the
// record.
FInstanceToTemporaryBuildable* AKRLightweightBuildableSubsystem::FindOrSpawnBuildableForRuntimeData(
	FRuntimeBuildableInstanceData* lightweight, int32 index, bool& out_spawned )
{
	out_spawned = false;
	if( !lightweight || lightweight->InstanceHandles.IsEmpty() )
	{
		return nullptr;
	}
	// The class is read from the metadata of the first handle, which is why data without handles
	// is turned away above.
	const TSharedPtr<FLightweightBuildableInstanceHandleMetadata> Metadata =
		lightweight->InstanceHandles[ 0 ]->GetInstanceMetadata<FLightweightBuildableInstanceHandleMetadata>();
	check( Metadata );
	UClass* const Class = Metadata->BuildableClass;
	if( !FindValidLightweight( Class, index ) )
	{
		return nullptr;
	}

	if( FInstanceToTemporaryBuildable* const Existing = mTemporariesByKey.FindRef( { Class, index } ) )
	{
		if( AKRBuildable* const Buildable = Existing->Buildable.Get() )
		{
			Buildable->SetBlueprintProxy( lightweight->BlueprintProxy.Get() );
			return Existing;
		}
		// The actor has died without its record. The record must go before a new one takes the
		// same key, or the map would lose sight of it while the array still owned it.
		RemoveInstanceToTemporary( Existing );
	}

	const bool UsePool = FLightweightBuildableOptions::Read().UsePool;
	AKRBuildable* const Buildable = UsePool ? mBuildablePool.GetBuildableFromPool( this, lightweight, index, Class )
											: SpawnUnpooledTemporary( Class, *lightweight, index );
	if( !Buildable )
	{
		return nullptr;
	}

	FInstanceToTemporaryBuildable* const Temporary = mTemporaryBuildables.Add_GetRef( MakeUnique<FInstanceToTemporaryBuildable>() ).Get();
	Temporary->BuildableClass = Class;
	Temporary->RuntimeIndex = index;
	Temporary->Buildable = Buildable;
	// The option is read again for every spawn and may change in between, so the record remembers
	// where its actor came from and has to return to.
	Temporary->IsPooled = UsePool;
	mTemporariesByKey.Add( Temporary->GetKey(), Temporary );
	out_spawned = true;
	return Temporary;
}

AKRBuildable* AKRLightweightBuildableSubsystem::SpawnUnpooledTemporary(
	TSubclassOf<AKRBuildable> buildableClass, const FRuntimeBuildableInstanceData& lightweight, int32 index )
{
	AKRBuildable* const Buildable = AKRBuildable::BeginSpawnLightweightTemporary( *GetWorld(), buildableClass, lightweight.Transform );
	if( Buildable )
	{
		Buildable->FinishSpawning( lightweight.Transform );
		// The actor takes over the instance only after it has finished spawning.
		Buildable->StandInForLightweight( lightweight, index );
	}
	return Buildable;
}

// Only looks and never spawns. Null means either no record or a record whose actor is gone.
AKRBuildable* AKRLightweightBuildableSubsystem::FindTemporaryByBuildableClassAndIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index ) const
{
	const FInstanceToTemporaryBuildable* const Temporary = mTemporariesByKey.FindRef( { buildableClass, index } );
	return Temporary ? Temporary->Buildable.Get() : nullptr;
}

// Hands the instance back to the subsystem, frees the record and then disposes of the actor. Null
// is allowed, so callers can pass a failed lookup straight in.
void AKRLightweightBuildableSubsystem::RemoveInstanceToTemporary( FInstanceToTemporaryBuildable* temporary )
{
	if( !temporary )
	{
		return;
	}
	// If the instance itself has been removed there are no handles to hand back, but the record
	// and the actor still have to go.
	if( const FRuntimeBuildableInstanceData* const Lightweight = FindValidLightweight( temporary->BuildableClass, temporary->RuntimeIndex ) )
	{
		for( FInstanceHandle* const Handle : Lightweight->InstanceHandles )
		{
			Handle->SetOwner( this );
		}
	}

	// Both values are copied out because ForgetTemporary frees the record, after which temporary
	// dangles.
	AKRBuildable* const Buildable = temporary->Buildable.Get();
	const bool IsPooled = temporary->IsPooled;
	ForgetTemporary( temporary );
	if( Buildable && IsPooled )
	{
		mBuildablePool.ReturnBuildableToPool( Buildable );
	}
	else if( Buildable )
	{
		Buildable->StopStandingInForLightweight();
		// Set before Destroy, so code that runs during the destruction already sees it.
		Buildable->mHandedToLightweightSubsystem = true;
		Buildable->SetActorHiddenInGame( true );
		Buildable->DisableCollisionAndPhysics();
		Buildable->Destroy();
	}
}

void AKRLightweightBuildableSubsystem::RemoveTemporaryBuildableForInstanceIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	RemoveInstanceToTemporary( mTemporariesByKey.FindRef( { buildableClass, index } ) );
}

// The record must still be in mTemporaryBuildables, because a search that finds nothing gives
// INDEX_NONE, which RemoveAt does not accept.
void AKRLightweightBuildableSubsystem::ForgetTemporary( FInstanceToTemporaryBuildable* temporary )
{
	for( FInstanceConverterInstigator& Converter : mActiveInstanceConverters )
	{
		Converter.Temporaries.Remove( temporary );
	}
	mRefreshedTemporaries.Remove( temporary );
	// The key is read from the record, so this has to come before the array frees it.
	mTemporariesByKey.Remove( temporary->GetKey() );
	mTemporaryBuildables.RemoveAt( mTemporaryBuildables.FindLastByPredicate(
		[ temporary ]( const TUniquePtr<FInstanceToTemporaryBuildable>& each ) { return each.Get() == temporary; } ) );
}

// Dereferences the actor, so the caller must have checked that it is valid, as
// RemoveStaleTemporaryBuildables does.
bool AKRLightweightBuildableSubsystem::ShouldKeepTemporary( const FInstanceToTemporaryBuildable& temporary ) const
{
	AKRBlueprintProxy* const Blueprint = temporary.BlueprintProxy.Get();
	return mRefreshedTemporaries.Contains( &temporary ) || ( Blueprint && mCurrentlyHoveredBlueprintProxies.Contains( Blueprint ) )
		|| temporary.Buildable->GetIsQueuedForDismantle() || temporary.Buildable->GetIsDismantled();
}

void AKRLightweightBuildableSubsystem::RemoveStaleTemporaryBuildables( int32 maxNum )
{
	int32 NumRemoved = 0;
	// Walks backwards, so a removal shifts only entries that were already visited. Records with a
	// dead actor do not count towards maxNum: with a limit of 2, one dead record and four idle
	// ones, three go.
	for( int32 Position = mTemporaryBuildables.Num() - 1; Position >= 0; --Position )
	{
		FInstanceToTemporaryBuildable* const Temporary = mTemporaryBuildables[ Position ].Get();
		if( !Temporary->Buildable.IsValid() )
		{
			RemoveInstanceToTemporary( Temporary );
		}
		else if( NumRemoved < maxNum && !ShouldKeepTemporary( *Temporary ) )
		{
			RemoveInstanceToTemporary( Temporary );
			++NumRemoved;
		}
	}
}

void AKRLightweightBuildableSubsystem::CopyCustomizationDataFromTemporaryToInstance( AKRBuildable* buildable )
{
	FRuntimeBuildableInstanceData* const Lightweight = buildable ? FindValidLightweight( buildable->GetClass(), buildable->GetLightweightRuntimeIndex() )
																 : nullptr;
	if( !Lightweight )
	{
		return;
	}
	Lightweight->CustomizationData = buildable->GetCustomizationData_Native();
	// Brings the data to a fixed length: a shorter array is filled up with zeros, a longer one is
	// cut. The instance and the replication proxies both get this resized copy.
	Lightweight->CustomizationData.Data.SetNumZeroed( KRCustomDataIndex::NumPerInstance );
	ApplyCustomization( *Lightweight );

	for( AKRLightweightBuildableRepProxy* const Proxy : mAllLightweightReplicationProxies )
	{
		Proxy->AddCustomizationDataForIndex( buildable->GetClass(), Lightweight->CustomizationData, buildable->GetLightweightRuntimeIndex() );
	}
}

void AKRLightweightBuildableSubsystem::BlueprintProxyHoveredForDismantle( AKRBlueprintProxy* proxy )
{
	if( !proxy )
	{
		return;
	}
	mCurrentlyHoveredBlueprintProxies.AddUnique( proxy );
	for( const FBuildableClassLightweightIndices& Entry : proxy->GetLightweightClassAndIndices() )
	{
		for( const int32 Index : Entry.Indices )
		{
			bool Spawned = false;
			// An index that is no longer valid gives null data, which gives a null record, so it
			// is skipped.
			if( FInstanceToTemporaryBuildable* const Temporary = FindOrSpawnBuildableForRuntimeData(
					FindValidLightweight( Entry.BuildableClass, Index ), Index, Spawned ) )
			{
				// This link is what lets ShouldKeepTemporary hold the record for as long as the
				// proxy is hovered.
				Temporary->BlueprintProxy = proxy;
				proxy->RegisterBuildable( Temporary->Buildable.Get() );
			}
		}
	}
}

// Only ends the hold. The actors stay until RemoveStaleTemporaryBuildables reaches them.
void AKRLightweightBuildableSubsystem::BlueprintProxyStopHoveredForDismantle( AKRBlueprintProxy* proxy ) { mCurrentlyHoveredBlueprintProxies.Remove( proxy ); }
