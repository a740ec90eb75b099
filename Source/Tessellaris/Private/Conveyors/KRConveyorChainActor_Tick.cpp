/*
 * Advances the items of a chain in each factory tick and handles how they enter and leave. On the
 * server Factory_Tick first takes items from the input, then either notes the step for later or
 * takes it together with those noted before; a client applies received changes and takes its step
 * at once. A step moves the items from the lead to the tail, each limited by the one ahead, and
 * then hands items over between segments. The ring must be caught up before items are added or
 * removed, or noted steps would act on the wrong items.
 */
#include "Conveyors/KRConveyorChainActor.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformMisc.h"
#include "KRLogCategories.h"

#include <algorithm>

static TAutoConsoleVariable<bool> CVarClientUsePerItemDebt( TEXT( "KR.ConveyorChain.ClientUsePerItemDebt" ), true,
	TEXT(
		"If true clients will track the time an item is received and attempt to pump more delta time into updates to move it into a more accurate position" ) );

// ---------------------------------------------------------------------------------------------------------------------
// Moving

float AKRConveyorChainActor::GetLimitOfLead() const
{
	const float LeadOffset = mConveyorChainItems[ mLeadItemIndex ].Offset;
	// A lead beyond the end is its own limit, so it stops there and the queue behind it can come
	// to a standstill.
	if( LeadOffset > mTotalLength )
	{
		return LeadOffset;
	}
	// While a client catches up, its steps are several times as long. The lead and the queue behind it would stay that much ahead of the server's.
	return HasAuthority() ? TNumericLimits<float>::Max() : mTotalLength + mChainSplineSegments[ 0 ].Speed * mConveyorChainSubsystem->GetClientSubStepLength();
}

// Moves the items in one pass and returns true if each was already at its limit and none had time
// debt. A limit comes from the new offset of the item ahead, so a whole queue advances together.
template<bool UsesTimeDebt> bool AKRConveyorChainActor::MoveItems( float deltaTime, bool isFirstSubStep )
{
	FConveyorBeltItem* const Ring = mConveyorChainItems.GetData();
	const float KeptDistance = isFirstSubStep ? 0.f : 1.f;

	// Limit is the furthest offset that the next item may reach.
	float Limit = GetLimitOfLead();
	bool AreAllWaiting = true;

	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( !Segment.HasItems() )
		{
			continue;
		}
		const float Step = Segment.Speed * deltaTime;
		const float ConveyorStart = Segment.GetConveyorStart();
		const auto MoveSlots = [ & ]( int32 first, int32 last )
		{
			// Local copies stay in registers, although the loop writes floats through a pointer.
			float NextLimit = Limit;
			bool AreWaiting = AreAllWaiting;
			for( int32 Slot = first; Slot <= last; ++Slot )
			{
				FConveyorBeltItem& Item = Ring[ Slot ];
				const float OldOffset = Item.Offset;
				float NewOffset = OldOffset + Step;
				if constexpr( UsesTimeDebt )
				{
					// An item with debt may still have to move, so it keeps the chain from coming
					// to rest.
					AreWaiting &= Item.TimeDebt == 0.f;

					// The lead pays off its debt at the speed of the output segment, wherever it is.
					NewOffset += GetAndUseTimeDebtForItem( Slot, deltaTime ) * ( Slot == mLeadItemIndex ? mChainSplineSegments[ 0 ].Speed : Segment.Speed );
				}
				// If Spacing were 100 and Step 10, a free lead at 500 would go to 510, and an item
				// at 402 would want 412 but be cut to 410.
				NewOffset = FMath::Min( NewOffset, NextLimit );
				// Exact equality works because an item that was held back got this same value,
				// computed from an offset ahead that has not changed since.
				AreWaiting &= OldOffset == NextLimit;

				Item.Offset = NewOffset;
				Item.LocalOffset = NewOffset - ConveyorStart;
				Item.DistanceMoved = Item.DistanceMoved * KeptDistance + ( NewOffset - OldOffset );
				NextLimit = NewOffset - FConveyorBeltItem::Spacing;
			}
			Limit = NextLimit;
			AreAllWaiting = AreWaiting;
		};

		// A run that wraps is walked in two pieces, and Limit carries over from the first to the
		// second.
		if( Segment.FirstItemIndex <= Segment.LastItemIndex )
		{
			MoveSlots( Segment.FirstItemIndex, Segment.LastItemIndex );
		}
		else
		{
			MoveSlots( Segment.FirstItemIndex, mNumItems - 1 );
			MoveSlots( 0, Segment.LastItemIndex );
		}

		// Items jump over the gap, so it does not count towards their spacing.
		Limit -= Segment.OffsetAtStart;
	}
	return AreAllWaiting;
}

