/*
 * Handles the vehicle's side of docking at truck stations, both for trucks on a path and for
 * docking by hand. mInfo holds the station of a regular stay, while mRefuelingStation is the one a
 * player may dock to. WasDocked and WasUndocked bracket a stay, and mWasFuelAdded records in
 * between whether the fuel account has to start again. A changed transfer or manual docking state
 * calls its OnRep method directly.
 */
#include "Buildables/KRBuildableDockingStation.h"
#include "Inventory/KRInventoryComponent.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

// --- The station's view of the vehicle ---

bool AKRWheeledVehicle::CanDock_Implementation( EDockStationType atStation ) const
{
	if( atStation != EDockStationType::DST_TRUCK || mIsDismantled )
	{
		return false;
	}
	const UKRSplinePathMovementComponent* const Simulation = IsFollowingPath() ? mInfo->GetSimulationMovement() : nullptr;
	const AKRTargetPoint* const Target = Simulation ? Simulation->GetTarget() : nullptr;
	// A truck on a path may dock only if its current target is a docking target claimed by this
	// truck. Without a path any truck station is allowed.
	return !IsFollowingPath() || ( Target && Target->IsDockingTarget() && Target->GetClaimedBy() == mInfo );
}

void AKRWheeledVehicle::WasDocked_Implementation( AKRBuildableDockingStation* atStation )
{
	if( mIsServerVehicle )
	{
		mDockingTime = GetLocalTime();
		mInfo->SetCurrentStation( atStation );
		// Cleared on arrival, so that WasUndocked restarts the fuel account only for fuel added
		// during this stay.
		mWasFuelAdded = false;
	}
}

void AKRWheeledVehicle::WasUndocked_Implementation()
{
	if( mIsServerVehicle )
	{
		mInfo->SetCurrentStation( nullptr );
		RestartFuelAccountAfterRefueling();
	}
}

void AKRWheeledVehicle::OnTransferComplete_Implementation()
{
	for( bool* const Flag : { &mIsLoadingVehicle, &mIsUnloadingVehicle } )
	{
		if( *Flag )
		{
			SetTransferFlag( *Flag, false );
		}
	}
}

void AKRWheeledVehicle::SetTransferFlag( bool& flag, bool value )
{
	flag = value;
	OnRep_TransferStatusChanged();
}

void AKRWheeledVehicle::OnRep_TransferStatusChanged()
{
	TransferStatusChangedDelegate.Broadcast();
	// Only a start sets the time and state. When the flags are cleared both are kept, so a running
	// animation plays to its end in GetTransferAnimationState.
	if( mIsLoadingVehicle || mIsUnloadingVehicle )
	{
		mTransferAnimationStartTime = GetLocalTime();
		mTransferAnimationState = mIsLoadingVehicle ? ETransferAnimationState::TS_Loading : ETransferAnimationState::TS_Unloading;
	}
}

ETransferAnimationState AKRWheeledVehicle::GetTransferAnimationState( float animationLength, float& out_animationTime ) const
{
	// With a start at 100 and a length of 5, time 103 gives 3 and the stored state, and 106 gives
	// 6 and TS_None.
	out_animationTime = GetLocalTime() - mTransferAnimationStartTime;
	return out_animationTime > animationLength ? ETransferAnimationState::TS_None : mTransferAnimationState;
}

void AKRWheeledVehicle::Dismantle_Implementation()
{
	if( HasAuthority() && !mIsDismantled )
	{
		// The truck dissolves for a while, and must neither block the road nor receive anything more.
		LeaveOtherStations( nullptr );
		ClearTargetList(); // A save of this moment lacks the truck, and nobody could remove its path any more.
	}
	Super::Dismantle_Implementation();
}

// The given station is the one to keep, so null leaves both the refueling station and the current
// one.
void AKRWheeledVehicle::LeaveOtherStations( const AKRBuildableDockingStation* station )
{
	if( mRefuelingStation && mRefuelingStation != station )
	{
		mRefuelingStation->ReleaseVehicle( this );
	}
	if( mInfo && mInfo->GetCurrentStation() != station )
	{
		mInfo->LeaveCurrentStation();
	}
}

// --- Stations at which a player stands ---

bool AKRWheeledVehicle::CanBeRefueled() const
{
	return !mIsDismantled && !mRefuelingStation && mInfo && !mInfo->GetCurrentStation() && !mInfo->IsFollowingPath();
}

void AKRWheeledVehicle::FindRefuelingStation()
{
	TArray<AActor*> Stations;
	GetOverlappingActors( Stations, AKRBuildableDockingStation::StaticClass() );
	for( AActor* const Actor : Stations )
	{
		AKRBuildableDockingStation* const Station = CastChecked<AKRBuildableDockingStation>( Actor );
		if( Station->CanBeRefuelingVehicle( this ) )
		{
			Station->SetRefuelingVehicle( this );
			// The first station that accepts the vehicle wins, even if it overlaps several.
			return;
		}
	}
}

void AKRWheeledVehicle::SetRefuelingStation( AKRBuildableDockingStation* station )
{
	mRefuelingStation = station;
	UpdateManualDockingState();
}

void AKRWheeledVehicle::UpdateManualDockingState()
{
	EManualDockingState State = EManualDockingState::MDS_NoDocking;
	// A station with a docked actor, be it this vehicle or another, offers no manual docking.
	if( mRefuelingStation && !mRefuelingStation->GetDockedActor() )
	{
		State = mRefuelingStation->GetIsInLoadMode() ? EManualDockingState::MDS_CanLoad : EManualDockingState::MDS_CanUnload;
	}
	if( State != mManualDockingState )
	{
		mManualDockingState = State;
		OnRep_ManualDockingState();
	}
}

void AKRWheeledVehicle::DockToRefuelingStation()
{
	if( mRefuelingStation && !mRefuelingStation->GetDockedActor() )
	{
		mRefuelingStation->DockActor( this );
		// The dock may now be taken, so the offer to load or unload must be worked out again.
		UpdateManualDockingState();
	}
}
