#pragma once

#include "CameraAnimationHandle.h"
#include "Character/KRActorPlayerPerceptionInfo.h"
#include "Character/KRCameraMode.h"
#include "Character/KRCharacterBase.h"
#include "Character/KRPipeHyperTravel.h"
#include "Character/KRPlayerMappingContext.h"
#include "Character/KRPlayerPortalData.h"
#include "Character/KRUseableInterface.h"
#include "Creature/KRCreatureState.h"
#include "Curves/CurveFloat.h"
#include "Equipment/KREquipmentSlot.h"
#include "Input/KRDisabledInputGate.h"
#include "Player/KRCinematicPlayerSettings.h"
#include "Player/KRInventoryToRespawnWith.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "Player/KRPlayerRules.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "UI/KRCrosshairState.h"
#include "World/KRRadiationInterface.h"
#include "KRCharacterPlayer.generated.h"

class AKRBoomBoxPlayer;
class AKRBuildGun;
class AKRBuildable;
class AKRBuildablePortalBase;
class AKRBuildableRailroadSwitchControl;
class AKRCharacterPlayer;
class AKRCreature;
class AKRCreatureController;
class AKRDriveablePawn;
class AKREquipment;
class AKRFoliagePickup;
class AKRItemPickup;
class AKRPlayerController;
class AKRPlayerState;
class AKRResourceMiner;
class AKRResourceScanner;
class AKRStartingPod;
class IKRReplicationDependencyActorInterface;
class UAkAudioEvent;
class UAkComponent;
class UAnimInstance;
class UCameraAnimationCameraModifier;
class UCameraAnimationSequence;
class UCameraComponent;
class UKRCharacterMovementComponent;
class UKRCineCameraComponent;
class UKRCustomizationRecipe;
class UKREmote;
class UKREquipmentDescriptor;
class UKRGameUI;
class UKRInteractWidget;
class UKRInventoryComponent;
class UKRInventoryComponentEquipment;
class UKRInventoryComponentTrash;
class UKRLadderComponent;
class UKRNoise;
class UKROutlineComponent;
class UKRPlayerCinematicDriver;
class UKRRecipe;
class UMaterialInstanceDynamic;
class UPostProcessComponent;
class USpotLightComponent;
class USpringArmComponent;
class UStaticMeshComponent;
class UUserWidget;
class UWidgetComponent;
struct FInputActionInstance;
struct FInputActionValue;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPickupToCollectStateUpdated, bool, isCollecting );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnCameraModeModeChanged, ECameraMode, newMode );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPendingJunctionOutputChanged, FKRPipeHyperConnectionHistoryEntry, newEntry );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPendingJunctionStateChanged, FKRPendingHyperJunctionInfo, junctionInfo );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnPlayerPortalStateChanged, FKRPlayerPortalData, portalData );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnActiveEquipmentChangedInSlot, EEquipmentSlot, slot );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnBestUseableActorUpdated, bool, isValid, AActor*, bestUseableActor );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnActiveMenuUpdated, bool, isMenuActive );
DECLARE_DYNAMIC_DELEGATE_RetVal( bool, FCanPickBestUsableActorDelegate );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnDeathGameUI );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnReviveStarted, bool, isReviver );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnReviveEnded, bool, isCompleted );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnActorPerceptionInfoChanged, const FKRActorPlayerPerceptionInfo&, info );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnCreaturePerceptionStateChanged, const FKRActorPlayerPerceptionInfo&, info, ECreatureState, newState );
DECLARE_MULTICAST_DELEGATE_ThreeParams(
	FOnDeathCrateSpawned, EPlayerKeepInventoryMode, FInventoryToRespawnWith& /*kept*/, TArray<FInventoryStack>& /*dropped*/ );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnCharacterEquipmentChanged, AKRCharacterPlayer*, AKREquipment* );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnPersistentEquipmentActivated, AKRCharacterPlayer*, IKRReplicationDependencyActorInterface* );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnFoliagePickupSpawned, AKRCharacterPlayer*, AKRFoliagePickup* );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnPlayerInputInitialized, AKRCharacterPlayer*, UInputComponent* );
DECLARE_MULTICAST_DELEGATE_OneParam( FOnPlayerInputDestroyed, AKRCharacterPlayer* );

