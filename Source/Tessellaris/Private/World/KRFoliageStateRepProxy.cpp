/*
 * Sends the hashes of removed foliage to the client that owns this actor. On the server,
 * mPendingReplicationBuckets holds, per cell and foliage type, the first bucket still to be sent.
 * Tick turns entries near the actor into replicated bundles while slots are free. The client
 * queues each received bundle for confirmation and sends it back from its own Tick, whereupon the
 * server drops the bundle and its slot is free again.
 */
#include "World/KRFoliageStateRepProxy.h"

#include "Components/SceneComponent.h"
#include "FoliageType.h"
#include "Net/UnrealNetwork.h"
#include "World/KRFoliageRemovalBundle.h"
#include "World/KRFoliageRemovalSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageStateRepProxy )

AKRFoliageStateRepProxy::AKRFoliageStateRepProxy()
{
	// The base class is dormant, but the bundles need an open channel.
	NetDormancy = DORM_Awake;
	NetPriority = 0.5f;
	bOnlyRelevantToOwner = true;
	// AddBundle registers its bundles with AddReplicatedSubObject, and that list is used for
	// replication only with this flag set.
	bReplicateUsingRegisteredSubObjectList = true;

	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

void AKRFoliageStateRepProxy::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRFoliageStateRepProxy, mPendingBundles );
}

void AKRFoliageStateRepProxy::BeginPlay()
{
	Super::BeginPlay();
	AKRFoliageRemovalSubsystem* const Subsystem = HasAuthority() ? AKRFoliageRemovalSubsystem::Get( GetWorld() ) : nullptr;
	if( !Subsystem )
	{
		return;
	}
	// Removals made before this actor existed were broadcast without it, so each type with
	// recorded locations is queued from bucket 0. The subscription below covers what follows.
	for( const auto& [ Cell, CellData ] : Subsystem->GetSaveData() )
	{
		for( const auto& [ FoliageType, Removals ] : CellData.SaveDataMap )
		{
			if( FoliageType && !Removals.RemovedLocations.IsEmpty() )
			{
				mPendingReplicationBuckets.FindOrAdd( Cell ).Add( FoliageType.Get(), 0 );
			}
		}
	}
	Subsystem->mOnFoliageBucketRemoved.AddUObject( this, &AKRFoliageStateRepProxy::OnFoliageBucketRemoved );
}

void AKRFoliageStateRepProxy::OnFoliageBucketRemoved( const FIntVector& inCell, const UFoliageType* forFoliageType, int32 bucketId )
{
	// An older bucket that still waits takes all later ones along.
	TMap<TWeakObjectPtr<const UFoliageType>, int32>& Types = mPendingReplicationBuckets.FindOrAdd( inCell );
	// If bucket 2 waits and bucket 5 is reported, the entry stays at 2, and AddBundle later sends
	// from 2 to the end. Overwriting it with 5 would lose buckets 2 to 4.
	if( !Types.Contains( forFoliageType ) )
	{
		Types.Add( forFoliageType, bucketId );
	}
}

