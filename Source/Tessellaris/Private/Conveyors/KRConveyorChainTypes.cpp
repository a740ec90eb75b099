/*
 * Describes the stretch of a chain that one conveyor covers: its spline points, its range of
 * length and the run of items on it. Initialize fills a segment from its conveyor, while one read
 * by NetSerialize needs ClientInitalize afterwards to get its chain, an empty run and its place in
 * the spline. The items themselves live in the chain actor; a segment holds only the first and
 * last slot, both INDEX_NONE when it is empty. The shift methods move no items, so the chain has
 * to do that to match.
 */
#include "Conveyors/KRConveyorChainTypes.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Save/KRArchiveCount.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorChainTypes )

/** Scales a tangent to length 1, unless it is too short to have a direction. */
static FVector ToUnitChainTangent( FVector tangent )
{
	// The tolerance is compared with the squared length, so tangents up to 0.1 long stay as they
	// are, while (0, 0, 50) becomes (0, 0, 1).
	tangent.Normalize( 0.01 );
	return tangent;
}

FConveyorChainSplineSegment::FConveyorChainSplineSegment( AKRConveyorChainActor* chain, AKRBuildableConveyorBase* conveyor, float gap, float accumulatedLength )
	: ChainActor( chain )
	, ConveyorBase( conveyor )
	, OffsetAtStart( gap )
	, StartsAtLength( accumulatedLength )
{
	check( chain && conveyor );
	// The gap before the conveyor belongs to this segment: starting at 400, with a gap of 20 and a
	// conveyor 800 long, it ends at 1220.
	EndsAtLength = accumulatedLength + conveyor->GetLength() + gap;
}

void FConveyorChainSplineSegment::Initialize( USplineComponent* chainSpline, float gap )
{
	if( !ConveyorBase )
	{
		return;
	}
	OffsetAtStart = gap;
	Speed = ConveyorBase->GetSpeed();

	if( const AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>( ConveyorBase ) )
	{
		const USplineComponent& BeltSpline = *Belt->GetSplineComponent();
		SplinePointData.Reserve( BeltSpline.GetNumberOfSplinePoints() );
		for( int32 Index = 0; Index < BeltSpline.GetNumberOfSplinePoints(); ++Index )
		{
			SplinePointData.Emplace( BeltSpline.GetLocationAtSplinePoint( Index, ESplineCoordinateSpace::World ),
				BeltSpline.GetArriveTangentAtSplinePoint( Index, ESplineCoordinateSpace::World ),
				BeltSpline.GetLeaveTangentAtSplinePoint( Index, ESplineCoordinateSpace::World ) );
		}
		NormalizeOuterTangents();
	}
	else
	{
		// A lift runs straight from its input to its output.
		const FVector Input = ConveyorBase->GetConnection0()->GetComponentLocation();
		const FVector Output = ConveyorBase->GetConnection1()->GetComponentLocation();
		const FVector Forward = ToUnitChainTangent( Output - Input );
		SplinePointData.Emplace( Input, Forward, -Forward );
		SplinePointData.Emplace( Output, -Forward, Forward );
	}
	AddPointsToSpline( chainSpline );
}

// The first arrive and the last leave tangent shape the curve across the joints to the
// neighbouring segments, and at unit length they hardly bend it. The inner tangents must keep
// their length, or the belt's curve would change.
void FConveyorChainSplineSegment::NormalizeOuterTangents()
{
	if( !SplinePointData.IsEmpty() )
	{
		SplinePointData[ 0 ].ArriveTangent = ToUnitChainTangent( SplinePointData[ 0 ].ArriveTangent );
		SplinePointData.Last().LeaveTangent = ToUnitChainTangent( SplinePointData.Last().LeaveTangent );
	}
}

void FConveyorChainSplineSegment::AddPointsToSpline( USplineComponent* chainSpline ) const
{
	for( const FSplinePointData& Point : SplinePointData )
	{
		chainSpline->AddSplinePointFromData( Point, ESplineCoordinateSpace::World, false );
	}
}

void FConveyorChainSplineSegment::SetIndexInChainArray( int32 index )
{
	IndexInChainArray = index;
	if( ConveyorBase )
	{
		ConveyorBase->SetChainSegmentIndex( index );
	}
}

