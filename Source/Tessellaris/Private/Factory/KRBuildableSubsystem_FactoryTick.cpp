/*
 * Advances the factory by one frame: the elapsed time is cut into equal sub-steps, and each one
 * ticks the buildings first and the conveyors after them. The passes spread their work over worker
 * threads with ParallelFor, which returns when all of it is done. Buildings whose item ports are
 * linked without a conveyor between them form a unit, which one worker ticks as a whole. Link
 * changes are only noted in mRelinkedBuildings; the units are rebuilt from it before the next
 * building pass. An index must mean the same building in mFactoryBuildings and mFactoryTickUnits.
 */
#include "Factory/KRBuildableSubsystem.h"

#include "Async/ParallelFor.h"
#include "Async/TaskGraphInterfaces.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableFactory.h"
#include "Containers/ArrayView.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Factory/KRFactoryTickSettings.h"
#include "HAL/PlatformMisc.h"
#include "KRConveyorWorkerLists.h"
#include "KRFactoryTickOptions.h"
#include "KRLogCategories.h"
#include "ProfilingDebugging/CsvProfiler.h"

uint8 AKRBuildableSubsystem::mCurrentSubStep = 0;
uint8 AKRBuildableSubsystem::mCurrentSubStepMax = 0;

namespace
{
	/** Makes numLists empty lists, keeping the memory of those that exist. */
	template<class ElementType> void ResetWorkerLists( TArray<TArray<ElementType>>& lists, int32 numLists )
	{
		// Shrinking drops the surplus lists, while those that stay still hold their old elements
		// and have to be reset below.
		lists.SetNum( numLists );
		for( TArray<ElementType>& List : lists )
		{
			List.Reset();
		}
	}

	/**
	 * How many buildings or conveyor runs are fetched from memory before the first of them ticks. They must fit into a core's own cache.
	 * The prefetches stand in the loops of the passes, because the compiler drops calls to functions that it sees to do nothing else.
	 */
	constexpr int32 MaxPrefetched = 32;

