#pragma once

#include "Inventory/ItemAmount.h"
#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "KRCentralStorageSubsystem.generated.h"

class AKRCentralStorageContainer;
class FDebugDisplayInfo;
class UCanvas;
class UKRInventoryComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnCentralStorageAddedOrRemoved );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnCentralStorageNewItemAdded, TSubclassOf<UKRItemDescriptor>, itemClass );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnCentralStorageItemAmountUpdated, TSubclassOf<UKRItemDescriptor>, itemClass, int32, newAmount );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnCentralStorageItemLimitReachedUpdated, TSubclassOf<UKRItemDescriptor>, itemClass, bool, reached );

/**
 * The store of items that all players pay costs from. It is filled one item at a time, up to a number of stacks for each item class.
 *
 * Only the server changes it, on the game thread. The queries may also be called from the factory tick.
 */
UCLASS()
class TESSELLARIS_API AKRCentralStorageSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRCentralStorageSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCentralStorageSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Lists the limits and the stored items, if the debug category "CentralStorage" is on. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& lineHeight, float& linePosition ) override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool ShouldSave_Implementation() const override { return true; }

	// --- Containers. They register while they are in play; the store works without them. ---

	void AddCentralStorage( AKRCentralStorageContainer* container );
	void RemoveCentralStorage( AKRCentralStorageContainer* container );
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	TArray<AKRCentralStorageContainer*> GetCentralStorageContainers() const { return mCentralStorages; }
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	bool IsCentralStorageBuilt() const { return !mCentralStorages.IsEmpty(); }

	// --- Items ---

	/**
	 * Moves one item from a slot into the store. The first item of a class is accepted whatever the limit is.
	 *
	 * @return false, and moves nothing, when the slot holds no item of that class or the class is at its limit.
	 */
	UFUNCTION( BlueprintCallable, Category = "Central Storage" )
	bool UploadItemFromInventoryToCentralStorage( UKRInventoryComponent* inventory, int32 index, TSubclassOf<UKRItemDescriptor> itemClass );
	/** Returns false only for a class that is stored up to its limit. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	bool CanUploadItemsToCentralStorage( TSubclassOf<UKRItemDescriptor> inClass ) const;
	/** Removes up to amount items and returns how many were removed. An emptied entry stays in the list. */
	UFUNCTION( BlueprintCallable, Category = "Central Storage" )
	int32 TryRemoveItemsFromCentralStorage( TSubclassOf<UKRItemDescriptor> itemClass, int32 amount );

	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	int32 GetNumItemsFromCentralStorage( TSubclassOf<UKRItemDescriptor> itemClass ) const;
	/** Appends all entries, also those with an amount of 0. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	void GetAllItemsFromCentralStorage( TArray<FItemAmount>& out_allItems ) const { out_allItems.Append( mStoredItems ); }

	/** Puts the entries into the order of a sorted inventory, with the empty ones last. */
	UFUNCTION( BlueprintCallable, Category = "Central Storage" )
	void SortItemsInStorage();

	// --- Limits ---

	/** Returns how many stacks of each item class can be stored. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	int32 GetCentralStorageItemStackLimit() const { return mItemStackLimit; }
	/** Returns how many items of the class can be stored. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	int32 GetCentralStorageItemLimit( TSubclassOf<UKRItemDescriptor> inClass ) const;
	/** Returns the seconds that the upload of one item takes, or 0 without an unlock subsystem. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	float GetCentralStorageTimeToUpload() const;

	/** Copies the stack limit from the unlock subsystem. */
	UFUNCTION()
	void UpdateItemStackLimit();
	/** Records whether a class is at its limit, and broadcasts when that changes. */
	void OnCentralStorageItemLimitReachedUpdated( TSubclassOf<UKRItemDescriptor> itemClass, bool reached );

	// --- Events ---

	/** Broadcast when a container is registered or unregistered. */
	UPROPERTY( BlueprintAssignable, Category = "Central Storage" )
	FOnCentralStorageAddedOrRemoved CentralStorageAddedOrRemoved;

	/** Broadcast on every machine when an item class enters the store for the first time. */
	UPROPERTY( BlueprintAssignable, Category = "Central Storage" )
	FOnCentralStorageNewItemAdded mOnCentralStorageNewItemAddedDelegate;

	/** Broadcast when an amount changes. Clients are not told which: they get a null class and 0. */
	UPROPERTY( BlueprintAssignable, Category = "Central Storage" )
	FOnCentralStorageItemAmountUpdated mOnCentralStorageItemAmountUpdatedDelegate;

	/** Broadcast on the server when an upload is first refused for the limit, and when there is room again. */
	UPROPERTY( BlueprintAssignable, Category = "Central Storage" )
	FOnCentralStorageItemLimitReachedUpdated mOnCentralStorageItemLimitReachedUpdated;

private:
	UFUNCTION( NetMulticast, Reliable )
	void Client_NewItemAddedToCentralStorage( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION()
	void OnRep_StorageUpdated();

	/** Returns the index of the class's entry in mStoredItems, or -1. */
	int32 FindEntry( TSubclassOf<UKRItemDescriptor> itemClass ) const;

	UPROPERTY( Transient )
	TArray<AKRCentralStorageContainer*> mCentralStorages;

	/** One entry for each item class that was ever uploaded. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_StorageUpdated )
	TArray<FItemAmount> mStoredItems;

	UPROPERTY( Replicated )
	int32 mItemStackLimit = 0;

	/** Whether the last upload of a class was refused for the limit. Only the server has it. */
	UPROPERTY()
	TMap<TSubclassOf<UKRItemDescriptor>, bool> mIsItemLimitReached;
};
