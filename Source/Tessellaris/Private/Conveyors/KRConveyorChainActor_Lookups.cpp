/*
 * Finds out how the items, slots, segments and offsets of a conveyor chain relate to each other.
 * The items sit in a ring of slots with offsets that fall from the lead to the tail, and each
 * segment owns a run of those slots, which may wrap past the end of the ring. Segment 0 is at the
 * output and the last one at the input, so a search from the front meets the lead first. Several
 * lookups call CatchUp before they read, because steps that were noted but not yet taken leave
 * offsets and runs behind.
 */
#include "Conveyors/KRConveyorChainActor.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"

static TAutoConsoleVariable<bool> CVarDebugDrawChainInfo(
	TEXT( "KR.ConveyorChain.DebugDrawChainInfo" ), false, TEXT( "If true debug draws the core information about item indexes and segments" ) );

bool AKRConveyorChainActor::IsSlotInRun( int32 index, int32 first, int32 last ) const
{
	if( first < 0 || last < 0 || !mConveyorChainItems.IsValidIndex( index ) )
	{
		return false;
	}
	// If first is greater than last, the run wraps: in a ring of 10 slots the run from 8 to 1
	// holds 8, 9, 0 and 1, so either comparison is enough.
	return first <= last ? first <= index && index <= last : first <= index || index <= last;
}

bool AKRConveyorChainActor::IsItemIndexValidForSegment( const FConveyorChainSplineSegment* segment, int32 index ) const
{
	CatchUp();
	return segment && IsSlotInRun( index, segment->FirstItemIndex, segment->LastItemIndex );
}

int32 AKRConveyorChainActor::GetIndexDistanceFromLeadItem( int32 index ) const
{
	// Without the added mNumItems a slot beyond the wrap would give a negative distance: with 10
	// slots and the lead in 8, slot 1 gives 1 - 8 + 10 = 3.
	return GetNumActualItems() == 0 ? 0 : index - mLeadItemIndex + ( index < mLeadItemIndex ? mNumItems : 0 );
}

int32 AKRConveyorChainActor::FindLeadSegmentIndex() const
{
	// INDEX_NONE if no segment has items, so a caller that uses the result as an index must know
	// that the chain is not empty.
	return mChainSplineSegments.IndexOfByPredicate( []( const FConveyorChainSplineSegment& segment ) { return segment.HasItems(); } );
}

const FConveyorChainSplineSegment* AKRConveyorChainActor::FindTailSegment() const
{
	const int32 Index = mChainSplineSegments.FindLastByPredicate( []( const FConveyorChainSplineSegment& segment ) { return segment.HasItems(); } );
	return Index == INDEX_NONE ? nullptr : &mChainSplineSegments[ Index ];
}

const FConveyorChainSplineSegment* AKRConveyorChainActor::GetSegmentForItemIndex( int32 index ) const
{
	if( GetNumActualItems() == 0 )
	{
		UE_LOG( LogConveyorChain, Log, TEXT( "Failed to find segment for itemIndex %i -- LeadItemIndex %i : TailItemIndex: %i " ), index, mLeadItemIndex,
			mTailItemIndex );
		return nullptr;
	}
	return mChainSplineSegments.FindByPredicate(
		[ & ]( const FConveyorChainSplineSegment& segment ) { return IsItemIndexValidForSegment( &segment, index ); } );
}

const FConveyorChainSplineSegment* AKRConveyorChainActor::GetSegmentForOffset( float offset ) const
{
	if( mChainSplineSegments.IsEmpty() )
	{
		return nullptr;
	}
	// Offsets beyond either end go to the segment at that end, so a lead that has overshot the
	// output still finds segment 0.
	if( offset >= mChainSplineSegments[ 0 ].EndsAtLength )
	{
		return &mChainSplineSegments[ 0 ];
	}
	if( offset <= 0.f )
	{
		return &mChainSplineSegments.Last();
	}
	// Both ends count as inside. At a shared boundary the downstream segment wins, as it comes
	// first: with segments from 800 to 1200 and from 0 to 800, an offset of 800 finds the first.
	return mChainSplineSegments.FindByPredicate(
		[ offset ]( const FConveyorChainSplineSegment& segment ) { return segment.StartsAtLength <= offset && offset <= segment.EndsAtLength; } );
}

const FConveyorChainSplineSegment* AKRConveyorChainActor::GetSegmentForConveyorBase( const AKRBuildableConveyorBase* conveyor ) const
{
	// A conveyor knows its segment's index, so no search is needed.
	const int32 Index = conveyor ? conveyor->GetChainSegmentIndex() : INDEX_NONE;
	return mChainSplineSegments.IsValidIndex( Index ) && mChainSplineSegments[ Index ].ConveyorBase == conveyor ? &mChainSplineSegments[ Index ] : nullptr;
}

void AKRConveyorChainActor::GetItemsForSegment( const AKRBuildableConveyorBase* conveyor, TArray<const FConveyorBeltItem*>& out_items ) const
{
	if( GetSegmentForConveyorBase( conveyor ) )
	{
		GetItemsForSegmentIndex( conveyor->GetChainSegmentIndex(), out_items );
	}
}

