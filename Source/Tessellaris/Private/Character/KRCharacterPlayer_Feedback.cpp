/*
 * Turns what the character goes through into what the local player sees and hears. TickVisuals
 * drives the flashlights, the damage indicator, the wind sound and the head bob. TickCameraOffset
 * blends the eye height and creates an FHyperTubeCamera for the tick, which tilts and widens the
 * view in a tube and returns an offset for the boom. That object keeps nothing itself: its
 * progress lives in the character, the travel data and the camera, so the fade after a tube can go
 * on over many ticks.
 */
#include "Character/KRCharacterPlayer.h"

#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Camera/CameraComponent.h"
#include "Camera/PlayerCameraManager.h"
#include "CameraAnimationCameraModifier.h"
#include "CameraAnimationSequence.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/SpringArmComponent.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Player/KRPlayerController.h"
#include "Settings/KRGameUserSettings.h"

void AKRCharacterPlayer::TickVisuals( float deltaSeconds )
{
	UpdateFlashlights();
	// Lights are visible on other players' characters too. The rest concerns a screen, a camera or
	// a sound that only the local player has.
	if( IsLocallyControlled() )
	{
		UpdateDamageIndicator( deltaSeconds );
		FadeDamageIndicator( deltaSeconds );
		CameraTick( deltaSeconds );
		TickWindSpeedAudio();
		UpdateHeadBob();
	}
}

