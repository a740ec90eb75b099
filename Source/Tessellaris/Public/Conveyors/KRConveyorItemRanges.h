#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"

class UKRItemDescriptor;

// The complete item state of a chain travels as two lists of runs, which each cover the items from the lead to the tail. A run covers the slots of the
// item ring from StartIndex up to EndIndex, which is excluded. It may wrap around the end of the ring; with equal indices it covers the whole ring.

/** A run of items of one class. */
struct FConveyorItemDescRange
{
	int32 StartIndex = 0;
	int32 EndIndex = 0;
	TSubclassOf<UKRItemDescriptor> ItemClass;

	/** Stores the class as an object reference. Responses to clients write its index in the item table instead. */
	friend FArchive& operator<<( FArchive& ar, FConveyorItemDescRange& range ) { return ar << range.StartIndex << range.EndIndex << range.ItemClass; }
};

/** A run of evenly spaced items. The first one lies at StartOffset, and each further one Spacing behind the one before it. */
struct FConveyorItemSpacingRange
{
	/** A gap that differs from Spacing by no more than this still belongs to the run. */
	static constexpr float Tolerance = 5.f;

	int32 StartIndex = 0;
	int32 EndIndex = 0;
	float StartOffset = 0.f;
	float Spacing = 0.f;

	friend FArchive& operator<<( FArchive& ar, FConveyorItemSpacingRange& range )
	{
		return ar << range.StartIndex << range.EndIndex << range.StartOffset << range.Spacing;
	}
};
