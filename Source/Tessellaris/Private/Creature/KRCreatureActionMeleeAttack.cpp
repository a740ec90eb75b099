/*
 * Runs the creature to its target and then plays an attack montage whose notifies strike
 * characters in a cone ahead. PerformAction requests the move, and OnTargetReached starts the
 * attack if the run succeeded and ended within range; a target that is already close enough is
 * attacked without a run. Each notify gathers its victims on the server and passes them to
 * ProcessHits, there or through a multicast. The controller's target is cleared for the run and
 * set again for the attack, and a changed rotation rate is held until the cleanup.
 */
#include "Creature/KRCreatureActionMeleeAttack.h"

#include "DamageTypes/KRDamageType.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "NavigationPath.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionMeleeAttack )

/** The seconds for which a path to the target proves that the creature can get there. */
static constexpr float ApproachPathLifetime = 0.2f;

/** An attack cone that is at most this many degrees short of a full circle counts as one. */
static constexpr float FullCircleTolerance = 0.1f;

UKRCreatureActionMeleeAttack::UKRCreatureActionMeleeAttack()
{
	// The montage belongs to the attack, not to the run, so StartMeleeAttack starts it later.
	mAutoStartAnimation = false;
	mCancelsOnStateChange = false;
	mTargetRequirements.TargetType = ECreatureActionTargetSelectionType::RandomWeighted;
	mTargetRequirements.VisibilityRequirement = ETargetVisibilityRequirement::TVR_Visible;
}

// ---------------------------------------------------------------------------------------------------------------------
// The approach

bool UKRCreatureActionMeleeAttack::CanPerformAction_Implementation() const
{
	// A target without a path is turned down here, before the action begins. The path serves only
	// as proof; MoveToTarget makes its own request.
	return Super::CanPerformAction_Implementation() && mCurrentTarget.IsValid() && mCreatureController.IsValid()
		&& IsValid( mCreatureController->GetCachedPathToTarget( mCurrentTarget.Get(), ApproachPathLifetime, nullptr ) );
}

void UKRCreatureActionMeleeAttack::PerformAction_Implementation()
{
	Super::PerformAction_Implementation();
	if( !mActionMontage )
	{
		return; // The action has finished.
	}
	if( !mCreatureController.IsValid() )
	{
		CancelAction();
		return;
	}
	mCreatureController->SetCurrentTarget( nullptr ); // The creature looks where it runs.
	switch( MoveToTarget().Code )
	{
	case EPathFollowingRequestResult::Failed: CancelAction(); break;
	case EPathFollowingRequestResult::RequestSuccessful:
		// Subscribed only after MoveTo has returned: replacing an older move reports that one as
		// completed, and this must not pass for the end of the new run.
		mCreatureController->ReceiveMoveCompleted.AddUniqueDynamic( this, &UKRCreatureActionMeleeAttack::OnTargetReached );
		break;
	// AlreadyAtGoal needs nothing more, as MoveToTarget has started the attack itself.
	default: break;
	}
}

FPathFollowingRequestResult UKRCreatureActionMeleeAttack::MoveToTarget()
{
	FAIMoveRequest Request( mCurrentTarget.Get() );
	Request.SetAcceptanceRadius( mMinRange );
	// With a partial path the run can succeed and still end far from the target, which is why
	// OnTargetReached measures the distance again.
	Request.SetAllowPartialPath( true );
	Request.SetReachTestIncludesAgentRadius( true );
	Request.SetNavigationFilter( mCreatureController->GetDefaultNavigationFilterClass() );
	const FPathFollowingRequestResult Result = mCreatureController->MoveTo( Request );
	if( Result.Code == EPathFollowingRequestResult::AlreadyAtGoal )
	{
		StartMeleeAttack();
	}
	else if( Result.Code == EPathFollowingRequestResult::RequestSuccessful )
	{
		mCreature->SetMoveSpeed( EMoveSpeed::MS_Sprint );
	}
	return Result;
}

