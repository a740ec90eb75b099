/*
 * Ties an action to a creature, its controller and a target, and ends the run when one of them no
 * longer allows it. SetupAction picks a target while the action is idle, ExecuteAction sends it to
 * the clients and binds to the creature's events, and Tick on the authority cancels when the
 * target, the creature or its state no longer fits. Pre- and post-actions can inherit the target,
 * which the action above them pushes down the tree. InternalActionCleanup removes the bindings and
 * the controller's record of the action.
 */
#include "Creature/KRCreatureAction.h"

#include "GameFramework/CharacterMovementComponent.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureAction )

bool UKRCreatureAction::InitializeAction( AController* controller, APawn* pawn )
{
	// Once initialized, the action keeps its creature and controller, even if a later call passes
	// others.
	if( !HasBeenInitialized() )
	{
		mCreatureController = Cast<AKRCreatureController>( controller );
		mCreature = Cast<AKRCreature>( pawn );
		// The creature is required but the controller is not: a failed cast leaves it null, so the
		// other methods check it before use.
		if( !mCreature.IsValid() )
		{
			return false;
		}
		mCharacterMovement = mCreature->GetCharacterMovement();
	}
	return Super::InitializeAction( controller, pawn );
}

// ---------------------------------------------------------------------------------------------------------------------
// The target

bool UKRCreatureAction::SetupAction_Implementation()
{
	// Setting up during a run must not swap the target or clear the flag which that run still
	// depends on.
	if( !IsActionExecuting() && HasBeenInitialized() )
	{
		// An inheriting action waits for its parent to push a target down. Without a valid parent
		// it picks its own, even with mShouldInheritTarget set.
		if( !mShouldInheritTarget || !IsValid( mParentAction ) )
		{
			SetupTarget();
		}
		mReceivedStateChange = false;
	}
	return Super::SetupAction_Implementation();
}

void UKRCreatureAction::SetupTarget()
{
	// The tree sets up its actions many times before it starts one, so the clients hear of the target when the run starts.
	AActor* const Target = mCreatureController.IsValid() ? FindTarget() : nullptr;
	if( IsValid( Target ) )
	{
		// Calling the _Implementation directly keeps this on the local machine. If no target was
		// found, this is skipped and mCurrentTarget keeps its earlier value.
		NetMulticast_SetTarget_Implementation( Target );
	}
}

// The controller is dereferenced without a check, so the caller has to test it first, as
// SetupTarget does.
AActor* UKRCreatureAction::FindTarget() const
{
	const ETargetVisibilityRequirement Visibility = mTargetRequirements.VisibilityRequirement;
	const float MinimumAggro = mTargetRequirements.MinimumAggro;
	switch( mTargetRequirements.TargetType )
	{
	case ECreatureActionTargetSelectionType::None: return nullptr;
	case ECreatureActionTargetSelectionType::Closest: return mCreatureController->GetClosestTarget( Visibility, MinimumAggro );
	case ECreatureActionTargetSelectionType::Random: return mCreatureController->GetRandomTarget( Visibility, MinimumAggro );
	case ECreatureActionTargetSelectionType::RandomWeighted: return mCreatureController->GetRandomWeightedTarget( Visibility, MinimumAggro );
	case ECreatureActionTargetSelectionType::HighestAggro: return mCreatureController->GetHighestAggroTarget( Visibility, MinimumAggro );
	}
	return nullptr;
}

void UKRCreatureAction::NetMulticast_SetTarget_Implementation( AActor* target )
{
	// The target is fixed for the length of a run, which is why ExecuteAction sends it before the
	// base class starts one.
	if( IsActionExecuting() )
	{
		UE_LOG( LogAction, Warning, TEXT( "%s - %s: Cannot change target of action while it's executing. " ),
			mCreature.IsValid() ? *mCreature->GetName() : TEXT( "NULL CREATURE" ), *GetClass()->GetName() );
		return;
	}
	mCurrentTarget = target;
	// An inheriting child stores the target but does not pass it on, since its parent's walk
	// covers the actions below it.
	if( !mShouldInheritTarget || !IsValid( mParentAction ) )
	{
		PassTargetOn( *this, target );
	}
}

