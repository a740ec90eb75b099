#pragma once

#include "GameFramework/Actor.h"
#include "Inventory/InventoryStack.h"
#include "Math/Interval.h"
#include "Save/KRSaveInterface.h"
#include "KRCreatureSpawner.generated.h"

class AKRCreature;
class AKRCreatureSubsystem;
class AKRSplinePath;
class UCapsuleComponent;
class UKRCreatureSpawnerDebugComponent;
class UNavigationSystemV1;

/** The place of one creature of a spawner. */
USTRUCT()
struct TESSELLARIS_API FSpawnData
{
	GENERATED_BODY()

	/** The living creature, or null. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRCreature> Creature;

	/** Whether the creature was killed and has not come back yet. */
	UPROPERTY( SaveGame )
	bool WasKilled = false;

	UPROPERTY( SaveGame )
	int32 NumTimesKilled = 0;

	/** The in-game day on which the creature was killed, until it comes back; otherwise -1. */
	UPROPERTY( SaveGame )
	int32 KilledOnDayNr = INDEX_NONE;

	/** The index in mSplines of the path that the living creature follows, or -1. */
	UPROPERTY( SaveGame )
	int32 SplineIndex = INDEX_NONE;

	void NoteKill( int32 day )
	{
		Creature = nullptr;
		WasKilled = true;
		KilledOnDayNr = day;
		++NumTimesKilled;
	}
};

/**
 * Stands in the level for a group of creatures of one class.
 *
 * The creature subsystem starts the spawner when a player comes near. It then spawns its missing creatures, one in each frame, and goes idle again. A
 * creature that was killed comes back after some days, but not while players have a base here.
 */
