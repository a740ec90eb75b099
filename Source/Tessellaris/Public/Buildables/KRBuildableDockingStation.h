#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableDockingStation.generated.h"

class AKRDockingStationInfo;
class AKRTargetPoint;
class AKRWheeledVehicle;
class UBoxComponent;
class UKRItemDescriptor;
class UMaterialInterface;
class UTexture2D;

/** What a truck station remembers of a vehicle whose path docks at it. Averages count the last docking as much as all earlier ones. */
USTRUCT()
struct TESSELLARIS_API FDockingVehicleStatistics
{
	GENERATED_BODY()

	/** In seconds. It counts from the first docking on. */
	UPROPERTY( SaveGame )
	float mTimeSinceLastDocking = 0.f;

	/** In seconds; 0 until the first docking. */
	UPROPERTY( SaveGame )
	float mWeightedAverageTimeBetweenDocks = 0.f;

	UPROPERTY( SaveGame )
	float mWeightedAverageItemsTransferred = 0.f;

	/** Whether the averages come from a save, and the vehicle has not docked since. */
	bool IsLoaded = false;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FDockingStationRateChanged );

/**
 * A station that loads or unloads trucks, one at a time, and refuels them.
 *
 * A truck on its path docks when it claims the docking point in the station's area, before it arrives. A truck that a player drives is refuelled as soon
 * as it stands in the area, and docks when he asks for it. Items and fuel move in the factory tick, where the station changes only itself and its trucks.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableDockingStation : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	/** Marks the inputs that fill the fuel inventory. */
	static const FName sFuelTag;

	AKRBuildableDockingStation();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;

	// AKRBuildableFactory
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void Factory_Tick( float dt ) override;
	bool CanProduce_Implementation() const override;
	EProductionStatus GetProductionIndicatorStatus() const override;
	float GetSignificanceRange() override;

	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	UKRInventoryComponent* GetInventory() const { return mInventory; }
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	UKRInventoryComponent* GetFuelInventory() const { return mFuelInventory; }
	/** Returns the actor that stands for the station on the map; on a client, null until it has arrived. */
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	AKRDockingStationInfo* GetInfo() const { return mInfo; }

	// --- Docking. These act on the server only. ---

	/** Docks the actor in place of the one that was docked. Returns false for an actor that cannot dock, or is docked already. */
	UFUNCTION( BlueprintCallable, Category = "Docking Station" )
	virtual bool DockActor( AActor* actor );
	UFUNCTION( BlueprintCallable, Category = "Docking Station" )
	virtual void Undock( bool notifyDockedActor = true );
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	AActor* GetDockedActor() const { return mDockedActor; }

	/** Sets whether the station loads its trucks or unloads them. */
	UFUNCTION( BlueprintCallable, Category = "Docking Station" )
	virtual void SetIsInLoadMode( bool isInLoadMode );
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	virtual bool GetIsInLoadMode() const { return mIsInLoadMode; }
	/** Returns whether items still move between the station and the docked actor. */
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	virtual bool IsLoadUnloading() const { return mIsLoadUnloading; }

	/** Returns whether the station may begin to refuel a vehicle that stands in its area without docking. */
	bool CanBeRefuelingVehicle( const AKRWheeledVehicle* vehicle ) const;
	void SetRefuelingVehicle( AKRWheeledVehicle* vehicle );
	/** Ends the refuelling of this vehicle, and undocks it. Does nothing to other vehicles. */
	void ReleaseVehicle( AKRWheeledVehicle* vehicle );

	/** Returns the seconds for which a vehicle stays at least. */
	float GetMinimumDockingTime() const { return mMinimumDockingTime; }

	// --- Paths ---

	/** Returns whether no floor separates a truck at this place from the dock area. A road may lead over or under a station. */
	bool IsOnSameFloor( const FVector& place ) const;
	/** Appends the registered target points in the station's area, hidden ones included. */
	void FindStationTargets( TArray<AKRTargetPoint*>& out_targets ) const;
	/** Returns the place of the docking points, at the height of the station. */
	FVector GetWorldDockPosition() const;
	/** Returns the height of the highest target point that has been in the station's area. */
	float GetHighestDockingTargetHeight() const { return mHighestDockingTargetHeight; }
	void RaiseHighestDockingTargetHeight( float height ) { mHighestDockingTargetHeight = FMath::Max( mHighestDockingTargetHeight, height ); }

	/** These two register a vehicle whose path docks here. Registering it again starts its statistics afresh, unless they have just been loaded. */
	void AddDockingVehicle( AKRWheeledVehicle* vehicle );
	void RemoveDockingVehicle( AKRWheeledVehicle* vehicle );
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	int32 GetDockingVehicleCount() const { return mDockingVehicles.Num(); }
	/** Returns whether a full stack of the fuel that was moved last lasts each registered vehicle for a lap. */
	bool HasSufficientFuelType() const;

	// --- Rates ---

	/** Returns the items per second that all registered vehicles move here. */
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	float GetItemTransferRate() const { return mItemTransferRate; }
	/** Returns the stacks per second that they could move with full loads. */
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	float GetMaximumStackTransferRate() const { return mMaximumStackTransferRate; }
	/** Returns the fuel items per second that they burn on their paths. */
	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	float GetVehicleFuelConsumptionRate() const { return mVehicleFuelConsumptionRate; }

	/** These three are broadcast on every machine. */
	UPROPERTY( BlueprintAssignable, Category = "Docking Station" )
	FDockingStationRateChanged VehicleFuelConsumptionRateChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Docking Station" )
	FDockingStationRateChanged ItemTransferRateChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Docking Station" )
	FDockingStationRateChanged MaximumStackTransferRateChangedDelegate;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	UMaterialInterface* GetDefaultCompassMaterial();
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FLinearColor GetDefaultRepresentationColor();

