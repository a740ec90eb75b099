#pragma once

#include "HAL/CriticalSection.h"
#include "KRSubsystem.h"
#include "PhysicsPublic.h"
#include "KRDroneSubsystem.generated.h"

class AKRBuildableDroneStation;
class AKRDroneStationInfo;
class AKRDroneVehicle;
class UKRDroneMovementComponent;

/** One station that a search has found. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FDroneStationData
{
	GENERATED_BODY()

	/** Null in the entry that stands for no station. */
	UPROPERTY( BlueprintReadWrite, Category = "Drone Station" )
	TObjectPtr<AKRDroneStationInfo> Station;

	UPROPERTY( BlueprintReadWrite, Category = "Drone Station" )
	bool IsOrigin = false;

	/** Whether the station's drone flies to the origin. */
	UPROPERTY( BlueprintReadWrite, Category = "Drone Station" )
	bool IsPairedToOrigin = false;

	/** Whether the origin's drone flies to the station. */
	UPROPERTY( BlueprintReadWrite, Category = "Drone Station" )
	bool IsPairedFromOrigin = false;

	/** The distance from the origin in metres. */
	UPROPERTY( BlueprintReadWrite, Category = "Drone Station" )
	float Distance = 0.f;
};

/**
 * Knows all drones and drone stations, names and finds the stations, and moves the drones.
 *
 * The drones move in each step of the world's physics, on the server and on clients alike. Workers find out where each drone should be, and the game thread
 * then puts them there.
 */
UCLASS()
class TESSELLARIS_API AKRDroneSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRDroneSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRDroneSubsystem* Get( const UObject* worldContext );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// --- Stations ---

	/** Adds a station, and names it if it has no name yet. Server only, as is RemoveStation. */
	void AddStation( AKRBuildableDroneStation* station );
	/** Removes a station, which must have been added, and destroys its info. */
	void RemoveStation( AKRBuildableDroneStation* station );
	/** Returns the infos of all stations, in the order in which the stations began play. */
	const TArray<TObjectPtr<AKRDroneStationInfo>>& GetStations() const { return mStations; }

	/** Proposes a name that no station bears. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	FText GenerateStationName() const;
	/** Returns whether no station bears the name, in whatever case. */
	UFUNCTION( BlueprintPure, Category = "Drone Station" )
	bool IsStationNameAvailable( const FString& name ) const;
	/** Renames a station, without a test of the name. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Drone Station" )
	void SetStationName( AKRDroneStationInfo* station, const FString& name );

	/**
	 * Appends the stations that a player can choose from: an entry for no station, the host station, the one that the origin is paired with, and then the
	 * others, the farthest first. Works on clients too.
	 *
	 * @param filter the words that a station's name must contain, in whatever case.
	 * @param connectionsOnly leaves out the stations that are not paired with the origin, in either direction.
	 * @param pairedFirst whether the station that the origin is paired with has its place of its own.
	 * @param includeEmptyStation whether there is an entry for no station.
	 */
	UFUNCTION( BlueprintCallable, Category = "Drone Station" )
	void SearchStations( AKRDroneStationInfo* originStation, AKRDroneStationInfo* hostStation, const FString& filter, bool connectionsOnly, bool excludeOrigin,
		bool pairedFirst, bool includeEmptyStation, UPARAM( ref ) TArray<FDroneStationData>& result ) const;

	/** Lets the drone of origin fly to target, or with null nowhere. This is no remote call, and must be called on the server. */
	UFUNCTION( BlueprintCallable, Category = "Drone Station" )
	void Server_PairStations( AKRDroneStationInfo* origin, AKRDroneStationInfo* target );

	// --- Drones ---

	void RegisterDrone( AKRDroneVehicle* drone ) { mDrones.AddUnique( drone ); }
	void UnregisterDrone( AKRDroneVehicle* drone ) { mDrones.Remove( drone ); }
	const TArray<TObjectPtr<AKRDroneVehicle>>& GetDrones() const { return mDrones; }

	/** Make the component take part in the movement, or no longer. Any thread may call them. */
	void RegisterDroneMovement( UKRDroneMovementComponent* component );
	void UnregisterDroneMovement( UKRDroneMovementComponent* component );
	/** Moves all drones by one step. */
	void TickDroneMovement( float deltaTime );

private:
	/** Where a drone should be after a step. */
	struct FMovementResult
	{
		AKRDroneVehicle* Drone = nullptr;
		FVector Location = FVector::ZeroVector;
		FRotator Rotation = FRotator::ZeroRotator;
	};

	void UpdatePhysics( FPhysScene* scene, float deltaTime );
	void InitializeStationNames();

	FDelegateHandle mPhysicsStepHandle;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRDroneStationInfo>> mStations;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRDroneVehicle>> mDrones;

	UPROPERTY()
	TArray<TObjectPtr<UKRDroneMovementComponent>> mTickingMovementComponents;
	/** Guards mTickingMovementComponents, which workers of the movement and of the factory tick change. */
	FCriticalSection mTickingMovementLock;

	UPROPERTY()
	TArray<FString> mStationNames;

	// The buffers of TickDroneMovement, which keep their memory from step to step.
	TArray<UKRDroneMovementComponent*> mMovingComponents;
	TArray<FMovementResult> mMovementResults;
};
