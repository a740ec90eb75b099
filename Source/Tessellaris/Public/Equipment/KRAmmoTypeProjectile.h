#pragma once

#include "Equipment/KRAmmoTypeHomingBase.h"
#include "KRAmmoTypeProjectile.generated.h"

class AKRProjectile;

/** Ammunition that spawns a projectile. An override that is negative leaves the projectile's own value. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAmmoTypeProjectile : public UKRAmmoTypeHomingBase
{
	GENERATED_BODY()

public:
	void FireAmmunition_Implementation() override;

	/** Spawns the projectile. Server only. */
	void ProjectileFire();
	/** Gives a projectile its values before its spawn is finished. */
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void SetupProjectile( AKRProjectile* projectile );

	UFUNCTION( BlueprintPure, Category = "Ammo" )
	TSubclassOf<AKRProjectile> GetProjectileClass() const { return mProjectileClass; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetInitialSpeedOverride() const { return mInitialProjectileSpeedOverride; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	TArray<UKRDamageType*> GetDamageTypesEndOfLife() const { return TArray<UKRDamageType*>( mDamageTypesAtEndOfLife ); }
	float GetProjectileLifespan() const { return mProjectileLifespan; }
	float GetProjectileStickspan() const { return mProjectileStickspan; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	TSubclassOf<AKRProjectile> mProjectileClass;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	float mInitialProjectileSpeedOverride = -1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	float mProjectileMaxSpeedOverride = -1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	float mProjectileHealthOverride = -1.f;

	/** The seconds after which the projectile explodes. */
	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	float mProjectileLifespan = 10.f;

	/** The seconds for which the projectile stays after an impact. */
	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	float mProjectileStickspan = 5.f;

	/** Only content reads this. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Projectile" )
	bool mCanTakeDamageBySameProjectileOrChild = true;

	UPROPERTY( EditDefaultsOnly, Instanced, SaveGame, Category = "Projectile" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypesAtEndOfLife;

	/** These four curves are described at the members of the projectile that take them over. */
	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	FRuntimeFloatCurve mGravityScaleOverLifespan;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile|Homing" )
	bool mHomingProjectile = false;

	/** Only content reads this. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Projectile|Homing" )
	bool mHomingNeedsValidTarget = false;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile|Homing" )
	float mMaxHomingAccelerationMagnitudeOverride = -1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile|Homing" )
	FRuntimeFloatCurve mHomingMagnitudeMultiplierOverLifespan;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile|Homing" )
	FRuntimeFloatCurve mHomingMagnitudeMultiplierOverDistanceToTarget;
};
