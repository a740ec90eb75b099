/*
 * Takes a train through docking at a station and ties it to the time table. TickAtc sets the state
 * to ready, Dock then asks the station to start, and the station ends the process. OnDocked and
 * OnDockingComplete record the station and drive the self-driving state along with the docking
 * state. The time table moves on when docking starts, so rules for the current stop are read from
 * the stop before.
 */
#include "Railroad/KRTrain.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainConstants.h"

// --- The time table ---

bool AKRTrain::HasTimeTable() const { return TimeTable && TimeTable->GetNumStops() > 0; }

AKRRailroadTimeTable* AKRTrain::NewTimeTable()
{
	// Only the server creates a time table. A client gets the one it has, which may be null.
	if( !TimeTable && HasAuthority() )
	{
		TimeTable = GetWorld()->SpawnActor<AKRRailroadTimeTable>();
	}
	return TimeTable;
}

void AKRTrain::GetDockingRuleSetForCurrentStop( FTrainDockingRuleSet& out_ruleSet ) const
{
	if( TimeTable )
	{
		// The time table has moved on to the next stop when the docking starts.
		const int32 CurrentStop = TimeTable->GetCurrentStop();
		// Steps back by one and wraps round: with 4 stops, a current stop of 2 gives 1, and 0
		// gives 3.
		TimeTable->GetDockingRuleSetForStop( ( CurrentStop > 0 ? CurrentStop : TimeTable->GetNumStops() ) - 1, out_ruleSet );
	}
}

// --- Docking ---

void AKRTrain::SetDockingState( ETrainDockingState state )
{
	// Listeners hear of real changes only, although TickAtc calls this on every tick of an
	// undocked train.
	if( mDockingState != state )
	{
		mDockingState = state;
		mOnDockingStateChanged.Broadcast( state );
	}
}

void AKRTrain::Dock()
{
	const auto Refuse = [ this ]( const TCHAR* reason ) { UE_LOG( LogRailroad, Warning, TEXT( "%s::Dock, %s" ), *GetName(), reason ); };
	if( !HasAuthority() )
	{
		return Refuse( TEXT( "must be called on server." ) );
	}
	if( mDockingState != ETrainDockingState::TDS_ReadyToDock )
	{
		return Refuse( TEXT( "called on a train that is not ready to dock." ) );
	}
	const UKRRailroadTrackConnectionComponent* const Connection = mAtcData.CurrentConnection.Get();
	if( !Connection )
	{
		return Refuse( TEXT( "next connection in the ATC is invalid." ) );
	}
	if( !mMultipleUnitMaster )
	{
		return Refuse( TEXT( "multiple unit master is invalid." ) );
	}
	AKRBuildableRailroadStation* const Station = Connection->GetStation();
	if( !Station )
	{
		return;
	}

	// The path led to the stop that is now reached. The connection and station were read before,
	// as clearing the path may take them away.
	mAtcData.ClearPath();
	if( HasTimeTable() )
	{
		TimeTable->IncrementCurrentStop();
	}
	// How far the master stands from the stopping point: above 0 if it is too close to the
	// connection, below 0 if it is short of the point.
	const float Offset = TrainConstants::DOCK_STOP_OFFSET - mMultipleUnitMaster->GetTrackPosition().GetReverseOffset();
	if( !Station->StartDocking( mMultipleUnitMaster, Offset ) )
	{
		// The time table has already moved on, so the idle state looks for a way to the next stop.
		GotoSelfDrivingState( ESelfDrivingLocomotiveState::SDLS_Idle );
	}
}

void AKRTrain::OnDocked( AKRBuildableRailroadStation* station )
{
	SetDockingState( ETrainDockingState::TDS_Docked );
	mDockedAtStation = station;
	GotoSelfDrivingState( ESelfDrivingLocomotiveState::SDLS_Docking );
}

void AKRTrain::OnDockingComplete()
{
	SetDockingState( ETrainDockingState::TDS_None );
	mDockedAtStation = nullptr;
	GotoSelfDrivingState( ESelfDrivingLocomotiveState::SDLS_DockingCompleted );
}

void AKRTrain::CancelDockingSequence()
{
	if( IsDocked() && mDockedAtStation )
	{
		// Only passes the request to the station. IsDockingCancelRequested asks the station for
		// the answer, so the train keeps no flag of its own.
		mDockedAtStation->CancelDockingSequence();
	}
}

bool AKRTrain::IsDockingCancelRequested() const { return IsDocked() && mDockedAtStation && mDockedAtStation->IsDockingCancelled(); }
