/*
 * Takes a cargo platform through a docking, from the arrival of a train to the report that the
 * platform is done. Each timer shot lands in UpdateDockingSequence, which lets a short-lived
 * FCargoDocking do one step, set the next status and queue the next shot. The plain path is
 * WaitingToStart, Loading or Unloading, WaitingForTransfer, Complete. Rules that ask for a full or
 * empty wagon add a wait in WaitForTransferCondition, and a train that may not leave yet is held
 * in IdleWaitForTime. A sequence goes on only if the step queues another one, so a new status has
 * to queue or finish. Loss of power pauses the timers, and a cancelled docking is led to Complete.
 */
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Railroad/KRFreightWagon.h"
#include "TimerManager.h"

void AKRBuildableTrainPlatformCargo::NotifyTrainDocked( AKRRailroadVehicle* vehicle, AKRBuildableRailroadStation* station )
{
	// Comes first, because it stores the vehicle and station and queues the first step, which runs
	// only after this method has returned.
	Super::NotifyTrainDocked( vehicle, station );
	mIsLoadUnloading = true;
	// The flag may still be set from the last train, and would let this one skip its wait.
	mConditionWaitExpired = false;
	MatchVisualsOfCargoContainerToTrain();
	OnBeginLoadSequence();
}

void AKRBuildableTrainPlatformCargo::CancelDockingSequence()
{
	UE_LOG( LogRailroad, Log, TEXT( "Docking Platform Sequence Notify Canceled. Current State: %s" ),
		*StaticEnum<ETrainPlatformDockingStatus>()->GetNameStringByValue( int64( mPlatformDockingStatus ) ) );
	Super::CancelDockingSequence();
	// The timer is paused only by a power cut during loading or unloading. Queueing replaces it
	// with a running one.
	if( GetWorldTimerManager().IsTimerPaused( mDockingSequenceTimerHandle ) )
	{
		QueueDockingStep(); // Without power, the loading that would have to end first stands still.
	}
}

static void LogDockingStep( const FString& step ) { UE_LOG( LogRailroad, Log, TEXT( "SERVER - Update Docking Sequence : %s" ), *step ); }

/** Takes one step of the docking sequence. The vehicle and its station must still stand. */
class FCargoDocking
{
public:
	explicit FCargoDocking( AKRBuildableTrainPlatformCargo& platform )
		: Platform( platform )
	{}

	void StartTransferOrWait();
	void WaitForTransferCondition();
	void TransferWithPower();
	void CompleteOrIdle();
	/** Takes over a status, and queues the next step. */
	void GotoStatus( ETrainPlatformDockingStatus status, float stepDelay = 0.f );

	/** Returns whether there is no reason left to wait until the wagon is full or empty. */
	static bool IsRuleFulfilled( const AKRBuildableTrainPlatformCargo& platform );

private:
	/** Returns whether the train has to stay until the wagon is full or empty, and there is cargo to move again: some has come since the transfer. */
	bool MustWaitForNewCargo() const;
	/** Returns the docked vehicle if it is a wagon for the platform's type of cargo; otherwise null. */
	static AKRFreightWagon* GetServedWagon( const AKRBuildableTrainPlatformCargo& platform );
	void StartLoading( const AKRFreightWagon& wagon );
	void StartUnloading( const AKRFreightWagon& wagon );

	AKRBuildableTrainPlatformCargo& Platform;
};

