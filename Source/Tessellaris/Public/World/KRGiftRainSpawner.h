#pragma once

#include "Engine/TimerHandle.h"
#include "GameFramework/Actor.h"
#include "Math/Interval.h"
#include "Templates/SubclassOf.h"
#include "KRGiftRainSpawner.generated.h"

class AKRCharacterPlayer;
class AKRFallingGiftBundle;

/** A kind of gift, and how often it falls in relation to the others. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRRandomGiftBundleSpawnData
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Gifts" )
	TSubclassOf<AKRFallingGiftBundle> Class;

	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Gifts" )
	int32 SpawnChanceWeight = 0;
};

/** Lets gifts fall around the players while a seasonal event runs. It lives on the server, and is not saved. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRGiftRainSpawner : public AActor
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

	// These three return the gift, or null if none has fallen.

	/** Lets a gift fall from above a place. Does nothing on a client. */
	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	AKRFallingGiftBundle* SpawnRandomGiftAtLocation( const FVector& location );
	/** Lets a gift fall at this horizontal distance from the player, in a random direction. */
	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	AKRFallingGiftBundle* SpawnRandomGiftAroundPlayer( AKRCharacterPlayer* player, float spawnDistance );
	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	AKRFallingGiftBundle* SpawnRandomGiftAroundAnyPlayer( float spawnDistance );

	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	void SetAutomaticGiftSpawningEnabled( bool enabled );
	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	void SetGiftSpawnIntervalMinMax( float intervalSecondsMin, float intervalSecondsMax );
	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	void SetGiftSpawnInterval( const FFloatInterval& intervalSeconds );
	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	void SetAutomaticGiftSpawnLimit( int32 newLimit ) { mAutomaticGiftSpawnLimit = newLimit; }
	/** Blocks a kind of gift, or allows it again. When a blocked kind is drawn, no gift falls. */
	UFUNCTION( BlueprintCallable, Category = "Gifts" )
	void SetGiftBundleClassBlockedFromSpawning( TSubclassOf<AKRFallingGiftBundle> giftBundleClass, bool blocked );

	UFUNCTION( BlueprintPure, Category = "Gifts" )
	bool ShouldAutomaticallySpawnGifts() const;
	UFUNCTION( BlueprintPure, Category = "Gifts" )
	int32 GetAutomaticGiftSpawnLimit() const { return mAutomaticGiftSpawnLimit; }
	UFUNCTION( BlueprintPure, Category = "Gifts" )
	FFloatInterval GetGiftSpawnInterval() const { return mGiftSpawnInterval; }
	UFUNCTION( BlueprintPure, Category = "Gifts" )
	TArray<AKRFallingGiftBundle*> GetSpawnedGiftBundles() const { return TArray<AKRFallingGiftBundle*>( mSpawnedGiftBundles ); }

	/** Draws the kind of the next gift by weight; null for no gift. */
	UFUNCTION( BlueprintNativeEvent, Category = "Gifts" )
	TSubclassOf<AKRFallingGiftBundle> GetGiftBundleClassToSpawn();

	virtual void OnGiftBundleSpawned_Native( AKRFallingGiftBundle* giftBundle );
	UFUNCTION( BlueprintImplementableEvent, Category = "Gifts" )
	void OnGiftBundleSpawned( AKRFallingGiftBundle* giftBundle );
	UFUNCTION( BlueprintImplementableEvent, Category = "Gifts" )
	void OnGiftBundleDestroyed( AKRFallingGiftBundle* giftBundle );

	/** Appends the characters of all players who are alive. */
	void GetRelevantPlayerCharacters( TArray<AKRCharacterPlayer*>& out_players ) const;

	/** Destroys up to this many gifts that are far from every player, the oldest first. Returns how many it has destroyed. */
	int32 TryDestroyOldestGiftBundles( int32 numToDestroy ) const;

private:
	/** Starts the timer, stops it, or shortens it when the new interval asks for that. */
	void UpdateGiftSpawnerTimer();
	void StartGiftSpawnerTimer( float delay );
	UFUNCTION()
	void OnGiftSpawnerTimerFinished();
	UFUNCTION()
	void OnGiftBundleActorDestroyed( AActor* giftBundleActor );

	UPROPERTY( EditDefaultsOnly, Category = "Gifts" )
	TArray<FKRRandomGiftBundleSpawnData> mGiftClasses;

	/** How far above the ground a gift appears. */
	UPROPERTY( EditDefaultsOnly, Category = "Gifts" )
	FFloatInterval mGiftRainSpawnHeightIncrease;

	/** The gifts that still exist, in the order in which they fell. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRFallingGiftBundle>> mSpawnedGiftBundles;

	UPROPERTY( Transient )
	TSet<TSubclassOf<AKRFallingGiftBundle>> mBlockedGiftBundleSpawnClasses;

	UPROPERTY( EditDefaultsOnly, Category = "Gifts" )
	bool mEnableAutomaticGiftSpawning = true;

	/** The time between two gifts, in seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Gifts" )
	FFloatInterval mGiftSpawnInterval = FFloatInterval( 5.f, 25.f );

	/** The horizontal distance of a gift from its player. */
	UPROPERTY( EditDefaultsOnly, Category = "Gifts" )
	FFloatInterval mGiftSpawnRadius = FFloatInterval( 10000.f, 35000.f );

	/** The most gifts that the rain keeps in the world. With 0 or less, none fall by themselves. */
	UPROPERTY( EditDefaultsOnly, Category = "Gifts" )
	int32 mAutomaticGiftSpawnLimit = 15;

	FTimerHandle mGiftSpawnTimer;
};