// Walks down through pre- and post-actions. A plain UKRAction stores no target but is still walked
// through, while a creature action that does not inherit shields itself and its whole subtree.
// With A above a plain B above an inheriting C, C gets A's target; if B were a creature action
// with its own target, neither would change.
void UKRCreatureAction::PassTargetOn( const UKRAction& action, AActor* target )
{
	for( UKRAction* const SubAction : { action.GetPreAction(), action.GetPostAction() } )
	{
		UKRCreatureAction* const CreatureAction = Cast<UKRCreatureAction>( SubAction );
		if( !IsValid( SubAction ) || ( CreatureAction && !CreatureAction->mShouldInheritTarget ) )
		{
			continue;
		}
		if( CreatureAction )
		{
			CreatureAction->mCurrentTarget = target;
		}
		PassTargetOn( *SubAction, target );
	}
}

bool UKRCreatureAction::IsValidTarget_Implementation( AActor* target ) const
{
	// An action that needs no target accepts whatever it is given, null included.
	if( !NeedsTarget() )
	{
		return true;
	}
	// This only logs. The call goes on and returns the controller's answer, or false where there
	// is no controller.
	if( !HasAuthority() )
	{
		UE_LOG( LogAction, Verbose, TEXT( "%s - %s: UKRCreatureAction::IsValidTarget cannot be called on client." ), *GetNameSafe( mCreature.Get() ),
			*GetClass()->GetName() );
	}
	return mCreatureController.IsValid() && mCreatureController->IsValidTarget( target );
}

// ---------------------------------------------------------------------------------------------------------------------
// A run

bool UKRCreatureAction::CanPerformAction_Implementation() const
{
	// The order matters: mCreature has to be known valid before IsStunned is called on it.
	if( !Super::CanPerformAction_Implementation() || !mCreature.IsValid() || mCreature->IsStunned() || ( NeedsTarget() && !mCurrentTarget.IsValid() ) )
	{
		return false;
	}
	// Without a movement component the ground can't be tested, and the action is allowed.
	return !mMustBeGrounded || !mCharacterMovement.IsValid() || mCharacterMovement->IsMovingOnGround();
}

bool UKRCreatureAction::ExecuteAction()
{
	// The flag stays up until the next setup or cleanup lowers it, so calling again before then is
	// refused too.
	if( mCancelsOnStateChange && mReceivedStateChange )
	{
		return false;
	}
	// An inheriting action sends nothing itself, because PassTargetOn already carries the target
	// to it wherever the parent's multicast arrives.
	const bool HasOwnTarget = NeedsTarget() && mCurrentTarget.IsValid() && ( !mShouldInheritTarget || !IsValid( mParentAction ) );
	if( HasOwnTarget && HasAuthority() && !IsActionExecuting() )
	{
		NetMulticast_SetTarget( mCurrentTarget.Get() );
	}
	if( !Super::ExecuteAction() )
	{
		return false;
	}
	// If the run is already over when the base call returns, binding now would leave handlers
	// behind that no cleanup of this run removes.
	if( IsActionExecuting() )
	{
		BindToCreature();
	}
	return true;
}

// The controller learns of the action when its main part starts, not when its pre-action does. A
// pre-action that is a creature action registers itself in the same way.
bool UKRCreatureAction::ExecuteMainAction()
{
	if( mCreatureController.IsValid() )
	{
		mCreatureController->SetCurrentAction( this );
		mCreatureController->SetCurrentTarget( mCurrentTarget.Get() );
	}
	return Super::ExecuteMainAction();
}

// Tick uses mCreature without a check of its own and relies on this test.
bool UKRCreatureAction::IsTickable() const { return Super::IsTickable() && mCreature.IsValid(); }

void UKRCreatureAction::Tick( float deltaTime )
{
	if( HasAuthority() )
	{
		// A target can still exist and yet no longer be acceptable to the controller, so both are
		// tested.
		const bool HasLostTarget = NeedsTarget() && ( !mCurrentTarget.IsValid() || !IsValidTarget( mCurrentTarget.Get() ) );
		const bool IsOutOfAction = !mCreature->IsAliveAndWell() || mCreature->IsSwitchedOff();
		if( HasLostTarget || IsOutOfAction || ( mCancelsOnStateChange && mReceivedStateChange ) )
		{
			// The base tick is skipped so that a cancelled action does not advance any further.
			CancelAction();
			return;
		}
	}
	Super::Tick( deltaTime );
}

