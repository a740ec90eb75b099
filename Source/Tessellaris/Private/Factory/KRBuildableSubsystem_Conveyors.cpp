/*
 * Groups linked conveyors into runs and gives each run a chain actor. In a run's array, index 0 is
 * the downstream end and the last entry the upstream end. Each conveyor stores the index of its
 * run in mConveyorTickGroup, so whatever moves a run must rewrite those ids. AddConveyor extends
 * or merges runs, RemoveConveyor shortens or splits them, and both queue the runs that result.
 * MigratePendingChains later works through the queue and spawns a chain actor for each run that
 * has no fitting one.
 */
#include "Factory/KRBuildableSubsystem.h"

#include "Buildables/KRBuildableAttachmentSplitter.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "KRConveyorWorkerLists.h"

namespace
{
	/** Returns the class of chain actor that replicates far enough for the run. Lifts add nothing to how far a run reaches. */
	UClass* ChooseChainActorClass( const FConveyorTickGroup& group )
	{
		float Length = 0.f;
		for( const AKRBuildableConveyorBase* const Conveyor : group.Conveyors )
		{
			Length += Conveyor->GetIsConveyorLift() ? 0.f : Conveyor->GetLength();
		}
		// The limits are inclusive: a run of exactly 20000 still gets the base class. A run made
		// only of lifts has the length 0 and gets it too.
		if( Length <= 20000.f )
		{
			return AKRConveyorChainActor::StaticClass();
		}
		if( Length <= 50000.f )
		{
			return AKRConveyorChainActor_RepSizeMedium::StaticClass();
		}
		if( Length <= 100000.f )
		{
			return AKRConveyorChainActor_RepSizeLarge::StaticClass();
		}
		return Length <= 300000.f ? AKRConveyorChainActor_RepSizeHuge::StaticClass() : AKRConveyorChainActor_RepSizeNoCull::StaticClass();
	}
}

const TArray<TArray<FConveyorTickGroup*>>& AKRBuildableSubsystem::GetConveyorWorkerLists() const { return mConveyorWorkerLists->GetLists(); }

// ---------------------------------------------------------------------------------------------------------------------
// Joining a run

AKRBuildableConveyorBase* AKRBuildableSubsystem::GetConnectedConveyorBelt( const UKRFactoryConnectionComponent* connection ) const
{
	AKRBuildableConveyorBase* const Conveyor = connection ? Cast<AKRBuildableConveyorBase>( connection->GetOuterBuildable() ) : nullptr;
	// A neighbour that isn't in a run yet counts as absent. It links up when its own turn in
	// AddConveyor comes.
	return FindConveyorGroup( Conveyor ) ? Conveyor : nullptr;
}

FConveyorTickGroup* AKRBuildableSubsystem::FindConveyorGroup( const AKRBuildableConveyorBase* conveyor ) const
{
	// The id doubles as an index, so INDEX_NONE and a null conveyor both give null, and callers
	// can pass on a missing neighbour untested.
	return conveyor && mConveyorTickGroup.IsValidIndex( conveyor->mConveyorBucketID ) ? mConveyorTickGroup[ conveyor->mConveyorBucketID ].Get() : nullptr;
}

