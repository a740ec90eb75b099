#pragma once

#include "Components/ActorComponent.h"
#include "Inventory/InventoryStack.h"
#include "Replication/KRConditionalPropertyReplicator.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "Save/KRSaveInterface.h"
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
 * Slots that hold items, for any actor.
 *
 * The server changes them, on the game thread or, for a building in the factory tick, on a worker: nobody else may touch the same
 * inventory meanwhile. Clients see the slots if the inventory concerns them. What is refused is told in the log and changes nothing.
 *
 * Native events are called within the change; script events later, on the game thread, with the values of the change.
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

	// --- Adding and removing ---

	/**
	 * Fills stacks of the same kind first, then empty slots. Without allowPartialAdd the log tells of what was left over, but what
	 * has found a place stays: ask HasEnoughSpaceForStack before.
	 *
	 * @return the number of items that were added.
	 */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	virtual int32 AddStack( const FInventoryStack& stack, bool allowPartialAdd = false );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void AddStacks( const TArray<FInventoryStack>& stacks );
	/** Into this slot only. Without allowPartialAdd all or nothing. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	virtual int32 AddStackToIndex( int32 idx, const FInventoryStack& stack, bool allowPartialAdd = false, UKRInventoryComponent* sourceInventory = nullptr );
	/** Without any question: for a caller that has asked them all. */
	virtual int32 AddStackToIndex_Unsafe(
		int32 idx, const FInventoryStack& stack, bool allowPartialAdd = false, UKRInventoryComponent* sourceInventory = nullptr );

	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void RemoveFromIndex( int32 idx, int32 num, UKRInventoryComponent* targetInventory = nullptr );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void RemoveAllFromIndex( int32 idx, UKRInventoryComponent* targetInventory = nullptr );
	/** From wherever they are, the last slots first. What there is goes also when it is not enough. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void Remove( TSubclassOf<UKRItemDescriptor> itemClass, int32 num );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void Empty();
	/** On the server, for a slot that holds items. */
	void SetStateOnIndex( int32 idx, const FKRDynamicStruct& state );

	/** Of exactly this kind; of all kinds for null. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetNumItems( TSubclassOf<UKRItemDescriptor> itemClass ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasItems( TSubclassOf<UKRItemDescriptor> itemClass, int32 num ) const { return GetNumItems( itemClass ) >= num; }

	/** Whether all of them together would find a place. False when every slot is full, also for no stack at all. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasEnoughSpaceForStacks( const TArray<FInventoryStack>& stacks ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasEnoughSpaceForStack( const FInventoryStack& stack ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool HasEnoughSpaceForItem( const FInventoryItem& item ) const { return HasEnoughSpaceForStack( FInventoryStack( item ) ); }

	// --- Looking into it ---

	/** False, and an empty stack, for a slot that is not there. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool GetStackFromIndex( int32 idx, FInventoryStack& out_stack ) const;
	const FInventoryStack& GetStackFromIndex( int32 idx ) const { return mInventoryStacks[ idx ]; }
	FInventoryStack& GetStackFromIndex( int32 idx ) { return mInventoryStacks[ idx ]; }
	/** Adds copies of the slots to those that are there. */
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

	// These answer -1 when there is none.
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 FindEmptyIndex() const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetFirstIndexWithItem( int32 startIndex = 0 ) const;
	/** Of exactly this kind; for null the first slot without a kind. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 FindFirstIndexWithItemType( TSubclassOf<UKRItemDescriptor> itemClass, int32 startIndex = 0 ) const;
	/** In relation to what its slot can hold. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetFullestStackIndex() const;

	/**
	 * Slots with items of these kinds, or of kinds that derive from them.
	 *
	 * @param stackLimit	at most so many, evenly taken from the kinds; -1 for all.
	 * @param sortResult	the smallest stacks of each kind first.
	 */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	TArray<int32> GetRelevantStackIndexes(
		const TArray<TSubclassOf<UKRItemDescriptor>>& relevantClasses, int32 stackLimit = -1, bool sortResult = false ) const;

	// --- Putting it in order ---

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool CanSplitStackAtIdx( int32 idx ) const;
	/** Moves some items of a stack to an empty slot. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SplitStackAtIdx( int32 idx, int32 numItemsToMove );

	/** Joins what belongs together and puts it in the order of categories and names. A client asks the server for it. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SortInventory();
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_SortInventory();

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool GetCanBeRearranged() const { return mCanBeRearrange; }
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SetCanBeRearranged( bool canBeRearranged );

	// --- Size and rules ---

	/** What the owner is designed with. A size that was set in play stays as much larger or smaller as it was. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SetDefaultSize( int32 newSize );
	/** More than 0. What the last slots hold goes with them. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void Resize( int32 newSize );

	/** Whether the inventory takes such items, in this slot or, for -1, in any. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsItemAllowed( TSubclassOf<UKRItemDescriptor> itemClass, int32 idx = -1 ) const;
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	TSubclassOf<UKRItemDescriptor> GetAllowedItemOnIndex( int32 idx ) const;
	/** The slot then takes exactly this kind, and none that derives from it; any kind for null. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void SetAllowedItemOnIndex( int32 idx, TSubclassOf<UKRItemDescriptor> allowedItemClass );

	/** The slot then holds so many items of every kind; 0 for as many as their stack size says. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void AddArbitrarySlotSize( int32 index, int32 arbitrarySlotSize );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	void RemoveArbitrarySlotSize( int32 index );
	/** How many items of a kind the slot can hold; without a kind, of what it holds now. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	int32 GetSlotSize( int32 index, TSubclassOf<UKRItemDescriptor> itemDesc = nullptr ) const;
	/** The same, with the size that the item remembers. */
	int32 GetSlotSizeForItem( int32 index, TSubclassOf<UKRItemDescriptor> itemClass, const FInventoryItem* item ) const;

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool IsLocked() const { return mIsLocked; }
	/** Nothing goes in any more: the owner is being taken down. */
	void SetLocked( bool isLocked ) { mIsLocked = isLocked; }

	/** While set, script events do not tell of items that come in. */
	void SetSuppressOnItemAddedDelegate( bool suppress ) { mSuppressItemAddedEvents = suppress; }
	void SetSuppressOnItemRemovedDelegate( bool suppress ) { mSuppressItemRemovedEvents = suppress; }

	// --- The owner ---

	bool HasAuthority() const;
	/** The player whose body has this inventory, or null. */
	AKRPlayerState* GetOwningPlayerState() const;
	/** Whether building costs nothing here. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	bool GetNoBuildCost() const;

	/** Takes over the slots, the rules and the listeners of another inventory. Mark the contents to have clients see them. */
	void CopyFromOtherComponent( UKRInventoryComponent* other );
	/** Overwrites every slot, without an event; there must be a stack for each. */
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

	// --- Replication ---

	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const override;

	/** Lets another object decide whom this inventory concerns. Not in a constructor. */
	void SetReplicationRelevancyOwner( UObject* owner );

	/** All slots: a table of the kinds of items, then each slot with its place in it. */
	static bool NetDeltaSerializeInventoryStacksFast( FProperty* property, void* data, FNetDeltaSerializeInfo& info );

	// --- Events ---

	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FResizeInventory ResizeInventoryDelegate;

	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FItemAdded OnItemAddedDelegate;

	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FItemRemoved OnItemRemovedDelegate;

	FItemRemovedNative OnItemRemovedNativeDelegate;

	/** The contents or the rules of a slot have changed. */
	UPROPERTY( Transient, BlueprintAssignable, Category = "Inventory" )
	FSlotUpdated OnSlotUpdatedDelegate;

	FItemAddedNative OnItemAddedNativeDelegate;

	// The owner's own rules. They get the slot, or -1.
	FItemFilter mClassFilter;
	FFormFilter mFormFilter;