/** A player's body. It stays in the world when the player leaves. */
UCLASS( config = Game )
class TESSELLARIS_API AKRCharacterPlayer : public AKRCharacterBase,
										   public IKRUseableInterface,
										   public IKRRadiationInterface,
										   public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRCharacterPlayer( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void PostActorCreated() override;
	void PostInitializeComponents() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	void Tick( float deltaSeconds ) override;
	void PossessedBy( AController* newController ) override;
	void Restart() override;
	void PawnClientRestart() override;
	void PostNetReceiveRole() override;
	void UnPossessed() override;
	/** Kills the character, whose belongings then get into a crate on the ground. */
	void FellOutOfWorld( const UDamageType& damageType ) override;
	UNetConnection* GetNetConnection() const override;
	void OnRep_Controller() override;
	void OnRep_PlayerState() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	/** Turns a body that was saved dead into a crate. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	UFUNCTION( BlueprintPure, Category = "Controller" )
	AKRPlayerController* GetKRPlayerController() const;

	/** Returns the component that outlines what the player looks at. It only works on the machine that controls the character. */
	UFUNCTION( BlueprintPure, Category = "Outline" )
	UKROutlineComponent* GetOutline() const { return mOutlineComponent; }

	// --- KRCharacterPlayer_Driving.cpp: the vehicle that the character sits in ---

	/** Returns the vehicle that the character sits in, or null. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	AKRDriveablePawn* GetDrivenVehicle() const { return mDrivenVehicle; }
	/** Puts the body into a vehicle's seat, without collision or movement. Runs on every machine; to enter, call the vehicle's DriverEnter. */
	void StartDriving( AKRDriveablePawn* vehicle );
	/** Gives the body its collision and movement back. The vehicle may be null. */
	void StopDriving( AKRDriveablePawn* vehicle );

	/** Set on the player's own machine from his use of a vehicle until the server has seated him. */
	bool mIsCurrentlyTryingToEnterVehicle = false;

private:
	friend class AKRDriveablePawn;

	/** The vehicle whose seat the body has taken on this machine. Stays set until StopDriving, even if the vehicle is gone by then. */
	TOptional<TWeakObjectPtr<AKRDriveablePawn>> mSeat;

	/** Returns whether this client has its player's body back, but has not heard yet that the body has left the seat. */
	bool IsStillSeatedOnClient() const { return !HasAuthority() && mSeat; }
	/** Takes the seat in which the body was saved, or in which a client has received it. */
	void ResumeDriving();
	UFUNCTION()
	void OnRep_DrivenVehicle( AKRDriveablePawn* previousVehicle );

	UPROPERTY( ReplicatedUsing=OnRep_DrivenVehicle )
	TObjectPtr<AKRDriveablePawn> mDrivenVehicle;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRDriveablePawn> mSavedDrivenVehicle;

	/** The vehicle that the owning client starts to drive as soon as the character has begun play there. */
	UPROPERTY( Replicated )
	TObjectPtr<AKRDriveablePawn> mWaitingClientAttachDrivable;

	// --- KRCharacterPlayer.cpp: the owning player, and the inventories ---

public:
	bool ShouldSave_Implementation() const override;

	/** Follows the player's flight mode rule. Turning it off ends a flight. */
	void SetIsFlyingToggleable( bool enabled );
	bool IsFlyingToggleable() const { return mIsFlyingToggleable; }

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponent* GetInventory() const { return mInventory; }
	/** Returns the slots whose items wait to be uploaded to central storage. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponent* GetUploadInventory() const { return mUploadInventory; }
	/** Returns the place in front of the player at which items are dropped that do not fit the inventory. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	FVector GetInventoryDropLocation() const { return GetActorLocation() + GetActorForwardVector() * 100.0; }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponentTrash* GetTrashSlot() const { return mTrashSlot; }
	/** Returns the inventory for a kind of equipment; null for ES_NONE. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponentEquipment* GetEquipmentSlot( EEquipmentSlot slot ) const;

	/** Tells the game state that the character's player has joined or returned, and tries again in each tick until there is one. Server only. */
	void NotifyGameStatePlayerAdded();

private:
	UKRInventoryComponentEquipment* CreateEquipmentSlot( FName name, EEquipmentSlot slot );

	/** Unlike HasAuthority, this stays false on a client after the body has been torn off. */
	bool IsOnServer() const { return HasAuthority() && GetNetMode() != NM_Client; }
	/** Gives a body that replaces a dead one its reduced health, and its protection from damage. */
	void TakeOverRespawnFromDeath();
	/** Makes the character follow the input gate of its controller, and of no other. */
	void FollowInputGateOf( AKRPlayerController* playerController );
	UFUNCTION()
	void OnUserSettingsUpdated( FString updatedCvar );
	void OnRep_IsPossessed() override;

	TWeakObjectPtr<AKRPlayerController> mInputGateController;
	bool mIsFlyingToggleable = false;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mUploadInventory;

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

	// --- KRCharacterPlayer_Control.cpp: what the activities of the body take from its player, and give back ---

public:
	/**
	 * Gives the player the keys and the camera that fit what his body is doing. All of it is derived from the state of the body and its controller, so it
	 * does not matter in which order a client learns of them. Call this after each change; a second call does nothing.
	 */
	void UpdatePlayerControl();
	/** Returns whether the body follows its player's keys. It does not while it is limp or travels through a portal. */
	bool IsUnderControl() const { return !IsRagdolled() && !mPortalData.Valid; }

private:
	/** Returns the groups of handlers that the player can use now. */
	EActionsToBind GetAvailableActions() const;
	/** Ends what the held keys have begun. Their release would not reach the body any more. */
	void ReleaseHeldActions();

	// --- KRCharacterPlayer_Equipment.cpp: what is equipped, overrides, holstering, and the flashlight. The server decides, and clients follow ---

public:
	/** Returns the equipment that a slot shows, also while it is put away for swimming: its override, or else its active equipment. May be null. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	AKREquipment* GetEquipmentInSlot( EEquipmentSlot slot ) const;
	/** Returns the item of a slot's active stack; an empty item if there is none. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	FInventoryItem GetActiveEquipmentItem( EEquipmentSlot slot ) const;
	/** Returns all that is equipped, in the order in which it was equipped. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	TArray<AKREquipment*> GetActiveEquipments() const;
	/** Returns the miner in the hands, or else the first in the hand slots, or else the one that every player has. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	AKRResourceMiner* GetActiveResourceMiner() const;

	/** Returns null if the class cannot be spawned, or if its content destroys the equipment at once. */
	AKREquipment* SpawnEquipment( const TSubclassOf<AKREquipment>& equipmentClass, AActor* owner );
	void EquipEquipment( AKREquipment* equipment );
	void UnequipEquipment( AKREquipment* equipment );
	void UnEquipAllEquipment();
	/** Shows an equipment in place of the active one of its slot, on every machine, until the override is cleared. */
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void SetOverrideEquipment( AKREquipment* equipment ) { Server_SetOverrideEquipment( equipment ); }
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void ClearOverrideEquipment( AKREquipment* equipment ) { Server_ClearOverrideEquipment( equipment ); }

	/** These four ignore equipment that this character does not own. */
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_EquipEquipment( AKREquipment* newEquipment );
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_UnequipEquipment( AKREquipment* newEquipment );
	UFUNCTION( Server, Reliable )
	void Server_SetOverrideEquipment( AKREquipment* equipment );
	UFUNCTION( Server, Reliable )
	void Server_ClearOverrideEquipment( AKREquipment* equipment );

	/** Empties the hands and remembers their slot, or takes that slot's equipment out again. On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void ToggleEquipment();
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	bool HasHolsteredEquipment() const;
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	int32 GetHolsteredEquipmentIndex() const { return mHolsteredEquipmentIndex; }
	/** Lets the holstered equipment be found again after the hand slots have been sorted. Each slot now has the stack of the slot that sources names. */
	void OnHandSlotsReordered( const TArray<int32>& sources );
	/** Puts the hand equipment away in water and in tubes, and takes it out again afterwards. Server only. */
	void UpdateHandEquipment();
	/** Takes the next hand equipment in a direction, or the holstered one. Does nothing during a fall. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void DoCycleEquipment( int32 dir );
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_CycleHandEquipmentPressed( int32 dir );

	/** On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Flashlight" )
	void ToggleFlashlight();
	/** Like ToggleFlashlight, but the input gate may refuse to switch the light on. */
	void HandleFlashlightToggle();
	UFUNCTION( BlueprintPure, Category = "Flashlight" )
	bool IsFlashlightOn() const { return mIsFlashlightOn; }

	/** Announces the actors that replicate along with the character for as long as it lives. The replication graph calls this for each new character. */
	void RegisterPersistentEquipmentReplicationDependencies();

	/** These are broadcast for the characters of all worlds. They tell the replication graph which actors replicate along with a character. */
	static FOnCharacterEquipmentChanged OnEquipmentEquipped;
	static FOnCharacterEquipmentChanged OnEquipmentUnequipped;
	static FOnPersistentEquipmentActivated OnPersistentEquipmentActivated;
	static FOnFoliagePickupSpawned OnFoliagePickupSpawned;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Flashlight" )
	void NotifyOnToggleFlashlight();

private:
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_SetOverrideEquipment( AKREquipment* equipment );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_ClearOverrideEquipment( AKREquipment* equipment );
	UFUNCTION( Server, Reliable )
	void Server_ToggleEquipment();
	UFUNCTION( Server, Reliable )
	void Server_SetFlashlightState( bool isFlashlightOn );
	/** Brings what a client has equipped in line with the server's list. */
	UFUNCTION()
	void OnRep_ActiveEquipments();

	TArray<UKRInventoryComponentEquipment*, TInlineAllocator<5>> GetEquipmentSlots() const;
	/** Equips the resource scanner and what the slots hold as active. */
	void ReEquipExistingEquipment();
	bool IsActiveEquipment( AKREquipment* equipment ) const;
	/** Returns whether the equipment is dying or belongs to somebody else; false for null. */
	bool IsForeignEquipment( const AKREquipment* equipment ) const;
	/** Returns the slot for the equipment's class. Returns null, and logs a warning for the operation, if there is none. */
	UKRInventoryComponentEquipment* FindSlotToOverride( const AKREquipment* equipment, const TCHAR* operation ) const;
	void UpdateFlashlights();

	UPROPERTY( ReplicatedUsing=OnRep_ActiveEquipments )
	TArray<TObjectPtr<AKREquipment>> mActiveEquipments;

	/** The entries of mActiveEquipments that this machine has acted on. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKREquipment>> mClientActiveEquipments;

	/** The hand slot that was active when the hands were emptied, or -1. */
	UPROPERTY( SaveGame, Replicated )
	int32 mHolsteredEquipmentIndex = INDEX_NONE;

	UPROPERTY( SaveGame, Replicated )
	bool mIsFlashlightOn = false;

	UPROPERTY( VisibleAnywhere, Category = "Flashlight" )
	TObjectPtr<USpotLightComponent> mFirstPersonFlashlight;

	UPROPERTY( VisibleAnywhere, Category = "Flashlight" )
	TObjectPtr<USpotLightComponent> mThirdPersonFlashlight;

	/** Executed with every equipment that SpawnEquipment creates. It is only bound while a music player is picked up. */
	TDelegate<void( AKREquipment* )> mOnEquipmentSpawnedHook;

	// --- KRCharacterPlayer_BuildGun.cpp: the keys of the build gun. A key that the gate refuses does nothing ---

public:
	/** Returns null on the clients of other players. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	AKRBuildGun* GetBuildGun() const { return mBuildGun; }
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	bool IsBuildGunEquipped() const;
	/** These return whether the input gate allows the action, and the character is alive and on foot. Painting must also be unlocked. */
	bool CanEquipBuildGun() const { return IsBuildGunAllowed( false ); }
	bool CanEquipBuildGunForDismantle() const { return IsBuildGunAllowed( true ); }
	bool CanEquipBuildGunForPaint() const;

	/** These open a section of the build gun's menu, or put the gun away if it is already in that section or its state. */
	void ToggleBuildGun();
	void ToggleBuildGunPaint();
	/** These take the build gun out for a job, or put it away if it is already doing that job. */
	void HotKeyDismantle();
	void HotKeyRecipe( TSubclassOf<UKRRecipe> recipe );
	void HotKeyPaint( TSubclassOf<UKRCustomizationRecipe> customizationRecipe );
	/** The name is compared without regard to case. */
	void HotKeyBlueprint( const FString& blueprintName );
	/** Opens the build menu without asking the gate. */
	void EquipBuildGunAndGoToMenuState();
	/** Puts the build gun away. Returns whether it was equipped. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun" )
	bool UnequipBuildGun();

private:
	bool IsBuildGunAllowed( bool forDismantle ) const;
	/** Returns the crosshair for building or dismantling; unset while the gun does neither. */
	TOptional<ECrosshairState> GetBuildGunCrosshairState() const;

	// --- KRCharacterPlayer_Use.cpp: what the player looks at, and using it. The server and the owning client each choose for themselves ---

public:
	/** Returns the actor that the use key would act on, or null. */
	UFUNCTION( BlueprintPure, Category = "Use" )
	AActor* GetBestUsableActor() const { return mBestUsableActor; }
	/** Stops looking at and using the previous actor, and starts looking at the new one. */
	void SetBestUsableActor( AActor* newBestUsableActor );
	/** Traces along the view, chooses the best usable actor, and has it update the use state. */
	void UpdateBestUsableActor();
	UFUNCTION( BlueprintPure, Category = "Use" )
	bool CanPickBestUsableActor() const;
	/** Returns the length of the trace, which starts at the camera. */
	UFUNCTION( BlueprintPure, Category = "Use" )
	float GetUseDistance() const;
	const FUseState& GetCachedUseState() const { return mCachedUseState; }
	/** Returns the last description of the best usable actor. Only the machine of the player fetches it. */
	const FText& GetCachedLookAtDescription() const { return mCachedLookAtDescription; }
	UFUNCTION( BlueprintCallable, Category = "Use" )
	void TriggerBestUsableActorDelegate();

	/** These start and stop using the best usable actor, on this machine only. An equipped build gun blocks the start, but not the stop. */
	void OnUse();
	void OnUseStop();
	/** Returns false while the character is ragdolled or in a hypertube. */
	UFUNCTION( BlueprintPure, Category = "Use" )
	bool CanInteractWithEnvironment() const;
	/** Returns whether the hit is on an instance of foliage that holds resources. */
	UFUNCTION( BlueprintPure, Category = "Use" )
	bool CanBePickedUp( const FHitResult& hitResult ) const;

	UFUNCTION( BlueprintPure, Category = "HUD" )
	ECrosshairState GetActiveCrosshairState() const;
	/** Has the HUD of a local player ask for the crosshair's state again. */
	UFUNCTION( BlueprintCallable, Category = "HUD" )
	void UpdateHUDCrosshair();

	/** Broadcast when the best usable actor or its description changes. */
	UPROPERTY( BlueprintAssignable, Category = "Use" )
	FOnBestUseableActorUpdated mOnBestUseableActorUpdated;

	/** No actor is chosen while any of these returns false. */
	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	TArray<FCanPickBestUsableActorDelegate> mCanPickBestUsableActorDelegate;

protected:
	/** Only content writes this. */
	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	FUseState mOldCachedUseState;

private:
	friend class FUseSearch;

	/** These carry no target: the server acts on its own best usable actor. */
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_OnUse();
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_OnUseReleased();

	/** Fetches the description of the best usable actor, and returns whether it has changed. */
	bool RefreshLookAtDescription();
	bool CanUseBestUsableActor() const;
	bool IsTravellingInHyperTube() const;

	/** The reach of a player on foot and in first person. */
	UPROPERTY( EditDefaultsOnly, Category = "Use" )
	float mUseDistance = 450.f;

	UPROPERTY( Transient )
	TObjectPtr<AActor> mBestUsableActor;

	/** Whether the best usable actor was told that it is looked at, which only happens on the machine of the player. */
	bool mHasStartedLooking = false;

	UPROPERTY( Transient )
	FUseState mCachedUseState;

	/** The state before this tick's update. */
	UPROPERTY( Transient )
	FUseState mPreviousCachedUseState;

	FText mCachedLookAtDescription;

	// --- KRCharacterPlayer_Pickups.cpp: picking things up, and uploading to central storage ---

public:
	/** Takes the items of a pickup. On a client, also asks the server to do so. */
	void PickUpItem( AKRItemPickup* pickup );
	/** Takes a music player that has been put down: into a free hand slot, or else into the inventory. On a client, sends the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Pickup" )
	void PickUpBoomBox( AKRBoomBoxPlayer* boomBox );
	/** Gives the feedback for an item that the character has picked up, from the ground or from a conveyor. */
	void OnPickUpItem();
	/** Sets the pickup that the player is holding Use on; null when he has stopped. */
	void SetPickupToCollect( AKRItemPickup* pickup );
	AKRItemPickup* GetPickupToCollect() const { return mPickupToCollect; }
	/** Returns how far the collection of that pickup has come, from 0 to 1; 0 without one. */
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	float GetPickupProgress() const;

	UFUNCTION( BlueprintPure, Category = "Upload" )
	bool IsUploadingToCentralStorage() const { return mUploadTimer != UploadTimerIdle; }
	/** Returns how far the upload of the next item has come, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Upload" )
	float GetCentralStorageUploadProgress() const;
	UFUNCTION( BlueprintPure, Category = "Upload" )
	bool IsUploadInventoryEmpty() const;
	/** Returns whether central storage accepts any of the items that wait for it. */
	bool CanUploadItem() const;

	UPROPERTY( BlueprintAssignable, Category = "Pickup" )
	FOnPickupToCollectStateUpdated mOnPickupToCollectStateUpdated;

private:
	static constexpr float UploadTimerIdle = -1.f;

	UFUNCTION( Server, Reliable, WithValidation )
	void Server_PickUpItem( AKRItemPickup* itemPickup );
	UFUNCTION( Server, Reliable )
	void Server_PickUpBoomBoxPlayer( AKRBoomBoxPlayer* boomBox );
	UFUNCTION()
	void OnRep_PickupCounter();
	UFUNCTION( BlueprintImplementableEvent, Category = "Pickup" )
	void PlayPickupEffects();

	/** Moves at most one item, and keeps the rest of the time for the next. */
	void TickUploadTimer( float deltaSeconds );
	/** Moves one item of the first stack that central storage accepts. Returns whether there was one. */
	bool TryUploadItem();

	UPROPERTY()
	TObjectPtr<AKRItemPickup> mPickupToCollect;

	/** The server raises this for each pickup, so that other clients play the effects. It wraps around. */
	UPROPERTY( ReplicatedUsing=OnRep_PickupCounter )
	int8 mPickupCounter = 0;

	// --- KRCharacterPlayer_Input.cpp: the mapping contexts and the handlers of the keys, on the player's own machine ---

public:
	void SetupPlayerInputComponent( UInputComponent* playerInputComponent ) override;
	void DestroyPlayerInputComponent() override;
	/** Binds the handlers of those groups that are not bound yet. */
	void BindActions( EActionsToBind actionsToBind );
	void UnbindActions();

	/** Binds or unbinds the mapping contexts of the categories in a mask. Those for cheats are left alone. */
	void SetMappingContextEnabled( EPlayerMappingContextCategory contextMask, bool enabled );
	void SetMappingContextEnabled( int32 contextMask, bool enabled )
	{
		SetMappingContextEnabled( EPlayerMappingContextCategory( uint8( contextMask ) ), enabled );
	}
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetMappingContextBound( UInputMappingContext* context, bool bind, int32 priority );
	int32 GetMappingContextPriority() const { return 0; }

	/** Tells the character that a menu has taken over the input or given it back. The gamepad's default keys are unbound in between. */
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetMenuActive( bool active, UUserWidget* menuWidget );
	/** Returns the unit direction that the player points at on a radial menu, or zero. */
	FVector2f GetRadialMenuDirection() const { return mRadialMenuDirection; }

	/** These are broadcast for the characters of all worlds. */
	static FOnPlayerInputInitialized OnPlayerInputInitialized;
	static FOnPlayerInputDestroyed OnPlayerInputDestroyed;

	UPROPERTY( BlueprintAssignable, Category = "UI" )
	FOnActiveMenuUpdated mOnActiveMenuUpdated;

	/** The ticks for which the pause key is still ignored after a menu has closed. */
	UPROPERTY( BlueprintReadOnly, Category = "UI" )
	int32 mMenuWasDeactivatedTickDelay = 0;

protected:
	void Native_OnLocallyPossessedChanged( bool isLocallyPossessed ) override;

	/** The content opens and closes these three screens. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void NotifyOnToggleInventory();
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void NotifyOnToggleCodex();
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void NotifyOnToggleQuickSearch();

private:
	/** A handler that is also bound to Completed sees the release as a zero value. */
	void Input_MoveAxis( const FInputActionValue& actionValue );
	void Input_Jump( const FInputActionValue& actionValue );
	void Input_Sprint( const FInputActionValue& actionValue );
	void Input_Crouch( const FInputActionValue& actionValue );
	void Input_RadialMenuDirectionAxis( const FInputActionValue& actionValue );
	void Input_RadialMenuDirectionCursor( const FInputActionValue& actionValue );
	void Input_LookAxis( const FInputActionValue& actionValue );
	void Input_TurnAxis( const FInputActionValue& actionValue );
	void Input_Use( const FInputActionValue& actionValue );
	void Input_CloseBuildGunMenu( const FInputActionValue& actionValue );
	void Input_ToggleBuildGunBuild( const FInputActionValue& actionValue ) { ToggleBuildGun(); }
	void Input_ToggleBuildGunDismantle( const FInputActionValue& actionValue ) { HotKeyDismantle(); }
	void Input_ToggleBuildGunPaint( const FInputActionValue& actionValue ) { ToggleBuildGunPaint(); }
	void Input_CycleNextEquipment( const FInputActionInstance& actionInstance );
	void Input_CycleEquipmentAxis( const FInputActionValue& actionValue );
	void Input_Holster( const FInputActionValue& actionValue );
	void Input_EmoteWheel( const FInputActionValue& actionValue );
	void Input_SampleBuilding( const FInputActionValue& actionValue );
	void Input_ToggleInventory( const FInputActionValue& actionValue );
	void Input_ToggleCodex( const FInputActionValue& actionValue );
	void Input_ToggleQuickSearch( const FInputActionValue& actionValue );
	void Input_ToggleFlashlight( const FInputActionValue& actionValue );
	void Input_ToggleFly( const FInputActionValue& actionValue );
	/** Ghost flight, teleporting and the speed of flight have no effect. */
	void Input_ToggleGhostFly( const FInputActionValue& actionValue ) {}
	void Input_Teleport( const FInputActionValue& actionValue ) {}
	UFUNCTION( Server, Reliable )
	void Server_UpdateFlySpeedMultiplier( float newFlySpeedMultiplier );

	/** Has the server cycle the hands. The user's setting may reverse the direction. */
	void RequestCycleEquipment( int32 direction );
	/** Returns the input gate of the controller; one that disables nothing without a player controller. */
	FDisabledInputGate GetDisabledInputGate() const;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TArray<FPlayerMappingContext> mMappingContexts;

	/** Two presses of the jump key within so many seconds start or end a flight. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	float mFlyToggleTime = 0.2f;

	/** The menu that has the input, or null. */
	UPROPERTY( Transient )
	TObjectPtr<UUserWidget> mActiveMenu;

	/** The controller on which the mapping contexts were bound when the character was locally possessed. */
	TWeakObjectPtr<AKRPlayerController> mLastLocalController;
	EActionsToBind mBoundActionCategories = EActionsToBind::None;
	FVector2f mRadialMenuDirection = FVector2f::ZeroVector;
	TOptional<double> mLastJumpPressTime;

	// --- KRCharacterPlayer_Actions.cpp: emotes, the clipboard, lights and railroad switches ---

public:
	/** Returns the game UI of the player, also while he drives; null on any other machine. */
	UFUNCTION( BlueprintPure, Category = "UI" )
	UKRGameUI* GetGameUI() const;

	/** Plays an emote here at once, and through the server on all other machines. A null or abstract class is ignored. */
	UFUNCTION( BlueprintCallable, Category = "Emote" )
	void PlayEmote( TSubclassOf<UKREmote> emote );
	UFUNCTION( Server, Reliable )
	void Server_PlayEmote( TSubclassOf<UKREmote> emote, int32 randomInteger );
	/** Returns the emote that was played last, or null. */
	UKREmote* GetCurrentEmote() const { return mCurrentEmote; }
	/** Replaces the sound of the last emote. A null event changes nothing. */
	void PlayEmoteSFX( UAkAudioEvent* event );
	UFUNCTION( BlueprintPure, Category = "Emote" )
	USkeletalMeshComponent* GetEmoteSkelMeshComp() const { return mEmoteSkelMeshComp; }
	/** Removes the prop of an emote after so many seconds. */
	UFUNCTION( BlueprintCallable, Category = "Emote" )
	void ClearEmoteSkelMeshComp( float delay );
	/** Returns the emote wheel while it is open. */
	UFUNCTION( BlueprintPure, Category = "Emote" )
	UKRInteractWidget* GetEmoteMenu() const { return mEmoteMenuWidget; }

	/** These copy the settings of the best usable actor to the player's clipboard, and paste them onto it. */
	virtual void ClipboardCopy();
	virtual void ClipboardPaste();

	/** Switches every light around the character on or off, after a delay of up to 60 seconds. Does nothing for a longer one, or if a value is not finite. */
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Lights" )
	void Server_ToggleLightsInRadius( float inRadius, float inDelay );
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_ToggleSwitchControl( AKRBuildableRailroadSwitchControl* switchControl );

private:
	/** Is skipped by the player's own machine, which has played the emote already. */
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_PlayEmote( TSubclassOf<UKREmote> emote, int32 randomInteger );
	void StartEmote( TSubclassOf<UKREmote> emote, int32 randomInteger );
	void OpenEmoteWheel();
	void ToggleLightsInRadius( float radius );

	/** Shows the prop of an emote. */
	UPROPERTY( VisibleAnywhere, Category = "Emote" )
	TObjectPtr<USkeletalMeshComponent> mEmoteSkelMeshComp;

	UPROPERTY( Transient )
	TObjectPtr<UKREmote> mCurrentEmote;

	UPROPERTY( Transient )
	TObjectPtr<UAkComponent> mCurrentEmoteSFX;

	UPROPERTY( Transient )
	TObjectPtr<UKRInteractWidget> mEmoteMenuWidget;

	// --- KRCharacterPlayer_Camera.cpp: the view, the two meshes, and cinematics. No machine replicates any of this. ---

public:
	/** Also true while the character drives a locally controlled vehicle, and on the server while a cinematic drives it. */
	bool IsLocallyControlled() const override;

	UFUNCTION( BlueprintPure, Category = "Camera" )
	ECameraMode GetCameraMode() const { return mCurrentCameraMode; }
	/** Differs from the current mode only while the boom pulls in towards first person. */
	UFUNCTION( BlueprintPure, Category = "Camera" )
	ECameraMode GetTargetCameraMode() const { return mTargetCameraMode; }
	UFUNCTION( BlueprintPure, Category = "Camera" )
	bool IsFirstPerson() const { return mCurrentCameraMode == ECameraMode::ECM_FirstPerson; }
	/** Switches the mode at once. First person is refused unless the character is locally controlled or driven by a cinematic. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void SetCameraMode( ECameraMode newCameraMode );
	/** Heads for a mode without changing the preference: at once for third person, and for first person when the boom has pulled in. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void TransitionToCameraMode( ECameraMode newCameraMode );
	/** Heads for the other mode and makes it the preferred one. Needs mAllowCameraToggling or force. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void ToggleCameraMode( bool force = false );
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void UsePreferredCameraMode() { SetCameraMode( mPlayerPreferredCameraMode ); }
	void InitializePreferredCameraMode();
	/** Moves the boom and the field of view towards their targets, and finishes a transition. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void CameraTick( float deltaSeconds );

	UFUNCTION( BlueprintPure, Category = "Camera" )
	USkeletalMeshComponent* GetMesh1P() const { return GetMesh(); }
	USkeletalMeshComponent* GetMesh3P() const override { return mMesh3P; }
	USkeletalMeshComponent* Get3PMesh() const { return mMesh3P; }
	/** Returns the arms in first person, and otherwise the body. */
	USkeletalMeshComponent* GetMainMesh() const override { return IsFirstPerson() ? GetMesh1P() : GetMesh3P(); }
	UFUNCTION( BlueprintPure, Category = "Camera" )
	UCameraComponent* GetCameraComponent() const { return mCameraComponent; }
	UFUNCTION( BlueprintPure, Category = "Camera" )
	USpringArmComponent* GetSpringArmComponent() const { return mSpringArmComponent; }
	UFUNCTION( BlueprintPure, Category = "Camera" )
	UKRCineCameraComponent* GetCinematicCameraComponent() const { return mCinematicCameraComponent; }
	UFUNCTION( BlueprintPure, Category = "Camera" )
	FVector GetCameraComponentWorldLocation() const;
	UFUNCTION( BlueprintPure, Category = "Camera" )
	FVector GetCameraComponentForwardVector() const;
	void ActivateCameraComponents();
	void DeactivateCameraComponents();

	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void SetPlayerVisibility( bool isVisible );
	/** Hides or shows the character and its equipment, as ShouldShowPlayer and ShouldShowEquipment say. */
	UFUNCTION( BlueprintNativeEvent, Category = "Camera" )
	void UpdatePlayerVisibility();
	UFUNCTION( BlueprintNativeEvent, Category = "Camera" )
	bool ShouldShowPlayer() const;
	UFUNCTION( BlueprintNativeEvent, Category = "Camera" )
	bool ShouldShowEquipment( AKREquipment* equipment ) const;
	void UpdateEquipmentVisibility();

	/** Lets the player at the server's own machine look through this character, unless somebody else possesses it. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void SetAsCurrentViewTarget();
	FRotator GetViewRotation() const override;
	/** Returns the location of the player's camera, also on the server. */
	FVector GetPawnViewLocation() const override;
	/** These turn the view by a share of the base rates. */
	void TurnAtRate( float rate );
	void LookUpAtRate( float rate );
	/** Respects the user's setting that inverts the look. */
	void AddControllerPitchInput( float value ) override;

	/** Swaps the gameplay camera and the camera of the advanced photo mode. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void Photo_SetAdvancedPhotoMode( bool enabled );
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void Photo_ToggleAdvancedPhotoMode();
	/** Disables the player's actions and holsters his hands for photo mode, and undoes both afterwards. */
	void OnPhotoModeToggled( bool enabled );
	/** Disables the inputs that a widget asks to have disabled while it is open. */
	void OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added );
	bool IsInteractWidgetOpen() const { return mIsInteractWidgetOpen; }

	/** Creates, replaces or destroys the cinematic driver, as mCinematicControlled and mCinematicPlayerSettings ask. */
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void SetupCinematicDriver();
	void DestroyCinematicDriver();
	UFUNCTION( BlueprintPure, Category = "Cinematic" )
	UKRPlayerCinematicDriver* GetCinematicDriver() const { return mCinematicDriver; }
	UFUNCTION( BlueprintPure, Category = "Cinematic" )
	bool IsCinematicControlled() const { return mCinematicDriver != nullptr; }

	/** Called when the character has got up after being ragdolled. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Camera" )
	void SnapSpringArmToDesiredLocation();

	UPROPERTY( BlueprintAssignable, Category = "Camera" )
	FKROnCameraModeModeChanged mOnPlayerCameraModeChanged;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool mCinematicControlled = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	FKRCinematicPlayerSettings mCinematicPlayerSettings;

private:
	UFUNCTION( Client, Reliable )
	void Client_SetupHUD( AController* newController );
	UFUNCTION( Client, Reliable )
	void Client_RemoveHUD( AController* oldController );

	void CreateBodyAndCamera();
	void ApplyCurrentCameraMode();
	void SetFirstPersonMode();
	void SetThirdPersonMode();
	void SetFirstPersonTransition();
	void SetMeshViewModeFirstPerson( bool firstPerson );
	void SetHeadgearHiddenFromOwner( bool isHidden );
	void ForEachActiveEquipment( TFunctionRef<void( AKREquipment& )> visit ) const;

	UPROPERTY( VisibleAnywhere, Category = "Camera" )
	TObjectPtr<USpringArmComponent> mSpringArmComponent;

	UPROPERTY( VisibleAnywhere, Category = "Camera" )
	TObjectPtr<UCameraComponent> mCameraComponent;

	/** The body that is seen in third person. The engine's mesh is the arms of first person. */
	UPROPERTY( VisibleAnywhere, Category = "Camera" )
	TObjectPtr<USkeletalMeshComponent> mMesh3P;

	UPROPERTY( Transient )
	TObjectPtr<UKRCineCameraComponent> mCinematicCameraComponent;

	UPROPERTY( Transient )
	TObjectPtr<UKRPlayerCinematicDriver> mCinematicDriver;

	/** The helmet and the hat of the body, if the content has them. */
	UPROPERTY( EditAnywhere, Category = "Camera" )
	TObjectPtr<UStaticMeshComponent> mHelmetMesh;

	UPROPERTY( EditAnywhere, Category = "Camera" )
	TObjectPtr<UStaticMeshComponent> mHat;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	TSubclassOf<UAnimInstance> mAnimInstanceClass;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	TSubclassOf<UAnimInstance> mAnimInstanceClass1P;

	UPROPERTY( EditDefaultsOnly, Category = "HUD" )
	TSoftClassPtr<UUserWidget> mPlayerHUDClass;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	ECameraMode mPlayerPreferredCameraMode = ECameraMode::ECM_FirstPerson;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	bool mAllowCameraToggling = false;

	/** The length of the boom, the offset of its end and the field of view that CameraTick moves towards. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mTargetCameraDistance = 300.f;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	FVector mTargetCameraOffset = FVector::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mTargetCameraFOV = 90.f;

	/** The speed of the boom's length, in units per second. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mCameraOffsetInterpolationSpeed = 500.f;

	/** The interpolation speed of the offset of the boom's end. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mCameraDistanceInterpolationSpeed = 5.f;

	/** At 0 or less, the field of view changes at once. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mCameraFOVInterpolationSpeed = 20.f;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mDefaultFOV = 90.f;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mCameraDistanceDefault3P = 300.f;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	FVector mCameraOffset3P = FVector( 0.0, 40.0, 0.0 );

	/** The length that the boom jumps to when third person starts. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mStartCameraDistance3PTransition = 20.f;

	/** The length that the boom pulls in to before first person takes over. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mCutoffCameraDistance1PTransition = 20.f;

	/** The rates of the look input, in degrees per second. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mBaseTurnRate = 45.f;

	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mBaseLookUpRate = 45.f;

	ECameraMode mCurrentCameraMode = ECameraMode::ECM_None;
	ECameraMode mTargetCameraMode = ECameraMode::ECM_None;
	bool mPlayerVisibility = true;
	bool mIsInteractWidgetOpen = false;

	// --- KRCharacterPlayer_Feedback.cpp: the eye height, and how camera, light and sound follow the movement. Mostly on the player's own machine ---

public:
	/** Returns the height of the boom above the centre of the capsule, as the last tick has left it. */
	float GetCurrentCameraHeight() const { return mCurrentCameraHeight; }
	/** Returns how far the eyes are above those of a standing character: less than 0 while it crouches or slides. The arms of first person follow. */
	float GetRelativeCameraHeight() const { return mRelativeCameraHeight; }

	/** Plays the bobbing of the head that fits the movement, or stops it. Needs a controller whose camera manager plays camera animations. */
	void UpdateHeadBob();
	/** These two return null if the head does not bob. */
	UFUNCTION( BlueprintPure, Category = "Camera" )
	UCameraAnimationSequence* GetDesiredWalkHeadBobShake() const;
	UFUNCTION( BlueprintPure, Category = "Camera" )
	UCameraAnimationSequence* GetDesiredSprintHeadBobShake() const;
	/** Allows the bobbing of a sprint. Standing still forbids it again. */
	UFUNCTION( BlueprintCallable, Category = "Camera" )
	void SetWantSprintBobbing( bool wantSprintBobbing ) { mWantSprintBobbing = wantSprintBobbing; }
	UFUNCTION( BlueprintPure, Category = "Camera" )
	bool GetWantSprintBobbing() const { return mWantSprintBobbing; }

