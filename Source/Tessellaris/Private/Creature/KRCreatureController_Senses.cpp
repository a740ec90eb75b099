/*
 * Turns what the creature perceives and suffers into aggro, stress and stun. Stimuli arrive in
 * OnTargetPerceptionUpdated: sight changes the visibility of a target, while other senses go to
 * SenseActor, which raises aggro and stress. Hits arrive in OnPawnTakeDamage, are remembered for a
 * while and feed the same aggro and stress, and also the stun damage that Tick lowers again.
 * Changes of stress pass through ApplyStress, which keeps the level in its range, and
 * TriggerStateUpdate then asks for a new behavior state.
 */
#include "AI/KRAIPerceptionComponent.h"
#include "AI/KRDamageTypeAccumulator.h"
#include "AI/KRStimulusAccumulator.h"
#include "Character/KRCharacterPlayer.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureFamily.h"
#include "Creature/KRCreatureSubsystem.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "NavigationPath.h"
#include "Perception/AISense_Hearing.h"
#include "Perception/AISense_Sight.h"
#include "Player/KRPlayerState.h"
#include "TimerManager.h"

/** The seconds for which a path to an attacker is not searched again. */
static constexpr float AttackerPathLifetime = 0.5f;

// ---------------------------------------------------------------------------------------------------------------------
// Senses

void AKRCreatureController::OnTargetPerceptionUpdated( AActor* actor, FAIStimulus stimulus )
{
	AActor* const Perceived = GetActualPerceivedActor( actor );
	if( !IsValid( mControlledCreature ) || ( Perceived && Perceived == mControlledCreature ) )
	{
		return;
	}
	// Requested before the check for a valid actor, because the loss of an actor can change the
	// state too.
	TriggerStateUpdate( false );
	if( !IsValid( Perceived ) )
	{
		return;
	}

	if( stimulus.Type == UAISense::GetSenseID<UAISense_Sight>() )
	{
		if( stimulus.WasSuccessfullySensed() )
		{
			ShareAggroOfPack( Perceived );
		}
		// Also called when sight is lost, so that the target does not stay visible.
		SetVisibilityPerceivedForTarget( Perceived, stimulus.WasSuccessfullySensed() );
	}
	else if( stimulus.WasSuccessfullySensed() )
	{
		SenseActor( Perceived, stimulus );
	}

	const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	if( const TSubclassOf<UKRNoise> Noise = Subsystem ? Subsystem->GetNoiseClassFromStimulus( stimulus ) : nullptr )
	{
		OnNoisePerceived( Perceived, stimulus, Noise );
		mOnNoisePerceived.Broadcast( Perceived, stimulus, Noise );
	}
}

void AKRCreatureController::SenseActor( AActor* actor, const FAIStimulus& stimulus )
{
	RaiseAggroByFamily( actor );
	AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( actor );
	// The registration stands first in the condition, so that it happens for every actor and not
	// only for players that are seen.
	if( GetOrRegisterAggroTarget( actor ) && Player && stimulus.Type == UAISense::GetSenseID<UAISense_Sight>() )
	{
		Player->RegisterPerceivingActor( mControlledCreature );
	}
	if( const float Stress = GetStressAccumulationFromStimulus( actor, stimulus ); !FMath::IsNearlyZero( Stress, SMALL_NUMBER ) )
	{
		// ApplyStress is used instead of SetStressLevel, because the state update below follows in
		// any case.
		ApplyStress( mStressLevel + Stress );
	}
	TriggerStateUpdate( false );
}

void AKRCreatureController::RaiseAggroByFamily( AActor* actor )
{
	const AKRCreature* const Other = Cast<AKRCreature>( actor );
	const TSubclassOf<UKRCreatureFamily> OwnFamily = mControlledCreature->GetCreatureFamily();
	const TSubclassOf<UKRCreatureFamily> OtherFamily = Other ? Other->GetCreatureFamily() : nullptr;
	// Both creatures need a family; without one, or for an actor that is no creature, aggro stays
	// as it is.
	if( OwnFamily && OtherFamily && OwnFamily.GetDefaultObject()->GetHostilityTowards( OtherFamily ) == ECreatureFamilyHostility::CFH_Hostile )
	{
		SetAggroForTarget( actor, mControlledCreature->GetAggroFightThreshold(), false );
	}
}

