/*
 * Moves the items of a conveyor's own list and exchanges items with its neighbours. Each tick
 * first advances the own items, then on the server takes new ones in at the start, wakes the
 * conveyor downstream and finally publishes the free space for other threads. The list is ordered
 * front first, so entry 0 is the next to leave and new items go to the end. Once a chain actor has
 * taken over, peeks, grabs and space estimates are passed on to it.
 */
#include "Buildables/KRBuildableConveyorBase.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"

void AKRBuildableConveyorBase::Factory_Tick( float deltaTime )
{
	Super::Factory_Tick( deltaTime );

	bool HasMoved = MoveOwnItems( deltaTime );
	if( HasAuthority() )
	{
		// The conveyor with this flag takes items through its input port; the others pull straight
		// from mNextConveyor, which lies upstream despite its name.
		HasMoved |= ( mConveyorChainFlags & ChainFlagLast ) ? GrabFromInput( deltaTime ) : PullFromNextConveyor( deltaTime );
	}
	WakeDownstreamConveyor();

	if( HasMoved )
	{
		mIsStalled = false;
		mStalledTime = 0.f;
	}
	else if( !mItems.Items.IsEmpty() && deltaTime > 0.f ) // A step of no time moves nothing, however free the way is.
	{
		mIsStalled = true;
	}

	if( AKRBuildableSubsystem::IsFirstSubStep() )
	{
		Factory_RenewEmitters();
	}
	// Relaxed order is enough, because readers need just this one number and can live with one
	// that is a step old.
	mCachedAvailableSpace.store( GetAvailableSpace(), std::memory_order_relaxed );
}

bool AKRBuildableConveyorBase::MoveOwnItems( float deltaTime )
{
	if( mItems.Items.IsEmpty() )
	{
		return false;
	}
	const float Step = mSpeed * deltaTime;
	const float OldLastOffset = mItems.Items.Last().Offset;

	// The front item may pass the end by one step, and then waits there.
	const float FrontOffset = mItems.Items[ 0 ].Offset;
	// With a length of 1000, a step of 20 and a spacing of, say, 120, items at 990 and 880 move to
	// 1010 and 890: the second could reach 900, but is held 120 behind the first. In the next step
	// the front item is past 1000 and stays at 1010, and the items behind close up.
	float Limit = FrontOffset > mLength ? FrontOffset : FrontOffset + Step;
	for( FConveyorBeltItem& Item : mItems.Items )
	{
		Item.Offset = FMath::Min( Item.Offset + Step, Limit );
		Limit = Item.Offset - FConveyorBeltItem::Spacing;
	}
	// The last item is enough to judge by: a queue closes up from the front, so it is the last one
	// to stop.
	return FMath::Abs( mItems.Items.Last().Offset - OldLastOffset ) > 1.e-6f;
}

bool AKRBuildableConveyorBase::GrabFromInput( float deltaTime )
{
	if( !IsValid( mConnection0 ) || !mConnection0->IsConnected() )
	{
		return false;
	}
	bool HasGrabbed = false;
	// Stays 0 if the source does not report how far its item had gone past the port, as is the
	// case with a chain.
	float Overshoot = 0.f;
	// Measured anew after each item, since every entry uses up space. The comparison is strict, so
	// exactly one spacing of room admits nothing.
	for( float Space = GetAvailableSpace(); Space > FConveyorBeltItem::Spacing; Space = GetAvailableSpace() )
	{
		FInventoryItem Item;
		if( !mConnection0->Factory_GrabOutput( Item, Overshoot ) )
		{
			break;
		}
		Factory_EnqueueItem( MoveTemp( Item ), FConveyorBeltItem::GetEntryOffset( Space, mSpeed * deltaTime, Overshoot ) );
		HasGrabbed = true;
	}
	return HasGrabbed;
}