protected:
	/** These two are called at the start and the end of a fast fall. Meanwhile, the sound parameter "MoveWindSpeed" of the character follows the speed. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	void StartPlayingWindAudio();
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	void StopPlayingWindAudio();

private:
	friend class FHyperTubeCamera;

	/** The heights of the boom above the centre of the capsule. */
	static constexpr float StandingEyeHeight = 64.f;
	static constexpr float CrouchingEyeHeight = 32.f;

	void TickVisuals( float deltaSeconds );
	void TickWindSpeedAudio();

	/** Moves the boom to the eye height of the moment, and adds the feedback of a hypertube. */
	void TickCameraOffset( float deltaSeconds );
	void StartEyeHeightBlend( float startHeight, float targetHeight, float progress );
	void SetSpringArmHeight( float height );
	/** Returns where the eyes of a standing character are, from the centre of the capsule that this one has in its stance. */
	float GetStandingCameraHeight() const;

	void StopHeadBob( UCameraAnimationCameraModifier& player );

	/** The progress per second of the eye height's blend. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mCameraOffsetBlendSpeed = 3.f;

	UPROPERTY( Transient )
	TObjectPtr<UCameraAnimationSequence> mDefaultWalkHeadBobCameraAnim;

	UPROPERTY( Transient )
	TObjectPtr<UCameraAnimationSequence> mDefaultSprintHeadBobCameraAnim;

	/** The blend of the eye height. Its progress runs from 0 to 1. */
	float mStartCameraHeight = 0.f;
	float mTargetCameraHeight = StandingEyeHeight;
	float mCameraHeightBlendProgress = 1.f;
	bool mSkipNextCameraOffsetTick = false;
	float mDefaultSpringArmOffsetX = 29.f;
	float mCurrentCameraHeight = 0.f;
	float mRelativeCameraHeight = 0.f;

	/** How far the camera has moved out of the body for a hypertube, from 0 to 110. */
	float mHyperTubeCameraAmount = 0.f;
	/** The user's setting for how much the camera reacts to the curves of a hypertube. At 0 or less, it does not react. */
	float mCameraMoveFeedback = 0.f;

	/** The bobbing that is playing. */
	FCameraAnimationHandle mHeadBobAnimationHandle;
	TWeakObjectPtr<UCameraAnimationSequence> mCurrentHeadBobAnimation;
	float mHeadBobScale = 1.f;
	bool mWantSprintBobbing = false;

	bool mIsPlayingWindAudio = false;

	// --- KRCharacterPlayer_Movement.cpp: what the character does around crouching, sliding, jumping, tubes, ziplines and flight ---