void AKRBuildableSubsystem::AddConveyor( AKRBuildableConveyorBase* conveyor )
{
	if( !HasAuthority() || FindConveyorGroup( conveyor ) )
	{
		return;
	}
	FConveyorTickGroup* const Upstream = FindConveyorGroup( GetConnectedConveyorBelt( conveyor->GetConnection0()->GetConnection() ) );
	FConveyorTickGroup* const Downstream = FindConveyorGroup( GetConnectedConveyorBelt( conveyor->GetConnection1()->GetConnection() ) );

	// A conveyor that was loaded with its chain actor keeps it, as long as the runs that it joins belong to that chain too.
	AKRConveyorChainActor* const LoadedChain = conveyor->GetConveyorChainActor();
	const bool KeepsChain = IsValid( LoadedChain ) && ( !Upstream || Upstream->ChainActor == LoadedChain )
		&& ( !Downstream || Downstream->ChainActor == LoadedChain );
	if( !KeepsChain )
	{
		// The chains are dissolved before the runs are joined, while each run still lists just its
		// own conveyors.
		RemoveChainActorFromConveyorGroup( Upstream );
		RemoveChainActorFromConveyorGroup( Downstream );
		DissolveChainActor( LoadedChain, MakeArrayView( &conveyor, 1 ) );
	}

	// Taken before the join changes the count. Behind a downstream run of three, the conveyor
	// lands at index 3; in all other cases it becomes index 0.
	const int32 Index = Downstream ? Downstream->Conveyors.Num() : 0;
	JoinConveyorGroups( conveyor, Upstream, Downstream );
	AssignConveyorTickOrder( conveyor->mConveyorBucketID, Index );

	// Looked up again through the conveyor, because the join can have deleted the upstream run.
	FConveyorTickGroup& Group = *FindConveyorGroup( conveyor );
	if( KeepsChain )
	{
		Group.ChainActor = LoadedChain;
	}
	QueueChainMigration( Group );
	mConveyorWorkerLists->OnRunChanged( Group );
}

// Puts the conveyor between its neighbours and keeps the order from downstream to upstream. With C
// between the downstream run [A, B] and the upstream run [D, E], the downstream run survives as
// [A, B, C, D, E].
void AKRBuildableSubsystem::JoinConveyorGroups( AKRBuildableConveyorBase* conveyor, FConveyorTickGroup* upstream, FConveyorTickGroup* downstream )
{
	if( !upstream && !downstream )
	{
		conveyor->mConveyorBucketID = mConveyorTickGroup.Add( MakeUnique<FConveyorTickGroup>() );
		mConveyorTickGroup.Last()->Conveyors.Add( conveyor );
		return;
	}
	if( !downstream )
	{
		conveyor->mConveyorBucketID = upstream->Conveyors[ 0 ]->mConveyorBucketID;
		upstream->Conveyors.Insert( conveyor, 0 );
		return;
	}

	conveyor->mConveyorBucketID = downstream->Conveyors[ 0 ]->mConveyorBucketID;
	downstream->Conveyors.Add( conveyor );
	if( upstream && upstream != downstream ) // Both are the same run when the conveyor closes a loop.
	{
		// Read before the loop, which overwrites the ids it is taken from.
		const int32 UpstreamID = upstream->Conveyors[ 0 ]->mConveyorBucketID;
		for( AKRBuildableConveyorBase* const Moved : upstream->Conveyors )
		{
			Moved->mConveyorBucketID = conveyor->mConveyorBucketID;
		}
		downstream->Conveyors.Append( upstream->Conveyors );
		// This can move the joined run into the freed index and give its conveyors, the new one
		// included, that id. AddConveyor therefore reads the id only after the join.
		DeleteConveyorGroup( UpstreamID );
	}
}

// Renews the flags and links of the conveyors at and beside the changed index, or of the whole run
// for INDEX_NONE. The neighbours are enough: in a merge at index 3, conveyor 2 stops being the
// last and conveyor 4 stops being the first, while the others keep their places relative to each
// other.
void AKRBuildableSubsystem::AssignConveyorTickOrder( int32 bucketID, int32 changedIndex )
{
	FConveyorTickGroup& Group = *mConveyorTickGroup[ bucketID ];
	const int32 LastIndex = Group.Conveyors.Num() - 1;
	const bool IsWholeRun = changedIndex == INDEX_NONE;
	const int32 Begin = IsWholeRun ? 0 : FMath::Max( changedIndex - 1, 0 );
	const int32 End = IsWholeRun ? LastIndex : FMath::Min( changedIndex + 1, LastIndex );
	for( int32 Index = Begin; Index <= End; ++Index )
	{
		AKRBuildableConveyorBase& Conveyor = *Group.Conveyors[ Index ];
		// A run of one conveyor gets both end flags. The middle flag is set only when neither
		// applies.
		const uint8 EndFlags = ( Index == 0 ? AKRBuildableConveyorBase::ChainFlagFirst : 0 )
			| ( Index == LastIndex ? AKRBuildableConveyorBase::ChainFlagLast : 0 );
		Conveyor.mConveyorChainFlags = EndFlags != 0 ? EndFlags : AKRBuildableConveyorBase::ChainFlagMiddle;
		// The link points upstream, to the conveyor that feeds this one, and is null at the
		// upstream end.
		Conveyor.mNextConveyor = Index < LastIndex ? Group.Conveyors[ Index + 1 ] : nullptr;
	}
	UpdateSharedBuildable( Group );
}

