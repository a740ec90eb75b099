/*
 * Derives the movement and aim values that character animation graphs read from the owning
 * character and its movement component. Each update first takes over the actor transform, then
 * works out velocity and aim, which the optional turn-in-place and pre-landing steps use. Turning
 * in place compares the actor's facing with a stored reference while the character stands still.
 * The actor's rotation is saved at the end, so that the next update can measure how far it turned.
 */
#include "Character/KRCharacterAnimInstance.h"

#include "Character/KRCharacterBase.h"
#include "CollisionQueryParams.h"
#include "Components/SkeletalMeshComponent.h"
#include "Curves/CurveFloat.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCharacterAnimInstance )

void UKRCharacterAnimInstance::OnAnyDamageTaken_Implementation() {}
void UKRCharacterAnimInstance::OnPointDamageTaken_Implementation( FVector shootDirection ) {}
void UKRCharacterAnimInstance::OnRadialDamageTaken_Implementation() {}
void UKRCharacterAnimInstance::TurnInPlaceEvent_Implementation( float angle ) {}

void UKRCharacterAnimInstance::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	mCachedCharacter = Cast<AKRCharacterBase>( GetOwningActor() );
	const UCharacterMovementComponent* const Movement = mCachedCharacter ? mCachedCharacter->GetCharacterMovement() : nullptr;
	if( !Movement )
	{
		// Leaves the values of the last update untouched.
		return;
	}
	mCachedMovementMode = Movement->MovementMode;
	mCachedDefaultWalkMode = Movement->DefaultLandMovementMode;
	mActorTransform = mCachedCharacter->GetActorTransform();

	UpdateVelocity( *Movement );
	UpdateAim( deltaSeconds );
	mRootRotation = FMath::RInterpTo( mRootRotation, GetDesiredWalkRotation(), deltaSeconds, mRootRotationInterpSpeed );
	if( mUseTurnInPlace )
	{
		UpdateTurnInPlace( deltaSeconds );
	}
	if( mUsePreLand )
	{
		UpdatePreLand( *Movement );
	}
	// Must come after UpdateAim, or the measured turn would be zero.
	mActorRotationLastTick = mCachedCharacter->GetActorRotation();
}

void UKRCharacterAnimInstance::UpdateVelocity( const UCharacterMovementComponent& movement )
{
	constexpr float StandingTolerance = 10.f;
	mAccelerationLocalNormalized = mActorTransform.InverseTransformVector( movement.GetCurrentAcceleration() ).GetSafeNormal();
	// This is the horizontal part of a direction of length 1, so it lies between 0 and 1 and isn't
	// an acceleration in world units.
	mAccelerationVectorLength = float( mAccelerationLocalNormalized.Size2D() );

	mVelocity = GetCharacterVelocity();
	mVelocityLocalNormalized = mActorTransform.InverseTransformVector( mVelocity ).GetSafeNormal();
	mSpeed = float( mVelocity.Size2D() );
	// Taken from the movement component directly, so an override of GetCharacterVelocity doesn't
	// affect the vertical speed.
	mSpeedZ = float( movement.Velocity.Z );
	mDirection = GetYaw( mVelocityLocalNormalized );
	mIsStandingStill = mAccelerationVectorLength <= StandingTolerance && mSpeed <= StandingTolerance;
}

void UKRCharacterAnimInstance::UpdateAim( float deltaSeconds )
{
	constexpr float MaxPitch = 90.f;
	constexpr float MaxYawRate = 360.f;
	const FRotator ActorRotation = mCachedCharacter->GetActorRotation();

	const FRotator Aim = mGetDeltaPitchRotation ? mCachedCharacter->GetControlRotation() - ActorRotation : mCachedCharacter->GetBaseAimRotation();
	// Normalizing turns a pitch such as 350 into -10, so the interpolation and the clamp below
	// work on a signed angle.
	const FRotator WantedPitch( FRotator::NormalizeAxis( Aim.Pitch ), 0.0, 0.0 );
	const double Pitch = FMath::RInterpTo( FRotator( mAimPitch, 0.0, 0.0 ), WantedPitch, deltaSeconds, mAimPitchInterpSpeed ).Pitch;
	mAimPitch = FMath::Clamp( float( Pitch ), -MaxPitch, MaxPitch );

	const float Turn = float( FRotator::NormalizeAxis( ActorRotation.Yaw - mActorRotationLastTick.Yaw ) );
	// The lower bound on the time avoids a division by zero. A turn of 3 degrees in 0.02 seconds
	// is a rate of 150, and a strength of 30 makes that a wanted delta of 5.
	const float YawRate = FMath::Clamp( Turn / FMath::Clamp( deltaSeconds, 0.005f, 1.f ), -MaxYawRate, MaxYawRate );
	const float WantedYawDelta = mYawRotationStrength != 0.f ? YawRate / mYawRotationStrength : 0.f;
	mYawDelta = FMath::FInterpTo( mYawDelta, WantedYawDelta, deltaSeconds, mYawRotationInterpSpeed );
}

