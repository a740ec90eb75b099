#pragma once

#include "Components/ActorComponent.h"
#include "Inventory/InventoryStack.h"
#include "Replication/KRConditionalPropertyReplicator.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "Save/KRSaveInterface.h"

#include <atomic>

#include "KRInventoryComponent.generated.h"

class AKRPlayerState;
class UKRInventoryComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FResizeInventory, int32, oldSize, int32, newSize );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FItemAdded, TSubclassOf<UKRItemDescriptor>, itemClass, int32, numAdded, UKRInventoryComponent*, sourceInventory );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FItemRemoved, TSubclassOf<UKRItemDescriptor>, itemClass, int32, numRemoved, UKRInventoryComponent*, targetInventory );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FSlotUpdated, int32, index );
DECLARE_MULTICAST_DELEGATE_ThreeParams( FItemAddedNative, TSubclassOf<UKRItemDescriptor>, int32, UKRInventoryComponent* );
DECLARE_MULTICAST_DELEGATE_ThreeParams( FItemRemovedNative, TSubclassOf<UKRItemDescriptor>, int32, UKRInventoryComponent* );
DECLARE_DELEGATE_RetVal_TwoParams( bool, FItemFilter, TSubclassOf<UObject>, int32 );
DECLARE_DELEGATE_RetVal_TwoParams( bool, FFormFilter, TSubclassOf<UKRItemDescriptor>, int32 );

/**
 * An array of item slots that any actor can own.
 * 
 * Only the server changes the slots: on the game thread or, for a building in the factory tick, on a worker thread, during which no other thread may
 * touch the same inventory. The slots replicate to the clients for which the inventory is relevant. A refused call is logged and changes nothing.
 * 
 * Native delegates are called during the change. Script delegates are broadcast later, on the game thread, with the values from the time of the
 * change.
 */