void AKRCreatureController::ShareAggroOfPack( AActor* actor )
{
	const AKRCreature* const Other = Cast<AKRCreature>( actor );
	const AKRCreatureController* const OtherController = Other ? Other->GetController<AKRCreatureController>() : nullptr;
	const TSubclassOf<UKRCreatureFamily> Family = mControlledCreature->GetCreatureFamily();
	// Only the very same family class counts as the pack, not one derived from it.
	if( !OtherController || !Family || Other->GetCreatureFamily() != Family )
	{
		return;
	}
	for( const FKRCreatureAggroData& Data : OtherController->mAggroTargets )
	{
		// Aggro is only taken over if it is higher. If the other creature has 40 and this one 25,
		// 40 is passed on; with 10 against 25, nothing happens. The actor must not be the own
		// creature, since the loop would then run over the list that SetAggroForTarget works on.
		if( Data.Aggro > GetAggroForTarget( Data.Target ) )
		{
			SetAggroForTarget( Data.Target, Data.Aggro, false );
		}
	}
}

// Gathers places, not actors, so one attacker can add several: where it was last perceived, where
// it is now, and where the creature stood when it was hit.
TArray<FVector> AKRCreatureController::GetKnownThreatLocations() const
{
	TArray<FVector> Locations;
	if( IsValid( PerceptionComponent ) )
	{
		TArray<AActor*> Actors;
		// No sense is named, so actors known through any of them are included, even if they are
		// not perceived at the moment.
		PerceptionComponent->GetKnownPerceivedActors( nullptr, Actors );
		for( AActor* const Actor : Actors )
		{
			if( IsValid( Actor ) && Actor != mControlledCreature && IsActorConsideredThreat( Actor ) )
			{
				Locations.Add( PerceptionComponent->GetActorLocation( *Actor ) );
			}
		}
	}
	for( const FKRRecentDamageTaken& Damage : mRecentDamageTaken )
	{
		if( GetStressAccumulationFromDamage( Damage.DamageCauser, Damage.Amount, Damage.DamageType ) > 0.f )
		{
			if( IsValid( Damage.DamageCauser ) )
			{
				Locations.Add( Damage.DamageCauser->GetActorLocation() );
			}
			Locations.Add( Damage.DamageLocation );
		}
	}
	return Locations;
}

// ---------------------------------------------------------------------------------------------------------------------
// Damage

void AKRCreatureController::OnPawnTakeDamage(
	AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	// Damage by the creature itself or its controller is ignored completely, so it does not reach
	// OnCreatureTakeAnyDamage either.
	if( !IsValid( mControlledCreature ) || damageCauser == this || damageCauser == mControlledCreature )
	{
		return;
	}
	const UKRDamageType* const GameDamageType = Cast<UKRDamageType>( damageType );
	// A maximum age of 0 or less switches the memory off; aggro, stress and stun still work.
	if( GameDamageType && mRecentDamageMaxAge > 0.f )
	{
		RememberDamage( damageAmount, GameDamageType, instigatedBy, damageCauser );
	}
	if( IsValid( instigatedBy ) )
	{
		RememberAggressor( instigatedBy );
		if( instigatedBy->GetPawn() )
		{
			SetAggroForTarget( instigatedBy->GetPawn(), mControlledCreature->GetMaximumAggroLevel(), false );
		}
	}
	if( const float Stress = GameDamageType ? GetStressAccumulationFromDamage( damageCauser, damageAmount, GameDamageType ) : 0.f;
		!FMath::IsNearlyZero( Stress, SMALL_NUMBER ) )
	{
		ModifyStressLevel( Stress, false );
	}
	// A hit without damage still counts for memory and aggro, but cannot stun or cause stress for
	// an unreachable attacker.
	if( damageAmount > 0.f )
	{
		StressFromUnreachableAttacker( damageAmount, instigatedBy );
		AccumulateStunDamage( damageAmount, GameDamageType && GameDamageType->mAlwaysCauseStun );
	}
	OnCreatureTakeAnyDamage( damageAmount, damageType, instigatedBy, damageCauser );
}

