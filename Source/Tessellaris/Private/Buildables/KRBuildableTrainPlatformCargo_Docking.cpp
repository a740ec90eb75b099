#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Railroad/KRFreightWagon.h"
#include "TimerManager.h"

void AKRBuildableTrainPlatformCargo::NotifyTrainDocked( AKRRailroadVehicle* vehicle, AKRBuildableRailroadStation* station )
{
	Super::NotifyTrainDocked( vehicle, station );
	mIsLoadUnloading = true;
	mConditionWaitExpired = false;
	MatchVisualsOfCargoContainerToTrain();
	OnBeginLoadSequence();
}

void AKRBuildableTrainPlatformCargo::CancelDockingSequence()
{
	UE_LOG( LogRailroad, Log, TEXT( "Docking Platform Sequence Notify Canceled. Current State: %s" ),
		*StaticEnum<ETrainPlatformDockingStatus>()->GetNameStringByValue( int64( mPlatformDockingStatus ) ) );
	Super::CancelDockingSequence();
	if( GetWorldTimerManager().IsTimerPaused( mDockingSequenceTimerHandle ) )
	{
		QueueDockingStep(); // Without power, the loading that would have to end first stands still.
	}
}

AKRFreightWagon* AKRBuildableTrainPlatformCargo::GetServedWagon() const
{
	AKRFreightWagon* const Wagon = Cast<AKRFreightWagon>( mDockedRailroadVehicle );
	return IsValid( Wagon ) && Wagon->CanDockWithPlatformOfType( mFreightCargoType ) ? Wagon : nullptr;
}

static void LogDockingStep( const FString& step ) { UE_LOG( LogRailroad, Log, TEXT( "SERVER - Update Docking Sequence : %s" ), *step ); }

void AKRBuildableTrainPlatformCargo::UpdateDockingSequence()
{
	using enum ETrainPlatformDockingStatus;
	if( !IsValid( mDockedRailroadVehicle ) || !IsValid( mStationDockingMaster ) )
	{
		FinishDockingSequence();
		return;
	}
	if( mDockWasCancelled && mPlatformDockingStatus != ETPDS_Loading && mPlatformDockingStatus != ETPDS_Unloading )
	{
		mPlatformDockingStatus = ETPDS_Complete;
	}

	switch( mPlatformDockingStatus )
	{
	case ETPDS_None: break;
	case ETPDS_WaitingToStart: StartTransferOrWait(); break;
	case ETPDS_WaitForTransferCondition: WaitForTransferCondition(); break;
	case ETPDS_Loading:
	case ETPDS_Unloading:
		LogDockingStep( TEXT( "Loading or Unloading" ) );
		GotoStatus( ETPDS_WaitingForTransfer );
		break;
	case ETPDS_WaitingForTransfer:
		if( !CanRun() )
		{
			QueueDockingStep();
			break;
		}
		LogDockingStep( TEXT( "WaitingForTransfer" ) );
		if( AKRFreightWagon* const Wagon = GetServedWagon() )
		{
			TransferInventory( *Wagon );
			if( !Wagon->GetFreightInventory()->IsEmpty() )
			{
				Wagon->KillOverlappedCharacters();
			}
		}
		GotoStatus( ETPDS_Complete );
		break;
	case ETPDS_Complete:
		LogDockingStep( TEXT( "Complete" ) );
		MatchContainersToCargo();
		ForceUpdateAnimInstance();
		ForceNetUpdate();
		CompleteOrIdle();
		break;
	case ETPDS_IdleWaitForTime: CompleteOrIdle(); break;
	}
}

void AKRBuildableTrainPlatformCargo::GotoStatus( ETrainPlatformDockingStatus status, float stepDelay )
{
	mPlatformDockingStatus = status;
	ForceNetUpdate();
	QueueDockingStep( stepDelay );
}

void AKRBuildableTrainPlatformCargo::StartTransferOrWait()
{
	using enum ETrainPlatformDockingStatus;
	LogDockingStep( TEXT( "WaitingToStart" ) );
	const AKRFreightWagon* const Wagon = GetServedWagon();
	const bool HasToMoveAll = GetRuleSet().DockingDefinition == ETrainDockingDefinition::TDD_FullyLoadUnload && !mConditionWaitExpired;
	if( !Wagon || IsBlockedByNoneFilter() )
	{
		GotoStatus( ETPDS_Complete );
	}
	else if( HasToMoveAll && !CanCompleteTransfer( *Wagon ) )
	{
		GotoStatus( ETPDS_WaitForTransferCondition, mWaitForConditionUpdatePeriod );
	}
	else if( mIsInLoadMode )
	{
		StartLoading( *Wagon );
	}
	else
	{
		StartUnloading( *Wagon );
	}
}