public:
	UFUNCTION( BlueprintPure, Category = "Movement" )
	UKRCharacterMovementComponent* GetKRMovementComponent() const;
	/** Returns the ladder that the character climbs, or null. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	UKRLadderComponent* GetCurrentLadderComponent() const;
	/** Players may stand on players, and nothing else may. */
	bool CanBeBaseForCharacter( APawn* pawn ) const override;
	void OnMovementModeChanged( EMovementMode prevMovementMode, uint8 previousCustomMode = 0 ) override;
	/** Stops all movement while the player respawns, and starts it again afterwards. */
	void UpdateMovementModeOnRespawn( bool disable );

	bool CanCrouch() const override;
	void OnStartCrouch( float halfHeightAdjust, float scaledHalfHeightAdjust ) override;
	void OnEndCrouch( float halfHeightAdjust, float scaledHalfHeightAdjust ) override;
	UFUNCTION( BlueprintPure, Category = "Movement" )
	bool IsSliding() const;
	/** Follows the start and the end of a slide, on every machine. */
	void TickSlideStatus();
	/** Returns whether a slide has ended and the character waits for room to rise into a crouch. */
	bool IsUnslidePending() const { return mPendingUnslide; }
	void OnSlideEnd() { mPendingUnslide = true; }

	/** Plays a sound if the player runs head first into a building of one of mBonkClasses. */
	void UpdateBonk( FRotator viewRotation, FVector viewLocation );

	/** Does nothing while the input gate disables jumping. */
	void Jump() override;
	/** Boosts the horizontal speed of a jump out of a slide, and plays the effects. */
	void OnJumped_Implementation() override;

	/** Chooses the way through the junction ahead. A choice for any other junction is dropped. */
	UFUNCTION( Server, Reliable, WithValidation, BlueprintCallable, Category = "Hyper Tube" )
	void Server_UpdateHyperJunctionOutputConnection(
		UKRPipeConnectionComponentBase* connectionEnteredThrough, UKRPipeConnectionComponentBase* newOutputConnection );
	/** Returns the newest choice for a way into a junction, or null. */
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	UKRPipeConnectionComponentBase* GetHyperTubeJunctionOutputConnectionFromHistory( UKRPipeConnectionComponentBase* connectionEnteredThrough ) const;
	/** Returns the latest choice that the server has accepted. */
	const FKRPipeHyperConnectionHistoryEntry& GetPendingHyperJunctionChoice() const { return mPendingHyperJunctionOutputConnection; }
	/** Forgets that choice. It holds only for the journey on which it was made. Server only. */
	void ForgetPendingHyperJunctionChoice() { mPendingHyperJunctionOutputConnection = {}; }
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	FKRPendingHyperJunctionInfo GetPendingHyperJunctionInfo() const;
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	float GetTotalHyperTubeTravelDistance() const;
	bool IsInHyperTube() const { return mIsInHyperTube; }
	/** These tell all clients that a journey through hypertubes has started or ended. The times are server world times. */
	UFUNCTION( NetMulticast, Reliable )
	void Client_HyperTubeStart(
		UKRPipeConnectionComponentBase* connectionEnteredThrough, float startTime, float pipeVelocity, float pipeProgress, float pipeAccumulatedTime );
	UFUNCTION( NetMulticast, Reliable )
	void Client_HyperTubeEnd( FVector point, FVector velocity, float startTime );
	UFUNCTION( BlueprintImplementableEvent, Category = "Hyper Tube" )
	void OnNewTravelPipeSection();

	/** These place the eyes and the body for hanging from a zipline, and put them back. */
	void OnZiplineStarted();
	void OnZiplineEnded();

	/** Starts or ends a flight, if the player's flight rule allows it. */
	void Cheat_ToggleFly();
	bool CheatToggleFlyModeIsActive() const;
	void ClientCheatFly_Implementation() override;
	void ClientCheatWalk_Implementation() override;
	/** Is ignored unless the player's flight rule is on, the controller has a cheat manager, or a cheat lets all players fly. */
	UFUNCTION( Server, Reliable )
	void Server_CheatFly();
	UFUNCTION( Server, Reliable )
	void Server_CheatWalk();
	/** Reads the flight rule from the player state, if there is one. */
	void UpdateFlyingIsToggleable();
	/** Lets the character fly again if it flew when it was saved or left. Returns whether it does. */
	bool SetPlayerFlyingOnSpawn();
	bool IsInStartingPod() const { return mIntroSequenceStartingPod != nullptr; }

	/** Ghost flight and teleporting have no effect. */
	void CheatSetGhostFly( bool ghostModeActive ) {}
	bool CheatToggleGhostFlyIsActive() const { return false; }
	void CheatTeleport() {}
	UFUNCTION( Server, Reliable )
	void Server_CheatSetGhostFly( bool ghostModeActive );
	UFUNCTION( Server, Reliable )
	void Server_CheatTeleport( FTransform newTransform );

	/** Broadcast for every choice that the server accepts. */
	UPROPERTY( BlueprintAssignable, Category = "Hyper Tube" )
	FOnPendingJunctionOutputChanged mOnPendingJunctionOutputChanged;

	/** Broadcast by the movement component when the junction ahead changes. */
	UPROPERTY( BlueprintAssignable, Category = "Hyper Tube" )
	FOnPendingJunctionStateChanged mOnPendingJunctionStateChanged;

	/** The starting pod, while the intro sequence runs. */
	UPROPERTY( Transient )
	TObjectPtr<AKRStartingPod> mIntroSequenceStartingPod;

	/** The start at which the starting pod lands. Without one, it lands where the character stands. */
	UPROPERTY( Transient, BlueprintReadWrite, Category = "Intro" )
	TObjectPtr<AActor> mPlayerStartActor;

