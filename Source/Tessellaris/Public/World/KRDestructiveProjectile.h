#pragma once

#include "Equipment/KRProjectile.h"
#include "KRDestructiveProjectile.generated.h"

class UHierarchicalInstancedStaticMeshComponent;
class UParticleSystem;

/**
 * A projectile whose explosion clears the world around it. The server removes foliage and destroys actors that implement IKRExplosiveDestroyableInterface.
 * Clients run the same explosion for its effects, and learn by replication what is gone.
 */
UCLASS()
class TESSELLARIS_API AKRDestructiveProjectile : public AKRProjectile
{
	GENERATED_BODY()

public:
	AKRDestructiveProjectile();

protected:
	void OnExplode_Implementation() override;

	/** Collects what the destruction sphere overlaps. */
	virtual void PopulateDestructionContainers();
	virtual void HandleFoliageDestruction();
	virtual void HandleActorDestruction();

	/** What the explosion reaches. */
	UPROPERTY( VisibleDefaultsOnly, Category = "Destruction" )
	TObjectPtr<USphereComponent> mDestructionCollisionComp;

	/** Whether the explosion destroys actors. */
	UPROPERTY( EditDefaultsOnly, Category = "Destruction" )
	bool mDestroysRelevantActors = true;

	UPROPERTY( EditDefaultsOnly, Category = "Destruction" )
	bool mDestroysFoliage = true;

	/** The most foliage effects that one explosion spawns. */
	UPROPERTY( EditDefaultsOnly, Category = "Destruction" )
	int32 mMaxParticleSpawnsPerDetonation = 30;

	// What the running explosion has found. Both are empty at other times.

	TArray<UHierarchicalInstancedStaticMeshComponent*> mDestructionFoliageComponents;
	TArray<AActor*> mDestructionActors;

private:
	/** An effect in place of a foliage instance. */
	struct FFoliageEffect
	{
		FVector Location;
		UParticleSystem* Effect;
		int32 Priority;
	};

	/** Removes the instances of a component in the sphere, and adds their effects. On a client, it only adds the effects. */
	void DestroyFoliageOf( UHierarchicalInstancedStaticMeshComponent& component, TArray<FFoliageEffect>& out_effects );
	/** Spawns the effects with the highest priorities. */
	void SpawnFoliageEffects( TArray<FFoliageEffect>& effects );
};