protected:
	// AKRBuildableFactory
	void Factory_CollectInput_Implementation() override;
	void Factory_TickProducing( float dt ) override;

	/** Returns the box in which the station serves vehicles. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Docking Station" )
	UBoxComponent* FindDockArea();

	// The station calls the events of these names on the docked actor. Here, only content calls them.

	UFUNCTION( BlueprintImplementableEvent, Category = "Docking Station" )
	void OnBeginLoadVehicle();
	UFUNCTION( BlueprintImplementableEvent, Category = "Docking Station" )
	void OnBeginUnloadVehicle();
	UFUNCTION( BlueprintImplementableEvent, Category = "Docking Station" )
	void OnTransferComplete();

private:
	void EnsureInfoCreated();
	void CacheInputs();
	/** Becomes the host of the target points in the area, and enters the vehicles that drive to them. */
	void AdoptTargets();

	UFUNCTION()
	void OnDockAreaBeginOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex,
		bool isFromSweep, const FHitResult& sweepResult );
	UFUNCTION()
	void OnDockAreaEndOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex );
	bool FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const;

	// The transfer, in KRBuildableDockingStation_Transfer.cpp. These run on a worker of the factory tick.

	/** Moves a batch between the storage and the docked actor. Returns false if there is none left, or no room for it. */
	bool Factory_TransferBatch( UKRInventoryComponent& dockInventory );
	void Factory_LoadFuel( AKRWheeledVehicle& vehicle, float numStacks );
	void LoadUnloadVehicleComplete();

	// Statistics and rates. These may run on a worker too.

	void RecordDocking( AKRWheeledVehicle& vehicle );
	void UpdateMaximumStackTransferRate();
	void UpdateItemTransferRate();
	void UpdateVehicleFuelConsumptionRate();
	/** Stores a rate and broadcasts its change, on the game thread. */
	void SetRate( float AKRBuildableDockingStation::* rate, FDockingStationRateChanged AKRBuildableDockingStation::* changed, float value );

	UFUNCTION()
	void OnRep_VehicleFuelConsumptionRate() { VehicleFuelConsumptionRateChangedDelegate.Broadcast(); }
	UFUNCTION()
	void OnRep_ItemTransferRate() { ItemTransferRateChangedDelegate.Broadcast(); }
	UFUNCTION()
	void OnRep_MaximumStackTransferRate() { MaximumStackTransferRateChangedDelegate.Broadcast(); }

	/** The point at which vehicles dock, in the station's own space. */
	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	FVector2D mDockPosition = FVector2D::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	float mMinimumDockingTime = 10.f;

	UPROPERTY( Transient )
	TObjectPtr<UBoxComponent> mDockArea;

	float mHighestDockingTargetHeight = -3.4e38f;

	/** The columns and rows of the two inventories. */
	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	int8 mStorageSizeX = 4;

	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	int8 mStorageSizeY = 4;

	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	int8 mFuelInventorySizeX = 1;

	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	int8 mFuelInventorySizeY = 1;

	/** The seconds between two batches of items. */
	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	float mTransferSpeed = 1.f;

	/** The seconds in which a full stack of fuel moves. */
	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	float mFuelTransferSpeed = 1.f;

	/** The seconds since the last batch. */
	UPROPERTY()
	float mTransferProgress = 0.f;

	TArray<UKRFactoryConnectionComponent*> mFuelInputs;
	TArray<UKRFactoryConnectionComponent*> mItemInputs;

	UPROPERTY( SaveGame )
	TObjectPtr<AActor> mDockedActor;

	/** The vehicle that is refuelled without being docked. */
	TWeakObjectPtr<AKRWheeledVehicle> mRefuelingVehicle;

	/** Unlike mDockedActor, this still tells of a docked actor that has been destroyed. */
	UPROPERTY( SaveGame )
	bool mHasDockedActor = false;

	UPROPERTY( SaveGame, Replicated )
	bool mIsInLoadMode = true;

	/** The share of a full stack that one batch moves. */
	UPROPERTY( EditDefaultsOnly, Category = "Docking Station" )
	float mStackTransferSize = 0.25f;

	UPROPERTY( SaveGame, Replicated )
	bool mIsLoadUnloading = false;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRDockingStationInfo> mInfo;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mFuelInventory;

	/** Keeps the station significant at any distance, as long as something is docked. */
	UPROPERTY( Replicated )
	bool mForceSignificance = false;

	UPROPERTY( ReplicatedUsing=OnRep_VehicleFuelConsumptionRate )
	float mVehicleFuelConsumptionRate = 0.f;

	UPROPERTY( ReplicatedUsing=OnRep_ItemTransferRate )
	float mItemTransferRate = 0.f;

	UPROPERTY( ReplicatedUsing=OnRep_MaximumStackTransferRate )
	float mMaximumStackTransferRate = 0.f;

	UPROPERTY( SaveGame )
	TMap<TObjectPtr<AKRWheeledVehicle>, FDockingVehicleStatistics> mDockingVehicleStatistics;

	TSet<TWeakObjectPtr<AKRWheeledVehicle>> mDockingVehicles;

	/** The fuel that was moved into a vehicle last. */
	UPROPERTY( Transient )
	TSubclassOf<UKRItemDescriptor> mLastFuelClass;

	/** The items that were moved since the last transfer was complete. */
	UPROPERTY( SaveGame )
	float mItemsTransferred = 0.f;
};
