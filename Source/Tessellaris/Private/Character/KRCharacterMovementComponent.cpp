/*
 * Extends the engine's character movement with sprinting, sliding, conveyor belts, ledge climbing
 * and worn equipment. TickComponent lets the engine move the character; on the way, the engine
 * asks GetMaxSpeed and CalcVelocity for the speed and then calls OnMovementUpdated, which renews
 * the sprint and slide states for the next move. What the player wants is stored apart from what
 * the character does, and the machine that controls the character derives the second from the
 * first. Velocity includes the push of a belt, while mBaseVelocity leaves it out for the slide
 * checks. Const methods read the equipment caches as they are, and the GetCached methods refresh
 * them.
 */
#include "Character/KRCharacterMovementComponent.h"

#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRLadderComponent.h"
#include "Components/CapsuleComponent.h"
#include "Curves/CurveFloat.h"
#include "Engine/World.h"
#include "Equipment/KREquipmentZipline.h"
#include "Equipment/KRHookshot.h"
#include "Equipment/KRHoverPack.h"
#include "Equipment/KRJetPack.h"
#include "Equipment/KRJumpingStilts.h"
#include "Equipment/KRParachuteSettings.h"
#include "Equipment/KRWeapon.h"
#include "KRFiniteNumbers.h"
#include "Player/KRPlayerCinematicDriver.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCharacterMovementComponent )

/** Returns the equipment of a class that a character shows in a slot, or null. On a client, the slot may still name one that has been destroyed. */
template<class T> static T* FindWornEquipment( const AKRCharacterPlayer* character, EEquipmentSlot slot )
{
	T* const Equipment = character ? Cast<T>( character->GetEquipmentInSlot( slot ) ) : nullptr;
	return IsValid( Equipment ) ? Equipment : nullptr;
}

static bool IsWorn( const AKREquipment* equipment ) { return IsValid( equipment ) && equipment->IsEquipped(); }

// Searches the slot again only when the cached item is gone or no longer equipped. An empty cache
// is therefore looked up on every call, which is how newly worn equipment is noticed.
template<class T> static T* RefreshEquipmentCache( TObjectPtr<T>& cache, const AKRCharacterPlayer* character, EEquipmentSlot slot )
{
	if( !IsWorn( cache ) )
	{
		cache = FindWornEquipment<T>( character, slot );
	}
	return cache;
}

// The engine refuses to crouch unless the navigation properties allow it.
UKRCharacterMovementComponent::UKRCharacterMovementComponent() { NavAgentProps.bCanCrouch = true; }

void UKRCharacterMovementComponent::SetUpdatedComponent( USceneComponent* newUpdatedComponent )
{
	Super::SetUpdatedComponent( newUpdatedComponent );
	// Super sets CharacterOwner, so the cast has to follow it. The result is null for a character
	// that is not an AKRCharacterPlayer.
	mKRCharacterOwner = Cast<AKRCharacterPlayer>( CharacterOwner );
}

bool UKRCharacterMovementComponent::IsLocallyControlled() const { return CharacterOwner && CharacterOwner->IsLocallyControlled(); }

// True on the server for a character whose player sits at another machine. An AI character is
// controlled locally there and gives false.
bool UKRCharacterMovementComponent::IsMovedByClient() const
{
	return CharacterOwner && CharacterOwner->HasAuthority() && CharacterOwner->GetController() && !IsLocallyControlled();
}

void UKRCharacterMovementComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	if( mKRCharacterOwner && mKRCharacterOwner->GetLocalRole() == ROLE_SimulatedProxy )
	{
		mKRCharacterOwner->TickSlideStatus(); // The next move puts the capsule on the ground, so it must have its new height by then.
	}
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
	ExecuteDeferredCollisionChange();
	// The move may have cost the component its owner or its capsule, and the code below uses both.
	if( !HasValidData() )
	{
		return;
	}

	if( mIsSliding && IsLocallyControlled() )
	{
		// Keeps a slide going without a key held down. The input takes effect in the next move.
		AddInputVector( CharacterOwner->GetActorForwardVector() );
	}
	else if( mIsSliding && !CharacterOwner->GetController() )
	{
		mIsSliding = false; // The player has left during the slide, so no move will end it.
	}
	// The lift comes on top of the normal move. A climb clears its vertical speed in every tick so
	// that gravity cannot build up against the lift, while a vault keeps the upward speed it was
	// given. The move sweeps, so a ceiling stops it.
	if( mIsLedgeClimbing )
	{
		if( !mIsVaulting )
		{
			Velocity.Z = 0.0;
		}
		MoveUpdatedComponent(
			FVector::UpVector * mLedgeClimbSpeed * deltaTime, UpdatedComponent->GetComponentQuat(), true, nullptr, ETeleportType::TeleportPhysics );
	}
	// Ends a sprint that was toggled on as soon as the character stands still. A held key keeps
	// the wish alive, so the sprint resumes with the next step.
	if( mAutoReleaseSprint && !mHoldSprint && mWantsToSprint && Velocity.Size2D() <= UE_KINDA_SMALL_NUMBER )
	{
		SetWantsToSprintAndHoldSprint( false, false, true );
	}
	if( !IsMovedByClient() ) // The slide of such a character advances with its moves; see MoveAutonomous.
	{
		TickSlide( deltaTime );
	}
	ExecuteDeferredCollisionChange();
}

