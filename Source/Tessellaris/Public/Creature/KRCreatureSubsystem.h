#pragma once

#include "AI/KRNoise.h"
#include "Creature/KRCrabSwarm.h"
#include "Creature/KRCreature.h"
#include "KRSubsystem.h"
#include "NavMesh/RecastNavMesh.h"
#include "Save/KRSaveInterface.h"
#include "KRCreatureSubsystem.generated.h"

class AKRCreatureSpawner;
class AKRFlyingBabyCrab;
struct FAIStimulus;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnCreatureSpawnerChanged, AKRCreatureSpawner* /*spawner*/ );

/** What happens to the creatures that are already in the world when their kind is replaced or switched off. */
UENUM( BlueprintType )
enum class ECreatureReplaceAction : uint8
{
	NOTHING,
	KILL,
	DESTROY
};

/** A kind of creature that is spawned instead of another one. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCreatureClassOverride
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Creature" )
	TSubclassOf<AKRCreature> CreatureClassToReplace;

	UPROPERTY( EditAnywhere, Category = "Creature" )
	TSubclassOf<AKRCreature> CreatureClassOverride;
};

USTRUCT()
struct TESSELLARIS_API FSpawnerInfo
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<AKRCreatureSpawner> Spawner;

	/** The squared distance to the nearest player's pawn; the largest float if no player has a pawn. */
	UPROPERTY()
	float PlayerDistanceSq = 0.f;
};

/** The death of a creature whose spawner does not know of it yet. */
USTRUCT()
struct TESSELLARIS_API FUnreportedCreatureDeath
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	FString SpawnerPath;

	/** The in-game day of the death. */
	UPROPERTY( SaveGame )
	int32 Day = 0;
};

/** How the navigation mesh of one agent is built. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FAgentGenerationProperties
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Navigation" )
	FName agentName;

	/** Whether the size of a tile is that of a cell, multiplied by autoTileSizeMultiplier. */
	UPROPERTY( EditAnywhere, Category = "Navigation" )
	bool autoTileSize = false;

	UPROPERTY( EditAnywhere, Category = "Navigation" )
	float autoTileSizeMultiplier = 0.f;

	UPROPERTY( EditAnywhere, Category = "Navigation" )
	FRecastNavMeshGenerationProperties navGenerationProperties;
};

/**
 * Decides which creatures are in the world. It starts the spawners near players while there are few creatures, and removes creatures that no player is
 * near. Persistent creatures do not count, and are only switched off.
 *
 * Only the server manages creatures. Spawners and creatures register when they begin play. Only the deaths that a spawner does not know of yet are saved.
 */