protected:
	/** After items came into a slot. An override may change the slot: whoever calls this holds no reference to it. */
	virtual void OnItemsAdded( int32 idx, int32 num, UKRInventoryComponent* sourceInventory );
	/** After items have left a slot; item is what they were. */
	virtual void OnItemsRemoved( int32 idx, int32 num, const FInventoryItem& item, UKRInventoryComponent* targetInventory );
	/** After slots changed places without items coming or going: slot i holds what was in sources[i] before. */
	virtual void OnSlotsReordered( const TArray<int32>& sources ) {}

	UFUNCTION()
	void OnRep_InventoryStacks( const TArray<FInventoryStack>& oldStacks );
	UFUNCTION()
	void OnRep_AllowedItemDescriptors( TArray<TSubclassOf<UKRItemDescriptor>> previousAllowedItems );
	UFUNCTION()
	void OnRep_ArbitrarySlotSizes( TArray<int32> previousArbitrarySlotSizes );

private:
	/** How many more items of what it holds the slot takes. */
	int32 GetRoom( int32 idx ) const;
	/** How many of these items the slot would take if it were empty. */
	int32 GetRoomWhenEmpty( int32 idx, const FInventoryItem& item ) const { return FMath::Max( GetSlotSizeForItem( idx, item.ItemClass, &item ), 0 ); }
	/** A stack in this slot can take more of the item. */
	bool CanMerge( int32 idx, const FInventoryItem& item ) const;
	bool IsEverySlotFull() const;
	/** A slot as it would be after some stacks were added. */
	struct FPlannedSlot;
	/** Plays through what AddStack would do. @return whether all items would find a place. */
	bool PlanToAdd( const FInventoryStack& stack, TArrayView<FPlannedSlot> slots ) const;

	void SetNumSlots( int32 numSlots );
	void ResizeSlotRules();
	void OnSlotRulesChanged();
	void EmptySlot( int32 idx );
	/** Empties a slot that holds items, and tells of it. @return how many they were. */
	int32 TakeOut( int32 idx, UKRInventoryComponent* targetInventory );

	void UpdateRadioactivity( int32 idx, TSubclassOf<UKRItemDescriptor> itemClass ) const;
	/** After a slot got another stack without items coming or going. */
	void RefreshRadioactivity( int32 idx, TSubclassOf<UKRItemDescriptor> oldItemClass ) const;

	void MergeStacks();
	TArray<int32> FindSortedOrder() const;
	/** Slot i takes what is in sources[i]. */
	void ReorderSlots( const TArray<int32>& sources );

	void OnRelevancyOwnerInvalidatedRelevantPropertiesCache();

	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	int32 mDefaultInventorySize = 1;

	/** How many slots more than designed there are, since somebody set the size in play. */
	UPROPERTY( SaveGame )
	int32 mAdjustedSizeDiff = 0;

	bool mSuppressItemAddedEvents = false;
	bool mSuppressItemRemovedEvents = false;
	bool mIsLocked = false;

	// Whether any slot has such a rule.
	bool mHasAllowedItemDescriptors = false;
	bool mHasArbitrarySlotSizes = false;

	// Whether any slot ever had one. Only then do the rules travel, and from then on: clients must hear that the last one went.
	bool mHadAllowedItemDescriptors = false;
	bool mHadArbitrarySlotSizes = false;

	UPROPERTY( Transient )
	TScriptInterface<IKRConditionalReplicationInterface> mReplicationRelevancyOwner;

	UPROPERTY( Replicated, Transient )
	FKRConditionalPropertyReplicator mPropertyReplicator;

	UPROPERTY( SaveGame )
	TArray<FInventoryStack> mInventoryStacks;

	/** For each slot: how many items it holds, whatever they are; 0 for no such rule. */
	UPROPERTY( SaveGame )
	TArray<int32> mArbitrarySlotSizes;

	/** For each slot: the only kind that it takes, or null. */
	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRItemDescriptor>> mAllowedItemDescriptors;

	/** Whether players may sort it. */
	UPROPERTY( SaveGame )
	bool mCanBeRearrange = true;

	static const FName mInventoryStacksPropertyName;
};