void UKRCharacterMovementComponent::OnMovementUpdated( float deltaTime, const FVector& oldLocation, const FVector& oldVelocity )
{
	Super::OnMovementUpdated( deltaTime, oldLocation, oldVelocity );
	if( mKRCharacterOwner && !mKRCharacterOwner->IsAliveAndWell() )
	{
		return;
	}
	// The jet pack goes first because it works on Velocity, which the sprint and slide checks then
	// read.
	UpdateJetPack( deltaTime );
	UpdateSprintStatus();
	UpdateSlideStatus();
	UpdateZiplineEffects();
}

FRotator UKRCharacterMovementComponent::ComputeOrientToMovementRotation( const FRotator& currentRotation, float deltaTime, FRotator& deltaRotation ) const
{
	const UKRPlayerCinematicDriver* const Driver = mKRCharacterOwner ? mKRCharacterOwner->GetCinematicDriver() : nullptr;
	return Driver ? Driver->GetDesiredRotation( currentRotation ) : Super::ComputeOrientToMovementRotation( currentRotation, deltaTime, deltaRotation );
}

bool UKRCharacterMovementComponent::CanCrouchInCurrentState() const
{
	return !IsOnZipline() && !IsInCustomMode( ECustomMovementMode::CMM_Hover ) && Super::CanCrouchInCurrentState();
}

// ---------------------------------------------------------------------------------------------------------------------
// Speed and velocity

float UKRCharacterMovementComponent::GetMaxSpeed() const
{
	// The order of these cases is their priority: a parachute outranks an active hover pack, which
	// outranks a slide, which outranks a sprint. Being const, the method cannot refresh the
	// caches, so it checks that the cached item is still worn.
	if( IsParachuting() && IsValid( mParachuteSettings ) )
	{
		return mIsSprinting ? mParachuteSettings->mShiftStrafeMaxSpeed : mParachuteSettings->mStrafeMaxSpeed;
	}
	if( IsWorn( mCachedHoverPack ) && mCachedHoverPack->IsHoverActive() )
	{
		return mCachedHoverPack->GetMaxSpeed( mIsSprinting );
	}
	const float SprintSpeed = IsWorn( mCachedJumpingStilts ) ? mCachedJumpingStilts->GetAdjustedMaxSpeed( mMaxSprintSpeed ) : mMaxSprintSpeed;
	if( mIsSliding && mSlideCurve )
	{
		// The curve scales the sprint speed whether or not the character sprints: with 900 and a
		// curve value of 1.2, the slide may reach 1080.
		return SprintSpeed * mSlideCurve->GetFloatValue( mSlideTime );
	}
	return mIsSprinting ? SprintSpeed : Super::GetMaxSpeed();
}

void UKRCharacterMovementComponent::CalcVelocity( float deltaTime, float friction, bool isFluid, float brakingDeceleration )
{
	// Flying follows the input directly, without acceleration, friction or braking, so the
	// character stops at once when the keys are released.
	if( MovementMode == MOVE_Flying )
	{
		Velocity = ComputeFlyingVelocity();
		return;
	}
	if( MovementMode == MOVE_Walking )
	{
		// Friction acts between the feet and the belt, so the belt's share must not pass through it.
		Velocity -= mVelocityFromBase;
		// Once the character has left the belt, nothing sets this again. If it stayed, the same
		// share would be taken out at every step.
		mVelocityFromBase = FVector::ZeroVector;
	}

	Super::CalcVelocity( deltaTime, friction, isFluid, brakingDeceleration );
	// A second pass applies acceleration and drag twice in a step, so a swimmer responds faster
	// while the speed limit stays the same.
	if( MovementMode == MOVE_Swimming )
	{
		Super::CalcVelocity( deltaTime, friction, isFluid, brakingDeceleration );
	}
	// Taken before the belt is added, so that a fast belt cannot make a walking character start to
	// slide.
	mBaseVelocity = Velocity;

	if( MovementMode == MOVE_Walking )
	{
		ApplySlideAndBelt();
	}
	else if( IsInCustomMode( ECustomMovementMode::CMM_Ladder ) && mOnLadder )
	{
		LimitClimbSpeed();
	}
}

