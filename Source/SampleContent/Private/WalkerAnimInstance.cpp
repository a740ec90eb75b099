/*
 * Plays walking and landing montages to match a character's movement. Both animation instances
 * pass themselves to their own FStepMontages on each update, which compares the movement with that
 * of the update before.
 */
#include "WalkerAnimInstance.h"

#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( WalkerAnimInstance )

void FStepMontages::Update( UKRCharacterAnimInstance& instance )
{
	const ACharacter* const Character = Cast<ACharacter>( instance.GetOwningActor() );
	const UCharacterMovementComponent* const Movement = Character ? Character->GetCharacterMovement() : nullptr;
	if( !Movement || !Walk || !Land )
	{
		return;
	}

	// Must run before WasFalling is overwritten below, since a landing shows only as falling in
	// the last update and ground in this one.
	if( WasFalling && Movement->IsMovingOnGround() )
	{
		instance.Montage_Play( Land );
	}
	WasFalling = Movement->IsFalling();
	// In the air the speed counts as 0, which stops the walk.
	UpdateWalkCycle( instance, Movement->IsMovingOnGround() ? float( Movement->Velocity.Size2D() ) : 0.f );
}

void FStepMontages::UpdateWalkCycle( UAnimInstance& instance, float groundSpeed ) const
{
	constexpr float StandingSpeed = 10.f;
	if( groundSpeed <= StandingSpeed )
	{
		// Names Walk, so a landing montage plays on. Update has made sure that Walk is set;
		// Montage_Stop would stop all montages for null.
		instance.Montage_Stop( 0.f, Walk );
	}
	else if( instance.GetCurrentActiveMontage() )
	{
		instance.Montage_SetPlayRate( Walk, groundSpeed / WalkSpeed );
	}
	else
	{
		instance.Montage_Play( Walk, groundSpeed / WalkSpeed );
	}
}

void UWalkerAnimInstance::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	mSteps.Update( *this );
}

void UWalkerArmsAnimInstance::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	mSteps.Update( *this );
}
