/*
 * Runs an action for a pawn in phases: an optional pre-action, the main action and an optional
 * post-action, with recovery times after the main phase and at the end. InitializeAction comes
 * first, and SetupAction before each run that is to include the pre-action; ExecuteAction then
 * starts the run on the server. The sub-actions are actions themselves, and their parent follows
 * them through OnActionFinished. FinishAction and CancelAction both lead to EndRun, which starts
 * the cooldown and tells the listeners. SetActionState shares running and terminal states with
 * clients by multicast.
 */
#include "AI/KRAction.h"

#include "AI/KRActionScorer.h"
#include "AI/KRActionTest.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "KRLogCategories.h"
#include "Replication/KRSubObjectCalls.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAction )

// A draw of 0.25 between 2 and 6 gives 3. If max is below min, the result still lies between the
// two.
static float DrawBetween( float min, float max ) { return min + FMath::FRand() * ( max - min ); }
/** Draws from a range whose upper end only counts if it is greater than the lower one. */
static float DrawFromOptionalRange( float min, float max ) { return max > min ? DrawBetween( min, max ) : min; }

// ---------------------------------------------------------------------------------------------------------------------
// The object

UWorld* UKRAction::GetWorld() const { return !HasAnyFlags( RF_ClassDefaultObject ) && GetOuter() ? GetOuter()->GetWorld() : nullptr; }

// Unbinds from the sub-actions and, while a world can be reached, clears the timers.
// OnActionFinished is not broadcast for this end.
void UKRAction::BeginDestroy()
{
	InternalActionCleanup( false );
	Super::BeginDestroy();
}

// The outer decides where a call runs, because the action has no network role of its own.
int32 UKRAction::GetFunctionCallspace( UFunction* function, FFrame* stack )
{
	return GetOuter() ? GetOuter()->GetFunctionCallspace( function, stack ) : int32( FunctionCallspace::Local );
}

bool UKRAction::CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack )
{
	return HasBeenInitialized() && KRSubObjectCalls::Send( mPawn.Get(), this, function, parameters, outParms, stack );
}

FString UKRAction::GetStateName( EKRActionState state ) { return StaticEnum<EKRActionState>()->GetNameStringByValue( static_cast<int64>( state ) ); }

FString UKRAction::GetActionLabel() const { return mActionDescription.IsEmpty() ? GetClass()->GetName() : mActionDescription; }

bool UKRAction::HasAuthority() const { return mPawn.IsValid() && mPawn->HasAuthority(); }

// ---------------------------------------------------------------------------------------------------------------------
// Before a run

bool UKRAction::InitializeAction( AController* controller, APawn* pawn )
{
	if( HasBeenInitialized() )
	{
		UE_LOG( LogAction, Warning, TEXT( "Server: %s - Action already initialized." ), *GetName() );
		return true;
	}
	mPawn = pawn;
	mController = controller;
	// Clients do not have the controllers of other players' and creatures' pawns, so only the
	// authority insists on one.
	if( !IsValid( pawn ) || ( !IsValid( controller ) && pawn->HasAuthority() ) )
	{
		UE_LOG( LogAction, Error, TEXT( "Server: %s - Failed to Initialize Action - Pawn or Controller is invalid." ), *GetName() );
		return false;
	}

	for( UKRActionScorer* const Scorer : mActionScorers )
	{
		if( IsValid( Scorer ) )
		{
			Scorer->Initialize_Native( this );
		}
	}

	// A missing sub-action is no failure. If the post-action fails, the pre-action is still
	// initialized, because &= evaluates its right side in any case.
	bool AreSubActionsReady = true;
	for( UKRAction* const SubAction : { mPostAction.Get(), mPreAction.Get() } )
	{
		if( IsValid( SubAction ) )
		{
			// Set first, so that the sub-action knows its parent during its own initialization.
			SubAction->mParentAction = this;
			AreSubActionsReady &= SubAction->InitializeAction( controller, pawn );
		}
	}
	if( !AreSubActionsReady )
	{
		return false;
	}

	for( UKRActionTest* const Test : mActionInterrupts )
	{
		if( IsValid( Test ) )
		{
			Test->Initialize( pawn, controller, this );
		}
		else
		{
			UE_LOG( LogAction, Error, TEXT( "%s - %s has an empty entry in its list of interrupts." ), *pawn->GetName(), *GetActionLabel() );
		}
	}
	SetActionState( EKRActionState::EAS_Initialized );
	return true;
}

