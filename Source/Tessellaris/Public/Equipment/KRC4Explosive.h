#pragma once

#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRC4Explosive.generated.h"

class UDamageType;

/** A placed charge. It damages everything around it once, and is destroyed when its effects are over. */
UCLASS()
class TESSELLARIS_API AKRC4Explosive : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRC4Explosive();

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool ShouldSave_Implementation() const override { return true; }
	bool NeedTransform_Implementation() override { return true; }

	/** Sets the charge off. On a client, this only plays the effects. */
	UFUNCTION( BlueprintCallable, Category = "Explosive" )
	void Detonate();

protected:
	UFUNCTION( BlueprintNativeEvent, Category = "Explosive" )
	void PlayExplosionEffects();

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsDetonated )
	bool mIsDetonated = false;

	/** The damage at the centre. */
	UPROPERTY( EditDefaultsOnly, Category = "Explosive" )
	float mBaseDamage = 100.f;

	/** The distance in centimetres at which the damage has fallen to 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Explosive" )
	float mDamageRadius = 1000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Explosive" )
	TSubclassOf<UDamageType> mDamageType;

private:
	UFUNCTION()
	void OnRep_IsDetonated() { Detonate(); }
	/** Plays the effects, and hides the charge until it is destroyed. */
	void Disappear();
};