UCLASS()
class TESSELLARIS_API AKRCreatureSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRCreatureSubsystem();

	static AKRCreatureSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCreatureSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaTime ) override;

	bool ShouldSave_Implementation() const override { return true; }
	bool NeedTransform_Implementation() override { return false; }

	// --- Registration, by the objects themselves ---

	void RegisterSpawner( AKRCreatureSpawner* spawner );
	void UnregisterSpawner( AKRCreatureSpawner* spawner );
	void RegisterCreature( AKRCreature* creature );
	void UnregisterCreature( AKRCreature* creature );
	void RegisterFlyingBabyCrab( AKRFlyingBabyCrab* crab ) { mAllFlyingBabyCrabs.AddUnique( crab ); }
	void UnregisterFlyingBabyCrab( AKRFlyingBabyCrab* crab ) { mAllFlyingBabyCrabs.Remove( crab ); }

	/** Keeps the death of a creature until the cell of its spawner is loaded. */
	void RememberDeath( const FString& spawnerPath );
	/** Returns the in-game days on which creatures of the spawner died while its cell was not loaded, and forgets these deaths. */
	TArray<int32> TakeUnreportedDeaths( const AKRCreatureSpawner& spawner );

	FOnCreatureSpawnerChanged mOnSpawnerRegistered;
	FOnCreatureSpawnerChanged mOnSpawnerUnregistered;

	const TArray<TObjectPtr<AKRCreature>>& GetAllCreatures() const { return mAllCreatures; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	int32 GetNumActiveCreatures( bool includePersistent ) const;

	// --- Spawning, in KRCreatureSubsystem_Frame.cpp ---

	/**
	 * Begins the deferred spawn of a creature or of what replaces it. The caller finishes the spawn. Returns null if there are too many creatures, if there
	 * is no such class, or if it is an arachnid while those are disabled.
	 */
	AKRCreature* BeginSpawningCreature( TSubclassOf<AKRCreature> creatureClass, const FTransform& transform );
	/** Has the last word on the class of a creature that is about to be spawned. Returns it unchanged, unless content decides otherwise. */
	UFUNCTION( BlueprintNativeEvent, Category = "Creature" )
	TSubclassOf<AKRCreature> OverrideSpawnedCreatureClass( TSubclassOf<AKRCreature> creatureClassToSpawn );
	/** Starts all idle spawners near players, and lets them bring back every creature that was killed. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void ForceTriggerSpawnersInRange();

	// --- Rules, in KRCreatureSubsystem_Rules.cpp ---

	/** Lets one kind of creature take the place of another. Replacing a kind with itself ends its replacement. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void AddCreatureClassOverride( TSubclassOf<AKRCreature> classToReplace, TSubclassOf<AKRCreature> overrideClass, ECreatureReplaceAction replaceAction );
	void AddCreatureClassOverride( const FCreatureClassOverride& classOverride, ECreatureReplaceAction replaceAction );
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void RemoveCreatureClassOverride( TSubclassOf<AKRCreature> creatureClass );
	/** Returns the class that replaces exactly this one, or the class itself. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TSubclassOf<AKRCreature> GetOverriddenCreatureClass( TSubclassOf<AKRCreature> creatureClass ) const;

	/** The action meets the arachnids when they are disabled, and what was spawned in their place when they are enabled. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void SetArachnidCreaturesDisabled( bool disabled, ECreatureReplaceAction replaceAction );
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool GetArachnidCreaturesDisabled() const { return mArachnidCreaturesDisabled; }

	/** Returns whether exactly this class is protected. Creatures do not attack it, and homing ammunition prefers other targets. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsProtectedCreature( TSubclassOf<AKRCreature> creatureClass ) const;

	/** Without stress, no creature flees. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void SetCreatureStressEnabled( bool enabled );
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsCreatureStressEnabled() const { return mCreatureStressEnabled; }
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void SetCreaturesCanAttackEachother( bool canAttack ) { mCreaturesCanAttackEachother = canAttack; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool CanCreaturesAttackEachother() const { return mCreaturesCanAttackEachother; }

	// --- Noises ---

	/** Returns the noise class with this name, or null. */
	UFUNCTION( BlueprintPure, Category = "Noise" )
	TSubclassOf<UKRNoise> GetNoiseClassFromFName( FName noiseName ) const;
	/** Returns the kind of noise that was heard; null if it was no noise of the game. */
	UFUNCTION( BlueprintPure, Category = "Noise" )
	TSubclassOf<UKRNoise> GetNoiseClassFromStimulus( const FAIStimulus& stimulus ) const;

protected:
	UFUNCTION()
	void OnCreaturePersistenceUpdated( AKRCreature* creature, bool isPersistent );
	UFUNCTION()
	void OnLevelRemovedFromWorld( ULevel* level, UWorld* world );
	void DespawnCreaturesInlevel( ULevel* level );

	UPROPERTY( EditDefaultsOnly, Category = "Navigation" )
	TArray<FAgentGenerationProperties> mNavAgentGenerationProperties;

	/** How many creatures there can be, without the persistent ones. */
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	int32 mMaxNumCreatures = 20;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	bool mCreaturesCanAttackEachother = false;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TArray<TSubclassOf<AKRCreature>> mProtectedCreatures;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TArray<FCreatureClassOverride> mDefaultCreatureClassOverrides;

private:
	void PopulateNoiseClassArray();
	void ApplyNavAgentGenerationProperties();

	// The work of a frame, in this order.
	void ManageCreatures();
	void ManageFlyingBabyCrabs( float deltaTime );
	void UpdateSpawners();
	void ManageSpawningNewCreatures();

	bool ShouldDespawn( const AKRCreature& creature ) const;
	/** Returns whether the place is in a part of the world that is streamed in. */
	bool IsLocationLoaded( const FVector& location ) const;
	/** Returns the distance from the nearest player's pawn to the creature or its spawner; -1 if no player has a pawn. */
	float GetPlayerDistance( const AKRCreature& creature ) const;
	void DespawnCreature( AKRCreature& creature );
	int32 GetPassedDays() const;

	/** Applies the action to the creatures that the predicate accepts. */
	void ReplaceExistingCreatures( ECreatureReplaceAction replaceAction, TFunctionRef<bool( const AKRCreature& )> predicate );
	void HandleExistingCreatureReplacement( AKRCreature* creature, ECreatureReplaceAction replaceAction );

	/** In the order of their registration. */
	UPROPERTY( Transient )
	TArray<FSpawnerInfo> mAllSpawners;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRCreature>> mAllCreatures;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRCreature>> mAllPersistentCreatures;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRFlyingBabyCrab>> mAllFlyingBabyCrabs;

	UPROPERTY( SaveGame )
	TArray<FUnreportedCreatureDeath> mUnreportedDeaths;

	FKRCrabSwarm mFlyingBabyCrabSwarm; // In the order of mAllFlyingBabyCrabs, during their parallel pass.

	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRNoise>> mAllNoiseClasses;

	/** The overrides in force, at most one for each class. */
	UPROPERTY( Transient )
	TArray<FCreatureClassOverride> mCreatureClassOverrides;

	bool mArachnidCreaturesDisabled = false;
	bool mCreatureStressEnabled = true;
};