void AKRBuildableTrainPlatformCargo::UpdateDockingSequence()
{
	using enum ETrainPlatformDockingStatus;
	// Either one may have been destroyed since the last step. Finishing frees the platform and
	// still tells the station if only the vehicle is gone.
	if( !IsValid( mDockedRailroadVehicle ) || !IsValid( mStationDockingMaster ) )
	{
		FinishDockingSequence();
		return;
	}
	// Loading and Unloading are let through for one step, which leads to WaitingForTransfer. The
	// step after that is turned into Complete here, before TransferWithPower is reached, so a
	// cancelled docking moves no cargo.
	if( mDockWasCancelled && mPlatformDockingStatus != ETPDS_Loading && mPlatformDockingStatus != ETPDS_Unloading )
	{
		mPlatformDockingStatus = ETPDS_Complete;
	}

	FCargoDocking Docking( *this );
	switch( mPlatformDockingStatus )
	{
	case ETPDS_None: break;
	case ETPDS_WaitingToStart: Docking.StartTransferOrWait(); break;
	case ETPDS_WaitForTransferCondition: Docking.WaitForTransferCondition(); break;
	case ETPDS_Loading:
	case ETPDS_Unloading:
		LogDockingStep( TEXT( "Loading or Unloading" ) );
		// The timer that led here has run for the whole loading or unloading time. The cargo
		// itself moves in the next status, which needs power.
		Docking.GotoStatus( ETPDS_WaitingForTransfer );
		break;
	case ETPDS_WaitingForTransfer: Docking.TransferWithPower(); break;
	case ETPDS_Complete:
		LogDockingStep( TEXT( "Complete" ) );
		MatchContainersToCargo();
		ForceUpdateAnimInstance();
		ForceNetUpdate();
		// Called at once rather than as a step of its own. IdleWaitForTime later repeats this call
		// alone, without the updates above.
		Docking.CompleteOrIdle();
		break;
	case ETPDS_IdleWaitForTime: Docking.CompleteOrIdle(); break;
	}
}

AKRFreightWagon* FCargoDocking::GetServedWagon( const AKRBuildableTrainPlatformCargo& platform )
{
	AKRFreightWagon* const Wagon = Cast<AKRFreightWagon>( platform.mDockedRailroadVehicle );
	// Null for other vehicles and for wagons of another cargo type. The steps take it to mean that
	// there is nothing to do here, and the sequence moves on to Complete.
	return IsValid( Wagon ) && Wagon->CanDockWithPlatformOfType( platform.mFreightCargoType ) ? Wagon : nullptr;
}

void FCargoDocking::GotoStatus( ETrainPlatformDockingStatus status, float stepDelay )
{
	Platform.mPlatformDockingStatus = status;
	// Sent after the status is set, so that the update carries the new one.
	Platform.ForceNetUpdate();
	Platform.QueueDockingStep( stepDelay );
}

void FCargoDocking::StartTransferOrWait()
{
	using enum ETrainPlatformDockingStatus;
	LogDockingStep( TEXT( "WaitingToStart" ) );
	AKRFreightWagon* const Wagon = GetServedWagon( Platform );
	if( Wagon && Platform.mIsInLoadMode && !Platform.IsForFluids() )
	{
		Wagon->LayOutInventory( EFreightCargoType::FCT_Standard ); // An emptied tank still has its single slot, which any load would fill.
	}
	// Once WaitForTransferCondition has ended the wait, mConditionWaitExpired lifts the demand for
	// a complete transfer. Without it this step would send the sequence straight back to waiting.
	const bool HasToMoveAll = Platform.GetRuleSet().DockingDefinition == ETrainDockingDefinition::TDD_FullyLoadUnload && !Platform.mConditionWaitExpired;
	if( !Wagon || Platform.IsBlockedByNoneFilter() )
	{
		GotoStatus( ETPDS_Complete );
	}
	else if( HasToMoveAll && !Platform.CanCompleteTransfer( *Wagon ) )
	{
		GotoStatus( ETPDS_WaitForTransferCondition, Platform.mWaitForConditionUpdatePeriod );
	}
	else if( Platform.mIsInLoadMode )
	{
		StartLoading( *Wagon );
	}
	else
	{
		StartUnloading( *Wagon );
	}
}

void FCargoDocking::StartLoading( const AKRFreightWagon& wagon )
{
	Platform.UpdateLoadSettings( wagon );
	// UpdateLoadSettings has to run first, since this flag and the loading time below are read
	// after it. If nothing can be loaded, the animation and the transfer are skipped.
	if( !Platform.mCanLoadAny )
	{
		GotoStatus( ETrainPlatformDockingStatus::ETPDS_Complete );
		return;
	}
	Platform.PlayLoading();
	GotoStatus( ETrainPlatformDockingStatus::ETPDS_Loading, Platform.mTimeToCompleteLoad );
}

