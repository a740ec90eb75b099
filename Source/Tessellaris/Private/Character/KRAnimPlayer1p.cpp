/*
 * Computes what the first-person arms and body need for one frame: equipment state, aim lag,
 * stopping leans, ladder and zipline angles, foot placement and the flags that drive graph
 * transitions. The parent's update runs first and supplies the character, speeds and aim. The
 * steps then build on each other: the graph flags decide whether the feet are traced, and the
 * rotators are built last from the foot offsets and ladder angle. Values of the finished frame are
 * stored at the very end for comparison in the next one.
 */
#include "Character/KRAnimPlayer1p.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRLadderComponent.h"
#include "CollisionQueryParams.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRChainsaw.h"
#include "Equipment/KRChargedWeapon.h"
#include "Equipment/KRJetPack.h"
#include "Equipment/KRParachute.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimPlayer1p )

/** Returns the rotation that lays something upright onto a slope, both in the same space. */
static FRotator GetSlopeRotation( const FVector& normal ) { return FRotationMatrix::MakeFromZX( normal, FVector::ForwardVector ).Rotator(); }

void UKRAnimPlayer1p::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	// Without a character or its movement component all values of the last update stay as they
	// are. The Update methods below rely on this check and use both pointers unchecked.
	if( !mCharacter || !mCharacter->GetKRMovementComponent() )
	{
		return;
	}
	const UKRCharacterMovementComponent& Movement = *mCharacter->GetKRMovementComponent();
	mSkeletalmeshComponent = GetOwningComponent();
	mIsPlayingAnyMontagesCached = IsAnyMontagePlaying();
	mIsPlayerSlidingCached = mCharacter->IsSliding();
	mIsPlayerCrouchedCached = mCharacter->bIsCrouched;
	mPlayerArmTranslationCached = FVector( 0.0, 0.0, mCharacter->GetRelativeCameraHeight() );
	// The floor normal is turned into actor space first, so the result is the slope as seen from
	// the way the player faces. A level floor under an upright player gives a zero rotation.
	mPlayerSlideFloorAngle = GetSlopeRotation( mActorTransform.InverseTransformVectorNoScale( Movement.CurrentFloor.HitResult.ImpactNormal ) );
	mMovementMode = Movement.MovementMode;
	mCustomMovementMode = Movement.CustomMovementMode;

	UpdateEquipmentValues();
	UpdateAimLag( deltaSeconds );
	UpdateStops();
	UpdateRides();
	UpdateGraphFlags();
	UpdateFeet();
	UpdateGraphRotators();

	// These must stay behind UpdateStops, which compares them with the new frame to find the
	// moment the player stops.
	mVelocityLocalNormalizedLastTick = mVelocityLocalNormalized;
	mStandingStillLastTick = mStandingStill;
	mSpeedLastTick = mSpeed;
}

void UKRAnimPlayer1p::UpdateEquipmentValues()
{
	const AKREquipment* const Held = mCharacter->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS );
	const AKREquipment* const Worn = mCharacter->GetEquipmentInSlot( EEquipmentSlot::ES_BACK );
	const AKRChainsaw* const Chainsaw = Cast<AKRChainsaw>( Held );
	const AKRChargedWeapon* const Weapon = Cast<AKRChargedWeapon>( Held );
	const AKRJetPack* const JetPack = Cast<AKRJetPack>( Worn );
	const AKRParachute* const Parachute = Cast<AKRParachute>( Worn );
	mEquipmentIdlePose = Held ? Held->GetIdlePoseAnimation() : nullptr;
	mChainsawHasFuelCached = Chainsaw && Chainsaw->HasAnyFuel();
	// Reloading counts as having ammunition, so the flag doesn't drop while an empty weapon is
	// being refilled.
	mHasDeroruroAmmo = Weapon && ( Weapon->HasAmmunition() || Weapon->GetIsReloading() );
	mIsJetpackThrustingCached = JetPack && JetPack->IsThrusting();
	mIsParachuteDeployed = Parachute && Parachute->IsDeployed();
}