// Visits the items from lead to tail with the offset each would have in a closed queue. The offset
// is read after the visit, so an item that was moved makes room for the next.
template<class VisitorType> void AKRConveyorChainActor::ForEachItemAndQueueOffset( VisitorType visit )
{
	float QueueOffset = GetLimitOfLead();
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		for( int32 Slot = Segment.FirstItemIndex, NumLeft = GetNumItemsInSegment( Segment ); NumLeft > 0; Slot = GetNextSlot( Slot ), --NumLeft )
		{
			visit( mConveyorChainItems[ Slot ], QueueOffset, Segment.Speed );
			QueueOffset = mConveyorChainItems[ Slot ].Offset - FConveyorBeltItem::Spacing;
		}
		QueueOffset -= Segment.OffsetAtStart;
	}
}

// Gives extra movement to the queue at the output while removals wait, and to the one at the input
// while additions wait. The first pass measures both queues, the second moves them.
void AKRConveyorChainActor::MoveLateQueues( float deltaTime )
{
	if( mIsAtRest || GetNumActualItems() == 0 )
	{
		return;
	}
	int32 NumItems = 0;
	int32 NumInFirstQueue = 0;
	int32 NumInLastQueue = 0;
	ForEachItemAndQueueOffset(
		[ & ]( const FConveyorBeltItem& item, float queueOffset, float speed )
		{
			const bool IsInQueue = item.Offset >= queueOffset - GetLargestRoundingError();
			// A gap starts a new count. With four items and a gap ahead of the third, the count
			// runs 1, 2, 1, 2, so the first and the last queue have 2 items each.
			NumInLastQueue = IsInQueue ? NumInLastQueue + 1 : 1;
			++NumItems;
			NumInFirstQueue = NumInLastQueue == NumItems ? NumItems : NumInFirstQueue;
		} );

	const int32 EndOfFirst = mItemRemovals.HasWaitingEntries() ? NumInFirstQueue : 0;
	const int32 StartOfLast = mItemAdditions.HasWaitingEntries() ? NumItems - NumInLastQueue : NumItems;
	int32 Position = 0;
	ForEachItemAndQueueOffset(
		[ & ]( FConveyorBeltItem& item, float queueOffset, float speed )
		{
			if( Position < EndOfFirst || Position >= StartOfLast )
			{
				const float Distance = FMath::Min( speed * deltaTime, queueOffset - item.Offset );
				item.Offset += Distance;
				item.LocalOffset += Distance;
				item.DistanceMoved += Distance;
			}
			++Position;
		} );
	CrossSegmentBoundaries();
}

void AKRConveyorChainActor::TakeStep( float deltaTime, bool isFirstSubStep )
{
	if( mIsAtRest )
	{
		return;
	}
	if( GetNumActualItems() > 0 )
	{
		const bool UsesTimeDebt = !HasAuthority() && CVarClientUsePerItemDebt.GetValueOnAnyThread();
		const bool AreAllWaiting = UsesTimeDebt ? MoveItems<true>( deltaTime, isFirstSubStep ) : MoveItems<false>( deltaTime, isFirstSubStep );
		const bool HasCrossed = CrossSegmentBoundaries();

		// Only a first sub-step sets DistanceMoved back to 0.
		mIsAtRest = AreAllWaiting && !HasCrossed && !mSortItemsIntoSegments && isFirstSubStep;
	}
	else
	{
		// The last item that left is treated as still moving at the input's speed, which opens up
		// space: from 40, a speed of 120 for 0.1 s gives 52.
		mOffsetOfLastGone += mChainSplineSegments.Last().Speed * deltaTime;
	}
	if( mSortItemsIntoSegments )
	{
		SortItemsIntoSegments();
	}
}

