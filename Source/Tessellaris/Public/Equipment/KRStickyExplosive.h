#pragma once

#include "World/KRDestructiveProjectile.h"
#include "KRStickyExplosive.generated.h"

/** A thrown explosive that tumbles through the air and sticks to what it hits. It explodes when it is triggered, shot, or at the end of its life span. */
UCLASS()
class TESSELLARIS_API AKRStickyExplosive : public AKRDestructiveProjectile
{
	GENERATED_BODY()

public:
	AKRStickyExplosive();

	void PostInitProperties() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	float TakeDamage( float damageAmount, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser ) override;
	bool ShouldSave_Implementation() const override { return !mHasExploded; }

	/** These explode the projectile after a delay, or at once. The last call counts. Server only. */
	void TriggerSecondary() override;
	void TriggerSecondaryWithDelay( float delayTime ) override;
	UFUNCTION( BlueprintCallable, Category = "Explosive" )
	void SetToDetonate( float delayTime );

protected:
	void OnImpact_Native( const FHitResult& hitResult ) override;

	/** Only content writes this. */
	UPROPERTY( BlueprintReadWrite, ReplicatedUsing=OnRep_DetonateIn, Category = "Explosive" )
	float mDetonateIn = 0.f;

	/** Content sets and uses this. */
	UPROPERTY( BlueprintReadWrite, Category = "Explosive" )
	TObjectPtr<USphereComponent> mEnvironmentDestructionSphere;

private:
	UFUNCTION()
	void OnRep_DetonateIn();
};
