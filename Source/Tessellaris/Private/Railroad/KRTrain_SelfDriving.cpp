#include "Railroad/KRTrain.h"

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRRailroadNavigation.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainConstants.h"
#include "Railroad/KRTrainStationIdentifier.h"

// --- Switching it on and off ---

void AKRTrain::SetSelfDrivingEnabled( bool isEnabled )
{
	if( mIsSelfDrivingEnabled == isEnabled )
	{
		return;
	}
	UE_LOG( LogRailroad, Log, TEXT( "%s::SetSelfDrivingEnabled, %s." ), *GetName(), isEnabled ? TEXT( "enabled" ) : TEXT( "disabled" ) );
	ReportSelfDrivingError( ESelfDrivingLocomotiveError::SDLE_NoError );
	mSelfDrivingData.WaitAtSignalTime = 0.f;
	mAtcData.ClearPath();
	mSimulationData.CatchOffset = -1.f;
	mIsSelfDrivingEnabled = isEnabled;
	if( !isEnabled )
	{
		GiveControlToDriver();
	}
	mOnSelfDrivingChanged.Broadcast( isEnabled );
	UpdateTrainStatus();
}

void AKRTrain::ReportSelfDrivingError( ESelfDrivingLocomotiveError error )
{
	if( mSelfDrivingError == error )
	{
		return;
	}
	mSelfDrivingError = error;
	mOnSelfDrivingErrorChanged.Broadcast( error );
	if( mTrainStatus == ETrainStatus::TS_SelfDriving )
	{
		mOnTrainStatusChanged.Broadcast( mTrainStatus );
	}
	UpdateRepresentation();
}

void AKRTrain::GotoSelfDrivingState( ESelfDrivingLocomotiveState state )
{
	const auto GetStateName = []( ESelfDrivingLocomotiveState value )
	{ return StaticEnum<ESelfDrivingLocomotiveState>()->GetDisplayNameTextByValue( int64( value ) ).ToString(); };
	UE_LOG( LogRailroad, Log, TEXT( "Train '%s' is changing state from '%s' to '%s'" ), *mTrainName.ToString(), *GetStateName( mSelfDrivingData.State ),
		*GetStateName( state ) );
	mSelfDrivingData.State = state;
}

// --- Finding the way ---

bool AKRTrain::FindPath( AKRBuildableRailroadStation* station, bool diagnose )
{
	mAtcData.PathDiagnostics = EPathDiagnosticsError::PDE_NoError;

	// Only a locomotive that heads the train, at either end, can lead it.
	TArray<AKRLocomotive*, TInlineAllocator<2>> Candidates;
	for( AKRRailroadVehicle* const Vehicle : { FirstVehicle.Get(), LastVehicle.Get() } )
	{
		AKRLocomotive* const Locomotive = Cast<AKRLocomotive>( Vehicle );
		if( Locomotive && !IsValid( Locomotive->GetCoupledVehicleAt( ERailroadVehicleCoupler::RVC_FRONT ) ) )
		{
			Candidates.AddUnique( Locomotive );
		}
	}

	FRailroadPathFindingResult Best;
	for( AKRLocomotive* const Locomotive : Candidates )
	{
		const FRailroadPathFindingResult Result = FRailroadNavigation::FindPathSync( Locomotive, station, {} );
		if( Result.IsSuccess() && ( !Best.IsSuccess() || Result.Path->PathPoints[ 0 ].Distance < Best.Path->PathPoints[ 0 ].Distance ) )
		{
			Best = Result;
		}
	}
	if( Best.IsSuccess() )
	{
		mAtcData.SetPath( Best );
		SetMultipleUnitMaster( Best.Locomotive.Get(), true );
		return true;
	}

	if( diagnose )
	{
		const bool IsUnreachable = !Candidates.ContainsByPredicate( [ station ]( AKRLocomotive* locomotive )
			{ return FRailroadNavigation::FindPathSync( locomotive, station, { .bIgnoreSignalDirection = true } ).IsSuccess(); } );
		mAtcData.PathDiagnostics = IsUnreachable ? EPathDiagnosticsError::PDE_StationUnreachable : EPathDiagnosticsError::PDE_StationUnreachableWithSignals;
	}
	return false;
}

// --- The states ---