void AKRBuildableSubsystem::UpdateSharedBuildable( FConveyorTickGroup& group )
{
	const UKRFactoryConnectionComponent& Start = *group.Conveyors.Last()->GetConnection0();
	AKRBuildable* const Source = Start.GetConnectedBuildable();
	// A building with several outputs can feed other runs as well, so the run notes it and the
	// port it draws from. Splitters are left out.
	const bool IsShared = Source && !Source->IsA<AKRBuildableAttachmentSplitter>() && Source->GetNumFactoryOuputConnections() > 1;
	AKRBuildable* const Shared = IsShared ? Source : nullptr;
	const int32 SharedPort = IsShared ? TInlineComponentArray<UKRFactoryConnectionComponent*>( Source ).Find( Start.GetConnection() ) : INDEX_NONE;
	if( group.SharedBuildable != Shared || group.SharedPort != SharedPort )
	{
		// The worker lists are told while the run still names its old source, as in
		// ForgetSharedBuildable.
		mConveyorWorkerLists->OnRunChanged( group );
		group.SharedBuildable = Shared;
		group.SharedPort = SharedPort;
	}
}

void AKRBuildableSubsystem::ForgetSharedBuildable( AKRBuildable* buildable )
{
	// Only the runs that are still linked to it can name it: OnPortLinkChanged has dealt with the others.
	for( const UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( buildable ) )
	{
		FConveyorTickGroup* const Group = FindConveyorGroup( GetConnectedConveyorBelt( Port->GetConnection() ) );
		if( Group && Group->SharedBuildable == buildable )
		{
			mConveyorWorkerLists->OnRunChanged( *Group );
			Group->SharedBuildable = nullptr;
			Group->SharedPort = INDEX_NONE;
		}
	}
	mConveyorWorkerLists->RemoveSource( buildable );
}

// ---------------------------------------------------------------------------------------------------------------------
// Leaving a run

void AKRBuildableSubsystem::RemoveConveyor( AKRBuildableConveyorBase* conveyor )
{
	FConveyorTickGroup* const Group = FindConveyorGroup( conveyor );
	if( !Group )
	{
		return;
	}
	RemoveChainActorFromConveyorGroup( Group );

	// Kept here because RemoveConveyorFromBucket resets the conveyor's id.
	const int32 BucketID = conveyor->mConveyorBucketID;
	// A conveyor can be cut off cheaply only at an end. In a run of five that is index 0 or 4; if
	// it is at neither, the run is split around it.
	const int32 Index = conveyor == Group->Conveyors[ 0 ] ? 0 : Group->Conveyors.Num() - 1;
	if( conveyor != Group->Conveyors[ Index ] )
	{
		RemoveAndSplitConveyorBucket( conveyor );
	}
	else if( !RemoveConveyorFromBucket( conveyor ) )
	{
		// The run still exists here, since RemoveConveyorFromBucket returns true when it has
		// deleted it along with its last conveyor.
		AssignConveyorTickOrder( BucketID, Index );
		QueueChainMigration( *Group );
	}
}

