/*
 * Joins a run of conveyors into one actor that holds their items in a single ring of slots, placed
 * by distance along one spline. On the server, SetStartAndEndConveyors fixes the run, then
 * BuildChain lays the segments, sizes the ring and takes over the belts' items. RevertChainActor
 * hands the items back and releases the conveyors. Segment 0 is the output end, while distance
 * starts at zero at the input end, so a higher segment index means a smaller distance.
 */
#include "Conveyors/KRConveyorChainActor.h"

#include "Algo/Reverse.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Conveyors/KRConveyorItemSubSystem.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorChainActor )

/** Returns the distance that items jump between a conveyor and its upstream neighbour. Only lifts leave gaps. */
static float MeasureConveyorGap( const AKRBuildableConveyorBase& conveyor, const AKRBuildableConveyorBase* upstream )
{
	if( !upstream )
	{
		return 0.f;
	}
	if( conveyor.GetIsConveyorLift() && upstream->GetIsConveyorLift() )
	{
		return static_cast<float>( FVector::Dist( conveyor.GetConnection0()->GetComponentLocation(), upstream->GetConnection1()->GetComponentLocation() ) );
	}
	// Between a lift and a belt, it is the belt that supplies the distance, whichever of them lies
	// upstream.
	if( conveyor.GetIsConveyorLift() )
	{
		return upstream->GetDistanceBetweenLastConnection();
	}
	return upstream->GetIsConveyorLift() ? conveyor.GetDistanceBetweenFirstConnection() : 0.f;
}

AKRConveyorChainActor::AKRConveyorChainActor()
{
	bReplicates = true;

	mSceneComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "SceneComponent" ) );
	RootComponent = mSceneComponent;

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetupAttachment( mSceneComponent );
	// The spline ignores the actor's own transform, so its points do not shift with the actor.
	mSplineComponent->SetUsingAbsoluteLocation( true );
	mSplineComponent->SetUsingAbsoluteRotation( true );
	mSplineComponent->SetUsingAbsoluteScale( true );
}

void AKRConveyorChainActor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// These two values reach a client only with the initial replication, so a later change on the
	// server is not sent.
	DOREPLIFETIME_CONDITION( AKRConveyorChainActor, mTotalLength, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRConveyorChainActor, mSpeedOfSlowestBelt, COND_InitialOnly );
	FDoRepLifetimeParams Pushed;
	// With the push model enabled, a list is compared only after it has been marked dirty, so code
	// that changes one must mark it.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRConveyorChainActor, mItemRemovals, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRConveyorChainActor, mItemAdditions, Pushed );
}

void AKRConveyorChainActor::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		UpdateCachedAvailableSpace();
	}
	else
	{
		InitializeConveyorItemArray();
	}
	mItemRemovals.Initialize( *this );
	mItemAdditions.Initialize( *this );
	RegisterWithSubsystem();
	BuildLUT();
}

void AKRConveyorChainActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( !HasAuthority() && !GetWorld()->bIsTearingDown )
	{
		// In a world that lives on, the items stay visible on their belts after the chain has
		// gone.
		FreezeItemsOnConveyors();
	}
	if( AKRConveyorChainSubsystem* const Subsystem = AKRConveyorChainSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RemoveConveyorChain( this );
	}
	AKRConveyorItemSubsystem::RemoveChainActorFromLookupTable( this );
}

