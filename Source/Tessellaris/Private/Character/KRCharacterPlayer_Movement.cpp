/*
 * Handles how the player's body moves and what goes with it: posture, jumps, collisions with
 * buildings, hypertubes, ziplines and flight. The movement component holds the real state; the
 * code here reacts to its changes by adjusting the capsule, the meshes and the blend of the eye
 * height. Crouching and sliding share one capsule, so TickSlideStatus, the slide functions and the
 * crouch events depend on mWasSliding and mPendingUnslide being updated in a fixed order. Flight
 * is asked for by the client and granted by the server, which can also end it on its own.
 */
#include "Character/KRCharacterPlayer.h"

#include "AI/KRNoise.h"
#include "AbstractInstanceManager.h"
#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRLadderComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Debug/KRCheatManager.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "GameFramework/GameStateBase.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStartingPod.h"
#include "TimerManager.h"
#include "WheeledVehicles/KRDriveablePawn.h"

// Null if the character has another kind of movement component, or none.
UKRCharacterMovementComponent* AKRCharacterPlayer::GetKRMovementComponent() const { return Cast<UKRCharacterMovementComponent>( GetCharacterMovement() ); }

UKRLadderComponent* AKRCharacterPlayer::GetCurrentLadderComponent() const
{
	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	return Movement ? Movement->GetOnLadder() : nullptr;
}

// Player characters may stand on one another; any other pawn is refused, and so is null.
bool AKRCharacterPlayer::CanBeBaseForCharacter( APawn* pawn ) const { return Cast<AKRCharacterPlayer>( pawn ) != nullptr; }

void AKRCharacterPlayer::OnMovementModeChanged( EMovementMode prevMovementMode, uint8 previousCustomMode )
{
	Super::OnMovementModeChanged( prevMovementMode, previousCustomMode );
	// Leaving a tube is handled before entering one. If the character goes from one tube straight
	// into another, the camera therefore ends in third person.
	if( prevMovementMode == MOVE_Custom && previousCustomMode == uint8( ECustomMovementMode::CMM_PipeHyper ) )
	{
		TransitionToCameraMode( ECameraMode::ECM_FirstPerson );
	}
	SetFloorIsLavaTimerActive( IsValidMovementModeForFloorIsLava( GetCharacterMovement()->MovementMode, GetCharacterMovement()->CustomMovementMode ) );

	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	mIsInHyperTube = Movement && Movement->IsInHyperPipe();
	if( mIsInHyperTube )
	{
		TransitionToCameraMode( ECameraMode::ECM_ThirdPerson );
	}
}

void AKRCharacterPlayer::RaiseMesh3P( float height )
{
	if( IsRagdolled() )
	{
		return; // The mesh is detached, so its relative location is its place in the world.
	}
	FVector Location = mMesh3P->GetRelativeLocation();
	// Measured from the height in the class defaults, not from the current one, so repeated calls
	// do not add up. With a default Z of -90, a height of 30 gives -60 each time, and 0 puts the
	// mesh back.
	Location.Z = GetDefault<AKRCharacterPlayer>( GetClass() )->mMesh3P->GetRelativeLocation().Z + height;
	mMesh3P->SetRelativeLocation( Location );
}

// ---------------------------------------------------------------------------------------------------------------------
// Crouching and sliding

bool AKRCharacterPlayer::CanCrouch() const { return Super::CanCrouch() && !mIsInWaterVolume; }

void AKRCharacterPlayer::OnStartCrouch( float halfHeightAdjust, float scaledHalfHeightAdjust )
{
	// A correction may undo the crouch, and the replay of the moves makes it again. Each reverses the progress of the blend, so the eyes stay where they were.
	StartEyeHeightBlend( 96.f, CrouchingEyeHeight, bClientUpdating ? 1.f - mCameraHeightBlendProgress : 0.f );
	mCameraOffsetBlendSpeed = mCrouchSpeed;
	if( UKRCharacterMovementComponent* const Movement = GetKRMovementComponent() )
	{
		Movement->UpdateSlideStatus();
	}
	Super::OnStartCrouch( halfHeightAdjust, scaledHalfHeightAdjust );
	if( IsLocallyControlled() )
	{
		// Crouching lowers the centre of the capsule by this amount and the attached mesh with it.
		// Raising the mesh by as much keeps its feet on the floor.
		RaiseMesh3P( halfHeightAdjust );
	}
	SetSpringArmHeight( mStartCameraHeight );
	if( mWasSliding || mPendingUnslide )
	{
		OnSlideStart(); // He has risen and crouched again within one frame, which has replaced the capsule of the slide.
	}
}

