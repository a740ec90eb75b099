#pragma once

#include "Buildables/KRBuildingTagInterface.h"
#include "Drones/KRDroneFuel.h"
#include "Drones/KRDroneTrip.h"
#include "GameFramework/Info.h"
#include "Save/KRSaveInterface.h"
#include "KRDroneStationInfo.generated.h"

class AKRBuildableDroneStation;
class AKRDroneVehicle;

/** What the drone of a station does. It tells of the drone also while the drone is elsewhere. */
UENUM( BlueprintType )
enum class EDroneStatus : uint8
{
	EDS_NO_DRONE,
	EDS_DOCKED,
	EDS_LOADING,
	EDS_TAKEOFF,
	EDS_EN_ROUTE,
	EDS_DOCKING,
	EDS_UNLOADING,
	EDS_NOT_ENOUGH_FUEL,
	EDS_CANNOT_UNLOAD,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnDroneStatusChanged, EDroneStatus, status );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDroneFuelInformationChanged, const TArray<FKRDroneFuelInformation>&, fuelInformation );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDroneActiveFuelChanged, TSubclassOf<UKRItemDescriptor>, fuelType );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnDroneTripStatisticsChanged, const FKRDroneTripStatistics&, statistics );

/**
 * Stands in for a drone station on every machine, however far away the station is. It carries the station's name, its pairing, and what is known of its
 * drone.
 *
 * The station creates it on the server, and the drone subsystem destroys it when the station ends. Without authority, only the getters may be called.
 */
UCLASS()
class TESSELLARIS_API AKRDroneStationInfo : public AInfo, public IKRSaveInterface, public IKRBuildingTagInterface
{
	GENERATED_BODY()

public:
	AKRDroneStationInfo();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// IKRBuildingTagInterface
	bool HasBuildingTag_Implementation() const override { return true; }
	void SetHasBuildingTag_Implementation( bool hasBuildingTag ) override {}
	FString GetBuildingTag_Implementation() const override { return mBuildingTag; }
	void SetBuildingTag_Implementation( const FString& buildingTag ) override;

