/*
 * Decides how a creature behaves and carries out the switch from one state to another. Changes in
 * stress, aggro or targets go through TriggerStateUpdate, which switches at once or leaves
 * mPendingStateUpdate set for later. GetDesiredCreatureState works out the state from the present
 * facts, and SetCurrentCreatureState drops the old target before it announces the change.
 * Interrupts run beside this: they stop the behavior tree, run one action and start the tree again
 * when it ends.
 */
#include "AI/KRAIPerceptionComponent.h"
#include "BehaviorTree/BlackboardComponent.h"
#include "BrainComponent.h"
#include "Creature/KRCreatureAction.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureInterruptTest.h"
#include "Creature/KRCreatureSubsystem.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "TimerManager.h"

/** The seconds between two steps of the passive healing. */
static constexpr float HealthRegenInterval = 1.f;

// ---------------------------------------------------------------------------------------------------------------------
// The choice of the state

bool AKRCreatureController::CheckCurrentState( int32 stateMask ) const { return ( stateMask & static_cast<int32>( mCurrentBehaviorState ) ) != 0; }

// The first state that is enabled and has a cause wins, in the order flee, fight, alert,
// investigate, roam. Without a creature the current state is returned, so that nothing changes.
ECreatureState AKRCreatureController::GetDesiredCreatureState() const
{
	if( !IsValid( mControlledCreature ) )
	{
		return mCurrentBehaviorState;
	}
	const auto IsEnabled = [ this ]( ECreatureState state ) { return mControlledCreature->IsCreatureStateEnabled( state ); };

	if( mIsFleeing && IsEnabled( ECreatureState::CS_Flee ) )
	{
		return ECreatureState::CS_Flee;
	}
	const float FightThreshold = mControlledCreature->GetAggroFightThreshold();
	// The comparison is strict: with a threshold of 50, an aggro of 50 starts no fight, but 51
	// does. A threshold of 0 thus keeps a newly registered target, which has no aggro yet, from
	// starting one.
	if( IsEnabled( ECreatureState::CS_Fight )
		&& mAggroTargets.ContainsByPredicate( [ FightThreshold ]( const FKRCreatureAggroData& data ) { return data.Aggro > FightThreshold; } ) )
	{
		return ECreatureState::CS_Fight;
	}
	FVector AlertLocation;
	if( IsEnabled( ECreatureState::CS_Alert ) && ( GetNearestAlertTarget() || GetNearestAlertLocation( AlertLocation ) ) )
	{
		return ECreatureState::CS_Alert;
	}
	if( IsEnabled( ECreatureState::CS_Investigate ) && HasSomethingToInvestigate() )
	{
		return ECreatureState::CS_Investigate;
	}
	return IsEnabled( ECreatureState::CS_Roam ) ? ECreatureState::CS_Roam : ECreatureState::CS_Default;
}

bool AKRCreatureController::HasSomethingToInvestigate() const
{
	if( !IsValid( PerceptionComponent ) )
	{
		return false;
	}
	for( const auto& Memory : PerceptionComponent->GetPerceptualData() )
	{
		AActor* const Actor = Memory.Value.Target.Get();
		const bool IsWorthIt = Actor && Actor != mControlledCreature
			&& Memory.Value.LastSensedStimuli.ContainsByPredicate(
				[ this, Actor ]( const FAIStimulus& stimulus ) { return ShouldInvestigateStimulus( Actor, stimulus ); } );
		if( IsWorthIt )
		{
			return true;
		}
	}
	return false;
}

bool AKRCreatureController::TriggerStateUpdate( bool immediate )
{
	// A postponed update leaves only this flag. An immediate one clears an earlier request as
	// well, which loses nothing because the desired state is worked out afresh.
	mPendingStateUpdate = !immediate || MustWaitForCurrentAction();
	if( !mPendingStateUpdate )
	{
		SetCurrentCreatureState( GetDesiredCreatureState() );
	}
	return mPendingStateUpdate;
}

bool AKRCreatureController::IsCurrentActionRunning() const { return IsValid( mCurrentAction ) && mCurrentAction->IsActionExecuting(); }

bool AKRCreatureController::MustWaitForCurrentAction() const { return IsCurrentActionRunning() && !mCurrentAction->CancelsOnStateChange(); }

// ---------------------------------------------------------------------------------------------------------------------
// Changes of the state

bool AKRCreatureController::SetCurrentCreatureState( ECreatureState newState )
{
	if( newState == mCurrentBehaviorState )
	{
		return false;
	}
	if( IsValid( mControlledCreature ) && !mControlledCreature->IsCreatureStateEnabled( newState ) )
	{
		UE_LOG( LogCreature, Warning,
			TEXT( "AKRCreatureController::SetCurrentCreatureState - Trying to set creature state %u on creature %s, but it is not enabled." ),
			uint32( newState ), *mControlledCreature->GetName() );
		return false;
	}

	// This comes before the new state is stored, so listeners to the target change still see the
	// old state.
	SetCurrentTarget( nullptr );
	const ECreatureState PreviousState = mCurrentBehaviorState;
	mCurrentBehaviorState = newState;
	// What the creature fled from must not draw it back at once, so its memories go, and so does
	// the aggro towards targets it cannot see. Visible targets keep theirs.
	if( PreviousState == ECreatureState::CS_Flee )
	{
		if( IsValid( PerceptionComponent ) )
		{
			PerceptionComponent->ForgetAll();
		}
		mAggroTargets.RemoveAll( []( const FKRCreatureAggroData& data ) { return !data.IsVisible; } );
	}
	OnCreatureStateChanged( PreviousState, newState );
	mOnCreatureStateChanged.Broadcast( this, PreviousState, newState );
	return true;
}

