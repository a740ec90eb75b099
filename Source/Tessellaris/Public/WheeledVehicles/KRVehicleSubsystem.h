#pragma once

#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "KRVehicleSubsystem.generated.h"

class AKRVehicle;
class AKRWheeledVehicleInfo;

/** Knows all vehicles of a world. On the server, it makes those near a player drive under physics, and simulates the others. */
// TODO(WheeledVehicles): stations, paths and their points, the saved paths, the rescue of lost vehicles, deadlocks and the chosen vehicle.
UCLASS()
class TESSELLARIS_API AKRVehicleSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRVehicleSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRVehicleSubsystem* Get( const UObject* worldContext );

	AKRVehicleSubsystem() { PrimaryActorTick.bCanEverTick = true; }

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaTime ) override;
	bool ShouldSave_Implementation() const override { return true; }

	const TArray<TObjectPtr<AKRVehicle>>& GetVehicles() const { return mVehicles; }
	void AddVehicle( AKRVehicle* vehicle );
	void RemoveVehicle( AKRVehicle* vehicle ) { mVehicles.Remove( vehicle ); }

	/** Returns the infos of all wheeled vehicles. On a client, an entry is null until its info has arrived. */
	const TArray<TObjectPtr<AKRWheeledVehicleInfo>>& GetWheeledVehicles() const { return mWheeledVehicles; }
	/** These two do nothing on a client. */
	void AddWheeledVehicle( AKRWheeledVehicleInfo* info );
	void RemoveWheeledVehicle( AKRWheeledVehicleInfo* info );

	/** Returns whether the start-up after loading is done. */
	bool HasInitializedTargets() const { return mHasInitializedTargets; }
	/** Returns the squared distance from a vehicle to the nearest player who has a pawn. It is huge without one. */
	float FindClosestPlayerSq( const AKRVehicle* vehicle ) const;
	/** Returns the distance beyond which a vehicle is simulated. It is larger for a real vehicle, so that one at the border does not flip. */
	static float GetEffectiveSimulationDistance( const AKRVehicle* vehicle );

private:
	void TickVehicleSimulation();

	/** How many vehicles are examined in one frame, in rotation. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	int32 mMaxVehicleIterationsPerTick = 10;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRVehicle>> mVehicles;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRWheeledVehicleInfo>> mWheeledVehicles;

	bool mHasInitializedTargets = false;
	int32 mSimulationIndex = 0;
};
