#include "Conveyors/KRConveyorChainActor.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "KRLogCategories.h"
#include "Save/KRArchiveCount.h"

void AKRConveyorChainActor::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	if( !ar.IsSaveGame() )
	{
		return;
	}
	CatchUp();
	SerializeSavedReference( ar, mFirstConveyor );
	SerializeSavedReference( ar, mLastConveyor );

	constexpr int32 LeastBytesPerSegment = 7 * sizeof( int32 );
	int32 NumSegments = mChainSplineSegments.Num();
	ar << NumSegments;
	if( !CheckArchiveCount( ar, NumSegments, LeastBytesPerSegment ) )
	{
		return;
	}
	if( ar.IsLoading() )
	{
		mChainSplineSegments.SetNum( NumSegments );
	}
	for( FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		Segment.SerializeForSave( ar );
	}
	ar << mTotalLength << mNumItems << mLeadItemIndex << mTailItemIndex;

	if( ar.IsLoading() )
	{
		mWasLoadedWhole = FConveyorBeltItem::LoadList( ar, mLoadedItems );
		return;
	}
	int32 Count = GetNumActualItems();
	ar << Count;
	for( int32 Slot = mLeadItemIndex; Count > 0; Slot = GetNextSlot( Slot ), --Count )
	{
		mConveyorChainItems[ Slot ].SerializeForSave( ar );
	}
}

void AKRConveyorChainActor::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	FConveyorBeltItem::ConvertLegacyStates( mLoadedItems );
	mNumSegments = mChainSplineSegments.Num();
	mSplineComponent->ClearSplinePoints( false );
	for( int32 Index = mNumSegments - 1; Index >= 0; --Index )
	{
		mChainSplineSegments[ Index ].ChainActor = this;
		mChainSplineSegments[ Index ].AddPointsToSpline( mSplineComponent );
	}
	mSplineComponent->UpdateSpline();

	if( !mWasLoadedWhole || !AreLoadedLengthsSound() || !AreLoadedIndicesSound() )
	{
		UE_LOG( LogConveyorChain, Warning, TEXT( "The saved chain %s is damaged. Its %i items go back to its conveyors." ), *GetName(), mLoadedItems.Num() );
		SalvageLoadedItems();
		ReleaseConveyorsAndDestroy();
		return;
	}

	mConveyorChainItems.SetNum( mNumItems );
	int32 Slot = mLeadItemIndex;
	for( FConveyorBeltItem& Item : mLoadedItems )
	{
		mConveyorChainItems[ Slot ] = MoveTemp( Item );
		Slot = GetNextSlot( Slot );
	}
	mLoadedItems.Empty();
	SanitizeItemsFromLoad();

	const bool HasAllConveyors = AreLoadedConveyorsSound();
	UE_CLOG( !HasAllConveyors, LogConveyorChain, Log, TEXT( "Detected missing conveyors for chain %s : Reverting" ), *GetName() );

	// Older versions left items on the conveyors if the ring had no room for them. There they would never move.
	const auto HoldsItems = []( const FConveyorChainSplineSegment& segment ) { return !segment.ConveyorBase->mItems.Items.IsEmpty(); };
	if( !HasAllConveyors || mChainSplineSegments.ContainsByPredicate( HoldsItems ) )
	{
		RevertChainActor();
		return;
	}

	// The conveyors do not know their neighbours before they begin play, so the slowest speed comes from the segments.
	SetStartAndEndConveyors( mFirstConveyor, mLastConveyor );
	for( FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		Segment.Speed = Segment.ConveyorBase->GetSpeed();
		Segment.ConveyorBase->SetChainSegmentIndex( Segment.IndexInChainArray );
		mSpeedOfSlowestBelt = FMath::Min( mSpeedOfSlowestBelt, Segment.Speed );
	}
	SetActorLocation( mFirstConveyor->GetActorLocation() );
	UpdateCachedAvailableSpace();
}

void AKRConveyorChainActor::SanitizeItemsFromLoad()
{
	// A removal moves only the items behind it, so the walk goes from the tail to the lead.
	for( int32 Slot = mTailItemIndex, NumLeft = GetNumActualItems(); NumLeft > 0; Slot = GetPreviousSlot( Slot ), --NumLeft )
	{
		if( !mConveyorChainItems[ Slot ].Item.IsValid() )
		{
			RemoveItemAt_Internal( Slot );
		}
	}
}

