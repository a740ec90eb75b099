/*
 * Runs a two-swing melee attack that the owning player starts and the server checks.
 * Local_SwingWeapon decides from the time since the last swings whether a press is a first swing,
 * a second one or nothing, and the server tests a client's swing again with looser limits.
 * Local_Attack sweeps for targets and sends its hits to Server_ProcessAttack, which drops those
 * out of reach, deals damage and passes the rest on for effects. A swing has to come before an
 * attack, because StartSwing fills mNumAttacksLeft, which client and server count down separately.
 */
#include "Equipment/KREquipmentStunSpear.h"

#include "AI/KRNoise.h"
#include "Algo/AllOf.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SphereComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "HAL/IConsoleManager.h"
#include "KRFiniteNumbers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentStunSpear )

static TAutoConsoleVariable<bool> CVarStunSpearDebug(
	TEXT( "KREquipmentStunSpear.Debug" ), false, TEXT( "Controls whenever the debug drawing for stun spear weapons is enabled or not" ) );

// This lifts only the cooldown after a second swing in Local_SwingWeapon. The server's own timing
// test still applies to a client.
static TAutoConsoleVariable<bool> CVarStunSpearDisableClientCoolDown(
	TEXT( "KREquipmentStunSpear.DisableClientCoolDown" ), false, TEXT( "When true, disables any kind of swing cooldown checks on the client" ) );

/** The server allows this factor for the delay of the line when it checks the timing of a swing. */
static constexpr float SwingTimingTolerance = 1.5f;

/** The server allows this factor when it checks the distance of a hit. */
static constexpr float AttackDistanceTolerance = 1.8f;

static void ShowDebugMessage( const FColor& color, const FString& message )
{
	constexpr float SecondsToDisplay = 5.f;
	if( CVarStunSpearDebug.GetValueOnGameThread() )
	{
		// INDEX_NONE as the key adds a new line each time instead of replacing an earlier message.
		GEngine->AddOnScreenDebugMessage( INDEX_NONE, SecondsToDisplay, color, message );
	}
}

AKREquipmentStunSpear::AKREquipmentStunSpear()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mArmAnimation = EArmEquipment::AE_StunSpear;
	mDefaultEquipmentActions |= uint8( EDefaultEquipmentAction::PrimaryFire );
}

float AKREquipmentStunSpear::GetTimeSeconds() const { return float( GetWorld()->GetTimeSeconds() ); }

// ---------------------------------------------------------------------------------------------------------------------
// The swing

void AKREquipmentStunSpear::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	Super::HandleDefaultEquipmentActionEvent( action, actionEvent );
	if( IsLocalInstigator() && action == EDefaultEquipmentAction::PrimaryFire && actionEvent == EDefaultEquipmentActionEvent::Pressed )
	{
		Local_SwingWeapon();
	}
}

void AKREquipmentStunSpear::Local_SwingWeapon()
{
	const float Now = GetTimeSeconds();
	if( Now - mLastSecondSwingTime <= mSecondSwingUseCoolDown && !CVarStunSpearDisableClientCoolDown.GetValueOnGameThread() )
	{
		return;
	}
	const float TimeSinceFirst = Now - mLastFirstSwingTime;
	// Say the minimum delay is 0.3 and the maximum 0.9 seconds. A press 0.2 seconds after the
	// first swing is ignored, one at 0.5 is the second swing, and one at 1.0 begins a new series.
	const bool IsSecondSwing = TimeSinceFirst <= mSecondSwingMaxDelay;
	if( IsSecondSwing && TimeSinceFirst <= mSecondSwingMinDelay )
	{
		return;
	}
	// The times are noted and the effects played without waiting for the server, so the player
	// sees the swing at once.
	StartSwing( IsSecondSwing );
	PlayStunEffects( IsSecondSwing );
	if( HasAuthority() )
	{
		Multicast_PlaySwingEffects( IsSecondSwing );
	}
	else
	{
		Server_ProcessPlayerSwing( IsSecondSwing );
	}
}

void AKREquipmentStunSpear::StartSwing( bool isSecondSwing )
{
	if( isSecondSwing )
	{
		mLastSecondSwingTime = GetTimeSeconds();
	}
	else
	{
		constexpr int32 AttacksPerSeries = 2;
		mLastFirstSwingTime = GetTimeSeconds();
		// Only a first swing fills the counter. Both swings of a series share these two attacks,
		// and a second swing adds none.
		mNumAttacksLeft = AttacksPerSeries;
	}
}

