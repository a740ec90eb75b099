#pragma once

#include "DamageTypes/KRDamageType.h"
#include "KRPointDamageType.generated.h"

/** Damages the actor that was hit, and knocks it back. */
UCLASS()
class TESSELLARIS_API UKRPointDamageType : public UKRDamageType
{
	GENERATED_BODY()

public:
	void ProcessDamage(
		const FHitResult& hitResult, AController* instigator, AActor* damageCauser, float damageAmount, TArray<AActor*> ignoredActors ) override;
};
