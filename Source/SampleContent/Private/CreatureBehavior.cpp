/*
 * Drives a creature from one long-running behavior tree task. Each tick reads the controller's
 * state, and a change of state resets movement, focus and speed before anything else happens. A
 * shared wait time then spaces out the decisions, and the method for the current state picks a
 * walk, a focus or an attack. While an action executes, the tick does nothing, so the action has
 * full control of the creature until it ends or the task is aborted.
 */
#include "CreatureBehavior.h"

#include "AI/KRAction.h"
#include "BehaviorTree/BehaviorTreeComponent.h"
#include "BehaviorTree/BlackboardComponent.h"
#include "Components/SplineComponent.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureSpawner.h"
#include "KRConstants.h"
#include "NavigationSystem.h"
#include "Rendering/KRSplinePath.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( CreatureBehavior )

/** How far a creature walks along its path at a time, and how far it runs from a threat. */
static constexpr float PathStep = 800.f;
static constexpr float FleeDistance = 2500.f;

/** The seconds between two decisions in a fight, and after a walk that was not possible. */
static constexpr float FightInterval = 0.25f;
static constexpr float RetryInterval = 1.f;

// Leaves the task in progress, since the work is done in TickTask.
EBTNodeResult::Type UCreatureBehavior::ExecuteTask( UBehaviorTreeComponent& ownerComp, uint8* nodeMemory ) { return EBTNodeResult::InProgress; }

EBTNodeResult::Type UCreatureBehavior::AbortTask( UBehaviorTreeComponent& ownerComp, uint8* nodeMemory )
{
	// A running action would otherwise go on after the tree has moved to another task.
	if( mAction && mAction->IsActionExecuting() )
	{
		mAction->CancelAction();
	}
	if( AAIController* const Controller = ownerComp.GetAIOwner() )
	{
		Controller->StopMovement();
	}
	return EBTNodeResult::Aborted;
}

void UCreatureBehavior::TickTask( UBehaviorTreeComponent& ownerComp, uint8* nodeMemory, float deltaSeconds )
{
	AKRCreatureController* const Controller = Cast<AKRCreatureController>( ownerComp.GetAIOwner() );
	// A change of state during an action is noticed only after the action has ended, because this
	// return comes before the state is compared.
	if( !Controller || !Controller->GetControlledCreature() || ( mAction && mAction->IsActionExecuting() ) )
	{
		return;
	}
	if( const ECreatureState State = Controller->GetCurrentCreatureState(); State != mState )
	{
		EnterState( *Controller, State );
	}
	// The wait also runs down during a walk, so after a walk longer than the wait the next one
	// starts at once.
	mWaitTime -= deltaSeconds;
	if( mWaitTime > 0.f )
	{
		return;
	}
	// Fighting and looking go on while the creature walks, so a chase can turn into an attack. The
	// other states let the current walk finish before they choose a new one.
	if( mState == ECreatureState::CS_Fight )
	{
		Fight( *Controller );
	}
	else if( mState == ECreatureState::CS_Alert )
	{
		LookAtAlert( *Controller );
	}
	else if( !Controller->IsFollowingAPath() )
	{
		switch( mState )
		{
		case ECreatureState::CS_Flee: Flee( *Controller ); break;
		case ECreatureState::CS_Investigate: Investigate( *Controller ); break;
		default: Roam( *Controller ); break;
		}
	}
}

void UCreatureBehavior::EnterState( AKRCreatureController& controller, ECreatureState state )
{
	mState = state;
	// Lets the new state act in the same tick instead of sitting out the wait of the old one.
	mWaitTime = 0.f;
	// A path left over from the old state would hold back fleeing or investigating until its end,
	// as TickTask waits for it.
	controller.StopMovement();
	// Drops the focus that LookAtAlert may have set, so that the creature does not keep facing it.
	controller.ClearFocus( EAIFocusPriority::Gameplay );
	const bool IsInHurry = state == ECreatureState::CS_Flee || state == ECreatureState::CS_Fight;
	controller.GetControlledCreature()->SetMoveSpeed( IsInHurry ? EMoveSpeed::MS_Sprint : EMoveSpeed::MS_Walk );
}

// ---------------------------------------------------------------------------------------------------------------------
// What the creature does in its states