UCLASS()
class TESSELLARIS_API AKRCreatureSpawner : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRCreatureSpawner();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	/** Spawns one creature. The spawner only ticks while it is active. */
	void Tick( float deltaTime ) override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool ShouldSave_Implementation() const override { return true; }

	// --- For the creature subsystem, on the server ---

	/** Returns whether there is a creature to spawn now. Creates the places of the creatures if they do not exist yet. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	bool IsReadyToSpawn();
	/** Makes the spawner active until all creatures are there. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void SpawnCreatures();
	void StopSpawning();
	/** Lets creatures come back that were killed long enough before this in-game day. */
	void UpdateKillStatus( int32 day );

	/** Called when a creature of this spawner dies. */
	UFUNCTION()
	virtual void CreatureDied( AActor* thisActor );

	// --- Queries ---

	/** Returns the class of the creatures, or null. While arachnids are disabled, another class may take the place of theirs. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TSubclassOf<AKRCreature> GetCreatureToSpawn() const;
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TSubclassOf<AKRCreature> GetCreatureClass() const { return mCreatureClass; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TSubclassOf<AKRCreature> GetCreatureClassArachnidOverride() const { return mCreatureClassArachnidOverride; }
	/** Returns the living creatures. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TArray<AKRCreature*> GetCreatures() const;
	/** Adds the living creatures that are not in the array yet, and returns a copy of it. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	TArray<AKRCreature*> AppendCreatures( UPARAM( ref ) TArray<AKRCreature*>& out_creatures ) const;
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TArray<AKRSplinePath*> GetSplines() const;
	/** Returns how many creatures the spawner would spawn now. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	int32 GetNumUnspawnedCreatures() const;
	UFUNCTION( BlueprintPure, Category = "Creature" )
	int32 GetTotalNumCreatures() const { return mSpawnData.Num(); }
	/** Returns how near a player must be; 0 without a creature class. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	float GetSpawnDistance() const;
	/** Returns the distance that replaces that of the creature class, or a value that is not above 0. */
	float GetDespawnDistanceOverride() const { return mDespawnDistanceOverride; }
	int32 GetRespawnTimeInDays() const { return mRespawnTimeIndays; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsNearBase() const { return mCachedIsNearBase; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsSpawnerActive() const { return mIsActive; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool VisualizeSpawnDistance() const { return mVisualizeSpawnDistance; }
	const TArray<FSpawnData>& GetSpawnData() const { return mSpawnData; }

	/** Destroys the living creatures, except the persistent ones. They count as never spawned. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void DestroyCreatures();

protected:
	UPROPERTY()
	TObjectPtr<UKRCreatureSpawnerDebugComponent> mDebugComponent;

	UPROPERTY( VisibleAnywhere, Category = "Creature" )
	TObjectPtr<UCapsuleComponent> mCapsuleComponent;

	UPROPERTY( EditAnywhere, Category = "Creature" )
	TSubclassOf<AKRCreature> mCreatureClass;

	/** Takes the place of mCreatureClass if that is an arachnid and arachnids are disabled. */
	UPROPERTY( EditAnywhere, Category = "Creature" )
	TSubclassOf<AKRCreature> mCreatureClassArachnidOverride;

	UPROPERTY( EditAnywhere, Category = "Creature" )
	FInt32Interval mNumberOfCreatures = FInt32Interval( 1, 1 );

	UPROPERTY( EditAnywhere, Category = "Creature" )
	bool mCanSpawnDuringDay = true;

	UPROPERTY( EditAnywhere, Category = "Creature" )
	bool mCanSpawnDuringNight = true;

	/** Creatures appear within this distance. */
	UPROPERTY( EditAnywhere, Category = "Creature" )
	float mSpawnRadius = 200.f;

	UPROPERTY( SaveGame )
	TArray<FSpawnData> mSpawnData;

	/** Each creature gets one of these paths. */
	UPROPERTY( EditInstanceOnly, Category = "Creature" )
	TArray<TObjectPtr<AKRSplinePath>> mSplines;

	/** Each loot component of a creature gets one of these stacks. */
	UPROPERTY( EditAnywhere, Category = "Creature" )
	TArray<FInventoryStack> mAttachedItemLootTable;

	/** Whether the spawner was near a player's base when that was last tested. */
	UPROPERTY( SaveGame )
	bool mCachedIsNearBase = false;

	/** These two replace the distances of the creature class if they are above 0. */
	UPROPERTY( EditAnywhere, Category = "Creature" )
	float mSpawnDistanceOverride = -1.f;

	UPROPERTY( EditAnywhere, Category = "Creature" )
	float mDespawnDistanceOverride = -1.f;

	UPROPERTY( EditAnywhere, Category = "Creature" )
	bool mVisualizeSpawnDistance = false;

	/** The in-game days after which a killed creature comes back; negative for never. */
	UPROPERTY( EditAnywhere, Category = "Creature" )
	int32 mRespawnTimeIndays = 3;

private:
	enum class ESpawnResult : uint8
	{
		Spawned,
		NoPlace, // There is no way to walk on here, or not yet.
		Refused, // By the creature subsystem.
	};

	/** Returns whether there are no places yet. A spawner that has drawn the number 0 keeps it. */
	bool NeedsSpawnData() const { return mSpawnData.IsEmpty() && mSeed == INDEX_NONE; }
	/** Creates the places of the creatures anew. Their number stays the same until the world is loaded again. */
	void PopulateSpawnData();
	bool CanSpawnCreature( const FSpawnData& spawnData ) const;
	bool ShouldResetKillStatus( const FSpawnData& spawnData, int32 day ) const;
	bool IsTimeForCreature() const;
	void TraceForNearbyBase();

	void RegisterAsNavigationInvoker( bool shouldRegister );
	void SpawnSingleCreature();
	ESpawnResult SpawnCreatureFor( FSpawnData& spawnData, UNavigationSystemV1& navigation );
	bool FindSpawnTransform( const AKRCreature& defaultCreature, UNavigationSystemV1& navigation, FTransform& out_transform ) const;
	void AttachLoot( AKRCreature& creature ) const;
	/**
	 * Makes this the spawner of its creatures again, and gives them back their paths. Creatures belong to the persistent level. Their references into the cell
	 * of the spawner are lost whenever the cell leaves, and in each load.
	 */
	void TryRecoupleCreatureAndSpawner();
	/** Learns which of its creatures were killed while its cell was not loaded. */
	void CatchUpOnDeaths( AKRCreatureSubsystem& subsystem );
	/** Gives the creature of this place its path, and draws one if it has none yet. */
	void SetSplineOfCreature( FSpawnData& spawnData ) const;

	bool mIsActive = false;
	bool mIsRegisteredAsNavigationInvoker = false;
	int32 mSeed = INDEX_NONE; // Decides the number of creatures. It is drawn on first use, so anew whenever the world is loaded.
	float mLastNearBaseTraceTime = 0.f; // In world seconds.
};
