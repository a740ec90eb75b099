#pragma once

#include "Curves/CurveFloat.h"
#include "GameplayTagContainer.h"
#include "Misc/DateTime.h"
#include "WheeledVehicles/KRVehicle.h"
#include "KRWheeledVehicle.generated.h"

class AKRCharacterBase;
class AKRDrivingTargetList;
class AKRTargetPoint;
class AKRWheeledVehicleInfo;
class UKRTargetPointLinkedList;
class UKRWheeledVehicleMovementComponent;
class UKRWorkBench;
class ULightComponent;
class UParticleSystem;
class UStaticMeshComponent;

UENUM( BlueprintType )
enum class ERecordingStatus : uint8
{
	RS_NoRecording,
	RS_RecordingStarted,
	RS_CompletionPossible,
	RS_RecordingCompleted,
	RS_RecordingAborted,
};

UENUM( BlueprintType )
enum class ETransferAnimationState : uint8
{
	TS_None,
	TS_Loading,
	TS_Unloading,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FTransferStatusChanged );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnAutopilotEnabledChanged, bool, autopilotEnabled );

/**
 * A vehicle that drives on the ground, with cargo and fuel.
 *
 * The driver's machine owns its pose, and without a driver the server does. The pose travels through the vehicle's info. Every vehicle starts
 * simulated, and the vehicle subsystem makes it real near a player.
 */
// TODO(WheeledVehicles): recording, saving and following a path, the calls that switch the autopilot, ghosting, and refuelling or docking by hand at a station.
UCLASS( config=Game )
class TESSELLARIS_API AKRWheeledVehicle : public AKRVehicle
{
	GENERATED_BODY()

public:
	static const FName VehicleMovementComponentName;

	AKRWheeledVehicle();

	// APawn
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PostInitializeComponents() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	void Tick( float deltaTime ) override;
	void PossessedBy( AController* newController ) override;
	void UnPossessed() override;
	void PawnClientRestart() override;

	// AKRVehicle
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void UpdatePlayerStatus() override;
	bool DriverEnter( AKRCharacterPlayer* driver ) override;
	bool DriverLeave( bool keepDriving = false ) override;
	void Server_DriverLeave_Implementation() override;
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void SetSimulated( bool isSimulated ) override;
	FVector GetVehicleRealActorLocation() const override;