void AKRCharacterPlayer::OnEndCrouch( float halfHeightAdjust, float scaledHalfHeightAdjust )
{
	// The blend now runs the other way, so its progress is mirrored. Someone who rises when 0.3 of
	// the crouch is done starts at 0.7, the same point on the way back, and the eyes do not jump.
	StartEyeHeightBlend( IsSliding() ? -48.f : 0.f, StandingEyeHeight, 1.f - mCameraHeightBlendProgress );
	mCameraOffsetBlendSpeed = mCrouchSpeed;
	Super::OnEndCrouch( halfHeightAdjust, scaledHalfHeightAdjust );
	if( IsLocallyControlled() )
	{
		RaiseMesh3P( 0.f );
	}
	SetSpringArmHeight( mTargetCameraHeight );
	if( const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent(); Movement && Movement->IsOnZipline() )
	{
		OnZiplineStarted(); // Who grabs a wire while he crouches only rises in his next move.
	}
}

bool AKRCharacterPlayer::IsSliding() const
{
	// A machine that neither controls the character nor has authority goes by the replicated
	// value. The owner and the server ask the movement component, which simulates the slide there.
	if( !IsLocallyControlled() && !HasAuthority() )
	{
		return mReplicatedIsSliding && bIsCrouched; // Either value may arrive first. The capsule of a slide replaces that of a crouch.
	}
	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	return Movement && Movement->IsSliding();
}

void AKRCharacterPlayer::TickSlideStatus()
{
	// mWasSliding still holds the old state while the change is handled, because OnSlideStart
	// reads it to tell a new slide from one that continues. Updating it earlier would make each
	// slide look like a continued one, and its start event would not run.
	if( IsSliding() != mWasSliding )
	{
		OnSlideStatusUpdated();
		mWasSliding = IsSliding();
	}
	// Under a low ceiling the end of a slide waits here, tick after tick, until the larger capsule
	// fits.
	if( mPendingUnslide && HasRoomToUnslide() )
	{
		DoUnSlide();
		mPendingUnslide = false;
	}
}

bool AKRCharacterPlayer::HasRoomToUnslide() const
{
	// How far the centre rises when the capsule grows from a slide to a crouch with the feet in
	// place. For a crouched half height of 64 and the 40 of a slide, that is 24. If either height
	// changes, this must change too, or the test looks at the wrong space.
	constexpr double CentreRise = 24.0;
	const UCharacterMovementComponent* const Movement = GetCharacterMovement();
	const UCapsuleComponent* const Capsule = GetCapsuleComponent();
	FCollisionQueryParams Params( SCENE_QUERY_STAT( CrouchTrace ), false, this );
	FCollisionResponseParams Responses;
	// Takes over the collision responses of the movement component, so the test is blocked by what
	// would block the character itself.
	Movement->InitCollisionParams( Params, Responses );

	// A character that has stood up already has had its room.
	return !bIsCrouched
		|| !GetWorld()->OverlapBlockingTestByChannel( Capsule->GetComponentLocation() + FVector::UpVector * CentreRise, FQuat::Identity,
			Capsule->GetCollisionObjectType(), FCollisionShape::MakeCapsule( Capsule->GetScaledCapsuleRadius(), Movement->GetCrouchedHalfHeight() ), Params,
			Responses );
}