bool UKRAction::SetupAction_Implementation()
{
	if( IsActionExecuting() || !HasBeenInitialized() )
	{
		UE_LOG( LogAction, Error, TEXT( "Setup happened in inappropriate action state: %s" ), *GetStateName( mActionState ) );
		return false;
	}
	// Both are set up before the results are combined, so a failing post-action does not skip the
	// pre-action.
	const bool IsPostActionReady = !IsValid( mPostAction ) || mPostAction->SetupAction();
	const bool IsPreActionReady = !IsValid( mPreAction ) || mPreAction->SetupAction();
	if( IsPostActionReady && IsPreActionReady )
	{
		SetActionState( EKRActionState::EAS_Setup );
	}
	return mActionState == EKRActionState::EAS_Setup;
}

// Adds up the scorers, each of which can veto: 2 and 3 give 5, but one that returns false makes
// the whole action fail. Without scorers the action passes with 0.
bool UKRAction::ScoreAction_Implementation( float& out_score )
{
	out_score = 0.f;
	if( !CanPerformAction() )
	{
		return false;
	}
	for( const UKRActionScorer* const Scorer : mActionScorers )
	{
		if( IsValid( Scorer ) )
		{
			float Score = 0.f;
			if( !Scorer->GetScore( Score ) )
			{
				return false;
			}
			out_score += Score;
		}
	}
	return true;
}

bool UKRAction::CanPerformAction_Implementation() const { return !IsInCooldown(); }

// ---------------------------------------------------------------------------------------------------------------------
// Cooldown

bool UKRAction::IsInCooldown() const
{
	// A run, and the recovery after it, count as cooldown, so that the action is neither scored
	// nor started a second time.
	if( IsActionExecuting() || mIsAwaitingFinish )
	{
		return true;
	}
	const UWorld* const World = GetWorld();
	// With a finish at 100 s and a drawn cooldown of 5 s, this is true until 105 s. A negative
	// finish time means no cooldown.
	return World && mActionLastFinishTime >= 0.f && mCurrentActionCooldown > 0.f
		&& mActionLastFinishTime + mCurrentActionCooldown > static_cast<float>( World->GetTimeSeconds() );
}

// Looks at the last finish only, so unlike IsInCooldown it can say 0 while the action is running.
// Without a world it returns -1.
float UKRAction::GetRemainingCooldown() const
{
	const UWorld* const World = GetWorld();
	if( !World )
	{
		return -1.f;
	}
	return FMath::Clamp( mActionLastFinishTime + mCurrentActionCooldown - static_cast<float>( World->GetTimeSeconds() ), 0.f, mCurrentActionCooldown );
}

// Draws the cooldown once per finish, so that later queries compare with a fixed length instead of
// a new random one.
void UKRAction::SetActionLastFinishTime( float time )
{
	mActionLastFinishTime = time;
	DrawCooldown();
}

void UKRAction::DrawCooldown() { mCurrentActionCooldown = DrawFromOptionalRange( mActionCooldown, mActionCooldownMax ); }

// ---------------------------------------------------------------------------------------------------------------------
// The start of a run

bool UKRAction::ExecuteAction()
{
	if( IsActionExecuting() )
	{
		UE_LOG( LogAction, Warning, TEXT( "%s is already executing. Aborting. Current state: %s" ), *GetName(), *GetStateName( mActionState ) );
		return false;
	}
	if( !HasBeenInitialized() )
	{
		UE_LOG( LogAction, Error, TEXT( "%s: Trying to execute action pre-initializion. Please initialize the action first. Aborting." ), *GetName() );
		return false;
	}
	if( !CanPerformAction() )
	{
		UE_LOG( LogAction, Warning,
			TEXT( "%s: Trying to execute an action that is not performable or that is not in the right state or is in cooldown. Current state: %s" ),
			*GetName(), *GetStateName( mActionState ) );
		return false;
	}
	if( !HasAuthority() )
	{
		UE_LOG( LogAction, Error, TEXT( "%s: Actions cannot be run from the client." ), *GetName() );
		return false;
	}
	// True means that the run was started. It may be over already, if PerformAction has finished
	// it within this call.
	return IsValid( mPreAction ) ? ExecutePreAction() : ExecuteMainAction();
}

