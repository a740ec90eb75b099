/*
 * Answers events of weapons and projectiles: it finds their meshes by name, fires charged weapons
 * and swings the spear. A thrust takes two steps, as ThrustSpear only plays the montage, while the
 * attack itself starts when an animation reaches a USpearHitNotify.
 */
#include "WeaponEvents.h"

#include "Animation/AnimInstance.h"
#include "Animation/AnimMontage.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KRChargedWeapon.h"
#include "Equipment/KREquipmentStunSpear.h"
#include "Equipment/KRProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( WeaponEvents )

// The lookup goes by exact name and type, and leaves the weapon without a mesh if it has no such
// component.
void UWeaponEvents::FindWeaponMesh( AKRWeapon* weapon ) { weapon->mWeaponMesh = FindObject<USkeletalMeshComponent>( weapon, TEXT( "WeaponMesh" ) ); }

void UWeaponEvents::ThrowOnOwner( AKRChargedWeapon* weapon )
{
	// Only the machine of the player who holds the weapon fires, so that one throw is not carried
	// out once on each machine that gets the event.
	if( weapon->IsLocalInstigator() )
	{
		weapon->ExecutePrimaryFire( weapon->GetInstigatorCharacter()->GetPawnViewLocation() );
	}
}

void UWeaponEvents::TriggerOnOwner( AKRChargedWeapon* weapon )
{
	if( weapon->IsLocalInstigator() )
	{
		weapon->ExecuteSecondaryFire();
	}
}

void UWeaponEvents::ThrustSpear( AKREquipmentStunSpear* spear, bool isSecondSwing )
{
	const AKRCharacterPlayer* const Character = spear->GetInstigatorCharacter();
	if( UAnimInstance* const Animation = Character ? Character->GetMainMesh()->GetAnimInstance() : nullptr )
	{
		Animation->Montage_Play( LoadObject<UAnimMontage>( nullptr, TEXT( "/Game/Weapons/Looks.Montage_Thrust" ) ) );
	}
}

void UWeaponEvents::SmoothMesh( AKRProjectile* projectile )
{
	// The movement component moves the projectile itself at once, and lets this component catch up
	// smoothly when a new position arrives from the server.
	projectile->GetProjectileMovement()->SetInterpolatedComponent( FindObject<USceneComponent>( projectile, TEXT( "Mesh" ) ) );
}

void USpearHitNotify::Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference )
{
	Super::Notify( meshComp, animation, eventReference );
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( meshComp->GetOwner() );
	// Looks up the spear at the moment of the hit, so nothing happens if the player has put it
	// away during the thrust, or if the mesh belongs to something other than a player.
	if( AKREquipmentStunSpear* const Spear = Character ? Cast<AKREquipmentStunSpear>( Character->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) ) : nullptr )
	{
		Spear->Local_Attack();
	}
}