void AKRCharacterPlayer::OnSlideStatusUpdated()
{
	if( IsSliding() )
	{
		// OnSlideStart reads mPendingUnslide, so the flag may be cleared only after it. Clearing
		// it then drops a rise that was still waiting, which would otherwise end the new slide's
		// posture.
		OnSlideStart();
		mPendingUnslide = false;
	}
	else
	{
		OnSlideEnd();
	}

	// Noise is made with authority only, and only if a noise is set.
	if( !HasAuthority() || !mSlideNoise )
	{
		return;
	}
	if( !IsSliding() )
	{
		GetWorldTimerManager().ClearTimer( mSlideNoiseTimerHandle );
	}
	else if( !GetWorldTimerManager().IsTimerActive( mSlideNoiseTimerHandle ) )
	{
		// A looping timer first fires after a full interval, so the first noise is made by hand.
		// The check for an active timer keeps a continued slide from restarting the interval.
		MakeSlidingNoise();
		GetWorldTimerManager().SetTimer( mSlideNoiseTimerHandle, this, &AKRCharacterPlayer::MakeSlidingNoise, mSlideNoiseFrequency, true );
	}
}

void AKRCharacterPlayer::MakeSlidingNoise() { UKRNoise::MakeNoiseOfType( mSlideNoise, this, GetActorLocation() ); }

void AKRCharacterPlayer::SetSlideCapsuleHalfHeight( float halfHeight )
{
	UCapsuleComponent* const Capsule = GetCapsuleComponent();
	// Both heights are read with scale, as the shift is made in world units. At scale 1, going
	// from 64 to 40 gives a shift of -24: the centre sinks by as much as the half height shrinks,
	// and the underside stays where it was.
	const float OldHalfHeight = Capsule->GetScaledCapsuleHalfHeight();
	Capsule->SetCapsuleSize( Capsule->GetUnscaledCapsuleRadius(), halfHeight, false );
	// The feet stay in place, or a growing capsule would stand in the floor. A simulated proxy gets its location from the server, sooner or later than this,
	// and its mesh stays in place through both.
	const FVector Rise = FVector::UpVector * ( Capsule->GetScaledCapsuleHalfHeight() - OldHalfHeight );
	if( GetLocalRole() != ROLE_SimulatedProxy )
	{
		AddActorWorldOffset( Rise, false, nullptr, ETeleportType::TeleportPhysics );
	}
	else
	{
		GetCharacterMovement()->GetPredictionData_Client_Character()->MeshTranslationOffset += Rise;
	}
	if( IsLocallyControlled() )
	{
		// The lower the capsule, the higher the mesh must sit in it. With a default half height of
		// 90, a slide at 40 raises it by 50.
		RaiseMesh3P( GetDefaultHalfHeight() - halfHeight );
	}
	// The resize was told not to update overlaps, so they are refreshed once here, when size and
	// position both fit.
	Capsule->UpdateOverlaps();
}

void AKRCharacterPlayer::SetMesh1PHeight( float height )
{
	GetMesh1P()->SetRelativeLocation( FVector::UpVector * height );
	// The engine places the character mesh from this cached offset when it smooths network
	// movement, so the offset must follow the new height.
	CacheInitialMeshOffset( FVector::UpVector * height, GetBaseRotationOffset().Rotator() );
}

void AKRCharacterPlayer::OnSlideStart()
{
	constexpr float SlideHalfHeight = 40.f;
	const bool WasInPosture = mWasSliding || mPendingUnslide; // Under a low ceiling, one slide may follow another before there is room to rise.
	// The capsule is changed only from a crouch. In a standing character the crouch has yet to
	// come, and OnStartCrouch calls this again if the slide is still on.
	if( GetCharacterMovement()->IsCrouching() )
	{
		SetSlideCapsuleHalfHeight( SlideHalfHeight );
	}
	SetMesh1PHeight( -SlideHalfHeight );
	if( IsLocallyControlled() )
	{
		// If the posture was already that of a slide, the blend keeps its progress; starting from
		// 0 would jerk the camera back up.
		StartEyeHeightBlend( 120.f, 8.f, WasInPosture ? mCameraHeightBlendProgress : 0.f );
	}
	// The start events belong to a new slide, not to one that continues before the character could
	// rise.
	if( !WasInPosture )
	{
		IsLocallyControlled() ? OnSlideStartLocal() : OnSlideStartSimulated();
	}
}