	/** Returns the building and all that can be reached from it through linked item ports without crossing a conveyor. Adds them to visited. */
	TArray<AKRBuildable*> FindDirectlyJoinedBuildings( AKRBuildable* start, TSet<AKRBuildable*>& visited )
	{
		TArray<AKRBuildable*> Joined = { start };
		visited.Add( start );
		// Joined is the result and the queue of the search at once: the loop appends to it while
		// it runs, so Num() must be read again in each round.
		for( int32 Index = 0; Index < Joined.Num(); ++Index )
		{
			for( const UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( Joined[ Index ] ) )
			{
				AKRBuildable* const Neighbour = Port->GetConnectedBuildable();
				// A conveyor ends the search on its side. The visited test stops two buildings
				// that link to each other from being queued forever.
				if( Neighbour && !Neighbour->IsA<AKRBuildableConveyorBase>() && !visited.Contains( Neighbour ) )
				{
					visited.Add( Neighbour );
					Joined.Add( Neighbour );
				}
			}
		}
		return Joined;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Frames and sub-steps

void AKRBuildableSubsystem::RegisterFactoryTickFunction( bool shouldRegister )
{
	check( !IsTemplate() );
	if( shouldRegister && mFactoryTickFunction.bCanEverTick )
	{
		mFactoryTickFunction.Target = this;
		// A tick that was switched on before registration stays on, even if it is not set to start
		// enabled.
		mFactoryTickFunction.SetTickFunctionEnable( mFactoryTickFunction.bStartWithTickEnabled || mFactoryTickFunction.IsTickFunctionEnabled() );
		mFactoryTickFunction.RegisterTickFunction( GetLevel() );
	}
	else if( !shouldRegister && mFactoryTickFunction.IsTickFunctionRegistered() )
	{
		mFactoryTickFunction.UnRegisterTickFunction();
	}
}

void AKRBuildableSubsystem::TickFactory( float deltaTime, ELevelTick tickType )
{
	if( tickType == LEVELTICK_ViewportsOnly || !IsValid( this ) || !GetWorld() )
	{
		return;
	}
	const UKRFactoryTickSettings& Settings = *GetDefault<UKRFactoryTickSettings>();
	const FFactorySubSteps SubSteps = FFactorySubSteps::Cut( deltaTime, Settings.mMaxFactoryDeltaTime, Settings.mMaxSubsteps );
	for( int32 Index = 0; Index < SubSteps.Num; ++Index )
	{
		// An index that wrapped around to 0 would run the once-per-frame work a second time.
		mCurrentSubStepMax = static_cast<uint8>( FMath::Min<int32>( Index, MAX_uint8 ) );
		TickFactoryActors( SubSteps.Delta );
	}
}

void AKRBuildableSubsystem::TickFactoryActors( float deltaTime )
{
	const FFactoryTickOptions Options = FFactoryTickOptions::Read();
	// Has to come before the building pass, which divides by mFactoryTickGroupCount. The number of
	// groups must therefore be at least 1.
	ApplyTickOptions( Options );

	TickFactoryBuildings( deltaTime, Options );
	AKRConveyorChainSubsystem* const Chains = AKRConveyorChainSubsystem::Get( GetWorld() );
	if( HasAuthority() )
	{
		if( Chains )
		{
			Chains->AdvanceServerFactoryTickTime( deltaTime );
		}
		MigratePendingChains();
	}
	else if( const TOptional<float> ChainTime = Chains ? Chains->AdvanceClientFactoryTickTime( deltaTime ) : TOptional<float>(); ChainTime.IsSet() )
	{
		TickClientChains( ChainTime.GetValue(), Options );
	}
	TickConveyorGroups( deltaTime, Options );
}

void AKRBuildableSubsystem::ApplyTickOptions( const FFactoryTickOptions& options )
{
	if( options.NumGroups != mFactoryTickGroupCount )
	{
		mFactoryTickGroupCount = options.NumGroups;
		mChainActorGroupsDirty = true;
		UE_LOG( LogFactory, Log, TEXT( "Num worker threads: %i" ), FTaskGraphInterface::Get().GetNumWorkerThreads() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Factory buildings

void AKRBuildableSubsystem::TickFactoryBuildings( float deltaTime, const FFactoryTickOptions& options )
{
	CSV_SCOPED_TIMING_STAT_GLOBAL( Buildings );
	// The workers read mFactoryTickUnits without a lock, so it is brought up to date here, before
	// they start.
	UpdateFactoryTickUnits();

	const int32 NumBuildings = mFactoryBuildings.Num();
	if( NumBuildings == 0 )
	{
		return;
	}
	// Rounds up: 10 buildings in 4 groups give ranges of 3, 3, 3 and 1. With 5 buildings the size
	// is 2 and three ranges are enough, which is why the number of ranges is worked out from the
	// size below.
	const int32 RangeSize = 1 + ( NumBuildings - 1 ) / mFactoryTickGroupCount;
	const auto TickRange = [ this, deltaTime, NumBuildings, RangeSize ]( int32 range )
	{
		const int32 End = FMath::Min( ( range + 1 ) * RangeSize, NumBuildings );
		for( int32 Begin = range * RangeSize; Begin < End; Begin += MaxPrefetched )
		{
			const int32 PrefetchedEnd = FMath::Min( Begin + MaxPrefetched, End );
			for( int32 Index = Begin; Index < PrefetchedEnd; ++Index )
			{
				// Most of what a tick reads was added by the class of all machines.
				FPlatformMisc::Prefetch( mFactoryBuildings[ Index ] );
				// A prefetch is only a hint to the processor, so an offset beyond the end of a
				// smaller building does no harm.
				for( int32 Offset = sizeof( AKRBuildable ); Offset < int32( sizeof( AKRBuildableFactory ) ); Offset += PLATFORM_CACHE_LINE_SIZE )
				{
					FPlatformMisc::Prefetch( mFactoryBuildings[ Index ], Offset );
				}
			}
			for( int32 Index = Begin; Index < PrefetchedEnd; ++Index )
			{
				AKRBuildable* const Building = mFactoryBuildings[ Index ];
				const FFactoryTickUnit* const Unit = mFactoryTickUnits[ Index ].Get();
				if( !Unit )
				{
					Building->Factory_Tick( deltaTime );
				}
				else if( Unit->Buildings[ 0 ] == Building ) // The range that holds a unit's first building ticks the whole unit.
				{
					for( AKRBuildable* const Member : Unit->Buildings )
					{
						Member->Factory_Tick( deltaTime );
					}
				}
			}
		}
	};
	ParallelFor( TEXT( "FactoryBuildings" ), FMath::DivideAndRoundUp( NumBuildings, RangeSize ), 1, TickRange, options.ParallelFlags );
}

void AKRBuildableSubsystem::AddFactoryBuilding( AKRBuildable* building )
{
	if( mFactoryBuildings.Add( building ) )
	{
		// The second array grows only when Add reports a new entry, so both keep the same length.
		// The slot stays null until UpdateFactoryTickUnits has searched the building's links.
		mFactoryTickUnits.AddDefaulted();
		mRelinkedBuildings.Add( building );
	}
}

void AKRBuildableSubsystem::RemoveFactoryBuilding( AKRBuildable* building )
{
	// The building must be registered, because the index is used as it comes.
	const int32 Index = mFactoryBuildings.RemoveSwap( building );
	FFactoryTickUnit* const Unit = mFactoryTickUnits[ Index ].Get();
	if( Unit && !Unit->IsDissolved )
	{
		// The other members keep pointing to this unit until the next update. The flag stops the
		// removal of a further member from noting all of them again.
		Unit->IsDissolved = true;
		for( AKRBuildable* const Member : Unit->Buildings )
		{
			mRelinkedBuildings.Add( Member );
		}
	}
	// Has to fill the gap as RemoveSwap did: with four buildings, removing index 1 moves index 3
	// there in both arrays. It comes last because it may free the unit that is used above.
	mFactoryTickUnits.RemoveAtSwap( Index, 1, EAllowShrinking::No );
}

void AKRBuildableSubsystem::OnPortLinkChanged( const UKRFactoryConnectionComponent& port )
{
	AKRBuildable* const Buildable = Cast<AKRBuildable>( port.GetOwner() );
	if( !Buildable || GetWorld()->bIsTearingDown )
	{
		return;
	}
	const AKRBuildableConveyorBase* const Conveyor = Cast<AKRBuildableConveyorBase>( Buildable );
	// Conveyors never join a unit. A changed link on a conveyor concerns its run instead, and
	// without a group there is nothing to update.
	if( !Conveyor )
	{
		mRelinkedBuildings.Add( Buildable );
	}
	else if( FConveyorTickGroup* const Group = FindConveyorGroup( Conveyor ) )
	{
		UpdateSharedBuildable( *Group );
	}
}

void AKRBuildableSubsystem::UpdateFactoryTickUnits()
{
	// A load or a blueprint changes many links of one unit at once. Waiting until now lets each unit be searched only once.
	TSet<AKRBuildable*> Visited;
	for( const TWeakObjectPtr<AKRBuildable>& Relinked : mRelinkedBuildings )
	{
		// The building may have been destroyed since it was noted, or already been reached from a
		// neighbour.
		if( !Relinked.IsValid() || Visited.Contains( Relinked.Get() ) )
		{
			continue;
		}
		// A building that does not tick still joins its neighbours, because they all reach into its inventory.
		TArray<AKRBuildable*> Members = FindDirectlyJoinedBuildings( Relinked.Get(), Visited );
		Members.RemoveAll( [ this ]( AKRBuildable* building ) { return !mFactoryBuildings.Contains( building ); } );

		TSharedPtr<FFactoryTickUnit> Unit;
		// A building left alone gets a null unit, which also clears the one it had. If the link
		// between B and C in A-B-C breaks, A and B share a new unit and C ticks by itself. For
		// this, both ends of the link must have been noted.
		if( Members.Num() > 1 )
		{
			// The order of the search depends on where it started. Sorting gives the unit the same
			// tick order whichever member was noted first.
			SortByRegistration( Members );
			Unit = MakeShared<FFactoryTickUnit>();
			Unit->Buildings = Members;
		}
		for( AKRBuildable* const Member : Members )
		{
			mFactoryTickUnits[ mFactoryBuildings.Find( Member ) ] = Unit;
		}
	}
	mRelinkedBuildings.Empty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Conveyors

void AKRBuildableSubsystem::TickClientChains( float deltaTime, const FFactoryTickOptions& options )
{
	// Deals the chains out in turn: with 3 groups and 7 chains, list 0 gets chains 0, 3 and 6. The
	// lists hold plain pointers, so whoever changes mConveyorChainActors must set the flag.
	if( mChainActorGroupsDirty )
	{
		ResetWorkerLists( mGroupedConveyorChainActors, mFactoryTickGroupCount );
		for( int32 Index = 0; Index < mConveyorChainActors.Num(); ++Index )
		{
			mGroupedConveyorChainActors[ Index % mFactoryTickGroupCount ].Add( mConveyorChainActors[ Index ] );
		}
		mChainActorGroupsDirty = false;
	}
	const auto TickList = [ this, deltaTime ]( int32 list )
	{
		for( AKRConveyorChainActor* const Chain : mGroupedConveyorChainActors[ list ] )
		{
			Chain->Factory_Tick( deltaTime );
		}
	};
	ParallelFor( TEXT( "ConveyorChains" ), mGroupedConveyorChainActors.Num(), 1, TickList, options.ParallelFlags );
}

void AKRBuildableSubsystem::TickConveyorGroups( float deltaTime, const FFactoryTickOptions& options )
{
	CSV_SCOPED_TIMING_STAT_GLOBAL( Conveyors );
	if( mConveyorTickGroup.IsEmpty() )
	{
		return;
	}
	// Must be finished before the workers start, since they share the lists by reference.
	mConveyorWorkerLists->Update( mConveyorTickGroup, options );
	const TArray<TArray<FConveyorTickGroup*>>& Lists = mConveyorWorkerLists->GetLists();
	const auto TickList = [ &Lists, deltaTime ]( int32 list )
	{
		const TArray<FConveyorTickGroup*>& Groups = Lists[ list ];
		// A list of 70 groups is worked off in batches of 32, 32 and 6.
		for( int32 Begin = 0; Begin < Groups.Num(); Begin += MaxPrefetched )
		{
			// What a tick reads lies scattered in memory. It comes in for many groups together, not for one after the other.
			const TArrayView<FConveyorTickGroup* const> Next( &Groups[ Begin ], FMath::Min( MaxPrefetched, Groups.Num() - Begin ) );
			// Each of these loops reads what the one before it has fetched: the group holds the
			// pointer to the chain, and the chain knows what its tick will read. Merged into one
			// loop, they would wait for memory at every step.
			for( const FConveyorTickGroup* const Group : Next )
			{
				FPlatformMisc::Prefetch( Group );
			}
			for( const FConveyorTickGroup* const Group : Next )
			{
				FPlatformMisc::Prefetch( Group->ChainActor );
				for( int32 Offset = sizeof( AActor ); Offset < int32( sizeof( AKRConveyorChainActor ) ); Offset += PLATFORM_CACHE_LINE_SIZE )
				{
					FPlatformMisc::Prefetch( Group->ChainActor, Offset );
				}
			}
			for( const FConveyorTickGroup* const Group : Next )
			{
				if( Group->ChainActor )
				{
					Group->ChainActor->PrefetchForTick( deltaTime );
				}
			}
			for( const FConveyorTickGroup* const Group : Next )
			{
				TickConveyorGroup( *Group, deltaTime );
			}
		}
	};
	ParallelFor( TEXT( "ConveyorGroups" ), Lists.Num(), 1, TickList, options.ParallelFlags );
}

void AKRBuildableSubsystem::TickConveyorGroup( const FConveyorTickGroup& group, float deltaTime )
{
	// A group with a chain actor is ticked through it alone; going on to the loop would tick the
	// run twice.
	if( group.ChainActor )
	{
		group.ChainActor->Factory_Tick( deltaTime );
		return;
	}
	for( AKRBuildableConveyorBase* const Conveyor : group.Conveyors )
	{
		// A stalled conveyor that holds items is not ticked, and the time it misses adds up in
		// mStalledTime. An empty one ticks even if it is marked as stalled.
		if( Conveyor->mIsStalled && Conveyor->mCanSkipWhenStalled && !Conveyor->mItems.Items.IsEmpty() )
		{
			Conveyor->mStalledTime += deltaTime;
		}
		else
		{
			Conveyor->Factory_Tick( deltaTime );
		}
	}
}