protected:
	/** Also allows a jump while crouched, on a ladder and in water. */
	bool CanJumpInternal_Implementation() const override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Movement" )
	void PlayJumpEffects( bool boostJump );
	UFUNCTION( BlueprintImplementableEvent, Category = "Movement" )
	void OnSlideStartLocal();
	UFUNCTION( BlueprintImplementableEvent, Category = "Movement" )
	void OnSlideStartSimulated();
	UFUNCTION( BlueprintImplementableEvent, Category = "Movement" )
	void OnSlideEndLocal();
	UFUNCTION( BlueprintImplementableEvent, Category = "Movement" )
	void OnSlideEndSimulated();

private:
	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_PlayJumpEffects( bool boostJump );
	UFUNCTION()
	void OnRep_IsSliding() {}
	UFUNCTION()
	void OnRep_PendingHyperJunctionOutputConnection();

	void OnSlideStatusUpdated();
	void OnSlideStart();
	bool HasRoomToUnslide() const;
	void DoUnSlide();
	void MakeSlidingNoise();
	void SetSlideCapsuleHalfHeight( float halfHeight );
	void SetMesh1PHeight( float height );
	/** Places the body this far above the height that it has in the class. */
	void RaiseMesh3P( float height );

	void StartCheatFlying();
	void StopCheatFlying();

	/** The speeds of the eye height's blend, in progress per second. Standing up uses mCrouchSpeed too. */
	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	float mCrouchSpeed = 3.f;

	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	float mStandSpeed = 3.f;

	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	float mSlideToCrouchSpeed = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	TSubclassOf<UKRNoise> mSlideNoise;

	/** The seconds between two noises of a slide. */
	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	float mSlideNoiseFrequency = 0.2f;

	UPROPERTY( EditDefaultsOnly, Category = "Bonk" )
	TObjectPtr<UAkAudioEvent> mBonkSound;

	/** The buildings that bonk. Their subclasses do not. */
	UPROPERTY( EditDefaultsOnly, Category = "Bonk" )
	TArray<TSubclassOf<AKRBuildable>> mBonkClasses;

	UPROPERTY( EditDefaultsOnly, Category = "Bonk" )
	float mMinTimeBetweenBonk = 5.f;

	UPROPERTY( EditDefaultsOnly, Category = "Bonk" )
	float mMinBonkVelocity = 10.f;

	/** The latest choice that the server has accepted. */
	UPROPERTY( ReplicatedUsing=OnRep_PendingHyperJunctionOutputConnection )
	FKRPipeHyperConnectionHistoryEntry mPendingHyperJunctionOutputConnection;

	/** The latest choices that this machine has learnt of, oldest first. */
	UPROPERTY( Transient )
	TArray<FKRPipeHyperConnectionHistoryEntry> mPendingHyperJunctionOutputConnectionHistory;

	/** Whether the character is in the posture of a slide on the server, for the clients that do not control it. */
	UPROPERTY( ReplicatedUsing=OnRep_IsSliding )
	bool mReplicatedIsSliding = false;

	UPROPERTY( SaveGame, Replicated )
	bool mIsCheatFlyingSaved = false;

	bool mWasSliding = false;
	bool mPendingUnslide = false;
	FTimerHandle mSlideNoiseTimerHandle;
	float mLastBonkTime = 0.f;
	bool mIsInHyperTube = false;
	bool mIsInWaterVolume = false;

	// --- KRCharacterPlayer_Portal.cpp: travelling from one portal to another. The server decides, and tells the clients by multicast ---