void FCargoDocking::StartUnloading( const AKRFreightWagon& wagon )
{
	Platform.UpdateUnloadSettings( wagon );
	// Mirrors StartLoading: the settings are brought up to date before they are read.
	if( !Platform.mCanUnloadAny )
	{
		GotoStatus( ETrainPlatformDockingStatus::ETPDS_Complete );
		return;
	}
	Platform.PlayUnloading();
	GotoStatus( ETrainPlatformDockingStatus::ETPDS_Unloading, Platform.mTimeToCompleteUnload );
}

void FCargoDocking::WaitForTransferCondition()
{
	const FTrainDockingRuleSet& Rules = Platform.GetRuleSet();
	// One period is taken off because the next check comes only that much later. With a duration
	// of 30, 20 already spent and a period of 1, 9 are left; a load that takes 10 no longer fits
	// into another round, so the time counts as soon expired.
	const float TimeLeft = Rules.DockForDuration - ( Platform.mStationDockingMaster->GetCurrentDockForDuration() + Platform.mWaitForConditionUpdatePeriod );
	const bool IsTimeSoonExpired = ( Platform.mIsInLoadMode ? Platform.mTimeToCompleteLoad : Platform.mTimeToCompleteUnload ) >= TimeLeft;
	LogDockingStep( FString::Printf( TEXT( "Wait For Transfer Condition :: TimeSoonExpired == %d" ), IsTimeSoonExpired ) );

	const AKRFreightWagon* const Wagon = GetServedWagon( Platform );
	// With IsDurationAndRule the time alone does not end the wait; the rule must be fulfilled as
	// well.
	const bool MayGiveUp = IsTimeSoonExpired && ( !Rules.IsDurationAndRule || IsRuleFulfilled( Platform ) );
	if( !Wagon || MayGiveUp || Platform.CanCompleteTransfer( *Wagon ) )
	{
		// Set for all three reasons, so that the next step starts with whatever can be moved and
		// does not ask for a complete transfer again.
		Platform.mConditionWaitExpired = true;
		GotoStatus( ETrainPlatformDockingStatus::ETPDS_WaitingToStart );
	}
	else
	{
		Platform.QueueDockingStep( Platform.mWaitForConditionUpdatePeriod );
	}
}

void FCargoDocking::TransferWithPower()
{
	if( !Platform.CanRun() )
	{
		// The status stays and the step repeats until the platform can run. A cancelled docking
		// leaves this loop through the check in UpdateDockingSequence.
		Platform.QueueDockingStep();
		return;
	}
	LogDockingStep( TEXT( "WaitingForTransfer" ) );
	if( AKRFreightWagon* const Wagon = GetServedWagon( Platform ) )
	{
		Platform.TransferInventory( *Wagon );
		// Asked after the transfer, so the new contents count: a wagon that has just been emptied
		// harms nobody.
		if( !Wagon->GetFreightInventory()->IsEmpty() )
		{
			Wagon->KillOverlappedCharacters();
		}
	}
	GotoStatus( ETrainPlatformDockingStatus::ETPDS_Complete );
}

void FCargoDocking::CompleteOrIdle()
{
	constexpr float IdlePeriod = 0.25f;
	if( Platform.CanCompleteDocking() )
	{
		// Read before FinishDockingSequence, which resets the status.
		const bool WasIdle = Platform.mPlatformDockingStatus == ETrainPlatformDockingStatus::ETPDS_IdleWaitForTime;
		UE_LOG( LogRailroad, Log, TEXT( "Could Complete. %sFinishing Sequence. " ), WasIdle ? TEXT( "Idle Complete. " ) : TEXT( "" ) );
		Platform.FinishDockingSequence();
		return;
	}
	if( MustWaitForNewCargo() )
	{
		// Brings back the demand for a complete transfer, so the sequence can go round again:
		// wait, start, transfer, Complete.
		Platform.mConditionWaitExpired = false;
		GotoStatus( ETrainPlatformDockingStatus::ETPDS_WaitForTransferCondition, Platform.mWaitForConditionUpdatePeriod );
		return;
	}
	// Set without GotoStatus, which would force a net update with each idle check, four times a
	// second.
	Platform.mPlatformDockingStatus = ETrainPlatformDockingStatus::ETPDS_IdleWaitForTime;
	Platform.QueueDockingStep( IdlePeriod );
}

