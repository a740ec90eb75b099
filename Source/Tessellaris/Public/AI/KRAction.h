#pragma once

#include "Engine/TimerHandle.h"
#include "Math/Interval.h"
#include "Tickable.h"
#include "UObject/ScriptDelegates.h"
#include "KRAction.generated.h"

class AController;
class APawn;
class UKRActionScorer;
class UKRActionTest;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FActionFinished, bool, success );

/** Where an action stands in its run. The last three states end a run. */
UENUM( BlueprintType )
enum class EKRActionState : uint8
{
	EAS_Uninitialized,
	EAS_Initialized,
	EAS_Setup,
	EAS_RunningPreAction,
	EAS_RunningMainAction,
	EAS_RunningPostAction,
	EAS_Cancelled,
	EAS_Finished,
	EAS_Failed,
};

/**
 * Something that the pawn of an AI does, such as an attack or a jump.
 *
 * A pawn's content holds its actions as instanced objects, so server and clients have the same ones under the same names. The server runs them: it
 * calls InitializeAction once, and then SetupAction, ScoreAction and ExecuteAction for each run. A run may have a pre-action before its main phase and a
 * post-action after it, and ends with exactly one broadcast of OnActionFinished. Clients receive the changes of state.
 */
UCLASS( Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRAction : public UObject, public FTickableGameObject
{
	GENERATED_BODY()

public:
	// UObject
	UWorld* GetWorld() const override;
	void BeginDestroy() override;
	int32 GetFunctionCallspace( UFunction* function, FFrame* stack ) override;
	bool CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack ) override;
	bool IsSupportedForNetworking() const override { return true; }
	bool IsNameStableForNetworking() const override { return true; }

	// FTickableGameObject
	/** Ends the run if an interrupt test is true, and otherwise calls ActionTick in the main phase. */
	void Tick( float deltaTime ) override;
	bool IsTickable() const override;
	bool IsTickableWhenPaused() const override;
	bool IsTickableInEditor() const override;
	TStatId GetStatId() const override { RETURN_QUICK_DECLARE_CYCLE_STAT( UKRAction, STATGROUP_Tickables ); }
	ETickableTickType GetTickableTickType() const override { return mIsActionTickable ? ETickableTickType::Conditional : ETickableTickType::Never; }
	UWorld* GetTickableGameObjectWorld() const override { return GetWorld(); }

	// --- For whoever runs the action ---

	/**
	 * Binds the action, its pre-action, its post-action, scorers and tests to a pawn and its controller. A client has no controller to give. Returns false
	 * if the pawn or, on the server, the controller is invalid.
	 */
	virtual bool InitializeAction( AController* controller, APawn* pawn );
	/** Prepares the next run. Only a run that was prepared has a pre-phase. Returns false, without an effect, while the action is executing. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Action" )
	bool SetupAction();
	/** Sums the scores of the scorers. Returns false if the action cannot be performed, or if a scorer fails. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Action" )
	bool ScoreAction( float& out_score );
	/** Returns false while the action is executing or in its cooldown. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Action" )
	bool CanPerformAction() const;
	/** Starts a run. Returns false if it did not start; OnActionFinished is not broadcast then. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Action" )
	virtual bool ExecuteAction();
	/** Ends the main phase, and with it the run after the recovery time and the post-action. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Action" )
	void FinishAction( bool success );
	/** Ends the run at once, without success. Server only. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Action" )
	void CancelAction();

	/** Broadcast on the server when a run has ended. */
	UPROPERTY( BlueprintAssignable, Category = "Action" )
	FActionFinished OnActionFinished;

	// --- Events for content ---

	/** Called when the main phase starts, after the start delay. */
	UFUNCTION( BlueprintNativeEvent, Category = "Action" )
	void PerformAction();
	/** Called in every frame of the main phase. */
	UFUNCTION( BlueprintNativeEvent, Category = "Action" )
	void ActionTick( float deltaTime );
	/** Called on the server when the main phase ends and when the run is cancelled, and on clients when the run has ended. */
	UFUNCTION( BlueprintNativeEvent, Category = "Action" )
	void CleanupAction( bool success );

	// --- Queries. All times are world times in seconds ---

	/** Returns true from the start of a run until the cooldown after it is over. */
	UFUNCTION( BlueprintPure, Category = "Action" )
	bool IsInCooldown() const;
	/** Returns -1 without a world. */
	UFUNCTION( BlueprintPure, Category = "Action" )
	float GetRemainingCooldown() const;
	UFUNCTION( BlueprintPure, Category = "Action" )
	bool HasAuthority() const;
	UFUNCTION( BlueprintPure, Category = "Action" )
	bool HasBeenInitialized() const { return mActionState != EKRActionState::EAS_Uninitialized; }
	/** Returns whether the action is in its pre-phase, its main phase or its post-phase. */
	UFUNCTION( BlueprintPure, Category = "Action" )
	bool IsActionExecuting() const { return IsExecutingState( mActionState ); }
	UFUNCTION( BlueprintPure, Category = "Action" )
	EKRActionState GetActionState() const { return mActionState; }
	UFUNCTION( BlueprintPure, Category = "Action" )
	FString GetActionDescription() const { return mActionDescription; }
	/** Returns the description or, without one, the name of the class. */
	FString GetActionLabel() const;
	UFUNCTION( BlueprintPure, Category = "Action" )
	float GetActionCooldown() const { return mActionCooldown; }
	UFUNCTION( BlueprintPure, Category = "Action" )
	float GetActionCooldownMax() const { return mActionCooldownMax; }
	UFUNCTION( BlueprintPure, Category = "Action" )
	float GetActionLastExecuteTime() const { return mActionLastExecuteTime; }
	UFUNCTION( BlueprintPure, Category = "Action" )
	float GetActionLastFinishTime() const { return mActionLastFinishTime; }
	UFUNCTION( BlueprintPure, Category = "Action" )
	APawn* GetPawn() const { return mPawn.Get(); }
	UFUNCTION( BlueprintPure, Category = "Action" )
	AController* GetController() const { return mController.Get(); }
	UFUNCTION( BlueprintPure, Category = "Action" )
	UKRAction* GetPreAction() const { return mPreAction; }
	UFUNCTION( BlueprintPure, Category = "Action" )
	UKRAction* GetPostAction() const { return mPostAction; }
	/** Returns the action whose pre-action or post-action this is, or null. */
	UFUNCTION( BlueprintPure, Category = "Action" )
	UKRAction* GetParentAction() const { return mParentAction; }

	/** Starts a new cooldown that counts from the given time. */
	UFUNCTION( BlueprintCallable, Category = "Action" )
	void SetActionLastFinishTime( float time );
	UFUNCTION( BlueprintCallable, Category = "Action" )
	void SetActionLastExecuteTime( float time ) { mActionLastExecuteTime = time; }

protected:
	virtual bool ExecutePreAction();
	virtual bool ExecuteMainAction();
	/** Returns false if the post-action cannot run. */
	virtual bool ExecutePostAction();
	/** Clears the timers and bindings of the run, and starts the cooldown. Called before OnActionFinished is broadcast. */
	virtual void InternalActionCleanup( bool success );

	/** Returns whether the main phase runs and FinishAction has not been called for it. Server only. */
	bool IsInMainPhase() const { return mActionState == EKRActionState::EAS_RunningMainAction && !mHasMainPhaseEnded; }

	/** Sets the state on this machine or, from the start of a run to its end, on all machines. */
	void SetActionState( EKRActionState newState );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_RepActionState( EKRActionState newState );

	UFUNCTION()
	void OnPreActionFinished( bool success );

	static bool IsExecutingState( EKRActionState state )
	{
		return state == EKRActionState::EAS_RunningPreAction || state == EKRActionState::EAS_RunningMainAction
			|| state == EKRActionState::EAS_RunningPostAction;
	}
	static bool IsTerminalState( EKRActionState state )
	{
		return state == EKRActionState::EAS_Cancelled || state == EKRActionState::EAS_Finished || state == EKRActionState::EAS_Failed;
	}
	/** Returns the name of the enumerator, such as "EAS_Setup". */
	static FString GetStateName( EKRActionState state );

	// --- Settings. Times are in seconds; of a pair of fields, the second is the upper bound, and is only used if it is greater than the first ---

	UPROPERTY( EditAnywhere, Instanced, Category = "Action" )
	TArray<TObjectPtr<UKRActionScorer>> mActionScorers;

	/** The run is cancelled when one of these tests is true. */
	UPROPERTY( EditAnywhere, Instanced, Category = "Action" )
	TArray<TObjectPtr<UKRActionTest>> mActionInterrupts;

	/** Names the action in logs, instead of its class. */
	UPROPERTY( EditAnywhere, Category = "Action" )
	FString mActionDescription;

	/** The main phase is finished after a time in this range. If both ends are 0, it has no time limit. */
	UPROPERTY( EditAnywhere, Category = "Action" )
	FFloatInterval mActionDuration = FFloatInterval( 10.f, 10.f );

	/** Whether the action counts as successful when its time is over. */
	UPROPERTY( EditAnywhere, Category = "Action" )
	bool mActionDurationFinishResult = true;

	/** The time between the start of the main phase and PerformAction. It counts against the duration. */
	UPROPERTY( EditAnywhere, Category = "Action" )
	FFloatInterval mActionStartDelay = FFloatInterval( 0.f, 0.f );

	UPROPERTY( EditAnywhere, Category = "Action" )
	float mActionCooldown = 5.f;

	UPROPERTY( EditAnywhere, Category = "Action" )
	float mActionCooldownMax = 0.f;

	/** The time that passes after the main phase before the post-action, and again before OnActionFinished. */
	UPROPERTY( EditAnywhere, Category = "Action" )
	float mActionRecoveryTime = 1.f;

	UPROPERTY( EditAnywhere, Category = "Action" )
	float mActionRecoveryTimeMax = 0.f;

	/** When the main phase last started; -1 for never. */
	UPROPERTY( Transient )
	float mActionLastExecuteTime = -1.f;

	/** When the last run ended; -1 for never. */
	UPROPERTY( Transient )
	float mActionLastFinishTime = -1.f;

	/** Whether the action ticks while it is executing. */
	UPROPERTY( EditAnywhere, Category = "Action|Tick" )
	bool mIsActionTickable = true;

	UPROPERTY( EditAnywhere, Category = "Action|Tick" )
	bool mIsActionTickableWhenPaused = false;

	UPROPERTY( EditAnywhere, Category = "Action|Tick" )
	bool mIsActionTickableInEditor = false;

	/** Runs before the main phase. If it fails, the whole run is cancelled; if it cannot run, it is left out. */
	UPROPERTY( EditAnywhere, Instanced, Category = "Action" )
	TObjectPtr<UKRAction> mPreAction;

	/** Runs after the main phase, and decides about the success. If it cannot run, the whole run is cancelled. */
	UPROPERTY( EditAnywhere, Instanced, Category = "Action" )
	TObjectPtr<UKRAction> mPostAction;

	// --- State ---

	UPROPERTY( Transient )
	TWeakObjectPtr<APawn> mPawn;

	UPROPERTY( Transient )
	TWeakObjectPtr<AController> mController;

	UPROPERTY( Transient )
	EKRActionState mActionState = EKRActionState::EAS_Uninitialized;

	UPROPERTY( Transient )
	TObjectPtr<UKRAction> mParentAction;

	FTimerHandle mActionTimeoutTimerHandle; // The time limit of the main phase.
	FTimerHandle mActionRecoveryTimerHandle;
	FTimerHandle mActionStartDelayHandle;
	float mCurrentActionDuration = 0.f; // Of the current main phase.
	float mCurrentActionCooldown = 0.f; // Drawn when the last run ended.

private:
	bool IsBetweenMainAndPostPhase() const { return mActionState == EKRActionState::EAS_RunningMainAction && mHasMainPhaseEnded; }
	/** Stops listening to the pre-action or the post-action that is running now, and cancels it. */
	void StopSubAction();
	/** Runs the post-action, or cancels the run if that is not possible. */
	void StartPostAction();
	/** Sets the final state, and ends the run after the recovery time. */
	void EndAfterRecovery( bool success, float recoveryTime );
	void EndRun( bool success );
	void OnTimeout();
	void StartTimeLimit();
	void DelayOrPerformAction();
	/** Stops the time limit and a PerformAction that is still to come. */
	void ClearMainPhaseTimers();

	float DrawRecoveryTime() const;
	void DrawCooldown();

	bool mHasMainPhaseEnded = false; // FinishAction was called for the current main phase.
	bool mIsAwaitingFinish = false; // The run has its final state, but OnActionFinished is still to come.
};