void UKRCharacterAnimInstance::UpdateTurnInPlace( float deltaSeconds )
{
	const float Now = float( GetWorld()->GetTimeSeconds() );
	mActorRotationForwardVector = mCachedCharacter->GetActorForwardVector();
	// The reference follows the actor while it moves and once after a finished turn. Otherwise it
	// stays frozen, so that the yaw below shows how far the actor has turned since.
	mCanUpdateActorRotationReference = mTurnInPlaceComplete || !mIsStandingStill;
	if( mCanUpdateActorRotationReference )
	{
		mActorRotationForwardVectorReference = mActorRotationForwardVector;
		mTurnInPlaceComplete = false;
	}

	// Standing still, an actor that has turned by 60 degrees sees the old facing 60 degrees to the
	// other side. While moving, the yaw fades to 0 instead.
	mAimYaw = mIsStandingStill ? GetYaw( mActorTransform.InverseTransformVectorNoScale( mActorRotationForwardVectorReference ) )
							   : FMath::FInterpTo( mAimYaw, 0.f, deltaSeconds, mAimYawInterpSpeed );
	if( FMath::Abs( mAimYaw ) <= mYawAimMaxValue )
	{
		mAllowedToTurn = true;
	}
	else if( mAllowedToTurn )
	{
		// Set for both sides and means that a turn is running; mTurnInPlaceLeft then picks the
		// curve.
		mTurnInPlaceRight = true;
		mTurnInPlaceLeft = mAimYaw < mYawAimMinValue;
		mAimYawReductionStartTime = Now;
		if( mTurnInPlaceTimer <= 0.f )
		{
			mTurnInPlaceTimer = mTurnInPlaceDefaultTime;
			// Blocks a restart on each update while the yaw is still beyond the limit. Coming back
			// within mYawAimMaxValue allows the next turn.
			mAllowedToTurn = false;
		}
	}

	if( mTurnInPlaceRight )
	{
		mAimYawReductionCurrentTime = Now - mAimYawReductionStartTime;
		const UCurveFloat* const Curve = mTurnInPlaceLeft ? mTurnLeftCurve : mTurnRightCurve;
		// During the turn the curve replaces the measured yaw, read at the time since the turn
		// began. Without a curve the measured yaw stays.
		mAimYaw = Curve ? Curve->GetFloatValue( mAimYawReductionCurrentTime ) : mAimYaw;
	}
	if( mTurnInPlaceTimer > 0.f )
	{
		mTurnInPlaceTimer -= deltaSeconds;
		if( mTurnInPlaceTimer <= 0.f )
		{
			mTurnInPlaceRight = false;
			// Makes the next update take the current facing as the new reference.
			mTurnInPlaceComplete = true;
		}
	}
}

void UKRCharacterAnimInstance::UpdatePreLand( const UCharacterMovementComponent& movement )
{
	if( !movement.IsFalling() || mSpeedZ >= 0.f )
	{
		// This is where the flag is cleared. Once set, it holds for the rest of the fall even if a
		// later trace misses.
		mPreLand = false;
		return;
	}
	FCollisionObjectQueryParams Ground;
	for( const ECollisionChannel Channel : mPreLandCollisionChannels )
	{
		Ground.AddObjectTypesToQuery( Channel );
	}
	const FVector Start = mCachedCharacter->GetActorLocation();
	FHitResult Hit;
	// The trace looks ahead along the velocity: falling at 1000 with a multiplier of 0.3 checks
	// 300 units. Ground too steep to walk on doesn't count.
	if( GetWorld()->LineTraceSingleByObjectType(
			Hit, Start, Start + mVelocity * mPreLandVelocityMultiplier, Ground, FCollisionQueryParams( SCENE_QUERY_STAT( PreLand ), false, mCachedCharacter ) )
		&& Hit.ImpactNormal.Z >= movement.GetWalkableFloorZ() )
	{
		mPreLand = true;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

FVector UKRCharacterAnimInstance::GetCharacterVelocity_Implementation() const
{
	const UCharacterMovementComponent* const Movement = mCachedCharacter ? mCachedCharacter->GetCharacterMovement() : nullptr;
	return Movement ? Movement->Velocity : FVector::ZeroVector;
}

FRotator UKRCharacterAnimInstance::GetDesiredWalkRotation() const
{
	const USkeletalMeshComponent* const Mesh = GetOwningComponent();
	// The velocity is expressed relative to the root bone, not the actor, so the result is the
	// rotation still missing.
	return Mesh ? Mesh->GetSocketTransform( TEXT( "root" ) ).InverseTransformVectorNoScale( mVelocity ).ToOrientationRotator() : FRotator::ZeroRotator;
}

FRotator UKRCharacterAnimInstance::GetDesiredRunLeanRotation() const
{
	if( mAccelerationLocalNormalized.IsZero() )
	{
		return FRotator::ZeroRotator;
	}
	// Accelerating straight ahead is 90 degrees from the right, so there is no lean. Diagonally
	// forward and right gives 45 and a roll of -45, while backward and right flips the sign.
	// Purely sideways the sign is 0, so there is no lean either. The horizontal share of the
	// velocity direction scales the result.
	const double AngleToRight = FMath::RadiansToDegrees( FMath::Acos( FMath::Clamp( mAccelerationLocalNormalized.Y, -1.0, 1.0 ) ) );
	return FRotator( 0.0, 0.0, ( AngleToRight - 90.0 ) * FMath::Sign( mAccelerationLocalNormalized.X ) * mVelocityLocalNormalized.Size2D() );
}
