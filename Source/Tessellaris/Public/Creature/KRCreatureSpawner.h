#pragma once

#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRCreatureSpawner.generated.h"

class AKRCreature;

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
};

/** Stands in the level for a group of creatures of one class. */
UCLASS()
class TESSELLARIS_API AKRCreatureSpawner : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

	// TODO(Creature): spawning the creatures, and filling the saved fields.

public:
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns the class of the creatures, or null. While arachnids are disabled, another class may take the place of theirs. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TSubclassOf<AKRCreature> GetCreatureToSpawn() const;

protected:
	UPROPERTY( EditAnywhere, Category = "Creature" )
	TSubclassOf<AKRCreature> mCreatureClass;

	UPROPERTY( EditAnywhere, Category = "Creature" )
	TSubclassOf<AKRCreature> mCreatureClassArachnidOverride;

	UPROPERTY( SaveGame )
	TArray<FSpawnData> mSpawnData;

	/** Whether the spawner was near a player's base when that was last tested. */
	UPROPERTY( SaveGame )
	bool mCachedIsNearBase = false;
};