bool FCargoDocking::MustWaitForNewCargo() const
{
	const FTrainDockingRuleSet& Rules = Platform.GetRuleSet();
	const AKRFreightWagon* const Wagon = GetServedWagon( Platform );
	return Rules.DockingDefinition == ETrainDockingDefinition::TDD_FullyLoadUnload && Rules.IsDurationAndRule && Wagon && !IsRuleFulfilled( Platform )
		&& Platform.HasCargoToMove( *Wagon );
}

bool FCargoDocking::IsRuleFulfilled( const AKRBuildableTrainPlatformCargo& platform )
{
	const AKRFreightWagon* const Wagon = GetServedWagon( platform );
	// The test for a wagon comes first and guards the calls that use it. With the ignore rule, a
	// wagon that is neither full nor empty counts as done once there is nothing left that could be
	// moved.
	return !Wagon || platform.IsWagonDone( *Wagon ) || platform.IsBlockedByNoneFilter()
		|| ( platform.GetRuleSet().IgnoreFullLoadUnloadIfTransferBlockedByFilters && !platform.HasCargoToMove( *Wagon ) );
}

bool AKRBuildableTrainPlatformCargo::CanCompleteDocking() const
{
	if( mDockWasCancelled )
	{
		return true;
	}
	const FTrainDockingRuleSet& Rules = GetRuleSet();
	if( Rules.DockingDefinition == ETrainDockingDefinition::TDD_FullyLoadUnload )
	{
		// Usually a full or empty wagon is enough to leave. With IsDurationAndRule, any other wagon is enough to stay.
		if( const bool IsFulfilled = FCargoDocking::IsRuleFulfilled( *this ); IsFulfilled != Rules.IsDurationAndRule )
		{
			return IsFulfilled;
		}
	}
	// Decides for the other rule sets and for the two cases left over from above: a fulfilled rule
	// that needs the duration too, and an unfulfilled one where the duration alone is enough. With
	// a duration of 15 and 12 spent, the train stays. The station must still exist, which
	// UpdateDockingSequence tests before each step.
	return mStationDockingMaster->GetCurrentDockForDuration() >= Rules.DockForDuration;
}

void AKRBuildableTrainPlatformCargo::FinishDockingSequence()
{
	// Remembered before the flag is cleared. ResumeDockingSequence can call this method for a
	// platform that was not serving a train, or before play has begun, and neither should report a
	// transfer.
	const bool WasServing = mIsLoadUnloading;
	mIsLoadUnloading = false;
	GetWorldTimerManager().ClearTimer( mSwapCargoVisibilityTimerHandle );
	// Runs before the parent method, which clears the docked vehicle.
	MatchContainersToCargo();
	Super::FinishDockingSequence();
	if( WasServing && HasActorBegunPlay() )
	{
		OnTransferComplete();
	}
}

void AKRBuildableTrainPlatformCargo::OnCargoPowerStateChanged( bool hasPower )
{
	using enum ETrainPlatformDockingStatus;
	FTimerManager& Timers = GetWorldTimerManager();
	if( hasPower )
	{
		UE_LOG( LogRailroad, Log, TEXT( "Power returned! Restoring Station progress." ) );
		// A paused timer keeps its remaining time: if power fails with 3 of 10 seconds left, 3
		// seconds remain when it returns. Timers that are not paused are unaffected.
		Timers.UnPauseTimer( mDockingSequenceTimerHandle );
		Timers.UnPauseTimer( mSwapCargoVisibilityTimerHandle );
	}
	else
	{
		UE_LOG( LogRailroad, Log, TEXT( "Power outage! Storing station progress." ) );
		if( mDockWasCancelled )
		{
			// A cancelled docking does not wait for the power to return, so its next step is
			// queued at once instead of being paused.
			QueueDockingStep();
		}
		else if( mPlatformDockingStatus == ETPDS_Loading || mPlatformDockingStatus == ETPDS_Unloading )
		{
			// Only these two statuses stand for work in progress that has to stop.
			// WaitingForTransfer checks for itself whether the platform can run, and the other
			// waits go on without power.
			Timers.PauseTimer( mDockingSequenceTimerHandle );
			Timers.PauseTimer( mSwapCargoVisibilityTimerHandle );
		}
	}
}
