#pragma once

#include "Conveyors/KRConveyorChainActor.h"
#include "EngineUtils.h"
#include "Inventory/KRInventoryComponent.h"

/** Counts the items of a class in all inventories of a world and on all of its conveyors. */
inline int32 CountItems(UWorld* World, UClass* ItemClass)
{
	int32 Num = 0;
	for (TActorIterator<AActor> It(World); It; ++It)
	{
		for (const UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(*It))
		{
			Num += Inventory->GetNumItems(ItemClass);
		}
	}
	for (TActorIterator<AKRConveyorChainActor> It(World); It; ++It)
	{
		for (int32 Slot = 0; Slot < It->GetNumSlots(); ++Slot)
		{
			const FConveyorBeltItem* const Item = It->GetItemForIndex(Slot);
			Num += Item && Item->Item.IsOf(ItemClass) ? 1 : 0;
		}
	}
	return Num;
}
