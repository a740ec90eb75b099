/*
 * Works out where the copies of a zoop lie. Each axis has a step vector, and its zoop count gives
 * a row of multiples of that step. Reduce trims the counts to what the layout allows, and FindCell
 * turns a coordinate into a cell number.
 */
#include "Hologram/KRZoopLayout.h"

#include "Hologram/KRBuildableHologram.h"

static TArray<FVector> GetZoopRow( const FKRZoopLayout& layout, const FIntVector& zoop, int32 axis )
{
	TArray<FVector> Row;
	for( const int32 Number : AKRBuildableHologram::GetZoopSteps( layout.Steps[ axis ].IsZero() ? 0 : zoop[ axis ] ) )
	{
		Row.Add( layout.Steps[ axis ] * Number );
	}
	return Row;
}

TArray<FVector> FKRZoopLayout::GetRowOffsets( const FIntVector& zoop ) const
{
	TArray<FVector> Offsets;
	for( int32 Axis = 0; Axis < 3; ++Axis )
	{
		Offsets.Append( GetZoopRow( *this, zoop, Axis ) );
	}
	return Offsets;
}

TArray<FVector> FKRZoopLayout::GetOffsets( const FIntVector& zoop ) const
{
	TArray<FVector> Offsets = GetRowOffsets( zoop );
	if( RectangleAxis != INDEX_NONE )
	{
		// The rectangle spans RectangleAxis and the axis after it, so RectangleAxis can be at most
		// 1.
		const TArray<FVector> InnerRow = GetZoopRow( *this, zoop, RectangleAxis + 1 );
		for( const FVector& Outer : GetZoopRow( *this, zoop, RectangleAxis ) )
		{
			for( const FVector& Inner : InnerRow )
			{
				Offsets.Add( Outer + Inner );
			}
		}
	}
	return Offsets;
}

FIntVector FKRZoopLayout::Reduce( FIntVector zoop ) const
{
	int32 Longest = 0;
	for( int32 Axis = 0; Axis < 3; ++Axis )
	{
		zoop[ Axis ] = Steps[ Axis ].IsZero() ? 0 : zoop[ Axis ];
		const int32 Lead = FMath::Abs( zoop[ Axis ] ) - FMath::Abs( zoop[ Longest ] );
		// Counts of 3, -3 and 1 tie on the first two axes: the first wins, or the second if
		// LaterAxisWinsTie is set.
		Longest = Lead > 0 || ( Lead == 0 && LaterAxisWinsTie ) ? Axis : Longest;
	}
	if( !IsLineOnly )
	{
		return zoop;
	}

	FIntVector Line = FIntVector::ZeroValue;
	Line[ Longest ] = zoop[ Longest ];
	return Line;
}

int32 FKRZoopLayout::FindCell( double coordinate, double cellSize )
{
	// An aim that runs almost along a plane meets it at any distance.
	constexpr double FarthestCell = 1e6;
	// Cells are centred on multiples of their size. With a size of 800, 400 still falls in cell 0,
	// 401 in cell 1 and -400 in cell -1. The clamp keeps the quotient within the range of int32.
	return cellSize > 0.0 ? FMath::CeilToInt32( FMath::Clamp( ( coordinate - cellSize * 0.5 ) / cellSize, -FarthestCell, FarthestCell ) ) : 0;
}