void AKRConveyorChainActor::TakeNotedSteps()
{
	const TArray<FNotedStep, TInlineAllocator<MaxNotedSteps>> Steps = MoveTemp( mNotedSteps );
	mNotedSteps.Reset(); // What a step calls must not catch up again.
	for( int32 NumTaken = 0; NumTaken < Steps.Num() && !mIsAtRest; )
	{
		// Zero means that the next step needs the full TakeStep, after which joining is tried
		// again.
		const int32 NumTogether = TakeStepsTogether( MakeArrayView( Steps ).RightChop( NumTaken ) );
		if( NumTogether == 0 )
		{
			TakeStep( Steps[ NumTaken ].DeltaTime, Steps[ NumTaken ].IsFirstSubStep );
		}
		NumTaken += FMath::Max( NumTogether, 1 );
	}
}

// Takes as many steps as it can in one pass over the items and returns their number. This holds
// only while no item changes segment and the lead's limit stays the same.
int32 AKRConveyorChainActor::TakeStepsTogether( TConstArrayView<FNotedStep> steps )
{
	if( GetNumActualItems() == 0 || mConveyorChainItems[ mLeadItemIndex ].Offset == mTotalLength || mSortItemsIntoSegments )
	{
		return 0; // The next step changes what the steps after it do.
	}
	int32 NumSteps = 0;
	// Only first sub-steps can be joined, since DistanceMoved ends up with the last step alone.
	// With 0.25 s until a crossing and steps of 0.1 s, two are joined, as a third would leave
	// -0.05.
	for( float Seconds = CalculateSecondsUntilCrossing(); NumSteps < steps.Num() && steps[ NumSteps ].IsFirstSubStep; ++NumSteps )
	{
		Seconds -= steps[ NumSteps ].DeltaTime;
		if( !( Seconds >= 0.f ) )
		{
			break;
		}
	}
	if( NumSteps == 0 )
	{
		return 0;
	}

	// This does for each item what MoveItems does, with the same operations in the same order, so that not even the rounding differs.
	float Limits[ MaxNotedSteps ];
	float Distances[ MaxNotedSteps ];
	std::fill_n( Limits, NumSteps, GetLimitOfLead() );
	bool AreAllWaiting = true;
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( !Segment.HasItems() )
		{
			continue;
		}
		for( int32 Step = 0; Step < NumSteps; ++Step )
		{
			Distances[ Step ] = Segment.Speed * steps[ Step ].DeltaTime;
		}
		const float ConveyorStart = Segment.GetConveyorStart();
		for( int32 Slot = Segment.FirstItemIndex, NumLeft = GetNumItemsInSegment( Segment ); NumLeft > 0; Slot = GetNextSlot( Slot ), --NumLeft )
		{
			FConveyorBeltItem& Item = mConveyorChainItems[ Slot ];
			float Offset = Item.Offset;
			float OldOffset = Offset;
			float LastLimit = 0.f;
			// An item depends only on its own previous offset and on what the item ahead allowed
			// in the same step, kept in Limits. So its steps can all be done before the next item
			// is looked at.
			for( int32 Step = 0; Step < NumSteps; ++Step )
			{
				OldOffset = Offset;
				LastLimit = Limits[ Step ];
				Offset = FMath::Min( OldOffset + Distances[ Step ], LastLimit );
				Limits[ Step ] = Offset - FConveyorBeltItem::Spacing;
			}
			// The last step alone decides, as it shows whether a further one would still move the
			// item.
			AreAllWaiting &= OldOffset == LastLimit;
			Item.Offset = Offset;
			Item.LocalOffset = Offset - ConveyorStart;
			Item.DistanceMoved = Offset - OldOffset;
		}
		for( int32 Step = 0; Step < NumSteps; ++Step )
		{
			Limits[ Step ] -= Segment.OffsetAtStart;
		}
	}
	mIsAtRest = AreAllWaiting;
	return NumSteps;
}

float AKRConveyorChainActor::CalculateSecondsUntilCrossing() const
{
	float Seconds = TNumericLimits<float>::Max();
	for( int32 Index = 1; Index < mNumSegments; ++Index )
	{
		if( const FConveyorChainSplineSegment& Segment = mChainSplineSegments[ Index ]; Segment.HasItems() )
		{
			const float Distance = Segment.EndsAtLength - mConveyorChainItems[ Segment.FirstItemIndex ].Offset - GetLargestRoundingError();
			Seconds = FMath::Min( Seconds, Distance / Segment.Speed );
		}
	}
	return Seconds;
}