void AKRConveyorChainActor::GetItemsForSegmentIndex( int32 segmentIndex, TArray<const FConveyorBeltItem*>& out_items ) const
{
	if( mChainSplineSegments.IsValidIndex( segmentIndex ) )
	{
		// Items are appended to what the array holds. The pointers lead into the ring, so they are
		// only good until its slots change.
		ForEachItemInSegment( mChainSplineSegments[ segmentIndex ], [ &out_items ]( const FConveyorBeltItem& item ) { out_items.Add( &item ); } );
	}
}

float AKRConveyorChainActor::GetAvailableSpace() const
{
	// TakeStep moves mOffsetOfLastGone on while the chain is empty, so the space grows only as
	// fast as the item that left last would have made room.
	if( GetNumActualItems() == 0 )
	{
		// However short a belt is, it has room for one item.
		return FMath::Min( FMath::Max( mTotalLength, FConveyorBeltItem::Spacing + 1.f ), mOffsetOfLastGone );
	}
	CatchUp();
	const float TailOffset = mConveyorChainItems[ mTailItemIndex ].Offset;
	const FConveyorChainSplineSegment* const Segment = FindTailSegment();
	// Items jump over the gap at the start of a segment, so a tail at 300 on a lift with an
	// OffsetAtStart of 100 leaves 200.
	return Segment && Segment->OffsetAtStart != 0.f && Segment->IsLift() ? TailOffset - Segment->OffsetAtStart : TailOffset;
}

float AKRConveyorChainActor::FindOffsetClosestToLocation( const FVector& location ) const
{
	return mSplineComponent->FindDistanceClosestToWorldLocation( location );
}

FVector AKRConveyorChainActor::GetLocationAtDistanceAlongSpline( float distance, ESplineCoordinateSpace::Type space ) const
{
	return mSplineComponent->GetLocationAtDistanceAlongSpline( distance, space );
}

const FConveyorBeltItem* AKRConveyorChainActor::FindItemClosestToOffset(
	float offset, float maxDistance, bool skipLifts, int32& out_index, TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	CatchUp();
	const UClass* const WantedClass = itemClass.Get();
	const FConveyorBeltItem* Closest = nullptr;
	// Starting from maxDistance makes it an exclusive bound. If no item is nearer, out_index is
	// left alone.
	float ClosestDistance = maxDistance;
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( skipLifts && Segment.IsLift() )
		{
			continue;
		}
		for( int32 Slot = Segment.FirstItemIndex, NumLeft = GetNumItemsInSegment( Segment ); NumLeft > 0; Slot = GetNextSlot( Slot ), --NumLeft )
		{
			const FConveyorBeltItem& Item = mConveyorChainItems[ Slot ];
			const float Distance = FMath::Abs( Item.Offset - offset );
			// The strict comparison keeps the item nearer the lead when two are equally far. A
			// null class accepts any item.
			if( Distance < ClosestDistance && ( !WantedClass || Item.Item.IsOf( WantedClass ) ) )
			{
				Closest = &Item;
				ClosestDistance = Distance;
				out_index = Slot;
			}
		}
	}
	return Closest;
}

const FConveyorBeltItem* AKRConveyorChainActor::FindItemClosestToLocation(
	const FVector& location, bool skipLifts, int32& out_index, TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	// The distance is measured along the spline from the point nearest to the location, so how far
	// the location is from the belt plays no part.
	return FindItemClosestToOffset( FindOffsetClosestToLocation( location ), AKRBuildableConveyorBase::ItemAimDistance, skipLifts, out_index, itemClass );
}

void AKRConveyorChainActor::GetLocationAndRotationOfItem( int32 index, FVector& out_location, FRotator& out_rotation ) const
{
	const FConveyorBeltItem* const Item = GetItemForIndex( index );
	// Both outputs keep their old values if there is no item.
	if( !Item )
	{
		return;
	}
	out_location = mSplineComponent->GetLocationAtDistanceAlongSpline( Item->Offset, ESplineCoordinateSpace::World );

	// Items on a lift stay level.
	const FConveyorChainSplineSegment* const Segment = GetSegmentForOffset( Item->Offset );
	out_rotation = Segment && Segment->IsLift() ? Segment->ConveyorBase->GetActorRotation() + FRotator( 0.0, 180.0, 0.0 )
												: mSplineComponent->GetRotationAtDistanceAlongSpline( Item->Offset, ESplineCoordinateSpace::World );
}

FString AKRConveyorChainActor::DebugDrawChainInfo() const
{
	CatchUp();
	const auto GetClassName = [ this ]( int32 index )
	{
		const FConveyorBeltItem* const Item = GetItemForIndex( index );
		return Item && Item->Item.IsValid() ? Item->Item.ItemClass->GetName() : FString( TEXT( "nullptr" ) );
	};
	FString Text = FString::Printf( TEXT( "TOTAL ITEMS: %i \n LeadItemIdx: %i TailItemIdx %i \n FirstItemClass: %s \n LastItemClass: %s \n ChainSegNum: %i " ),
		GetNumActualItems(), mLeadItemIndex, mTailItemIndex, *GetClassName( mLeadItemIndex ), *GetClassName( mTailItemIndex ), mChainSplineSegments.Num() );
	for( int32 Index = 0; Index < mChainSplineSegments.Num(); ++Index )
	{
		const FConveyorChainSplineSegment& Segment = mChainSplineSegments[ Index ];
		Text = FString::Printf( TEXT( "%s \n Seg %i: First: %i -- Last %i" ), *Text, Index, Segment.FirstItemIndex, Segment.LastItemIndex );
	}
	return Text;
}