void AKRFoliageStateRepProxy::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !HasAuthority() )
	{
		// Without a connection the server call would be lost, so the confirmations stay queued and
		// the tick stays on.
		if( GetNetConnection() )
		{
			for( const TWeakObjectPtr<UKRFoliageRemovalBundle>& Bundle : mBundlesToConfirm )
			{
				// The queue holds weak pointers, so a bundle that has gone in the meantime is
				// skipped.
				if( Bundle.IsValid() )
				{
					Server_ConfirmFullyReplicated( Bundle.Get() );
				}
			}
			mBundlesToConfirm.Reset();
		}
		SetActorTickEnabled( !mBundlesToConfirm.IsEmpty() );
		return;
	}

	const AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	// Unconfirmed bundles limit how much is under way at once. What does not fit waits for a later
	// tick.
	if( mPendingReplicationBuckets.IsEmpty() || !Subsystem || mPendingBundles.Num() >= mMaxPendingBundles )
	{
		return;
	}
	// The radius applies to all three axes, so the area is a box of cells with both corners
	// included. If Highest.X is 1, a cell with X = 1 is handled, while one with X = 2 stays queued
	// until it lies within the box.
	const FVector Radius( mReplicationRadius );
	const FIntVector Lowest = AKRFoliageRemovalSubsystem::GetFoliageCellForLocation( GetActorLocation() - Radius, Subsystem->GetFoliageGridSize() );
	const FIntVector Highest = AKRFoliageRemovalSubsystem::GetFoliageCellForLocation( GetActorLocation() + Radius, Subsystem->GetFoliageGridSize() );
	for( auto Cell = mPendingReplicationBuckets.CreateIterator(); Cell; ++Cell )
	{
		const FIntVector& Key = Cell.Key();
		if( Key.X < Lowest.X || Key.Y < Lowest.Y || Key.Z < Lowest.Z || Key.X > Highest.X || Key.Y > Highest.Y || Key.Z > Highest.Z )
		{
			continue;
		}
		for( auto Type = Cell.Value().CreateIterator(); Type && mPendingBundles.Num() < mMaxPendingBundles; ++Type )
		{
			AddBundle( Key, Type.Key().Get(), Type.Value() );
			// A later removal of this type creates a new entry that starts at its own bucket, so
			// nothing already sent is repeated.
			Type.RemoveCurrent();
		}
		if( Cell.Value().IsEmpty() )
		{
			Cell.RemoveCurrent();
		}
	}
}

void AKRFoliageStateRepProxy::AddBundle( const FIntVector& cell, const UFoliageType* foliageType, int32 firstBucket )
{
	const AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	const FFoliageRemovalSaveDataForFoliageType* const Removals = Subsystem->GetSaveDataForCellForFoliageType( cell, foliageType );
	TArray<FFoliageLocationHash> Items;
	for( int32 Bucket = firstBucket; Removals && Bucket < Removals->RemovalBuckets.Num(); ++Bucket )
	{
		const FInt32Range& Range = Removals->RemovalBuckets[ Bucket ];
		// The upper bound is exclusive: a range from 4 to 7 yields the locations 4, 5 and 6.
		for( int32 Index = Range.GetLowerBoundValue(); Index < Range.GetUpperBoundValue(); ++Index )
		{
			Items.AddDefaulted_GetRef().Hash = AKRFoliageRemovalSubsystem::HashFoliageInstanceLocation( Removals->RemovedLocations[ Index ] );
		}
	}
	if( Items.IsEmpty() )
	{
		return; // A client confirms a bundle when its hashes arrive, so an empty one would keep its slot forever.
	}

	UKRFoliageRemovalBundle* const Bundle = NewObject<UKRFoliageRemovalBundle>( this );
	Bundle->FoliageCell = cell;
	Bundle->FoliageType = foliageType;
	// The count has to be taken before the move below empties Items.
	Bundle->NumHashes = Items.Num();
	Bundle->ReplicationBuffer.Items = MoveTemp( Items );
	Bundle->ReplicationBuffer.MarkArrayDirty();
	mPendingBundles.Add( Bundle );
	AddReplicatedSubObject( Bundle );
}

// Only queues the bundle. The tick has to be switched on again because Tick disables itself once
// the queue is empty.
void AKRFoliageStateRepProxy::ConfirmBundle( UKRFoliageRemovalBundle* bundle )
{
	// The first bundles may arrive before the controller that owns the proxy, and then no call reaches the server.
	mBundlesToConfirm.Add( bundle );
	SetActorTickEnabled( true );
}

void AKRFoliageStateRepProxy::Server_ConfirmFullyReplicated_Implementation( UKRFoliageRemovalBundle* replicator )
{
	// Only a bundle still pending on this proxy is accepted, so a second confirmation of the same
	// one does nothing.
	if( IsValid( replicator ) && mPendingBundles.Remove( replicator ) > 0 )
	{
		// The bundle must leave the registered list before it becomes garbage, or the list would
		// still refer to it.
		RemoveReplicatedSubObject( replicator );
		replicator->MarkAsGarbage(); // This frees the client's copy too.
	}
}
