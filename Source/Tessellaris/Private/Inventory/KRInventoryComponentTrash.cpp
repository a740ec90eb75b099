/*
 * Discards what it receives: once the base class has handled an addition, all filled slots are
 * emptied, and the class filter bound in the constructor turns away null and invalid item classes.
 */
#include "Inventory/KRInventoryComponentTrash.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInventoryComponentTrash )

UKRInventoryComponentTrash::UKRInventoryComponentTrash() { mClassFilter.BindUObject( this, &UKRInventoryComponentTrash::FilterExcludedItems ); }

bool UKRInventoryComponentTrash::FilterExcludedItems( TSubclassOf<UObject> object, int32 idx ) const
{
	const TSubclassOf<UKRItemDescriptor> ItemClass = object.Get();
	return ItemClass && IsValidItem( ItemClass );
}

void UKRInventoryComponentTrash::OnItemsAdded( int32 idx, int32 num, UKRInventoryComponent* sourceInventory )
{
	// The base class goes first, while the slot still holds the added items.
	Super::OnItemsAdded( idx, num, sourceInventory );
	Empty();
}