bool AKRBuildableConveyorBase::PullFromNextConveyor( float deltaTime )
{
	const float Space = GetAvailableSpace();
	// An empty conveyor may pull whatever its free space, so even one shorter than the spacing
	// passes items on.
	const bool MayPull = mNextConveyor && ( mItems.Items.IsEmpty() || Space >= FConveyorBeltItem::Spacing );
	FConveyorBeltItem Pulled;
	if( !MayPull || !mNextConveyor->Factory_QuickPullConveyorToConveyor( Pulled, Space, deltaTime ) )
	{
		return false;
	}
	mItems.Items.Add( MoveTemp( Pulled ) );
	// The upstream conveyor has lost its front item, so the ones behind it can move again.
	mNextConveyor->mIsStalled = false;
	return true;
}

void AKRBuildableConveyorBase::WakeDownstreamConveyor()
{
	constexpr float NearTheEnd = 60.f;
	// Waking is worthwhile only while the front item is about to be handed over, within 60 units
	// of the end.
	if( mItems.Items.IsEmpty() || FMath::Abs( mItems.Items[ 0 ].Offset - mLength ) > NearTheEnd )
	{
		return;
	}
	AKRBuildableConveyorBase* const Downstream = Cast<AKRBuildableConveyorBase>( mConnection1->GetConnectedBuildable() );
	if( IsValid( Downstream ) && !Downstream->mItems.Items.IsEmpty() && FMath::Abs( Downstream->GetAvailableSpace() ) > FConveyorBeltItem::Spacing )
	{
		Downstream->mIsStalled = false;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The own list

void AKRBuildableConveyorBase::Factory_EnqueueItem( FInventoryItem item, float offset )
{
	constexpr float SnapStep = 60.f;
	if( !mItems.Items.IsEmpty() )
	{
		offset = FConveyorBeltItem::SnapBehind( mItems.Items.Last().Offset, offset, SnapStep );
	}
	mItems.Items.Emplace( MoveTemp( item ), offset );
	mIsStalled = false;
}

void AKRBuildableConveyorBase::Factory_DequeueItem()
{
	checkf( !mItems.Items.IsEmpty(), TEXT( "mItems.Num() > 0" ) );
	// The last argument keeps the memory allocated, because the list grows and shrinks all the
	// time.
	mItems.Items.RemoveAt( 0, 1, false );
	mIsStalled = false;
}

void AKRBuildableConveyorBase::Factory_RemoveItemAt( int32 index )
{
	if( !HasAuthority() )
	{
		return;
	}
	checkf( mItems.Items.IsValidIndex( index ), TEXT( "mItems.IsValidIndex(index)" ) );
	mItems.Items.RemoveAt( index, 1, false );
	// Removing an item can bring an invalid one to the front, and that would block the output.
	DropInvalidItemsAtOutput();
	mIsStalled = false;
}

void AKRBuildableConveyorBase::DropInvalidItemsAtOutput()
{
	while( !mItems.Items.IsEmpty() && !mItems.Items[ 0 ].Item.IsValid() && mItems.Items[ 0 ].Offset >= mLength )
	{
		Factory_DequeueItem();
	}
}

bool AKRBuildableConveyorBase::Factory_QuickPullConveyorToConveyor( FConveyorBeltItem& out_item, float availableSpace, float deltaTime )
{
	if( mItems.Items.IsEmpty() || mItems.Items[ 0 ].Offset < mLength )
	{
		return false;
	}
	FConveyorBeltItem& Front = mItems.Items[ 0 ];
	// With a step of 20, a front item 10 past the end enters at 30. If the space is 140 and the
	// spacing 120, it is held back to 20, right behind the last item. The speed is that of the
	// conveyor giving the item away.
	out_item.Offset = FMath::Min( deltaTime * mSpeed + ( Front.Offset - mLength ), availableSpace - FConveyorBeltItem::Spacing );
	// Front refers into the list, so everything is taken out of it before Factory_DequeueItem
	// destroys the entry.
	out_item.Item = MoveTemp( Front.Item );
	Factory_DequeueItem();
	return true;
}

const FConveyorBeltItem* AKRBuildableConveyorBase::FindItemClosestToLocation( const FVector& location ) const
{
	const float Offset = FindOffsetClosestToLocation( location );
	const FConveyorBeltItem* Closest = nullptr;
	// Starting from this distance rules out items farther away than that. The result points into
	// the own list and is valid until the list changes.
	float ClosestDistance = ItemAimDistance;
	for( const FConveyorBeltItem& Item : mItems.Items )
	{
		if( const float Distance = FMath::Abs( Item.Offset - Offset ); Distance < ClosestDistance && Item.Item.IsValid() )
		{
			Closest = &Item;
			ClosestDistance = Distance;
		}
	}
	return Closest;
}

// ---------------------------------------------------------------------------------------------------------------------
// What the neighbours ask

bool AKRBuildableConveyorBase::Factory_PeekOutput_Implementation(
	const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	check( connection );
	if( mConveyorChainActor )
	{
		return mConveyorChainActor->Factory_PeekOutput( out_items, type );
	}

	const int32 NumBefore = out_items.Num();
	for( const FConveyorBeltItem& Item : mItems.Items )
	{
		// The order makes it right to stop here: items behind one that has not arrived cannot have
		// arrived either, and an item of the wrong type cannot be overtaken.
		if( Item.Offset < mLength || ( type && !Item.Item.IsOf( type ) ) )
		{
			break;
		}
		if( Item.Item.IsValid() )
		{
			out_items.Add( Item.Item );
		}
	}
	return out_items.Num() > NumBefore;
}

bool AKRBuildableConveyorBase::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
{
	check( connection );
	if( !HasAuthority() )
	{
		return false;
	}
	if( mConveyorChainActor )
	{
		return mConveyorChainActor->Factory_GrabOutput( out_item, type );
	}

	// The peek skips invalid items, whereas the removal below takes entry 0. Clearing invalid ones
	// from the front first makes both mean the same item.
	DropInvalidItemsAtOutput();
	TArray<FInventoryItem> Peeked;
	if( !DispatchPeekOutput( connection, Peeked, type ) || Peeked.IsEmpty() || mItems.Items.IsEmpty() )
	{
		return false;
	}
	// Read before the removal: an item at 1010 on a length of 1000 gives 10, which the receiver
	// can add to its entry offset.
	out_OffsetBeyond = mItems.Items[ 0 ].Offset - mLength;
	out_item = MoveTemp( Peeked[ 0 ] );
	Factory_RemoveItemAt( 0 );
	return true;
}

bool AKRBuildableConveyorBase::Factory_RequestCall( const UKRFactoryConnectionComponent& output )
{
	return mConveyorChainActor && mConveyorChainActor->Factory_RequestCall();
}

int32 AKRBuildableConveyorBase::MaxNumGrab( float deltaTime ) const
{
	const float Space = mConveyorChainActor ? mConveyorChainActor->GetCachedAvailableSpace() : GetAvailableSpace();
	if( Space <= FConveyorBeltItem::Spacing )
	{
		return 0;
	}
	const int32 NumCarriedOff = FMath::FloorToInt( deltaTime * mSpeed / FConveyorBeltItem::Spacing );
	// With a speed of 600, a step of 0.5 and a spacing of, say, 120, 300 / 120 gives 2 items, but
	// a space of 200 has room for 1. The lower bound of 1 lets slow conveyors still take an item,
	// and the early return keeps the upper bound from falling below it.
	return FMath::Clamp( NumCarriedOff, 1, FMath::FloorToInt( Space / FConveyorBeltItem::Spacing ) );
}

int32 AKRBuildableConveyorBase::EstimatedMaxNumGrab_Threadsafe( float estimatedDeltaTime ) const
{
	if( mConveyorChainActor )
	{
		return mConveyorChainActor->EstimatedMaxNumGrab_Threadsafe( estimatedDeltaTime );
	}
	// The comparison becomes 0 or 1, so without a chain the estimate is at most one item. It reads
	// the published space, not the list, which another thread may be changing.
	return GetCachedAvailableSpace_Threadsafe() + estimatedDeltaTime * mSpeed >= FConveyorBeltItem::Spacing;
}