UCLASS( ClassGroup=( Custom ), meta=( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRInventoryComponent : public UActorComponent, public IKRSaveInterface, public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	UKRInventoryComponent();

	void Serialize( FArchive& ar ) override;
	void PostLoad() override;
	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// --- Adding and removing, in KRInventoryComponent_AddRemove.cpp ---

	/**
	 * Adds items, filling stacks of the same item class first and then empty slots. Without allowPartialAdd, items that do not fit are logged, but
	 * those already added stay: call HasEnoughSpaceForStack first.
	 * 
	 * @return the number of items that were added.
	 */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	virtual int32 AddStack( const FInventoryStack& stack, bool allowPartialAdd = false );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void AddStacks( const TArray<FInventoryStack>& stacks );
	/** Adds items to this slot only and returns how many were added. Without allowPartialAdd, adds all of them or none. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	virtual int32 AddStackToIndex( int32 idx, const FInventoryStack& stack, bool allowPartialAdd = false, UKRInventoryComponent* sourceInventory = nullptr );
	/** Works like AddStackToIndex, but checks neither authority, index, filter nor item class: the caller must have done so. */
	virtual int32 AddStackToIndex_Unsafe(
		int32 idx, const FInventoryStack& stack, bool allowPartialAdd = false, UKRInventoryComponent* sourceInventory = nullptr );

	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void RemoveFromIndex( int32 idx, int32 num, UKRInventoryComponent* targetInventory = nullptr );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void RemoveAllFromIndex( int32 idx, UKRInventoryComponent* targetInventory = nullptr );
	/** Removes num items of the class, starting with the last slot. If there are fewer, removes all that there are. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void Remove( TSubclassOf<UKRItemDescriptor> itemClass, int32 num );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void Empty();
	/** Replaces the item state in a slot. Server only; the slot must hold items. */
	void SetStateOnIndex( int32 idx, const FKRDynamicStruct& state );

	/** Counts the items of exactly this class, or all items if itemClass is null. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetNumItems( TSubclassOf<UKRItemDescriptor> itemClass ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasItems( TSubclassOf<UKRItemDescriptor> itemClass, int32 num ) const { return GetNumItems( itemClass ) >= num; }

	/** Returns whether all the stacks would fit together. Returns false when every slot is full, even for an empty array. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasEnoughSpaceForStacks( const TArray<FInventoryStack>& stacks ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasEnoughSpaceForStack( const FInventoryStack& stack ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasEnoughSpaceForItem( const FInventoryItem& item ) const { return HasEnoughSpaceForStack( FInventoryStack( item ) ); }

	/** Has the owner's outputs call their linked inputs when items were put into any slot. Any worker may call this. Always returns true. */
	bool Factory_RequestCall() const
	{
		mHasWaitingInputs.store( true, std::memory_order_relaxed );
		return true;
	}

	// --- Queries, in KRInventoryComponent_Queries.cpp ---

	/** Copies the stack of a slot. For an invalid index, returns false and gives an empty stack. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool GetStackFromIndex( int32 idx, FInventoryStack& out_stack ) const;
	const FInventoryStack& GetStackFromIndex( int32 idx ) const { return mInventoryStacks[ idx ]; }
	FInventoryStack& GetStackFromIndex( int32 idx ) { return mInventoryStacks[ idx ]; }
	/** Appends copies of the stacks to out_stacks. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	void GetInventoryStacks( TArray<FInventoryStack>& out_stacks, bool getEmptyStacks = false ) const;

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetSizeLinear() const { return mInventoryStacks.Num(); }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsValidIndex( int32 idx ) const { return mInventoryStacks.IsValidIndex( idx ); }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsIndexEmpty( int32 idx ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsSomethingOnIndex( int32 idx ) const { return !IsIndexEmpty( idx ); }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsEmpty() const;

	// These return -1 when no slot matches.
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 FindEmptyIndex() const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetFirstIndexWithItem( int32 startIndex = 0 ) const;
	/** Finds the first slot with items of exactly this class. For null, finds the first slot without an item class. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 FindFirstIndexWithItemType( TSubclassOf<UKRItemDescriptor> itemClass, int32 startIndex = 0 ) const;
	/** Finds the slot that is fullest in relation to its capacity. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetFullestStackIndex() const;

	/**
	 * Returns the indices of the slots that hold items of these classes or of their subclasses.
	 * 
	 * @param stackLimit the most indices to return, spread evenly over the classes; -1 for no limit.
	 * @param sortResult puts the smallest stacks of each class first.
	 */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	TArray<int32> GetRelevantStackIndexes(
		const TArray<TSubclassOf<UKRItemDescriptor>>& relevantClasses, int32 stackLimit = -1, bool sortResult = false ) const;

	// --- Rearranging, in KRInventoryComponent_Queries.cpp and KRInventoryComponent_Sort.cpp ---

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool CanSplitStackAtIdx( int32 idx ) const;
	/** Moves some items of a stack to an empty slot. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SplitStackAtIdx( int32 idx, int32 numItemsToMove );

	/** Merges stacks of the same item and sorts them by category and name. On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SortInventory();
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_SortInventory();

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool GetCanBeRearranged() const { return mCanBeRearrange; }
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SetCanBeRearranged( bool canBeRearranged );

	// --- Size and rules ---

	/** Sets the number of slots that the owner is designed with. The difference that Resize has made to it stays, and so do last slots with items. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SetDefaultSize( int32 newSize );
	/** Sets the number of slots, which must be above 0. Items in the slots that are cut off are lost. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void Resize( int32 newSize );

	/** Returns whether items of the class are allowed in this slot or, for index -1, in any slot. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsItemAllowed( TSubclassOf<UKRItemDescriptor> itemClass, int32 idx = -1 ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	TSubclassOf<UKRItemDescriptor> GetAllowedItemOnIndex( int32 idx ) const;
	/** Restricts a slot to exactly this item class, without its subclasses. Null lifts the restriction. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SetAllowedItemOnIndex( int32 idx, TSubclassOf<UKRItemDescriptor> allowedItemClass );

	/** Sets the capacity of a slot regardless of the item class. With 0, the item's stack size applies again. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void AddArbitrarySlotSize( int32 index, int32 arbitrarySlotSize );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void RemoveArbitrarySlotSize( int32 index );
	/** Returns whether any slot has a capacity regardless of the item class. Only the server knows. */
	bool HasArbitrarySlotSizes() const { return mHasArbitrarySlotSizes; }
	/** Returns how many items of the class the slot can hold. Without a class, uses the class of the items now in the slot. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetSlotSize( int32 index, TSubclassOf<UKRItemDescriptor> itemDesc = nullptr ) const;
	/** Works like GetSlotSize, but uses the stack size cached in item, and fills that cache if it is empty. */
	int32 GetSlotSizeForItem( int32 index, TSubclassOf<UKRItemDescriptor> itemClass, const FInventoryItem* item ) const;

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsLocked() const { return mIsLocked; }
	/** Locks or unlocks the inventory. A locked inventory accepts no items; the owner locks it while it is being dismantled. */
	void SetLocked( bool isLocked ) { mIsLocked = isLocked; }

	/** Turns the script delegate for added items off or on. */
	void SetSuppressOnItemAddedDelegate( bool suppress ) { mSuppressItemAddedEvents = suppress; }
	void SetSuppressOnItemRemovedDelegate( bool suppress ) { mSuppressItemRemovedEvents = suppress; }

	// --- The owner ---

	bool HasAuthority() const;
	/** Returns the player state of the pawn that owns this inventory, or null. */
	AKRPlayerState* GetOwningPlayerState() const;
	/** Returns whether building from this inventory costs nothing. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool GetNoBuildCost() const;

	/** Copies the slots, slot rules and delegates of another inventory. Call MarkInventoryContentsDirty afterwards to replicate the slots. */
	void CopyFromOtherComponent( UKRInventoryComponent* other );
	/** Overwrites every slot without calling any delegate. The array must have one stack for each slot. */
	void CopyInTheseItemStacks( const TArray<FInventoryStack>& stacks );
	void MarkInventoryContentsDirty() const { mPropertyReplicator.MarkPropertyDirty( mInventoryStacksPropertyName ); }

	// --- Saves ---

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Replication, in KRInventoryComponent_Replication.cpp ---

	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const override;

	/** Lets another object decide for which connections this inventory is relevant. Must not be called in a constructor. */
	void SetReplicationRelevancyOwner( UObject* owner );

	/** Serializes all slots for replication: first a table of the item classes, then each slot with an index into that table. */
	static bool NetDeltaSerializeInventoryStacksFast( FProperty* property, void* data, FNetDeltaSerializeInfo& info );

	// --- Events ---

	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FResizeInventory ResizeInventoryDelegate;

	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FItemAdded OnItemAddedDelegate;

	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FItemRemoved OnItemRemovedDelegate;

	FItemRemovedNative OnItemRemovedNativeDelegate;

	/** Fires when the contents or the rules of a slot have changed. */
	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FSlotUpdated OnSlotUpdatedDelegate;

	FItemAddedNative OnItemAddedNativeDelegate;

	// Filters that the owner can bind to refuse items. They receive the slot index, or -1 for any slot.
	FItemFilter mClassFilter;
	FFormFilter mFormFilter;

protected:
	/** Called after items were added to a slot. An override may change the slot, so the caller must not hold a reference to it. */
	virtual void OnItemsAdded( int32 idx, int32 num, UKRInventoryComponent* sourceInventory );
	/** Called after items were removed from a slot; item describes the removed items. */
	virtual void OnItemsRemoved( int32 idx, int32 num, const FInventoryItem& item, UKRInventoryComponent* targetInventory );
	/** Called after the slots were reordered without adding or removing items: slot i now holds what was in slot sources[i]. */
	virtual void OnSlotsReordered( const TArray<int32>& sources ) {}

	UFUNCTION()
	void OnRep_InventoryStacks( const TArray<FInventoryStack>& oldStacks );
	UFUNCTION()
	void OnRep_AllowedItemDescriptors( TArray<TSubclassOf<UKRItemDescriptor>> previousAllowedItems );
	UFUNCTION()
	void OnRep_ArbitrarySlotSizes( TArray<int32> previousArbitrarySlotSizes );

private:
	friend class FItemDealer;

	/** Returns how many more of its current items the slot can take. */
	int32 GetRoom( int32 idx ) const;
	/** Returns how many of these items the slot could take if it were empty. */
	int32 GetRoomWhenEmpty( int32 idx, const FInventoryItem& item ) const { return FMath::Max( GetSlotSizeForItem( idx, item.ItemClass, &item ), 0 ); }
	/** Returns whether the item can be added to the stack that is in this slot. */
	bool CanMerge( int32 idx, const FInventoryItem& item ) const;

	/** Keeps the promise of Factory_RequestCall. Call it after every change that can fill a slot. */
	void CallWaitingInputs();

	void SetNumSlots( int32 numSlots );
	void ResizeSlotRules();
	void OnSlotRulesChanged();
	void EmptySlot( int32 idx );
	/** Empties a slot that holds items and reports their removal. Returns how many items it held. */
	int32 TakeOut( int32 idx, UKRInventoryComponent* targetInventory );

	void UpdateRadioactivity( int32 idx, TSubclassOf<UKRItemDescriptor> itemClass ) const;
	/** Updates the slot's radioactive emitter after its stack was replaced without items being added or removed. */
	void RefreshRadioactivity( int32 idx, TSubclassOf<UKRItemDescriptor> oldItemClass ) const;

	void MergeStacks();
	TArray<int32> FindSortedOrder() const;
	/** Moves the contents of slot sources[i] to slot i, for every i. */
	void ReorderSlots( const TArray<int32>& sources );

	void OnRelevancyOwnerInvalidatedRelevantPropertiesCache();

	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	int32 mDefaultInventorySize = 1;

	/** The number of slots that Resize has added to the default size; negative if it has removed some. A load brings back those that were removed. */
	UPROPERTY( SaveGame )
	int32 mAdjustedSizeDiff = 0;

	bool mSuppressItemAddedEvents = false;
	bool mSuppressItemRemovedEvents = false;
	bool mIsLocked = false;

	/** Whether a belt or a machine waits until there is something to take from the owner's outputs. */
	mutable std::atomic<bool> mHasWaitingInputs = false;

	// Whether any slot currently has an allowed item class, or a capacity of its own.
	bool mHasAllowedItemDescriptors = false;
	bool mHasArbitrarySlotSizes = false;

	// Whether any slot ever had such a rule. The rules replicate only from then on, and keep replicating so that clients see the last one removed.
	bool mHadAllowedItemDescriptors = false;
	bool mHadArbitrarySlotSizes = false;

	UPROPERTY( Transient )
	TScriptInterface<IKRConditionalReplicationInterface> mReplicationRelevancyOwner;

	UPROPERTY( Replicated, Transient )
	FKRConditionalPropertyReplicator mPropertyReplicator;

	UPROPERTY( SaveGame )
	TArray<FInventoryStack> mInventoryStacks;

	/** The capacity of each slot regardless of the item class; 0 where the item's stack size applies. */
	UPROPERTY( SaveGame )
	TArray<int32> mArbitrarySlotSizes;

	/** The only item class that each slot accepts; null where any class is accepted. */
	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRItemDescriptor>> mAllowedItemDescriptors;

	/** Whether players may sort the inventory. */
	UPROPERTY( SaveGame )
	bool mCanBeRearrange = true;

	static const FName mInventoryStacksPropertyName;
};
