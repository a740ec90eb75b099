/*
 * Ties a creature to its AI, from possession to death. Possession sets up the senses, the behavior
 * tree and the callbacks for stun and damage, and OnUnPossess takes the callbacks off again.
 * SetEnabled switches tick, brain and perception together, for instance when a stun begins or
 * ends. Tick runs the yearly round of a frame on the server: stun damage fades, fleeing,
 * visibility and aggro are updated, and only then is a pending state change worked out.
 */
#include "Creature/KRCreatureController.h"

#include "AI/KRAIPerceptionComponent.h"
#include "BehaviorTree/BehaviorTree.h"
#include "BehaviorTree/BlackboardComponent.h"
#include "BrainComponent.h"
#include "Character/KRHealthComponent.h"
#include "Creature/KRCreatureAction.h"
#include "Creature/KRCreatureSpawner.h"
#include "Engine/World.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Navigation/CrowdFollowingComponent.h"
#include "Perception/AISenseConfig_Damage.h"
#include "Perception/AISenseConfig_Hearing.h"
#include "Perception/AISenseConfig_Sight.h"
#include "Rendering/KRSplinePath.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureController )

/** A hit is felt for at least so many seconds, because 0 would stand for ever. */
static constexpr float MinDamageMemory = 0.1f;

AKRCreatureController::AKRCreatureController( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.SetDefaultSubobjectClass<UCrowdFollowingComponent>( TEXT( "PathFollowingComponent" ) ) )
{
	UKRAIPerceptionComponent* const Perception = CreateDefaultSubobject<UKRAIPerceptionComponent>( TEXT( "PerceptionComponent" ) );
	SetPerceptionComponent( *Perception );
	Perception->OnTargetPerceptionUpdated.AddDynamic( this, &AKRCreatureController::OnTargetPerceptionUpdated );
}

// ---------------------------------------------------------------------------------------------------------------------
// Life with a creature

void AKRCreatureController::OnPossess( APawn* inPawn )
{
	if( IsValid( mControlledCreature ) )
	{
		mControlledCreature->mOnCreatureStunnedChanged.RemoveDynamic( this, &AKRCreatureController::OnCreatureStunChanged );
	}
	if( AKRCreature* const Creature = Cast<AKRCreature>( inPawn ) )
	{
		// Stored before the tree starts, because running it can set up the blackboard, and
		// WriteCreatureToBlackboard reads this pointer.
		mControlledCreature = Creature;
		Creature->mOnCreatureStunnedChanged.AddUniqueDynamic( this, &AKRCreatureController::OnCreatureStunChanged );
		ConfigureSenses();
		UpdateCreatureState();
		if( UBehaviorTree* const Tree = Creature->GetBehaviorTreeAsset() )
		{
			RunBehaviorTree( Tree );
		}
	}
	if( !IsValid( mControlledCreature ) )
	{
		UE_LOG( LogCreature, Error, TEXT( "AKRCreatureController::OnPossess - %s is not a KRCreature" ), *GetNameSafe( inPawn ) );
	}

	Super::OnPossess( inPawn );
	// The health component is found through GetPawn, which is only set once the base class has
	// taken possession.
	SubscribeToPawnDamage();
	// A stun or switch-off from before the possession sent no event to this controller, so it is
	// caught up on here.
	if( IsValid( mControlledCreature ) && ( mControlledCreature->IsStunned() || mControlledCreature->IsSwitchedOff() ) )
	{
		SetEnabled( false );
	}
}

// Needs mControlledCreature to be set, as OnPossess does just before the call. Sight and hearing
// are optional and stay as they are if the creature has no settings for them.
void AKRCreatureController::ConfigureSenses()
{
	if( !IsValid( PerceptionComponent ) )
	{
		UE_LOG( LogCreature, Error, TEXT( "AKRCreatureController::OnPossess - Creature \"%s\" does not have perception component. " ),
			*mControlledCreature->GetName() );
		return;
	}
	const FKRCreaturePerceptionSettings& Settings = mControlledCreature->GetPerceptionSettings();
	if( IsValid( Settings.SightConfig ) )
	{
		PerceptionComponent->ConfigureSense( *Settings.SightConfig );
	}
	if( IsValid( Settings.HearingConfig ) )
	{
		PerceptionComponent->ConfigureSense( *Settings.HearingConfig );
	}
	// A creature feels damage anyway. Without settings for that sense, it would never forget a hit, and search for the attacker for ever.
	if( !PerceptionComponent->GetSenseConfig<UAISenseConfig_Damage>() )
	{
		UAISenseConfig_Damage* const DamageConfig = NewObject<UAISenseConfig_Damage>( this );
		// A maximum age of 0 thus becomes 0.1 seconds, while 5 stays 5.
		DamageConfig->SetMaxAge( FMath::Max( mRecentDamageMaxAge, MinDamageMemory ) );
		PerceptionComponent->ConfigureSense( *DamageConfig );
	}
}

void AKRCreatureController::OnUnPossess()
{
	// Must come before the base class lets go of the pawn; afterwards GetPawn is null and the
	// callback would stay on the health component.
	UnSubscribeToPawnDamage();
	Super::OnUnPossess();
	if( IsValid( mControlledCreature ) )
	{
		mControlledCreature->mOnCreatureStunnedChanged.RemoveDynamic( this, &AKRCreatureController::OnCreatureStunChanged );
	}
	// The action is cancelled while mControlledCreature is still set, so its ending can still
	// reach the creature through this controller.
	if( IsCurrentActionRunning() )
	{
		mCurrentAction->CancelAction();
	}
	mControlledCreature = nullptr;
	mAggroTargets.Empty();
}

