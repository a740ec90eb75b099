#pragma once

#include "Creature/KRCreatureActionAnimated.h"
#include "Math/Interval.h"
#include "KRCreatureActionSpawnActor.generated.h"

/** What a spawning action spawns, and when. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRCreatureActionSpawnData
{
	GENERATED_BODY()

	/** One of these classes is picked at random for each actor. */
	UPROPERTY( EditAnywhere, Category = "Spawn" )
	TArray<TSubclassOf<AActor>> ActorTypesToSpawn;

	/** The number of actors for each trigger. */
	UPROPERTY( EditAnywhere, Category = "Spawn" )
	FInt32Interval NumToSpawn = FInt32Interval( 0, 0 );

	/** Notifies of exactly these classes trigger the entry. Their classes must be in mAnimNotifyTriggers too. */
	UPROPERTY( EditAnywhere, Category = "Spawn" )
	TArray<TSubclassOf<UKRAnimNotify>> NotifyTriggers;

	UPROPERTY( EditAnywhere, Category = "Spawn" )
	bool ShouldTriggerOnPerform = false;
};

/** Spawns actors at the creature, which owns them. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionSpawnActor : public UKRCreatureActionAnimated
{
	GENERATED_BODY()

public:
	void PerformAction_Implementation() override;

protected:
	void OnAnimNotify_Implementation( const UKRAnimNotify* notify ) override;

	UPROPERTY( EditAnywhere, Category = "Spawn" )
	TArray<FKRCreatureActionSpawnData> mSpawnData;

private:
	void TriggerSpawnData( const FKRCreatureActionSpawnData& spawnData );
	void SpawnActor( const FKRCreatureActionSpawnData& spawnData );
};
