#pragma once

#include "Equipment/KRAmmoTypeHomingBase.h"
#include "KRAmmoTypeHoming.generated.h"

/** Homing ammunition that hits its target at once. Without a target, it hits what lies along the aim. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAmmoTypeHoming : public UKRAmmoTypeHomingBase
{
	GENERATED_BODY()

public:
	void FireAmmunition_Implementation() override;

	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void ProcessHit( const FHitResult& hit );
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void PlayEffects( const FHitResult& hit );
	UFUNCTION( NetMulticast, Unreliable )
	void NetMulticast_PlayEffects( const FHitResult& hit );
};
