#pragma once

#include "Inventory/InventoryStack.h"
#include "KRConveyorBeltItem.generated.h"

class AKRBuildableConveyorBase;

/** An item that lies on a conveyor or on a chain of conveyors. */
USTRUCT()
struct TESSELLARIS_API FConveyorBeltItem
{
	GENERATED_BODY()

	/** The least distance between two items. */
	static constexpr float Spacing = 120.f;

	FConveyorBeltItem() = default;
	FConveyorBeltItem( FInventoryItem item, float offset )
		: Item( MoveTemp( item ) )
		, Offset( offset )
	{}

	/** Returns the offset to request for an entering item. It keeps its overshoot only where it cannot run into the item ahead by moving the distance. */
	static float GetEntryOffset( float freeLength, float distance, float overshoot )
	{
		return distance < freeLength - Spacing ? FMath::Min( freeLength - Spacing, overshoot ) : 0.f;
	}

	/** Returns the offset of an entering item: one spacing behind the last item, and further back in whole steps towards the requested offset. */
	static float SnapBehind( float lastOffset, float requestedOffset, float step );

	/** Reads or writes the part of the item that is saved: Item and Offset. */
	void SerializeForSave( FArchive& ar ) { ar << Item << Offset; }

	/**
	 * Reads a count and that many saved items. Returns false if the data is damaged.
	 * out_items then still holds every item that could be read, with 0 in place of an impossible offset.
	 */
	static bool LoadList( FArchive& ar, TArray<FConveyorBeltItem>& out_items );

	/** Gives loaded items the state that an actor held for them in an old save, and destroys those actors. */
	static void ConvertLegacyStates( TArray<FConveyorBeltItem>& items );

	UPROPERTY()
	FInventoryItem Item;

	/** The distance from the input end of the conveyor or the chain that holds the item. */
	float Offset = 0.f;

	/** On a chain, the distance from the input end of the item's own conveyor. It is for drawing only: it stays 0 until the item has moved. */
	float LocalOffset = 0.f;

	/** On a client's chain, the seconds by which the item is ahead of its place on the server; negative if it is behind. */
	float TimeDebt = 0.f;

	/** On a chain, how far the item has moved in this frame. */
	float DistanceMoved = 0.f;
};

/** The items that a conveyor holds itself, while they are not in a chain. The list is not replicated. */
USTRUCT()
struct FConveyorBeltItems
{
	GENERATED_BODY()

	/** The item nearest to the output end comes first. */
	UPROPERTY()
	TArray<FConveyorBeltItem> Items;

	float ConveyorLength = 0.f;
	AKRBuildableConveyorBase* Owner = nullptr;
};
