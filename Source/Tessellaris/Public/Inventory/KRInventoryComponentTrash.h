#pragma once

#include "Inventory/KRInventoryComponent.h"
#include "KRInventoryComponentTrash.generated.h"

/** The player's trash slot. It accepts only items that may be discarded, and destroys them at once. */
UCLASS( ClassGroup=( Custom ), meta=( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRInventoryComponentTrash : public UKRInventoryComponent
{
	GENERATED_BODY()

public:
	UKRInventoryComponentTrash();

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsValidItem( TSubclassOf<UKRItemDescriptor> resource ) const { return UKRItemDescriptor::CanBeDiscarded( resource ); }
	/** Serves as the inventory's class filter. */
	bool FilterExcludedItems( TSubclassOf<UObject> object, int32 idx ) const;

protected:
	void OnItemsAdded( int32 idx, int32 num, UKRInventoryComponent* sourceInventory ) override;
};