/** Reads a train's time table, its signals and the grade, and handles its switches and controls. */
class FTrainSelfDriver
{
public:
	explicit FTrainSelfDriver( AKRTrain& train )
		: Train( train )
	{}

	/** Searches a path, if it is time for that. Returns why there is none, or no error. */
	ESelfDrivingLocomotiveError FindWayToCurrentStop();
	bool IsOnWayToCurrentStop() const;
	/** Returns whether the train can give up its path and still stop before the next signal. */
	bool CanLeavePath() const;
	/** Returns whether the train has got a new way in the middle of a path block, and must stand there until the scheduler approves it. */
	bool MustWaitInBlock() const;
	/** Returns whether the train moves against its direction, or would if it took its brakes off. */
	bool WouldRollBack( const UKRLocomotiveMovementComponent& controls ) const;
	bool HasWaitedLongAtSignal( float deltaTime );
	/** Lets the train stop exactly in front of the next signal or station, however fast it comes, once that is near and demands a stop. */
	void UpdateCatch();
	/** Stops a train that has no way. */
	void Brake();
	/** Throws the switch at the end of the master's track, and those that follow it closely, so that the train stays on its path. */
	void SetSwitchesForPath();
	void DriveAtTargetSpeed( UKRLocomotiveMovementComponent& controls );

private:
	bool IsMoving() const { return FMath::Abs( Train.mSimulationData.Velocity ) > TrainConstants::DOCK_SPEED; }
	/** Returns where the head of the train is, facing the way that the train moves or, if it stands, is about to move. */
	FRailroadTrackPosition GetHead() const;
	TSharedPtr<FKRRailroadSignalBlock> GetCurrentBlock() const;

	AKRTrain& Train;
};

void AKRTrain::TickSelfDriving( float deltaTime )
{
	FTrainSelfDriver( *this ).UpdateCatch();
	ESelfDrivingLocomotiveError Error = ESelfDrivingLocomotiveError::SDLE_NoError;
	switch( mSelfDrivingData.State )
	{
	case ESelfDrivingLocomotiveState::SDLS_Idle: TickSelfDriving_Idle( Error ); break;
	case ESelfDrivingLocomotiveState::SDLS_FollowPath: TickSelfDriving_FollowPath( deltaTime, Error ); break;
	case ESelfDrivingLocomotiveState::SDLS_Docking: break; // The station ends the docking.
	case ESelfDrivingLocomotiveState::SDLS_DockingCompleted:
		if( mMultipleUnitMaster )
		{
			mMultipleUnitMaster->HonkShort();
		}
		GotoSelfDrivingState( ESelfDrivingLocomotiveState::SDLS_Idle );
		break;
	}
	ReportSelfDrivingError( Error );
}

void AKRTrain::TickSelfDriving_Idle( ESelfDrivingLocomotiveError& out_error )
{
	FTrainSelfDriver Driver( *this );
	out_error = Driver.FindWayToCurrentStop();
	if( out_error == ESelfDrivingLocomotiveError::SDLE_NoError )
	{
		GotoSelfDrivingState( ESelfDrivingLocomotiveState::SDLS_FollowPath );
	}
	else if( mSelfDrivingError != ESelfDrivingLocomotiveError::SDLE_NoError )
	{
		Driver.Brake();
	}
}

ESelfDrivingLocomotiveError FTrainSelfDriver::FindWayToCurrentStop()
{
	if( !Train.HasTimeTable() )
	{
		return ESelfDrivingLocomotiveError::SDLE_NoTimeTable;
	}
	if( !Train.TimeTable->IsValidStop( Train.TimeTable->GetCurrentStop() ) )
	{
		return ESelfDrivingLocomotiveError::SDLE_InvalidNextStop;
	}

	constexpr float SearchInterval = 2.f;
	const float Now = static_cast<float>( Train.GetWorld()->GetTimeSeconds() );
	const bool HasSearched = !FMath::IsNearlyZero( Train.mSelfDrivingData.LastPathSearchTime );
	if( !Train.mAtcData.HasPath() && ( !HasSearched || Now - Train.mSelfDrivingData.LastPathSearchTime > SearchInterval ) )
	{
		Train.mSelfDrivingData.LastPathSearchTime = Now;
		Train.FindPath( Train.TimeTable->GetStop( Train.TimeTable->GetCurrentStop() ).Station->GetStation(), true );
	}
	if( Train.mMultipleUnitMaster && Train.mAtcData.HasPath() )
	{
		return ESelfDrivingLocomotiveError::SDLE_NoError;
	}
	switch( Train.mAtcData.PathDiagnostics )
	{
	case EPathDiagnosticsError::PDE_StationUnreachable: return ESelfDrivingLocomotiveError::SDLE_StationUnreachable;
	case EPathDiagnosticsError::PDE_StationUnreachableWithSignals: return ESelfDrivingLocomotiveError::SDLE_StationUnreachableWithSignals;
	default: return ESelfDrivingLocomotiveError::SDLE_NoPath;
	}
}

