#pragma once

#include "Drones/KRDroneAction.h"
#include "Drones/KRDroneFuel.h"
#include "Drones/KRDroneTrip.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "WheeledVehicles/KRVehicle.h"
#include "KRDroneVehicle.generated.h"

class AKRBuildableDroneStation;
class UKRDroneAction;
class UKRDroneMovementComponent;
class UKRInventoryComponent;

UENUM( BlueprintType )
enum class EDroneDockingState : uint8
{
	DS_UNDOCKED,
	DS_DOCKING,
	DS_DOCKED,
	DS_TAKEOFF,
};

USTRUCT( BlueprintType )
struct TESSELLARIS_API FDroneDockingStateInfo
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone" )
	EDroneDockingState State = EDroneDockingState::DS_UNDOCKED;

	/** The server's world time in seconds when the state began. */
	UPROPERTY( BlueprintReadOnly, Category = "Drone" )
	float StateStartTime = 0.f;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDroneFuelTypeChanged, const FKRDroneFuelType&, newFuelType );

/**
 * A drone, which belongs to one drone station. It carries items from there to the paired station, and brings back what that one offers.
 *
 * The station decides when it leaves (AKRBuildableDroneStation). The drone then runs a queue of actions (FDroneAction), which steer its movement component.
 * Each leg of a trip is paid before it starts. All this happens on the server; clients receive the docking state, the fuel and the movement.
 *
 * The station at which a drone is docked or queued may call it from a worker of the factory tick.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRDroneVehicle : public AKRVehicle, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRDroneVehicle();

	// UObject
	void Serialize( FArchive& ar ) override;
	/** Reports the stations that the actions refer to. */
	static void AddReferencedObjects( UObject* inThis, FReferenceCollector& collector );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaTime ) override;
	void PostNetReceiveLocationAndRotation() override;

	// AKRVehicle
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void Dismantle_Implementation() override;
	bool IsUseable_Implementation() const override { return false; }
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;

	// IKRActorRepresentationInterface
	bool AddAsRepresentation() override;
	bool IsActorStatic() override { return false; }
	FVector GetRealActorLocation() override { return GetActorLocation(); }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override;
	void SetActorRepresentationText( const FText& newText ) override { mMapText = newText; }
	FLinearColor GetActorRepresentationColor() override { return GetDefaultRepresentationColor(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Vehicle; }

	// --- Trips, in KRDroneVehicle_Trips.cpp. Server only. ---

	/**
	 * Replaces the drone's actions by the way to a station.
	 *
	 * @param shouldTransferItems whether the drone is unloaded and loaded there.
	 * @return false if the drone is docked there already, or there is no way. Its actions then stay as they are.
	 */
	bool TravelToStation( AKRBuildableDroneStation* station, bool shouldTransferItems );
	/** Replaces the drone's actions by the way to a location, where it then stays. Returns false if there is none. */
	bool TravelToLocation( const FVector& location );
	/** Sends the drone home without transferring items there, and gives up the trip. */
	void AbortTripAndReturnHome();

	/** Starts a trip from the home station that is recorded. Returns false if there is no way. */
	bool BeginNewTrip( AKRBuildableDroneStation* station );
	/** Ends the trip. With recordTrip, its duration and its loads are added to the home station's info. */
	void EndCurrentTrip( bool recordTrip );

	/**
	 * Returns the points of a way that stays above the world grid's elevations, with those above the start and the destination at its ends. It is empty if
	 * there is no way. May be called on any thread while the game thread waits.
	 */
	static TArray<FVector> GeneratePathToDestination( const FVector& start, const FVector& destination, UWorld* world );

	/** Returns whether the drone has nothing to do. */
	UFUNCTION( BlueprintPure, Category = "Drone" )
	bool IsDroneIdle() const { return !mRunningAction && mActionQueue.IsEmpty(); }
	void PushAction( TSharedPtr<FDroneAction> action ) { mActionQueue.Add( MoveTemp( action ) ); }
	/** Deletes the actions without ending them. */
	void ClearAllActions( bool keepCurrentAction );
	/** Returns the current action, or null. */
	const FDroneAction* GetRunningAction() const { return mRunningAction.Get(); }

	// --- Docking, in KRDroneVehicle_Trips.cpp ---

	/** Makes a station the drone's home, at which it is docked. */
	void SetHomeStation( AKRBuildableDroneStation* station );
	UFUNCTION( BlueprintPure, Category = "Drone" )
	AKRBuildableDroneStation* GetHomeStation() const { return mHomeStation; }
	/** Returns the station at which the drone is docked, docking or taking off. */
	UFUNCTION( BlueprintPure, Category = "Drone" )
	AKRBuildableDroneStation* GetDockedStation() const { return mDockedStation; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	AKRBuildableDroneStation* GetCurrentDestinationStation() const { return mCurrentDestinationStation; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	EDroneDockingState GetCurrentDockingState() const { return mCurrentDockingState.State; }
	/** Returns the seconds since the docking state began. */
	UFUNCTION( BlueprintPure, Category = "Drone" )
	float GetTimeSinceDockingStateChanged() const;

	/** Called by the station in whose queue the drone waits, when its turn has come. */
	void BeginDocking( AKRBuildableDroneStation* station );
	void UpdateDockingQueuePosition( int32 position );
	/** Called by the station at which the drone is docked, when it lets the drone go. */
	void OnUndocked();
	/** Called by that station when it is dismantled, unless it is the drone's home. */
	void OnDockedStationDestroyed();
	/** Called when the home station was paired to another one. */
	void NotifyPairedStationUpdated( AKRBuildableDroneStation* station );

	// The actions call these when a sequence starts and when it ends.

	UFUNCTION( BlueprintNativeEvent, Category = "Drone" )
	void StartDockingSequence( AKRBuildableDroneStation* station );
	UFUNCTION( BlueprintNativeEvent, Category = "Drone" )
	void EndDockingSequence( AKRBuildableDroneStation* station, bool shouldTransferItems );
	UFUNCTION( BlueprintNativeEvent, Category = "Drone" )
	void StartTakeoffSequence( AKRBuildableDroneStation* station );
	UFUNCTION( BlueprintNativeEvent, Category = "Drone" )
	void EndTakeoffSequence( AKRBuildableDroneStation* station );
	UFUNCTION( BlueprintNativeEvent, Category = "Drone" )
	void StartTravelStartSequence();
	UFUNCTION( BlueprintNativeEvent, Category = "Drone" )
	void EndTravelStartSequence();

	// The durations of the sequences, in seconds.
	UFUNCTION( BlueprintPure, Category = "Drone" )
	float GetDockingSequenceDuration() const { return mDockingSequenceDuration; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	float GetTakeoffSequenceDuration() const { return mTakeoffSequenceDuration; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	float GetTravelStartSequenceDuration() const { return mTravelStartSequenceDuration; }

	// --- Fuel, in KRDroneVehicle_Fuel.cpp ---

	/**
	 * Fills the drone up from the station at which it is docked, and pays the way to the destination.
	 *
	 * @return false if the energy does not last: at home for the way there and back, elsewhere for the way alone.
	 */
	bool PrepareTripFromDockedStation( AKRBuildableDroneStation* destination );
	/** Gives back what the last PrepareTripFromDockedStation has paid, because the drone has not left. */
	void RefundLeg();

	/** Returns the fuel type that the drone burns now, or else the default one, which has no item. */
	UFUNCTION( BlueprintPure, Category = "Drone" )
	FKRDroneFuelType GetActiveFuelType() const { return FindActiveFuelType(); }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	const TArray<FKRDroneFuelType>& GetDroneFuelTypes() const { return mFuelTypes; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	float GetSpeedFlying() const { return FindActiveFuelType().FlightSpeed; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	float GetSpeedTraveling() const { return FindActiveFuelType().TravelSpeed; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	bool IsValidFuelItem( TSubclassOf<UKRItemDescriptor> itemClass ) const;
	/** Returns null for a name that is not among the fuel types. */
	const FKRDroneFuelType* GetFuelTypeFromName( FName fuelTypeName ) const;
	const FKRDroneFuelRuntimeData* GetFuelDataFromName( FName fuelTypeName ) const;

	/** Broadcast on every machine with the new active fuel type. */
	UPROPERTY( BlueprintAssignable, Category = "Drone" )
	FDroneFuelTypeChanged DroneFuelTypeChangedDelegate;

	// ---

	UFUNCTION( BlueprintPure, Category = "Drone" )
	UKRInventoryComponent* GetStorageInventory() const { return mStorageInventory; }
	/** Returns the number of slots of the storage inventory. */
	UFUNCTION( BlueprintPure, Category = "Drone" )
	int32 GetDroneInventorySize() const { return mInventorySize; }
	UFUNCTION( BlueprintPure, Category = "Drone" )
	UKRDroneMovementComponent* GetDroneMovementComponent() const { return mMovementComponent; }

protected:
	// AKRVehicle
	void OnIsSimulatedChanged() override;

	UFUNCTION( BlueprintNativeEvent, Category = "Drone" )
	void OnActiveFuelTypeChanged( const FKRDroneFuelType& newFuelType );

	// Events for content. All are called on the game thread.

	/** Called in each frame while the drone is significant. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Drone" )
	void TickVFX( float deltaTime );
	UFUNCTION( BlueprintImplementableEvent, Category = "Drone" )
	void OnFlyingModeChanged( EDroneFlyingMode flyingMode );
	UFUNCTION( BlueprintImplementableEvent, Category = "Drone" )
	void OnBrakingStateChanged( bool isBraking );
	UFUNCTION( BlueprintImplementableEvent, Category = "Drone" )
	void OnDockingStateChanged( EDroneDockingState newState, float timeSinceChanged );

private:
	/** Ends a finished action and begins the next one. */
	void TickActions( float deltaTime );
	void FinishRunningAction();
	void SendActionEvent( EDroneActionEvent event, void* data );
	/** Replaces the actions by a take-off, if the drone is docked, and the way to the air above a location. Returns false if there is none. */
	bool ReplaceActionsByWayTo( const FVector& location );

	void SetDockingState( EDroneDockingState state );
	/** Puts a drone that is at a station to where its animations start, or on the pad if nobody sees them. */
	void OnSignificanceUpdate();
	/** Goes on with a loaded action, now that the world has begun play. */
	void ResumeAfterLoad();
	TSharedPtr<FDroneAction> MigrateLegacyAction( const UKRDroneAction* legacyAction );

	void OnMovementDestinationReached();
	UFUNCTION()
	void OnMovementFlyingModeChanged( EDroneFlyingMode flyingMode );
	UFUNCTION()
	void OnMovementBrakingStateChanged( bool isBraking );

	/** Gives each fuel type an entry in mFuelData, and removes the entries of all others. */
	void SetupFuelData();
	const FKRDroneFuelType& FindActiveFuelType() const;
	FKRDroneFuelRuntimeData* FindFuelData( FName fuelTypeName );
	/** Takes fuel from the station until each type has the required energy, as far as the station has it. */
	void RefuelFromDockedStation( float requiredEnergy );
	/** Burns the amount from the fastest fuel type that has it, and makes that the active one. */
	bool SelectAndConsumeFastestFuel( float amount );
	void SwitchToFuelType( const FKRDroneFuelType& fuelType );

	UFUNCTION()
	void OnRep_ActiveFuel();
	UFUNCTION()
	void OnRep_DockingState();
	UFUNCTION()
	void OnRep_DockedStation();

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	UPROPERTY( VisibleDefaultsOnly, Replicated, Category = "Drone" )
	TObjectPtr<UKRDroneMovementComponent> mMovementComponent;

	/** How the drone flies without fuel. */
	UPROPERTY( EditDefaultsOnly, Category = "Drone" )
	FKRDroneFuelType mDefaultFuelType;

	/** The fuels that the drone accepts. Of two that are equally fast, it burns the first. */
	UPROPERTY( EditDefaultsOnly, Category = "Drone" )
	TArray<FKRDroneFuelType> mFuelTypes;

	/** The cargo. */
	UPROPERTY( SaveGame, VisibleDefaultsOnly, Category = "Drone" )
	TObjectPtr<UKRInventoryComponent> mStorageInventory;

	UPROPERTY( EditDefaultsOnly, Category = "Drone" )
	int32 mInventorySize = 20;

	UPROPERTY( EditDefaultsOnly, Category = "Drone" )
	float mDockingSequenceDuration = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone" )
	float mTakeoffSequenceDuration = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone" )
	float mTravelStartSequenceDuration = 0.f;

	/** The name of the active fuel type; none while the drone flies with the default one. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ActiveFuel )
	FName mActiveFuelName;

	UPROPERTY( SaveGame )
	TArray<FKRDroneFuelRuntimeData> mFuelData;

	/** The energy of the whole round trip. */
	UPROPERTY( SaveGame )
	float mCurrentTripPowerCost = 0.f;

	UPROPERTY( SaveGame )
	FDroneTripInformation mCurrentTripInformation;

	/** Whether a trip is being recorded. */
	UPROPERTY( SaveGame )
	bool mHasBegunTrip = false;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_DockingState )
	FDroneDockingStateInfo mCurrentDockingState;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_DockedStation )
	TObjectPtr<AKRBuildableDroneStation> mDockedStation;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mHomeStation;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mCurrentDestinationStation;

	// Filled only by saves before version 39, until PostLoadGame.

	UPROPERTY( SaveGame )
	TArray<TObjectPtr<UKRDroneAction>> mActionsToExecute;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRDroneAction> mCurrentAction;

	// The actions, saved by Serialize.

	TArray<TSharedPtr<FDroneAction>> mActionQueue;
	TSharedPtr<FDroneAction> mRunningAction;

	/** What the leg that was paid last has cost. It was taken from the active fuel type. */
	UPROPERTY( SaveGame )
	float mPaidLegEnergy = 0.f;

	/** Whether a notice of a new flying mode is on its way to the game thread. */
	std::atomic<bool> mIsFlyingModeNoticePending = false;
};