const TCHAR* AKREquipmentStunSpear::FindSwingRefusal( bool isSecondSwing ) const
{
	const float Now = GetTimeSeconds();
	// Network delay can bring two calls closer together than the presses were, so the server asks
	// for only part of the wait: a cooldown of 0.6 seconds counts as over after 0.4.
	if( Now - mLastSecondSwingTime <= mSecondSwingUseCoolDown / SwingTimingTolerance )
	{
		return TEXT( "Client swung while cooldown from second swing is still active, denying swing" );
	}
	const float TimeSinceFirst = Now - mLastFirstSwingTime;
	if( !isSecondSwing )
	{
		// With a maximum delay of 0.9 seconds, a new first swing is accepted once more than 0.6
		// seconds have passed.
		return TimeSinceFirst > mSecondSwingMaxDelay / SwingTimingTolerance ? nullptr : TEXT( "[FirstSwing] Client swung too early, denying swing" );
	}
	// The window is widened at both ends: delays of 0.3 and 0.9 seconds let a second swing through
	// from 0.2 to 1.35 seconds.
	const bool IsInTime = TimeSinceFirst >= mSecondSwingMinDelay / SwingTimingTolerance && TimeSinceFirst <= mSecondSwingMaxDelay * SwingTimingTolerance;
	return IsInTime ? nullptr : TEXT( "[FirstSwing] Client swung too late/early for second swing, denying swing" );
}

void AKREquipmentStunSpear::Server_ProcessPlayerSwing_Implementation( bool isSecondSwing )
{
	if( !IsEquipped() )
	{
		return;
	}
	if( const TCHAR* const Refusal = FindSwingRefusal( isSecondSwing ) )
	{
		ShowDebugMessage( FColor::Red, FString( TEXT( "KREquipmentStunSpear::ProcessPlayerSwing: " ) ) + Refusal );
		return;
	}
	// This runs only for an accepted swing. A refused one leaves the times and the attack counter
	// untouched.
	StartSwing( isSecondSwing );
	Multicast_PlaySwingEffects( isSecondSwing );
}

void AKREquipmentStunSpear::Multicast_PlaySwingEffects_Implementation( bool isSecondSwing )
{
	// The swinging player has already played these effects in Local_SwingWeapon and would
	// otherwise see them twice.
	if( !IsLocalInstigator() )
	{
		PlayStunEffects( isSecondSwing );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The hit

void AKREquipmentStunSpear::Local_Attack()
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character || !Character->IsAliveAndWell() || !Character->IsLocallyControlled() )
	{
		return;
	}
	if( mNumAttacksLeft <= 0 )
	{
		ShowDebugMessage( FColor::Red, TEXT( "KREquipmentStunSpear::Local_Attack: called too frequently on the client." ) );
		return;
	}
	--mNumAttacksLeft;

	FVector Start;
	FRotator ViewRotation;
	Character->GetActorEyesViewPoint( Start, ViewRotation );
	if( const AController* const Controller = Character->GetController() )
	{
		// With a controller, its view point replaces the eyes as start and direction, so the sweep
		// follows what the player sees.
		Controller->GetPlayerViewPoint( Start, ViewRotation );
	}
	constexpr float ThirdPersonReach = 1.3f; // The camera is behind the body.
	const float Distance = Character->IsFirstPerson() ? mAttackDistance : mAttackDistance * ThirdPersonReach;
	FCollisionQueryParams Params( SCENE_QUERY_STAT( StunSpearAttack ), false, Character );
	Params.AddIgnoredActor( this );
	TArray<FHitResult> AllHits;
	GetWorld()->SweepMultiByChannel( AllHits, Start, Start + ViewRotation.Vector() * Distance, FQuat::Identity, ECC_GameTraceChannel6,
		FCollisionShape::MakeSphere( mAttackSweepRadius ), Params );

	TArray<FHitResult> Hits;
	for( const FHitResult& Hit : AllHits )
	{
		const auto IsSameActor = [ &Hit ]( const FHitResult& other ) { return other.GetActor() == Hit.GetActor(); };
		// A sweep can report several components of one actor. Only the first hit is kept, so that
		// an actor counts once per attack.
		if( Hit.GetActor() && !Hits.ContainsByPredicate( IsSameActor ) )
		{
			Hits.Add( Hit );
		}
	}
	if( !Hits.IsEmpty() )
	{
		PlayHitEffectsInternal( Hits );
	}
	// An empty list is sent too, because a miss also uses up an attack on the server and makes
	// noise.
	Server_ProcessAttack( Hits );
}