void AKRTrain::TickSelfDriving_FollowPath( float deltaTime, ESelfDrivingLocomotiveError& out_error )
{
	FTrainSelfDriver Driver( *this );
	const bool IsOnWay = mAtcData.HasPath() && Driver.IsOnWayToCurrentStop();
	if( !mMultipleUnitMaster || !mAtcData.HasPath() || ( !IsOnWay && Driver.CanLeavePath() ) )
	{
		mAtcData.ClearPath();
		GotoSelfDrivingState( ESelfDrivingLocomotiveState::SDLS_Idle );
		return;
	}

	const FTrainAtcData::FRestrictiveSignal& Restriction = mAtcData.NextRestrictiveSignal;
	const bool IsNextRestriction = Restriction.Connection == mAtcData.CurrentConnection;
	if( Driver.HasWaitedLongAtSignal( deltaTime ) )
	{
		out_error = ESelfDrivingLocomotiveError::SDLE_LongWaitAtSignal;
	}

	UKRLocomotiveMovementComponent& Controls = *mMultipleUnitMaster->GetLocomotiveMovementComponent();
	if( IsOnWay && mDockingState == ETrainDockingState::TDS_ReadyToDock && Restriction.Aspect == ERailroadSignalAspect::RSA_Dock && IsNextRestriction )
	{
		Controls.SetReverserInput( 0 );
		Controls.SetThrottleInput( 0.f );
		Controls.SetAirBrakeInput( 1.f );
		Dock();
		return;
	}

	const bool HasPower = mMultipleUnitMaster->HasPower();
	const bool MustStand = FMath::IsNearlyZero( mAtcData.TargetSpeed ) || Driver.MustWaitInBlock();
	out_error = HasPower ? out_error : ESelfDrivingLocomotiveError::SDLE_NoPower;
	if( !MustStand )
	{
		Driver.SetSwitchesForPath(); // A train that brakes may still come to the next one.
	}
	if( HasPower && IsOnWay && !MustStand && !Driver.WouldRollBack( Controls ) )
	{
		Driver.DriveAtTargetSpeed( Controls );
	}
	else
	{
		Controls.SetReverserInput( 1 );
		Controls.SetEmergencyBrake();
	}
}

bool FTrainSelfDriver::IsOnWayToCurrentStop() const
{
	const int32 CurrentStop = Train.HasTimeTable() ? Train.TimeTable->GetCurrentStop() : INDEX_NONE;
	const AKRBuildableRailroadStation* const Station = Train.mAtcData.Path->Station.Get();
	return CurrentStop != INDEX_NONE && Train.TimeTable->IsValidStop( CurrentStop ) && Station
		&& Station->GetStationIdentifier() == Train.TimeTable->GetStop( CurrentStop ).Station;
}

TSharedPtr<FKRRailroadSignalBlock> FTrainSelfDriver::GetCurrentBlock() const
{
	const UKRRailroadTrackConnectionComponent* const Ahead = Train.mAtcData.CurrentConnection.Get();
	return Ahead ? Ahead->GetSignalBlock().Pin() : nullptr;
}

bool FTrainSelfDriver::MustWaitInBlock() const
{
	const TSharedPtr<FKRRailroadSignalBlock> Block = GetCurrentBlock();
	return Block && Block->MustWaitInside( Train );
}