void AKRCreatureController::RememberDamage( float damageAmount, const UKRDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	// Hits are added at the end, so the first entry is the oldest. ClearOutdatedRecentDamageTaken
	// relies on this order.
	FKRRecentDamageTaken& Damage = mRecentDamageTaken.AddDefaulted_GetRef();
	Damage.DamageType = damageType;
	Damage.Timestamp = static_cast<float>( GetWorld()->GetTimeSeconds() );
	Damage.Amount = damageAmount;
	Damage.DamageCauser = damageCauser;
	Damage.DamageInstigator = instigatedBy;
	Damage.DamageLocation = mControlledCreature->GetActorLocation();
	// The timer belongs to the oldest hit. Starting it again for each new one would keep old hits
	// alive for as long as the attack goes on.
	if( !GetWorldTimerManager().IsTimerActive( mClearRecentDamageTimerHandle ) )
	{
		GetWorldTimerManager().SetTimer( mClearRecentDamageTimerHandle, this, &AKRCreatureController::ClearOutdatedRecentDamageTaken, mRecentDamageMaxAge );
	}
}

void AKRCreatureController::ClearOutdatedRecentDamageTaken()
{
	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	// Removal keeps the order of the rest. With a maximum age of 10 and hits at 0 and 4 seconds,
	// the timer fires at 10 and drops the first; the second is then 6 seconds old, so the next
	// call comes 4 seconds later.
	mRecentDamageTaken.RemoveAll( [ this, Now ]( const FKRRecentDamageTaken& damage ) { return Now - damage.Timestamp >= mRecentDamageMaxAge; } );
	if( mRecentDamageTaken.IsEmpty() )
	{
		return;
	}
	FTimerManager& Timers = GetWorldTimerManager();
	const float OldestAge = Now - mRecentDamageTaken[ 0 ].Timestamp;
	if( OldestAge > 0.f )
	{
		Timers.SetTimer( mClearRecentDamageTimerHandle, this, &AKRCreatureController::ClearOutdatedRecentDamageTaken, mRecentDamageMaxAge - OldestAge );
	}
	else
	{
		Timers.ClearTimer( mClearRecentDamageTimerHandle );
		mClearRecentDamageTimerHandle = Timers.SetTimerForNextTick( this, &AKRCreatureController::ClearOutdatedRecentDamageTaken );
	}
}

void AKRCreatureController::RememberAggressor( AController* instigatedBy )
{
	const AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( instigatedBy->GetPawn() );
	const AKRPlayerState* const State = Player ? Player->GetControllingPlayerState() : nullptr;
	// Players in passive mode are not held to account. An attacker without a player state, such as
	// another creature, is remembered.
	if( !State || State->GetCreatureHostility() != EPlayerHostilityMode::PHM_Passive )
	{
		mAggressors.AddUnique( instigatedBy );
	}
}

void AKRCreatureController::StressFromUnreachableAttacker( float damageAmount, AController* instigatedBy )
{
	const float Multiplier = mControlledCreature->GetUnreachableTargetDamageStressMultiplier();
	APawn* const Attacker = IsValid( instigatedBy ) ? instigatedBy->GetPawn() : nullptr;
	// An attacker that the creature does not see causes no such stress, and a multiplier of 0
	// turns it off.
	if( !Attacker || Multiplier <= 0.f || GetVisibilityLevelForTarget( Attacker ) <= 0.f )
	{
		return;
	}
	// The path is reused for half a second, so that rapid hits do not each start a search.
	const UNavigationPath* const Path = GetCachedPathToTarget( Attacker, AttackerPathLifetime, nullptr );
	// A partial path ends before the attacker and so counts as unreachable. With a multiplier of
	// 0.5, a hit of 20 then adds 10 stress.
	if( !IsValid( Path ) || !Path->IsValid() || Path->IsPartial() )
	{
		ModifyStressLevel( Multiplier * damageAmount, false );
	}
}

void AKRCreatureController::AccumulateStunDamage( float damageAmount, bool alwaysCausesStun )
{
	FTimerManager& Timers = GetWorldTimerManager();
	// During the cooldown, damage is not even summed up, so the next stun starts from nothing.
	if( !mControlledCreature->CanBeStunnedByDamage() || Timers.IsTimerActive( mStunDamageCooldownHandle ) )
	{
		return;
	}
	mAccumulatedStunDamage += damageAmount;
	// With a threshold of 50, quick hits of 30 and 25 reach 55 and stun, if the reduction in Tick
	// is left aside. The surplus of 5 is dropped.
	if( alwaysCausesStun || mAccumulatedStunDamage >= mControlledCreature->GetStunDamageThreshold() )
	{
		mAccumulatedStunDamage = 0.f;
		// The cooldown starts together with the stun, so its length includes the time the creature
		// is stunned.
		Timers.SetTimer(
			mStunDamageCooldownHandle, this, &AKRCreatureController::OnStunDamageCooldownFinished, mControlledCreature->GetStunDamageCooldownDuration() );
		mControlledCreature->BeginStun( mControlledCreature->GetStunDamageDuration() );
	}
}