void UKRAnimPlayer1p::UpdateAimLag( float deltaSeconds )
{
	const FRotator ControlRotation = mCharacter->GetControlRotation();
	// Runs the same calculation on two separate sets of fields, one for the normal aim and one for
	// the hover pack.
	const auto Update = [ & ]( FRotator& aim, FRotator& delta, FRotator& lastTick, float& pitchLag, float& yawLag )
	{
		constexpr float Speed = 3.5f;
		constexpr float MaxLag = 10.f;
		// The lag chases the delta of the previous update, as the new delta is only measured
		// below. With a delta of 4 degrees and 0.1 seconds it covers 0.35 of the way, from 0 to
		// 1.4. Once the view rests, the delta is 0 and the lag runs back to 0.
		pitchLag = FMath::Clamp( FMath::FInterpTo( pitchLag, float( delta.Pitch ), deltaSeconds, Speed ), -MaxLag, MaxLag );
		yawLag = FMath::Clamp( FMath::FInterpTo( yawLag, float( delta.Yaw ), deltaSeconds, Speed ), -MaxLag, MaxLag );
		aim = ControlRotation;
		// Normalizing keeps a turn across the 180 degree seam small: from 179 to -179 it is 2
		// degrees, not -358.
		delta = ( aim - lastTick ).GetNormalized();
		lastTick = aim;
	};
	Update( mAimRotation, mAimRotationDelta, mAimRotationLastTick, mAimPitchLag, mAimYawLag );
	Update( m1pHoverPackAimRotation, m1pHoverPackAimRotationDelta, m1pHoverPackRotationLastTick, m1pHoverPackAimPitch, m1pHoverPackAimPitchYawLag );
}

void UKRAnimPlayer1p::UpdateStops()
{
	mStandingStill = mSpeed <= UE_SMALL_NUMBER && mAccelerationVectorLength <= UE_SMALL_NUMBER;
	mDesiredDirection = GetYaw( mAccelerationLocalNormalized );
	const double Alignment = FMath::Clamp( mVelocityLocalNormalizedLastTick | mAccelerationLocalNormalized, -1.0, 1.0 );
	mChangeDirectionAngle = mAccelerationVectorLength > UE_SMALL_NUMBER ? 0.f : float( FMath::RadiansToDegrees( FMath::Acos( Alignment ) ) );

	// The height is dropped before the offset goes into actor space, so rising or sinking on the
	// spot adds no lean distance.
	const FVector Offset = mActorTransform.InverseTransformVectorNoScale(
		( mCharacter->GetActorLocation() - mStandingStillLocation ) * FVector( 1.0, 1.0, 0.0 ) );
	mStandingStillLeanDirection = GetYaw( Offset );
	mStandingStillLeanDistance = float( Offset.Size() );
	// True for one update only, the first in which the player stands still. The stop direction is
	// frozen at that moment, while the lean direction goes on changing.
	mPlayStopLean = mStandingStill && !mStandingStillLastTick;
	if( mPlayStopLean )
	{
		mStandingStillStopDirection = mStandingStillLeanDirection;
	}
}

void UKRAnimPlayer1p::UpdateRides()
{
	if( const UKRLadderComponent* const Ladder = mCharacter->GetCurrentLadderComponent() )
	{
		const FVector& LadderForward = Ladder->GetLadderForwardVector();
		// Measured against the control rotation and brought into the range of half a turn either
		// way: a ladder at yaw 170 and a view at -170 give -20, not 340.
		m1pLadderMeshRotation = float( FRotator::NormalizeAxis( GetYaw( LadderForward ) - mCharacter->GetControlRotation().Yaw ) );
		// The look yaw is relative to the actor, unlike the mesh rotation above, which is relative
		// to the view.
		m1pLadderLookYaw = GetYaw( mActorTransform.InverseTransformVectorNoScale( LadderForward ) );
	}
	const UKRCharacterMovementComponent& Movement = *mCharacter->GetKRMovementComponent();
	// Off the zipline, as off a ladder, the last angles stay in place.
	if( Movement.IsOnZipline() )
	{
		const FRotator Direction = mActorTransform.InverseTransformVectorNoScale( Movement.GetZipLineDirection() ).ToOrientationRotator();
		m1pZiplineAimYaw = float( Direction.Yaw );
		m1pZiplineAimPitchRotator = FRotator( Direction.Pitch, 0.0, 0.0 );
	}
}