bool FTrainSelfDriver::CanLeavePath() const
{
	// Without its path, the train loses its reservations. The next signal may then close in front of it, and in a path block, others may cross its way.
	constexpr float Margin = 1000.f;
	const TSharedPtr<FKRRailroadSignalBlock> Block = GetCurrentBlock();
	const bool IsInPathBlock = Block && Block->IsPathBlock();
	const bool CanStopBeforeSignal = !Train.mAtcData.NextSignal.Connection.IsValid()
		|| Train.mAtcData.BrakeDistance + Margin < Train.mAtcData.NextSignal.Distance;
	return Train.mAtcData.CurrentSpeed < TrainConstants::DOCK_SPEED || ( CanStopBeforeSignal && !IsInPathBlock );
}

bool FTrainSelfDriver::WouldRollBack( const UKRLocomotiveMovementComponent& controls ) const
{
	// The engines are strongest at low speed, so a train that stands and is too heavy for them waits with its brakes on.
	const float Speed = controls.GetRelativeForwardSpeed();
	return Speed < -TrainConstants::DOCK_SPEED || ( Speed < TrainConstants::DOCK_SPEED && Train.IsTooHeavyForSlope() );
}

bool AKRTrain::IsTooHeavyForSlope() const
{
	const float Orientation = mMultipleUnitMaster ? mMultipleUnitMaster->GetLocomotiveMovementComponent()->GetOrientation() : 0.f;
	return mConsistData.MaxTractiveEffort + mSimulationData.GradientForce * Orientation < 0.f;
}

bool FTrainSelfDriver::HasWaitedLongAtSignal( float deltaTime )
{
	constexpr float WaitingSpeed = 138.88889f; // 5 km/h
	const bool MustWait = Train.mAtcData.NextRestrictiveSignal.Aspect == ERailroadSignalAspect::RSA_Stop || MustWaitInBlock();
	const bool IsWaiting = MustWait && Train.mAtcData.CurrentSpeed < WaitingSpeed;
	Train.mSelfDrivingData.WaitAtSignalTime = IsWaiting ? Train.mSelfDrivingData.WaitAtSignalTime + deltaTime : 0.f;
	return Train.mSelfDrivingData.WaitAtSignalTime > Train.mLongWaitAtSignalThreshold;
}

FRailroadTrackPosition FTrainSelfDriver::GetHead() const
{
	// A train that has to turn still moves on at first, while its master looks the other way.
	const AKRLocomotive* const Master = Train.mMultipleUnitMaster;
	const bool IsFirstAhead = IsMoving() ? Train.mSimulationData.Velocity > 0.f : !Master || !Master->IsOrientationReversed();
	const AKRRailroadVehicle& Vehicle = IsFirstAhead ? *Train.FirstVehicle : *Train.LastVehicle;
	FRailroadTrackPosition Position = Vehicle.GetTrackPosition();
	Position.Forward *= Vehicle.IsOrientationReversed() == IsFirstAhead ? -1.f : 1.f;
	return Position;
}

void FTrainSelfDriver::UpdateCatch()
{
	using namespace TrainConstants;
	const FRailroadTrackPosition Head = GetHead();
	const UKRRailroadTrackConnectionComponent* const End = Head.GetForwardConnection();
	const AKRBuildableRailroadSignal* const Signal = End ? End->GetFacingSignal() : nullptr;

	const FTrainAtcData::FRestrictiveSignal& Restriction = Train.mAtcData.NextRestrictiveSignal;
	const bool IsStation = Restriction.Aspect == ERailroadSignalAspect::RSA_Dock && Restriction.Connection == End;
	const bool MustStop = IsStation || ( Signal && Signal->GetAspect() == ERailroadSignalAspect::RSA_Stop );
	const float StopOffset = IsStation ? DOCK_STOP_OFFSET : SIGNAL_STOP_OFFSET;
	// A train that has run past its stop comes round to the same end of the track again, so the way to the station may be a whole round longer.
	const float Distance = IsStation ? Restriction.Distance : Head.GetReverseOffset();
	Train.mSimulationData.CatchOffset = MustStop && Distance < StopOffset + CATCH_DISTANCE ? StopOffset : -1.f;
}