void AKRCreatureController::OnStunDamageCooldownFinished() { GetWorldTimerManager().ClearTimer( mStunDamageCooldownHandle ); }

// ---------------------------------------------------------------------------------------------------------------------
// Stress

bool AKRCreatureController::ApplyStress( float newStress )
{
	const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	// Without a subsystem, stress counts as enabled. False means that the level was not touched,
	// and SetStressLevel then asks for no state update.
	if( !IsValid( mControlledCreature ) || ( Subsystem && !Subsystem->IsCreatureStressEnabled() ) )
	{
		return false;
	}
	// The flee threshold is also the highest level: with a threshold of 100, adding 30 to 90 gives
	// 100, and the rest is not kept.
	mStressLevel = FMath::Clamp( newStress, 0.f, mControlledCreature->GetFleeStressThreshold() );
	return true;
}

void AKRCreatureController::SetStressLevel( float newStress, bool bImmediateStateUpdate )
{
	if( ApplyStress( newStress ) )
	{
		TriggerStateUpdate( bImmediateStateUpdate );
	}
}

void AKRCreatureController::ModifyStressLevel( float stressModification, bool bImmediateStateUpdate )
{
	// A change of almost zero would only cause a needless state update. Negative values are
	// allowed and calm the creature.
	if( !FMath::IsNearlyZero( stressModification, SMALL_NUMBER ) )
	{
		SetStressLevel( mStressLevel + stressModification, bImmediateStateUpdate );
	}
}

void AKRCreatureController::SetStressLevelToMax( bool bImmediateStateUpdate )
{
	if( IsValid( mControlledCreature ) )
	{
		SetStressLevel( mControlledCreature->GetFleeStressThreshold(), bImmediateStateUpdate );
	}
}

// Adds up all accumulators that fit the stimulus, so several can count at once. An actor that is
// no threat gives 0, and an empty entry is logged and skipped.
float AKRCreatureController::GetStressAccumulationFromStimulus( AActor* inActor, const FAIStimulus& stimulus ) const
{
	float Stress = 0.f;
	if( IsValid( mControlledCreature ) && IsActorConsideredThreat( inActor ) )
	{
		for( const UKRStimulusAccumulator* const Accumulator : mControlledCreature->GetStimuliAccumulatorsStress() )
		{
			if( !IsValid( Accumulator ) )
			{
				UE_LOG( LogCreature, Error, TEXT( "Creature \"%s\" has null stimulus accumulator in array for stress." ), *mControlledCreature->GetName() );
			}
			else if( Accumulator->ShouldAccumulateForStimulus( this, stimulus, inActor ) )
			{
				Stress += Accumulator->GetAccumulation( stimulus, inActor );
			}
		}
	}
	return Stress;
}

// Works like its counterpart for stimuli and changes no stress itself, which is why
// GetKnownThreatLocations can use it just to test whether an old hit still matters.
float AKRCreatureController::GetStressAccumulationFromDamage( AActor* inActor, float damageAmount, const UKRDamageType* damageType ) const
{
	float Stress = 0.f;
	if( IsValid( mControlledCreature ) && IsActorConsideredThreat( inActor ) )
	{
		for( const UKRDamageTypeAccumulator* const Accumulator : mControlledCreature->GetDamageTypeAccumulatorsStress() )
		{
			if( !IsValid( Accumulator ) )
			{
				UE_LOG( LogCreature, Error, TEXT( "Creature \"%s\" has null damage type accumulator in array for stress." ), *mControlledCreature->GetName() );
			}
			else if( Accumulator->ShouldAccumulateForDamage( this, damageAmount, damageType, inActor ) )
			{
				Stress += Accumulator->GetAccumulation( damageAmount, damageType, inActor );
			}
		}
	}
	return Stress;
}
