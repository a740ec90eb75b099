#pragma once

#include "Equipment/KRAmmoTypeInstantHit.h"
#include "KRAmmoTypeLaser.generated.h"

/** Instant-hit ammunition whose damage grows with the dispersion of the weapon. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAmmoTypeLaser : public UKRAmmoTypeInstantHit
{
	GENERATED_BODY()

public:
	UKRAmmoTypeLaser() { mPlayFireEffects = false; }

	float GetTotalHitDamageAmount_Implementation( const FHitResult& hit, UKRDamageType* damageType ) const override;

protected:
	/** The share of the damage that is added at full dispersion: 1 doubles it. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Damage" )
	float mBonusChargeDamagePercentage = 0.f;
};
