#include "WalkerAnimInstance.h"

#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(WalkerAnimInstance)

void UWalkerAnimInstance::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	const ACharacter* const Character = Cast<ACharacter>( GetOwningActor() );
	const UCharacterMovementComponent* const Movement = Character ? Character->GetCharacterMovement() : nullptr;
	if( !Movement || !mWalkMontage || !mLandMontage )
	{
		return;
	}

	if( mWasFalling && Movement->IsMovingOnGround() )
	{
		Montage_Play( mLandMontage );
	}
	mWasFalling = Movement->IsFalling();
	UpdateWalkCycle( Movement->IsMovingOnGround() ? static_cast<float>( Movement->Velocity.Size2D() ) : 0.f );
}

void UWalkerAnimInstance::UpdateWalkCycle( float groundSpeed )
{
	constexpr float StandingSpeed = 10.f;
	if( groundSpeed <= StandingSpeed )
	{
		Montage_Stop( 0.f, mWalkMontage );
	}
	else if( GetCurrentActiveMontage() )
	{
		Montage_SetPlayRate( mWalkMontage, groundSpeed / mWalkSpeed );
	}
	else
	{
		Montage_Play( mWalkMontage, groundSpeed / mWalkSpeed );
	}
}