void UKRAnimPlayer1p::UpdateGraphFlags()
{
	constexpr float SprintSpeed = 900.f;
	constexpr float MaxRunSpeed = 850.f;
	constexpr float FallingSpeed = -1651.f;
	constexpr float JumpLoopSpeed = -500.f;
	constexpr float LeanDistance = 50.f;
	constexpr float MaxFootIKSpeed = 100.f;
	// Read before the ladder flag is refreshed below, so the hand IK of a boom box reacts to a
	// ladder one update late.
	const bool WasOnLadder = mAG_IsOnLadder;

	mAG_HasNoAcceleration = mAccelerationVectorLength == 0.f;
	mAG_HasPositiveVectorLength = mAccelerationVectorLength > 0.f;
	mAG_NothingEquipped = mArmSlotType == EArmEquipment::AE_None;
	// The gap between the two speeds stops the graph from flipping back and forth. At 870 neither
	// transition holds, so the current state stays.
	mAG_RunToSprintTransition = mSpeed >= SprintSpeed;
	mAG_SprintToRunTransition = mSpeed < MaxRunSpeed;
	mAG_RunToSprint_02 = mAG_NothingEquipped && mAG_RunToSprintTransition;
	mAG_SprintToRun_02 = mAG_NothingEquipped && mAG_SprintToRunTransition;
	mAG_RunToChangeDirectionTransition = mPlayDirectionChange || mPlayStop;

	mAG_IsWalking = mMovementMode == MOVE_Walking;
	mAG_IsSwimming = mMovementMode == MOVE_Swimming;
	mAG_IsFalling = mMovementMode == MOVE_Falling;
	mAG_IsJumping = mAG_IsFalling && mSpeedZ > 0.f;
	mAG_IsOnLadder = mMovementMode == MOVE_Custom && mCustomMovementMode == uint8( ECustomMovementMode::CMM_Ladder );
	// These thresholds are spaced apart too: at a vertical speed of -1000 neither transition
	// applies.
	mAG_JumpLoopToFallingTransition = mSpeedZ < FallingSpeed;
	mAG_FallingToJumpLoopTransition = mSpeedZ > JumpLoopSpeed;
	// Speed alone isn't enough; the player must also be more than 50 units away from the stored
	// standing location.
	mAG_IdleToRunTransition = mAG_IsWalking && mSpeed > 0.f && mStandingStillLeanDistance > LeanDistance;
	mAG_SwimToIdle = mAG_IsWalking && mAG_HasNoAcceleration;
	mAG_MovingOnLadder = m1pLadderIsClimbing = mSpeedZ != 0.f;
	mAG_NoAOBlend = mAG_IsSwimming || mAG_IsOnLadder || mIsParachuteDeployed;

	// The turn-in-place code sets mTurnInPlaceRight for turns to either side, so this flag covers
	// left turns as well.
	mAG_TurnInPlaceArms = mTurnInPlaceRight && mAG_NothingEquipped && !mIsPlayerCrouchedCached;
	mAG_UseFootIK = mAG_IsWalking && mSpeed < MaxFootIKSpeed;
	const bool HoldsWithBothHands = mArmSlotType == EArmEquipment::AE_Rifle || mArmSlotType == EArmEquipment::AE_Generic2Hand
		|| mArmSlotType == EArmEquipment::AE_PortableMiner;
	AG_UseHandIK = !mIsPlayingAnyMontagesCached && ( HoldsWithBothHands || ( mArmSlotType == EArmEquipment::AE_BoomBox && !WasOnLadder ) );
}