// Tells how long steps can merely be noted: until the lead may reach the output or the tail may
// have made room at the input. An early estimate costs only a needless catch-up, while a late one
// would delay an item.
float AKRConveyorChainActor::CalculateSecondsUntilNews() const
{
	if( GetNumActualItems() == 0 )
	{
		// Until the item that left last is two spacings in, its offset must grow with each step.
		// Beyond that there is room enough.
		return mOffsetOfLastGone < 2.f * FConveyorBeltItem::Spacing ? 0.f : TNumericLimits<float>::Max();
	}
	float Seconds = TNumericLimits<float>::Max();
	if( mIsLeadOnItsWay )
	{
		// The lead jumps over the gaps on its way.
		float Distance = mTotalLength - mConveyorChainItems[ mLeadItemIndex ].Offset;
		float HighestSpeed = 0.f;
		for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
		{
			HighestSpeed = FMath::Max( HighestSpeed, Segment.Speed );
			if( Segment.HasItems() )
			{
				break;
			}
			// A lead at 700 in segment 1 of a chain 1000 long, with a gap of 40 in segment 0, has
			// 260 left. At a highest speed of 120 that takes about 2.2 s.
			Distance -= Segment.OffsetAtStart;
		}
		Seconds = ( Distance - GetLargestRoundingError() ) / HighestSpeed;
	}
	if( const float Space = GetAvailableSpace(); Space <= FConveyorBeltItem::Spacing )
	{
		const FConveyorChainSplineSegment& Segment = *FindTailSegment();
		// Crossing into the next segment changes the tail's speed, so the estimate must not look
		// past that boundary.
		const float Distance = FMath::Min( FConveyorBeltItem::Spacing - Space, Segment.EndsAtLength - mConveyorChainItems[ mTailItemIndex ].Offset );
		Seconds = FMath::Min( Seconds, ( Distance - GetLargestRoundingError() ) / Segment.Speed );
	}
	return Seconds;
}

// Loads the memory that Factory_Tick is about to read and changes nothing. Its conditions follow
// those of the tick, so a step that is only noted fetches no items.
void AKRConveyorChainActor::PrefetchForTick( float deltaTime ) const
{
	constexpr int32 PortSize = sizeof( UKRFactoryConnectionComponent );
	const bool MovesItems = !mIsAtRest && !CanNoteStep( deltaTime );
	if( MovesItems )
	{
		FPlatformMisc::Prefetch( mChainSplineSegments.GetData() );
		if( mLeadItemIndex != INDEX_NONE )
		{
			FPlatformMisc::Prefetch( mConveyorChainItems.GetData() + mLeadItemIndex );
			FPlatformMisc::Prefetch( mConveyorChainItems.GetData() + mTailItemIndex );
		}
	}
	if( MovesItems || GetCachedAvailableSpace() > FConveyorBeltItem::Spacing )
	{
		// The port's flags lie at its start, and its link at its end.
		FPlatformMisc::Prefetch( mConnection0 );
		// The last stretch of the port may lie across two cache lines, so both its first and its
		// last byte are fetched.
		FPlatformMisc::Prefetch( mConnection0, PortSize - PLATFORM_CACHE_LINE_SIZE );
		FPlatformMisc::Prefetch( mConnection0, PortSize - 1 );
	}
}

void AKRConveyorChainActor::Factory_Tick( float deltaTime )
{
	if( mNumSegments < 1 || mNumItems < 1 )
	{
		return;
	}
	const bool IsFirstSubStep = AKRBuildableSubsystem::IsFirstSubStep();
	const bool IsServer = HasAuthority();

	if( IsServer )
	{
		if( mItemAdditions.IsRecording() )
		{
			mItemAdditions.CurrentSubsystemTime = mConveyorChainSubsystem->GetServerFactoryTickTime();
		}
		// The input comes before the step, so a new item moves along with the one ahead and keeps
		// its distance.
		TakeItemsFromInput( deltaTime );
	}
	else
	{
		if( mClientConveyorsDirty )
		{
			BindClientConveyors();
		}
		HandleClientAdditions();
		HandleClientRemovals();
		AskForItemsIfLate( deltaTime );
	}

	if( !IsServer )
	{
		TakeStep( deltaTime, IsFirstSubStep );
		if( IsBehindServer() )
		{
			// One longer step would carry the lead item further beyond the end.
			constexpr float ExtraShare = 0.5f;
			MoveLateQueues( ExtraShare * deltaTime );
		}
	}
	else if( !mIsAtRest && CanNoteStep( deltaTime ) )
	{
		if( GetNumActualItems() > 0 )
		{
			mNotedSteps.Add( { deltaTime, IsFirstSubStep } );
			mSecondsUntilNews -= deltaTime;
		}
	}
	else if( !mIsAtRest )
	{
		mNotedSteps.Add( { deltaTime, IsFirstSubStep } );
		CatchUp();
		// The flag must be set from the new offsets before CalculateSecondsUntilNews and
		// IsLeadItemReady read it.
		mIsLeadOnItsWay = GetNumActualItems() > 0 && mConveyorChainItems[ mLeadItemIndex ].Offset < mTotalLength;
		UpdateCachedAvailableSpace();
		mSecondsUntilNews = CalculateSecondsUntilNews();
		if( mIsConsumerWaiting && IsLeadItemReady( nullptr ) )
		{
			// Cleared before the call, so that a request made during the call is kept.
			mIsConsumerWaiting = false;
			mConnection1->Factory_CallLinkedInput();
		}
	}
	if( IsFirstSubStep )
	{
		RenewEmitters();
	}
}

