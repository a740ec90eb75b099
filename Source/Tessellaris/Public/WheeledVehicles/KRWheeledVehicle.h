#pragma once

#include "Curves/CurveFloat.h"
#include "GameplayTagContainer.h"
#include "Misc/DateTime.h"
#include "WheeledVehicles/KRVehicle.h"
#include "KRWheeledVehicle.generated.h"

class AKRCharacterBase;
class AKRDrivingTargetList;
class AKRSavedWheeledVehiclePath;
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

/** What the driver of a vehicle can do at the station in whose area it stands. */
UENUM( BlueprintType )
enum class EManualDockingState : uint8
{
	MDS_NoDocking,
	MDS_CanLoad,
	MDS_CanUnload,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FTransferStatusChanged );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FManualDockingStateChanged );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnAutopilotEnabledChanged, bool, autopilotEnabled );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnVehiclePathVisibilityChanged, bool, pathVisibility );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnStartRecording );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnStopRecording, bool, success );

/**
 * A vehicle that drives on the ground, with cargo and fuel.
 *
 * The driver's machine owns its pose, and without a driver the server does. The pose travels through the vehicle's info. Every vehicle starts
 * simulated, and the vehicle subsystem makes it real near a player.
 *
 * A driver can record a path, which the vehicle then drives alone: under physics near a player, and along the path's spline elsewhere.
 */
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
	/** A vehicle on its path becomes real only once its simulated pose has settled and its place is free. */
	void SetSimulated( bool isSimulated ) override;
	FVector GetVehicleRealActorLocation() const override;
	void Dismantle_Implementation() override;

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
	/** Returns the world time at which the vehicle docked, or at which its station got its power back. */
	float GetDockingTime() const { return mDockingTime; }
	void SetDockingTime( float dockingTime ) { mDockingTime = dockingTime; }

	/** Returns the station in whose area the vehicle stands without following its path, or null. Null on clients. */
	UFUNCTION( BlueprintPure, Category = "Docking" )
	AKRBuildableDockingStation* GetRefuelingStation() const { return mRefuelingStation; }
	/** Only the station calls this. */
	void SetRefuelingStation( AKRBuildableDockingStation* station );
	/** Returns whether a station may begin to refuel the vehicle without docking it. It is served by one station at a time. */
	bool CanBeRefueled() const;
	/** Lets one of the stations in whose areas the vehicle stands refuel it. */
	void FindRefuelingStation();
	/** Ends the docking and the refuelling at all stations but the given one, which may be null. Server only. */
	void LeaveOtherStations( const AKRBuildableDockingStation* station );
	UFUNCTION( BlueprintPure, Category = "Docking" )
	EManualDockingState GetManualDockingState() const { return mManualDockingState; }
	/** Docks at the refuelling station if nothing is docked there. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Docking" )
	void DockToRefuelingStation();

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
	/** These two were measured in the last frame of the real vehicle. The acceleration is in world units per second squared. */
	float GetAcceleration() const { return mAcceleration; }
	bool IsInReverseGear() const { return mIsInReverseGear; }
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

	/** Returns the player who has the trunk open, or null. */
	AKRCharacterPlayer* GetTrunkUser() const { return mTrunkUser; }
	/** Opens the trunk for a player, or closes it with null. Server only. */
	void SetTrunkUser( AKRCharacterPlayer* user );

	UFUNCTION( Server, Reliable )
	void Server_SetVehicleLightsOn( bool active );
	UFUNCTION( Server, Reliable )
	void Server_SetHonkStatus( bool active );

	UPROPERTY( BlueprintAssignable, Category = "Docking" )
	FTransferStatusChanged TransferStatusChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Docking" )
	FManualDockingStateChanged ManualDockingStateChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Autopilot" )
	FOnAutopilotEnabledChanged mOnAutopilotEnabledChanged;

	UPROPERTY( BlueprintAssignable, Category = "Autopilot" )
	FOnVehiclePathVisibilityChanged mOnVehiclePathVisibilityChanged;

	UPROPERTY( BlueprintAssignable, Category = "Autopilot" )
	FOnStartRecording OnStartRecordingDelegate;

	/** Broadcast with whether the recording has closed into a loop. */
	UPROPERTY( BlueprintAssignable, Category = "Autopilot" )
	FOnStopRecording OnStopRecordingDelegate;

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

	// --- The path, in KRWheeledVehicle_Path.cpp. The calls come from the driver's path recorder. ---

	/** Starts a recording, which replaces the vehicle's path, or gives up the running one. */
	UFUNCTION( Server, Reliable )
	void Server_ToggleRecording();
	UFUNCTION( Server, Reliable )
	void Server_ClearRecordedPath();
	UFUNCTION( Server, Reliable )
	void Server_SavePath( const FString& saveName );
	UFUNCTION( Server, Reliable )
	void Server_UnsavePath( AKRSavedWheeledVehiclePath* path );
	/** Lets the vehicle drive the path of another one, which they then share. Does nothing while either of them is being recorded. */
	UFUNCTION( Server, Reliable )
	void Server_LoadPath( AKRDrivingTargetList* targetList );
	UFUNCTION( Server, Reliable )
	void Server_ToggleAutoPilot();
	UFUNCTION( Server, Reliable )
	void Server_TogglePathVisibility();

	/** Returns whether the vehicle has a complete path. */
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	bool CanSavePath() const;
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	bool CanLoadPath() const;
	/** Appends the saved paths whose names contain all words of the filter. They can be limited to the paths of this kind of vehicle. */
	UFUNCTION( BlueprintCallable, Category = "Autopilot" )
	void FindSavedPaths( const FString& textFilter, bool filterOnVehicleType, TArray<AKRSavedWheeledVehiclePath*>& out_result ) const;

	/** Returns the vehicle's path, or null. Only the server creates one. */
	AKRDrivingTargetList* GetTargetList( bool createIfNeeded );
	ERecordingStatus GetRecordingStatus() const { return mRecordingStatus; }
	/** Returns the class of the points of a path that this vehicle records. */
	TSubclassOf<AKRTargetPoint> GetTargetPointClass() const { return mTargetPointClass; }
	/** Gives the info the next point of the path or, without a target, the point after the best one to join at. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Autopilot" )
	void PickNextTarget();
	/** Switches the autopilot, and enters the vehicle at the stations of its path or takes it off them. Server only. */
	void SetIsAutopilotEnabled( bool isEnabled );

	/** Returns the seconds that the vehicle still waits at its current stop. The simulation movement counts them down. */
	float GetTargetWaitTime() const { return mTargetWaitTime; }
	void SetTargetWaitTime( float seconds ) { mTargetWaitTime = seconds; }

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
	/** Returns the energy that is burnt per second at full throttle. */
	float GetFuelConsumption() const { return mFuelConsumption; }
	/** Returns the energy that the vehicle still needs for a lap of its path. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	float CalculateFuelNeed() const;
	/** Returns whether a full stack of the fuel lasts for a lap. Returns true for a vehicle that has no path or has never held fuel. */
	bool IsSufficientFuelType( TSubclassOf<UKRItemDescriptor> fuelClass ) const;
	/** Returns whether fuel was added since the vehicle last docked. */
	bool WasFuelAdded() const { return mWasFuelAdded; }

	// On its path, a vehicle burns what the recording of the lap has cost, by an account of the path time that it has driven.

	bool HasAutomatedFuelConsumption() const { return mHasAutomatedFuelConsumption; }
	/** Opens the account, or starts it afresh, at the simulation movement's present path time. */
	void StartAutomatedFuelConsumption();
	/** Moves the start of the account by these seconds of path time, because the path clock has jumped by them. */
	void ShiftAutomatedFuelConsumption( float pathSeconds ) { mAutomatedFuelConsumptionStart += pathSeconds; }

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

	// --- Simulated and real movement, in KRWheeledVehicle_Simulation.cpp ---

	/** Moves the vehicle to its simulated pose. */
	void SyncWithSimulation();
	/** Returns the seconds by which the vehicle may be late at a target before its autopilot lets it ghost. */
	float GetGhostingTimeout() const { return mGhostingTimeout; }
	/** Lets the vehicle pass through what blocks it, as a simulation, although players are near. Server only. */
	void StartGhosting();
	/** Only the info calls this, when the simulation movement has reached a target. */
	void OnSimulationTargetReached( AKRTargetPoint* target );
	/** Returns the first actor that a vehicle with this transform would overlap, or null. The ground under the wheels does not count. */
	AActor* IsOverlappingOther( const FTransform& transform ) const;
	/** Returns whether there is a landscape under a vehicle with this transform or, with a player near, anything solid. */
	bool IsAboveSolidGround( const FTransform& transform ) const;
	/** Ends the pushes towards the simulated speed, which a vehicle gets when it becomes real on its path. */
	void StopSpeedMatching() { mSimulationSpeedMatchTicks = 0; }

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
	void TickSimulatedVehicle( float deltaTime );
	void UpdateVehicleStatus();
	/** Moves a path that an older save holds into a target list, and returns the vehicle's target on it. */
	AKRTargetPoint* TakePathOfOldSave();
	void SetTransferFlag( bool& flag, bool value );
	void UpdateManualDockingState();
	UFUNCTION()
	void OnVehicleLanded();
	UFUNCTION()
	void OnRep_EngineAudioChanged( bool wasEngineOn );
	UFUNCTION()
	void OnRep_TransferStatusChanged();
	UFUNCTION()
	void OnRepTrunkUser();
	UFUNCTION()
	void OnRep_Info();
	UFUNCTION()
	void OnRep_IsAutopilotEnabled() { mOnAutopilotEnabledChanged.Broadcast( mIsAutopilotEnabled ); }
	UFUNCTION()
	void OnRep_ManualDockingState() { ManualDockingStateChangedDelegate.Broadcast(); }
	UFUNCTION()
	void OnRep_RecordingStatus();
	UFUNCTION()
	void OnRep_TargetList( AKRDrivingTargetList* previousList );

	bool FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const;
	UFUNCTION()
	void OnFuelAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory );
	/** Returns the first slot of the tank that holds fuel, or INDEX_NONE. */
	int32 FindFuelSlot() const;
	void BurnFuel( float deltaTime );
	/** Returns the energy to burn in this frame, and enters it in the account of the path. */
	float TakeFuelToBurn( float deltaTime );
	/** A vehicle that was refuelled need not make up for what it could not burn with an empty tank. */
	void RestartFuelAccountAfterRefueling();
	/** Moves one item from the tank into mCurrentFuelAmount. Returns whether that gave any energy. */
	bool LoadNextFuelItem();
	void ShutDownEngineWithoutFuel();

	void ApplyAutopilotInputs();

	void StartRecording();
	void StopRecording( bool isComplete );
	/** Goes on with a recording that was loaded. */
	void ResumeRecording();
	void TickRecording( float deltaTime );
	/** Returns whether the vehicle is in the dock area of a station where the last point of the recording does not lie. */
	bool HasEnteredStation( const AKRDrivingTargetList& targetList ) const;
	/** Adds a point at the vehicle's place, or lets the last point wait longer while the vehicle stands. */
	void PlaceTargetPoint( AKRDrivingTargetList& targetList );
	void AddTargetPoint( AKRDrivingTargetList& targetList );
	void SetRecordingStatus( ERecordingStatus status );
	void SetTargetList( AKRDrivingTargetList* targetList );
	/** Lets go of the path. Without another vehicle on it, a path that is not saved is destroyed. */
	void ClearTargetList();
	void OnPathVisibilityChanged( bool isVisible ) { mOnVehiclePathVisibilityChanged.Broadcast( isVisible ); }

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

	void TryLeaveSimulatedMode();
	void EnterSimulation();
	void LeaveSimulation();
	bool IsGhostingOnPath() const;
	bool IsPlayerNear() const;
	/** Returns whether the simulation stands because the vehicle has run dry. The chosen vehicle gets on without fuel. */
	bool ShouldWaitForFuel() const;
	/** Lets the simulation wait for a real vehicle that has fallen behind. */
	void UpdateSimulationPause();
	/** Moves the simulated pose a step away from what occupies its place. */
	void NudgeSimulation( const AActor& obstacle );
	/** Pushes a vehicle that has become real towards its simulated speed. */
	void MatchSimulatedSpeed();
	void UpdateVehicleMeshVisibility( bool isVisible );
	/** Returns whether this machine owns the pose: that of the driver does, and without one the server. */
	bool OwnsPose() const;
	/** Returns the velocity of the vehicle on the machine that owns its pose. The body of a copy has another one, because no pose corrects that. */
	FVector GetOwnedVelocity() const;
	/** Returns whether the server has heard nothing from the driver's machine for a while. The vehicle stands on all other machines then. */
	bool IsDriverSilent() const;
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
	/** When the pose was last published or taken from the driver's machine, in seconds of the world. */
	double mLastPoseTime = 0.0;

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

	/** The class of the points of a recorded path. */
	UPROPERTY( EditDefaultsOnly, Category = "Autopilot" )
	TSubclassOf<AKRTargetPoint> mTargetPointClass;

	UPROPERTY( EditDefaultsOnly, Category = "Autopilot" )
	float mGhostingTimeout = 20.f;

	/** The simulation waits for the real vehicle at more than this distance. */
	UPROPERTY( EditDefaultsOnly, Category = "Autopilot" )
	float mMaxDistanceToSimulation = 500.f;

	int32 mSimulationSpeedMatchTicks = 0;
	float mDockingTime = 0.f;

	/** Whether fuel was added since the vehicle last docked. */
	UPROPERTY( SaveGame )
	bool mWasFuelAdded = false;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Info )
	TObjectPtr<AKRWheeledVehicleInfo> mInfo;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TargetList )
	TObjectPtr<AKRDrivingTargetList> mTargetList;

	int32 mSpeedInKMH = 0;
	bool mIsMenuOpen = false;

	/** The seconds since the recording placed its last point. */
	float mTargetPlacementTimer = 0.f;

	/** What was measured in the last frame of the real vehicle. */
	float mLastSpeed = 0.f;
	float mAcceleration = 0.f;
	bool mIsInReverseGear = false;

	/** In km/h. Only the user interface reads it. */
	UPROPERTY( SaveGame, Replicated )
	int32 mSpeedLimit = -1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsAutopilotEnabled )
	bool mIsAutopilotEnabled = false;

	UPROPERTY( Transient )
	TObjectPtr<AKRBuildableDockingStation> mRefuelingStation;

	UPROPERTY( ReplicatedUsing=OnRep_ManualDockingState )
	EManualDockingState mManualDockingState = EManualDockingState::MDS_NoDocking;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mCurrentTarget;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_RecordingStatus )
	ERecordingStatus mRecordingStatus = ERecordingStatus::RS_NoRecording;

	/** Whether a ghosting vehicle tries to become real in each frame. */
	bool mCanEndGhosting = false;

	/** Whether this machine has seen the vehicle drive as a real one since it was last simulated. */
	bool mWasReal = false;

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

	UPROPERTY( SaveGame )
	float mTargetWaitTime = 0.f;

	/** What blocked the last attempt to become real. */
	TWeakObjectPtr<AActor> mOverlappingActor;
};
