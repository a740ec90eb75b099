#pragma once

#include "Inventory/InventoryStack.h"

class AKRBuildable;

/** What a group of buildings gives back together. */
namespace KRDismantleRefund
{
	/**
	 * Returns the refunds of all buildings that can be dismantled, each wire once. The refund of a single building contains those of its wires, so a sum
	 * of such refunds would count a wire once for each of its ends.
	 */
	TESSELLARIS_API TArray<FInventoryStack> GetRefundOfGroup( const TArray<AKRBuildable*>& buildables, bool noBuildCostEnabled );
}