public:
	/**
	 * Starts a journey. The character leaves the world, waits at the exit until that has streamed in, and comes out there. Does nothing on a client, during
	 * a journey and within a second of the last one, or if the character is dead, ragdolled or in a vehicle.
	 */
	UFUNCTION( BlueprintCallable, Category = "Portal" )
	void StartPortal( AKRBuildablePortalBase* sourcePortal, AKRBuildablePortalBase* destPortal );
	/** Returns whether a living character is on such a journey. */
	UFUNCTION( BlueprintPure, Category = "Portal" )
	bool IsInPortal() const;

	/** Broadcast on every machine when a journey has begun or ended. */
	UPROPERTY( BlueprintAssignable, Category = "Portal" )
	FKROnPlayerPortalStateChanged mOnPlayerPortalStateChanged;

protected:
	/** Takes the character out of the world at the start of a journey, and puts it back at the end. */
	UFUNCTION( BlueprintNativeEvent, Category = "Portal" )
	void OnPortalStateChanged( FKRPlayerPortalData newValue );

private:
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_UpdatePortalState( FKRPlayerPortalData portalData );
	/** Tells the server that the world around the exit has streamed in on the player's machine. */
	UFUNCTION( Server, Reliable )
	void Server_NotifyPortalLevelStreamingComplete();

	/** Moves a character that is on a journey to the exit, where it stays hidden. */
	void SnapPlayerToPortalExitLocation();
	void PlaceAtPortalExit();
	/** Returns whether the character stands at the exit, and the world around it has streamed in on this machine. */
	bool HasPortalExitStreamedIn() const;
	/** Follows the streaming and, on the server, ends the journey. */
	void TickPortal();
	/** Moves the times of a loaded journey from the old session's clock to the new one. */
	void RebasePortalTimes();

	/** Later changes travel by Multicast_UpdatePortalState. */
	UPROPERTY( SaveGame, Replicated )
	FKRPlayerPortalData mPortalData;

	/** Runs until the character has been moved to the exit. */
	FTimerHandle mPortalSnapTimerHandle;

	// --- KRCharacterPlayer_Body.cpp: gas, ragdoll and footsteps ---

public:
	/** Returns whether the character stands in gas. The server's damage-over-time receiver sets this, and it replicates. */
	UFUNCTION( BlueprintPure, Category = "Damage" )
	bool GetIsInGasCloud() const { return mIsInGas; }
	UFUNCTION( BlueprintCallable, Category = "Damage" )
	void SetIsInGasCloud( bool isInGas ) { mIsInGas = isInGas; }

protected:
	/** Also shows the ragdoll to its own player in third person, and keeps him from moving. */
	void DoRagdoll_Internal() override;
	const FFootstepEffect& GetFootstepEffect( const FHitResult& hitResult ) const override;
	UAkAudioEvent* GetFootstepEvent( int32 footDown ) const override;

private:
	/** In first person, these three replace the footstep effects and sounds of the base class. */
	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	FFootstepEffect m1PDefaultFootstepEffect;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TArray<FFootstepEffectSurface> m1PFootstepEffect;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TArray<TObjectPtr<UAkAudioEvent>> m1PFootstepEvent;

	// --- KRCharacterPlayer_Inventory.cpp: the sizes and rules of the inventories, and the tools that every player has ---

public:
	/** These return the number of slots that the world has unlocked so far. */
	int32 GetTotalPlayerInventorySlots() const;
	int32 GetTotalPlayerArmEquipmentSlots() const;

	/** Gives a new player his starting items. It is called once for each player of a world. */
	UFUNCTION( BlueprintNativeEvent, Category = "Inventory" )
	void SpawnInitialGear();

	/** These return null on the clients of other players. */
	AKRResourceScanner* GetResourceScanner() const { return mResourceScanner; }
	AKRResourceMiner* GetResourceMiner() const { return mResourceMiner; }
	AKRFoliagePickup* GetFoliagePickupProxy() const { return mFoliagePickupProxy; }

	/** Broadcast in the tick after the active equipment of a slot has changed, once for each slot. */
	UPROPERTY( BlueprintAssignable, Category = "Equipment" )
	FOnActiveEquipmentChangedInSlot mOnActiveEquipmentChangedInSlot;

protected:
	UFUNCTION( BlueprintNativeEvent, Category = "Input" )
	void OnDisabledInputGateChanged( FDisabledInputGate gate );

