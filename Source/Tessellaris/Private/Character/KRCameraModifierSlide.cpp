/*
 * Limits the view pitch relative to the slope the player slides on. The reference is rebuilt from
 * the current floor on each call, and the pitch input is then blocked or replaced before the
 * parent applies it.
 */
#include "Character/KRCameraModifierSlide.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SceneComponent.h"
#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCameraModifierSlide )

bool UKRCameraModifierSlide::ProcessViewRotation( AActor* viewTarget, float deltaTime, FRotator& out_viewRotation, FRotator& out_deltaRotation )
{
	constexpr double PushPerUpdate = 5.0;
	const ACharacter* const Character = Cast<ACharacter>( CameraOwner ? CameraOwner->GetViewTargetPawn() : nullptr );
	if( const UCharacterMovementComponent* const Movement = Character ? Character->GetCharacterMovement() : nullptr )
	{
		const FVector Right = Character->GetRootComponent()->GetRightVector().GetSafeNormal();
		// Turning the floor normal by 90 degrees about the right axis gives the forward direction
		// along the slope.
		mDefaultLookRotator = Movement->CurrentFloor.HitResult.ImpactNormal.RotateAngleAxis( 90.0, Right ).ToOrientationRotator();
	}

	const double Pitch = ( out_viewRotation - mDefaultLookRotator ).GetNormalized().Pitch + out_deltaRotation.Pitch;
	// With a limit of -20 in first person, a pitch of -23 only has its input blocked, while -30 is
	// pushed back by 5 degrees per call. Outside first person the same limit is an upper bound.
	const bool IsFarBeyond = FMath::Abs( Pitch ) - FMath::Abs( mMinPitch ) > PushPerUpdate;
	const AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( Character );
	if( Player && Player->IsFirstPerson() )
	{
		if( Pitch < mMinPitch )
		{
			out_deltaRotation.Pitch = IsFarBeyond ? PushPerUpdate : 0.0;
		}
	}
	else if( Pitch > mMinPitch )
	{
		out_deltaRotation.Pitch = IsFarBeyond ? -PushPerUpdate : 0.0;
	}
	return Super::ProcessViewRotation( viewTarget, deltaTime, out_viewRotation, out_deltaRotation );
}
