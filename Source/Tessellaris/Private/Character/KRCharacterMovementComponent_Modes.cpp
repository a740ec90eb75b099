/*
 * Runs the physics of the custom movement modes and does the work due when a mode begins or ends.
 * StartNewPhysics leads to PhysCustom, which picks the function for the current mode; hovering and
 * parachuting set Velocity and share GlideAndLand for the sweep and the landing.
 * OnMovementModeChanged calls LeaveMode for the old mode before EnterCustomMode for the new one.
 * Both may leave a wish in mPendingCollisionChange, which is carried out once the physics function
 * has returned.
 */
#include "Character/KRCharacterMovementComponent.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "Equipment/KREquipmentZipline.h"
#include "Equipment/KRHoverPack.h"
#include "Equipment/KRParachute.h"
#include "Equipment/KRParachuteSettings.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PhysicsVolume.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "ServerTime.h"
#include "Settings/KRLocalSettings.h"
#include "Tessellaris.h"

// ---------------------------------------------------------------------------------------------------------------------
// Physics

void UKRCharacterMovementComponent::StartNewPhysics( float deltaTime, int32 iterations )
{
	Super::StartNewPhysics( deltaTime, iterations );
	// A mode can change in the middle of a sweep, so the collision switch waits until the movement
	// function above is done.
	ExecuteDeferredCollisionChange();
}

void UKRCharacterMovementComponent::PhysCustom( float deltaTime, int32 iterations )
{
	Super::PhysCustom( deltaTime, iterations );
	switch( ECustomMovementMode( CustomMovementMode ) )
	{
	case ECustomMovementMode::CMM_Ladder: PhysLadder( deltaTime, iterations ); break;
	case ECustomMovementMode::CMM_PipeHyper: PhysPipe( deltaTime ); break;
	case ECustomMovementMode::CMM_Zipline: PhysZipline( deltaTime ); break;
	// Both hover modes share one function, which tells them apart itself.
	case ECustomMovementMode::CMM_Hover:
	case ECustomMovementMode::CMM_HoverSlowFall: PhysHover( deltaTime ); break;
	case ECustomMovementMode::CMM_Parachute: PhysParachute( deltaTime, iterations ); break;
	case ECustomMovementMode::CMM_Cinematic: PhysCinematic( deltaTime, iterations ); break;
	default: break;
	}
}

void UKRCharacterMovementComponent::CalcHorizontalVelocity( float deltaTime, float brakingDeceleration )
{
	// Hides the vertical speed from friction, braking and the speed limit, and puts it back when
	// the method returns. For (300, 400, -900) CalcVelocity sees a speed of 500, and the fall goes
	// on at -900.
	const TGuardValue<double> KeptVerticalVelocity( Velocity.Z, 0.0 );
	CalcVelocity( deltaTime, GetPhysicsVolume()->FluidFriction, false, brakingDeceleration );
}

// Makes Velocity match the way really covered, so that a blocked character does not keep its
// speed. A step of 20 units in 0.02 s would mean 1000, but if Velocity was 600 before, it stays at
// 600. The division needs a deltaTime above zero, which the callers ensure through their checks
// against MIN_TICK_TIME.
void UKRCharacterMovementComponent::SetVelocityFromDisplacement( const FVector& oldLocation, float deltaTime )
{
	if( !bJustTeleported && !HasAnimRootMotion() && !CurrentRootMotion.HasOverrideVelocity() )
	{
		// Whoever is pushed out of a new building must not fly on with the speed of that push.
		Velocity = ( ( UpdatedComponent->GetComponentLocation() - oldLocation ) / deltaTime ).GetClampedToMaxSize( Velocity.Size() );
	}
}