private:
	/** Lets pawns and vehicles pass through the body while no player controls it, so that it never stands in anybody's way. */
	void UpdateResponseToPawns();
	/** Sizes the inventories, and binds their events and those of the unlocks that make them grow. */
	void SetupInventories();
	bool FilterInventoryClasses( TSubclassOf<UObject> object, int32 idx ) const;
	UFUNCTION()
	void OnInventorySlotsUnlocked( int32 newUnlockedSlots );
	UFUNCTION()
	void OnArmsSlotsUnlocked( int32 newUnlockedSlots );
	UFUNCTION()
	void OnUploadSlotsUnlocked();
	/** Raises the world's slot totals to the sizes of this character's inventories. Old saves kept the sizes only here. */
	void MigrateNumSavedSlots();
	void TrySpawnInitialGear();
	/** Adds the starting items of the player settings to the inventory. Does nothing on a client. */
	void AddDefaultInventoryItems();

	UFUNCTION()
	void OnItemAddedToInventory( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory );
	/** Reports every item in the inventory as picked up. Old saves have no record of that. */
	void CheckItemPickedUp();
	UFUNCTION()
	void OnInventorySlotUpdated( int32 index ) { UpdateShoppingList(); }
	UFUNCTION()
	void OnCentralStorageItemAmountUpdated( TSubclassOf<UKRItemDescriptor> itemClass, int32 newAmount ) { UpdateShoppingList(); }
	void UpdateShoppingList();
	/** Listens to central storage, on a client as soon as the subsystems have arrived. */
	void ConnectToCentralStorage();
	UFUNCTION()
	void AttemptToConnectCentralStorageDelegate();
	void DisconnectFromCentralStorage();

	void OnActiveEquipmentChangedInSlot( EEquipmentSlot slot ) { mPendingActiveEquipmentSlots.Add( slot ); }
	void BroadcastActiveEquipmentChanges();

	/** Spawns the tools and the foliage proxy that the character does not have yet. */
	void SpawnPersistentEquipment();
	/** Returns those of the scanner, the miner and the build gun that exist, in this order. */
	TArray<AKREquipment*> GetPersistentEquipment() const;
	void DestroyPersistentEquipment();

	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	TArray<EResourceForm> mAllowedResourceFormsInInventory;

	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	TSubclassOf<AKRFoliagePickup> mFoliagePickupProxyClass;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRBuildGun> mBuildGun;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRResourceScanner> mResourceScanner;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRResourceMiner> mResourceMiner;

	UPROPERTY( Replicated )
	TObjectPtr<AKRFoliagePickup> mFoliagePickupProxy;

	/** The seconds that the upload of the next item has taken so far, or -1 while nothing is uploaded. */
	UPROPERTY( SaveGame, Replicated )
	float mUploadTimer = UploadTimerIdle;

	/** The numbers of slots before any are unlocked. */
	int32 mBaseInventorySlots = 0;
	int32 mBaseArmEquipmentSlots = 0;
	TSet<EEquipmentSlot> mPendingActiveEquipmentSlots;

	// --- KRCharacterPlayer_Death.cpp: dying, the death crate and where it lands, and being revived ---

public:
	/**
	 * Empties the equipment slots, the given inventory and the upload slots, and puts what the mode does not keep into a crate on the newest safe
	 * ground. Returns what is kept. Does nothing on a client.
	 */
	FInventoryToRespawnWith SpawnDeathCrate( EPlayerKeepInventoryMode keepMode, UKRInventoryComponent* inventory );
	/** Spawns the death crate by the player's rule, and stores what he keeps. While he still has items of an earlier body to get back, everything drops. */
	void EmptyForRespawn( AKRPlayerState& playerState );
	/** Puts kept items back into their slots, or else anywhere into the inventory, or else into a crate. */
	void RestoreKeptItems( const FInventoryToRespawnWith& kept );
	/** Stops replicating a dead body whose player leaves, and lets every machine remove it by itself. It cannot be revived any more. */
	void AbandonDeadBody();
	void TornOff() override;

	/** Remembers the ground below the position as the newest safe place, unless it is steep or under water. */
	void CheckAndAddPositionToSafeList( const FVector& position );
	const FVector& GetNewestSafeGroundPosition() const { return mLastSafeGroundPositions[ mLastSafeGroundPositionLoopHead ]; }

	/** A player revives a dead body by using it for mReviveDuration. His own machine keeps that time, and then calls Server_RevivePlayer. */
	bool IsUseable_Implementation() const override;
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	/** Is called on the reviver, and is ignored unless he is alive and the other player can be revived. */
	UFUNCTION( Server, Reliable )
	void Server_RevivePlayer( AKRCharacterPlayer* playerToRevive );
	/** Does nothing on a client, or for a body that cannot be revived. */
	UFUNCTION( BlueprintCallable, Category = "Revive" )
	void RevivePlayerWithFullHealth();
	/** Returns how far the revive of this body has come, from 0 to 1. Only the machines of the two players know. */
	UFUNCTION( BlueprintPure, Category = "Revive" )
	float GetReviveProgress() const;
	AKRCharacterPlayer* GetPlayerToRevive() const { return mPlayerToRevive; }

	/** Runs or stops the timer that rewards a player for each mFloorIsLavaAchievementTimerDuration off the floor. Server only. */
	void SetFloorIsLavaTimerActive( bool active );
	bool IsValidMovementModeForFloorIsLava( EMovementMode mode, uint8 customMode ) const;

	/** Broadcast before the crate is spawned. Listeners may change both lists. */
	FOnDeathCrateSpawned mOnDeathCrateSpawned;

	UPROPERTY( BlueprintAssignable, Category = "Death" )
	FOnDeathGameUI mOnDeathGameUIDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Revive" )
	FOnReviveStarted mOnReviveStarted;

	UPROPERTY( BlueprintAssignable, Category = "Revive" )
	FOnReviveEnded mOnReviveEnded;

protected:
	void Died( AActor* thisActor ) override;
	/** Asks the content to spawn a death marker. Only content calls this. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Death" )
	void OnSpawnDeathMarker();

private:
	static constexpr int32 NumSafeGroundPositions = 3;

	UFUNCTION( Client, Reliable )
	void Client_ReviveStarted();
	UFUNCTION( Client, Reliable )
	void Client_ReviveEnded();
	UFUNCTION( Client, Reliable )
	void Client_Revived();

	/** Returns the state of the player whose body this is, also while he is away. A new body has none before it has begun play. Server only. */
	AKRPlayerState* FindOwningState() const;
	void ReplaceLoadedDeadBodyWithCrate();
	/** Returns whether the kept items include a worn protective suit and a filter for it. */
	bool IsProtectedFromKeptRadiation( const FInventoryToRespawnWith& kept ) const;
	void DropInDeathCrate( const TArray<FInventoryStack>& stacks, const FVector& location );
	void ResetSafeGround();
	void TickSafeGround( float deltaSeconds );

	bool CanBeRevived() const { return !IsAliveAndWell() && !GetTearOff(); }
	void StartReviveTimer();
	/** Returns whether the timer was running. */
	bool StopReviveTimer();
	void OnReviveTimerComplete();
	void EndReviveBy( AKRCharacterPlayer& reviver, bool wasCompleted );
	/** Does the rest of a revive on the server, after the health has been reset. */
	void GetUpRevived();
	void OnFloorIsLavaTimerFinished();

	/** The suit that, with a filter, lets a player keep radioactive items through his death. */
	UPROPERTY( EditDefaultsOnly, Category = "Death" )
	TSubclassOf<UKREquipmentDescriptor> mHazmatSuitClass;

	/** In seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Revive" )
	float mReviveDuration = 5.f;

	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	float mFloorIsLavaAchievementTimerDuration = 60.f;

	/** A ring of the last safe places. The head is the index of the newest. */
	UPROPERTY( SaveGame )
	FVector mLastSafeGroundPositions[ 3 ] = { FVector::ZeroVector, FVector::ZeroVector, FVector::ZeroVector };

	UPROPERTY( SaveGame )
	int32 mLastSafeGroundPositionLoopHead = 0;

	/** These two are set on the reviver's machine only: the first on the dead body, the second on the reviver. */
	UPROPERTY( Transient )
	TObjectPtr<AKRCharacterPlayer> mReviver;

	UPROPERTY( Transient )
	TObjectPtr<AKRCharacterPlayer> mPlayerToRevive;

	float mSafeGroundCheckTimer = 0.f;
	FTimerHandle mReviveTimerHandle;
	FTimerHandle mFloorIsLavaTimerHandle;

	// --- KRCharacterPlayer_Hazards.cpp: damage, healing, radiation and water ---

public:
	/** A body whose player is away takes all damage but that of its own falls. Otherwise god mode, a respawn, the starting pod and a vehicle protect it. */
	bool ShouldTakeDamage( float damage, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser ) const override;
	/** Returns the health as a share of the maximum, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Health" )
	float GetHealthPercentage() const;
	/** Starts the screen's reaction to a hit, if the character is locally controlled. */
	UFUNCTION( BlueprintCallable, Category = "Damage" )
	void ApplyDamagePostProcess();
	float GetCurrentDamageIndicator() const { return mCurrentDamageIndicator; }

	/** A body whose player is away receives no radiation. */
	bool CanReceiveRadiation_Implementation() const override;
	void ReceiveRadiation_Implementation( float amount, float duration, FVector direction, TSubclassOf<UKRDamageType> damageType ) override;
	/** These keep the immunity between 0 and 1. */
	UFUNCTION( BlueprintCallable, Category = "Radiation" )
	void SetRadiationImmunity( float newImmunity ) { mRadiationImmunity = FMath::Clamp( newImmunity, 0.f, 1.f ); }
	UFUNCTION( BlueprintCallable, Category = "Radiation" )
	void AddRadiationImmunity( float toAdd ) { SetRadiationImmunity( mRadiationImmunity + toAdd ); }
	UFUNCTION( BlueprintPure, Category = "Radiation" )
	float GetRadiationImmunity() const { return mRadiationImmunity; }
	/** Returns the intensity that was received last, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Radiation" )
	float GetRadiationIntensity() const { return mRadiationIntensity; }
	/** Returns the yaw of the radiation's direction minus the character's own, in degrees. */
	UFUNCTION( BlueprintPure, Category = "Radiation" )
	float GetRadiationDamageAngle() const { return mRadiationDamageAngle; }
	UFUNCTION( BlueprintPure, Category = "Radiation" )
	bool IsInRadioActiveZone() const { return mInRadioactiveZone; }

	/** Returns whether the character is in water, or would be if it stood at the location. */
	bool IsPlayerInOrAboveWater( const FVector& location ) const;

