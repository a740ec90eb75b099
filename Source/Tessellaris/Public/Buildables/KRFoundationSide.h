#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRFoundationSide.generated.h"

/** A side of an architecture piece. In the piece's own space the front faces +X, the right side +Y and the top +Z. */
UENUM( BlueprintType )
enum class EFoundationSide : uint8
{
	FoundationFront,
	FoundationRight,
	FoundationBack,
	FoundationLeft,
	FoundationTop,
	FoundationBottom,
	FoundationNumSides,
	Invalid,
};

/** A set of sides of an architecture piece. The four upright sides are called edges. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFoundationSideSelectionFlags
{
	GENERATED_BODY()

	FFoundationSideSelectionFlags()
		: FFoundationSideSelectionFlags( false )
	{}
	explicit FFoundationSideSelectionFlags( bool value );

	/** Returns false for a value that is not a side. */
	bool GetValueForSide( EFoundationSide side ) const;

	/** Returns the edges turned by quarter turns, without top and bottom. After one step, the front has the flag that the right side had. */
	FFoundationSideSelectionFlags RotateEdges( int32 steps ) const;

	/** No side, and all six. */
	static const FFoundationSideSelectionFlags NoEdges;
	static const FFoundationSideSelectionFlags AllEdges;

	UPROPERTY( EditAnywhere, Category = "Sides" )
	uint8 Front : 1;
	UPROPERTY( EditAnywhere, Category = "Sides" )
	uint8 Right : 1;
	UPROPERTY( EditAnywhere, Category = "Sides" )
	uint8 Back : 1;
	UPROPERTY( EditAnywhere, Category = "Sides" )
	uint8 Left : 1;
	UPROPERTY( EditAnywhere, Category = "Sides" )
	uint8 Top : 1;
	UPROPERTY( EditAnywhere, Category = "Sides" )
	uint8 Bottom : 1;
};

/** A side, and the unit direction in which it faces. */
struct FFoundationSideNormal
{
	EFoundationSide Side = EFoundationSide::Invalid;
	FVector LocalNormal = FVector::ZeroVector;
};

/** Returns the direction in which a side faces in the piece's own space; the zero vector for a value that is not a side. */
TESSELLARIS_API FVector GetFoundationSideDirection( EFoundationSide side );

/**
 * Returns the allowed side that faces most nearly along a local direction. A tie goes to the side that comes first in EFoundationSide.
 * A side that faces exactly the other way is never chosen; without a choice, the side is Invalid.
 */
TESSELLARIS_API FFoundationSideNormal GetClosestFoundationSideForDirection( const FVector& direction, FFoundationSideSelectionFlags disabledSides );
