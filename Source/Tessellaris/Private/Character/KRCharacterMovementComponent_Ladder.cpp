/*
 * Lets a character grab, climb and leave ladders. The shared state is mOnLadder: StartClimbLadder
 * sets it, PhysLadder does nothing without it, and leaving the mode clears it. A climbing step
 * turns the input into a direction through SteerOnLadder, sweeps the character along the ladder
 * and then presses it against the ladder.
 */
#include "Character/KRCharacterMovementComponent.h"

#include "Character/KRLadderComponent.h"
#include "GameFramework/Character.h"
#include "GameFramework/PhysicsVolume.h"

bool UKRCharacterMovementComponent::CanGrabLadder( const UKRLadderComponent* ladder ) const
{
	if( !ladder || ladder == mOnLadder || !HasValidData() || Acceleration.IsNearlyZero( UE_KINDA_SMALL_NUMBER ) )
	{
		return false;
	}
	const bool IsFacingLadder = ladder->GetAngleToLadder( CharacterOwner->GetActorForwardVector() ) < ladder->mClimbableLookAngle;
	if( mOnLadder )
	{
		// A climber changes only to the ladder that lies in the direction of the climb.
		const bool IsHigher = ladder->GetComponentLocation().Z > mOnLadder->GetComponentLocation().Z;
		// A climber at rest counts as going down here.
		return IsFacingLadder && IsHigher == ( Velocity.Z > UE_KINDA_SMALL_NUMBER );
	}

	// From below the input must point at the ladder, from above away from it. With a
	// mClimbableLookAngle of 60, an input angle of 150 passes from above, as 180 - 150 = 30, and
	// fails from below.
	const double InputAngle = ladder->GetAngleToLadder( Acceleration.GetSafeNormal2D() );
	if( ladder->IsAboveTop( CharacterOwner->GetActorLocation() ) )
	{
		// From above, the character steps backwards over the edge.
		return IsFacingLadder && IsFalling() && 180.0 - InputAngle < ladder->mClimbableLookAngle;
	}
	return IsFacingLadder && InputAngle < ladder->mClimbableLookAngle;
}

void UKRCharacterMovementComponent::StartClimbLadder( UKRLadderComponent* ladder )
{
	// Set before the mode change, whose handlers run at once. A climber who changes ladders is
	// already in this mode, so SetMovementMode then does nothing and only the pointer changes.
	mOnLadder = ladder;
	SetMovementMode( MOVE_Custom, uint8( ECustomMovementMode::CMM_Ladder ) );
}

void UKRCharacterMovementComponent::StopClimbLadder()
{
	mOnLadder = nullptr;
	SetMovementMode( MOVE_Falling );
}

void UKRCharacterMovementComponent::JumpOffLadder()
{
	if( mOnLadder && CharacterOwner )
	{
		// Forward points into the ladder, so this throws the character up and away from it: up
		// (0,0,1), forward (1,0,0) and 300 add (-300,0,300).
		CharacterOwner->LaunchCharacter( ( mOnLadder->GetLadderUpVector() - mOnLadder->GetLadderForwardVector() ) * mJumpOffLadderVelocity, false, false );
		mOnLadder = nullptr;
	}
}

void UKRCharacterMovementComponent::ApplyNetworkMovementMode( const uint8 receivedMode )
{
	Super::ApplyNetworkMovementMode( receivedMode );
	if( mOnLadder || !IsInCustomMode( ECustomMovementMode::CMM_Ladder ) || !HasValidData() )
	{
		return;
	}
	// The moment for grabbing the ladder may have passed here, and without it the character would hang while the server lets it climb.
	const FVector Location = CharacterOwner->GetActorLocation();
	for( const FOverlapInfo& Overlap : UpdatedPrimitive->GetOverlapInfos() )
	{
		UKRLadderComponent* const Ladder = Cast<UKRLadderComponent>( Overlap.OverlapInfo.GetComponent() );
		if( Ladder
			&& ( !mOnLadder
				|| FVector::DistSquared2D( Ladder->GetComponentLocation(), Location )
					< FVector::DistSquared2D( mOnLadder->GetComponentLocation(), Location ) ) )
		{
			mOnLadder = Ladder;
		}
	}
}

void UKRCharacterMovementComponent::LimitClimbSpeed()
{
	const FVector AlongLadder = Velocity * mOnLadder->GetLadderUpVector();
	Velocity += AlongLadder.GetClampedToMaxSize( mClimbSpeed ) - AlongLadder;
}