bool UKRAction::ExecutePreAction()
{
	float Score = 0.f;
	// A pre-action that cannot run is skipped, and the main action starts without it. The last
	// check catches one that ended within ExecuteAction: its broadcast has passed before the
	// binding below, so waiting for it would never end.
	if( IsValid( mPreAction ) && mActionState == EKRActionState::EAS_Setup && mPreAction->CanPerformAction() && mPreAction->ScoreAction( Score )
		&& mPreAction->ExecuteAction() && mPreAction->IsActionExecuting() )
	{
		SetActionState( EKRActionState::EAS_RunningPreAction );
		mPreAction->OnActionFinished.AddUniqueDynamic( this, &UKRAction::OnPreActionFinished );
		return true;
	}
	return ExecuteMainAction();
}

void UKRAction::OnPreActionFinished( bool success )
{
	mPreAction->OnActionFinished.RemoveDynamic( this, &UKRAction::OnPreActionFinished );
	if( success )
	{
		ExecuteMainAction();
	}
	else
	{
		// Unlike a pre-action that could not start, one that fails ends the whole run.
		CancelAction();
	}
}

bool UKRAction::ExecuteMainAction()
{
	const UWorld* const World = GetWorld();
	if( !World )
	{
		return false;
	}
	mHasMainPhaseEnded = false;
	SetActionState( EKRActionState::EAS_RunningMainAction );
	mActionLastExecuteTime = static_cast<float>( World->GetTimeSeconds() );
	// The limit comes before the delay and includes it: a limit of 5 s with a delay of 2 s leaves
	// 3 s for the work. It must also exist before PerformAction, which may finish the run at once
	// and so clear it.
	StartTimeLimit();
	DelayOrPerformAction();
	return true;
}

void UKRAction::StartTimeLimit()
{
	const float Min = FMath::Max( mActionDuration.Min, 0.f );
	const float Max = FMath::Max( mActionDuration.Max, 0.f );
	if( Min <= SMALL_NUMBER && Max <= SMALL_NUMBER )
	{
		return;
	}
	// The draw uses the raw values and is then raised to Min. With a Min of 4 and a Max of 0, the
	// result is therefore 4; with -1 and 5, negative draws become 0.
	mCurrentActionDuration = FMath::Max( DrawBetween( mActionDuration.Min, mActionDuration.Max ), Min );

	FTimerManager& Timers = GetWorld()->GetTimerManager();
	Timers.ClearTimer( mActionTimeoutTimerHandle );
	// SetTimer clears a timer when its rate is 0, so a limit of 0 has to be a call on the next
	// tick.
	if( mCurrentActionDuration <= SMALL_NUMBER )
	{
		mActionTimeoutTimerHandle = Timers.SetTimerForNextTick( this, &UKRAction::OnTimeout );
	}
	else
	{
		Timers.SetTimer( mActionTimeoutTimerHandle, this, &UKRAction::OnTimeout, mCurrentActionDuration );
	}
}

// Whether running out of time counts as success is a setting of the action.
void UKRAction::OnTimeout() { FinishAction( mActionDurationFinishResult ); }

void UKRAction::DelayOrPerformAction()
{
	// Only a Max above 0 enables the delay. A draw of 0 or less performs the action immediately.
	const float Delay = mActionStartDelay.Max > 0.f ? DrawBetween( mActionStartDelay.Min, mActionStartDelay.Max ) : 0.f;
	if( Delay > 0.f )
	{
		GetWorld()->GetTimerManager().SetTimer( mActionStartDelayHandle, this, &UKRAction::PerformAction, Delay );
	}
	else
	{
		PerformAction();
	}
}

void UKRAction::PerformAction_Implementation() {}

// ---------------------------------------------------------------------------------------------------------------------
// The end of a run

