#pragma once

#include "KRSubsystem.h"
#include "Map/KRWorldScannableDataGenerator.h"
#include "Save/KRSaveInterface.h"
#include "KRScannableSubsystem.generated.h"

class AKRBuildableRadarTower;
class AKRDropPod;

/**
 * Knows which pickups, drop pods and creature spawners the level was built with, and which of them are left.
 *
 * The lists of the level come from an AKRWorldScannableDataGenerator, on every machine. What is gone, and the radar towers that are told of it, are
 * known to the server only.
 */
UCLASS()
class TESSELLARIS_API AKRScannableSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRScannableSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRScannableSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	bool ShouldSave_Implementation() const override { return true; }

	/** Replaces the lists of the level, and has all radar towers count anew. */
	void AssignScannableData( const AKRWorldScannableDataGenerator* generator );
	const TArray<FWorldScannableData>& GetAvailableItemPickups() const { return mAvailableItemPickups; }
	const TArray<FWorldScannableData>& GetAvailableDropPods() const { return mAvailableDropPods; }
	const TArray<FCreatureSpawnerWorldScannableData>& GetAvailableCreatureSpawners() const { return mAvailableCreatureSpawners; }

	/** Returns whether the pickup has not been destroyed. A pickup that no list has counts as existing. */
	bool DoesPickupExist( const FGuid& pickupGuid ) const { return !mDestroyedPickups.Contains( pickupGuid ); }
	bool HasDropPodBeenLooted( const FGuid& dropPodGuid ) const { return mLootedDropPods.Contains( dropPodGuid ); }
	/** Records that a pod was looted. The pod calls this again whenever it begins play. */
	void OnDropPodLooted( AKRDropPod* dropPod );

	/** A tower that is registered twice is told of everything twice, until UnRegisterRadarTower removes both entries. */
	void RegisterRadarTower( AKRBuildableRadarTower* radarTower ) { mRadarTowers.Add( radarTower ); }
	void UnRegisterRadarTower( AKRBuildableRadarTower* radarTower ) { mRadarTowers.Remove( radarTower ); }

private:
	/** Records the loss of a pickup of the level. Other actors are ignored. */
	UFUNCTION()
	void OnLevelPlacedActorDestroyed( AActor* destroyedActor );

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRBuildableRadarTower>> mRadarTowers;

	UPROPERTY( Transient )
	TArray<FWorldScannableData> mAvailableItemPickups;

	UPROPERTY( Transient )
	TArray<FWorldScannableData> mAvailableDropPods;

	UPROPERTY( Transient )
	TArray<FCreatureSpawnerWorldScannableData> mAvailableCreatureSpawners;

	UPROPERTY( SaveGame )
	TSet<FGuid> mDestroyedPickups;

	UPROPERTY( SaveGame )
	TSet<FGuid> mLootedDropPods;
};
