#pragma once

#include "Inventory/InventoryStack.h"
#include "Inventory/ItemAmount.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRInventoryLibrary.generated.h"

class AKRBuildableFactory;
class AKRCentralStorageSubsystem;
class UKRInventoryComponent;

/** Functions on several inventories, and on stacks outside of any. Bad input gives null, 0, false or no change. Game thread only. */
UCLASS()
class TESSELLARIS_API UKRInventoryLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	// --- Creating inventories ---

	/** Creates and registers an inventory on an actor at run time. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static UKRInventoryComponent* CreateInventoryComponent( AActor* owner, FName name );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static UKRInventoryComponent* CreateInventoryComponentOfClass( AActor* owner, TSubclassOf<UKRInventoryComponent> inClass, FName name );

	// --- Items and stacks for scripts ---

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static FInventoryItem MakeInventoryItem( TSubclassOf<UKRItemDescriptor> itemClass ) { return FInventoryItem( itemClass ); }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static void BreakInventoryItem( const FInventoryItem& item, TSubclassOf<UKRItemDescriptor>& out_itemClass, FKRDynamicStruct& out_itemState );
	/** Warns and returns an empty stack for an item without a count, and for a count without an item. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static FInventoryStack MakeInventoryStack( int32 numItems, FInventoryItem item );
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static void BreakInventoryStack( const FInventoryStack& stack, int32& out_numItems, FInventoryItem& out_item );

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static bool HasItems( const FInventoryStack& stack ) { return stack.HasItems(); }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static bool HasState( const FInventoryItem& item ) { return item.HasState(); }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static bool IsValidItem( const FInventoryItem& item ) { return item.IsValid(); }

	// --- Amounts as players see them. Liquids and gases are counted in thousandths of the unit that is shown. ---

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static float GetConversionScalarByForm( EResourceForm form );
	/** Converts an amount to the unit that is shown; fluids are rounded down to two decimals. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static float GetAmountConvertedByForm( int32 amount, EResourceForm form );
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static void GetAmountConvertedFromItemAmount( const FItemAmount& itemAmount, TSubclassOf<UKRItemDescriptor>& itemClass, float& amountConverted );
	/** Returns the name of the unit, or "UNDEF" for a form that has none. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static FText GetProductionSuffixFromFormType( EResourceForm form );

	/**
	 * Gives the numbers that a slot widget shows. The count is converted by the item's form. The maximum is the stack size, which the
	 * factory class, if there is one, multiplies for items that are not solid.
	 */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static void GetUIDataPartialForInventoryStack( const FInventoryStack& inventoryStack, TSubclassOf<AKRBuildableFactory> buildableFactory,
		TSubclassOf<UKRItemDescriptor>& itemClass, float& numItemsConverted, float& maxItemsConverted );
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static void GetUIDataFullForInventoryStack( const FInventoryStack& inventoryStack, TSubclassOf<AKRBuildableFactory> buildableFactory,
		TSubclassOf<UKRItemDescriptor>& itemClass, float& numItemsConverted, float& maxItemsConverted, FText& suffix, EResourceForm& form );

	// --- Lists. Merging ignores stack sizes, and never touches a stack whose item has a state. ---

	/** Merges all stacks of one class into the first of them. The order of the list is not kept. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static void ConsolidateInventoryItems( UPARAM( ref ) TArray<FInventoryStack>& items );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static void ConsolidateItemsAmount( UPARAM( ref ) TArray<FItemAmount>& items );
	/** Adds a stack to the first entry of its class, or appends it. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static void MergeInventoryItem( UPARAM( ref ) TArray<FInventoryStack>& items, const FInventoryStack& item );
	/** Also removes the stacks without a valid item, and keeps the order of the rest. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static void RemoveAllItemsNotOfResourceForm( UPARAM( ref ) TArray<FInventoryStack>& items, EResourceForm validForm );
	/** Counts the slots that the stacks fill when no two of them share a slot. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static int32 GetMinNumSlotsForItems( const TArray<FInventoryStack>& items );

	// --- Moving items, on the server ---

	/**
	 * Moves a stack to another slot, as far as it fits; unlike stacks change places. Both inventories may be the same.
	 *
	 * @return false when nothing could be done. A full slot that takes nothing is no failure.
	 */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static bool MoveInventoryItem( UKRInventoryComponent* sourceComponent, int32 sourceIdx, UKRInventoryComponent* destinationComponent, int32 destinationIdx );

	/** Moves as much as fits, of one class or, for null, of all. Returns true also when nothing fitted. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static bool GrabAllItemsFromInventory(
		UKRInventoryComponent* sourceComponent, UKRInventoryComponent* destinationComponent, TSubclassOf<UKRItemDescriptor> onlyGrabOfDesc = nullptr );

	/** Adds the stacks as far as they fit, and returns the rest. */
	static TArray<FInventoryStack> AddStacks( UKRInventoryComponent& inventory, const TArray<FInventoryStack>& stacks );

	/** Pays a cost from an inventory and from central storage, which may be null. Takes what there is: the caller checks that it is enough. */
	static void GrabItemsFromInventoryAndCentralStorage( UKRInventoryComponent* inventory, AKRCentralStorageSubsystem* centralStorage,
		bool takeFromInventoryBeforeCentralStorage, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount );

	/** Returns whether the inventory and central storage together hold the cost. Always true if building is free for the inventory's player. */
	static bool CanAffordWithCentralStorage( const UKRInventoryComponent& inventory, TArray<FItemAmount> cost );
	/** Takes a cost from the inventory and central storage, in the order that the inventory's player prefers. Takes nothing if he builds for free. */
	static void PayCost( UKRInventoryComponent& inventory, const TArray<FItemAmount>& cost );

	/** Moves items from central storage into one slot, and returns how many were moved. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static int32 GrabItemFromCentralStorage( const FItemAmount& itemAmount, UKRInventoryComponent* destinationComponent, int32 destinationIdx );
	/** Moves items from central storage into any slots, and returns how many were moved. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static int32 MoveItemFromCentralStorage( const FItemAmount& itemAmount, UKRInventoryComponent* destinationComponent );
};
