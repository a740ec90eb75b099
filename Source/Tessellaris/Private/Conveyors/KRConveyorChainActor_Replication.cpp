/*
 * Tracks which connections receive item changes and from which change on, and packs the whole item
 * state into ranges. A connection gets a base index in the removals and in the additions when it
 * is held, and enters mNetConnectionKeys when it is released. The order has to be hold, then
 * release, as a release without bases does nothing.
 */
#include "Conveyors/KRConveyorChainActor.h"

#include "Conveyors/KRConveyorItemRanges.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Resources/KRItemDescriptor.h"

// ---------------------------------------------------------------------------------------------------------------------
// Connections

void AKRConveyorChainActor::AddConnectionEntryForItemStateIndices( UNetConnection* connection )
{
	HoldDeltasForConnection( connection );
	ReleaseDeltasForConnection( connection );
}

void AKRConveyorChainActor::HoldDeltasForConnection( UNetConnection* connection )
{
	mNetConnectionKeys.RemoveSwap( connection );
	// Add overwrites an older base, so holding a connection again moves its start to the current
	// index.
	mItemRemovals.ConnectionToBaseIndex.Add( connection, mItemRemovals.CurrentIndex );
	mItemAdditions.ConnectionToBaseIndex.Add( connection, mItemAdditions.CurrentIndex );
}

void AKRConveyorChainActor::ReleaseDeltasForConnection( UNetConnection* connection )
{
	// A connection that closed after the hold has lost its bases and must not come back.
	if( mItemRemovals.ConnectionToBaseIndex.Contains( connection ) )
	{
		mNetConnectionKeys.AddUnique( connection );
		MarkDeltasDirty();
	}
}

void AKRConveyorChainActor::MarkDeltasDirty() const
{
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRConveyorChainActor, mItemRemovals, this );
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRConveyorChainActor, mItemAdditions, this );
}

void AKRConveyorChainActor::RemoveConnectionEntryForItemStateIndices( UNetConnection* connection )
{
	mNetConnectionKeys.RemoveSwap( connection );
	mItemRemovals.ConnectionToBaseIndex.Remove( connection );
	mItemAdditions.ConnectionToBaseIndex.Remove( connection );
}

void AKRConveyorChainActor::NotifyActorChannelClosedForNetConnection( UNetConnection* connection )
{
	Super::NotifyActorChannelClosedForNetConnection( connection );
	RemoveConnectionEntryForItemStateIndices( connection );
}

// ---------------------------------------------------------------------------------------------------------------------
// The complete item state

void AKRConveyorChainActor::BuildItemRanges( TArray<FConveyorItemDescRange>& out_descRanges, TArray<FConveyorItemSpacingRange>& out_spacingRanges ) const
{
	CatchUp();
	out_descRanges.Reset();
	out_spacingRanges.Reset();
	float PreviousOffset = 0.f;
	for( int32 Slot = mLeadItemIndex, NumLeft = GetNumActualItems(); NumLeft > 0; Slot = GetNextSlot( Slot ), --NumLeft )
	{
		const FConveyorBeltItem& Item = mConveyorChainItems[ Slot ];
		const bool IsLead = Slot == mLeadItemIndex;

		if( IsLead || out_descRanges.Last().ItemClass.Get() != Item.Item.ItemClass.Get() )
		{
			out_descRanges.Add( { .StartIndex = Slot, .ItemClass = Item.Item.ItemClass } );
		}
		// EndIndex is the slot after the last one, so in a full ring a range over all items ends
		// where it starts.
		out_descRanges.Last().EndIndex = GetNextSlot( Slot );

		const float Gap = PreviousOffset - Item.Offset;
		// A new range has no spacing until its second item supplies the gap. With a Tolerance
		// below 40, offsets 900, 780, 660, 500 and 380 give one range from 900 and one from 500,
		// both with a spacing of 120.
		if( !IsLead && out_spacingRanges.Last().Spacing == 0.f )
		{
			out_spacingRanges.Last().Spacing = Gap;
		}
		else if( IsLead || ( Gap != 0.f && FMath::Abs( out_spacingRanges.Last().Spacing - Gap ) > FConveyorItemSpacingRange::Tolerance ) )
		{
			out_spacingRanges.Add( { .StartIndex = Slot, .StartOffset = Item.Offset } );
		}
		out_spacingRanges.Last().EndIndex = GetNextSlot( Slot );
		PreviousOffset = Item.Offset;
	}
}
