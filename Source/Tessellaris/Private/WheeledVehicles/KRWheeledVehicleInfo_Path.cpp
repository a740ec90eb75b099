/*
 * Joins the vehicle, its target list and the spline movement while a path is followed, and decides
 * when the vehicle may leave a docking station. Switching path following on ends in
 * TryStartSplinePathMovement, which looks for a target and starts the movement on the server;
 * reached targets are passed back to the vehicle. The dock decision combines unloading, power,
 * docking time and fuel.
 */
#include "Buildables/KRBuildableDockingStation.h"
#include "Engine/World.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

AKRDrivingTargetList* AKRWheeledVehicleInfo::GetTargetList() const { return mSimulationMovement ? mSimulationMovement->GetTargetList() : nullptr; }

bool AKRWheeledVehicleInfo::IsOnCanonPath() const { return !mSimulationMovement || mSimulationMovement->IsOnPath(); }

FVector AKRWheeledVehicleInfo::GetRealActorLocation()
{
	return mIsFollowingPath && mSimulationMovement ? mSimulationMovement->GetSimulatedLocation() : GetVehicleLocation();
}

FRotator AKRWheeledVehicleInfo::GetRealActorRotation()
{
	return mIsFollowingPath && mSimulationMovement ? mSimulationMovement->GetSimulatedRotation() : GetVehicleRotation();
}

void AKRWheeledVehicleInfo::SetIsFollowingPath( bool isFollowingPath )
{
	if( isFollowingPath == mIsFollowingPath )
	{
		return;
	}
	mIsFollowingPath = isFollowingPath;
	IsFollowingPathChanged( isFollowingPath );
	if( mVehicle && isFollowingPath )
	{
		mVehicle->LeaveOtherStations( nullptr );
	}
	else if( mVehicle )
	{
		mVehicle->StopSpeedMatching();
	}
	TryStartSplinePathMovement();
}

void AKRWheeledVehicleInfo::TryStartSplinePathMovement()
{
	AKRDrivingTargetList* const TargetList = GetTargetList();
	if( !mIsServerProxy || !mIsFollowingPath || !TargetList )
	{
		return;
	}
	if( TargetList->GetTargetCount() == 0 )
	{
		// A count of 0 is taken as not yet calculated.
		TargetList->CalculateTargetCount();
	}
	if( !mTarget )
	{
		mVehicle->PickNextTarget();
	}
	// Tested again because PickNextTarget may have found nothing, and the movement then isn't
	// started.
	if( mTarget )
	{
		mSimulationMovement->StartSplinePathMovement_Server( mTarget );
		mSimulationMovement->SetPaused( false );
	}
}

// --- Targets ---

void AKRWheeledVehicleInfo::SetTarget( AKRTargetPoint* target )
{
	mTarget = target;
	if( !target && mIsServerProxy && mSimulationMovement )
	{
		mSimulationMovement->ResetTarget( true );
	}
}

void AKRWheeledVehicleInfo::OnTargetDestroyed( AKRTargetPoint* target )
{
	if( target == mTarget )
	{
		SetTarget( nullptr );
	}
	// SetTarget resets the movement on the server alone, so a client does it here, whichever
	// target was destroyed.
	if( !mIsServerProxy && mSimulationMovement )
	{
		mSimulationMovement->ResetTarget( true );
	}
}

void AKRWheeledVehicleInfo::OnSimulationTargetReached( AKRTargetPoint* target )
{
	if( mVehicle )
	{
		mVehicle->OnSimulationTargetReached( target );
	}
}

// --- The station ---

void AKRWheeledVehicleInfo::LeaveCurrentStation()
{
	// The station may hold another actor by now, which must not be undocked. The pointer is
	// cleared in both cases.
	if( IsValid( mCurrentStation ) && mCurrentStation->GetDockedActor() == mVehicle )
	{
		mCurrentStation->Undock( true );
	}
	mCurrentStation = nullptr;
}

bool AKRWheeledVehicleInfo::ShouldStayAtDock()
{
	if( !IsValid( mCurrentStation ) )
	{
		return false;
	}
	if( mCurrentStation->IsLoadUnloading() && !mCurrentStation->GetIsInLoadMode() )
	{
		return true;
	}
	const float Now = float( GetWorld()->GetTimeSeconds() );
	if( !mCurrentStation->HasPower() && mCurrentStation->RunsOnPower() )
	{
		// Restarts the docking time while power is out, so the minimum counts from its return:
		// with a minimum of 10 s and power back at 50 s, the vehicle stays until at least 60 s.
		mVehicle->SetDockingTime( Now );
		return true;
	}
	// ShouldStayForFuel also updates the station's status, and the short circuit holds that back
	// until the minimum time is over.
	return Now - mVehicle->GetDockingTime() < mCurrentStation->GetMinimumDockingTime() || ShouldStayForFuel();
}

bool AKRWheeledVehicleInfo::ShouldStayForFuel()
{
	EDockingStationStatus Status = mCurrentStation->GetInfo()->GetStationStatus();
	if( Status == EDockingStationStatus::DSS_FuelTypeWarning && mCurrentStation->HasSufficientFuelType() )
	{
		Status = EDockingStationStatus::DSS_Operational;
	}
	const AKRDrivingTargetList* const TargetList = GetTargetList();
	const float FuelOfLap = TargetList ? TargetList->GetPathFuelConsumption() : 0.f;
	const bool HasFullTank = mVehicle->HasFullTank();
	// A full tank that can't cover a lap raises the warning, yet doesn't hold the vehicle: with
	// 900 needed and a maximum of 600, the method warns and returns false. With fuel added, 900
	// needed and 700 in a tank that isn't full, it returns true.
	if( mVehicle->WasFuelAdded() && HasFullTank && mCurrentFuelClass && AKRWheeledVehicle::GetMaxFuelEnergy( mCurrentFuelClass ) < FuelOfLap )
	{
		Status = EDockingStationStatus::DSS_FuelTypeWarning;
	}
	mCurrentStation->GetInfo()->SetStationStatus( Status );
	return mVehicle->WasFuelAdded() && !HasFullTank && FuelOfLap > mVehicle->GetTotalFuelEnergy();
}