bool AKRConveyorChainActor::AreLoadedLengthsSound() const
{
	// Every comparison is written so that a NaN fails it.
	constexpr float Tolerance = 1.f;
	float Length = 0.f;
	for( int32 Index = mNumSegments - 1; Index >= 0; --Index )
	{
		const FConveyorChainSplineSegment& Segment = mChainSplineSegments[ Index ];
		const bool FollowsUpstream = FMath::Abs( Segment.StartsAtLength - Length ) <= Tolerance;
		if( !( FollowsUpstream && Segment.OffsetAtStart >= 0.f && Segment.EndsAtLength >= Segment.GetConveyorStart() - Tolerance ) )
		{
			return false;
		}
		Length = Segment.EndsAtLength;
	}

	// The length decides the size of the ring, so it must be near the length of the spline and far below what any world holds.
	constexpr float LongestChain = 1.e8f;
	const float LongestPlausible = 2.f * mSplineComponent->GetSplineLength() + 1000.f * mNumSegments;
	return mNumSegments > 0 && FMath::Abs( mTotalLength - Length ) <= Tolerance && mTotalLength <= LongestPlausible && mTotalLength <= LongestChain;
}

bool AKRConveyorChainActor::AreLoadedIndicesSound() const
{
	const auto IsRun = [ this ]( int32 first, int32 last )
	{ return first == INDEX_NONE ? last == INDEX_NONE : first >= 0 && first < mNumItems && last >= 0 && last < mNumItems; };
	const int32 NeededSlots = CalculateNumSlots();
	const int32 MostSlots = 2 * NeededSlots; // for the items of full belts that were joined
	if( mNumItems < NeededSlots - 1 || mNumItems > MostSlots || !IsRun( mLeadItemIndex, mTailItemIndex ) || GetNumActualItems() != mLoadedItems.Num() )
	{
		return false;
	}

	// The runs of the segments must cover the items from the lead on, without a hole or an overlap.
	int32 NextSlot = mLeadItemIndex;
	int64 NumCovered = 0;
	for( int32 Index = 0; Index < mNumSegments; ++Index )
	{
		const FConveyorChainSplineSegment& Segment = mChainSplineSegments[ Index ];
		if( Segment.IndexInChainArray != Index || !IsRun( Segment.FirstItemIndex, Segment.LastItemIndex ) )
		{
			return false;
		}
		if( Segment.HasItems() )
		{
			if( Segment.FirstItemIndex != NextSlot )
			{
				return false;
			}
			NextSlot = GetNextSlot( Segment.LastItemIndex );
			NumCovered += GetNumItemsInSegment( Segment );
		}
	}
	return NumCovered == mLoadedItems.Num();
}

bool AKRConveyorChainActor::AreLoadedConveyorsSound() const
{
	const AKRBuildableConveyorBase* Downstream = nullptr;
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		const AKRBuildableConveyorBase* const Conveyor = Segment.ConveyorBase;
		if( !IsValid( Conveyor ) || Conveyor->GetConveyorChainActor() != this )
		{
			return false;
		}
		// Linked conveyors can only repeat by going round a loop, which leads back to the first one.
		if( Downstream && ( Downstream->GetConnection0()->GetConnection() != Conveyor->GetConnection1() || Conveyor == mFirstConveyor ) )
		{
			return false;
		}
		Downstream = Conveyor;
	}
	return mFirstConveyor == mChainSplineSegments[ 0 ].ConveyorBase && mLastConveyor == Downstream;
}

void AKRConveyorChainActor::SalvageLoadedItems()
{
	mLoadedItems.RemoveAll( []( const FConveyorBeltItem& item ) { return !item.Item.IsValid(); } );
	mLoadedItems.StableSort( []( const FConveyorBeltItem& a, const FConveyorBeltItem& b ) { return a.Offset > b.Offset; } );

	// Each conveyor takes the items that lie beyond its start, and the last one takes all that are left.
	const int32 LastIndex = mChainSplineSegments.FindLastByPredicate(
		[]( const FConveyorChainSplineSegment& segment ) { return IsValid( segment.ConveyorBase ); } );
	int32 NumGiven = 0;
	for( int32 Index = 0; Index <= LastIndex; ++Index )
	{
		const FConveyorChainSplineSegment& Segment = mChainSplineSegments[ Index ];
		if( !IsValid( Segment.ConveyorBase ) )
		{
			continue;
		}
		TArray<FConveyorBeltItem> Items;
		for( ; NumGiven < mLoadedItems.Num() && ( Index == LastIndex || mLoadedItems[ NumGiven ].Offset >= Segment.GetConveyorStart() ); ++NumGiven )
		{
			const float Offset = mLoadedItems[ NumGiven ].Offset - Segment.GetConveyorStart();
			Items.Emplace( MoveTemp( mLoadedItems[ NumGiven ].Item ), FMath::IsFinite( Offset ) ? FMath::Max( Offset, 0.f ) : 0.f );
		}
		Segment.ConveyorBase->AddToOwnList( MoveTemp( Items ) );
	}

	mLoadedItems.Empty();
	mNumItems = 0;
	mLeadItemIndex = mTailItemIndex = INDEX_NONE;
}