// Hands at most one item from each segment to the one downstream. The item keeps its slot, and
// only the runs change. As the loop goes upstream, no item moves by more than one segment per
// call.
bool AKRConveyorChainActor::CrossSegmentBoundaries()
{
	bool HasCrossed = false;
	for( int32 Index = 1; Index < mNumSegments; ++Index )
	{
		FConveyorChainSplineSegment& Segment = mChainSplineSegments[ Index ];
		if( Segment.HasItems() && mConveyorChainItems[ Segment.FirstItemIndex ].Offset > Segment.EndsAtLength )
		{
			mConveyorChainItems[ Segment.FirstItemIndex ].LocalOffset = 0.f;
			mChainSplineSegments[ Index - 1 ].ShiftExistingItemToBack( Segment.FirstItemIndex );
			Segment.ShiftExistingItemFromFront();
			HasCrossed = true;
		}
	}
	return HasCrossed;
}

// Hands items that lie before the start of their segment to the one upstream. The loop runs
// towards the input, so an item is checked again in its new segment and can pass through several.
void AKRConveyorChainActor::SortItemsIntoSegments()
{
	for( int32 Index = mNumSegments - 2; Index >= 0; --Index )
	{
		FConveyorChainSplineSegment& Segment = mChainSplineSegments[ Index ];
		while( Segment.HasItems() && mConveyorChainItems[ Segment.LastItemIndex ].Offset < Segment.GetConveyorStart() )
		{
			mChainSplineSegments[ Index + 1 ].ShiftExistingItemToFront( Segment.LastItemIndex );
			Segment.ShiftExistingItemFromBack();
		}
	}
	mSortItemsIntoSegments = false;
}

// Pays off at most deltaTime of debt and returns the time to add to the item's step. A negative
// debt speeds the item up: -0.25 with steps of 0.1 returns 0.1, 0.1 and 0.05. A positive one holds
// it back.
float AKRConveyorChainActor::GetAndUseTimeDebtForItem( int32 index, float deltaTime )
{
	constexpr float NegligibleDebt = 0.001f;
	float& Debt = mConveyorChainItems[ index ].TimeDebt;
	if( Debt == 0.f || !CVarClientUsePerItemDebt.GetValueOnAnyThread() )
	{
		return 0.f;
	}
	const float Paid = FMath::Clamp( Debt, -deltaTime, deltaTime );
	// A tiny remainder becomes exactly 0, because MoveItems compares with 0 and would otherwise
	// keep the chain from resting.
	Debt = FMath::Abs( Debt - Paid ) > NegligibleDebt ? Debt - Paid : 0.f;
	return -Paid;
}

// ---------------------------------------------------------------------------------------------------------------------
// The input end

