#pragma once

#include "DamageTypes/KRDamageType.h"
#include "KRRadialDamageType.generated.h"

/** Damages everything around the impact that is not hidden from it, knocks back the characters in range, and can remove foliage. */
UCLASS()
class TESSELLARIS_API UKRRadialDamageType : public UKRDamageType
{
	GENERATED_BODY()

public:
	/** Needs a causer or an instigator to find the world. A character that was hit directly is launched twice: by the blast, and then by the hit. */
	void ProcessDamage(
		const FHitResult& hitResult, AController* instigator, AActor* damageCauser, float damageAmount, TArray<AActor*> ignoredActors ) override;

	/** The distance in centimetres at which the damage has fallen to 0 and the knockback ends. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	float mDamageRadius = 100.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	bool mShouldRemoveFoliage = false;

	/** The exponent with which the knockback grows from nothing at the origin to DamageImpulse at the edge. With 0, it is the same everywhere. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	float mDamageImpulseFalloff = 1.f;

	/** Only content reads this. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Damage" )
	float mDestructibleImpulseFalloff = 1.f;

private:
	void KnockBackCharacters( const AActor& worldContext, const FVector& origin ) const;
	void RemoveFoliage( const AActor& worldContext, const FVector& origin, AController* instigator ) const;
};
