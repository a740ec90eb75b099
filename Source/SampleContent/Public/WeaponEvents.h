#pragma once

#include "Character/KRAnimNotify.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "WeaponEvents.generated.h"

class AKRChargedWeapon;
class AKREquipmentStunSpear;
class AKRProjectile;
class AKRWeapon;

/** The bodies of the events that the sample game's weapons and projectiles answer. */
UCLASS()
class SAMPLECONTENT_API UWeaponEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Makes the component named WeaponMesh the one at which shots have their effects. */
	UFUNCTION()
	static void FindWeaponMesh( AKRWeapon* weapon );

	/** Throws from the holder's eyes when a charge has ended. Only his own machine throws. */
	UFUNCTION()
	static void ThrowOnOwner( AKRChargedWeapon* weapon );
	/** Triggers what was thrown, from the holder's machine. */
	UFUNCTION()
	static void TriggerOnOwner( AKRChargedWeapon* weapon );

	/** Animates a thrust. The notify in the montage makes it hit. */
	UFUNCTION()
	static void ThrustSpear( AKREquipmentStunSpear* spear, bool isSecondSwing );

	/** Lets the component named Mesh glide on clients. */
	UFUNCTION()
	static void SmoothMesh( AKRProjectile* projectile );
};

/** Makes the spear in the hands of a character hit. */
UCLASS()
class SAMPLECONTENT_API USpearHitNotify : public UKRAnimNotify
{
	GENERATED_BODY()

public:
	void Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference ) override;
};