	/** Takes over the station's class and place. Server only. */
	void SetStation( AKRBuildableDroneStation* station );
	/** Null on clients. */
	AKRBuildableDroneStation* GetStation() const { return mStation; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	FVector GetStationLocation() const { return mStationLocation; }

	// --- Pairing ---

	/** Makes otherStation the one to which this station's drone flies; null for none. */
	UFUNCTION( BlueprintCallable, Category = "Drone Station" )
	void PairStation( AKRDroneStationInfo* otherStation );
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	AKRDroneStationInfo* GetPairedStation() const { return mPairedStation; }
	/** Returns the stations that are paired to this one, whose drones come here. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	TArray<AKRDroneStationInfo*> GetConnectedStations() const { return TArray<AKRDroneStationInfo*>( mConnectedStations ); }
	void AddConnectedStation( AKRDroneStationInfo* station );
	void RemoveConnectedStation( AKRDroneStationInfo* station ) { mConnectedStations.Remove( station ); }

	// --- The drone's status and trips ---

	/** May be called on a worker of the factory tick. */
	void SetDroneStatus( EDroneStatus status );
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	EDroneStatus GetDroneStatus() const { return mDroneStatus; }

	/** Files a finished trip, and forgets the oldest one if the station keeps no more. */
	void RegisterDroneTripInformation( const FDroneTripInformation& tripInformation );
	void ClearLatestDroneTrips();
	const TArray<FDroneTripInformation>& GetLatestDroneTrips() const { return mLatestDroneTrips; }

	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetLatestRoundTripTime() const { return mDroneTripStatistics.LatestRoundTripTime; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	int32 GetLatestTripIncomingItemAmount() const { return mDroneTripStatistics.LatestIncomingItemAmount; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	int32 GetLatestTripOutgoingItemAmount() const { return mDroneTripStatistics.LatestOutgoingItemAmount; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetLatestIncomingItemStackRate() const { return mDroneTripStatistics.LatestIncomingItemStackRate; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetLatestOutgoingItemStackRate() const { return mDroneTripStatistics.LatestOutgoingItemStackRate; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageRoundTripTime() const { return mDroneTripStatistics.AverageRoundTripTime; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageTripIncomingItemAmount() const { return mDroneTripStatistics.AverageIncomingItemAmount; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageTripOutgoingItemAmount() const { return mDroneTripStatistics.AverageOutgoingItemAmount; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageIncomingItemRate() const { return mDroneTripStatistics.AverageIncomingItemRate; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageOutgoingItemRate() const { return mDroneTripStatistics.AverageOutgoingItemRate; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageIncomingItemStackRate() const { return mDroneTripStatistics.AverageIncomingItemStackRate; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageOutgoingItemStackRate() const { return mDroneTripStatistics.AverageOutgoingItemStackRate; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetMedianRoundTripTime() const { return mDroneTripStatistics.MedianRoundTripTime; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetMedianTripIncomingItemAmount() const { return mDroneTripStatistics.MedianIncomingItemAmount; }
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetMedianTripOutgoingItemAmount() const { return mDroneTripStatistics.MedianOutgoingItemAmount; }

	// What comes to this station and leaves it, with its own drone and with those of the connected stations. A drone without trips counts as estimated.

	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetLatestEstimatedTotalIncomingItemStackRate() const;
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetLatestEstimatedTotalOutgoingItemStackRate() const;
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageTotalIncomingItemRate() const;
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageTotalIncomingItemStackRate() const;
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageTotalOutgoingItemRate() const;
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetAverageTotalOutgoingItemStackRate() const;
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	float GetEstimatedTotalTransportRate() const;

	// --- Fuel ---

	/** Estimates the trip to the paired station and back anew, for each fuel of the drone. */
	void UpdateDroneFuelInformation();
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	const TArray<FKRDroneFuelInformation>& GetDroneFuelInformation() const { return mDroneFuelInformation; }
	/** Returns the energy that a drone burns on its way from here to the other station and back. */
	float CalculateStationTripPowerCost( const AKRDroneStationInfo* otherStation ) const;
	/** Returns the fuels that the station's class of drones accepts. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	TArray<FKRDroneFuelType> GetDroneFuelTypes() const;

	/** Does nothing on a client. */
	void UpdateActiveDroneFuelType( TSubclassOf<UKRItemDescriptor> item );
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	TSubclassOf<UKRItemDescriptor> GetDroneActiveFuelType() const { return mActiveDroneFuelType; }
	/** Returns the estimate for the fuel that the drone burns now. All its values are 0 if there is none. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	FKRDroneFuelInformation GetActiveFuelInfo() const;
	/** Like GetActiveFuelInfo, but returns null if there is none. */
	const FKRDroneFuelInformation* Native_GetActiveFuelInfo() const;

	void SetLastInsertedFuelType( TSubclassOf<UKRItemDescriptor> item ) { mLastInsertedFuelType = item; }
	/** Returns the item that was put into the station's fuel inventory last. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	TSubclassOf<UKRItemDescriptor> GetLastInsertedFuelType() const { return mLastInsertedFuelType; }

	// These four are broadcast on every machine, on the game thread.

	UPROPERTY( BlueprintAssignable, Category = "Drone Station" )
	FOnDroneStatusChanged DroneStatusChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Drone Station" )
	FDroneFuelInformationChanged DroneFuelInformationChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Drone Station" )
	FDroneActiveFuelChanged DroneActiveFuelChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Drone Station" )
	FOnDroneTripStatisticsChanged DroneTripStatisticsChangedDelegate;

protected:
	/** Called after each change of the pairing. Server only. */
	UFUNCTION( BlueprintNativeEvent, Category = "Drone Station" )
	void OnPairedStationUpdate();

private:
	UFUNCTION()
	void OnPairedStationDestroyed( AActor* destroyedActor );
	/** Enters this station at the paired one, and listens for its end. */
	void ConnectToPairedStation();
	void DisconnectFromPairedStation();
	void UpdateDroneTripStatistics();
	/** Estimates a round trip with one fuel. The climb is the sum of both stations, and both lengths are in units. */
	static FKRDroneFuelInformation EstimateTrip( const AKRDroneVehicle& drone, const FKRDroneFuelType& fuel, float tripCost, float climb, float distance );
	/** Returns the transport rate of the active fuel's estimate; 0 if there is none. */
	float GetActiveTransportRate() const;
	/** Returns this station's value plus the sum of the other value of all connected stations. */
	float SumOverStations( float own, TFunctionRef<float( const AKRDroneStationInfo& )> getOther ) const;

	UFUNCTION()
	void OnRep_DroneStatus();
	UFUNCTION()
	void OnRep_DroneFuelInformation() { DroneFuelInformationChangedDelegate.Broadcast( mDroneFuelInformation ); }
	UFUNCTION()
	void OnRep_ActiveDroneFuelType() { DroneActiveFuelChangedDelegate.Broadcast( mActiveDroneFuelType ); }
	UFUNCTION()
	void OnRep_DroneTripStatistics() { DroneTripStatisticsChangedDelegate.Broadcast( mDroneTripStatistics ); }

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mStation;

	UPROPERTY( Replicated )
	FVector mStationLocation = FVector::ZeroVector;

	UPROPERTY( Replicated )
	TSubclassOf<AKRBuildableDroneStation> mStationClass;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRDroneStationInfo> mPairedStation;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRDroneStationInfo>> mConnectedStations;

	/** The station's name. */
	UPROPERTY( SaveGame, Replicated )
	FString mBuildingTag;

	UPROPERTY( ReplicatedUsing=OnRep_DroneStatus )
	EDroneStatus mDroneStatus = EDroneStatus::EDS_NO_DRONE;

	UPROPERTY( ReplicatedUsing=OnRep_DroneFuelInformation )
	TArray<FKRDroneFuelInformation> mDroneFuelInformation;

	UPROPERTY( ReplicatedUsing=OnRep_ActiveDroneFuelType )
	TSubclassOf<UKRItemDescriptor> mActiveDroneFuelType;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRItemDescriptor> mLastInsertedFuelType;

	/** The oldest trip comes first. */
	UPROPERTY( SaveGame )
	TArray<FDroneTripInformation> mLatestDroneTrips;

	UPROPERTY( ReplicatedUsing=OnRep_DroneTripStatistics )
	FKRDroneTripStatistics mDroneTripStatistics;
};
