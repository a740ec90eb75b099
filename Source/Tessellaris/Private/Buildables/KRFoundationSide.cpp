/*
 * Handles the sides of a foundation as flags that can be read by side and turned in steps, and as
 * unit directions in local space. GetClosestFoundationSideForDirection combines both: it compares
 * a direction with the normals of the sides whose flag is not set.
 */
#include "Buildables/KRFoundationSide.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoundationSide )

static constexpr int32 NumFoundationSides = int32( EFoundationSide::FoundationNumSides );

const FFoundationSideSelectionFlags FFoundationSideSelectionFlags::NoEdges( false );
const FFoundationSideSelectionFlags FFoundationSideSelectionFlags::AllEdges( true );

FFoundationSideSelectionFlags::FFoundationSideSelectionFlags( bool value )
	: Front( value )
	, Right( value )
	, Back( value )
	, Left( value )
	, Top( value )
	, Bottom( value )
{}

bool FFoundationSideSelectionFlags::GetValueForSide( EFoundationSide side ) const
{
	// The order must match the values of EFoundationSide, which serve as index here and in the
	// table of directions.
	const uint8 Values[ NumFoundationSides ] = { Front, Right, Back, Left, Top, Bottom };
	return int32( side ) < NumFoundationSides && Values[ int32( side ) ];
}

FFoundationSideSelectionFlags FFoundationSideSelectionFlags::RotateEdges( int32 steps ) const
{
	// Adding 4 after the remainder keeps the index positive: -1 step becomes 3 and 5 steps become
	// 1. With 1 step, each edge takes the flag of the next one, so Front gets that of Right.
	const auto GetTurnedEdge = [ this, steps ]( EFoundationSide edge ) { return GetValueForSide( EFoundationSide( ( int32( edge ) + steps % 4 + 4 ) % 4 ) ); };

	FFoundationSideSelectionFlags Turned;
	Turned.Front = GetTurnedEdge( EFoundationSide::FoundationFront );
	Turned.Right = GetTurnedEdge( EFoundationSide::FoundationRight );
	Turned.Back = GetTurnedEdge( EFoundationSide::FoundationBack );
	Turned.Left = GetTurnedEdge( EFoundationSide::FoundationLeft );
	return Turned;
}

FVector GetFoundationSideDirection( EFoundationSide side )
{
	static const FVector Directions[ NumFoundationSides ] = { FVector( 1, 0, 0 ), FVector( 0, 1, 0 ), FVector( -1, 0, 0 ), FVector( 0, -1, 0 ),
		FVector( 0, 0, 1 ), FVector( 0, 0, -1 ) };
	return int32( side ) < NumFoundationSides ? Directions[ int32( side ) ] : FVector::ZeroVector;
}

// Picks the enabled side with the largest dot product. For (0.6, 0.8, 0) that is Right with 0.8,
// or Front with 0.6 if Right is disabled. On a tie the earlier side wins, and with all sides
// disabled the default result is returned.
FFoundationSideNormal GetClosestFoundationSideForDirection( const FVector& direction, FFoundationSideSelectionFlags disabledSides )
{
	FFoundationSideNormal Closest;
	float BestScore = -1.f;
	for( int32 Index = 0; Index < NumFoundationSides; ++Index )
	{
		const EFoundationSide Side = EFoundationSide( Index );
		const FVector Normal = GetFoundationSideDirection( Side );
		const float Score = float( FVector::DotProduct( direction, Normal ) );
		if( !disabledSides.GetValueForSide( Side ) && Score > BestScore )
		{
			BestScore = Score;
			Closest = { Side, Normal };
		}
	}
	return Closest;
}