/** Returns the actor that a floor belongs to. The meshes of a building may be instances of the instance manager. */
static const AActor* GetOwnerOfFloor( const FHitResult& floorHit )
{
	FInstanceHandle Handle;
	const bool IsInstance = Cast<AAbstractInstanceManager>( floorHit.GetActor() ) && AAbstractInstanceManager::ResolveHit( floorHit, Handle );
	return IsInstance ? Handle.GetOwner() : floorHit.GetActor();
}

void UKRCharacterMovementComponent::ApplySlideAndBelt()
{
	// Keeps the direction and replaces the speed, so friction cannot wear the slide down and the
	// slide curve sets the pace. In the first step the slide time is still 0, because TickSlide
	// runs after the move.
	if( mSlideTime > 0.f && mSlideCurve )
	{
		Velocity = Velocity.GetSafeNormal() * GetMaxSpeed();
		mBaseVelocity = Velocity;
	}
	const UPrimitiveComponent* const Base = GetMovementBase();
	if( const AKRBuildableConveyorBelt* const Belt = Base ? Cast<AKRBuildableConveyorBelt>( GetOwnerOfFloor( CurrentFloor.HitResult ) ) : nullptr )
	{
		// Walking is horizontal. The rise of a sloping belt would be lost in the move, and then be taken out of the next one all the same.
		mVelocityFromBase = Belt->GetVelocityForBase( CharacterOwner, Base );
		mVelocityFromBase.Z = 0.0;
		// Walking at 500 along a belt of 120 gives 620. The next CalcVelocity takes the 120 out,
		// applies friction to the 500, and the belt is added again here.
		Velocity += mVelocityFromBase;
	}
}

FVector UKRCharacterMovementComponent::ComputeFlyingVelocity() const
{
	const float VerticalSpeed = mIsSprinting ? mVerticalFlyingSprintSpeed : mVerticalFlyingSpeed;
	const FVector Horizontal = Acceleration.GetSafeNormal2D() * ( mIsSprinting ? mMaxFlySprintSpeed : MaxFlySpeed );
	// Jump and crouch cancel each other out when both are pressed. Vertical speed is added to the
	// full horizontal speed, so a diagonal climb is faster than level flight.
	return Horizontal + FVector::UpVector * VerticalSpeed * ( int32( mIsPressingJump ) - int32( bWantsToCrouch ) );
}

// A fully submerged character reports 0.9 instead of 1, so forces that grow with the depth, such
// as buoyancy, are a tenth weaker.
float UKRCharacterMovementComponent::ImmersionDepth() const { return Super::ImmersionDepth() * 0.9f; }

// ---------------------------------------------------------------------------------------------------------------------
// Sprinting

void UKRCharacterMovementComponent::SetWantsToSprintAndHoldSprint( bool wantsToSprint, bool holdSprint, bool autoRelease )
{
	mHoldSprint = holdSprint;
	mAutoReleaseSprint = autoRelease;
	// There are two wishes, so a ride on a zipline leaves the wish for the ground as it was. A
	// held key sets both, and the character then sprints as soon as it grabs the line; a toggled
	// sprint does not carry over.
	if( !IsOnZipline() )
	{
		mWantsToSprint = wantsToSprint;
		if( holdSprint )
		{
			mWantsToSprintOnZipline = wantsToSprint;
		}
	}
	else if( mWantsToSprintOnZipline != wantsToSprint )
	{
		mWantsToSprintOnZipline = wantsToSprint;
		if( AKREquipmentZipline* const Zipline = FindWornEquipment<AKREquipmentZipline>( mKRCharacterOwner, EEquipmentSlot::ES_ARMS ) )
		{
			Zipline->OnZiplineSprintStatusChanged( wantsToSprint );
		}
	}
}