void AKRConveyorChainActor::RegisterWithSubsystem()
{
	UKRWhenReady::Call( this,
		[ this ]( AKRConveyorChainSubsystem& subsystem )
		{
			// BuildChain asserts on this pointer, so on the server the callback has to run before
			// the chain is built.
			mConveyorChainSubsystem = &subsystem;
			subsystem.AddConveyorChain( this );
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// Building

void AKRConveyorChainActor::SetStartAndEndConveyors( AKRBuildableConveyorBase* first, AKRBuildableConveyorBase* last )
{
	mFirstConveyor = first;
	mLastConveyor = last;
	// The links run against the flow: first is the output end and last the input end. The chain
	// therefore takes in items at Connection0 of last and gives them out at Connection1 of first.
	mConnection0 = last ? last->GetConnection0() : nullptr;
	mConnection1 = first ? first->GetConnection1() : nullptr;

	mSpeedOfSlowestBelt = first ? first->GetSpeed() : 0.f;
	for( const AKRBuildableConveyorBase* Conveyor = first; Conveyor; Conveyor = Conveyor->GetNextTickConveyor() )
	{
		mSpeedOfSlowestBelt = FMath::Min( mSpeedOfSlowestBelt, Conveyor->GetSpeed() );
	}
}

TArray<AKRBuildableConveyorBase*> AKRConveyorChainActor::CollectConveyors() const
{
	TArray<AKRBuildableConveyorBase*> Conveyors;
	for( AKRBuildableConveyorBase* Conveyor = mFirstConveyor; Conveyor; Conveyor = Conveyor->GetNextTickConveyor() )
	{
		Conveyors.Add( Conveyor );
	}
	// Last() needs at least one entry, so the caller must have checked mFirstConveyor, as
	// BuildChain does.
	if( Conveyors.Last() != mLastConveyor )
	{
		UE_LOG( LogConveyorChain, Warning, TEXT( "Last %s != mLastConv %s" ), *Conveyors.Last()->GetName(), *mLastConveyor->GetName() );
		// The empty list makes BuildChain give up before it has changed the spline, the segments
		// or the items.
		return {};
	}
	// With the input end in front, BuildChain can add up the lengths in the direction of flow.
	Algo::Reverse( Conveyors );
	return Conveyors;
}

bool AKRConveyorChainActor::BuildChain()
{
	if( !HasAuthority() )
	{
		BuildLUT();
		return true;
	}
	check( mConveyorChainSubsystem );
	if( !mFirstConveyor || !mLastConveyor )
	{
		UE_LOG( LogConveyorChain, Log, TEXT( "Conveyor Chain Could not be built! Null Conveyors" ) );
		return false;
	}
	UE_LOG( LogConveyorChain, Verbose, TEXT( "Build Chain!" ) );
	const TArray<AKRBuildableConveyorBase*> Conveyors = CollectConveyors();
	if( Conveyors.IsEmpty() )
	{
		return false;
	}
	UE_LOG( LogConveyorChain, Verbose, TEXT( "Num Conveyors To Build From: %i" ), Conveyors.Num() );

	mSplineComponent->ClearSplinePoints();
	mNumSegments = Conveyors.Num();
	mChainSplineSegments.SetNum( mNumSegments );
	mTotalLength = 0.f;
	const AKRBuildableConveyorBase* Upstream = nullptr;
	// Indexes fall while the length grows. Of two conveyors, the input one becomes segment 1 and
	// is laid from length 0, and the output one becomes segment 0 and is laid from where segment 1
	// ends.
	int32 SegmentIndex = mNumSegments;
	for( AKRBuildableConveyorBase* const Conveyor : Conveyors )
	{
		const float Gap = MeasureConveyorGap( *Conveyor, Upstream );
		FConveyorChainSplineSegment& Segment = mChainSplineSegments[ --SegmentIndex ];
		Segment = FConveyorChainSplineSegment( this, Conveyor, Gap, mTotalLength );
		Segment.SetIndexInChainArray( SegmentIndex );
		Segment.Initialize( mSplineComponent, Gap );
		mTotalLength = Segment.EndsAtLength;
		Upstream = Conveyor;
	}
	RebuildSplineComponent( mConveyorChainSubsystem->GetReparamStepsPerSegment() );

	// The ring is sized by counting the items on the belts, so this must come before the move that
	// empties them.
	InitializeConveyorItemArray();
	MoveItemsFromBeltsToChain();
	UpdateCachedAvailableSpace();
	BuildLUT();
	return true;
}

void AKRConveyorChainActor::RebuildSplineComponent( int32 reparamStepsPerSegment )
{
	// UpdateSpline builds its distance table with this step count, so the count has to be set
	// first.
	mSplineComponent->ReparamStepsPerSegment = reparamStepsPerSegment;
	mSplineComponent->UpdateSpline();
}

// A chain of 3 segments that is 10.5 spacings long gets 10 + 6 + 1 = 17 slots.
int32 AKRConveyorChainActor::CalculateNumSlots() const { return FMath::FloorToInt( mTotalLength / FConveyorBeltItem::Spacing ) + 2 * mNumSegments + 1; }

void AKRConveyorChainActor::InitializeConveyorItemArray()
{
	// A client does not work out the size. NetUpdateBuildItemsFromRanges sets mNumItems
	// beforehand, because the received runs name slots in a ring of that size.
	if( HasAuthority() )
	{
		// Full belts that were joined hold more items than their length has room for. One slot stays free.
		int32 NumOnBelts = 0;
		for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
		{
			NumOnBelts += Segment.ConveyorBase->mItems.Items.Num();
		}
		// If the length gives 17 slots but the belts bring 20 items, the ring gets 21.
		mNumItems = FMath::Max( CalculateNumSlots(), NumOnBelts + 1 );
	}
	mConveyorChainItems.Empty( mNumItems );
	mConveyorChainItems.SetNum( mNumItems );
	mIsLeadOnItsWay = false;
	mNotedSteps.Reset();
	NotifyItemsChanged();
}

void AKRConveyorChainActor::MoveItemsFromBeltsToChain()
{
	UE_LOG( LogConveyorChain, Verbose, TEXT( "Moving Items From Belts To Chain. NumSegments: %i" ), mNumSegments );
	int32 NumMoved = 0;
	// Starting at the output segment puts the lead item in slot 0. Each belt's list must run from
	// front to back for the whole ring to be in order.
	for( FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		TArray<FConveyorBeltItem>& Items = Segment.ConveyorBase->mItems.Items;
		UE_LOG( LogConveyorChain, Verbose, TEXT( "ItemArr Num: %i" ), Items.Num() );
		Segment.FirstItemIndex = Segment.LastItemIndex = INDEX_NONE;
		if( Items.IsEmpty() )
		{
			continue;
		}

		Segment.FirstItemIndex = NumMoved;
		for( FConveyorBeltItem& Item : Items )
		{
			// Offsets change from belt to chain distance: an item at 150 on a conveyor that starts
			// at 400 lands at 550. TakeItemsOfSegment subtracts the same start again.
			mConveyorChainItems[ NumMoved++ ] = FConveyorBeltItem( MoveTemp( Item.Item ), Segment.GetConveyorStart() + Item.Offset );
		}
		Segment.LastItemIndex = NumMoved - 1;
		Items.Empty();
	}

	mLeadItemIndex = NumMoved > 0 ? 0 : INDEX_NONE;
	// With nothing moved this gives -1, which is INDEX_NONE and matches the lead index.
	mTailItemIndex = NumMoved - 1;
	mSortItemsIntoSegments = NumMoved > 0;
	NotifyItemsChanged();
}

// ---------------------------------------------------------------------------------------------------------------------
// Dissolving

void AKRConveyorChainActor::MoveItemsFromChainToBelts()
{
	UE_LOG( LogConveyorChain, Verbose, TEXT( "Move Items back to belts. NumSegs: %i" ), mChainSplineSegments.Num() );
	if( GetNumActualItems() == 0 )
	{
		return;
	}
	for( FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( Segment.ConveyorBase )
		{
			Segment.ConveyorBase->AddToOwnList( TakeItemsOfSegment( Segment ) );
			Segment.ConveyorBase->SetChainSegmentIndex( INDEX_NONE );
		}
	}
	FreeItemRing();
}

TArray<FConveyorBeltItem> AKRConveyorChainActor::TakeItemsOfSegment( FConveyorChainSplineSegment& segment )
{
	TArray<FConveyorBeltItem> Items;
	Items.Reserve( GetNumItemsInSegment( segment ) ); // This makes the chain catch up.
	// Each pass leaves a moved-from slot behind, so MoveItemsFromChainToBelts and its client
	// counterpart free the ring afterwards.
	for( ; segment.HasItems(); segment.ShiftExistingItemFromFront() )
	{
		FConveyorBeltItem& Item = mConveyorChainItems[ segment.FirstItemIndex ];
		Items.Emplace( MoveTemp( Item.Item ), Item.Offset - segment.GetConveyorStart() );
	}
	return Items;
}

void AKRConveyorChainActor::FreeItemRing()
{
	for( FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		// The segments' ranges must go together with the ring, or they would point at slots that
		// no longer exist.
		Segment.FirstItemIndex = Segment.LastItemIndex = INDEX_NONE;
	}
	mConveyorChainItems.Empty();
	mNotedSteps.Reset();
	mNumItems = 0;
	mLeadItemIndex = mTailItemIndex = INDEX_NONE;
}

void AKRConveyorChainActor::RevertChainActor()
{
	// The items go back first, since those still in the ring would be lost with the actor.
	MoveItemsFromChainToBelts();
	ReleaseConveyorsAndDestroy();
}

void AKRConveyorChainActor::ReleaseConveyorsAndDestroy()
{
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		// A conveyor may already belong to another chain, whose link and segment index must not be
		// cleared here.
		if( Segment.ConveyorBase && Segment.ConveyorBase->GetConveyorChainActor() == this )
		{
			Segment.ConveyorBase->SetChainSegmentIndex( INDEX_NONE );
			Segment.ConveyorBase->SetConveyorChainActor( nullptr );
		}
	}
	if( mConveyorChainSubsystem )
	{
		mConveyorChainSubsystem->RemoveConveyorChain( this );
	}
	else
	{
		// Without a subsystem there is no registration to undo, so the actor destroys itself
		// directly.
		Destroy();
	}
}