void UKRAction::FinishAction( bool success )
{
	// During the recovery time before the post-action, the main phase has been finished already.
	const bool IsInMainPhase = mActionState == EKRActionState::EAS_RunningMainAction;
	if( !IsValid( this ) || !HasAuthority() || !GetWorld() || !IsActionExecuting() || ( IsInMainPhase && mHasMainPhaseEnded ) )
	{
		return;
	}

	const float RecoveryTime = DrawRecoveryTime();
	ClearMainPhaseTimers();
	if( IsInMainPhase )
	{
		// Set before CleanupAction, so that a call of FinishAction from there returns at once
		// instead of ending the phase twice.
		mHasMainPhaseEnded = true;
		CleanupAction( success );
		if( !IsBetweenMainAndPostPhase() )
		{
			return; // Content has cancelled the run in CleanupAction.
		}
		// With a post-action, the success of the main phase reaches CleanupAction only; the result
		// of the run then depends on the post-action.
		if( IsValid( mPostAction ) )
		{
			if( RecoveryTime > 0.f )
			{
				// The state remains that of the main action while this timer runs, so the run
				// still counts as executing and can be cancelled.
				GetWorld()->GetTimerManager().SetTimer( mActionRecoveryTimerHandle, this, &UKRAction::StartPostAction, RecoveryTime );
			}
			else
			{
				StartPostAction();
			}
			return;
		}
	}
	else
	{
		StopSubAction();
	}
	// Each call draws its own recovery time, so an action with a post-action can recover both
	// before and after that.
	EndAfterRecovery( success, RecoveryTime );
}

void UKRAction::StopSubAction()
{
	// The binding goes first, so that the end of the sub-action does not continue this run.
	UKRAction* SubAction = nullptr;
	if( mActionState == EKRActionState::EAS_RunningPreAction && IsValid( mPreAction ) )
	{
		SubAction = mPreAction;
		SubAction->OnActionFinished.RemoveDynamic( this, &UKRAction::OnPreActionFinished );
	}
	else if( mActionState == EKRActionState::EAS_RunningPostAction && IsValid( mPostAction ) )
	{
		SubAction = mPostAction;
		SubAction->OnActionFinished.RemoveDynamic( this, &UKRAction::FinishAction );
	}
	if( SubAction )
	{
		// Returns at once if the sub-action is no longer executing, as when its own end has led
		// here.
		SubAction->CancelAction();
	}
}

void UKRAction::StartPostAction()
{
	// A post-action that cannot start is not skipped like a pre-action: the run ends as cancelled,
	// even after a successful main phase.
	if( !ExecutePostAction() )
	{
		CancelAction();
	}
}

bool UKRAction::ExecutePostAction()
{
	float Score = 0.f;
	if( !IsValid( mPostAction ) || !IsBetweenMainAndPostPhase() || !mPostAction->ScoreAction( Score ) )
	{
		return false;
	}
	const bool HasStarted = mPostAction->ExecuteAction();
	if( !IsBetweenMainAndPostPhase() )
	{
		mPostAction->CancelAction(); // The start of the post-action has led to the end of this run.
		return true;
	}
	// Must precede FinishAction below, which would return early while the state is still that of a
	// main phase that has ended.
	SetActionState( EKRActionState::EAS_RunningPostAction );
	if( !HasStarted )
	{
		return false;
	}
	// A post-action that ended within ExecuteAction has already broadcast, so nobody would call
	// FinishAction later.
	if( mPostAction->IsActionExecuting() )
	{
		mPostAction->OnActionFinished.AddUniqueDynamic( this, &UKRAction::FinishAction );
	}
	else
	{
		FinishAction( true );
	}
	return true;
}

void UKRAction::EndAfterRecovery( bool success, float recoveryTime )
{
	// The terminal state no longer counts as executing. Without this flag, a new run could start
	// during the recovery.
	mIsAwaitingFinish = true;
	SetActionState( success ? EKRActionState::EAS_Finished : EKRActionState::EAS_Failed );
	if( recoveryTime > 0.f )
	{
		FTimerDelegate End = FTimerDelegate::CreateUObject( this, &UKRAction::EndRun, success );
		GetWorld()->GetTimerManager().SetTimer( mActionRecoveryTimerHandle, End, recoveryTime );
	}
	else
	{
		EndRun( success );
	}
}

