/*
 * Copies what the player's arm and back slots hold into plain fields that the animation graph can
 * read. Each update looks up the owning character again and then refreshes both slots, so
 * equipment changes show up without any event.
 */
#include "Character/KRAnimPlayer.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRWeapon.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimPlayer )

void UKRAnimPlayer::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	mCharacter = Cast<AKRCharacterPlayer>( GetOwningActor() );
	if( mCharacter )
	{
		CacheArmSlotData();
		CacheBackSlotData();
	}
}

void UKRAnimPlayer::NativeUninitializeAnimation()
{
	Super::NativeUninitializeAnimation();
	// The Blueprint event is kept to game worlds, so an editor preview doesn't fire it.
	if( IsValid( mCharacter ) && mCharacter->GetWorld() && mCharacter->GetWorld()->IsGameWorld() )
	{
		BlueprintUninitializeAnimation();
	}
}

FVector UKRAnimPlayer::GetCharacterVelocity_Implementation() const
{
	const UKRCharacterMovementComponent* const Movement = IsValid( mCharacter ) && mCharacter->IsLocallyControlled() ? mCharacter->GetKRMovementComponent()
																													 : nullptr;
	// Other players' characters use the parent's result, which is the plain movement velocity.
	return Movement ? Movement->GetBaseVelocity() : Super::GetCharacterVelocity_Implementation();
}

void UKRAnimPlayer::CacheArmSlotData()
{
	if( !mCharacter )
	{
		return;
	}
	const AKREquipment* const Held = mCharacter->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS );
	const AKRWeapon* const Weapon = Cast<AKRWeapon>( Held );
	mArmSlotType = Held ? Held->mArmAnimation : EArmEquipment::AE_None;
	mDeroruroWeaponIdlePoseOverride = Weapon ? Weapon->GetBlastrodWeaponIdleAnimationOverride() : nullptr;
	// In first person mIsIdling isn't written and keeps its value.
	if( !mIsFirstPerson )
	{
		mIsIdling = !mCharacter->IsPossessed() && !mCharacter->GetDrivenVehicle() && !mCharacter->IsCinematicControlled();
	}
}

void UKRAnimPlayer::CacheBackSlotData()
{
	const AKREquipment* const Worn = mCharacter ? mCharacter->GetEquipmentInSlot( EEquipmentSlot::ES_BACK ) : nullptr;
	// An item in the back slot counts only once it is equipped, whereas in the arm slot its
	// presence is enough.
	mBacklotType = Worn && Worn->IsEquipped() ? Worn->mBackAnimation : EBackEquipment::BE_None;
}
