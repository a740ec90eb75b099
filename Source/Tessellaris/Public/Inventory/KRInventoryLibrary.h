#pragma once

#include "Inventory/InventoryStack.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Resources/KRItemDescriptor.h"
#include "KRInventoryLibrary.generated.h"

class UKRInventoryComponent;

/** Functions that work on several inventories, or on items outside of any inventory. */
UCLASS()
class TESSELLARIS_API UKRInventoryLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Adds a stack to the first entry of the same item, whatever the stack size, or appends it. Items with a state are always appended. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static void MergeInventoryItem( UPARAM( ref ) TArray<FInventoryStack>& items, const FInventoryStack& item );

	/** Merges the entries that hold the same item and have no state. The order of the entries may change. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static void ConsolidateInventoryItems( UPARAM( ref ) TArray<FInventoryStack>& items );

	/**
	 * Moves as much of a stack to another slot as fits; stacks of different items are swapped. Both inventories may be the same.
	 * 
	 * @return false when the move is not possible. A destination stack that is already full does not count as a failure.
	 */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static bool MoveInventoryItem( UKRInventoryComponent* sourceComponent, int32 sourceIdx, UKRInventoryComponent* destinationComponent, int32 destinationIdx );

	/** Converts an amount to the units that players see: liquids and gases are counted in thousandths and shown with two decimals. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static float GetAmountConvertedByForm( int32 amount, EResourceForm form );
};