void AKRCreatureController::CreatureDied()
{
	GetWorldTimerManager().ClearTimer( mStunDamageCooldownHandle );
	// UnPossess comes first, so that the clean-up in OnUnPossess runs with the pawn still at hand.
	UnPossess();
	Destroy();
}

void AKRCreatureController::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	GetWorldTimerManager().ClearTimer( mStunDamageCooldownHandle );
}

void AKRCreatureController::SubscribeToPawnDamage()
{
	if( UKRHealthComponent* const Health = GetPawn() ? GetPawn()->FindComponentByClass<UKRHealthComponent>() : nullptr )
	{
		// Added as unique, so that subscribing twice does not make one hit count double.
		Health->OnTakeAnyDamageDelegate.AddUniqueDynamic( this, &AKRCreatureController::OnPawnTakeDamage );
	}
}

void AKRCreatureController::UnSubscribeToPawnDamage()
{
	if( UKRHealthComponent* const Health = GetPawn() ? GetPawn()->FindComponentByClass<UKRHealthComponent>() : nullptr )
	{
		Health->OnTakeAnyDamageDelegate.RemoveDynamic( this, &AKRCreatureController::OnPawnTakeDamage );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The blackboard

bool AKRCreatureController::InitializeBlackboard( UBlackboardComponent& blackboardComp, UBlackboardData& blackboardAsset )
{
	WriteCreatureToBlackboard( blackboardComp );
	return Super::InitializeBlackboard( blackboardComp, blackboardAsset );
}

void AKRCreatureController::WriteCreatureToBlackboard( UBlackboardComponent& blackboard ) const
{
	if( IsValid( mControlledCreature ) )
	{
		blackboard.SetValueAsObject( KRBlackboardKey::Spawner, mControlledCreature->GetSpawner() );
		blackboard.SetValueAsObject( KRBlackboardKey::Spline, mControlledCreature->GetSplinePath() );
		blackboard.SetValueAsFloat( KRBlackboardKey::MinRoamingDistance, mControlledCreature->GetRoamingDistance().Min );
		blackboard.SetValueAsFloat( KRBlackboardKey::MaxRoamingDistance, mControlledCreature->GetRoamingDistance().Max );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Being switched on and off

void AKRCreatureController::OnCreatureStunChanged( bool isStunned )
{
	// The end of a stun does not wake a creature that is also switched off.
	SetEnabled( !isStunned && IsValid( mControlledCreature ) && !mControlledCreature->IsSwitchedOff() );
}

void AKRCreatureController::SetEnabled( bool enabled )
{
	if( !enabled && IsCurrentActionRunning() )
	{
		mCurrentAction->CancelAction(); // The end of an interrupt starts the behavior tree again, so this comes first.
	}
	SetActorTickEnabled( enabled );
	if( IsValid( BrainComponent ) )
	{
		BrainComponent->SetComponentTickEnabled( enabled );
		if( enabled )
		{
			// During an interrupt the tree stays stopped, since the end of the interrupt starts
			// it.
			if( !mIsRunningInterrupt )
			{
				BrainComponent->StartLogic();
			}
			BrainComponent->ClearResourceLock( EAIRequestPriority::Ultimate );
		}
		else
		{
			BrainComponent->StopLogic( TEXT( "Disabled" ) );
			// The lock holds until it is cleared with the same priority, so both branches have to
			// name the same one.
			BrainComponent->LockResource( EAIRequestPriority::Ultimate );
		}
	}
	if( IsValid( PerceptionComponent ) )
	{
		// Every configured sense is switched, so that a disabled creature takes in nothing new.
		for( auto It = PerceptionComponent->GetSensesConfigIterator(); It; ++It )
		{
			if( IsValid( *It ) )
			{
				PerceptionComponent->UpdatePerceptionAllowList( ( *It )->GetSenseID(), enabled );
			}
		}
	}
	if( !enabled )
	{
		// Stopping the brain does not by itself end a path that is already being followed.
		StopMovement();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// A frame

void AKRCreatureController::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( !HasAuthority() || !IsValid( mControlledCreature ) )
	{
		return;
	}
	// The rate is per second: 10 takes away 0.2 in a frame of 0.02 seconds. A negative rate counts
	// as 0, or the damage would grow by itself.
	const float StunReduction = FMath::Max( mControlledCreature->GetStunDamageReductionRate(), 0.f ) * deltaTime;
	mAccumulatedStunDamage = FMath::Max( mAccumulatedStunDamage - StunReduction, 0.f );
	UpdateFleeingState( deltaTime );
	UpdateVisibilityData( deltaTime );
	UpdateAggroData( deltaTime );
	// Worked out after the three updates above, so that the new state rests on the values of this
	// frame.
	if( mPendingStateUpdate )
	{
		UpdateCreatureState();
	}
	if( !mControlledCreature->IsStunned() )
	{
		TryCreatureActionInterrupt();
	}
}

void AKRCreatureController::TickCreatureHealthRegen()
{
	if( IsValid( mControlledCreature ) && IsValid( mControlledCreature->GetHealthComponent() ) )
	{
		// Heals the whole amount at each call, whatever time has passed, so the caller sets the
		// pace.
		mControlledCreature->GetHealthComponent()->Heal( mControlledCreature->GetPassiveHealthRegenAmount(), false );
	}
}