bool AKRBuildableSubsystem::RemoveConveyorFromBucket( AKRBuildableConveyorBase* conveyor )
{
	const int32 BucketID = conveyor->mConveyorBucketID;
	FConveyorTickGroup& Group = *mConveyorTickGroup[ BucketID ];
	verify( Group.Conveyors.RemoveSingle( conveyor ) == 1 );
	conveyor->mConveyorBucketID = INDEX_NONE;
	conveyor->mNextConveyor = nullptr;

	if( !Group.Conveyors.IsEmpty() )
	{
		mConveyorWorkerLists->OnRunChanged( Group );
		return false;
	}
	DeleteConveyorGroup( BucketID );
	return true;
}

void AKRBuildableSubsystem::RemoveAndSplitConveyorBucket( AKRBuildableConveyorBase* conveyor )
{
	check( FindConveyorGroup( conveyor ) && FindConveyorGroup( conveyor )->Conveyors.Contains( conveyor ) );
	RegroupConveyors( conveyor->mConveyorBucketID, conveyor );
}

void AKRBuildableSubsystem::SplitConveyorGroupFromAttachment( AKRBuildableConveyorBase* conveyor )
{
	if( FindConveyorGroup( conveyor ) )
	{
		// Nothing is left out: the run forms again along the links as they are now, and falls into
		// two where one has been cut.
		RegroupConveyors( conveyor->mConveyorBucketID, nullptr );
	}
}

void AKRBuildableSubsystem::RegroupConveyors( int32 bucketID, const AKRBuildableConveyorBase* leftOut )
{
	// Takes the run apart and adds its conveyors one by one, so that new runs follow the present
	// links. From [A, B, C, D, E] without C, this makes [A, B] and [D, E], because C has no run by
	// then and its neighbours don't see it.
	FConveyorTickGroup* const Group = mConveyorTickGroup[ bucketID ].Get();
	RemoveChainActorFromConveyorGroup( Group );
	// Moved out first, because deleting the run destroys its array.
	const TArray<AKRBuildableConveyorBase*> Conveyors = MoveTemp( Group->Conveyors );
	DeleteConveyorGroup( bucketID );

	for( AKRBuildableConveyorBase* const Conveyor : Conveyors )
	{
		// All ids are cleared before the first conveyor is added. An old id could by then be the
		// index of a different run, and AddConveyor would take the conveyor for a member of it.
		Conveyor->mConveyorBucketID = INDEX_NONE;
		Conveyor->mNextConveyor = nullptr;
	}
	for( AKRBuildableConveyorBase* const Conveyor : Conveyors )
	{
		if( Conveyor != leftOut )
		{
			AddConveyor( Conveyor );
		}
	}
}

void AKRBuildableSubsystem::DeleteConveyorGroup( int32 bucketID )
{
	FConveyorTickGroup& Group = *mConveyorTickGroup[ bucketID ];
	if( Group.PendingMigrationIndex != INDEX_NONE )
	{
		// The entry becomes null instead of being removed, so the positions that other queued runs
		// have stored stay right.
		mPendingChainMigrationGroups[ Group.PendingMigrationIndex ] = nullptr;
	}
	mConveyorWorkerLists->RemoveRun( Group );
	mConveyorTickGroup[ bucketID ].Reset();
	RearrangeConveyorBuckets( bucketID );
}

