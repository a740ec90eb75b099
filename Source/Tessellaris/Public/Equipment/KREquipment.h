#pragma once

#include "CameraAnimationHandle.h"
#include "Character/KRCameraMode.h"
#include "DamageTypes/KRDamageModifier.h"
#include "Equipment/KREquipmentAnimation.h"
#include "Equipment/KREquipmentMontage.h"
#include "Equipment/KREquipmentSlot.h"
#include "Equipment/KRFirstPersonMaterials.h"
#include "GameFramework/Actor.h"
#include "Inventory/ItemAmount.h"
#include "Inventory/KRLegacyItemStateActorInterface.h"
#include "KRDynamicStruct.h"
#include "Replication/KRReplicationDependencyActorInterface.h"
#include "Save/KRSaveInterface.h"
#include "KREquipment.generated.h"

class AKRCharacterPlayer;
class AKREquipmentChild;
class AKRPlayerController;
class UAimOffsetBlendSpace;
class UAnimInstance;
class UAnimSequence;
class UCameraAnimationCameraModifier;
class UDamageType;
class UInputMappingContext;
class UKRInteractWidget;
class USkeletalMesh;
class UStaticMesh;
struct FInputActionValue;
struct FPlayerCustomizationData;

/** The actions that any equipment can have without binding input of its own. The values also serve as the bits of a mask. */
UENUM( BlueprintType )
enum class EDefaultEquipmentAction : uint8
{
	None = 0,
	PrimaryFire = 1,
	SecondaryFire = 2,
	MAX = 3 UMETA( Hidden ),
	ALL = 255,
};

UENUM( BlueprintType )
enum class EDefaultEquipmentActionEvent : uint8
{
	Pressed,
	Released,
};