void AKRConveyorChainActor::TakeItemsFromInput( float deltaTime )
{
	// GetAvailableSpace would force the noted steps to be taken. Until news is due, the cached
	// value still tells whether there is room.
	float Space = mIsAtRest || mSecondsUntilNews > 0.f ? GetCachedAvailableSpace() : GetAvailableSpace();
	if( Space <= FConveyorBeltItem::Spacing || !IsValid( mConnection0 ) || !mConnection0->IsConnected() )
	{
		return;
	}

	FConveyorChainSplineSegment& InputSegment = mChainSplineSegments.Last();
	float Overshoot = 0.f;
	for( ; Space > FConveyorBeltItem::Spacing && GetNumActualItems() < mNumItems; Space = GetAvailableSpace() )
	{
		FInventoryItem Item;
		if( !mConnection0->Factory_GrabOutput( Item, Overshoot ) )
		{
			break;
		}
		const float Step = InputSegment.Speed * deltaTime;
		// Space may be the cached value, so the real one is asked for here. If Spacing were 100, a
		// tail at 103 would give 3, and with a Step of 5 the item enters there.
		const float OffsetBehindLast = ( GetNumActualItems() > 0 ? GetAvailableSpace() : mOffsetOfLastGone ) - FConveyorBeltItem::Spacing;

		// An item that has just found room keeps exactly one spacing. Otherwise the belt would carry less than it can.
		const float Offset = OffsetBehindLast <= Step ? OffsetBehindLast : FConveyorBeltItem::GetEntryOffset( GetAvailableSpace(), Step, Overshoot );
		Factory_EnqueueItem( MoveTemp( Item ), Offset, 0.f );
		InputSegment.ShiftExistingItemToBack( mTailItemIndex );
		if( mItemAdditions.IsRecording() )
		{
			mItemAdditions.Record( mConveyorChainItems[ mTailItemIndex ].Item.ItemClass );
		}
	}
}

// Puts the item into the ring only. The caller must have made sure of a free slot, and must then
// add the new tail to the run of the input segment.
void AKRConveyorChainActor::Factory_EnqueueItem( FInventoryItem item, float offset, float timeDebt )
{
	constexpr float SnapStep = 90.f;
	// The noted steps belong to the time before this item and must not move it.
	CatchUp();
	if( mChainSplineSegments.Last().HasItems() )
	{
		offset = FConveyorBeltItem::SnapBehind( mConveyorChainItems[ mTailItemIndex ].Offset, offset, SnapStep );
	}

	mLeadItemIndex = FMath::Max( mLeadItemIndex, 0 );
	mTailItemIndex = GetNextSlot( mTailItemIndex );
	FConveyorBeltItem& Tail = mConveyorChainItems[ mTailItemIndex ];
	Tail = FConveyorBeltItem( MoveTemp( item ), offset );
	Tail.TimeDebt = timeDebt;
	NotifyItemsChanged();
}

// Relaxed order is enough, as readers need this one number and no other data along with it.
void AKRConveyorChainActor::UpdateCachedAvailableSpace() { mCachedAvailableSpace.store( GetAvailableSpace(), std::memory_order_relaxed ); }

bool AKRConveyorChainActor::EstimatedMaxNumGrab_Threadsafe( float deltaTime ) const
{
	// An input with less room than one spacing counts as standing still, so the length of the step makes no difference.
	return mNumSegments > 0 && GetCachedAvailableSpace() >= FConveyorBeltItem::Spacing;
}

// ---------------------------------------------------------------------------------------------------------------------
// Taking items out

bool AKRConveyorChainActor::IsLeadItemReady( TSubclassOf<UKRItemDescriptor> type ) const
{
	// Nothing is caught up here: while the flag is set, the lead counts as not arrived, however
	// far the noted steps would take it.
	if( mIsLeadOnItsWay || GetNumActualItems() == 0 )
	{
		return false;
	}
	const FConveyorBeltItem& Lead = mConveyorChainItems[ mLeadItemIndex ];
	return Lead.Offset >= mTotalLength && ( !type || Lead.Item.IsOf( type ) );
}

bool AKRConveyorChainActor::Factory_PeekOutput( TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	if( IsLeadItemReady( type ) )
	{
		out_items.Add( mConveyorChainItems[ mLeadItemIndex ].Item );
	}
	// Items that the array already held make this true as well.
	return !out_items.IsEmpty();
}

bool AKRConveyorChainActor::Factory_GrabOutput( FInventoryItem& out_item, TSubclassOf<UKRItemDescriptor> type )
{
	if( !IsLeadItemReady( type ) )
	{
		return false;
	}
	out_item = RemoveLeadItem();
	if( mItemRemovals.IsRecording() )
	{
		mItemRemovals.Record( FConveyorItemRemovalItem() );
	}
	return true;
}