void UKRCreatureActionMeleeAttack::OnTargetReached( FAIRequestID requestId, EPathFollowingResult::Type result )
{
	if( !IsActionExecuting() || !mCreatureController.IsValid() )
	{
		return;
	}
	// One report is enough for a run; later moves of the controller are no concern of this action.
	mCreatureController->ReceiveMoveCompleted.RemoveDynamic( this, &UKRCreatureActionMeleeAttack::OnTargetReached );
	// Measured between the actors' locations: with a range of 200, a run that succeeds but stops
	// 250 away cancels the action.
	const bool IsInRange = mCurrentTarget.IsValid() && mCreature.IsValid()
		&& FVector::Dist( mCreature->GetActorLocation(), mCurrentTarget->GetActorLocation() ) <= mAttackRange;
	if( result == EPathFollowingResult::Success && IsInRange )
	{
		StartMeleeAttack();
	}
	else
	{
		CancelAction();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The attack

void UKRCreatureActionMeleeAttack::StartMeleeAttack_Implementation()
{
	// Negative numbers act as markers: a negative mRotationRate leaves the creature's rate alone,
	// and a negative mOriginalRotationRate means that none is saved. The second test keeps a
	// repeated start from saving the held rate as the original.
	if( mCharacterMovement.IsValid() && mRotationRate >= 0.f && mOriginalRotationRate < 0.f )
	{
		mOriginalRotationRate = static_cast<float>( mCharacterMovement->RotationRate.Yaw );
		HoldRotationRate( mRotationRate );
	}
	if( mCreatureController.IsValid() )
	{
		// PerformAction took this target away for the run; the attack needs it back.
		mCreatureController->SetCurrentTarget( mCurrentTarget.Get() );
	}
	StartActionAnimation( mActionMontage, false, true );
}

void UKRCreatureActionMeleeAttack::ActionTick_Implementation( float deltaTime )
{
	Super::ActionTick_Implementation( deltaTime );
	// This applies to the run and the attack alike: once the target is gone, the action fails.
	if( HasAuthority() && !mCurrentTarget.IsValid() )
	{
		FinishAction( false );
	}
}

void UKRCreatureActionMeleeAttack::OnAnimNotify_Implementation( const UKRAnimNotify* notify )
{
	if( !HasAuthority() )
	{
		return;
	}
	// The list lives for one notify, so a montage with two notifies can hit the same character
	// twice. It is filled completely before any hit is processed, so knockback cannot change who
	// is in the cone.
	TArray<FKRMeleeAttackHit> Hits;
	for( const FVictim& Victim : FindVictims( mAttackRange ) )
	{
		if( IsInAttackCone( *Victim.Character ) )
		{
			FKRMeleeAttackHit& Hit = Hits.AddDefaulted_GetRef();
			Hit.HitCharacter = Victim.Character;
			// The direction is the creature's facing reversed, not the line from the victim, so it
			// is the same for each hit of this swing.
			Hit.HitResult = MakeHit( Victim.Character, -mCreature->GetActorForwardVector() );
			Hit.HitResult.Component = Victim.Component;
		}
	}
	if( mProcessHitsOnClient )
	{
		// The multicast reaches the server too, and ProcessHit deals damage only there.
		NetMulticast_ProcessHits( Hits );
	}
	else
	{
		ProcessHits( Hits );
	}
}

// Tests the flat angle between the creature's facing and the character against half of
// mAttackAngle. With 90 degrees, a character at (100, 50) ahead is about 27 degrees off and is
// hit, while one at (50, 100) is about 63 degrees off and is not. A character straight above or
// below yields a zero direction, which counts as 90 degrees.
bool UKRCreatureActionMeleeAttack::IsInAttackCone( const AActor& character ) const
{
	if( mAttackAngle >= 360.f - FullCircleTolerance )
	{
		return true;
	}
	const FVector Direction = ( character.GetActorLocation() - mCreature->GetActorLocation() ).GetSafeNormal2D();
	// Rounding can push the product slightly past 1, where an arc cosine is undefined.
	const double Cosine = FMath::Clamp( Direction | mCreature->GetActorForwardVector(), -1.0, 1.0 );
	return FMath::RadiansToDegrees( FMath::Acos( Cosine ) ) <= mAttackAngle * 0.5;
}

void UKRCreatureActionMeleeAttack::NetMulticast_ProcessHits_Implementation( const TArray<FKRMeleeAttackHit>& hits ) { ProcessHits( hits ); }

void UKRCreatureActionMeleeAttack::ProcessHits( const TArray<FKRMeleeAttackHit>& hits )
{
	for( const FKRMeleeAttackHit& Hit : hits )
	{
		// The character may be unknown to a client, or have vanished with an earlier hit.
		if( IsValid( Hit.HitCharacter ) )
		{
			ProcessHit( Hit.HitCharacter, Hit.HitResult );
		}
	}
}

void UKRCreatureActionMeleeAttack::ProcessHit_Implementation( AKRCharacterBase* hitCharacter, const FHitResult& hitResult )
{
	if( !HasAuthority() || !mCreature.IsValid() || !IsValid( hitCharacter ) )
	{
		return;
	}
	// Worked out before the damage, which may remove the creature. The victim is tested again
	// below for the same reason.
	const FVector Knockback = mCreature->GetActorForwardVector() * mKnockbackAmount + FVector::UpVector * mVerticalKnockbackAmount;
	DealDamage( mDamageTypes, hitResult );
	// The absolute values let negative amounts count: -300 drags the victim against the creature's
	// facing.
	const bool KnocksBack = FMath::Abs( mKnockbackAmount ) > SMALL_NUMBER || FMath::Abs( mVerticalKnockbackAmount ) > SMALL_NUMBER;
	if( KnocksBack && IsValid( hitCharacter ) && hitCharacter->GetCharacterMovement() )
	{
		// A walking character would lose the vertical part of the velocity.
		hitCharacter->GetCharacterMovement()->SetMovementMode( MOVE_Falling );
		SetCharacterVelocity( *hitCharacter, Knockback );
	}
}

void UKRCreatureActionMeleeAttack::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	if( HasAuthority() && mCreatureController.IsValid() )
	{
		mCreatureController->ReceiveMoveCompleted.RemoveDynamic( this, &UKRCreatureActionMeleeAttack::OnTargetReached );
	}
	if( mOriginalRotationRate >= 0.f )
	{
		ReleaseRotationRate( mOriginalRotationRate );
		// Marks the rate as given back, so a further cleanup does nothing and the next attack can
		// save it afresh.
		mOriginalRotationRate = -1.f;
	}
}