void UKRCharacterMovementComponent::GlideAndLand( float deltaTime )
{
	// Reset before the sweep, so that SetVelocityFromDisplacement reacts to a teleport during this
	// move and not to an earlier one.
	bJustTeleported = false;
	const FVector OldLocation = UpdatedComponent->GetComponentLocation();
	const FVector Delta = Velocity * deltaTime;
	FHitResult Hit;
	SafeMoveUpdatedComponent( Delta, UpdatedComponent->GetComponentQuat(), true, Hit );
	if( Hit.bBlockingHit )
	{
		HandleImpact( Hit, deltaTime, Delta );
		SlideAlongSurface( Delta, 1.f - Hit.Time, Hit.Normal, Hit, true );
	}
	SetVelocityFromDisplacement( OldLocation, deltaTime );

	// A rising character must not land on a floor it is just leaving, and the old floor result
	// would no longer fit its position.
	if( Velocity.Z > UE_SMALL_NUMBER )
	{
		CurrentFloor.Clear();
		return;
	}
	// A cached floor result may be reused only if the character did not move.
	FindFloor( UpdatedComponent->GetComponentLocation(), CurrentFloor, Velocity.IsZero() );
	if( CurrentFloor.IsWalkableFloor() && CurrentFloor.GetDistanceToFloor() <= MIN_FLOOR_DIST )
	{
		SetPostLandedPhysics( CurrentFloor.HitResult );
	}
}

void UKRCharacterMovementComponent::PhysHover( float deltaTime )
{
	if( deltaTime < MIN_TICK_TIME )
	{
		return;
	}
	const AKRHoverPack* const HoverPack = GetCachedHoverPack();
	if( IsInCustomMode( ECustomMovementMode::CMM_HoverSlowFall ) )
	{
		CalcHorizontalVelocity( deltaTime, GetMaxBrakingDeceleration() );
		// Gravity comes after the horizontal part, since CalcHorizontalVelocity restores the
		// vertical speed it found.
		Velocity = NewFallVelocity( Velocity, FVector( 0.0, 0.0, GetGravityZ() ), deltaTime );
		if( HoverPack )
		{
			// Limits the fall but not a rise: with a limit of 500, -800 becomes -500 while 200
			// stays 200.
			Velocity.Z = FMath::Max<double>( Velocity.Z, -HoverPack->GetFallSpeedLimitWhenPowered() );
		}
	}
	else if( HoverPack )
	{
		AccelerateHoverVertically( *HoverPack, deltaTime );
		// This call works on the whole vector, so its friction also damps the vertical speed set
		// just before.
		CalcVelocity( deltaTime, HoverPack->GetFriction(), true, GetMaxBrakingDeceleration() );
	}
	GlideAndLand( deltaTime );
}

void UKRCharacterMovementComponent::AccelerateHoverVertically( const AKRHoverPack& hoverPack, float deltaTime )
{
	// Jump and crouch give 1 or -1 and cancel out when both are held. At zero the method returns,
	// and the vertical speed is left to the friction in PhysHover.
	const float VerticalAcceleration = hoverPack.GetHoverAccelerationSpeed( mIsSprinting ) * ( int32( mIsPressingJump ) - int32( bWantsToCrouch ) );
	if( VerticalAcceleration == 0.f )
	{
		return;
	}
	Velocity.Z += VerticalAcceleration * deltaTime;

	double Limit = hoverPack.GetHoverSpeed( mIsSprinting );
	const float Height = hoverPack.GetHeightAboveCurrentConnection();
	if( Velocity.Z > 0.0 && hoverPack.HasConnection() && Height > 0.f )
	{
		// The climb fades out towards the end of the connection's range.
		const double UsedRange = FMath::Min( Height / hoverPack.GetMaxDistanceFromCurrentConnection(), 1.f );
		// Because of the cube the loss comes late: at half the range 87.5 % of the speed remains,
		// at 80 % about 49 %, and at the end nothing. UsedRange is capped at 1, as a negative
		// Limit would turn the bounds of the clamp below around. Descending keeps the full limit.
		Limit *= 1.0 - UsedRange * UsedRange * UsedRange;
	}
	Velocity.Z = FMath::Clamp( Velocity.Z, -Limit, Limit );
}

