#pragma once

#include "Equipment/KRAmmoType.h"
#include "KRAmmoTypeInstantHit.generated.h"

/** Ammunition that hits what its trace hits, at once. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAmmoTypeInstantHit : public UKRAmmoType
{
	GENERATED_BODY()

public:
	void FireAmmunition_Implementation() override;

	/** Plays the effects of the shot, and on the server also traces it and deals its damage. */
	void InstantFire();
	/** Traces a shot of the weapon. Without a weapon, only logs an error. */
	void CalcWeaponFire( const FVector& start, const FVector& end, FHitResult& out_hit ) const;
	/** Deals the damage of a hit and broadcasts the shot. Server only. */
	void DealDamage( const FHitResult& hit );
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void ProcessHit( const FHitResult& hit );
	/** Returns the damage that one damage type deals with a hit. */
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	float GetTotalHitDamageAmount( const FHitResult& hit, UKRDamageType* damageType ) const;
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void PlayEffects( const FHitResult& hit );
	UFUNCTION( NetMulticast, Unreliable )
	void NetMulticast_PlayEffects( const FHitResult& hit );

protected:
	/** Whether each shot plays the fire effects of the weapon. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Effects" )
	bool mPlayFireEffects = true;

	/** Made where the shot hits. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	TSubclassOf<UKRNoise> mHitNoise;
};