/**
 * The actor of an item that a player wears or holds. It exists while the item lies in one of the player's equipment slots, and keeps its lasting
 * state in that item.
 *
 * Equip and UnEquip run on every machine. Each machine sets the instigator and attaches the actor itself, so neither is replicated. The input is
 * set up only where the owner is locally controlled. The actor ticks only while it is equipped.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKREquipment : public AActor,
									 public IKRSaveInterface,
									 public IKRReplicationDependencyActorInterface,
									 public IKRLegacyItemStateActorInterface
{
	GENERATED_BODY()

public:
	AKREquipment();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void OnRep_AttachmentReplication() override {}

	bool ShouldSave_Implementation() const override { return IsValid( GetOwner() ); }
	/** Spawns the child again, which is not saved. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override { SpawnChildEquipment(); }

	// --- KREquipment.cpp: equipping, the cost of a use, and the item state ---

	/** Returns the slot of a class of equipment; ES_NONE, with a warning, for null. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	static EEquipmentSlot GetEquipmentSlot( TSubclassOf<AKREquipment> inClass );

	/** Called on the server right after the character has spawned the equipment. */
	void OnEquipmentSpawned( AKRCharacterPlayer* character );
	/** Called on every machine when the equipment's item has entered a slot. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void WasSlottedIn( AKRCharacterPlayer* holder );
	/** Called on every machine when the item has left its slot, before the equipment is destroyed. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void WasRemovedFromSlot();

	/** Only the character calls these two, as its list of active equipment changes. */
	virtual void Equip( AKRCharacterPlayer* character );
	virtual void UnEquip();
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	bool IsEquipped() const { return mPlayerCharacter != nullptr; }
	/** Returns the instigator if it is a player character, else null. There is an instigator only while this is equipped. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	AKRCharacterPlayer* GetInstigatorCharacter() const;
	/** Returns whether the owner is a player character that is controlled on this machine. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	bool IsLocalInstigator() const;

	/** Returns the actor that follows the equipment in third person, or null. */
	AKREquipmentChild* GetChildEquipment() const { return mChildEquipment; }

	/** Returns whether the character's inventory holds mCostToUse, or the game is without costs. */
	UFUNCTION( BlueprintPure, Category = "Cost" )
	bool CanAffordUse() const;
	/**
	 * Takes mCostToUse from the character's inventory, without checking CanAffordUse. On a client, sends the request to the server. An action that
	 * runs on the owning client and on the server must charge from one side only.
	 */
	UFUNCTION( BlueprintCallable, Category = "Cost" )
	void ChargeForUse();
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_ChargeForUse();
	/** Subclasses raise this when they refuse a use for lack of items. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Cost" )
	void DidNotAffordUse();

	/** Returns the state that the equipment's item keeps. It may be empty. */
	UFUNCTION( BlueprintNativeEvent, Category = "Item State" )
	FKRDynamicStruct SaveToItemState() const;
	/** Restores the equipment from the state of its item, right after the spawn. The state may be of any structure. */
	UFUNCTION( BlueprintNativeEvent, Category = "Item State" )
	void LoadFromItemState( const FKRDynamicStruct& itemState );
	/** Writes SaveToItemState into the item that the equipment was spawned for. Does nothing on a client. */
	UFUNCTION( BlueprintCallable, Category = "Item State" )
	void FlushItemState();
	FKRDynamicStruct ConvertToItemState( TSubclassOf<UKRItemDescriptor> itemClass ) const override { return SaveToItemState(); }

	/** These three are for equipment that runs on a choice of items, such as fuels. Only such equipment may be given a type. */
	UFUNCTION( BlueprintPure, Category = "Consumables" )
	virtual void GetSupportedConsumableTypes( TArray<TSubclassOf<UKRItemDescriptor>>& out_itemDescriptors ) const {}
	UFUNCTION( BlueprintPure, Category = "Consumables" )
	virtual TSubclassOf<UKRItemDescriptor> GetSelectedConsumableType() const { return nullptr; }
	UFUNCTION( BlueprintCallable, Category = "Consumables" )
	virtual void SetSelectedConsumableType( TSubclassOf<UKRItemDescriptor> selectedConsumableType );

	// --- What the character asks of its active equipment ---

	/** Returns what is left of the damage to the character that has this equipped. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	float AdjustDamage( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	/** Like AdjustDamage, but calls the native body directly unless the content overrides the event. */
	float DispatchAdjustDamage( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	/** Returns whether the character may look at useable objects while it holds this. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	bool CanPickBestUsableActor() const;
	/** Returns the reach for using objects. It only counts where it exceeds the character's own. */
	virtual float GetCharacterUseDistanceOverride() const { return 0.f; }
	virtual void OnCharacterMovementModeChanged( EMovementMode previousMode, uint8 previousCustomMode, EMovementMode newMode, uint8 newCustomMode ) {}
	/** Stops whatever the equipment is doing, without unequipping it. This class releases the default actions whose keys are held. */
	virtual void DisableEquipment();
	/** Offers the equipment a key of the hotbar. Returns whether it has handled the key. */
	virtual bool OnShortcutPressed( int32 shortcutIndex ) { return false; }

	// --- KREquipment_Input.cpp: the input of the local player ---

	/** Returns the priority of mMappingContext, which is one above the character's contexts; 0 while not equipped. */
	int32 GetMappingContextPriority() const;
	/** Binds or unbinds mMappingContext and, with mNeedsDefaultEquipmentMappingContext, the character's contexts for equipment actions. */
	virtual void SetMappingContextApplied( bool applied );
	bool IsMappingContextApplied() const { return mIsMappingContextApplied; }
	/** Sets up or removes the input, if the character gains or loses its local player while this is equipped. */
	void SetLocalControlActive( bool active );
	/** Removes the mapping context while a widget that disables this equipment's actions is open. */
	void OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added );

	/** Raises an event for each action of the mask, whatever mDefaultEquipmentActions says. On a client, the server raises them too. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void TriggerDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent );
	UFUNCTION( Server, Reliable )
	void Server_TriggerDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent );

	// --- KREquipment_Presentation.cpp: montages, materials and colours. None of this replicates ---

	/** Shows or hides the equipment and its child. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void SetEquipmentVisibility( bool isVisible );
	/** Called before and after the character applies a new camera mode. */
	UFUNCTION( BlueprintNativeEvent, Category = "Camera" )
	void OnCameraModeChanged( ECameraMode newCameraMode );
	UFUNCTION( BlueprintNativeEvent, Category = "Camera" )
	void OnPostCameraModeChanged( ECameraMode newCameraMode );
	/** Returns ECM_None while not equipped. */
	UFUNCTION( BlueprintPure, Category = "Camera" )
	ECameraMode GetInstigatorCameraMode() const;

	/** Picks one of the allowed montages by weight and plays it. Without a candidate, out_playedMontage keeps its value. */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	void PlayWeightedEquipmentMontage( const FKRWeightedEquipmentMontageArray& montageArray, FKRWeightedEquipmentMontage& out_playedMontage );
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	void PlayEquipmentMontage( const FKREquipmentMontage& montage );
	/** Stops all montages of the equipment and of the character's main mesh, and the camera animation. */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	void StopCurrentEquipmentMontage( bool stopSounds );
	/** Posts the sound of putting the equipment away. It is posted on the character, so that it outlasts the equipment. */
	void PlayUnEquipMontage();
	/** Replaces the equipment's camera animation. Does nothing unless the local player holds this in first person. */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	void PlayCameraAnimation( UCameraAnimationSequence* cameraAnimationSequence );

	/** These return the montage for the character's current camera mode. */
	UFUNCTION( BlueprintPure, Category = "Animation" )
	UAnimMontage* GetActiveCharacterAnimMontage( const FKREquipmentMontage& montage ) const;
	UFUNCTION( BlueprintPure, Category = "Animation" )
	UAnimMontage* GetActiveCharacterAnimMontageWeighted( const FKRWeightedEquipmentMontage& montage ) const { return GetActiveCharacterAnimMontage( montage ); }
	UFUNCTION( BlueprintPure, Category = "Animation" )
	bool IsEquipmentMontageAllowed( const FKRWeightedEquipmentMontage& montage ) const;
	/** The tags let the montages of worn equipment depend on what the hands hold. An unknown tag is allowed. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Animation" )
	bool IsEquipmentMontageTagAllowed( FName montageTag ) const;
	UFUNCTION( BlueprintNativeEvent, Category = "Animation" )
	TArray<FString> GetAvailableMontageTags() const;
	/** Returns the arm animation of whatever the character holds in its hands. */
	UFUNCTION( BlueprintPure, Category = "Animation" )
	EArmEquipment GetCurrentArmEquipmentAnimation() const;
	UFUNCTION( BlueprintPure, Category = "Animation" )
	const FKRWeightedEquipmentMontage& GetPlayedEquipMontage() const { return mPickedEquipMontage; }
	/** Returns whether the player sees this class of equipment in first person for the first time. */
	UFUNCTION( BlueprintPure, Category = "Animation" )
	bool ShouldShowStinger() const { return mShowStingerOnEquip && IsInstigatorInFirstPerson(); }

	UAnimSequence* GetIdlePoseAnimation() const { return mIdlePoseAnimation; }
	UAnimSequence* GetIdlePoseAnimation3p() const { return mIdlePoseAnimation3p; }
	UAnimSequence* GetCrouchPoseAnimation3p() const { return mCrouchPoseAnimation3p; }
	UAnimSequence* GetSlidePoseAnimation3p() const { return mSlidePoseAnimation3p; }
	UAimOffsetBlendSpace* GetAttachmentIdleAO() const { return mAttachmentIdleAO; }

	/** Takes on the player's colours, trinket and skin. */
	virtual void ApplyPlayerCustomizationData( const FPlayerCustomizationData& data );
	/** Writes the primary and the secondary colour into the custom data of all primitives. The materials have no detail colour. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	void UpdatePrimitiveColors( FLinearColor primaryColor, FLinearColor secondaryColor, FLinearColor detailColor );
	/** Gives the meshes the player's skin, or else the materials for the camera mode. Does nothing on a dedicated server. */
	UFUNCTION( BlueprintCallable, Category = "Materials" )
	void UpdateMaterialsFromCameraMode();
	UFUNCTION( BlueprintCallable, Category = "Materials" )
	void AddFirstPersonComponentAndMaterialsEntry( FName componentName, const TArray<UMaterialInterface*>& materials );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Equipment" )
	EEquipmentSlot mEquipmentSlot = EEquipmentSlot::ES_NONE;

	/** The head bob while the character sprints with this equipment. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UCameraAnimationSequence> mSprintHeadBobCameraAnim;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	FKRWeightedEquipmentMontageArray mEquipMontage;

	/** Whether mStingerMontage replaces mEquipMontage when a player equips this class for the first time. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	bool mHasStingerMontage = false;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	FKRWeightedEquipmentMontageArray mStingerMontage;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	FEquipmentUnEquipMontage mUnEquipMontage;

	/** The seconds in which the montages of the equipment's own meshes blend out when they are stopped. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	float mMontageBlendOutTime = 0.f;

	/** Animates the character's first-person arms while this is equipped, if it is set. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TSubclassOf<UAnimInstance> m1PAnimClass;

	/** The socket of the character's main mesh to which the equipment is attached. */
	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	FName mAttachSocket;

	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TMap<FName, FFirstPersonMaterialArray> mComponentNameToFirstPersonMaterials;

	/** Null for equipment without a child. */
	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKREquipmentChild> mChildEquipmentClass;

	/** Whether equipping binds the keys of the default actions. Unequipping unbinds them for all equipment, so worn gear turns this off. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	bool mNeedsDefaultEquipmentMappingContext = true;

	/** The items that each use costs. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Equipment" )
	TArray<FItemAmount> mCostToUse;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Animation" )
	EArmEquipment mArmAnimation = EArmEquipment::AE_None;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Animation" )
	EBackEquipment mBackAnimation = EBackEquipment::BE_None;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContext;

	/** The mask of the default actions whose keys the equipment reacts to. */
	UPROPERTY( EditDefaultsOnly, Category = "Input", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.EDefaultEquipmentAction" ) )
	uint8 mDefaultEquipmentActions = 0;

	/** The mask of the default actions that have been pressed and not released. */
	uint8 mHeldDefaultActions = 0;

	/** The character's health component has these while this is equipped. */
	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TArray<FDamageModifier> mReceivedDamageModifiers;

	/** Replaces the look-at pattern of resource nodes while this is equipped, unless it is empty. It may use {Key}, {Ore} and {Purity}. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Equipment" )
	FText mEquipmentLookAtDescOverride;

protected:
	/** Raised on every machine: the first at the end of Equip, and the second in UnEquip while the instigator is still set. */
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void WasEquipped();
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void WasUnEquipped();
	/** Switches the tick of the actor, its animations and all its components. */
	void SetEquipmentTicks( bool ticks );
	bool IsInstigatorInFirstPerson() const { return GetInstigatorCameraMode() == ECameraMode::ECM_FirstPerson; }

	/** Creates the input component and binds the default actions. Subclasses call this first, and then add their own bindings. */
	virtual void AddEquipmentActionBindings();
	/** Destroys the input component with all its bindings. */
	void ClearEquipmentActionBindings();
	void Input_DefaultPrimaryFire( const FInputActionValue& actionValue );
	void Input_DefaultSecondaryFire( const FInputActionValue& actionValue );
	/** These two are called in this order for each default action, on the owning client and on the server. */
	virtual void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) {}
	UFUNCTION( BlueprintImplementableEvent, Category = "Input" )
	void DoHandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent );
	/** Stops the equipment when the character goes limp, and removes the mapping context until he gets up. */
	UFUNCTION()
	virtual void OnCharacterRagdollStateChanged( bool isRagdolled );

	/** Asks the content to hang the player's trinket on the equipment. */
	UFUNCTION( BlueprintNativeEvent, Category = "Customization" )
	void SetupTrinketMeshes(
		bool isLocalInstigator, USkeletalMesh* trinketChainMesh, FName trinketChainSocketName, UStaticMesh* trinketMesh, FName trinketSocketName );

	UPROPERTY( ReplicatedUsing=OnChildEquipmentReplicated )
	TObjectPtr<AKREquipmentChild> mChildEquipment;

	UPROPERTY( Transient )
	FKRWeightedEquipmentMontage mPickedEquipMontage;

	/** The poses and the aim offset that the character's animation uses with this equipment. */
	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimSequence> mIdlePoseAnimation;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimSequence> mIdlePoseAnimation3p;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimSequence> mCrouchPoseAnimation3p;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAnimSequence> mSlidePoseAnimation3p;

	UPROPERTY( EditDefaultsOnly, Category = "Animation" )
	TObjectPtr<UAimOffsetBlendSpace> mAttachmentIdleAO;

	/** The character that has this equipped, or null. */
	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mPlayerCharacter;

	/** Whether the last Equip was the player's first for this class. */
	bool mShowStingerOnEquip = false;

private:
	void SpawnChildEquipment();
	UFUNCTION()
	void OnChildEquipmentReplicated();
	void AttachToMainMesh( const AKRCharacterPlayer& character );
	void OnDefaultActionInput( EDefaultEquipmentAction action, const FInputActionValue& actionValue );
	/** Returns the controller of the local player who holds this, also while it has left the character for a vehicle. */
	AKRPlayerController* FindMappingContextController() const;
	UCameraAnimationCameraModifier* FindCameraAnimationModifier() const;

	/** The materials that the meshes had before they first got their first-person materials. */
	UPROPERTY( Transient )
	TMap<FName, FFirstPersonMaterialArray> mSwappedOutThirdPersonMaterials;

	/** The controller that has mMappingContext bound. A client may have lost the character's controller by the time it unequips. */
	TWeakObjectPtr<AKRPlayerController> mMappingContextController;
	FCameraAnimationHandle mCameraAnimationHandle;
	bool mIsMappingContextApplied = false;
	bool mIsLocalControlActive = false;
	bool mHasScriptAdjustDamage = false;
};