void UKRCharacterMovementComponent::PhysParachute( float deltaTime, int32 iterations )
{
	float RemainingTime = deltaTime;
	// The conditions are tested again for each step because GlideAndLand can land the character,
	// which ends the mode and may clear mParachuteSettings through LeaveMode.
	while( RemainingTime >= MIN_TICK_TIME && iterations < MaxSimulationIterations && IsParachuting() && IsValid( mParachuteSettings ) )
	{
		const float Step = GetSimulationTimeStep( RemainingTime, ++iterations );
		RemainingTime -= Step;

		CalcHorizontalVelocity( Step, mParachuteSettings->mBrakingDeceleration );
		if( mIsPressingJump )
		{
			// Holding jump brakes the glide in proportion to its speed: an exponent of 2 and a
			// step of 0.02 s take off 4 %, so 500 becomes 480.
			Velocity -= FVector( Velocity.X, Velocity.Y, 0.0 ) * mParachuteSettings->mBrakingExponent * Step;
		}
		Velocity.Z += GetGravityZ() * Step;

		const double FreeFallSpeed = FMath::Abs( GetPhysicsVolume()->TerminalVelocity );
		// Gliding faster also allows faster sinking. A multiplier of 0.1 on 4000 gives 400, and a
		// horizontal speed of 1000 with a ratio of 0.2 adds 200, so 600 is allowed; free fall
		// speed remains the upper bound.
		const double SinkSpeed = mParachuteSettings->mTerminalVelocityMultiplier * FreeFallSpeed
			+ Velocity.Size2D() * mParachuteSettings->mLateralToTerminalConversionRatio;
		const double Down = FMath::Sign( GetGravityZ() );
		// Down makes this work for either sign of gravity. With Down at -1, a limit of 600 and a
		// speed of -900, the excess is 300 and the result -600. Rising gives a negative excess,
		// which the maximum turns into no change.
		Velocity.Z -= Down * FMath::Max( Velocity.Z * Down - FMath::Min( FreeFallSpeed, SinkSpeed ), 0.0 );

		ApplyRootMotionToVelocity( Step );
		DecayFormerBaseVelocity( Step );
		GlideAndLand( Step );
	}
}

void UKRCharacterMovementComponent::PhysCinematic( float deltaTime, int32 iterations )
{
	float RemainingTime = deltaTime;
	while( RemainingTime >= MIN_TICK_TIME && iterations < MaxSimulationIterations && IsInCustomMode( ECustomMovementMode::CMM_Cinematic ) )
	{
		const float Step = GetSimulationTimeStep( RemainingTime, ++iterations );
		RemainingTime -= Step;

		bJustTeleported = false;
		// Taken before the root motion is renewed, so that the sweep can use the mean of the old
		// and new velocity: going from 100 to 300 in 0.1 s moves 20 units. Input has no part in
		// this mode.
		const FVector OldVelocity = Velocity;
		RestorePreAdditiveRootMotionVelocity();
		ApplyRootMotionToVelocity( Step );
		DecayFormerBaseVelocity( Step );
		FHitResult Hit;
		SafeMoveUpdatedComponent( ( OldVelocity + Velocity ) * 0.5 * Step, UpdatedComponent->GetComponentQuat(), true, Hit );
	}
}

void UKRCharacterMovementComponent::PhysFlying( float deltaTime, int32 iterations )
{
	if( mKRCharacterOwner && GetDefault<UKRLocalSettings>()->mEnableAutoLanding )
	{
		FindFloor( UpdatedComponent->GetComponentLocation(), CurrentFloor, false );
		if( CurrentFloor.IsWalkableFloor() && CurrentFloor.GetDistanceToFloor() <= MIN_FLOOR_DIST )
		{
			// The tick ends here without a flying move, which would carry the character away from
			// the floor just found.
			LandSafelyFromFlyingState( mKRCharacterOwner );
			return;
		}
	}
	Super::PhysFlying( deltaTime, iterations );
}

void UKRCharacterMovementComponent::LandSafelyFromFlyingState( AKRCharacterPlayer* player )
{
	if( !player )
	{
		return;
	}
	// A client asks the server, whose handler calls this method again, this time with authority.
	if( !player->HasAuthority() )
	{
		Server_LandSafelyFromFlyingState( player );
		return;
	}
	player->ClientCheatWalk();
	Velocity.Z = 0.0;
}