// Speed counts upwards as well as downwards, as long as the movement mode is falling. At 1000
// there is still silence, 1200 gives a parameter of 1800, and from about 2333 it stays at 3500.
// The tick that starts or stops the sound does not set the parameter; that begins one tick later.
void AKRCharacterPlayer::TickWindSpeedAudio()
{
	constexpr double MinSpeed = 1000.0;
	constexpr float ParameterPerSpeed = 1.5f;
	constexpr float MaxParameter = 3500.f;
	const double FallSpeed = FMath::Abs( GetCharacterMovement()->Velocity.Z );
	const bool IsInWind = IsAliveAndWell() && GetCharacterMovement()->IsFalling() && FallSpeed > MinSpeed;
	if( IsInWind != mIsPlayingWindAudio )
	{
		mIsPlayingWindAudio = IsInWind;
		IsInWind ? StartPlayingWindAudio() : StopPlayingWindAudio();
	}
	else if( IsInWind )
	{
		bool IsNew = false;
		UAkGameplayStatics::GetAkComponent( RootComponent, IsNew )
			->SetRTPCValue( TEXT( "MoveWindSpeed" ), FMath::Min( float( FallSpeed ) * ParameterPerSpeed, MaxParameter ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Eye height

void AKRCharacterPlayer::StartEyeHeightBlend( float startHeight, float targetHeight, float progress )
{
	// A progress above zero begins part of the way along the blend. With 1, the next
	// TickCameraOffset lands on the target height at once.
	mStartCameraHeight = startHeight;
	mTargetCameraHeight = targetHeight;
	mCameraHeightBlendProgress = progress;
}

void AKRCharacterPlayer::SetSpringArmHeight( float height )
{
	// Sets all three axes, which also wipes out the sideways offset that a tube added in the last
	// tick. TickCameraOffset therefore has to call this before it adds the new one.
	mSpringArmComponent->SetRelativeLocation( FVector( mDefaultSpringArmOffsetX, 0.0, height ), false, nullptr, ETeleportType::TeleportPhysics );
}

float AKRCharacterPlayer::GetStandingCameraHeight() const
{
	constexpr float HeightInSlide = 120.f;
	constexpr float HeightInCrouch = 96.f;
	// Asked before crouching, so a character that slides while crouched gets 120 and not 96.
	if( IsSliding() || mPendingUnslide )
	{
		return HeightInSlide;
	}
	return bIsCrouched ? HeightInCrouch : StandingEyeHeight;
}

/** Lets the camera feel a journey through hypertubes, during one tick. */
class FHyperTubeCamera
{
public:
	FHyperTubeCamera( AKRCharacterPlayer& character, UKRCharacterMovementComponent& movement )
		: Character( character )
		, Camera( *character.mCameraComponent )
		, Movement( movement )
		, Travel( movement.GetPipeHyperDataRef() )
	{}

	/** Advances the feedback, and returns how far it moves the boom, in world space. */
	FVector Tick( float deltaSeconds );

private:
	/** Returns a place above the body, or behind it in a steep tube. */
	FVector GetOffset() const;
	/** Tilts the view with the curves of the tube, and widens it with the speed. */
	void TiltView( float deltaSeconds );
	void FadeTilt( float deltaSeconds );
	void ClearTilt();
	APlayerCameraManager* GetFirstCameraManager() const;

	AKRCharacterPlayer& Character;
	UCameraComponent& Camera;
	const UKRCharacterMovementComponent& Movement;
	// Not const, unlike Movement, because the field of view offset is written back here and must
	// last until the next tick.
	FPlayerPipeHyperData& Travel;
};

void AKRCharacterPlayer::TickCameraOffset( float deltaSeconds )
{
	constexpr float EaseExponent = 3.f;
	if( !IsValid( mSpringArmComponent ) )
	{
		return;
	}
	// Leaves the arm exactly where it is for one tick; the blend does not advance either.
	if( mSkipNextCameraOffsetTick )
	{
		mSkipNextCameraOffsetTick = false;
		return;
	}
	mCameraHeightBlendProgress = FMath::Clamp( mCameraHeightBlendProgress + mCameraOffsetBlendSpeed * deltaSeconds, 0.f, 1.f );
	mCurrentCameraHeight = FMath::InterpEaseInOut( mStartCameraHeight, mTargetCameraHeight, mCameraHeightBlendProgress, EaseExponent );

	UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	const FVector TubeOffset = Movement ? FHyperTubeCamera( *this, *Movement ).Tick( deltaSeconds ) : FVector::ZeroVector;
	// The height is computed afresh from the blend in each tick, so the tube's share does not add
	// up over time.
	mCurrentCameraHeight += float( TubeOffset.Z );
	mRelativeCameraHeight = mCurrentCameraHeight - GetStandingCameraHeight();
	SetSpringArmHeight( mCurrentCameraHeight );
	// Only the horizontal part is added here, in world space, since the vertical part is already
	// in the height.
	if( !TubeOffset.IsNearlyZero() )
	{
		mSpringArmComponent->AddWorldOffset( FVector( TubeOffset.X, TubeOffset.Y, 0.0 ), false, nullptr, ETeleportType::TeleportPhysics );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Hypertubes

FVector FHyperTubeCamera::Tick( float deltaSeconds )
{
	// At these speeds the boom needs about 0.12 seconds to move out fully and about 0.37 to
	// return. Without camera feedback the boom still moves, but the tilt is cleared. Once the
	// amount has fallen to zero outside a tube, ClearTilt runs one last time; after that the
	// camera's additive offset is left alone.
	constexpr float MaxAmount = 110.f;
	constexpr float FadeInSpeed = 950.f;
	constexpr float FadeOutSpeed = 300.f;
	if( Movement.IsInHyperPipe() )
	{
		Character.mHyperTubeCameraAmount = FMath::Min( Character.mHyperTubeCameraAmount + FadeInSpeed * deltaSeconds, MaxAmount );
		if( Character.mCameraMoveFeedback > 0.f )
		{
			TiltView( deltaSeconds );
		}
		else
		{
			ClearTilt();
		}
	}
	else if( Character.mHyperTubeCameraAmount > 0.f )
	{
		Character.mHyperTubeCameraAmount = FMath::Max( Character.mHyperTubeCameraAmount - FadeOutSpeed * deltaSeconds, 0.f );
		if( Character.mHyperTubeCameraAmount > 0.f )
		{
			FadeTilt( deltaSeconds );
		}
		else
		{
			ClearTilt();
		}
	}
	return GetOffset();
}

FVector FHyperTubeCamera::GetOffset() const
{
	// Between these slopes, the camera moves from above the body to behind it.
	constexpr double MinSlope = 0.4;
	constexpr double MaxSlope = 0.6;
	// A slope of 0.5 gives 0.5, halfway between the two places. Up to 0.4 the camera is above the
	// body, from 0.6 on behind it. The absolute value treats climbing and falling alike.
	const double Steepness = FMath::Clamp( ( FMath::Abs( Travel.mPipeDirection.Z ) - MinSlope ) / ( MaxSlope - MinSlope ), 0.0, 1.0 );

	const FVector CameraForward = Camera.GetForwardVector();
	// Strengthens the part of the view that runs along the tube. The direction enters twice, so
	// its sign cancels out and travelling the other way gives the same result.
	FVector ViewAlongTube = CameraForward + Travel.mPipeDirection * ( Travel.mPipeDirection | CameraForward );
	ViewAlongTube.Normalize();
	return FMath::Lerp( FVector::UpVector, -ViewAlongTube, Steepness ) * Character.mHyperTubeCameraAmount;
}

void FHyperTubeCamera::TiltView( float deltaSeconds )
{
	constexpr float FOVPerSpeed = 0.06f;
	constexpr float MaxFOVOffset = 30.f;
	constexpr float FOVBlendSpeed = 8.f;
	// Negative when the player looks back against the direction of the tube; the clamp below then
	// gives no widening. At 500 along the view the full 30 is reached.
	const float SpeedAlongView = FMath::Abs( Travel.mPipeVelocity ) * float( Camera.GetForwardVector() | Travel.mPipeDirection );
	const float WantedFOVOffset = FMath::Clamp( SpeedAlongView * FOVPerSpeed, 0.f, MaxFOVOffset );
	// Closes a share of the gap in each tick. The limit of 1 keeps a tick longer than an eighth of
	// a second from overshooting.
	Travel.mPipeCameraFOVOffset += ( WantedFOVOffset - Travel.mPipeCameraFOVOffset ) * FMath::Min( FOVBlendSpeed * deltaSeconds, 1.f );

	// Vertical acceleration counts for a tenth only. The pull is then expressed in the camera's
	// own axes, because the additive offset is applied relative to the camera.
	const FVector Acceleration = Travel.mPipeCameraAcceleration * FVector( 1.0, 1.0, 0.1 );
	const FVector Pull = Camera.GetComponentQuat().UnrotateVector( Acceleration ) * Character.mCameraMoveFeedback * FVector( 0.9, 1.0, 1.0 );

	constexpr double MinUpZ = 0.2;
	FVector Up = ( FVector::UpVector - Pull * 0.5 ).GetSafeNormal();
	// Limits the lean to about 78 degrees from upright. The horizontal part is scaled to the root
	// of 0.96, so that together with 0.2 upwards the length is 1 again.
	if( Up.Z < MinUpZ )
	{
		Up = Up.GetSafeNormal2D() * FMath::Sqrt( 1.0 - FMath::Square( MinUpZ ) ) + FVector::UpVector * MinUpZ;
	}
	// AddAdditiveOffset adds to what is there, so without clearing, the tilt would grow with each
	// tick.
	Camera.ClearAdditiveOffset();
	Camera.AddAdditiveOffset( FTransform( FRotationMatrix::MakeFromZX( Up, FVector::ForwardVector ).Rotator(), Pull * -10.0 ), Travel.mPipeCameraFOVOffset );
	if( APlayerCameraManager* const CameraManager = GetFirstCameraManager() )
	{
		CameraManager->SetRideFOVOffset( Travel.mPipeCameraFOVOffset * Character.mCameraMoveFeedback );
	}
}

void FHyperTubeCamera::FadeTilt( float deltaSeconds )
{
	constexpr float FOVFadeRate = 8.f;
	constexpr float TiltFadeRate = 18.f;
	const float FOVLeft = 1.f - FMath::Min( FOVFadeRate * deltaSeconds, 1.f );
	const float TiltFade = FMath::Min( TiltFadeRate * deltaSeconds, 1.f );
	FTransform Tilt;
	float FOVOffset = 0.f;
	Camera.GetAdditiveOffset( Tilt, FOVOffset );
	Tilt.SetRotation( FQuat::Slerp_NotNormalized( Tilt.GetRotation(), FQuat::Identity, TiltFade ) );
	Tilt.SetTranslation( Tilt.GetTranslation() * ( 1.f - TiltFade ) );
	Camera.ClearAdditiveOffset();
	Camera.AddAdditiveOffset( Tilt, FOVOffset * FOVLeft );

	Travel.mPipeCameraFOVOffset *= FOVLeft;
	if( APlayerCameraManager* const CameraManager = GetFirstCameraManager() )
	{
		CameraManager->SetRideFOVOffset( Travel.mPipeCameraFOVOffset );
	}
}

// Resets the camera, the travel data and the camera manager together, because TiltView writes to
// all three.
void FHyperTubeCamera::ClearTilt()
{
	Camera.ClearAdditiveOffset();
	Travel.mPipeCameraFOVOffset = 0.f;
	if( APlayerCameraManager* const CameraManager = GetFirstCameraManager() )
	{
		CameraManager->ResetRideFOVOffset();
	}
}

APlayerCameraManager* FHyperTubeCamera::GetFirstCameraManager() const
{
	const APlayerController* const First = Character.GetWorld()->GetFirstPlayerController();
	return First ? First->PlayerCameraManager.Get() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Head bob

UCameraAnimationSequence* AKRCharacterPlayer::GetDesiredWalkHeadBobShake() const
{
	// Anything in the hands suppresses the bob of walking; the equipment can only supply one for
	// sprinting.
	return mArmsEquipmentSlot->GetEquipmentInInventory() ? nullptr : mDefaultWalkHeadBobCameraAnim.Get();
}

UCameraAnimationSequence* AKRCharacterPlayer::GetDesiredSprintHeadBobShake() const
{
	const AKREquipment* const Held = mArmsEquipmentSlot->GetEquipmentInInventory();
	// Held equipment without an animation means no bob at all, not the default one.
	return Held ? Held->mSprintHeadBobCameraAnim.Get() : mDefaultSprintHeadBobCameraAnim.Get();
}

void AKRCharacterPlayer::UpdateHeadBob()
{
	constexpr double MinSpeed = 50.0;
	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	UCameraAnimationCameraModifier* const Player = UCameraAnimationCameraModifier::GetCameraAnimationCameraModifierFromPlayerController(
		GetKRPlayerController() );
	if( !Movement || !Player )
	{
		return;
	}
	const double Speed = Movement->Velocity.Size();
	// Stopping, sliding or leaving the ground also drops the wish to sprint, so it has to be set
	// again before the sprint bob can return.
	if( Movement->MovementMode != MOVE_Walking || Speed <= MinSpeed || Movement->IsSliding() )
	{
		StopHeadBob( *Player );
		mWantSprintBobbing = false;
		return;
	}

	const bool IsSprinting = mWantSprintBobbing && Speed > Movement->MaxWalkSpeed;
	UCameraAnimationSequence* const Animation = IsSprinting ? GetDesiredSprintHeadBobShake() : GetDesiredWalkHeadBobShake();
	const bool IsPlaying = mHeadBobAnimationHandle.IsValid() && Player->IsCameraAnimationActive( mHeadBobAnimationHandle );
	// An animation that is already running goes on undisturbed. Scale and play rate are settled
	// when it starts.
	if( IsPlaying && mCurrentHeadBobAnimation == Animation )
	{
		return;
	}
	StopHeadBob( *Player );
	if( !Animation )
	{
		return;
	}

	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	FCameraAnimationParams Params;
	// The player's setting is the base: 0.8 becomes 1.2 in a sprint. Without settings the base is
	// 1.
	Params.Scale = Settings ? Settings->GetFloatOptionValue( TEXT( "KR.HeadBobScale" ) ) : 1.f;
	if( IsSprinting )
	{
		Params.PlayRate = 1.35f;
		Params.Scale *= 1.5f;
	}
	else if( bIsCrouched )
	{
		Params.PlayRate = 0.75f;
	}
	mHeadBobAnimationHandle = Player->PlayCameraAnimation( Animation, Params );
	mCurrentHeadBobAnimation = Animation;
	mHeadBobScale = Params.Scale;
}

void AKRCharacterPlayer::StopHeadBob( UCameraAnimationCameraModifier& player )
{
	if( mHeadBobAnimationHandle.IsValid() )
	{
		player.StopCameraAnimation( mHeadBobAnimationHandle );
	}
	// Forgetting handle and animation together makes UpdateHeadBob start anew next time, even with
	// the same animation.
	mHeadBobAnimationHandle = FCameraAnimationHandle();
	mCurrentHeadBobAnimation = nullptr;
}
