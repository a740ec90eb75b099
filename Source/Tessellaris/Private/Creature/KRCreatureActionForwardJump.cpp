/*
 * Sends the creature on one hop forward and up, after a start montage if that can be played. The
 * launch happens either right away in PerformAction or when the montage finishes, and it
 * subscribes to the creature's LandedDelegate. The landing callback drops that subscription and
 * finishes the action, while mIsJumping tells the cleanup whether a jump is still under way.
 */
#include "Creature/KRCreatureActionForwardJump.h"

#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionForwardJump )

void UKRCreatureActionForwardJump::PerformAction_Implementation()
{
	mWaitingForStartMontage = StartActionAnimation( mJumpStartMontage, false, true );
	if( !mWaitingForStartMontage )
	{
		Jump();
	}
}

void UKRCreatureActionForwardJump::OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted )
{
	if( mWaitingForStartMontage && montage == mJumpStartMontage )
	{
		// Lowered before the launch, so a further finish event of this montage cannot launch
		// twice. An interrupted montage launches the creature too.
		mWaitingForStartMontage = false;
		Jump();
	}
}

void UKRCreatureActionForwardJump::Jump_Implementation()
{
	if( !mCreature.IsValid() || !mCharacterMovement.IsValid() )
	{
		return;
	}
	mCreature->LandedDelegate.AddUniqueDynamic( this, &UKRCreatureActionForwardJump::OnCreatureLandedCallback );
	mCharacterMovement->SetMovementMode( MOVE_Falling ); // This stops a walk, and the velocity with it.
	mCharacterMovement->Velocity = GetLaunchVelocity();
	mIsJumping = true;
}

FVector UKRCreatureActionForwardJump::GetLaunchVelocity_Implementation() const
{
	// With 600 forward and 400 upward, a creature that faces along X gets (600, 0, 400).
	return mCreature.IsValid() ? mCreature->GetActorForwardVector() * mForwardVelocity + FVector::UpVector * mUpwardVelocity : FVector::ZeroVector;
}

void UKRCreatureActionForwardJump::OnCreatureLandedCallback( const FHitResult& hitResult )
{
	if( mCreature.IsValid() )
	{
		mCreature->LandedDelegate.RemoveDynamic( this, &UKRCreatureActionForwardJump::OnCreatureLandedCallback );
		mIsJumping = false;
		OnLanded();
	}
	FinishAction( true );
}

void UKRCreatureActionForwardJump::OnLanded_Implementation() {}

void UKRCreatureActionForwardJump::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	if( mIsJumping && mCreature.IsValid() )
	{
		mCreature->LandedDelegate.RemoveDynamic( this, &UKRCreatureActionForwardJump::OnCreatureLandedCallback );
	}
	mIsJumping = false;
	mWaitingForStartMontage = false;
}
