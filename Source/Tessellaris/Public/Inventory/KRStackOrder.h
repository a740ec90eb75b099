#pragma once

#include "Inventory/InventoryStack.h"

/**
 * The order in which players see stacks: by category, equipment first, by name; more of the same kind first; empty ones last.
 *
 * It is strict, down to the exact texts: the same stacks always end in the same order.
 */
class TESSELLARIS_API FKRStackOrder
{
public:
	/** Sorts numbers of stacks. */
	static void Sort( TArray<int32>& indexes, TFunctionRef<const FInventoryStack&( int32 )> getStack );
	static void Sort( TArray<FInventoryStack>& stacks );
};
