#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Drones/KRDroneFuel.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRBuildableDroneStation.generated.h"

class AKRDroneStationInfo;
class AKRDroneVehicle;
class UMaterialInterface;
class UTexture2D;
enum class EDroneDockingState : uint8;
enum class EDroneStatus : uint8;

/** What is moved between a drone station and the drone on its pad. */
UENUM( BlueprintType )
enum class EItemTransferringStage : uint8
{
	ITS_NONE,
	ITS_UNLOAD,
	ITS_LOAD,
};

/**
 * A station with a landing pad and a drone of its own, which flies to the station that this one is paired with.
 *
 * Each drone that lands here, its own or a visitor, is unloaded into the output inventory and then loaded from the input inventory. Drones that find the pad
 * taken wait in a queue and circle. The pad, the transfer and the departure advance in the factory tick, on a worker: the station then changes only itself,
 * the drones on its pad and in its queue, and the status of the pad's drone.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableDroneStation : public AKRBuildableFactory, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	/** Marks the inputs that fill the fuel inventory. */
	static const FName sFuelTag;

	AKRBuildableDroneStation();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildableFactory
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void Dismantle_Implementation() override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;
	void Factory_Tick( float dt ) override;

	// IKRActorRepresentationInterface
	bool UpdateRepresentation() override;
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mActorRepresentationCompassMaterial; }
	FText GetActorRepresentationText() override { return GetRepresentationText(); }
	void SetActorRepresentationText( const FText& newText ) override;
	FLinearColor GetActorRepresentationColor() override { return GetDefaultRepresentationColor(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_DronePort; }
	EFogOfWarRevealType GetActorFogOfWarRevealType() override { return EFogOfWarRevealType::FOWRT_Static; }

	/** Spawns the info if there is none, and tells it about the station. Server only. */
	void EnsureInfoCreated();
	/** Returns the actor that stands for the station on every machine; on a client, null until it has arrived. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	AKRDroneStationInfo* GetInfo() const { return mInfo; }

	/** Gives the station its drone, which is then docked here; null takes it away. Server only. */
	void SetStationDrone( AKRDroneVehicle* drone );
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	AKRDroneVehicle* GetStationDrone() const { return mStationDrone; }
	/** Returns the drone that holds the pad: docking, docked or taking off. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	AKRDroneVehicle* GetDockedDrone() const { return mDockedDrone; }

	// --- Docking, in KRBuildableDroneStation_Docking.cpp. The drones call these. ---

	/** Puts a drone into the queue. Returns its place, or -1 if it cannot wait here or does so already. Server only. */
	int32 RequestDocking( AKRDroneVehicle* droneToDock );
	bool IsDroneInQueue( const AKRDroneVehicle* drone ) const { return mDroneDockingQueue.Contains( drone ); }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	bool HasDronesInQueue() const { return mStationHasDronesInQueue; }

	/**
	 * Lets the drone on the pad go. It holds the pad until it has taken off.
	 *
	 * @param isQuiet frees the pad at once, without a word to the drone.
	 */
	void Undock( bool isQuiet );

	UFUNCTION( BlueprintNativeEvent, Category = "Drone Station" )
	void StartDockingSequence( AKRDroneVehicle* drone );
	UFUNCTION( BlueprintNativeEvent, Category = "Drone Station" )
	void EndDockingSequence( AKRDroneVehicle* drone, bool shouldTransferItems );
	UFUNCTION( BlueprintNativeEvent, Category = "Drone Station" )
	void StartTakeoffSequence( AKRDroneVehicle* drone );
	UFUNCTION( BlueprintNativeEvent, Category = "Drone Station" )
	void EndTakeoffSequence( AKRDroneVehicle* drone );

	/** Raised by the drone on the pad, on every machine. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Drone Station" )
	void OnDockingStateChanged( EDroneDockingState newState, float timeSinceChanged );

	/** Returns where a drone starts to dock and ends to take off. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	FVector GetDroneDockingStartLocation() const { return GetActorTransform().TransformPosition( mDroneDockingStartLocationLocal ); }
	/** Returns where a docked drone sits. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	FVector GetDroneDockingLocation() const { return GetActorTransform().TransformPosition( mDroneDockingLocationLocal ); }

	/** Returns the radius of the circle on which the first drone of the queue waits. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetDroneQueueRadius() const { return mDroneQueueRadius; }
	/** Return by how much each further place in the queue lies farther out, and higher. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetDroneQueueSeparationRadius() const { return mDroneQueueSeparationRadius; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetDroneQueueVerticalSeparation() const { return mDroneQueueVerticalSeparation; }

	// --- Items ---

	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	UKRInventoryComponent* GetInputInventory() const { return mInputInventory; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	UKRInventoryComponent* GetOutputInventory() const { return mOutputInventory; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	UKRInventoryComponent* GetFuelInventory() const { return mFuelInventory; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	EItemTransferringStage GetItemTransferringStage() const { return mItemTransferringStage; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	bool IsTransferringItems() const { return mItemTransferringStage != EItemTransferringStage::ITS_NONE; }

	// --- What a class of stations sets ---

	TSubclassOf<AKRDroneVehicle> GetDroneClass() const { return mDroneClass; }
	/** Returns the energy of a round trip, whatever its length, and what each metre adds. */
	float GetTripPowerCost() const { return mTripPowerCost; }
	float GetTripPowerPerMeterCost() const { return mTripPowerPerMeterCost; }
	/** Returns how many trips the info remembers; at least 1. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	int32 GetTripInformationSampleCount() const { return FMath::Max( mTripInformationSampleCount, 1 ); }

	/** Outline the station while a player aims a new drone at it. */
	virtual void StartIsLookedAtForSnapping( AKRCharacterPlayer* byCharacter, bool isValid );
	virtual void StopIsLookedAtForSnapping( AKRCharacterPlayer* byCharacter );

protected:
	// AKRBuildableFactory
	void Factory_CollectInput_Implementation() override;
	void Factory_TickProducing( float dt ) override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Drone Station" )
	void OnStationHasDroneQueueUpdated( bool stationHasDroneQueue );
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FText GetRepresentationText();
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FLinearColor GetDefaultRepresentationColor();

private:
	// The steps of Factory_TickProducing.

	void Factory_ForgetDepartedDrone();
	void Factory_DockNextDrone();
	void Factory_ExchangeItems( float dt );
	/** Moves one batch, or goes on to the next stage. Returns false if there is nothing more to do in this tick. */
	bool Factory_TransferStep();
	void Factory_SendDroneOff();

	/** What became of an attempt to move a batch of items. */
	enum class ETransferResult : uint8
	{
		NothingToMove,
		Moved,
		NoRoom, // Only while unloading.
	};
	ETransferResult ItemTransferTick( UKRInventoryComponent& source, UKRInventoryComponent& target, bool isUnloading ) const;

	/** Sets the stage, and tells the drone on the pad and its home station. */
	void SetItemTransferringStage( EItemTransferringStage stage );
	void EndItemTransfer();

	void SetHasDronesInQueue( bool hasDronesInQueue );
	/** Tells the drones of the queue their places after it has changed. */
	void TellQueuePositions();
	/** Sends a visitor on the pad home, because the station goes away. */
	void ReleaseVisitor();

	bool FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const;
	UFUNCTION()
	void OnFuelItemAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory );
	UFUNCTION()
	void OnDroneFuelTypeChanged( const FKRDroneFuelType& newFuelType );
	/** Listens to the fuel of the station's drone, and shows it in the info. */
	void FollowFuelOfStationDrone();

	UFUNCTION()
	void OnRep_StationHasDronesInQueue() { OnStationHasDroneQueueUpdated( mStationHasDronesInQueue ); }
	/** Raises the event of the stage on the drone on the pad. The server calls it too. */
	UFUNCTION()
	void OnRep_ItemTransferringStage();
	UFUNCTION()
	void OnRep_DroneStationInfo() { UpdateRepresentation(); }

	// Both locations are in the station's own space.
	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	FVector mDroneDockingStartLocationLocal = FVector::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	FVector mDroneDockingLocationLocal = FVector::ZeroVector;

	/** The drones that the station is made for. They decide which fuels it accepts. */
	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	TSubclassOf<AKRDroneVehicle> mDroneClass;

	/** The drones that wait to dock. The oldest request comes first. */
	UPROPERTY( SaveGame )
	TArray<TObjectPtr<AKRDroneVehicle>> mDroneDockingQueue;

	UPROPERTY( ReplicatedUsing=OnRep_StationHasDronesInQueue )
	bool mStationHasDronesInQueue = false;

	/** The drone that has left the pad, as long as it is still above it. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRDroneVehicle> mRecentlyDockedDrone;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ItemTransferringStage )
	EItemTransferringStage mItemTransferringStage = EItemTransferringStage::ITS_NONE;

	/** The seconds since the last batch. */
	UPROPERTY()
	float mTransferProgress = 0.f;

	/** The seconds between two batches of items. */
	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	float mTransferSpeed = 0.5f;

	/** The share of a full stack that one batch moves. */
	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	float mStackTransferSize = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	float mDroneQueueRadius = 2000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	float mDroneQueueSeparationRadius = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	float mDroneQueueVerticalSeparation = 1000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	float mTripPowerCost = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	float mTripPowerPerMeterCost = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	int32 mTripInformationSampleCount = 3;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRDroneVehicle> mStationDrone;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRDroneVehicle> mDockedDrone;

	/** The columns and rows of the input and of the output inventory. */
	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	int8 mStorageSizeX = 1;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	int8 mStorageSizeY = 1;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	int8 mFuelStorageSizeX = 1;

	UPROPERTY( EditDefaultsOnly, Category = "Drone Station" )
	int8 mFuelStorageSizeY = 1;

	/** What the drones take with them. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInputInventory;

	/** What the drones have brought. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mOutputInventory;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mFuelInventory;

	TArray<UKRFactoryConnectionComponent*> mInputConnections;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_DroneStationInfo )
	TObjectPtr<AKRDroneStationInfo> mInfo;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mActorRepresentationCompassMaterial;

	UPROPERTY( Replicated )
	FText mMapText;
};