bool FConveyorChainSplineSegment::IsLift() const { return ConveyorBase && ConveyorBase->GetIsConveyorLift(); }

void FConveyorChainSplineSegment::SerializePoints( FArchive& ar )
{
	constexpr int32 LeastBytesPerPoint = 9 * sizeof( float );

	int32 NumPoints = SplinePointData.Num();
	ar << NumPoints;
	// A point is three vectors, so at least 36 bytes. A rejected count must not reach SetNum,
	// which would allocate memory for it.
	if( !CheckArchiveCount( ar, NumPoints, LeastBytesPerPoint ) )
	{
		return;
	}
	if( ar.IsLoading() )
	{
		SplinePointData.SetNum( NumPoints );
	}
	for( FSplinePointData& Point : SplinePointData )
	{
		ar << Point;
	}
}

bool FConveyorChainSplineSegment::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	SerializePoints( ar );
	ar << OffsetAtStart << StartsAtLength << EndsAtLength << Speed << IndexInChainArray;
	out_success = !ar.IsError();
	return true;
}

void FConveyorChainSplineSegment::ClientInitalize( AKRConveyorChainActor* chain, USplineComponent* chainSpline )
{
	ChainActor = chain;
	FirstItemIndex = LastItemIndex = INDEX_NONE;
	AddPointsToSpline( chainSpline );
}

void FConveyorChainSplineSegment::SerializeForSave( FArchive& ar )
{
	constexpr int32 FirstSaveWithUnitOuterTangents = 45;

	SerializeSavedReference( ar, ChainActor );
	SerializeSavedReference( ar, ConveyorBase );
	SerializePoints( ar );
	if( ar.IsError() )
	{
		return;
	}
	ar << OffsetAtStart << StartsAtLength << EndsAtLength;
	ar << FirstItemIndex << LastItemIndex << IndexInChainArray;

	// Saves below this version may hold longer outer tangents, so these are scaled once after
	// loading.
	if( ar.IsLoading() && ar.CustomVer( FSaveCustomVersion::GUID ) < FirstSaveWithUnitOuterTangents )
	{
		NormalizeOuterTangents();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The run of items

void FConveyorChainSplineSegment::ShiftExistingItemFromFront()
{
	// Equal slots mean one item, or none when both are INDEX_NONE; either way the run ends up
	// empty.
	if( FirstItemIndex == LastItemIndex )
	{
		FirstItemIndex = LastItemIndex = INDEX_NONE;
	}
	else
	{
		FirstItemIndex = ChainActor->GetNextSlot( FirstItemIndex );
	}
}

void FConveyorChainSplineSegment::ShiftExistingItemFromBack()
{
	if( FirstItemIndex == LastItemIndex )
	{
		FirstItemIndex = LastItemIndex = INDEX_NONE;
	}
	else
	{
		LastItemIndex = ChainActor->GetPreviousSlot( LastItemIndex );
	}
}

void FConveyorChainSplineSegment::ShiftExistingItemToFront( int32 index )
{
	if( !HasItems() )
	{
		LastItemIndex = index;
	}
	FirstItemIndex = index;
}

void FConveyorChainSplineSegment::ShiftExistingItemToBack( int32 index )
{
	// Only an item that joins at the back has the segment's gap added to its offset: with a gap of
	// 20, 5 becomes 25.
	ChainActor->mConveyorChainItems[ index ].Offset += OffsetAtStart;
	if( !HasItems() )
	{
		FirstItemIndex = index;
	}
	LastItemIndex = index;
}

// The run gives up its last slot whichever one index names: removing slot 5 from 4 to 7 leaves 4
// to 6. That fits only if the chain closes the hole by moving the later items up.
void FConveyorChainSplineSegment::RemoveItemFromIndex( int32 index )
{
	check( ChainActor->IsItemIndexValidForSegment( this, index ) );
	ShiftExistingItemFromBack();
}

// For a run that lies behind the removed item: it keeps its size while both ends go back one slot.
// An empty run is left alone, as INDEX_NONE has no previous slot.
void FConveyorChainSplineSegment::ShiftFirstAndLastForItemRemoval()
{
	if( HasItems() )
	{
		FirstItemIndex = ChainActor->GetPreviousSlot( FirstItemIndex );
		LastItemIndex = ChainActor->GetPreviousSlot( LastItemIndex );
	}
}
