#pragma once

#include "Character/KRCameraMode.h"
#include "Equipment/KREquipmentSlot.h"
#include "GameFramework/Actor.h"
#include "Inventory/ItemAmount.h"
#include "KRDynamicStruct.h"
#include "Replication/KRReplicationDependencyActorInterface.h"
#include "Save/KRSaveInterface.h"
#include "KREquipment.generated.h"

class AKRCharacterPlayer;
class AKREquipmentChild;
class UDamageType;
class UKRInteractWidget;
struct FPlayerCustomizationData;

/** The actor of an item that a player wears or holds. It exists while the item lies in one of the player's equipment slots. */
UCLASS( Abstract )
class TESSELLARIS_API AKREquipment : public AActor, public IKRSaveInterface, public IKRReplicationDependencyActorInterface
{
	GENERATED_BODY()

public:
	AKREquipment();

	// TODO(Equipment): attaching, input, costs, the third-person child, and writing the item state back into the slot.
	virtual void Equip( AKRCharacterPlayer* character ) { mPlayerCharacter = character; }
	virtual void UnEquip() { mPlayerCharacter = nullptr; }
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	bool IsEquipped() const { return mPlayerCharacter != nullptr; }
	/** Returns the instigator if it is a player character, else null. */
	AKRCharacterPlayer* GetInstigatorCharacter() const;
	/** Returns whether the owner is a player character that is controlled on this machine. */
	bool IsLocalInstigator() const;

	/** Returns the actor that shows the equipment to the other players, or null. */
	AKREquipmentChild* GetChildEquipment() const { return mChildEquipment; }

	/** Called on every machine when the equipment's item has entered a slot. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void WasSlottedIn( AKRCharacterPlayer* holder );
	/** Called on every machine when the item has left its slot, before the equipment is destroyed. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void WasRemovedFromSlot();
	/** Restores the equipment from the state of its item, right after the spawn. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void LoadFromItemState( const FKRDynamicStruct& itemState );

	/** Shows or hides the equipment and its child. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void SetEquipmentVisibility( bool isVisible );
	/** Called before and after the character applies a new camera mode. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Equipment" )
	void OnCameraModeChanged( ECameraMode newCameraMode );
	UFUNCTION( BlueprintImplementableEvent, Category = "Equipment" )
	void OnPostCameraModeChanged( ECameraMode newCameraMode );
	// TODO(Equipment): remove the equipment's input mapping while a widget that disables it is open.
	virtual void OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added ) {}

	/** Returns what is left of the damage to the character that has this equipped. */
	virtual float AdjustDamage( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser ) { return damageAmount; }
	// TODO(Equipment): take on the player's colours, trinket and skin.
	virtual void ApplyPlayerCustomizationData( const FPlayerCustomizationData& data ) {}

	bool ShouldSave_Implementation() const override { return IsValid( GetOwner() ); }

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Equipment" )
	EEquipmentSlot mEquipmentSlot = EEquipmentSlot::ES_NONE;

	/** The items that each use costs. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Equipment" )
	TArray<FItemAmount> mCostToUse;

	/** Replaces the look-at pattern of resource nodes while this is equipped, unless it is empty. It may use {Key}, {Ore} and {Purity}. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Equipment" )
	FText mEquipmentLookAtDescOverride;

protected:
	// TODO(Equipment): spawning and replicating the child.
	UPROPERTY()
	TObjectPtr<AKREquipmentChild> mChildEquipment;

private:
	/** The character that has this equipped, or null. */
	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mPlayerCharacter;
};
