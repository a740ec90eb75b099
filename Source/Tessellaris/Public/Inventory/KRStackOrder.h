#pragma once

#include "Inventory/InventoryStack.h"

/**
 * Sorts stacks for display: by category, then equipment first, then by name. Larger stacks of one item class come first, empty stacks last.
 * 
 * Ties are broken by comparing the exact texts, so the same stacks always end up in the same order.
 */
class TESSELLARIS_API FKRStackOrder
{
public:
	/** Sorts indices by the stacks that getStack returns for them. */
	static void Sort( TArray<int32>& indexes, TFunctionRef<const FInventoryStack&( int32 )> getStack );
	static void Sort( TArray<FInventoryStack>& stacks );
};
