#include "Player/KRPlayerCinematicDriver.h"

#include "Character/KRCharacterPlayer.h"
#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCinematicPlayerSettings )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerCinematicDriver )

AKRCharacterPlayer* UKRPlayerCinematicDriver::GetOwner() const { return Cast<AKRCharacterPlayer>( GetOuter() ); }

void UKRPlayerCinematicDriver::OwnerBeginPlay() { mViewRotation = GetOwner()->GetActorRotation(); }

FRotator UKRPlayerCinematicDriver::GetDesiredRotation( const FRotator& currentRotation ) const
{
	const AKRCharacterPlayer* const Character = GetOwner();
	if( !Character || !Character->mCinematicPlayerSettings.bUseMovementYawRotation )
	{
		return mViewRotation;
	}
	const FVector Acceleration = Character->GetCharacterMovement()->GetCurrentAcceleration();
	return Acceleration.SizeSquared() < UE_KINDA_SMALL_NUMBER ? currentRotation
															  : FRotator( mViewRotation.Pitch, Acceleration.Rotation().Yaw, mViewRotation.Roll );
}
