#pragma once

#include "Inventory/InventoryStack.h"

class AKRBuildable;

/** What a group of buildings gives back together. */
namespace KRDismantleRefund
{
	/** Returns whether a building can be dismantled, or belongs to one of the group that can, and falls with that: the track of a platform, for example. */
	TESSELLARIS_API bool CanFallWithGroup( const AKRBuildable& building, const TArray<AKRBuildable*>& group );

	/**
	 * Returns the refunds of all buildings that can fall with the group, each wire once. The refund of a single building contains those of its wires, so a sum
	 * of such refunds would count a wire once for each of its ends.
	 */
	TESSELLARIS_API TArray<FInventoryStack> GetRefundOfGroup( const TArray<AKRBuildable*>& buildables, bool noBuildCostEnabled );
}