void AKREquipmentStunSpear::Server_ProcessAttack_Implementation( const TArray<FHitResult>& hits )
{
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// One hit with a number that is not finite rejects the whole call. An empty list passes this
	// test.
	if( !Character || !Character->IsAliveAndWell() || !Algo::AllOf( hits, []( const FHitResult& hit ) { return AreNumbersFinite( hit ); } ) )
	{
		return;
	}
	// A local instigator on the server has already counted this attack in Local_Attack. Counting
	// it again would use up both attacks of a series with the first one.
	if( !IsLocalInstigator() )
	{
		if( mNumAttacksLeft <= 0 )
		{
			ShowDebugMessage(
				FColor::Red, TEXT( "KREquipmentStunSpear::ProcessAttack: Denying client attack, already processed all attacks since last swing" ) );
			return;
		}
		--mNumAttacksLeft;
	}
	ShowDebugMessage( FColor::Green,
		FString::Printf( TEXT( "KREquipmentStunSpear::ProcessAttack: Accepting client attack. Attacks left in the current swing: %d" ), mNumAttacksLeft ) );

	const FVector ViewLocation = Character->GetPawnViewLocation();
	TArray<const AActor*> ProcessedActors;
	TArray<FHitResult> AcceptedHits;
	for( FHitResult Hit : hits )
	{
		// Damage types take these for unit vectors.
		Hit.Normal = Hit.Normal.GetSafeNormal();
		Hit.ImpactNormal = Hit.ImpactNormal.GetSafeNormal();
		// The validity test has to stand before IsHitInReach, which uses the actor without
		// checking it.
		if( !IsValid( Hit.GetActor() ) || ProcessedActors.Contains( Hit.GetActor() ) || !IsHitInReach( Hit, ViewLocation ) )
		{
			continue;
		}
		// Only accepted actors are noted, so a hit that was out of reach does not block a later
		// one on the same actor.
		ProcessedActors.Add( Hit.GetActor() );
		AcceptedHits.Add( Hit );
		for( UKRDamageType* const DamageType : mDamageTypes )
		{
			if( IsValid( DamageType ) )
			{
				DamageType->ProcessDamage( Hit, Character->GetController(), this, DamageType->mDamageAmount, {} );
			}
		}
	}
	if( !AcceptedHits.IsEmpty() )
	{
		// Only accepted hits are sent, so the other machines show no effects for those that were
		// dropped.
		Multicast_PlayHitEffects( AcceptedHits );
	}
	if( mAttackNoise )
	{
		UKRNoise::MakeNoiseOfType( mAttackNoise, this, ViewLocation );
	}
}

bool AKREquipmentStunSpear::IsHitInReach( const FHitResult& hit, const FVector& viewLocation ) const
{
	// The client sweeps from its camera, while this measures from the pawn's view location, so
	// some slack is needed. An attack distance of 200 allows 360 for the hit location and 720 for
	// the actor's bounds and the impact point.
	const double Reach = mAttackDistance * AttackDistanceTolerance;
	if( FVector::DistSquared( hit.Location, viewLocation ) > FMath::Square( Reach ) )
	{
		return false;
	}
	// The place of the hit is only what the client claims. So the actor must be near too, and the point from which a blast would spread.
	const double MaxDistanceSquared = FMath::Square( 2.0 * Reach );
	const FBox Bounds = hit.GetActor()->GetComponentsBoundingBox();
	// An actor without valid bounds is refused. The distance runs to the nearest point of the box,
	// so a large actor can be hit though its centre is far off.
	return Bounds.IsValid && Bounds.ComputeSquaredDistanceToPoint( viewLocation ) <= MaxDistanceSquared
		&& FVector::DistSquared( hit.ImpactPoint, viewLocation ) <= MaxDistanceSquared;
}

void AKREquipmentStunSpear::Multicast_PlayHitEffects_Implementation( const TArray<FHitResult>& hits )
{
	// The attacker's machine played these effects in Local_Attack, before the server had answered.
	if( !IsLocalInstigator() )
	{
		PlayHitEffectsInternal( hits );
	}
}

void AKREquipmentStunSpear::PlayHitEffectsInternal( const TArray<FHitResult>& hits )
{
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character )
	{
		return;
	}
	PlayHitEffects( hits );
	for( const FHitResult& Hit : hits )
	{
		for( UKRDamageType* const DamageType : mDamageTypes )
		{
			if( IsValid( DamageType ) )
			{
				DamageType->SpawnEffects( Hit, Character );
			}
		}
	}
}
