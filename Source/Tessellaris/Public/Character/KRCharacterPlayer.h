#pragma once

#include "Character/KRCharacterBase.h"
#include "Equipment/KREquipmentSlot.h"
#include "KRCharacterPlayer.generated.h"

class AKRBuildGun;
class AKRCharacterPlayer;
class AKRDriveablePawn;
class AKREquipment;
class AKRFoliagePickup;
class AKRItemPickup;
class AKRPlayerController;
class IKRReplicationDependencyActorInterface;
class UKRInventoryComponent;
class UKRInventoryComponentEquipment;
class UKRInventoryComponentTrash;
class UKROutlineComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPickupToCollectStateUpdated, bool, isCollecting );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnCharacterEquipmentChanged, AKRCharacterPlayer*, AKREquipment* );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnPersistentEquipmentActivated, AKRCharacterPlayer*, IKRReplicationDependencyActorInterface* );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnFoliagePickupSpawned, AKRCharacterPlayer*, AKRFoliagePickup* );

/** A player's body. It stays in the world when the player leaves. */
UCLASS()
class TESSELLARIS_API AKRCharacterPlayer : public AKRCharacterBase
{
	GENERATED_BODY()

public:
	// TODO(Character): the upload inventory, inventories that grow with unlocks, and calling the game state's NotifyPlayerAdded.
	AKRCharacterPlayer();

	void PostActorCreated() override;
	void BeginPlay() override;

	UFUNCTION( BlueprintPure, Category = "Controller" )
	AKRPlayerController* GetKRPlayerController() const;

	/** Returns the component that outlines what the player looks at. It only works on the machine that controls the character. */
	UFUNCTION( BlueprintPure, Category = "Outline" )
	UKROutlineComponent* GetOutline() const { return mOutlineComponent; }

	// --- The owning player ---

	bool ShouldSave_Implementation() const override;

	/** Called when the player's name or colours have changed. */
	// TODO(Character): refresh the online state, the name tag and the map representation.
	void UpdatePlayerStatus() {}

	/** Follows the player's flight mode rule. */
	// TODO(Character): return to walking when this is turned off, and read the rule when the character gets its player state.
	void SetIsFlyingToggleable( bool enabled ) { mIsFlyingToggleable = enabled; }
	bool IsFlyingToggleable() const { return mIsFlyingToggleable; }

	/** Returns the vehicle that the character sits in, or null. */
	AKRDriveablePawn* GetDrivenVehicle() const { return mDrivenVehicle; }

	// --- Inventories ---

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponent* GetInventory() const { return mInventory; }
	/** Returns the place in front of the player at which items are dropped that do not fit the inventory. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	FVector GetInventoryDropLocation() const { return GetActorLocation() + GetActorForwardVector() * 100.0; }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponentTrash* GetTrashSlot() const { return mTrashSlot; }
	/** Returns the inventory for a kind of equipment; null for ES_NONE. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponentEquipment* GetEquipmentSlot( EEquipmentSlot slot ) const;

	// --- Equipment ---

	AKREquipment* SpawnEquipment( const TSubclassOf<AKREquipment>& equipmentClass, AActor* owner );
	void EquipEquipment( AKREquipment* equipment );
	void UnequipEquipment( AKREquipment* equipment );
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	TArray<AKREquipment*> GetActiveEquipments() const;

	/** Announces the actors that replicate along with the character for as long as it lives. The replication graph calls this for each new character. */
	void RegisterPersistentEquipmentReplicationDependencies();

	/** These are broadcast for the characters of all worlds. They tell the replication graph which actors replicate along with a character. */
	static FOnCharacterEquipmentChanged OnEquipmentEquipped;
	static FOnCharacterEquipmentChanged OnEquipmentUnequipped;
	static FOnPersistentEquipmentActivated OnPersistentEquipmentActivated;
	static FOnFoliagePickupSpawned OnFoliagePickupSpawned;

	// --- What the controller's keys ask of the character ---

	// TODO(Character): the build gun. Until a character has one, there is none to take out or put away.
	AKRBuildGun* GetBuildGun() const { return nullptr; }
	bool IsBuildGunEquipped() const { return false; }
	void ToggleBuildGun() {}
	void EquipBuildGunAndGoToMenuState() {}

	// TODO(Character): copy the settings of the best usable actor, and paste them onto it.
	virtual void ClipboardCopy() {}
	virtual void ClipboardPaste() {}

	/** The ticks for which the pause key is still ignored after a menu has closed. */
	// TODO(Character): set it when a menu closes, and count it down.
	UPROPERTY( BlueprintReadOnly, Category = "UI" )
	int32 mMenuWasDeactivatedTickDelay = 0;

	// --- Pickups ---

	/** Takes the items of a pickup. On a client, also asks the server to do so. */
	void PickUpItem( AKRItemPickup* pickup );
	/** Gives the feedback for an item that the character has picked up, from the ground or from a conveyor. */
	void OnPickUpItem();
	/** Sets the pickup that the player is holding Use on; null when he has stopped. */
	void SetPickupToCollect( AKRItemPickup* pickup );
	AKRItemPickup* GetPickupToCollect() const { return mPickupToCollect; }

	UPROPERTY( BlueprintAssignable, Category = "Pickup" )
	FOnPickupToCollectStateUpdated mOnPickupToCollectStateUpdated;

private:
	UFUNCTION( Server, Reliable )
	void Server_PickUpItem( AKRItemPickup* itemPickup );

	UKRInventoryComponentEquipment* CreateEquipmentSlot( FName name, EEquipmentSlot slot );
	/** Equips what the slots held as active when they were saved. */
	void ReEquipExistingEquipment();

	// TODO(WheeledVehicles): entering a vehicle, and replicating this.
	UPROPERTY()
	TObjectPtr<AKRDriveablePawn> mDrivenVehicle;

	bool mIsFlyingToggleable = false;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponentEquipment> mArmsEquipmentSlot;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponentEquipment> mBackEquipmentSlot;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponentEquipment> mLegsEquipmentSlot;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponentEquipment> mHeadEquipmentSlot;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponentEquipment> mBodyEquipmentSlot;

	UPROPERTY()
	TObjectPtr<UKRInventoryComponentTrash> mTrashSlot;

	UPROPERTY( VisibleAnywhere, Category = "Outline" )
	TObjectPtr<UKROutlineComponent> mOutlineComponent;

	// TODO(Character): replicating this list, so that clients equip what the server has equipped.
	UPROPERTY()
	TArray<TObjectPtr<AKREquipment>> mActiveEquipments;

	UPROPERTY()
	TObjectPtr<AKRItemPickup> mPickupToCollect;
};