void AKRBuildableTrainPlatformCargo::StartLoading( const AKRFreightWagon& wagon )
{
	UpdateLoadSettings( wagon );
	if( !mCanLoadAny )
	{
		GotoStatus( ETrainPlatformDockingStatus::ETPDS_Complete );
		return;
	}
	PlayLoading();
	GotoStatus( ETrainPlatformDockingStatus::ETPDS_Loading, mTimeToCompleteLoad );
}

void AKRBuildableTrainPlatformCargo::StartUnloading( const AKRFreightWagon& wagon )
{
	UpdateUnloadSettings( wagon );
	if( !mCanUnloadAny )
	{
		GotoStatus( ETrainPlatformDockingStatus::ETPDS_Complete );
		return;
	}
	PlayUnloading();
	GotoStatus( ETrainPlatformDockingStatus::ETPDS_Unloading, mTimeToCompleteUnload );
}

void AKRBuildableTrainPlatformCargo::WaitForTransferCondition()
{
	const FTrainDockingRuleSet& Rules = GetRuleSet();
	const float TimeLeft = Rules.DockForDuration - ( mStationDockingMaster->GetCurrentDockForDuration() + mWaitForConditionUpdatePeriod );
	const bool IsTimeSoonExpired = ( mIsInLoadMode ? mTimeToCompleteLoad : mTimeToCompleteUnload ) >= TimeLeft;
	LogDockingStep( FString::Printf( TEXT( "Wait For Transfer Condition :: TimeSoonExpired == %d" ), IsTimeSoonExpired ) );

	const AKRFreightWagon* const Wagon = GetServedWagon();
	const bool MayGiveUp = IsTimeSoonExpired && ( !Rules.IsDurationAndRule || IsRuleFulfilled() );
	if( !Wagon || MayGiveUp || CanCompleteTransfer( *Wagon ) )
	{
		mConditionWaitExpired = true;
		GotoStatus( ETrainPlatformDockingStatus::ETPDS_WaitingToStart );
	}
	else
	{
		QueueDockingStep( mWaitForConditionUpdatePeriod );
	}
}

void AKRBuildableTrainPlatformCargo::CompleteOrIdle()
{
	constexpr float IdlePeriod = 0.25f;
	if( CanCompleteDocking() )
	{
		const bool WasIdle = mPlatformDockingStatus == ETrainPlatformDockingStatus::ETPDS_IdleWaitForTime;
		UE_LOG( LogRailroad, Log, TEXT( "Could Complete. %sFinishing Sequence. " ), WasIdle ? TEXT( "Idle Complete. " ) : TEXT( "" ) );
		FinishDockingSequence();
		return;
	}
	mPlatformDockingStatus = ETrainPlatformDockingStatus::ETPDS_IdleWaitForTime;
	QueueDockingStep( IdlePeriod );
}

bool AKRBuildableTrainPlatformCargo::IsRuleFulfilled() const
{
	const AKRFreightWagon* const Wagon = GetServedWagon();
	return !Wagon || IsWagonDone( *Wagon ) || IsBlockedByNoneFilter()
		|| ( GetRuleSet().IgnoreFullLoadUnloadIfTransferBlockedByFilters && !HasCargoToMove( *Wagon ) );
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
		if( const bool IsFulfilled = IsRuleFulfilled(); IsFulfilled != Rules.IsDurationAndRule )
		{
			return IsFulfilled;
		}
	}
	return mStationDockingMaster->GetCurrentDockForDuration() >= Rules.DockForDuration;
}

void AKRBuildableTrainPlatformCargo::FinishDockingSequence()
{
	const bool WasServing = mIsLoadUnloading;
	mIsLoadUnloading = false;
	GetWorldTimerManager().ClearTimer( mSwapCargoVisibilityTimerHandle );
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
		Timers.UnPauseTimer( mDockingSequenceTimerHandle );
		Timers.UnPauseTimer( mSwapCargoVisibilityTimerHandle );
	}
	else
	{
		UE_LOG( LogRailroad, Log, TEXT( "Power outage! Storing station progress." ) );
		if( mDockWasCancelled )
		{
			QueueDockingStep();
		}
		else if( mPlatformDockingStatus == ETPDS_Loading || mPlatformDockingStatus == ETPDS_Unloading )
		{
			Timers.PauseTimer( mDockingSequenceTimerHandle );
			Timers.PauseTimer( mSwapCargoVisibilityTimerHandle );
		}
	}
}