void UCreatureBehavior::Roam( AKRCreatureController& controller )
{
	const AKRCreature& Creature = *controller.GetControlledCreature();
	const UBlackboardComponent* const Blackboard = controller.GetBlackboardComponent();
	const AKRSplinePath* const Path = Blackboard ? Cast<AKRSplinePath>( Blackboard->GetValueAsObject( KRBlackboardKey::Spline ) ) : nullptr;

	FVector Destination;
	bool HasDestination = false;
	if( Path )
	{
		const USplineComponent& Spline = *Path->mSpline;
		const float Distance = Spline.FindDistanceClosestToWorldLocation( Creature.GetActorLocation() ) + PathStep;
		// The remainder carries the walk past the end of the spline back to its start: on a length
		// of 3000, a creature at 2600 aims for 3400, which becomes 400.
		Destination = Spline.GetLocationAtDistanceAlongSpline( FMath::Fmod( Distance, Spline.GetSplineLength() ), ESplineCoordinateSpace::World );
		HasDestination = true;
	}
	else if( Blackboard )
	{
		const AActor* const Spawner = Cast<AActor>( Blackboard->GetValueAsObject( KRBlackboardKey::Spawner ) );
		// Without a spawner the creature roams around the place where it stands.
		const FVector Home = Spawner ? Spawner->GetActorLocation() : Creature.GetActorLocation();
		HasDestination = UNavigationSystemV1::K2_GetRandomReachablePointInRadius(
			&controller, Home, Destination, Blackboard->GetValueAsFloat( KRBlackboardKey::MaxRoamingDistance ), Creature.GetCreatureNavData() );
	}

	const bool IsWalking = HasDestination && controller.MoveToLocation( Destination ) != EPathFollowingRequestResult::Failed;
	// A failed walk is tried again after one second rather than in every tick.
	mWaitTime = IsWalking ? Creature.GetRandomRoamingWaitTime() : RetryInterval;
}

void UCreatureBehavior::LookAtAlert( AKRCreatureController& controller )
{
	FVector Location;
	// An actor is preferred to a mere location, since the focus then follows it as it moves. With
	// neither, the focus stays as it was.
	if( AActor* const Target = controller.GetNearestAlertTarget() )
	{
		controller.SetFocus( Target );
	}
	else if( controller.GetNearestAlertLocation( Location ) )
	{
		controller.SetFocalPoint( Location );
	}
	mWaitTime = RetryInterval;
}

void UCreatureBehavior::Investigate( AKRCreatureController& controller )
{
	FVector Location;
	if( controller.GetStimulusLocationToInvestigate( Location ) )
	{
		controller.MoveToLocation( Location );
	}
	mWaitTime = RetryInterval;
}

// Tries six random reachable places and runs to the one whose nearest danger is farthest away.
void UCreatureBehavior::Flee( AKRCreatureController& controller )
{
	const AKRCreature& Creature = *controller.GetControlledCreature();
	const TArray<FVector> Threats = controller.GetKnownThreatLocations();
	FVector Best = Creature.GetActorLocation();
	// Below any real distance, so the first place found is accepted, and a value still negative
	// after the loop means that none was found.
	double BestDistance = -1.0;
	for( int32 Try = 0; Try < 6; ++Try )
	{
		FVector Place;
		if( UNavigationSystemV1::K2_GetRandomReachablePointInRadius(
				&controller, Creature.GetActorLocation(), Place, FleeDistance, Creature.GetCreatureNavData() ) )
		{
			// Starting from the creature's own distance favours long runs and gives a usable score
			// without known threats. A place 2000 away, with threats 1500 and 900 from it, scores
			// 900.
			double Distance = FVector::Dist( Place, Creature.GetActorLocation() );
			for( const FVector& Threat : Threats )
			{
				Distance = FMath::Min( Distance, FVector::Dist( Place, Threat ) );
			}
			if( Distance > BestDistance )
			{
				Best = Place;
				BestDistance = Distance;
			}
		}
	}
	// After a successful start the wait stays at zero or below, so the next run is chosen as soon
	// as this path ends.
	if( BestDistance < 0.0 || controller.MoveToLocation( Best ) == EPathFollowingRequestResult::Failed )
	{
		mWaitTime = RetryInterval;
	}
}

void UCreatureBehavior::Fight( AKRCreatureController& controller )
{
	mWaitTime = FightInterval;
	AActor* const Target = controller.GetHighestAggroTarget( ETargetVisibilityRequirement::TVR_None, 0.f );
	// Must come before the actions are scored, because UTargetDistanceScorer can fall back on the
	// controller's current target.
	controller.SetCurrentTarget( Target );
	// The order matters: an attack is tried first, and a walk is requested only if none starts and
	// no path is being followed already.
	if( Target && !StartBestAction( controller ) && !controller.IsFollowingAPath() && controller.MoveToActor( Target ) == EPathFollowingRequestResult::Failed )
	{
		mWaitTime = RetryInterval;
	}
}

bool UCreatureBehavior::StartBestAction( AKRCreatureController& controller )
{
	UKRAction* Best = nullptr;
	float BestScore = 0.f;
	for( UKRAction* const Action : controller.GetControlledCreature()->GetAvailableActionsForState( mState ) )
	{
		float Score = 0.f;
		// The test for no best action yet lets a first score of zero or less win. On equal scores
		// the earlier action stays. Setup comes before scoring and is skipped for actions in
		// cooldown.
		if( IsValid( Action ) && !Action->IsInCooldown() && Action->SetupAction() && Action->ScoreAction( Score ) && ( !Best || Score > BestScore ) )
		{
			Best = Action;
			BestScore = Score;
		}
	}
	if( !Best )
	{
		return false;
	}
	controller.OnActionSelectionComplete( Best );
	controller.StopMovement();
	// Stored before execution, since TickTask and AbortTask use it to find the running action.
	mAction = Best;
	return Best->ExecuteAction();
}