void UKRCharacterMovementComponent::ToggleWantsToSprintAndSetAutoRelease( bool holdSprint, bool autoRelease )
{
	SetWantsToSprintAndHoldSprint( !( IsOnZipline() ? mWantsToSprintOnZipline : mWantsToSprint ), holdSprint, autoRelease );
}

void UKRCharacterMovementComponent::UpdateSprintStatus()
{
	// On other machines this leaves mIsSprinting alone, since the wish is known where the input
	// is.
	if( IsLocallyControlled() )
	{
		mIsSprinting = mWantsToSprint && CanSprint();
	}
}

bool UKRCharacterMovementComponent::CanSprint() const
{
	// The direction of view does not matter in these modes, nor does a firing weapon.
	if( IsOnZipline() || IsInCustomMode( ECustomMovementMode::CMM_Hover ) || IsParachuting() || IsFlying() )
	{
		return true;
	}
	// Compares the horizontal directions of movement and view: 1 is straight ahead, about 0.71 is
	// a diagonal, 0 is sideways and -1 is backwards. A limit of 0.5 would allow the diagonal and
	// forbid strafing. Standing still gives 0.
	if( !CharacterOwner || !IsMovingOnGround()
		|| ( Velocity.GetSafeNormal2D() | CharacterOwner->GetViewRotation().Vector().GetSafeNormal2D() ) <= mSprintMinDotResult )
	{
		return false;
	}
	if( mKRCharacterOwner && ( mKRCharacterOwner->bIsCrouched || mKRCharacterOwner->IsUnslidePending() ) )
	{
		return false;
	}
	const AKRWeapon* const Weapon = FindWornEquipment<AKRWeapon>( mKRCharacterOwner, EEquipmentSlot::ES_ARMS );
	return !( Weapon && Weapon->GetBlockSprintWhenFiring() && Weapon->GetIsFiring() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Sliding

float UKRCharacterMovementComponent::GetSlopeAngle() const
{
	// The result is in radians, between the direction of movement and the floor's normal. Walking
	// velocity is horizontal, so level ground gives 1.57, straight down a slope of 30 degrees
	// gives 1.05, and straight up it gives 2.09. Smaller therefore means steeper downhill. The
	// clamp keeps rounding errors out of Acos.
	return float( FMath::Acos( FMath::Clamp( Velocity.GetSafeNormal() | CurrentFloor.HitResult.ImpactNormal, -1.0, 1.0 ) ) );
}

bool UKRCharacterMovementComponent::CanStartSlide() const
{
	constexpr float MinSpeedFactor = 1.1f;
	// Starting takes more than walking speed: with a MaxWalkSpeed of 500, the character has to
	// exceed 550. It also takes input, which CanSlide does not ask for.
	return MovementMode == MOVE_Walking && GetSlopeAngle() <= mMaxSlideAngle && mBaseVelocity.Size2D() > MinSpeedFactor * MaxWalkSpeed
		&& !GetLastInputVector().IsZero();
}

bool UKRCharacterMovementComponent::CanSlide() const
{
	// A running slide may slow down to crouching speed before it ends. The gap to the limit in
	// CanStartSlide keeps the state from flickering.
	return MovementMode == MOVE_Walking && GetSlopeAngle() <= mMaxSlideAngle && mBaseVelocity.Size2D() > MaxWalkSpeedCrouched;
}

void UKRCharacterMovementComponent::UpdateSlideStatus()
{
	if( IsLocallyControlled() )
	{
		mIsSliding = WantsToSlide() && ( mIsSliding ? CanSlide() : CanStartSlide() );
	}
}

void UKRCharacterMovementComponent::TickSlide( float deltaTime )
{
	if( !mIsSliding )
	{
		mSlideTime = 0.f;
		return;
	}
	// Stays at the last moment of the slide after it has ended, and the window for a boosted jump
	// counts from there.
	mLastSlideTime = GetWorld()->GetTimeSeconds();
	const float Rate = mSlopeCurve ? mSlopeCurve->GetFloatValue( GetSlopeAngle() ) : 0.f;
	// The slope sets how fast the slide moves along its curve: at a rate of 0.5, a tick of 0.1
	// seconds advances it by 0.05. A negative rate runs it backwards, but not below the start.
	mSlideTime = FMath::Max( 0.f, mSlideTime + deltaTime * Rate );
}

// ---------------------------------------------------------------------------------------------------------------------
// Jumping and ledges

bool UKRCharacterMovementComponent::IsInBoostJumpWindow() const { return GetWorld()->GetTimeSeconds() - mLastSlideTime <= mBoostJumpTimeWindow; }

float UKRCharacterMovementComponent::GetMaxJumpZVelocity() const
{
	// The boost outlasts the slide. With a window of 0.2 seconds and a slide that ended at 10.0, a
	// jump at 10.15 is boosted and one at 10.25 is not.
	return JumpZVelocity * ( mIsSliding || IsInBoostJumpWindow() ? mBoostJumpZMultiplier : 1.f );
}

bool UKRCharacterMovementComponent::DoJump( bool isReplayingMoves )
{
	// A jump off a ladder comes before the CanJump test, so that test cannot hold a climber on the
	// ladder.
	if( IsInCustomMode( ECustomMovementMode::CMM_Ladder ) )
	{
		JumpOffLadder();
		return true;
	}
	if( !CharacterOwner || !CharacterOwner->CanJump() || ( bConstrainToPlane && FMath::Abs( PlaneConstraintNormal.Z ) == 1.0 ) )
	{
		return false;
	}

	const AKRJumpingStilts* const Stilts = GetCachedJumpingStilts();
	const float JumpSpeed = Stilts ? Stilts->GetAdjustedZJumpSpeed( GetMaxJumpZVelocity() ) : GetMaxJumpZVelocity();
	// A jump never slows a character that already rises faster: 900 stays 900 when the jump would
	// give 500.
	Velocity.Z = FMath::Max<double>( Velocity.Z, JumpSpeed );
	if( !IsSwimming() )
	{
		SetMovementMode( MOVE_Falling );
	}
	mLastJumpTimeStamp = float( GetWorld()->GetTimeSeconds() );
	return true;
}

// Probes for an obstacle by sweeping the capsule forward at up to three heights, and works only in
// mid-air. Nothing ahead at the character's own height means there is nothing to climb. If the way
// is free at mVaultHeightThreshold, the obstacle is low enough to vault. Otherwise it must be free
// at mLedgeClimbHeightThreshold for a slower climb, and a taller wall is refused.
bool UKRCharacterMovementComponent::AttemptLedgeClimb()
{
	constexpr float VaultDuration = 0.15f;
	constexpr float ClimbDuration = 0.4f;
	constexpr float LiftSpeed = 400.f;
	if( !HasValidData() || mIsLedgeClimbing || !mEnableVaultPrototype || !IsFalling() )
	{
		return false;
	}

	const FVector Forward = CharacterOwner->GetActorForwardVector();
	const auto IsBlockedAt = [ & ]( float height )
	{
		UCapsuleComponent* const Capsule = CharacterOwner->GetCapsuleComponent();
		const FVector Start = Capsule->GetComponentLocation() + FVector::UpVector * height;
		FComponentQueryParams Params = FComponentQueryParams::DefaultComponentQueryParams;
		Params.AddIgnoredActor( CharacterOwner );
		TArray<FHitResult> Hits;
		return GetWorld()->ComponentSweepMulti( Hits, Capsule, Start, Start + Forward * mVaultSweepDistance, Capsule->GetComponentQuat(), Params );
	};
	if( !IsBlockedAt( 0.f ) )
	{
		return false;
	}

	if( !IsBlockedAt( mVaultHeightThreshold ) )
	{
		const double ForwardSpeed = Forward | Velocity;
		// The speed is tested first, so a character that drifts backwards starts no timer.
		if( ForwardSpeed < 0.0 || !StartLedgeClimb( VaultDuration, LiftSpeed ) )
		{
			return false;
		}
		// Has to follow StartLedgeClimb, which clears this flag.
		mIsVaulting = true;
		// Sideways speed is dropped: 300 forwards with an mVaultForwardVelocity of 200 becomes 500
		// straight ahead.
		Velocity = Forward * ( ForwardSpeed + mVaultForwardVelocity );
		Velocity.Z = mVaultVerticalVelocity;
		return true;
	}

	if( IsBlockedAt( mLedgeClimbHeightThreshold ) || !StartLedgeClimb( ClimbDuration, LiftSpeed ) )
	{
		return false;
	}
	Velocity = FVector::ZeroVector;
	return true;
}

bool UKRCharacterMovementComponent::StartLedgeClimb( float duration, float climbSpeed )
{
	if( climbSpeed <= 0.f || mIsLedgeClimbing )
	{
		return false;
	}
	mLedgeClimbSpeed = climbSpeed;
	mIsLedgeClimbing = true;
	mIsVaulting = false; // The end of the timer leaves this set, and a climb must not inherit it from an earlier vault.
	// The duration limits the height of the lift. At the 400 units per second that
	// AttemptLedgeClimb passes, a vault of 0.15 seconds gains up to 60 units and a climb of 0.4
	// seconds up to 160.
	GetWorld()->GetTimerManager().SetTimer( mLedgeClimbTimerHandle, this, &UKRCharacterMovementComponent::OnLedgeClimbFinished, duration, false );
	return true;
}

void UKRCharacterMovementComponent::StopLedgeClimb( bool interrupted )
{
	if( mIsLedgeClimbing )
	{
		// Otherwise the old timer could still fire and call OnLedgeClimbFinished for a climb that
		// has already been stopped.
		GetWorld()->GetTimerManager().ClearTimer( mLedgeClimbTimerHandle );
		mLedgeClimbSpeed = 0.f;
		mIsLedgeClimbing = false;
		mIsVaulting = false;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Equipment

AKRJetPack* UKRCharacterMovementComponent::GetCachedJetPack() { return RefreshEquipmentCache( mCachedJetPack, mKRCharacterOwner, EEquipmentSlot::ES_BACK ); }

// Shares the back slot with the jet pack, and the cast to the class decides which of the two
// getters finds something.
AKRHoverPack* UKRCharacterMovementComponent::GetCachedHoverPack()
{
	return RefreshEquipmentCache( mCachedHoverPack, mKRCharacterOwner, EEquipmentSlot::ES_BACK );
}

AKRJumpingStilts* UKRCharacterMovementComponent::GetCachedJumpingStilts()
{
	return RefreshEquipmentCache( mCachedJumpingStilts, mKRCharacterOwner, EEquipmentSlot::ES_LEGS );
}

AKRHookshot* UKRCharacterMovementComponent::GetCachedHookshot() { return RefreshEquipmentCache( mCachedHookshot, mKRCharacterOwner, EEquipmentSlot::ES_ARMS ); }

float UKRCharacterMovementComponent::BoostAirControl( float deltaTime, float tickAirControl, const FVector& fallAcceleration )
{
	const float Boosted = Super::BoostAirControl( deltaTime, tickAirControl, fallAcceleration );
	AKRJetPack* const JetPack = GetCachedJetPack();
	// The jet pack receives the engine's boosted value and not the raw one, so its own boost
	// builds on that.
	return JetPack ? JetPack->BoostAirControl( deltaTime, Boosted, fallAcceleration ) : Boosted;
}

void UKRCharacterMovementComponent::UpdateJetPack( float deltaTime )
{
	AKRJetPack* const JetPack = GetCachedJetPack();
	if( JetPack && JetPack->IsThrusting() )
	{
		JetPack->CalculateVelocityWhenThrusting( Velocity, deltaTime );
	}
}

void UKRCharacterMovementComponent::SetHookLocation( const FVector& hookLocation )
{
	// A client sends the location to the server and leaves its own copy unchanged here.
	if( GetOwnerRole() == ROLE_Authority )
	{
		mHookLocation = hookLocation;
	}
	else
	{
		ServerSetHookLocation( hookLocation );
	}
}

// The location feeds into the velocity, where one bad number would spread to everything computed
// from it. The engine disconnects a client whose call fails validation.
bool UKRCharacterMovementComponent::ServerSetHookLocation_Validate( FVector hookLocation ) { return AreNumbersFinite( hookLocation ); }

void UKRCharacterMovementComponent::ServerSetHookLocation_Implementation( FVector hookLocation ) { mHookLocation = hookLocation; }

void UKRCharacterMovementComponent::UpdateHookshot( float deltaTime, const FVector& location )
{
	// A location of zero stands for no hook.
	const AKRHookshot* const Hookshot = mHookLocation.IsZero() ? nullptr : GetCachedHookshot();
	if( !Hookshot )
	{
		return;
	}
	// On the ground, friction and the floor would hold the character against the pull.
	SetMovementMode( MOVE_Falling );
	const FVector ToHook = ( mHookLocation - location ).GetSafeNormal();
	// Is 0 while the character moves towards the hook or across, and 1 while it moves straight
	// away. With an mAccelRate of 1000 and an mBrakeAccelRate of 2000, the pull is 1000 on the way
	// in and 3000 on the way out, which turns a character around quickly.
	const double ShareAway = FMath::Max( 0.0, -( Velocity.GetSafeNormal() | ToHook ) );
	Velocity += ToHook * ( Hookshot->mAccelRate + ShareAway * Hookshot->mBrakeAccelRate ) * deltaTime;
}