void UKRAnimPlayer1p::UpdateGraphRotators()
{
	// The pitch goes into the roll component and is inverted after clamping. For the parachute, a
	// pitch of 30 is cut to 15 and comes out as a roll of -15.
	const auto GetInvertedPitch = [ this ]( float minPitch, float maxPitch )
	{ return FRotator( 0.0, 0.0, FMath::ClampAngle( mAimPitch, minPitch, maxPitch ) ).GetInverse(); };

	// Not clamped: 25 units give 0.5, and more than 50 units give an alpha above 1.
	mAG_StandingStillLeanDistanceAlpha = mStandingStillLeanDistance / 50.f;
	mAG_InvertedAimPitch = -mAimPitch;
	// Slide speeds from 240 to 900 map to play rates from 0.4 to 2, so 570 plays at 1.2. Speeds
	// outside that range keep the nearest end.
	mAG_SlidePlayRate = float( FMath::GetMappedRangeValueClamped( FVector2D( 240.0, 900.0 ), FVector2D( 0.4, 2.0 ), double( mSpeed ) ) );
	// The lower the camera, the more the arms tilt: a height of -32 is halfway and gives a pitch
	// of -6.25.
	mAG_CrouchArmRotator = FRotator(
		FMath::GetMappedRangeValueClamped( FVector2D( 0.0, -64.0 ), FVector2D( 0.0, -12.5 ), mPlayerArmTranslationCached.Z ), 0.0, 0.0 );
	mAG_InvertedAimYawRotator = FRotator( 0.0, -mAimYaw, 0.0 );
	mAG_InvertedAimPitchRotator = FRotator( 0.0, 0.0, mAimPitch ).GetInverse();
	mAG_AimPitchRotatorParachute = GetInvertedPitch( -90.f, 15.f );
	mAG_AimPitchRotatorSwimClamped = GetInvertedPitch( -90.f, 0.f );
	m1pLadderAimPitch = GetInvertedPitch( -45.f, 35.f );
	m1pLadderMeshRotator = FRotator( 0.0, m1pLadderMeshRotation, 0.0 );

	// Takes the lower of the two feet; offsets of -12 and 3 give -12.
	mAG_MinIkFootOffsetVector = FVector( 0.0, 0.0, FMath::Min( mIKFootLOffset, mIKFootROffset ) );
	mAG_IkFootLOffsetVector = FVector( 0.0, 0.0, mIKFootLOffset );
	mAG_IkFootROffsetVector = FVector( 0.0, 0.0, mIKFootROffset );
}

// ---------------------------------------------------------------------------------------------------------------------
// Feet

void UKRAnimPlayer1p::UpdateFeet()
{
	// PlaceFoot writes only when its trace hits something, so the reset is what returns a foot to
	// neutral over a gap or while foot IK is off.
	mIKFootLOffset = mIKFootROffset = 0.f;
	mIKFootLRotationOffset = mIKFootRRotationOffset = FRotator::ZeroRotator;
	if( mAG_UseFootIK )
	{
		PlaceFoot( TEXT( "ik_foot_l" ), mIKFootLOffset, mIKFootLRotationOffset );
		PlaceFoot( TEXT( "ik_foot_r" ), mIKFootROffset, mIKFootRRotationOffset );
	}
}

// Traces a vertical line through the foot's position, but measures heights from the root bone. The
// offset therefore doesn't contain the lift that the animation itself gives the foot.
void UKRAnimPlayer1p::PlaceFoot( FName socket, float& out_offset, FRotator& out_rotation ) const
{
	// The trace starts above the root, or it would miss a step up.
	constexpr double ReachUp = 50.0;
	// The trace reaches further down than a foot may move. Ground 100 units below still counts as
	// a hit, with the offset held at -40, while ground beyond 150 leaves the foot neutral.
	constexpr double ReachDown = 150.0;
	constexpr float MinOffset = -40.f;
	constexpr float MaxOffset = 10.f;
	const double RootHeight = mSkeletalmeshComponent->GetSocketLocation( TEXT( "root" ) ).Z;
	const FVector Foot = mSkeletalmeshComponent->GetSocketLocation( socket );

	FCollisionObjectQueryParams Ground( ECC_WorldStatic );
	Ground.AddObjectTypesToQuery( ECC_WorldDynamic );
	FHitResult Hit;
	if( GetWorld()->LineTraceSingleByObjectType( Hit, FVector( Foot.X, Foot.Y, RootHeight + ReachUp ), FVector( Foot.X, Foot.Y, RootHeight - ReachDown ),
			Ground, FCollisionQueryParams( SCENE_QUERY_STAT( FootPlacement ), false, mCharacter ) ) )
	{
		// Truncation drops the fraction towards zero: a height of 7.8 becomes 7 and -0.6 becomes
		// 0. The clamp then limits a height of 25 to 10.
		out_offset = FMath::Clamp( float( FMath::TruncToInt( Hit.ImpactPoint.Z - RootHeight ) ), MinOffset, MaxOffset );
		out_rotation = GetSlopeRotation( mActorTransform.InverseTransformVectorNoScale( Hit.ImpactNormal ) );
	}
}
