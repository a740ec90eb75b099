/*
 * Tells whether anything is left to give back: one stack with items in any equipment slot, the
 * inventory or the pending central storage is enough, while empty stacks count for nothing.
 */
#include "Player/KRInventoryToRespawnWith.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInventoryToRespawnWith )

bool FInventoryToRespawnWith::HasItems() const
{
	const auto HasAny = []( const TArray<FInventoryStack>& stacks )
	{ return stacks.ContainsByPredicate( []( const FInventoryStack& stack ) { return stack.HasItems(); } ); };
	for( const TPair<EEquipmentSlot, FArrayOfInventoryStacksHolder>& Pair : mEquipmentPairs )
	{
		if( HasAny( Pair.Value.Stacks ) )
		{
			return true;
		}
	}
	return HasAny( mInventoryStacks ) || HasAny( mCentralStoragePendingInventoryStacks );
}