void AKRCreatureController::OnCreatureStateChanged_Implementation( ECreatureState previousState, ECreatureState newState )
{
	if( !HasAuthority() )
	{
		return;
	}
	// Passive healing runs in the calm states. Emptying the aggressors also ends retaliation:
	// players in the retaliate mode are left alone until they are listed again.
	if( newState == ECreatureState::CS_Default || newState == ECreatureState::CS_Roam )
	{
		GetWorldTimerManager().SetTimer( mHealthRegenHandle, this, &AKRCreatureController::TickCreatureHealthRegen, HealthRegenInterval, true );
		mAggressors.Empty();
	}
	else
	{
		GetWorldTimerManager().ClearTimer( mHealthRegenHandle );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Fleeing

void AKRCreatureController::SetCreatureFleeState( bool isFleeing )
{
	if( mIsFleeing != isFleeing )
	{
		mIsFleeing = isFleeing;
		TriggerStateUpdate( false );
	}
}

// Fleeing starts at the threshold but ends only at zero stress, so the creature does not waver
// between the two: with a threshold of 50, it still flees at 20. The creature must be valid here.
void AKRCreatureController::UpdateFleeingState( float deltaTime )
{
	if( mStressLevel >= mControlledCreature->GetFleeStressThreshold() )
	{
		SetCreatureFleeState( true );
	}
	// A stunned creature can start to flee, but its stress does not fall here and its fleeing does
	// not end.
	if( mControlledCreature->IsStunned() )
	{
		return;
	}
	const float Reduction = mControlledCreature->GetStressReductionRate() * deltaTime;
	if( Reduction > SMALL_NUMBER )
	{
		ApplyStress( mStressLevel - Reduction );
		TriggerStateUpdate( false );
	}
	if( mStressLevel <= 0.f )
	{
		SetCreatureFleeState( false );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Actions

void AKRCreatureController::SetCurrentAction( UKRCreatureAction* newAction )
{
	if( mCurrentAction != newAction )
	{
		mCurrentAction = newAction;
		mOnCreatureCurrentActionChanged.Broadcast( newAction );
	}
}

void AKRCreatureController::OnActionSelectionComplete( UKRAction* selectedAction ) { mOnActionSelectionComplete.Broadcast( selectedAction ); }

void AKRCreatureController::SetCurrentTarget( AActor* newTarget )
{
	if( mCurrentTarget == newTarget )
	{
		return;
	}
	mCurrentTarget = newTarget;
	if( IsValid( Blackboard ) )
	{
		Blackboard->SetValueAsObject( KRBlackboardKey::TargetActor, newTarget );
	}
	if( newTarget )
	{
		SetFocus( newTarget, EAIFocusPriority::Gameplay );
	}
	else
	{
		ClearFocus( EAIFocusPriority::Gameplay );
	}
	mOnCreatureTargetChanged.Broadcast( this, newTarget );
}

void AKRCreatureController::TryCreatureActionInterrupt()
{
	if( mIsRunningInterrupt )
	{
		return;
	}
	const TArray<FCreatureActionInterrupt>& Interrupts = mControlledCreature->GetCreatureActionInterrupts();
	// The order of the list is the priority, since the first entry that passes is taken.
	if( const FCreatureActionInterrupt* const Interrupt = Interrupts.FindByPredicate(
			[ this ]( const FCreatureActionInterrupt& entry ) { return CanInterrupt( entry ); } ) )
	{
		StartInterrupt( *Interrupt );
	}
}

bool AKRCreatureController::CanInterrupt( const FCreatureActionInterrupt& interrupt ) const
{
	if( !CheckCurrentState( interrupt.StateInterrupt ) || !IsValid( interrupt.Action ) || !interrupt.Action->HasBeenInitialized()
		|| interrupt.Action->IsActionExecuting() )
	{
		return false;
	}
	// Each valid test must pass; an empty list passes too.
	for( const UKRCreatureInterruptTest* const Test : interrupt.Interrupts )
	{
		if( IsValid( Test ) && !Test->ExecuteTest() )
		{
			return false;
		}
	}
	float Score = 0.f;
	// SetupAction runs on the candidate even if it is then refused. The score itself is dropped,
	// as only the success of ScoreAction counts.
	return interrupt.Action->SetupAction() && interrupt.Action->ScoreAction( Score );
}

void AKRCreatureController::StartInterrupt( const FCreatureActionInterrupt& interrupt )
{
	if( IsValid( BrainComponent ) )
	{
		BrainComponent->StopLogic( TEXT( "Interrupted" ) );
	}
	// The flag, the copy and the binding must be in place before ExecuteAction, because an action
	// may finish within that call. Set afterwards, the flag would stay on and block later
	// interrupts.
	mIsRunningInterrupt = true;
	mRunningInterrupt = interrupt;
	UKRAction* const Action = mRunningInterrupt.Action;
	Action->OnActionFinished.AddUniqueDynamic( this, &AKRCreatureController::OnInterruptActionFinished );
	if( !Action->ExecuteAction() )
	{
		OnInterruptActionFinished( false ); // Nothing would start the behavior tree again.
	}
}

void AKRCreatureController::OnInterruptActionFinished_Implementation( bool success )
{
	mIsRunningInterrupt = false;
	// Unbinding keeps a later run of the same action outside an interrupt from starting the tree
	// again.
	if( IsValid( mRunningInterrupt.Action ) )
	{
		mRunningInterrupt.Action->OnActionFinished.RemoveDynamic( this, &AKRCreatureController::OnInterruptActionFinished );
	}
	// A controller that is off starts its behavior tree when it is switched on.
	if( IsValid( BrainComponent ) && GetPawn() && IsActorTickEnabled() )
	{
		BrainComponent->StartLogic();
	}
}