void FTrainSelfDriver::Brake()
{
	if( IsMoving() && !Train.mMultipleUnitMaster )
	{
		// A train has no master after a load, or when its vehicles have changed. Only its air brakes work then, which are too weak for a steep descent.
		const auto IsEngine = []( const AKRRailroadVehicle* vehicle ) { return vehicle->IsA<AKRLocomotive>(); };
		const TObjectPtr<AKRRailroadVehicle>* const Engine = Train.mConsistData.Vehicles.FindByPredicate( IsEngine );
		Train.SetMultipleUnitMaster( Engine ? CastChecked<AKRLocomotive>( *Engine ) : nullptr, true );
	}
	if( Train.mMultipleUnitMaster )
	{
		Train.mMultipleUnitMaster->GetLocomotiveMovementComponent()->SetEmergencyBrake();
	}
}

void FTrainSelfDriver::SetSwitchesForPath()
{
	// A vehicle on a short track blocks the switch at its end. So such a switch is thrown before the train comes onto that track.
	const TArray<FRailroadPathPoint>& Points = Train.mAtcData.Path->PathPoints;
	for( int32 Segment = Train.mAtcData.CurrentPathSegment; Segment + 1 < Points.Num(); ++Segment )
	{
		UKRRailroadTrackConnectionComponent* const Switch = Points[ Segment ].TrackConnection.Get();
		const UKRRailroadTrackConnectionComponent* const Next = Points[ Segment + 1 ].TrackConnection.Get();
		if( !Switch || !Next )
		{
			return;
		}
		const int32 Position = Switch->IsFacingSwitch() ? Switch->GetSwitchPositionForTrack( Next->GetTrack() ) : INDEX_NONE;
		if( Position != INDEX_NONE && Switch->IsSwitchClear() )
		{
			Switch->SetSwitchPosition( Position );
		}
		const AKRBuildableRailroadSignal* const Signal = Switch->GetFacingSignal();
		const bool MayPass = !Signal || Signal->GetAspect() == ERailroadSignalAspect::RSA_Clear;
		if( !MayPass || Next->GetTrack()->GetLength() > TrainConstants::SWITCH_FACING_OCCUPY_DISTANCE )
		{
			return;
		}
	}
}

void FTrainSelfDriver::DriveAtTargetSpeed( UKRLocomotiveMovementComponent& controls )
{
	constexpr float Hysteresis = 27.777779f; // 1 km/h
	const float Speed = Train.mAtcData.CurrentSpeed;
	const float TargetSpeed = Train.mAtcData.TargetSpeed;
	int8& ControlMode = Train.mSelfDrivingData.ControlMode;
	ControlMode = Speed < TargetSpeed - Hysteresis ? 1 : Speed > TargetSpeed + Hysteresis ? -1 : ControlMode;

	// The grade under the train, or the one ahead if it is steeper. But a descent ahead does not help a train that has to reach it first.
	const float GradeForceHere = Train.mSimulationData.GradientForce * controls.GetOrientation();
	const float GradeForceAhead = Train.mSimulationData.GravityForce * Train.mAtcData.NextRestrictiveSignal.Grade;
	const bool MustReachDescent = ControlMode > 0 && GradeForceAhead > 0.f;
	const float GradeForce = FMath::Abs( GradeForceAhead ) > FMath::Abs( GradeForceHere ) && !MustReachDescent ? GradeForceAhead : GradeForceHere;
	const auto CalcEffort = [ & ]( float acceleration, float maxEffort )
	{ return maxEffort > UE_KINDA_SMALL_NUMBER ? ( acceleration * Train.mConsistData.Mass - GradeForce ) / maxEffort : 0.f; };

	if( ControlMode > 0 )
	{
		controls.SetReverserInput( 1 );
		controls.SetAirBrakeInput( 0.f );
		controls.SetThrottleInput( CalcEffort( Train.CalcTargetAcceleration( Speed, TargetSpeed, 5000.f ), Train.mConsistData.MaxTractiveEffort ) );
	}
	else if( ControlMode < 0 )
	{
		const float Brake = CalcEffort( Train.CalcTargetDeceleration( Speed, TargetSpeed, 100.f ), Train.mConsistData.MaxAirBrakingEffort );
		controls.SetReverserInput( 1 );
		controls.SetThrottleInput( Brake ); // Below 0, this is the dynamic brake. The air brake cuts the traction off.
		controls.SetAirBrakeInput( Brake );
	}
}
