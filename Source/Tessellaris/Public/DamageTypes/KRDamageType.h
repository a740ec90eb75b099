#pragma once

#include "Engine/HitResult.h"
#include "GameFramework/DamageType.h"
#include "KRDamageType.generated.h"

class AController;
class UAkAudioEvent;
class UParticleSystem;

/**
 * Describes one kind of damage that a hit deals, and applies it. This base class only knocks a character back.
 *
 * Ammunition and the like hold objects of these classes with values of their own. The receiver of the damage only learns the class, and so reads
 * the flags from its default object.
 */
UCLASS( Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRDamageType : public UDamageType
{
	GENERATED_BODY()

public:
	UKRDamageType();

	/** Applies the damage of one hit. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Damage" )
	virtual void ProcessDamage( const FHitResult& hitResult, AController* instigator, AActor* damageCauser, float damageAmount, TArray<AActor*> ignoredActors );

	/** Shows the impact of one hit on this machine. Effects that are not attached to the hit actor are spawned in the world of outer. */
	UFUNCTION( BlueprintCallable, Category = "Damage" )
	virtual void SpawnEffects( const FHitResult& hitResult, AActor* outer );

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Effects" )
	TObjectPtr<UAkAudioEvent> mImpactAudioEvent;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Effects" )
	TObjectPtr<UParticleSystem> mImpactParticle;

	/** Attaches the particle effect and the sound to the hit actor instead of placing them in the world. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Effects" )
	bool mAttachParticleToTarget = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	bool mShouldDamageDestructible = false;

	/** The base damage of one hit. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	float mDamageAmount = 1.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	bool mAlwaysCauseStun = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	bool mIsGasPointType = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	bool mIsGasRadialType = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	bool mPlayerIsAlwaysVulnerable = false;
};