void UKRAction::EndRun( bool success )
{
	// The cooldown starts here, after the recovery: a main phase that ends at 10 s, with 2 s of
	// recovery and 5 s of cooldown, frees the action at 17 s. The broadcast comes last, so that
	// listeners find the run completely closed.
	InternalActionCleanup( success );
	mIsAwaitingFinish = false;
	OnActionFinished.Broadcast( success );
}

void UKRAction::CancelAction_Implementation()
{
	if( !IsActionExecuting() || !HasAuthority() )
	{
		return;
	}
	ClearMainPhaseTimers();
	// Has to happen before the state changes, because StopSubAction reads from the state which
	// sub-action is running.
	StopSubAction();
	mIsAwaitingFinish = true;
	SetActionState( EKRActionState::EAS_Cancelled );
	CleanupAction( false );
	EndRun( false );
}

void UKRAction::CleanupAction_Implementation( bool success ) {}

void UKRAction::InternalActionCleanup( bool success )
{
	mCurrentActionDuration = 0.f;
	if( mPreAction )
	{
		mPreAction->OnActionFinished.RemoveDynamic( this, &UKRAction::OnPreActionFinished );
	}
	if( mPostAction )
	{
		mPostAction->OnActionFinished.RemoveDynamic( this, &UKRAction::FinishAction );
	}
	// During destruction the world may be gone, and ClearMainPhaseTimers needs one.
	if( const UWorld* const World = GetWorld() )
	{
		ClearMainPhaseTimers();
		World->GetTimerManager().ClearTimer( mActionRecoveryTimerHandle );
		SetActionLastFinishTime( static_cast<float>( World->GetTimeSeconds() ) );
	}
}

void UKRAction::ClearMainPhaseTimers()
{
	FTimerManager& Timers = GetWorld()->GetTimerManager();
	Timers.ClearTimer( mActionTimeoutTimerHandle );
	Timers.ClearTimer( mActionStartDelayHandle );
}

float UKRAction::DrawRecoveryTime() const { return DrawFromOptionalRange( mActionRecoveryTime, mActionRecoveryTimeMax ); }

// ---------------------------------------------------------------------------------------------------------------------
// Ticking

bool UKRAction::IsTickable() const { return IsValid( this ) && mIsActionTickable && IsValid( GetOuter() ) && IsActionExecuting(); }

bool UKRAction::IsTickableWhenPaused() const { return IsTickable() && mIsActionTickableWhenPaused; }

bool UKRAction::IsTickableInEditor() const { return IsTickable() && mIsActionTickableInEditor; }

void UKRAction::Tick( float deltaTime )
{
	// Interrupts are tested in the pre- and post-phase too. The first that is true cancels the
	// run, and this tick does no more work.
	if( HasAuthority() )
	{
		for( const UKRActionTest* const Test : mActionInterrupts )
		{
			if( IsValid( Test ) && Test->ExecuteTest() )
			{
				CancelAction();
				return;
			}
		}
	}
	if( mActionState == EKRActionState::EAS_RunningMainAction )
	{
		ActionTick( deltaTime );
	}
}

void UKRAction::ActionTick_Implementation( float deltaTime ) {}

// ---------------------------------------------------------------------------------------------------------------------
// The state

void UKRAction::SetActionState( EKRActionState newState )
{
	if( newState == mActionState )
	{
		return;
	}
	if( IsExecutingState( newState ) || IsTerminalState( newState ) )
	{
		// On the server a multicast also runs locally and at once, so mActionState has its new
		// value when this returns. The steps that follow a state change rely on that.
		Multicast_RepActionState( newState );
	}
	else
	{
		mActionState = newState;
	}
}

void UKRAction::Multicast_RepActionState_Implementation( EKRActionState newState )
{
	mActionState = newState;
	// The server calls CleanupAction from FinishAction or CancelAction. Clients do it here, and
	// thus, if there is a post-action, only at the end of the whole run.
	if( !HasAuthority() && IsTerminalState( newState ) )
	{
		CleanupAction( newState == EKRActionState::EAS_Finished );
	}
}