// True means that Factory_Tick calls the linked input once a lead item is ready. A lead that is
// ready now gives false.
bool AKRConveyorChainActor::Factory_RequestCall()
{
	// A chain without slots does not tick.
	mIsConsumerWaiting = mNumSegments > 0 && mNumItems > 0 && mConnection1 && !IsLeadItemReady( nullptr );
	return mIsConsumerWaiting;
}

FInventoryItem AKRConveyorChainActor::RemoveLeadItem()
{
	CatchUp();
	FInventoryItem Item = MoveTemp( mConveyorChainItems[ mLeadItemIndex ].Item );
	// Kept so that the next item to enter an emptied chain stays at least one spacing behind this
	// one.
	mOffsetOfLastGone = mConveyorChainItems[ mLeadItemIndex ].Offset;
	mConveyorChainItems[ mLeadItemIndex ] = FConveyorBeltItem();

	// The lead can reach the end before it has crossed into segment 0, if the conveyors at the output are shorter than one step.
	mChainSplineSegments[ FindLeadSegmentIndex() ].ShiftExistingItemFromFront();
	if( mLeadItemIndex == mTailItemIndex )
	{
		mLeadItemIndex = mTailItemIndex = INDEX_NONE;
	}
	else
	{
		mLeadItemIndex = GetNextSlot( mLeadItemIndex );
	}
	NotifyItemsChanged();
	return Item;
}

void AKRConveyorChainActor::Factory_RemoveItemAt( int32 index, TSubclassOf<UKRItemDescriptor> expectedClass )
{
	if( !mConveyorChainItems.IsValidIndex( index ) )
	{
		UE_LOG( LogConveyorChain, Warning, TEXT( "Invalid ItemIndex %i On ItemRemoval from Range: %i" ), index, mNumItems );
		return;
	}
	const FInventoryItem& Item = mConveyorChainItems[ index ].Item;
	// A class that does not match is logged, but the item is removed all the same.
	if( expectedClass && !Item.IsOf( expectedClass ) )
	{
		UE_LOG( LogConveyorChain, Warning, TEXT( "Item Mismatch Class On ItemRemoval Expected: %s -- Found %s" ), *expectedClass->GetName(),
			*GetNameSafe( Item.ItemClass.Get() ) );
	}
	// The distance and the class must be read before the removal, which can shift another item
	// into this slot.
	if( mItemRemovals.IsRecording() && IsItemIndexValid( index ) )
	{
		mItemRemovals.Record( { .IndexDistanceFromFront = static_cast<uint32>( GetIndexDistanceFromLeadItem( index ) ),
			.ItemClassIndex = static_cast<uint32>( mConveyorChainSubsystem->GetItemDescriptorIndex( Item.ItemClass ) ) } );
	}
	RemoveItemAt_Internal( index );
}

// Closes the hole by moving the items behind it one slot forward, so the lead keeps its slot
// unless it was the only item. Recording the removal is left to the caller. False means that no
// segment holds the slot.
bool AKRConveyorChainActor::RemoveItemAt_Internal( int32 index )
{
	const FConveyorChainSplineSegment* const Segment = GetSegmentForItemIndex( index );
	if( !Segment )
	{
		return false;
	}
	const int32 SegmentIndex = static_cast<int32>( Segment - mChainSplineSegments.GetData() );
	mChainSplineSegments[ SegmentIndex ].RemoveItemFromIndex( index );
	for( int32 Upstream = SegmentIndex + 1; Upstream < mChainSplineSegments.Num(); ++Upstream )
	{
		mChainSplineSegments[ Upstream ].ShiftFirstAndLastForItemRemoval();
	}

	// With items in slots 3 to 7 and slot 5 removed, 6 goes to 5 and 7 to 6, then slot 7 is
	// cleared and the tail becomes 6.
	for( int32 Slot = index; Slot != mTailItemIndex; Slot = GetNextSlot( Slot ) )
	{
		mConveyorChainItems[ Slot ] = MoveTemp( mConveyorChainItems[ GetNextSlot( Slot ) ] );
	}
	mConveyorChainItems[ mTailItemIndex ] = FConveyorBeltItem();
	if( mLeadItemIndex == mTailItemIndex )
	{
		mLeadItemIndex = mTailItemIndex = INDEX_NONE;
	}
	else
	{
		mTailItemIndex = GetPreviousSlot( mTailItemIndex );
	}
	NotifyItemsChanged();
	return true;
}
