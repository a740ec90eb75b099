#pragma once

#include "CoreMinimal.h"
#include "Math/IntVector.h"

/**
 * Says where the copies of a zoop lie. The preview, the clearance test, the price and the construction all follow from it.
 *
 * A zoop is a signed number of copies along each axis of the hologram. All offsets are in the hologram's space, and leave out the hologram itself.
 */
struct TESSELLARIS_API FKRZoopLayout
{
	/** Returns the offsets of the row along X, then along Y, then along Z. */
	TArray<FVector> GetRowOffsets( const FIntVector& zoop ) const;

	/** Returns the offsets of all copies in the order of their construction: the rows, and then the rectangle between two of them. */
	TArray<FVector> GetOffsets( const FIntVector& zoop ) const;

	/** Returns the zoop without the axes that have no step, and with IsLineOnly without all but the longest. */
	FIntVector Reduce( FIntVector zoop ) const;

	/** Returns the number of the cell that holds a coordinate, where cell 0 is centred on 0. A border belongs to the lower cell. 0 without a size. */
	static int32 FindCell( double coordinate, double cellSize );

	/** The offset from one copy to the next along each axis. An axis with a zero step has no copies. */
	FVector Steps[ 3 ] = { FVector::ZeroVector, FVector::ZeroVector, FVector::ZeroVector };

	/** The rectangle between the row of this axis and that of the next is filled; INDEX_NONE for no rectangle. */
	int32 RectangleAxis = INDEX_NONE;

	bool IsLineOnly = false;

	/** Which of two equally long axes a line keeps. */
	bool LaterAxisWinsTie = true;
};