void UKRCharacterMovementComponent::Server_LandSafelyFromFlyingState_Implementation( AKRCharacterPlayer* characterPlayer )
{
	// A character that does not fly has nothing to land from, and the request would only break its fall.
	if( characterPlayer == mKRCharacterOwner && IsFlying() )
	{
		LandSafelyFromFlyingState( characterPlayer );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes of mode

void UKRCharacterMovementComponent::SetDefaultMovementMode()
{
	const AKRPlayerController* const Controller = mKRCharacterOwner ? mKRCharacterOwner->GetKRPlayerController() : nullptr;
	// During a respawn the current mode is kept; without a controller the default applies as
	// usual.
	if( !Controller || !Controller->IsRespawning() )
	{
		Super::SetDefaultMovementMode();
	}
}

void UKRCharacterMovementComponent::OnMovementModeChanged( EMovementMode previousMovementMode, uint8 previousCustomMode )
{
	LogModeChange( previousMovementMode, previousCustomMode );
	Super::OnMovementModeChanged( previousMovementMode, previousCustomMode );
	UpdateSprintStatus();
	UpdateSlideStatus();
	if( previousMovementMode == MOVE_Falling )
	{
		StopLedgeClimb( true );
	}
	if( !IsMovingOnGround() && !IsFalling() )
	{
		// Only a jump keeps the belt's share. Taking it out after any other mode would push the character backwards.
		mVelocityFromBase = FVector::ZeroVector;
	}
	if( AKRHoverPack* const HoverPack = GetCachedHoverPack() )
	{
		HoverPack->OnCharacterMovementModeChanged( previousMovementMode, previousCustomMode, MovementMode, CustomMovementMode );
	}
	if( !mKRCharacterOwner )
	{
		return;
	}

	mKRCharacterOwner->UpdateEquipmentVisibility();
	// Leaving comes first so that the new mode has the last word on state both methods write, such
	// as mPendingCollisionChange and mParachuteSettings.
	LeaveMode( previousMovementMode, ECustomMovementMode( previousCustomMode ) );
	if( MovementMode == MOVE_Custom )
	{
		EnterCustomMode();
	}
	const auto EmptiesHands = []( EMovementMode mode, uint8 customMode )
	{ return mode == MOVE_Swimming || ( mode == MOVE_Custom && customMode == uint8( ECustomMovementMode::CMM_PipeHyper ) ); };
	// Tests the old and the new mode, because hand equipment has to be updated on the way in as
	// well as on the way out.
	if( EmptiesHands( previousMovementMode, previousCustomMode ) || EmptiesHands( MovementMode, CustomMovementMode ) )
	{
		mKRCharacterOwner->UpdateHandEquipment();
	}
	mKRCharacterOwner->UpdatePlayerControl();
}

void UKRCharacterMovementComponent::LogModeChange( EMovementMode previousMovementMode, uint8 previousCustomMode ) const
{
	const auto Describe = [ & ]( EMovementMode mode, uint8 customMode )
	{
		const FString Name = StaticEnum<EMovementMode>()->GetNameStringByValue( mode );
		// If either side has a custom value, both names get the custom part, so the two halves of
		// the log line keep the same form.
		const bool IsAnyCustom = previousCustomMode != 0 || CustomMovementMode != 0;
		return IsAnyCustom ? Name + TEXT( ":" ) + StaticEnum<ECustomMovementMode>()->GetNameStringByValue( customMode ) : Name;
	};
	UE_LOG( LogKRCharacterMovement, Log, TEXT( "-> On Movement mode changed: %s -> %s (%s)" ), *Describe( previousMovementMode, previousCustomMode ),
		*Describe( MovementMode, CustomMovementMode ), NetModeToString( GetNetMode() ) );
}

void UKRCharacterMovementComponent::LeaveMode( EMovementMode mode, ECustomMovementMode customMode )
{
	if( customMode == ECustomMovementMode::CMM_Ladder )
	{
		// Covers endings that do not go through StopClimbLadder, such as a mode set from
		// elsewhere.
		mOnLadder = nullptr;
	}
	else if( customMode == ECustomMovementMode::CMM_PipeHyper )
	{
		// Undoes what EnterHyperPipeMode did; the two have to stay in step.
		mPendingCollisionChange = ECollisionChange::Enable;
		NavAgentProps.bCanSwim = true;
		mKRCharacterOwner->Client_HyperTubeEnd( mKRCharacterOwner->GetActorLocation(), Velocity, float( GetServerTimeOf( GetWorld() ) ) );
		mPipeData.mTravelingPipeHyper = nullptr;
	}
	else if( customMode == ECustomMovementMode::CMM_Zipline )
	{
		AKREquipmentZipline* const Zipline = Cast<AKREquipmentZipline>( mKRCharacterOwner->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) );
		if( IsValid( Zipline ) )
		{
			Zipline->ZiplineEnd( FVector::ZeroVector );
		}
		// The ride may have ended without its equipment, as by a ragdoll or when the equipment was put away.
		mKRCharacterOwner->OnZiplineEnded();
	}
	else if( customMode == ECustomMovementMode::CMM_Parachute )
	{
		// Settings of the character's own stay for the next time.
		const AKRParachute* const Parachute = Cast<AKRParachute>( mKRCharacterOwner->GetEquipmentInSlot( EEquipmentSlot::ES_BACK ) );
		// Settings are dropped if the equipment brought its own or is gone. If it is worn but has
		// none, EnterCustomMode had kept the character's settings, and these stay.
		if( !Parachute || Parachute->mParachuteSettings )
		{
			mParachuteSettings = nullptr;
		}
	}
}

void UKRCharacterMovementComponent::EnterCustomMode()
{
	switch( ECustomMovementMode( CustomMovementMode ) )
	{
	case ECustomMovementMode::CMM_Zipline:
	case ECustomMovementMode::CMM_Hover:
	case ECustomMovementMode::CMM_HoverSlowFall: break;
	case ECustomMovementMode::CMM_PipeHyper: EnterHyperPipeMode(); break;
	case ECustomMovementMode::CMM_Parachute:
		if( const AKRParachute* const Parachute = Cast<AKRParachute>( mKRCharacterOwner->GetEquipmentInSlot( EEquipmentSlot::ES_BACK ) ) )
		{
			// Equipment settings take precedence. If neither side has valid ones, the loop in
			// PhysParachute does not run and the character stays where it is.
			mParachuteSettings = IsValid( Parachute->mParachuteSettings ) ? Parachute->mParachuteSettings : mParachuteSettings;
			UE_CLOG( !Parachute->mParachuteSettings, LogKRCharacterMovement, Error, TEXT( "Parachute equipment %s does not have ParachuteSettings set!" ),
				*Parachute->GetFullName() );
		}
		else
		{
			UE_LOG( LogKRCharacterMovement, Error, TEXT( "CMM_Parachute movement mode entered while not having the KRParachute equipment!" ) );
		}
		break;
	// Modes not listed above, among them ladder and cinematic, start from rest, while the listed
	// ones carry the speed on.
	default: Velocity = FVector::ZeroVector; break;
	}
}

void UKRCharacterMovementComponent::EnterHyperPipeMode()
{
	// With swimming allowed, a water volume on the way would switch the character to MOVE_Swimming
	// and so end the ride.
	NavAgentProps.bCanSwim = false;
	mPendingCollisionChange = ECollisionChange::Disable;
}

void UKRCharacterMovementComponent::ExecuteDeferredCollisionChange()
{
	const ECollisionChange Change = mPendingCollisionChange;
	// Cleared before collision is switched, so that a wish noted during the calls below is not
	// lost. There is room for one wish, and the latest wins: Enable followed by Disable leaves
	// Disable.
	mPendingCollisionChange = ECollisionChange::None;
	const bool Enable = Change == ECollisionChange::Enable;
	if( Change == ECollisionChange::None || !mKRCharacterOwner || mKRCharacterOwner->GetActorEnableCollision() == Enable )
	{
		return;
	}
	mKRCharacterOwner->SetActorEnableCollision( Enable );
	if( AKRPlayerController* const Controller = mKRCharacterOwner->GetKRPlayerController() )
	{
		Controller->SetActorEnableCollision( Enable );
	}
}
