/*
 * Hurls the creature at its target, hits characters it passes in the air and slams those around
 * the landing point. The server launches it once the start montage blends out, or at once if that
 * montage does not start, and ActionTick then looks for victims until LandedDelegate fires.
 * mLeapAttackActive marks the time in the air and is switched by two multicasts, so that clients
 * can keep the loop montage going. mHitCharacters remembers who was hit during the leap and is
 * emptied only after the slam has read it. Gravity is changed for the flight and put back on
 * landing or in the cleanup.
 */
#include "Creature/KRCreatureActionLeapAttack.h"

#include "DamageTypes/KRPointDamageType.h"
#include "DamageTypes/KRRadialDamageType.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRLogCategories.h"
#include "Kismet/GameplayStatics.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionLeapAttack )

UKRCreatureActionLeapAttack::UKRCreatureActionLeapAttack()
{
	mTargetRequirements.TargetType = ECreatureActionTargetSelectionType::RandomWeighted;
	mTargetRequirements.VisibilityRequirement = ETargetVisibilityRequirement::TVR_Visible;
}

// The base check comes first; the target is required here because the launch has nothing else to
// aim at.
bool UKRCreatureActionLeapAttack::CanPerformAction_Implementation() const { return Super::CanPerformAction_Implementation() && mCurrentTarget.IsValid(); }

