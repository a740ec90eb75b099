/*
 * Makes the creature run forward at its charge speed, turn towards its target and knock back
 * characters in its way. PerformAction plays a start montage, whose blend-out makes the authority
 * multicast BeginCharge; ActionTick then steers, and on the authority looks for hits. EndCharge
 * lets the authority finish the action, and CleanupAction gives back the speed and turn rate that
 * BeginCharge saved. mIsCharging marks the time between the two, so the values are saved and
 * restored once per charge.
 */
#include "Creature/KRCreatureActionCharge.h"

#include "DamageTypes/KRDamageType.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionCharge )

/** A charging creature that falls for this many seconds goes limp. */
static constexpr float MaxChargeFallTime = 0.3f;

/** A charging creature always turns at least this fast, in degrees per second. */
static constexpr float MinChargeTurnRate = 1.f;

UKRCreatureActionCharge::UKRCreatureActionCharge()
{
	mCancelsOnStateChange = false;
	mTargetRequirements.TargetType = ECreatureActionTargetSelectionType::RandomWeighted;
	mTargetRequirements.VisibilityRequirement = ETargetVisibilityRequirement::TVR_Visible;
}

void UKRCreatureActionCharge::PerformAction_Implementation()
{
	// Without a usable start montage there is no blend-out to wait for, so the charge begins at
	// once.
	if( !StartActionAnimation( mChargeStartMontage, false, true ) )
	{
		NetMulticast_BeginCharge();
	}
}

void UKRCreatureActionCharge::OnAnimationBlendingOut_Implementation( UAnimMontage* montage, bool wasInterrupted )
{
	// This loops the charge montage: each blend-out starts it again locally, until CleanupAction
	// lowers mIsCharging.
	if( montage == mChargeMontage && mIsCharging )
	{
		StartActionAnimation( mChargeMontage, false, false );
	}
	if( montage == mChargeStartMontage && HasAuthority() && IsInMainPhase() )
	{
		NetMulticast_BeginCharge();
	}
}

void UKRCreatureActionCharge::NetMulticast_BeginCharge_Implementation() { BeginCharge(); }

void UKRCreatureActionCharge::BeginCharge_Implementation()
{
	// A second call would save the charge speed as the original one. With a walk speed of 300 and
	// a charge speed of 900, the cleanup would then leave the creature at 900.
	if( mIsCharging )
	{
		return;
	}
	mIsCharging = true;
	if( mCharacterMovement.IsValid() )
	{
		mOriginalRotationRate = static_cast<float>( mCharacterMovement->RotationRate.Yaw );
		mOriginalMaxWalkSpeed = mCharacterMovement->MaxWalkSpeed;
		mCharacterMovement->MaxWalkSpeed = mChargeMovementSpeed;
	}
	StartActionAnimation( mChargeMontage, false, false );
}

// ---------------------------------------------------------------------------------------------------------------------
// The charge

void UKRCreatureActionCharge::ActionTick_Implementation( float deltaTime )
{
	Super::ActionTick_Implementation( deltaTime );
	if( !mIsCharging )
	{
		return;
	}
	if( !IsValidTarget( mCurrentTarget.Get() ) )
	{
		// Other machines just stop steering and wait for the authority to end the charge.
		if( HasAuthority() )
		{
			NetMulticast_EndCharge();
		}
		return;
	}
	SteerTowardsTarget();
	// HitVictims also answers false when a hit has ended the charge, so no hit montage is started
	// for a run that is over.
	if( HasAuthority() && HitVictims() )
	{
		StartActionAnimation( mChargeHitMontage, false, true );
		if( mStopOnImpact )
		{
			NetMulticast_EndCharge();
		}
	}
}

void UKRCreatureActionCharge::SteerTowardsTarget()
{
	// An action that needs no target gets here without one and simply runs straight on.
	if( mCharacterMovement.IsValid() && mCurrentTarget.IsValid() )
	{
		const double Distance = FVector::Dist2D( mCreature->GetActorLocation(), mCurrentTarget->GetActorLocation() );
		// The curve turns the horizontal distance into a turn rate. Where it gives 0, the creature
		// still turns at 1 degree per second.
		HoldRotationRate( FMath::Max( mDistanceTurnrateCurve.GetRichCurveConst()->Eval( static_cast<float>( Distance ) ), MinChargeTurnRate ) );
	}
	// The input follows the creature's facing and not the line to the target, so it overshoots a
	// target it can't turn to in time.
	mCreature->AddMovementInput( mCreature->GetActorForwardVector(), 1.f );
}

