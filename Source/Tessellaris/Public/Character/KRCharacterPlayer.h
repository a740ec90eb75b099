#pragma once

#include "Character/KRCameraMode.h"
#include "Character/KRCharacterBase.h"
#include "Character/KRPipeHyperTravel.h"
#include "Equipment/KREquipmentSlot.h"
#include "Player/KRPlayerCinematicDriver.h"
#include "KRCharacterPlayer.generated.h"

class AKRBuildGun;
class AKRBuildable;
class AKRCharacterPlayer;
class AKRDriveablePawn;
class AKREquipment;
class AKRFoliagePickup;
class AKRItemPickup;
class AKRPlayerController;
class AKRPlayerState;
class AKRStartingPod;
class IKRReplicationDependencyActorInterface;
class UAkAudioEvent;
class UAnimInstance;
class UCameraComponent;
class UKRCharacterMovementComponent;
class UKRCineCameraComponent;
class UKRInteractWidget;
class UKRInventoryComponent;
class UKRInventoryComponentEquipment;
class UKRInventoryComponentTrash;
class UKRLadderComponent;
class UKRNoise;
class UKROutlineComponent;
class USpringArmComponent;
class UStaticMeshComponent;
class UUserWidget;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPickupToCollectStateUpdated, bool, isCollecting );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnCameraModeModeChanged, ECameraMode, newMode );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPendingJunctionOutputChanged, FKRPipeHyperConnectionHistoryEntry, newEntry );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPendingJunctionStateChanged, FKRPendingHyperJunctionInfo, junctionInfo );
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
	AKRCharacterPlayer( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void PostActorCreated() override;
	void PostInitializeComponents() override;
	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void PossessedBy( AController* newController ) override;
	void PawnClientRestart() override;
	void UnPossessed() override;
	void OnRep_PlayerState() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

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

	/** Follows the player's flight mode rule. Turning it off ends a flight. */
	void SetIsFlyingToggleable( bool enabled );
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
	void OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added );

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
	/** The heights of the boom above the centre of the capsule. */
	static constexpr float StandingEyeHeight = 64.f;
	static constexpr float CrouchingEyeHeight = 32.f;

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
	void StartEyeHeightBlend( float startHeight, float targetHeight, float progress );
	void SetSpringArmHeight( float height );
	void TickCameraOffset( float deltaSeconds );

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

	/** The progress per second of the eye height's blend. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	float mCameraOffsetBlendSpeed = 3.f;

	ECameraMode mCurrentCameraMode = ECameraMode::ECM_None;
	ECameraMode mTargetCameraMode = ECameraMode::ECM_None;
	bool mPlayerVisibility = true;
	bool mIsInteractWidgetOpen = false;

	/** The blend of the eye height. Its progress runs from 0 to 1. */
	float mStartCameraHeight = 0.f;
	float mTargetCameraHeight = StandingEyeHeight;
	float mCameraHeightBlendProgress = 1.f;
	bool mSkipNextCameraOffsetTick = false;
	float mDefaultSpringArmOffsetX = 29.f;

	// --- KRCharacterPlayer_Movement.cpp: what the character does around crouching, sliding, jumping, tubes, ziplines and flight ---

public:
	UFUNCTION( BlueprintPure, Category = "Movement" )
	UKRCharacterMovementComponent* GetKRMovementComponent() const;
	/** Returns the ladder that the character climbs, or null. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	UKRLadderComponent* GetCurrentLadderComponent() const;
	/** Returns the equipment that a slot shows, also while it is put away; null if there is none. */
	AKREquipment* GetEquipmentInSlotInventory( EEquipmentSlot slot ) const;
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
	/** Returns whether a slide has ended and the character waits for room to rise into a crouch. */
	bool IsUnslidePending() const { return mPendingUnslide; }
	void OnSlideEnd() { mPendingUnslide = true; }

	/** Plays a sound if the player runs head first into a building of one of mBonkClasses. */
	// TODO(Character): the look-at update calls this with the player's view point.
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
	/** Is ignored unless the player's flight rule is on or the controller has a cheat manager. */
	UFUNCTION( Server, Reliable )
	void Server_CheatFly();
	UFUNCTION( Server, Reliable )
	void Server_CheatWalk();
	/** Reads the flight rule from the player state, if there is one. */
	void UpdateFlyingIsToggleable();
	/** Lets the character fly again if it flew when it was saved or left. Returns whether it does. */
	// TODO(Player): the controller calls this when it possesses the character, and UpdateMovementModeOnRespawn during a respawn.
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

	/** Follows the start and the end of a slide, on every machine. */
	void TickSlideStatus();
	void OnSlideStatusUpdated();
	void OnSlideStart();
	bool HasRoomToUnslide() const;
	void DoUnSlide();
	void MakeSlidingNoise();
	void SetSlideCapsuleHalfHeight( float halfHeight );
	void SetMesh1PHeight( float height );
	/** Places the body this far above the height that it has in the class. */
	void RaiseMesh3P( float height );

	/** Returns the player state of the character or else of the vehicle that it drives; null if neither has one. */
	const AKRPlayerState* FindControllingPlayerState() const;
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

	/** The server's sliding flag, for the clients that do not control the character. */
	UPROPERTY( ReplicatedUsing=OnRep_IsSliding )
	bool mReplicatedIsSliding = false;

	UPROPERTY( SaveGame, Replicated )
	bool mIsCheatFlyingSaved = false;

	bool mWasSliding = false;
	bool mPendingUnslide = false;
	FTimerHandle mSlideNoiseTimerHandle;
	float mLastBonkTime = 0.f;
	bool mIsInHyperTube = false;
	// TODO(Character): the water check of each tick sets this.
	bool mIsInWaterVolume = false;

	// --- Gas, ragdoll and footsteps, in KRCharacterPlayer_Body.cpp ---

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
};
