#pragma once

#include "Equipment/KREquipmentSlot.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRInventoryComponentEquipment.generated.h"

class AKRCharacterPlayer;
class AKREquipment;

/**
 * A character's inventory for one kind of equipment. Game thread only.
 *
 * The server spawns an equipment actor for every slot that holds an item (the slotted-in equipment) and destroys it when the slot is
 * emptied. One slot is active, and its equipment is equipped. An override can stand in for it without changing the active slot.
 */
UCLASS( ClassGroup=( Custom ), meta=( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRInventoryComponentEquipment : public UKRInventoryComponent
{
	GENERATED_BODY()

public:
	UKRInventoryComponentEquipment();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	UFUNCTION( BlueprintPure, Category = "Equipment" )
	EEquipmentSlot GetEquipmentSlotEnum() const { return mEquipmentInventorySlot; }
	/** Sets the kind of equipment that the slots accept. The owner calls it in its constructor. */
	void SetEquipmentSlotEnum( EEquipmentSlot slot ) { mEquipmentInventorySlot = slot; }
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	AKRCharacterPlayer* GetOwningCharacter() const;

	/** Serves as the inventory's class filter: accepts equipment items whose actor belongs to this kind of slot. */
	bool FilterEquipmentClasses( TSubclassOf<UObject> object, int32 idx ) const;
	/** Returns whether a stack of the item's class is here and has room for one more. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	bool ContainsItemTypeAndHasEnoughSpaceForItem( FInventoryItem item ) const;
	/** Returns the slots that picked-up items of the class are added to, the smallest stack first. */
	TArray<int32> GetStackIndexesToTopUp( TSubclassOf<UKRItemDescriptor> itemClass ) const;

	// --- The slotted-in equipment ---

	UFUNCTION( BlueprintPure, Category = "Equipment" )
	AKREquipment* GetStackEquipmentActorAtIdx( int32 index ) const;
	/** Returns the slot that the equipment was spawned for, or -1. */
	int32 FindSlotForSlottedInEquipment( const AKREquipment* equipment ) const;

	/** Gives the list one entry for each slot, and destroys the equipment of slots that no longer exist. */
	void AdjustSlottedInEquipmentsSize();
	/** Spawns the equipment for the items in a slot, unless it exists. Returns whether it spawned one. */
	bool AttemptSpawnEquipmentForSlot( int32 idx );
	/** Destroys the equipment of a slot. Returns whether there was one. */
	bool AttemptRemoveEquipmentFromSlot( int32 idx );

	// --- The active slot ---

	/** Returns the active slot, or -1. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	int32 GetActiveIndex() const { return mActiveEquipmentIndex; }
	/** Returns the equipment that is shown on the character: the override, or else that of the active slot. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	AKREquipment* GetEquipmentInInventory() const { return mOverrideEquipmentInSlot ? mOverrideEquipmentInSlot : mEquipmentInSlot; }
	/** Returns the equipment of the active index, even while another overrides it. */
	AKREquipment* GetEquipmentInSlot() const { return mEquipmentInSlot; }

	/** Makes a slot active, or none for -1. An empty slot changes nothing. The item does not affect the result. */
	void SetActiveIndex( int32 index, TOptional<FInventoryItem> item = {} );
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void SetActiveIndexWithDefaultItem( int32 index ) { SetActiveIndex( index ); }
	/** Makes the next slot that holds an item active: forwards for 1, backwards for -1. */
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void CycleEquipment( int32 direction );

	/** Equips the active slot's equipment, unless an override is shown. Only the server does this. */
	void ActivateEquipment();
	/** Unequips the active slot's equipment, unless an override is shown, and leaves no slot active. Only the server does this. */
	void RemoveActiveEquipment();

	/** Shows an equipment in place of the active one; null ends that. Every machine that knows the character calls this. */
	void SetOverrideEquipment( AKREquipment* equipment );
	/** Activates the equipment's slot and ends the override. An equipment that is in no slot becomes the override instead. */
	void SetActiveEquipment( AKREquipment* equipment );

	/** Adds a listener for changes of the active slot. Returns an empty handle for an unbound delegate. */
	FDelegateHandle BindOnActiveEquipmentChanged( const TDelegate<void( EEquipmentSlot )>& delegate );

protected:
	void OnItemsAdded( int32 idx, int32 num, UKRInventoryComponent* sourceInventory ) override;
	void OnItemsRemoved( int32 idx, int32 num, const FInventoryItem& item, UKRInventoryComponent* targetInventory ) override;
	void OnSlotsReordered( const TArray<int32>& sources ) override;

private:
	UFUNCTION()
	void OnRep_SlottedInEquipments();
	UFUNCTION()
	void OnRep_ActiveEquipment();
	UFUNCTION()
	void OnRep_ActiveEquipmentIndex();

	bool HasValidItemAt( int32 idx ) const { return IsValidIndex( idx ) && GetStackFromIndex( idx ).Item.IsValid(); }

	/** The equipment actor of each slot, or null. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_SlottedInEquipments )
	TArray<TObjectPtr<AKREquipment>> mSlottedInEquipments;

	/** What mSlottedInEquipments held when it last arrived on this client. */
	TArray<TWeakObjectPtr<AKREquipment>> mPreviousSlottedInEquipments;

	/** What is shown in place of the active equipment, or null. It is also replicated to the other players, because they may come into sight at any time. */
	UPROPERTY( Replicated )
	TObjectPtr<AKREquipment> mOverrideEquipmentInSlot;

	/** The equipment of the active slot, once it has been activated. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ActiveEquipment )
	TObjectPtr<AKREquipment> mEquipmentInSlot;

	UPROPERTY( Replicated )
	EEquipmentSlot mEquipmentInventorySlot = EEquipmentSlot::ES_NONE;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ActiveEquipmentIndex )
	int32 mActiveEquipmentIndex = INDEX_NONE;

	TMulticastDelegate<void( EEquipmentSlot )> mOnActiveEquipmentChanged;
};