bool UKRCreatureActionCharge::HitVictims()
{
	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	bool HasHit = false;
	for( const FVictim& Victim : FindVictims( mChargeSphereTriggerRadius ) )
	{
		const float* const LastHitTime = mRecentlyHitActors.Find( Victim.Character );
		// With a cooldown of 1 second, a character hit at 10.0 is skipped at 10.6 and can be hit
		// again at 11.0. mIsCharging is read anew for each victim, because the hit before may have
		// ended the charge.
		if( !mIsCharging || !IsValid( Victim.Character ) || ( LastHitTime && Now - *LastHitTime < mTargetHitCooldown ) )
		{
			continue;
		}
		FHitResult Hit = MakeHit( Victim.Character, -mCreature->GetActorForwardVector() );
		Hit.Location = Hit.ImpactPoint;
		Hit.Normal = Hit.ImpactNormal;
		ProcessHit( Victim.Character, Hit );
		mRecentlyHitActors.Add( Victim.Character, Now );
		HasHit = true;
	}
	return HasHit && mIsCharging; // Each hit may end the charge.
}

void UKRCreatureActionCharge::ProcessHit_Implementation( AKRCharacterBase* hitCharacter, const FHitResult& hitResult )
{
	if( IsValid( hitCharacter ) && hitCharacter->GetCharacterMovement() )
	{
		// Falling is set before the velocity, since walking movement would drop the upward part of
		// the knockback.
		hitCharacter->GetCharacterMovement()->SetMovementMode( MOVE_Falling );
		SetCharacterVelocity( *hitCharacter, mCreature->GetActorForwardVector() * mKnockbackAmount + FVector::UpVector * mVerticalKnockbackAmount );
	}
	// Damage is dealt even if the character has no movement component to knock back.
	DealDamage( mDamageTypes, hitResult );
}

// ---------------------------------------------------------------------------------------------------------------------
// The end of the charge

void UKRCreatureActionCharge::OnMovementModeChanged( ACharacter* character, EMovementMode previousMovementMode, uint8 previousCustomMode )
{
	Super::OnMovementModeChanged( character, previousMovementMode, previousCustomMode );
	if( !HasAuthority() || !mIsCharging || !mCharacterMovement.IsValid() )
	{
		return;
	}
	FTimerManager& Timers = GetWorld()->GetTimerManager();
	if( mCharacterMovement->IsFalling() )
	{
		// Each change to falling starts the wait afresh and landing clears it, so a drop shorter
		// than MaxChargeFallTime does not end the charge.
		Timers.SetTimer( mFallTimerHandle, this, &UKRCreatureActionCharge::OnFallTimer, MaxChargeFallTime );
	}
	else
	{
		Timers.ClearTimer( mFallTimerHandle );
	}
}

void UKRCreatureActionCharge::OnFallTimer()
{
	if( mIsCharging && mCreature.IsValid() && mCharacterMovement.IsValid() && mCharacterMovement->IsFalling() )
	{
		// The multicast also runs here at once, so with EndCharge as written the action has
		// finished as a success before the creature goes limp.
		NetMulticast_EndCharge();
		mCreature->RagdollCharacter( true );
	}
}

void UKRCreatureActionCharge::NetMulticast_EndCharge_Implementation() { EndCharge(); }

void UKRCreatureActionCharge::EndCharge_Implementation()
{
	// The multicast reaches the clients too, but only the authority may finish the action. Speed
	// and turn rate are left to CleanupAction.
	if( HasAuthority() )
	{
		FinishAction( true );
	}
}

void UKRCreatureActionCharge::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	// A run that ended before the charge began has saved nothing, and restoring then would write
	// values left from an earlier charge.
	if( mIsCharging )
	{
		mIsCharging = false;
		ReleaseRotationRate( mOriginalRotationRate );
		if( mCharacterMovement.IsValid() )
		{
			mCharacterMovement->MaxWalkSpeed = mOriginalMaxWalkSpeed;
		}
	}
	if( HasAuthority() )
	{
		// Hit times are dropped with the run, so the cooldown does not carry over into the next
		// charge.
		mRecentlyHitActors.Empty();
		GetWorld()->GetTimerManager().ClearTimer( mFallTimerHandle );
	}
}