void AKRCharacterPlayer::DoUnSlide()
{
	// If the character is no longer crouched, standing up has already replaced the capsule and set
	// the view, so only the end events remain to be sent.
	if( bIsCrouched )
	{
		const float HalfHeight = GetCharacterMovement()->GetCrouchedHalfHeight();
		SetSlideCapsuleHalfHeight( HalfHeight );
		SetMesh1PHeight( -HalfHeight );
		if( IsLocallyControlled() )
		{
			StartEyeHeightBlend( -16.f, CrouchingEyeHeight, 0.f );
			mCameraOffsetBlendSpeed = mSlideToCrouchSpeed;
			mSkipNextCameraOffsetTick = true;
			SetSpringArmHeight( mStartCameraHeight );
		}
	}
	if( IsLocallyControlled() )
	{
		OnSlideEndLocal();
	}
	else
	{
		OnSlideEndSimulated();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Running into buildings

/** Returns the class of the building that was hit, whether it is an actor, an instance of one or a lightweight building; null for anything else. */
static UClass* GetBonkedBuildingClass( const FHitResult& hit )
{
	const AActor* Building = hit.GetActor();
	FInstanceHandle Handle;
	// Buildings drawn as instances report their manager as the hit actor, so the handle is
	// resolved to the real owner. A lightweight building has no actor of its own, and its class
	// comes from the instance record instead.
	if( Cast<AAbstractInstanceManager>( Building ) && AAbstractInstanceManager::ResolveHit( hit, Handle ) )
	{
		Building = Handle.GetOwner();
		FLightweightBuildableInstanceRef Lightweight;
		if( !Cast<AKRBuildable>( Building ) && AKRLightweightBuildableSubsystem::ResolveLightweightInstance( Handle, Lightweight ) )
		{
			return Lightweight.BuildableClass;
		}
	}
	return Cast<AKRBuildable>( Building ) ? Building->GetClass() : nullptr;
}

// Plays a sound when the player runs head first into certain buildings. The cheap tests of time
// and speed come first, so a slow player, or one who has just bumped, costs no trace.
void AKRCharacterPlayer::UpdateBonk( FRotator viewRotation, FVector viewLocation )
{
	constexpr double Reach = 50.0;
	const float Now = float( GetWorld()->GetTimeSeconds() );
	if( Now - mLastBonkTime < mMinTimeBetweenBonk || GetVelocity().Size() < mMinBonkVelocity )
	{
		return;
	}
	FHitResult Hit;
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( Bonk ), false, this );
	// The dot product tells whether he moves towards the surface. Running straight into a wall
	// gives -1 and counts; backing away from a wall that he looks at gives 1 and is dropped.
	if( !GetWorld()->LineTraceSingleByChannel( Hit, viewLocation, viewLocation + viewRotation.Vector() * Reach, ECC_Camera, Params )
		|| ( GetVelocity().GetSafeNormal() | Hit.ImpactNormal ) > 0.0 )
	{
		return;
	}
	UClass* const BuildingClass = GetBonkedBuildingClass( Hit );
	// The class must be listed itself; a listed parent class is not enough. Only a hit that counts
	// starts the waiting time, so brushing another surface does not hold back the next sound.
	if( BuildingClass && mBonkClasses.Contains( BuildingClass ) )
	{
		if( mBonkSound )
		{
			UAkGameplayStatics::PostEventAtLocation( mBonkSound, Hit.Location, FRotator::ZeroRotator, this );
		}
		mLastBonkTime = Now;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Jumping

void AKRCharacterPlayer::Jump()
{
	const AKRPlayerController* const PlayerController = GetKRPlayerController();
	// Asked here as well as in Input_Jump, so that a jump called from elsewhere respects the gate
	// too.
	if( PlayerController && PlayerController->GetDisabledInputGate().mJump )
	{
		return;
	}
	Super::Jump();
	if( UKRCharacterMovementComponent* const Movement = GetKRMovementComponent() )
	{
		Movement->AttemptLedgeClimb();
	}
}

bool AKRCharacterPlayer::CanJumpInternal_Implementation() const
{
	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	// On a ladder and in water a jump is always possible; elsewhere the engine's usual rules
	// decide.
	return ( Movement && ( Movement->IsInCustomMode( ECustomMovementMode::CMM_Ladder ) || Movement->IsSwimming() ) ) || JumpIsAllowedInternal();
}

void AKRCharacterPlayer::OnJumped_Implementation()
{
	UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	const bool IsBoostJump = IsValid( Movement ) && Movement->IsInBoostJumpWindow();
	// In water and on a ladder every move may jump, and a client could multiply its speed without limit.
	if( IsBoostJump && Movement->IsFalling() )
	{
		// Only the horizontal speed is multiplied, so the jump gets longer but not higher. With a
		// multiplier of 1.5, a speed of 600 becomes 900.
		Movement->Velocity.X *= Movement->mBoostJumpVelocityMultiplier;
		Movement->Velocity.Y *= Movement->mBoostJumpVelocityMultiplier;
	}
	// The jumping player hears his own effects at once, without waiting for the server, and the
	// multicast skips him in return. bClientUpdating is set while old moves are replayed after a
	// correction; without that test, each replayed jump would play its effects again.
	if( HasAuthority() )
	{
		Multicast_PlayJumpEffects( IsBoostJump );
	}
	if( IsLocallyControlled() && !bClientUpdating )
	{
		PlayJumpEffects( IsBoostJump );
	}
}

void AKRCharacterPlayer::Multicast_PlayJumpEffects_Implementation( bool boostJump )
{
	if( !IsLocallyControlled() )
	{
		PlayJumpEffects( boostJump );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Hypertubes and ziplines

// A junction can be dismantled while the call travels, so a missing connection is no reason to close the connection.
bool AKRCharacterPlayer::Server_UpdateHyperJunctionOutputConnection_Validate(
	UKRPipeConnectionComponentBase* connectionEnteredThrough, UKRPipeConnectionComponentBase* newOutputConnection )
{
	return true;
}

void AKRCharacterPlayer::Server_UpdateHyperJunctionOutputConnection_Implementation(
	UKRPipeConnectionComponentBase* connectionEnteredThrough, UKRPipeConnectionComponentBase* newOutputConnection )
{
	UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	// The connection arrives as a reference over the network and may be gone by now, or the player
	// may have left the tube. Such calls are dropped quietly.
	if( !IsValid( connectionEnteredThrough ) || !IsValid( newOutputConnection ) || !Movement || !Movement->IsInHyperPipe() )
	{
		return;
	}
	// Brings the pending junction up to date first, because the choice is accepted only if its
	// entrance belongs to the junction that lies ahead on the server.
	Movement->UpdatePendingJunctionInfo();
	const AKRBuildablePipeHyperJunction* const Junction = Movement->GetPendingHyperJunction().mJunction;
	if( Junction && Junction == connectionEnteredThrough->GetOwner() )
	{
		mPendingHyperJunctionOutputConnection.ConnectionEnteredThrough = connectionEnteredThrough;
		mPendingHyperJunctionOutputConnection.PickedOutputConnection = newOutputConnection;
		// The engine runs this on clients when the value arrives, but not on the server, so the
		// server calls it to keep its own history and listeners up to date.
		OnRep_PendingHyperJunctionOutputConnection();
	}
}

void AKRCharacterPlayer::OnRep_PendingHyperJunctionOutputConnection()
{
	constexpr int32 MaxHistory = 64;
	mPendingHyperJunctionOutputConnectionHistory.Add( mPendingHyperJunctionOutputConnection );
	mOnPendingJunctionOutputChanged.Broadcast( mPendingHyperJunctionOutputConnection );
	// Keeps the history short by dropping the older half: the 64th entry removes the first 32 and
	// leaves the latest 32.
	if( mPendingHyperJunctionOutputConnectionHistory.Num() >= MaxHistory )
	{
		mPendingHyperJunctionOutputConnectionHistory.RemoveAt( 0, MaxHistory / 2 );
	}
}

UKRPipeConnectionComponentBase* AKRCharacterPlayer::GetHyperTubeJunctionOutputConnectionFromHistory(
	UKRPipeConnectionComponentBase* connectionEnteredThrough ) const
{
	// Searches from the end, so if the player changed his mind at the same entrance, the latest
	// choice counts. Null means that no choice is remembered for it or that the chosen connection
	// no longer exists.
	const int32 Index = mPendingHyperJunctionOutputConnectionHistory.FindLastByPredicate(
		[ connectionEnteredThrough ]( const FKRPipeHyperConnectionHistoryEntry& entry )
		{ return entry.ConnectionEnteredThrough == connectionEnteredThrough; } );
	return Index != INDEX_NONE ? mPendingHyperJunctionOutputConnectionHistory[ Index ].PickedOutputConnection.Get() : nullptr;
}

FKRPendingHyperJunctionInfo AKRCharacterPlayer::GetPendingHyperJunctionInfo() const
{
	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	return Movement ? Movement->GetPendingHyperJunction() : FKRPendingHyperJunctionInfo();
}

float AKRCharacterPlayer::GetTotalHyperTubeTravelDistance() const
{
	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	return Movement ? Movement->GetTotalTravelDistanceReal() : 0.f;
}

void AKRCharacterPlayer::Client_HyperTubeStart_Implementation(
	UKRPipeConnectionComponentBase* connectionEnteredThrough, float startTime, float pipeVelocity, float pipeProgress, float pipeAccumulatedTime )
{
	UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	// Meant for remote clients; with authority the ride is already running.
	if( !HasAuthority() && connectionEnteredThrough && Movement )
	{
		const AGameStateBase* const GameState = GetWorld()->GetGameState();
		const double ServerTime = GameState ? GameState->GetServerWorldTimeSeconds() : GetWorld()->GetTimeSeconds();
		// Makes up for the time that the call travelled. Started at 100.0 and received at a server
		// time of 100.15 with 2.0 accumulated, the ride goes on at 2.15. The client's idea of
		// server time can lag behind the start, so a negative difference counts as 0.
		const float TimeSinceStart = float( FMath::Max( ServerTime - startTime, 0.0 ) );
		Movement->SetMovementMode( MOVE_Falling );
		Movement->EnterPipeHyperInternal( connectionEnteredThrough, pipeVelocity, pipeProgress, TimeSinceStart + pipeAccumulatedTime );
	}
}

void AKRCharacterPlayer::Client_HyperTubeEnd_Implementation( FVector point, FVector velocity, float startTime ) {}

void AKRCharacterPlayer::OnZiplineStarted()
{
	// Hanging from a wire lifts both the eyes and the body mesh. OnEndCrouch calls this again, as
	// rising from a crouch resets these heights.
	StartEyeHeightBlend( StandingEyeHeight, 140.f, 0.f );
	mCameraOffsetBlendSpeed = 3.f;
	RaiseMesh3P( 75.f );
	SetSpringArmHeight( mStartCameraHeight );
}

void AKRCharacterPlayer::OnZiplineEnded()
{
	// Blends back from the height that the last blend aimed at, with mirrored progress, so letting
	// go halfway up does not make the view jump.
	StartEyeHeightBlend( mTargetCameraHeight, StandingEyeHeight, 1.f - mCameraHeightBlendProgress );
	RaiseMesh3P( 0.f );
	SetSpringArmHeight( mStartCameraHeight );
}

// ---------------------------------------------------------------------------------------------------------------------
// Flying

void AKRCharacterPlayer::UpdateFlyingIsToggleable()
{
	// Without a player state the last known value stays.
	if( const AKRPlayerState* const State = GetControllingPlayerState() )
	{
		mIsFlyingToggleable = State->GetPlayerRules().FlightMode;
	}
}

void AKRCharacterPlayer::SetIsFlyingToggleable( bool enabled )
{
	// Acts on a change alone, so setting the same value again does not interrupt a flight.
	if( mIsFlyingToggleable == enabled )
	{
		return;
	}
	mIsFlyingToggleable = enabled;
	if( !enabled )
	{
		// The server does not wait for the client to agree.
		StopCheatFlying();
		ClientCheatWalk();
	}
}

void AKRCharacterPlayer::Cheat_ToggleFly()
{
	// Flight cannot be toggled during the landing of the starting pod. Starting goes through
	// ClientCheatFly to the server, while stopping takes effect on the client at once.
	if( !mIsFlyingToggleable || mIntroSequenceStartingPod )
	{
		return;
	}
	if( CheatToggleFlyModeIsActive() )
	{
		ClientCheatWalk();
	}
	else
	{
		ClientCheatFly();
	}
}

bool AKRCharacterPlayer::CheatToggleFlyModeIsActive() const { return GetKRMovementComponent() && GetKRMovementComponent()->IsFlying(); }

// The client starts nothing itself. It only asks, and Server_CheatFly decides.
void AKRCharacterPlayer::ClientCheatFly_Implementation() { Server_CheatFly(); }

void AKRCharacterPlayer::Server_CheatFly_Implementation()
{
	const AKRPlayerState* const State = GetControllingPlayerState();
	const APlayerController* const PlayerController = GetController<APlayerController>();
	// Any one of three grounds is enough: the global cheat switch, the player's own flight rule or
	// a cheat manager on his controller.
	const bool MayFly = GCheatPlayerAllFly || ( State && State->GetPlayerRules().FlightMode ) || ( PlayerController && PlayerController->CheatManager );

	const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	// In a tube, a cinematic or the custom mode without movement, something else directs the
	// character, and a change to flying would tear it out of that.
	if( MayFly && Movement && !Movement->IsInHyperPipe() && !Movement->IsInCustomMode( ECustomMovementMode::CMM_Cinematic )
		&& !Movement->IsInCustomMode( ECustomMovementMode::CMM_None ) )
	{
		StartCheatFlying();
	}
}

void AKRCharacterPlayer::ClientCheatWalk_Implementation()
{
	// Stops at once on the client, so it does not fly on while the request travels. With authority
	// this call has already done the work, and the request is not needed.
	StopCheatFlying();
	if( !HasAuthority() )
	{
		Server_CheatWalk();
	}
}

void AKRCharacterPlayer::Server_CheatWalk_Implementation() { StopCheatFlying(); }

void AKRCharacterPlayer::StartCheatFlying()
{
	// Collision is switched on, so this flight does not pass through walls.
	SetActorEnableCollision( true );
	GetCharacterMovement()->bCheatFlying = true;
	GetCharacterMovement()->SetMovementMode( MOVE_Flying );
}

void AKRCharacterPlayer::StopCheatFlying()
{
	SetActorEnableCollision( true );
	if( UKRCharacterMovementComponent* const Movement = GetKRMovementComponent() )
	{
		Movement->bCheatFlying = false;
		// Called on a character that does not fly, this just clears the flag and leaves its
		// movement mode alone, so client and server can both call it without harm.
		if( Movement->IsFlying() )
		{
			// The key that ends the flight also climbs, and the player would be thrown up with that speed.
			Movement->Velocity.Z = 0.0;
			Movement->SetMovementMode( Movement->IsInWater() ? MOVE_Swimming : MOVE_Falling );
		}
	}
}

void AKRCharacterPlayer::Server_CheatSetGhostFly_Implementation( bool ghostModeActive ) {}

void AKRCharacterPlayer::Server_CheatTeleport_Implementation( FTransform newTransform ) {}

bool AKRCharacterPlayer::SetPlayerFlyingOnSpawn()
{
	// Refreshes the permission in either case, before the saved flag is looked at. The return
	// value says whether the character now flies.
	UpdateFlyingIsToggleable();
	if( !mIsCheatFlyingSaved || !GetKRMovementComponent() )
	{
		return false;
	}
	StartCheatFlying();
	return true;
}

void AKRCharacterPlayer::UpdateMovementModeOnRespawn( bool disable )
{
	if( disable )
	{
		GetCharacterMovement()->SetMovementMode( MOVE_None );
	}
	else if( !GetAttachParentActor() && !SetPlayerFlyingOnSpawn() )
	{
		GetCharacterMovement()->SetMovementMode( MOVE_Walking );
	}
}