// Closes the gap by moving the last run into it. When run 1 of 0 to 4 goes, run 4 becomes run 1
// and its conveyors get that id. When the last run goes, the index is no longer valid and nothing
// needs renumbering.
void AKRBuildableSubsystem::RearrangeConveyorBuckets( int32 bucketID )
{
	mConveyorTickGroup.RemoveAtSwap( bucketID, 1, EAllowShrinking::No );
	if( mConveyorTickGroup.IsValidIndex( bucketID ) )
	{
		for( AKRBuildableConveyorBase* const Conveyor : mConveyorTickGroup[ bucketID ]->Conveyors )
		{
			Conveyor->mConveyorBucketID = bucketID;
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Chain actors

void AKRBuildableSubsystem::QueueChainMigration( FConveyorTickGroup& group )
{
	if( group.PendingMigrationIndex == INDEX_NONE )
	{
		group.PendingMigrationIndex = mPendingChainMigrationGroups.Add( &group );
	}
}

void AKRBuildableSubsystem::MigratePendingChains()
{
	// The count is read again on each pass, so a run that is queued meanwhile is still handled.
	for( int32 Index = 0; Index < mPendingChainMigrationGroups.Num(); ++Index )
	{
		MigrateConveyorGroupToChainActor( mPendingChainMigrationGroups[ Index ] );
	}
	// The positions are cleared only after the loop, so a run in the queue can't be queued a
	// second time while it is worked through.
	for( FConveyorTickGroup* const Group : mPendingChainMigrationGroups )
	{
		if( Group )
		{
			Group->PendingMigrationIndex = INDEX_NONE;
		}
	}
	mPendingChainMigrationGroups.Empty();
}

void AKRBuildableSubsystem::MigrateConveyorGroupToChainActor( FConveyorTickGroup* group )
{
	if( !group || group->Conveyors.IsEmpty() )
	{
		return;
	}
	// A loaded chain stays if it has no other conveyors than this run. A damaged save can have cut the links between them, and two runs must not share a chain.
	if( IsValid( group->ChainActor ) && group->ChainActor->GetChainSegments().Num() <= group->Conveyors.Num() )
	{
		return;
	}
	RemoveChainActorFromConveyorGroup( group );

	// Spawned deferred, so that the chain has both its end conveyors before its BeginPlay can run.
	AKRConveyorChainActor* const Chain = GetWorld()->SpawnActorDeferred<AKRConveyorChainActor>( ChooseChainActorClass( *group ), FTransform::Identity );
	check( Chain );
	Chain->SetStartAndEndConveyors( group->Conveyors[ 0 ], group->Conveyors.Last() );

	// The chain stands at its run, or the clients near the run would cull it.
	FTransform Transform = group->Conveyors[ 0 ]->GetActorTransform();
	Transform.SetRotation( FQuat::Identity );
	Chain->FinishSpawning( Transform );

	group->ChainActor = Chain;
	for( AKRBuildableConveyorBase* const Conveyor : group->Conveyors )
	{
		Conveyor->SetConveyorChainActor( Chain );
	}
}

void AKRBuildableSubsystem::RemoveChainActorFromConveyorGroup( FConveyorTickGroup* group )
{
	if( group )
	{
		AKRConveyorChainActor* const Chain = group->ChainActor;
		// Cleared first, so the run no longer names the chain while it is being dissolved.
		group->ChainActor = nullptr;
		DissolveChainActor( Chain, group->Conveyors );
	}
}

// Reverts the chain while the conveyors still point to it, then clears those pointers, and
// destroys the actor last.
void AKRBuildableSubsystem::DissolveChainActor( AKRConveyorChainActor* chainActor, TConstArrayView<AKRBuildableConveyorBase*> conveyors )
{
	if( !chainActor )
	{
		return;
	}
	// AddConveyor can pass a loaded chain that it has just destroyed through a neighbouring run.
	// Then only the conveyors' pointers are left to clear.
	if( IsValid( chainActor ) )
	{
		chainActor->RevertChainActor();
	}
	for( AKRBuildableConveyorBase* const Conveyor : conveyors )
	{
		Conveyor->SetConveyorChainActor( nullptr );
	}
	if( IsValid( chainActor ) )
	{
		chainActor->Destroy();
	}
}

void AKRBuildableSubsystem::AddConveyorChainActor( AKRConveyorChainActor* chainActor )
{
	mConveyorChainActors.Add( chainActor );
	// A change to the list has to raise this flag, as the removal below does too.
	mChainActorGroupsDirty = true;
}

void AKRBuildableSubsystem::RemoveConveyorChainActor( AKRConveyorChainActor* chainActor )
{
	mConveyorChainActors.RemoveSwap( chainActor );
	mChainActorGroupsDirty = true;
}
