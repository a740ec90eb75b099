#pragma once

#include "Rendering/KRSignificanceInterface.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "Save/KRSaveInterface.h"
#include "KRSporeFlower.generated.h"

/** A plant that content sets off when certain actors come near. It dies of damage that breaks destructibles. */
UCLASS()
class TESSELLARIS_API AKRSporeFlower : public AKRStaticReplicatedActor, public IKRSaveInterface, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	float TakeDamage( float damage, const FDamageEvent& damageEvent, AController* instigator, AActor* damageCauser ) override;

	float GetSignificanceRange() override { return mSignificanceRange; }

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns whether the actor is of a class that sets the flower off. */
	UFUNCTION( BlueprintPure, Category = "Spore Flower" )
	bool ActorShouldTriggerFlower( AActor* actor ) const;

protected:
	/** Called when the flower begins to die, unless it is destroyed at once. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Spore Flower" )
	void OnDied();

	UPROPERTY( EditAnywhere, Category = "Spore Flower" )
	TArray<TSubclassOf<AActor>> mTriggerActorClasses;

	/** For content. */
	UPROPERTY( BlueprintReadWrite, Category = "Spore Flower" )
	TArray<TObjectPtr<AActor>> mTriggerActors;

	/** The seconds from a hit until the flower is destroyed. */
	UPROPERTY( EditAnywhere, Category = "Spore Flower" )
	float mDeathTime = 10.f;

	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 8000.f;
};