	// IKRDockableInterface
	bool CanDock_Implementation( EDockStationType atStation ) const override;
	UKRInventoryComponent* GetDockInventory_Implementation() const override { return mStorageInventory; }
	UKRInventoryComponent* GetDockFuelInventory_Implementation() const override { return mFuelInventory; }
	void WasDocked_Implementation( AKRBuildableDockingStation* atStation ) override;
	void WasUndocked_Implementation() override;
	void OnBeginLoadVehicle_Implementation() override { SetTransferFlag( mIsLoadingVehicle, true ); }
	void OnBeginUnloadVehicle_Implementation() override { SetTransferFlag( mIsUnloadingVehicle, true ); }
	void OnTransferComplete_Implementation() override;
	/** Returns the animation of the last transfer, or TS_None once it has run for its length. */
	UFUNCTION( BlueprintPure, Category = "Docking" )
	ETransferAnimationState GetTransferAnimationState( float animationLength, float& out_animationTime ) const;

	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	UKRWheeledVehicleMovementComponent* GetVehicleMovementComponent() const { return mVehicleMovement; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	UKRInventoryComponent* GetFuelInventory() const { return mFuelInventory; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	UKRInventoryComponent* GetStorageInventory() const { return mStorageInventory; }
	/** On a client, it is null until the info has arrived. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	AKRWheeledVehicleInfo* GetInfo() const { return mInfo; }
	/** Returns the forward speed in whole km/h, which is negative in reverse. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	int32 GetSpeedInKMH() const { return mSpeedInKMH; }
	/** Returns 0 while the vehicle is simulated. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetForwardSpeed() const;
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	FVector GetVelocityVector() const;
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float GetLocalTime() const;
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	float ImpactForceForCollisionSFX( UPrimitiveComponent* hitComponent, AActor* otherActor, UPrimitiveComponent* otherComponent ) const { return 0.f; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	static FText GetDefaultMapName( TSubclassOf<AKRWheeledVehicle> vehicleClass );
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	bool IsAutopilotEnabled() const { return mIsAutopilotEnabled; }
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	bool IsFollowingPath() const;
	/** Returns true for a vehicle without a path. */
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	bool GetPathVisibility() const;
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	bool IsRecording() const
	{
		return mRecordingStatus == ERecordingStatus::RS_RecordingStarted || mRecordingStatus == ERecordingStatus::RS_CompletionPossible;
	}
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	bool IsMenuOpen() const { return mIsMenuOpen; }
	UFUNCTION( BlueprintCallable, Category = "Autopilot" )
	void SetIsMenuOpen( bool isMenuOpen ) { mIsMenuOpen = isMenuOpen; }
	UFUNCTION( BlueprintCallable, Category = "Autopilot" )
	void SetSpeedLimit( int32 speedLimit ) { mSpeedLimit = speedLimit; }

	/** Shows on the map whether a player drives the vehicle. Does nothing on a client. */
	void SetIsPossessed( bool isPossessed );
	/** Puts an overturned vehicle back on its wheels. */
	UFUNCTION( BlueprintCallable, Category = "Vehicle" )
	void TurnOverVehicle();

	UFUNCTION( Server, Reliable )
	void Server_SetVehicleLightsOn( bool active );
	UFUNCTION( Server, Reliable )
	void Server_SetHonkStatus( bool active );

	UPROPERTY( BlueprintAssignable, Category = "Docking" )
	FTransferStatusChanged TransferStatusChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Autopilot" )
	FOnAutopilotEnabledChanged mOnAutopilotEnabledChanged;

	/** The movement component writes it. */
	UPROPERTY( ReplicatedUsing=OnRep_EngineAudioChanged )
	bool mIsEngineOn = false;

	/** The vehicle subsystem writes it. */
	float mClosestPlayerDistanceSq = 0.f;
	/** The world time of the next check whether the vehicle has fallen out of the world. It starts at random, which spreads the checks. */
	float mNextRescueCheckTime = 0.f;

	/** The autopilot writes its inputs here. The server applies them in each frame in which the real vehicle follows a path. */
	bool mAutopilotReverseAllowed = true;
	float mAutopilotSteering = 0.f;
	float mAutopilotThrottle = 0.f;
	float mAutopilotBrake = 0.f;
	bool mAutopilotHandbrake = false;

	// --- Fuel, in KRWheeledVehicle_Fuel.cpp ---

	/** Returns whether the vehicle may drive: it has fuel, needs none, or a cheat says so. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	bool HasFuel() const;
	/** Logs a warning for an item without energy. */
	bool IsValidFuel( TSubclassOf<UKRItemDescriptor> fuelClass ) const;
	bool ShouldConsumeFuel() const;
	/** Returns the share of mFuelConsumption that the vehicle burns now. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	float GetFuelBurnRatio() const;
	float AdjustThrottle( float throttle ) const { return HasFuel() ? throttle : 0.f; }
	/** Returns the energy in the tank and in the item that burns. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	float GetTotalFuelEnergy() const;
	/** Returns whether any slot of the tank holds a full stack. */
	bool HasFullTank() const;
	/** These two return the energy of a full stack, of the given or of the current fuel. */
	static float GetMaxFuelEnergy( TSubclassOf<UKRItemDescriptor> fuelClass );
	float GetMaxFuelEnergy() const;

	// --- Driving, in KRWheeledVehicle_Input.cpp ---

	/** Sets both pedals. Without fuel, the throttle stays at 0 and the brake does not reverse. */
	void MoveForward( float throttle, float brake );
	void MoveRight( float value );
	/** Releases the throttle and applies both brakes. */
	void StopVehicle();
	bool ShouldStopVehicle() const;
	void StopAllMovement();

	// --- The pose and collisions, in KRWheeledVehicle_Movement.cpp ---

	/** Takes the pose from the driver's machine. A number that is not finite, or a rotation without length, drops the call. */
	UFUNCTION( Server, Unreliable )
	void ReplicateMovementClientToServer( FVector AuthoritativeLoc, FQuat AuthoritativeQuat, FVector AuthoritativeVelocity );
	/** Moves the vehicle to where its info shows it. */
	void SyncWithSimulation();

protected:
	// AKRVehicle
	void AddInputBindings( UInputComponent* inputComponent ) override;
	void LeavesVehicle() override;
	void OnDrivingStatusChanged() override;
	void OnCustomizationDataApplied( const FFactoryCustomizationData& data ) override;
	void OnIsSimulatedChanged() override;
	void Died( AActor* thisActor ) override;
	void SubmergedInWaterUpdated( bool isSubmerged ) override;

	/** Sweeps the foliage box ahead, and runs over what it finds. */
	virtual void TickPendingVehicleCollisions( float deltaTime );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_OnVehicleEntered( AKRCharacterPlayer* driver );

	/** Drops the cargo and the fuel around the vehicle. */
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	void CreateInventoryItemDrops();
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	void OnVehicleLightStatusChanged();
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	void OnHonkStatusChanged();
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	void OnOpenRecorderMenu();
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	UStaticMeshComponent* FindAttachedStaticMesh();
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void OpenVehicleTrunk( AKRCharacterPlayer* player );
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void CloseVehicleTrunk();
	/** Shows the end of something that the vehicle has run over. Despite its name, it is a local event. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void Client_PlayFoliageDestroyedEffect( UParticleSystem* destroyEffect, UAkAudioEvent* destroyAudioEvent, FVector location );

private:
	void EnsureInfoCreated();
	/** Lets the self-driver into a loaded vehicle. Returns false while the vehicle subsystem is still starting up. */
	bool TryStartPendingSelfDrive();
	void TickRealVehicle( float deltaTime );
	void UpdateVehicleStatus();
	void SetTransferFlag( bool& flag, bool value );
	UFUNCTION()
	void OnVehicleLanded();
	UFUNCTION()
	void OnRep_EngineAudioChanged( bool wasEngineOn );
	UFUNCTION()
	void OnRep_TransferStatusChanged();
	UFUNCTION()
	void OnRepTrunkUser();
	UFUNCTION()
	void OnRep_Info() { OnIsSimulatedChanged(); }
	UFUNCTION()
	void OnRep_IsAutopilotEnabled() { mOnAutopilotEnabledChanged.Broadcast( mIsAutopilotEnabled ); }

	bool FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const;
	UFUNCTION()
	void OnFuelAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory );
	/** Returns the first slot of the tank that holds fuel, or INDEX_NONE. */
	int32 FindFuelSlot() const;
	void BurnFuel( float deltaTime );
	/** Moves one item from the tank into mCurrentFuelAmount. Returns whether that gave any energy. */
	bool LoadNextFuelItem();
	void ShutDownEngineWithoutFuel();

	void ApplyAutopilotInputs();
	bool AcceptsDrivingInput() const { return !mIsLeavingVehicle && mDriver; }
	void Input_ThrottleSteer( const FInputActionValue& value );
	void Input_GamepadThrottle( const FInputActionValue& value );
	void Input_GamepadBrake( const FInputActionValue& value );
	void Input_GamepadSteer( const FInputActionValue& value );
	void Input_Handbrake( const FInputActionValue& value );
	void Input_Honk( const FInputActionValue& value );
	void Input_ToggleLights( const FInputActionValue& value ) { Server_SetVehicleLightsOn( !mVehicleLightsOn ); }
	void Input_OpenRecorder( const FInputActionValue& value );
	void Input_ToggleCamera( const FInputActionValue& value );
	void Input_LookAxis( const FInputActionValue& value );

	void UpdateVehicleMeshVisibility( bool isVisible );
	/** Publishes the pose on the machine that owns it, and follows it on all others. */
	void SmoothMovementReplication( float deltaTime );
	void FollowAuthoritativePose( float deltaTime );
	void MeasureVelocities( float deltaTime );
	void BreakDestroyable( AActor& destroyable );
	void RemoveRunOverFoliage( const TArray<FHitResult>& hits );
	void KnockOver( AKRCharacterBase& character, const FHitResult& hit );

protected:
	UPROPERTY( BlueprintReadOnly, Category = "Vehicle" )
	TObjectPtr<UKRWorkBench> mWorkBench;

	/** The angular damping while no wheel touches the ground. */
	UPROPERTY( SaveGame, Replicated, EditDefaultsOnly, Category = "Vehicle" )
	float mAirDampingStrength = 2.5f;

	UPROPERTY( EditDefaultsOnly, Category = "Collision" )
	TSubclassOf<UKRDamageType> mRunOverDamageTypeClass;

	/** The damage to a character who is run over, by the signed speed in km/h. */
	UPROPERTY( EditDefaultsOnly, Category = "Collision" )
	FRuntimeFloatCurve mDamageAtSpeed;

	/** In km/h. */
	UPROPERTY( EditDefaultsOnly, Category = "Collision" )
	float mRagdollRunOverMinSpeed = 10.f;

	/** The energy that is burnt per second at full throttle. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mFuelConsumption = 1.f;

	UPROPERTY( SaveGame )
	float mFuelConsumedWhileRecording = 0.f;

	/** The energy that is left in the item that burns. */
	UPROPERTY( SaveGame, Replicated )
	float mCurrentFuelAmount = 0.f;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TransferStatusChanged )
	bool mIsLoadingVehicle = false;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TransferStatusChanged )
	bool mIsUnloadingVehicle = false;

	UPROPERTY( VisibleDefaultsOnly, Category = "Vehicle" )
	TObjectPtr<UKRWheeledVehicleMovementComponent> mVehicleMovement;

	/** The shape that is swept ahead of a running vehicle. */
	UPROPERTY( VisibleDefaultsOnly, Category = "Collision" )
	TObjectPtr<UBoxComponent> mFoliageCollideBox;

	/** When this copy of the vehicle was last near the authoritative pose. */
	FDateTime mLastSmallErrorTime;

	/** The lights with "Head" and with "Tail" in their names. */
	UPROPERTY()
	TArray<TObjectPtr<ULightComponent>> mVehicleHeadlights;

	UPROPERTY()
	TArray<TObjectPtr<ULightComponent>> mVehicleTailLights;

	UPROPERTY( ReplicatedUsing=OnVehicleLightStatusChanged )
	bool mVehicleLightsOn = true;

	UPROPERTY( ReplicatedUsing=OnHonkStatusChanged )
	bool mVehicleHonkOn = false;

	/** The spring arm's relative rotation while the camera is locked behind the vehicle. */
	UPROPERTY( EditDefaultsOnly, Category = "Camera" )
	FRotator mDefaultLockedSprintArmRotation = FRotator::ZeroRotator;

	bool mIsCameraLocked = false;

	UPROPERTY( BlueprintReadWrite, ReplicatedUsing=OnRepTrunkUser, Category = "Vehicle" )
	TObjectPtr<AKRCharacterPlayer> mTrunkUser;

	/** The gameplay event that is dispatched when a player enters. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	FGameplayTag mEnteredVehicleTag;

	UPROPERTY( BlueprintReadWrite, Replicated, Category = "Vehicle" )
	bool mIsTrunkOpen = false;

	bool mIsServerVehicle = false;

	/** Content gives it its slots. */
	UPROPERTY( SaveGame, VisibleDefaultsOnly, Category = "Fuel" )
	TObjectPtr<UKRInventoryComponent> mFuelInventory;

	UPROPERTY( SaveGame, VisibleDefaultsOnly, Category = "Vehicle" )
	TObjectPtr<UKRInventoryComponent> mStorageInventory;

	/** The number of slots for cargo. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	int32 mInventorySize = 0;

	/** Only older saves hold this and mCurrentTarget. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRTargetPointLinkedList> mTargetNodeLinkedList;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	bool mNeedsFuelToDrive = true;

	ETransferAnimationState mTransferAnimationState = ETransferAnimationState::TS_None;
	float mTransferAnimationStartTime = -3.4e38f;
	float mDockingTime = 0.f;

	/** Whether fuel was added since the vehicle last docked. */
	UPROPERTY( SaveGame )
	bool mWasFuelAdded = false;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Info )
	TObjectPtr<AKRWheeledVehicleInfo> mInfo;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRDrivingTargetList> mTargetList;

	int32 mSpeedInKMH = 0;
	bool mIsMenuOpen = false;

	/** What was measured in the last frame of the real vehicle. */
	FVector mLastLocation = FVector::ZeroVector;
	float mLastYaw = 0.f;
	float mLastSpeed = 0.f;
	float mAcceleration = 0.f;
	bool mIsInReverseGear = false;

	/** In km/h. Only the user interface reads it. */
	UPROPERTY( SaveGame, Replicated )
	int32 mSpeedLimit = -1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsAutopilotEnabled )
	bool mIsAutopilotEnabled = false;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mCurrentTarget;

	UPROPERTY( SaveGame, Replicated )
	ERecordingStatus mRecordingStatus = ERecordingStatus::RS_NoRecording;

	/** Set on a vehicle that was loaded with its autopilot on, until its self-driver has entered. */
	bool mPendingSelfDriveStart = false;

	/** Whether the vehicle burns fuel at the rate of its path instead of by its throttle. The next three fields keep that account. */
	UPROPERTY( SaveGame )
	bool mHasAutomatedFuelConsumption = false;

	UPROPERTY( SaveGame )
	float mActualAutomatedFuelConsumptionSinceStart = 0.f;

	UPROPERTY( SaveGame )
	float mAutomatedFuelConsumptionStart = 0.f;

	UPROPERTY( SaveGame )
	float mAutomatedFuelConsumptionTimeSkipped = 0.f;

	/** The seconds that the vehicle still waits at its current stop. */
	UPROPERTY( SaveGame )
	float mTargetWaitTime = 0.f;
};