void UKRCreatureActionLeapAttack::PerformAction_Implementation()
{
	// If the montage starts, OnAnimationBlendingOut begins the leap instead.
	if( !StartActionAnimation( mLeapStartMontage, true, true ) )
	{
		StartLeapAttack();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The start of the leap

void UKRCreatureActionLeapAttack::OnAnimationBlendingOut_Implementation( UAnimMontage* montage, bool wasInterrupted )
{
	// The flight time is not known in advance, so the loop montage is started again each time it
	// blends out while the creature is still in the air.
	if( montage == mLeapLoopMontage && mLeapAttackActive )
	{
		StartActionAnimation( mLeapLoopMontage, false, false );
	}
	if( montage == mLeapStartMontage && HasAuthority() && IsInMainPhase() )
	{
		StartLeapAttack();
	}
}

void UKRCreatureActionLeapAttack::StartLeapAttack()
{
	// A leap in progress must not be launched again, whichever event asks for it.
	if( mLeapAttackActive || !mCreature.IsValid() )
	{
		return;
	}
	// Gravity has to change before the launch, because LaunchToTarget computes its arc from
	// GetGravityZ, which includes the scale. The flag keeps a second call from saving the changed
	// scale as the original one.
	if( mCharacterMovement.IsValid() && !mHasRaisedGravity )
	{
		mOriginalGravityScale = mCharacterMovement->GravityScale;
		mCharacterMovement->GravityScale = mLeapAttackGravityScale;
		mHasRaisedGravity = true;
	}
	if( !LaunchToTarget( mCurrentTarget.Get() ) )
	{
		// The gravity scale is still changed at this point; CleanupAction puts it back.
		FinishAction( false );
		return;
	}
	mCreature->LandedDelegate.AddUniqueDynamic( this, &UKRCreatureActionLeapAttack::OnCreatureLandedCallback );
	NetMulticast_OnLeapStarted();
	StartActionAnimation( mLeapLoopMontage, false, true );
}

void UKRCreatureActionLeapAttack::NetMulticast_OnLeapStarted_Implementation()
{
	// Set on clients as well, since their OnAnimationBlendingOut reads it to repeat the loop
	// montage.
	mLeapAttackActive = true;
	OnLeapStarted();
}

// Returns false without moving the creature if the target, the creature or its movement component
// is gone, or if no arc reaches the aim. The velocity is worked out from the feet, and the aim is
// moved ahead of a running target.
bool UKRCreatureActionLeapAttack::LaunchToTarget( AActor* target )
{
	if( !IsValid( target ) )
	{
		UE_LOG( LogAction, Warning, TEXT( "%s - %s: Cannot launch towards target because the target is not valid. " ), *GetNameSafe( mCreature.Get() ),
			*GetClass()->GetName() );
		return false;
	}
	if( !mCreature.IsValid() || !mCharacterMovement.IsValid() )
	{
		return false;
	}
	const FVector Start = mCharacterMovement->GetActorFeetLocation();
	FVector Aim = target->GetActorLocation();
	if( mLeapAttackMaxVelocity > 0.f )
	{
		// The time is estimated along the straight line, not along the arc. At 1000 units and a
		// limit of 2000, it is 0.5 s; a target that runs at 400 with a prediction of 0.5 then
		// shifts the aim by 400 * 0.5 * 0.5 = 100 units. Without a velocity limit there is no
		// estimate, and the aim stays on the target's present location.
		const double FlightTime = FVector::Dist( Start, Aim ) / mLeapAttackMaxVelocity;
		Aim += target->GetVelocity() * FlightTime * FMath::Clamp( mLeapAttackPredictionParam, 0.f, 1.f );
	}

	FVector Velocity;
	if( !UGameplayStatics::SuggestProjectileVelocity_CustomArc(
			mCreature.Get(), Velocity, Start, Aim, mCharacterMovement->GetGravityZ(), mLeapAttackArcParam ) )
	{
		return false;
	}
	if( mLeapAttackMaxVelocity > 0.f )
	{
		// The clamp shortens the vector but keeps its direction, so an arc that needs 3000 under a
		// limit of 2000 comes down short of the aim.
		Velocity = Velocity.GetClampedToMaxSize( mLeapAttackMaxVelocity );
	}
	if( mCreatureController.IsValid() )
	{
		mCreatureController->SetCurrentTarget( nullptr );
	}
	// The zero Z keeps the creature upright: it turns towards the aim but does not pitch up or
	// down.
	mCreature->SetActorRotation( FVector( Aim.X - Start.X, Aim.Y - Start.Y, 0.0 ).Rotation() );
	mCharacterMovement->SetMovementMode( MOVE_Falling );
	SetCharacterVelocity( *mCreature, Velocity );
	return true;
}

// Unlike LaunchToTarget, this takes a fixed point: it neither leads a target, nor limits the
// speed, nor turns the creature.
bool UKRCreatureActionLeapAttack::LaunchToLocation( const FVector& destination )
{
	if( !mCreature.IsValid() || !mCharacterMovement.IsValid() )
	{
		UE_LOG( LogAction, Warning, TEXT( "%s - %s: Cannot launch creature because the creature doesn't have a CharacterMovementComponent. " ),
			*GetNameSafe( mCreature.Get() ), *GetClass()->GetName() );
		return false;
	}
	FVector Velocity;
	if( !FindThrowVelocity( mCharacterMovement->GetActorFeetLocation(), destination, mCharacterMovement->GetGravityZ(), Velocity ) )
	{
		return false;
	}
	if( mCreatureController.IsValid() )
	{
		mCreatureController->SetCurrentTarget( nullptr );
	}
	mCharacterMovement->SetMovementMode( MOVE_Falling );
	SetCharacterVelocity( *mCreature, Velocity );
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// In the air

void UKRCreatureActionLeapAttack::ActionTick_Implementation( float deltaTime )
{
	Super::ActionTick_Implementation( deltaTime );
	// Hits are found on the server alone, and only between the leap's start and its landing.
	if( !HasAuthority() || !mLeapAttackActive )
	{
		return;
	}
	// The search runs anew every tick, so a character within the radius turns up again and again;
	// mHitCharacters lets each one be hit once per leap unless it is cleared in between.
	for( const FVictim& Victim : FindVictims( mLeapAttackRadius ) )
	{
		// Each hit may end the leap.
		if( mLeapAttackActive && IsValid( Victim.Character ) && !mHitCharacters.Contains( Victim.Character ) )
		{
			ProcessHit_Internal( Victim.Character, MakeHit( Victim.Character, GetDirectionFrom( *Victim.Character ) ) );
		}
	}
}

void UKRCreatureActionLeapAttack::ProcessHit_Internal( AKRCharacterBase* character, const FHitResult& hitResult )
{
	// Listed before the hit is processed: if the hit ends the leap, the cleanup then finds this
	// character and clears it like the others.
	mHitCharacters.AddUnique( character );
	ProcessHit( character, hitResult );
}

void UKRCreatureActionLeapAttack::ProcessHit_Implementation( AKRCharacterBase* character, const FHitResult& hitResult )
{
	const bool KnocksBack = mLeapAttackKnockbackAmount > 0.f || mLeapAttackVerticalKnockbackAmount > 0.f;
	if( KnocksBack && IsValid( character ) && character->GetCharacterMovement() )
	{
		// The impact normal points back at the creature, hence the minus. Its height is dropped in
		// favour of the vertical amount: a normal of (-1, 0, 0) with 500 and 200 gives (500, 0,
		// 200).
		const FVector Away = -hitResult.ImpactNormal * mLeapAttackKnockbackAmount;
		SetCharacterVelocity( *character, FVector( Away.X, Away.Y, mLeapAttackVerticalKnockbackAmount ) );
	}
	DealDamage( mLeapAttackDamageTypes, hitResult );
}

void UKRCreatureActionLeapAttack::ClearHitCharacter( AKRCharacterBase* character )
{
	if( IsValid( character ) )
	{
		// Here the hook runs while the character is still listed, whereas ClearAllHitCharacters
		// empties the list first.
		OnHitCharacterCleared( character );
	}
	mHitCharacters.Remove( character );
}

void UKRCreatureActionLeapAttack::ClearAllHitCharacters()
{
	// The list is moved out before the loop, so a hook that changes mHitCharacters cannot disturb
	// the iteration.
	const TArray<TObjectPtr<AKRCharacterBase>> Characters = MoveTemp( mHitCharacters );
	mHitCharacters.Empty();
	for( AKRCharacterBase* const Character : Characters )
	{
		if( IsValid( Character ) )
		{
			OnHitCharacterCleared( Character );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The landing

void UKRCreatureActionLeapAttack::OnCreatureLandedCallback( const FHitResult& hitResult )
{
	if( !mCreature.IsValid() )
	{
		return;
	}
	mCreature->LandedDelegate.RemoveDynamic( this, &UKRCreatureActionLeapAttack::OnCreatureLandedCallback );
	RestoreGravityScale();
	// On the server this runs the slam before it returns. The slam reads mHitCharacters to spare
	// earlier victims, so the list may be cleared only afterwards.
	NetMulticast_OnCreatureLanded( hitResult );
	ClearAllHitCharacters();
	// The slam can already have ended the action, and then no landing montage may start. If the
	// montage does start, OnAnimationFinished finishes the action.
	if( IsActionExecuting() && !StartActionAnimation( mLeapLandMontage, true, true ) )
	{
		FinishAction( true );
	}
}

void UKRCreatureActionLeapAttack::NetMulticast_OnCreatureLanded_Implementation( const FHitResult& hitResult )
{
	// Lowered before the slam, so that the tick finds no more victims and the loop montage is not
	// started again.
	mLeapAttackActive = false;
	OnCreatureLanded( hitResult );
}

void UKRCreatureActionLeapAttack::OnCreatureLanded_Implementation( const FHitResult& hitResult )
{
	if( !HasAuthority() )
	{
		return;
	}
	// The slam's damage types are used in two ways: radial ones are processed once for the landing
	// itself, point ones once per victim in ProcessSlamHit. Empty entries are logged only here,
	// which avoids a message for each victim.
	for( UKRDamageType* const DamageType : mLeapAttackSlamDamageTypes )
	{
		if( !IsValid( DamageType ) )
		{
			LogEmptyDamageType();
		}
		else if( DamageType->IsA<UKRRadialDamageType>() )
		{
			DamageType->ProcessDamage( hitResult, mCreatureController.Get(), mCreature.Get(), DamageType->mDamageAmount, {} );
		}
	}
	// Without a radius there are no single victims, but the radial damage above has been dealt.
	if( mLeapAttackSlamRadius <= 0.f )
	{
		return;
	}
	for( const FVictim& Victim : FindVictims( mLeapAttackSlamRadius ) )
	{
		// The creature is tested again for each victim because an earlier hit may have removed it.
		if( mCreature.IsValid() && IsValid( Victim.Character ) && ( mLeapAttackSlamCanHitPreviousTargets || !mHitCharacters.Contains( Victim.Character ) ) )
		{
			ProcessSlamHit( Victim.Character, MakeHit( Victim.Character, GetDirectionFrom( *Victim.Character ) ) );
			// Slam victims join the list so that the clearing after the landing reaches them as
			// well.
			mHitCharacters.AddUnique( Victim.Character );
		}
	}
}

void UKRCreatureActionLeapAttack::ProcessSlamHit_Implementation( AKRCharacterBase* character, const FHitResult& hitResult )
{
	for( UKRDamageType* const DamageType : mLeapAttackSlamDamageTypes )
	{
		if( IsValid( DamageType ) && DamageType->IsA<UKRPointDamageType>() )
		{
			DamageType->ProcessDamage( hitResult, mCreatureController.Get(), mCreature.Get(), DamageType->mDamageAmount, {} );
		}
	}
	if( mLeapAttackSlamKnockbackAmount > 0.f && IsValid( character ) && character->GetCharacterMovement() )
	{
		// The fixed 1.0 lifts every victim at 45 degrees when the normal is level: (-1, 0, 0)
		// becomes (0.71, 0, 0.71), and an amount of 600 gives about 424 outwards and 424 up.
		const FVector Direction = FVector( -hitResult.ImpactNormal.X, -hitResult.ImpactNormal.Y, 1.0 ).GetSafeNormal();
		SetCharacterVelocity( *character, Direction * mLeapAttackSlamKnockbackAmount );
	}
}

void UKRCreatureActionLeapAttack::OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted )
{
	if( HasAuthority() && montage == mLeapLandMontage )
	{
		// An interrupted landing montage counts as success too, since the leap and its slam are
		// over by then.
		FinishAction( true );
	}
}

void UKRCreatureActionLeapAttack::RestoreGravityScale()
{
	// The saved scale means something only while the flag is set; without this test, a cleanup
	// with no leap before it would write a stale value.
	if( mHasRaisedGravity && mCharacterMovement.IsValid() )
	{
		mCharacterMovement->GravityScale = mOriginalGravityScale;
	}
	mHasRaisedGravity = false;
}

void UKRCreatureActionLeapAttack::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	if( mCreature.IsValid() )
	{
		// An action that ends in mid-air still holds this subscription, and a later landing would
		// otherwise run the slam.
		mCreature->LandedDelegate.RemoveDynamic( this, &UKRCreatureActionLeapAttack::OnCreatureLandedCallback );
	}
	mLeapAttackActive = false;
	RestoreGravityScale();
	ClearAllHitCharacters();
}

void UKRCreatureActionLeapAttack::OnLeapStarted_Implementation() {}

void UKRCreatureActionLeapAttack::OnHitCharacterCleared_Implementation( AKRCharacterBase* character ) {}
