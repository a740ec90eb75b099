#include "Conveyors/KRConveyorChainActor.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Conveyors/KRConveyorItemRanges.h"
#include "DrawDebugHelpers.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Resources/KRItemDescriptor.h"

static TAutoConsoleVariable<bool> CVarDebugDrawItemDebt(
	TEXT( "KR.ConveyorChain.DebugDrawItemDebt" ), false, TEXT( "Draws information about item debt and how its affecting each items update" ) );

/**
 * Calls visit( range, slot, position in the run ) for every slot of the received runs. Runs that lie outside the ring are dropped, and so is whatever
 * follows once the ring is full.
 */
template<class RangeType, class VisitorType> static void ForEachSlotOfItemRanges( const TArray<RangeType>& ranges, int32 numSlots, VisitorType visit )
{
	int32 NumLeft = numSlots;
	for( const RangeType& Range : ranges )
	{
		if( Range.StartIndex < 0 || Range.StartIndex >= numSlots || Range.EndIndex < 0 || Range.EndIndex >= numSlots )
		{
			continue;
		}
		const int32 Length = Range.EndIndex - Range.StartIndex + ( Range.EndIndex <= Range.StartIndex ? numSlots : 0 );
		for( int32 Position = 0; Position < Length && NumLeft > 0; ++Position, --NumLeft )
		{
			visit( Range, ( Range.StartIndex + Position ) % numSlots, Position );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Receiving segments and items

void AKRConveyorChainActor::MarkChainForItemUpdate()
{
	if( mConveyorChainSubsystem )
	{
		mConveyorChainSubsystem->NotifyChainNeedsItemUpdate( this );
	}
}

bool AKRConveyorChainActor::IsWaitingForItemUpdate() { return mConveyorChainSubsystem && mConveyorChainSubsystem->IsItemUpdatePending( this ); }

void AKRConveyorChainActor::NetUpdateBuildSpline( TArray<FConveyorChainSplineSegment> segments )
{
	UE_LOG( LogConveyorChain, Verbose, TEXT( "Net BuildSpline %s NumSegments: %i" ), *GetName(), segments.Num() );
	FreeItemRing();
	mChainSplineSegments = MoveTemp( segments );
	mNumSegments = mChainSplineSegments.Num();
	mClientConveyorsDirty = true;

	mSplineComponent->ClearSplinePoints( false );
	for( int32 Index = mNumSegments - 1; Index >= 0; --Index )
	{
		mChainSplineSegments[ Index ].ClientInitalize( this, mSplineComponent );
	}
	mSplineComponent->UpdateSpline();
	BuildLUT();

	if( mConveyorChainSubsystem )
	{
		mConveyorChainSubsystem->NotifyChainReceiveSegmentUpdate( this );
	}
}

void AKRConveyorChainActor::NetUpdateBuildItemsFromRanges( int32 numItems, const TArray<FConveyorItemDescRange>& descRanges,
	const TArray<FConveyorItemSpacingRange>& spacingRanges, int32 removalIndex, int32 additionIndex )
{
	FreeItemRing();
	mNumItems = mNumSegments > 0 ? numItems : 0;
	InitializeConveyorItemArray();
	mItemRemovals.RestartAt( removalIndex );
	mItemAdditions.RestartAt( additionIndex );

	ForEachSlotOfItemRanges( descRanges, mNumItems,
		[ this ]( const FConveyorItemDescRange& range, int32 slot, int32 position )
		{
			mConveyorChainItems[ slot ].Item = FInventoryItem( range.ItemClass );
			mLeadItemIndex = mLeadItemIndex == INDEX_NONE ? slot : mLeadItemIndex;
			mTailItemIndex = slot;
		} );
	ForEachSlotOfItemRanges( spacingRanges, mNumItems,
		[ this ]( const FConveyorItemSpacingRange& range, int32 slot, int32 position )
		{
			const float Offset = range.StartOffset - position * range.Spacing;
			mConveyorChainItems[ slot ].Offset = FMath::IsFinite( Offset ) ? Offset : 0.f;
		} );
	UE_CLOG( mLeadItemIndex != INDEX_NONE, LogConveyorChain, Verbose, TEXT( "Net BuildItemsFromRanges %s :: LeadIndex: %i  TailIndex:: %i" ), *GetName(),
		mLeadItemIndex, mTailItemIndex );
	AssignItemsToSegmentsByOffset();

	if( mConveyorChainSubsystem )
	{
		mConveyorChainSubsystem->NotifyChainReceivedItemUpdate( this );
	}
}

void AKRConveyorChainActor::AssignItemsToSegmentsByOffset()
{
	// The offsets of a long run are only approximate, so an item may seem to lie in front of the one before it. The walk never goes back to an
	// earlier segment, which keeps the runs of the segments in the order of the ring.
	int32 SegmentIndex = 0;
	for( int32 Slot = mLeadItemIndex, NumLeft = GetNumActualItems(); NumLeft > 0; Slot = GetNextSlot( Slot ), --NumLeft )
	{
		while( SegmentIndex + 1 < mNumSegments && mConveyorChainItems[ Slot ].Offset < mChainSplineSegments[ SegmentIndex ].StartsAtLength )
		{
			++SegmentIndex;
		}
		FConveyorChainSplineSegment& Segment = mChainSplineSegments[ SegmentIndex ];
		Segment.FirstItemIndex = Segment.HasItems() ? Segment.FirstItemIndex : Slot;
		Segment.LastItemIndex = Slot;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Conveyors

void AKRConveyorChainActor::AddClientAvailableConveyor( AKRBuildableConveyorBase* conveyor )
{
	mClientAvailableConveyors.AddUnique( conveyor );
	mClientConveyorsDirty = true;
}

void AKRConveyorChainActor::RemoveClientAvailableConveyor( AKRBuildableConveyorBase* conveyor )
{
	mClientAvailableConveyors.Remove( conveyor );
	mClientConveyorsDirty = true;
}

void AKRConveyorChainActor::BindClientConveyors()
{
	// The segment index of a conveyor that has gone on to another chain means nothing here.
	mClientAvailableConveyors.RemoveAll( [ this ]( const AKRBuildableConveyorBase* conveyor ) { return !IsOwnConveyor( conveyor ); } );
	for( FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		Segment.ConveyorBase = nullptr;
	}

	mClientConveyorsDirty = false;
	for( AKRBuildableConveyorBase* const Conveyor : mClientAvailableConveyors )
	{
		if( !mChainSplineSegments.IsValidIndex( Conveyor->GetChainSegmentIndex() ) )
		{
			mClientConveyorsDirty = true;
			continue;
		}
		mChainSplineSegments[ Conveyor->GetChainSegmentIndex() ].ConveyorBase = Conveyor;

		// The chain shows the items from now on, in place of those that an earlier chain has left behind.
		Conveyor->mItems.Items.Empty();
		if( !Conveyor->mFrozenItemsInstancedStaticMeshComponents.IsEmpty() )
		{
			KRGameThread::Post( Conveyor, &AKRBuildableConveyorBase::DestroyStaticItemInstancesNextFrame );
		}
	}
}

bool AKRConveyorChainActor::IsOwnConveyor( const AKRBuildableConveyorBase* conveyor ) const
{
	return IsValid( conveyor ) && conveyor->GetConveyorChainActor() == this;
}

void AKRConveyorChainActor::ClientMoveItemsFromChainToBelts()
{
	for( FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( GetNumActualItems() > 0 && IsOwnConveyor( Segment.ConveyorBase ) )
		{
			Segment.ConveyorBase->mItems.Items = TakeItemsOfSegment( Segment );
		}
	}
	FreeItemRing();
}

void AKRConveyorChainActor::FreezeItemsOnConveyors()
{
	ClientMoveItemsFromChainToBelts();
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( IsValid( Segment.ConveyorBase ) )
		{
			Segment.ConveyorBase->BuildStaticItemInstances();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Applying the deltas

void AKRConveyorChainActor::HandleClientAdditions()
{
	// After a stall, many entries come at once. If they lined up in front of the belt, all would stay late, so each waits for its room as on the server.
	constexpr float MinSpace = FConveyorBeltItem::Spacing / 2.f;

	// The last free slot is never filled. What does not fit waits until the lead items have left.
	int32& Slot = mItemAdditions.LastIndex;
	for( ; mItemAdditions.HasWaitingEntries() && GetNumActualItems() < mNumItems - 1 && GetAvailableSpace() >= MinSpace;
		Slot = mItemAdditions.GetNextSlot( Slot ) )
	{
		const FConveyorItemAdditionItem& Entry = mItemAdditions.AdditionItems[ Slot ];
		const float TimeDebt = static_cast<float>( Entry.AddedAtTime - mConveyorChainSubsystem->GetClientFactoryTickTime() );
		Factory_EnqueueItem( FInventoryItem( Entry.ItemClass ), 0.f, TimeDebt );
		mChainSplineSegments.Last().ShiftExistingItemToBack( mTailItemIndex );
	}
}

void AKRConveyorChainActor::HandleClientRemovals()
{
	if( GetNumActualItems() == 0 )
	{
		return;
	}

	// A lead grab waits until the lead item has reached the end here too. On the server those items were gone when the later entries were recorded.
	const int32 StartSlot = mItemRemovals.LastIndex;
	int32 NumPendingGrabs = 0;
	for( int32 Slot = StartSlot; Slot != mItemRemovals.CurrentIndex; Slot = mItemRemovals.GetNextSlot( Slot ) )
	{
		if( GetNumActualItems() == 0 )
		{
			UE_LOG( LogConveyorChain, Log, TEXT( "Invalid Lead Item Index On Removal startAtIndex: %i  endAtIndex: %i -- currentIndex: %i" ), StartSlot,
				mItemRemovals.CurrentIndex, Slot );
			return;
		}

		FConveyorItemRemovalItem& Entry = mItemRemovals.RemovalItems[ Slot ];
		if( !Entry.IsLeadGrab() )
		{
			if( !Entry.WasHandled && !ApplyClientRemoval( Entry, NumPendingGrabs ) )
			{
				return;
			}
			Entry.WasHandled = true;
		}
		else if( IsLeadItemReady( nullptr ) )
		{
			RemoveLeadItem();
		}
		else
		{
			++NumPendingGrabs;
		}

		if( NumPendingGrabs == 0 )
		{
			mItemRemovals.LastIndex = mItemRemovals.GetNextSlot( Slot );
		}
	}
}

void AKRConveyorChainActor::AskForItemsIfLate( float deltaTime )
{
	constexpr float ToleratedDelay = 0.5f;
	constexpr float MaxSecondsLate = 1.f;
	// One lost packet delays several items of a fast belt, and nobody sees that.
	const int32 MinWaitingEntries = FMath::Max( 2, FMath::CeilToInt( ToleratedDelay * mSpeedOfSlowestBelt / FConveyorBeltItem::Spacing ) );

	// After a long silence, it would take the chain too long to make up for it by running faster.
	const bool IsLate = mItemAdditions.GetNumWaiting() >= MinWaitingEntries || mItemRemovals.GetNumWaiting() >= MinWaitingEntries;
	mSecondsLate = IsLate && !mConveyorChainSubsystem->IsClientClockLate() && !IsWaitingForItemUpdate() ? mSecondsLate + deltaTime : 0.f;
	if( mSecondsLate > MaxSecondsLate )
	{
		mSecondsLate = 0.f;
		KRGameThread::Post( this, &AKRConveyorChainActor::MarkChainForItemUpdate );
	}
}

bool AKRConveyorChainActor::ApplyClientRemoval( const FConveyorItemRemovalItem& entry, int32 numPendingGrabs )
{
	const int64 Distance = static_cast<int64>( numPendingGrabs ) + entry.IndexDistanceFromFront;
	if( Distance >= GetNumActualItems() )
	{
		// The item may be among the additions that have not found room yet. Otherwise there is no such item, and the entry is dropped.
		return !mItemAdditions.HasWaitingEntries();
	}
	const int32 Slot = static_cast<int32>( ( mLeadItemIndex + Distance ) % mNumItems );
	Factory_RemoveItemAt( Slot, mConveyorChainSubsystem->GetItemDescriptor( entry.ItemClassIndex ) );
	return true;
}

void AKRConveyorChainActor::DebugDrawItemTimeDebt( int32 index ) const
{
	constexpr double MaxViewDistance = 3000.0;
	const FConveyorBeltItem* const Item = GetItemForIndex( index );
	const APlayerController* const Viewer = GetWorld()->GetFirstPlayerController();
	if( !Item || !Viewer )
	{
		return;
	}
	FVector ViewLocation;
	FRotator ViewRotation;
	Viewer->GetPlayerViewPoint( ViewLocation, ViewRotation );
	const FVector Location = GetLocationAtDistanceAlongSpline( Item->Offset, ESplineCoordinateSpace::World );
	if( FVector::Dist( Location, ViewLocation ) > MaxViewDistance )
	{
		return;
	}

	const FVector Raise( 0.0, 0.0, 300.0 );
	const float OffsetWithDebt = Item->Offset + Item->TimeDebt * GetSegmentForItemIndex( index )->Speed;
	DrawDebugSphere( GetWorld(), GetLocationAtDistanceAlongSpline( OffsetWithDebt, ESplineCoordinateSpace::World ) + Raise, 20.f, 8, FColor::Red );
	DrawDebugString( GetWorld(), Location + Raise, FString::Printf( TEXT( "Time Debt: %f" ), Item->TimeDebt ) );
}