int32 UKRCharacterMovementComponent::SteerOnLadder( const FVector& inputDirection )
{
	constexpr double ClimbAcceleration = 5000.0;
	constexpr double MaxCentringSpeed = 500.0;
	constexpr double SidewaysDot = 0.98;

	const FVector& Up = mOnLadder->GetLadderUpVector();
	const FVector& Forward = mOnLadder->GetLadderForwardVector();
	const FVector Side = ( Forward ^ Up ).GetSafeNormal();
	// Input within about 11 degrees of sideways gives neither climb nor centring, and Acceleration
	// stays at the zero set by PhysLadder.
	if( FMath::Abs( inputDirection | Side ) >= SidewaysDot )
	{
		return 0;
	}

	const FVector ToAxis = FVector::VectorPlaneProject( mOnLadder->GetComponentLocation() - UpdatedComponent->GetComponentLocation(), Up );
	// The pull depends on the direction to the axis, not the distance: 0.6 along Forward and 0.8
	// along Side give 400. PhysLadder strips it from Velocity in its next step, so it does not add
	// up.
	Velocity += Side * MaxCentringSpeed * ( Side | ToAxis.GetSafeNormal() );

	const int32 ClimbDirection = ( inputDirection | ( Up + Forward ) ) >= 0.0 ? 1 : -1;
	Acceleration = Up * ClimbAcceleration * ClimbDirection;
	return ClimbDirection;
}

void UKRCharacterMovementComponent::PhysLadder( float deltaTime, int32 iterations )
{
	// A move can leave the volume, which clears mOnLadder.
	const UKRLadderComponent* const Ladder = mOnLadder;
	if( deltaTime < MIN_TICK_TIME || !Ladder )
	{
		return;
	}
	RestorePreAdditiveRootMotionVelocity();
	bJustTeleported = false;
	Velocity = Velocity.ProjectOnToNormal( Ladder->GetLadderUpVector() );

	int32 ClimbDirection = 0;
	if( !Acceleration.IsNearlyZero( UE_KINDA_SMALL_NUMBER ) )
	{
		const FVector InputDirection = Acceleration.GetSafeNormal();
		Acceleration = FVector::ZeroVector;
		// Looking away alone, or backing down while facing the ladder, does not let go; view and
		// input must both turn away.
		if( Ladder->GetAngleToLadder( CharacterOwner->GetActorForwardVector() ) > Ladder->mEndClimbingLookAngle
			&& Ladder->GetAngleToLadder( InputDirection.GetSafeNormal2D() ) > Ladder->mEndClimbingLookAngle )
		{
			StopClimbLadder();
			StartNewPhysics( deltaTime, iterations );
			return;
		}
		ClimbDirection = SteerOnLadder( InputDirection );
	}

	if( !HasAnimRootMotion() && !CurrentRootMotion.HasOverrideVelocity() )
	{
		CalcVelocity( deltaTime, 0.5f * GetPhysicsVolume()->FluidFriction, true, MaxAcceleration );
	}
	ApplyRootMotionToVelocity( deltaTime );

	const FVector OldLocation = UpdatedComponent->GetComponentLocation();
	const FVector Delta = Velocity * deltaTime;
	FHitResult Hit;
	SafeMoveUpdatedComponent( Delta, UpdatedComponent->GetComponentQuat(), true, Hit );
	if( Hit.bBlockingHit )
	{
		// Somebody who climbs down from the top must not land on the edge that he has just left.
		if( ( ClimbDirection > 0 || !Ladder->IsAboveTop( UpdatedComponent->GetComponentLocation() ) ) && IsWalkable( Hit ) )
		{
			// ProcessLanded changes the mode only for a falling character, so the climb has to end
			// first. A hit at 0.25 of a 0.02 s step passes on 0.015 s.
			StopClimbLadder();
			ProcessLanded( Hit, ( 1.f - Hit.Time ) * deltaTime, iterations + 1 );
			return;
		}
		HandleImpact( Hit, deltaTime, Delta );
		SlideAlongSurface( Delta, 1.f - Hit.Time, Hit.Normal, Hit, true );
	}

	// Keeps contact with the ladder. At a maximum speed of 500 and 0.02 s the press is 10 units,
	// but a character climbing up is pressed by just one unit.
	const FVector Press = Ladder->GetLadderForwardVector() * GetMaxSpeed() * deltaTime;
	SafeMoveUpdatedComponent( ClimbDirection > 0 ? Press.GetSafeNormal() : Press, UpdatedComponent->GetComponentQuat(), true, Hit );
	SetVelocityFromDisplacement( OldLocation, deltaTime );
}