void UKRCreatureAction::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	// Left set, the flag would make the next ExecuteAction refuse to start an action that cancels
	// on a state change.
	mReceivedStateChange = false;
}

void UKRCreatureAction::InternalActionCleanup( bool success )
{
	Super::InternalActionCleanup( success );
	UnbindFromCreature();
	// Another action may have registered since, and its record must not be wiped by the late
	// cleanup of this one.
	if( mCreatureController.IsValid() && mCreatureController->GetCurrentAction() == this )
	{
		mCreatureController->SetCurrentAction( nullptr );
		mCreatureController->SetCurrentTarget( nullptr );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// What ends a run early

void UKRCreatureAction::BindToCreature()
{
	if( mCreature.IsValid() )
	{
		mCreature->mOnCreatureStunnedChanged.AddUniqueDynamic( this, &UKRCreatureAction::OnCreatureStunUpdate );
		mCreature->MovementModeChangedDelegate.AddUniqueDynamic( this, &UKRCreatureAction::OnMovementModeChanged );
	}
	// Only the root of a tree listens for state changes. It hands them to its running sub-actions
	// through MarkStateChange.
	if( mCreatureController.IsValid() && !mParentAction )
	{
		mCreatureController->mOnCreatureStateChanged.AddUniqueDynamic( this, &UKRCreatureAction::OnCreatureStateChanged );
	}
}

void UKRCreatureAction::UnbindFromCreature()
{
	if( mCreature.IsValid() )
	{
		mCreature->mOnCreatureStunnedChanged.RemoveDynamic( this, &UKRCreatureAction::OnCreatureStunUpdate );
		mCreature->MovementModeChangedDelegate.RemoveDynamic( this, &UKRCreatureAction::OnMovementModeChanged );
	}
	// No test for a parent is needed here, as removing a handler that was never bound does
	// nothing.
	if( mCreatureController.IsValid() )
	{
		mCreatureController->mOnCreatureStateChanged.RemoveDynamic( this, &UKRCreatureAction::OnCreatureStateChanged );
	}
}

void UKRCreatureAction::OnCreatureStunUpdate( bool isStunned )
{
	if( isStunned )
	{
		CancelAction();
	}
}

void UKRCreatureAction::OnMovementModeChanged( ACharacter* character, EMovementMode previousMovementMode, uint8 previousCustomMode )
{
	// The test reads the current movement mode and not the arguments, so a change to falling, for
	// example, leaves the run alone.
	if( mCancelIfSubmerged && mCharacterMovement.IsValid() && mCharacterMovement->IsSwimming() )
	{
		CancelAction();
	}
}

void UKRCreatureAction::OnCreatureStateChanged( AKRCreatureController* creatureController, ECreatureState previousState, ECreatureState newState )
{
	if( !IsActionExecuting() )
	{
		return;
	}
	mReceivedStateChange = true;
	if( mCancelsOnStateChange )
	{
		CancelAction();
	}
	else
	{
		// The root tolerates the change, but a running sub-action may not: its own Tick sees the
		// flag and cancels it if mCancelsOnStateChange is set there.
		MarkStateChange( *this );
	}
}

// Follows running actions only, so an idle one also cuts off what lies below it. Plain actions
// have no flag but are walked through.
void UKRCreatureAction::MarkStateChange( const UKRAction& action )
{
	for( UKRAction* const SubAction : { action.GetPreAction(), action.GetPostAction() } )
	{
		if( !IsValid( SubAction ) || !SubAction->IsActionExecuting() )
		{
			continue;
		}
		if( UKRCreatureAction* const CreatureAction = Cast<UKRCreatureAction>( SubAction ) )
		{
			CreatureAction->mReceivedStateChange = true;
		}
		MarkStateChange( *SubAction );
	}
}
