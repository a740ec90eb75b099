#pragma once

#include "Math/Interval.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "Save/KRSaveInterface.h"
#include "KRCrabHatcher.generated.h"

class AKRCharacterPlayer;
class AKRFlyingBabyCrab;

/** Lets out flying crabs. Content decides when, and what its health means. Whoever hurts it, or one of its crabs, is an enemy of all of them. */
UCLASS()
class TESSELLARIS_API AKRCrabHatcher : public AKRStaticReplicatedActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	float TakeDamage( float damage, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser ) override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Lets out one crab. Returns null without a class for it, and on a client. */
	UFUNCTION( BlueprintCallable, Category = "Crab" )
	AKRFlyingBabyCrab* SpawnBabyCrab();
	/** Makes a player an enemy of the crabs that are there and of those to come. */
	UFUNCTION( BlueprintCallable, Category = "Crab" )
	void RegisterHostilePlayer( AKRCharacterPlayer* player );

	/** Only content reads and changes this. */
	UPROPERTY( BlueprintReadWrite, Replicated, SaveGame, Category = "Crab" )
	float mCurrentHealth = 20.f;

protected:
	UFUNCTION()
	void OnBabyCrabDestroyed( AActor* babyCrabActor );

	UPROPERTY( EditAnywhere, Category = "Crab" )
	TSubclassOf<AActor> mBabyClass;

	/** The crabs appear at random places in a box around this point of the hatcher's frame. */
	UPROPERTY( EditAnywhere, Category = "Crab" )
	FVector mBabySpawnCenterOffset = FVector( 0.0, 0.0, 300.0 );

	/** Half of the size of the box, which does not turn with the hatcher. */
	UPROPERTY( EditAnywhere, Category = "Crab" )
	FVector mBabySpawnExtent = FVector( 100.0, 100.0, 25.0 );

	/** The speed with which a crab flies out, in units per second. */
	UPROPERTY( EditAnywhere, Category = "Crab" )
	FFloatInterval mBabySpawnImpulse = FFloatInterval( 150.f, 500.f );

private:
	TArray<TWeakObjectPtr<AKRCharacterPlayer>> mHostilePlayers; // Each once.
	TArray<TWeakObjectPtr<AKRFlyingBabyCrab>> mSpawnedBabyCrabs;
};
