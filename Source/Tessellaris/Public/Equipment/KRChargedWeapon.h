#pragma once

#include "Equipment/KRWeapon.h"
#include "KRChargedWeapon.generated.h"

class AKRProjectile;

/**
 * Throws projectiles, the harder the longer primary fire was held. Secondary fire triggers all that were thrown, one after the other.
 *
 * The holder's machine throws: content calls ExecutePrimaryFire there when a charge has ended.
 */
UCLASS()
class TESSELLARIS_API AKRChargedWeapon : public AKRWeapon
{
	GENERATED_BODY()

public:
	AKRChargedWeapon();

	/** Owns the thrown projectiles again, which take their damage multiplier from the weapon. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;
	/** Also knows "LowCharged", "MediumCharged" and "FullyCharged". */
	bool IsEquipmentMontageTagAllowed_Implementation( FName montageTag ) const override;

	/** Throws a projectile from a place, with the force of the charge. Does nothing unless the holder is a player at this machine. */
	UFUNCTION( BlueprintCallable, Category = "Charged Weapon" )
	void ExecutePrimaryFire( FVector spawnLocation );
	/** These two trigger all projectiles that were thrown. On a client, they send the request to the server. */
	UFUNCTION( BlueprintCallable, Category = "Charged Weapon" )
	void ExecuteSecondaryFire();
	UFUNCTION( BlueprintCallable, Category = "Charged Weapon" )
	void StartChargedProjectileSecondary();
	/** Returns the charge, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Charged Weapon" )
	float GetChargePct() const;

	UFUNCTION( Server, Reliable )
	void Server_ExecuteSecondaryFire();
	UFUNCTION( Server, Reliable )
	void Server_StartChargedProjectileSecondary();
	/** Ignores a transform that is not finite, and brings the force into its limits. Also throws if the weapon was put away right after the charge had ended. */
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_SpawnChargedProjectile( const FTransform& transform, int32 throwForce );

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;
	void Multicast_BeginPrimaryFire_Implementation() override;
	void EndPrimaryFire() override;
	/** The dispersion follows the charge. */
	void UpdateDispersion( float deltaSeconds ) override;
	/** Gives the projectile its velocity. */
	void OnAmmoFired( AActor* spawnedActor ) override;

	/** Called on every machine. */
	UFUNCTION( BlueprintNativeEvent, Category = "Charged Weapon" )
	void OnPrimaryFireStarted();
	UFUNCTION( BlueprintNativeEvent, Category = "Charged Weapon" )
	void OnPrimaryFireEnded();
	UFUNCTION( BlueprintNativeEvent, Category = "Charged Weapon" )
	void OnSecondaryFirePressed();

	/** The projectiles that were thrown and not triggered yet. */
	UPROPERTY( SaveGame )
	TArray<TObjectPtr<AKRProjectile>> mDispensedProjectiles;

	/** The seconds until the charge is full. */
	UPROPERTY( EditDefaultsOnly, Category = "Charged Weapon" )
	float mMaxChargeTime = 0.f;

	/** After a charge has ended, no new one starts for so many seconds, and secondary fire does nothing. */
	UPROPERTY( EditDefaultsOnly, Category = "Charged Weapon" )
	float mReleaseCooldown = 0.f;

	/** The speed of a throw in centimetres per second, with a full charge and without one. */
	UPROPERTY( EditDefaultsOnly, Category = "Charged Weapon" )
	int32 mMaxThrowForce = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Charged Weapon" )
	int32 mMinThrowForce = 0;

	/** The seconds between two projectiles that are triggered together. */
	UPROPERTY( EditDefaultsOnly, Category = "Charged Weapon" )
	float mDelayBetweenSecondaryTriggers = 0.25f;

private:
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_SecondaryFirePressed();
	/** Ends the charge. */
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_ResetPressTimestamp();

	/** On a client, sends the request to the server. */
	void SpawnChargedProjectile( const FTransform& transform, int32 throwForce );
	void TriggerDispensedProjectiles();
	void ForgetLostProjectiles();
	bool IsCoolingDown() const;
	float GetTimeSeconds() const;

	/** The force of the throw in progress. */
	int32 mCurrentThrowForce = 0;
	/** The world time at which the charge has started; negative without a charge. */
	float mChargeStartTime = -1.f;
	float mLastReleaseTime = 0.f;
	/** Whether the weapon is being put away. A charge that ends by this throws nothing, because the item may already have left with its magazine. */
	bool mIsBeingPutAway = false;
	/** On the server, who put the weapon away after his charge had ended, but before his machine could throw. */
	TWeakObjectPtr<AKRCharacterPlayer> mLateThrower;
};