protected:
	/** Passes the damage through the active equipment. In a portal there is none. */
	float AdjustDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser ) override;
	void OnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser ) override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnReceiveRadiationStart();
	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnReceiveRadiationStop();

	/** The screen's noise under radiation and its reaction to a hit, if the content has them. */
	UPROPERTY( BlueprintReadWrite, Category = "Radiation" )
	TObjectPtr<UMaterialInstanceDynamic> mRadiationNoise;

	UPROPERTY( BlueprintReadWrite, Category = "Damage" )
	TObjectPtr<UPostProcessComponent> mTakeDamagePostProcess;

	/** Content sets this. While it is negative, the reaction to a hit does not fade. */
	UPROPERTY( BlueprintReadWrite, Category = "Damage" )
	float mLastDamageTime = -1.f;

private:
	bool IsProtectedFromDamage() const;
	void TickHealthGeneration( float deltaSeconds );
	void UpdateDamageIndicator( float deltaSeconds );
	void FadeDamageIndicator( float deltaSeconds );

	/** Turns the time of exposure into damage, in whole intervals, and keeps the rest. */
	void AccumulateRadiationDamage( float duration, TSubclassOf<UKRDamageType> damageType );
	void StartReceivingRadiation() { SetInRadioactiveZone( true ); }
	void StopReceivingRadiation() { SetInRadioactiveZone( false ); }
	void SetInRadioactiveZone( bool isInZone );
	UFUNCTION()
	void OnRep_InRadioactiveZone();
	UFUNCTION()
	void OnRep_RadiationIntensity();
	void RadiationIntensityUpdated();
	/** Tries again in each tick until there is a game UI. */
	void UpdateGameUIRadiationStatus();
	void UpdateGameUIRadiationIntensity();

	void CheckForWaterVolumeOverlaps();
	/** Returns whether the capsule would overlap water at this place. With mustBeInside, a volume that does not react on contact must contain the centre. */
	bool OverlapsWaterVolume( const FVector& center, bool mustBeInside ) const;

	/** The seconds after a hit until the health starts to grow back. */
	UPROPERTY( EditDefaultsOnly, Category = "Health" )
	float mHealthGenerationWaitTime = 3.f;

	/** The health that grows back in a second, by the current health. */
	UPROPERTY( EditDefaultsOnly, Category = "Health" )
	FRuntimeFloatCurve mHealthGenerationRateOverHealthAmount;

	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	float mMaxDamageIndicator = 2.f;

	UPROPERTY( ReplicatedUsing=OnRep_RadiationIntensity )
	float mRadiationIntensity = 0.f;

	UPROPERTY( Replicated )
	float mRadiationDamageAngle = 0.f;

	UPROPERTY( Replicated )
	float mRadiationImmunity = 0.f;

	UPROPERTY( ReplicatedUsing=OnRep_InRadioactiveZone )
	bool mInRadioactiveZone = false;

	float mLastTakeDamageTime = 0.f;
	float mCurrentDamageIndicator = 0.f;
	float mDesiredDamageIndicator = 0.f;
	float mDamageIndicatorSpeed = 5.f;

	/** These three are copied from UKRRadiationSettings. */
	float mRadiationMinDamageInterval = 0.f;
	float mRadiationMaxDamageInterval = 0.f;
	float mRadiationDamagePerInterval = 0.f;
	/** The seconds of exposure that have not been turned into damage yet. */
	float mRadiationDamageAccumulator = 0.f;
	FTimerHandle mRadiationStopTimerHandle;
	FTimerHandle mRadiationStatusRetryHandle;

	// --- KRCharacterPlayer_Status.cpp: how the player appears to other players and on the map, and who perceives him ---

public:
	/** Returns the player state of the character or else of the vehicle that it drives; null if neither has one. */
	UFUNCTION( BlueprintPure, Category = "Status" )
	AKRPlayerState* GetControllingPlayerState() const;
	/** Returns whether there was a controlling player state at the last UpdatePlayerStatus. */
	UFUNCTION( BlueprintPure, Category = "Status" )
	bool IsPlayerOnline() const { return mOnlineState.Get( false ); }
	/** Refreshes the online state and what depends on it: the name tag, the representation and the visibility of the equipment. */
	void UpdatePlayerStatus();
	/** Refreshes the name tag, and tries again in each tick until its widget exists. */
	UFUNCTION( BlueprintCallable, Category = "Status" )
	void UpdatePlayerNameWidget();
	UWidgetComponent* GetPlayerNameWidgetComponent() const { return mPlayerNameWidgetComponent; }

	/** Takes the look of the player state, or the default look while the player is away. */
	void UpdatePlayerCustomizationData();
	const FPlayerCustomizationData& GetCachedPlayerCustomizationData() const { return mCachedPlayerCustomizationData; }

	bool AddAsRepresentation() override;
	/** The representation is hidden while the player is online and drives. */
	bool UpdateRepresentation() override;
	/** Like UpdateRepresentation, but also refreshes a client's copy. */
	bool UpdateRepresentation_Local();
	bool RemoveAsRepresentation() override;
	bool IsActorStatic() override { return false; }
	FVector GetRealActorLocation() override;
	FRotator GetRealActorRotation() override { return GetActorRotation(); }
	UTexture2D* GetActorRepresentationTexture() override;
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override;
	FLinearColor GetActorRepresentationColor() override;
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Player; }
	EFogOfWarRevealType GetActorFogOfWarRevealType() override { return mIsPossessed ? EFogOfWarRevealType::FOWRT_Dynamic : EFogOfWarRevealType::FOWRT_None; }
	float GetActorFogOfWarRevealRadius() override { return 20000.f; }

	/** Lists an actor as perceiving the player. A creature leaves the list by itself when it dies or forgets him. Both are server only. */
	void RegisterPerceivingActor( AActor* actor );
	void UnregisterPerceivingActor( AActor* actor );
	/** Returns null if the actor is not listed. Of the clients, only the owner has the list. */
	const FKRActorPlayerPerceptionInfo* GetPerceptionInfoForActor( const AActor* actor ) const;
	const TArray<FKRActorPlayerPerceptionInfo>& GetActorPerceptionInfoArray() const { return mActorPerceptionInfo; }

	UPROPERTY( BlueprintAssignable, Category = "Perception" )
	FOnActorPerceptionInfoChanged mOnActorPerceptionInfoAdded;

	UPROPERTY( BlueprintAssignable, Category = "Perception" )
	FOnActorPerceptionInfoChanged mOnActorPerceptionInfoRemoved;

	UPROPERTY( BlueprintAssignable, Category = "Perception" )
	FOnCreaturePerceptionStateChanged mOnCreaturePerceptionStateChanged;

protected:
	void OnPlayerStateChanged( APlayerState* newPlayerState, APlayerState* oldPlayerState ) override;
	/** Asks the content to place the name tag, after a death, a revive or a change of the online state. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Status" )
	void UpdatePlayerNameTagLocation();
	/** Puts the colours into the primitive data of both meshes, and the helmet on. */
	UFUNCTION( BlueprintNativeEvent, Category = "Customization" )
	void ApplyPlayerCustomizationData( const FPlayerCustomizationData& data );

private:
	void SetOnlineState( bool online );
	UFUNCTION()
	void OnRep_CachedPlayerName() { UpdatePlayerNameWidget(); }
	UFUNCTION()
	void OnRep_CachedPlayerCustomizationData() { UpdatePlayerCustomizationData(); }
	UFUNCTION()
	void OnPlayerCustomizationDataChanged( const FPlayerCustomizationData& customizationData ) { UpdatePlayerCustomizationData(); }
	/** Caches the look of a new player or, if that has no helmet, mDefaultPlayerCustomization. */
	void SetupDefaultPlayerCustomizationData();
	/** Does that for a body without a player whose cached look has no helmet. */
	void RepairCachedCustomization();

	/** Refreshes the entry's aggro, and returns whether it should stay in the list. */
	bool UpdateActorPerceptionInfo( FKRActorPlayerPerceptionInfo& entry ) const;
	void TickPerception();
	void RemovePerceptionEntryAt( int32 index );
	/** Announces that an entry has left the list, and stops listening to its creature. */
	void RemoveActorPerceptionInfo( const FKRActorPlayerPerceptionInfo& entry );
	UFUNCTION()
	void OnRep_ActorPerceptionInfo( const TArray<FKRActorPlayerPerceptionInfo>& oldInfo );
	UFUNCTION()
	void OnPerceivingCreatureStateChange( AKRCreatureController* creatureController, ECreatureState previousState, ECreatureState newState );
	UFUNCTION( Client, Reliable )
	void Client_OnPerceivingCreatureStateChange( AKRCreature* creature, ECreatureState newState );
	void BroadcastCreatureStateChange( const AKRCreature* creature, ECreatureState newState );

	UPROPERTY( VisibleAnywhere, Category = "Status" )
	TObjectPtr<UWidgetComponent> mPlayerNameWidgetComponent;

	/** The look of a body whose player is away. */
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	FPlayerCustomizationData mDefaultPlayerCustomization;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTextureDead;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTextureOffline;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	/** Only the server has this. */
	UPROPERTY( Transient )
	TObjectPtr<UKRActorRepresentation> mCachedActorRepresentation;

	/** The player's last known name, which is shown while he is away. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CachedPlayerName )
	FString mCachedPlayerName;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CachedPlayerCustomizationData )
	FPlayerCustomizationData mCachedPlayerCustomizationData;

	UPROPERTY( ReplicatedUsing=OnRep_ActorPerceptionInfo )
	TArray<FKRActorPlayerPerceptionInfo> mActorPerceptionInfo;

	/** The number of creatures that attack the player, for the music. Only content writes it. */
	UPROPERTY( Replicated, BlueprintReadWrite, Category = "Perception", meta = ( AllowPrivateAccess = "true" ) )
	int32 mIncomingAttackers = 0;

	/** Unset until UpdatePlayerStatus has run once. */
	TOptional<bool> mOnlineState;
	FTimerHandle mNameWidgetRetryHandle;
};
