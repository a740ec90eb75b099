#pragma once

#include "Equipment/KRAmmoType.h"
#include "KRAmmoTypeSpreadshot.generated.h"

/** Ammunition that scatters pellets in a cone. Each pellet is a trace of its own. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAmmoTypeSpreadshot : public UKRAmmoType
{
	GENERATED_BODY()

public:
	void FireAmmunition_Implementation() override;

	/** Called on the server for each pellet that has hit something. */
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void ProcessHit( const FHitResult& hit );
	/** Called with the traces of all pellets, including those that hit nothing. */
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void PlayEffects( const TArray<FHitResult>& hits );
	UFUNCTION( NetMulticast, Unreliable )
	void NetMulticast_PlayEffects( const TArray<FHitResult>& hits );

protected:
	/** The number of pellets of a shot, drawn at random. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	FInt32Interval mNumShots{ 5, 10 };

	/** The full angle of the cone. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	float mSpreadAngleDegrees = 0.f;

private:
	void FirePellets( int32 numPellets );
};
