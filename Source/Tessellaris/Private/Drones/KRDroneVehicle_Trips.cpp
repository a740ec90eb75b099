// Where the drone flies, how it docks, and what its station learns of each trip.

#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "ServerTime.h"

// --- Ways ---

bool AKRDroneVehicle::TravelToStation( AKRBuildableDroneStation* station, bool shouldTransferItems )
{
	// Nothing is touched until a way is found: after a refusal, the old actions and the old
	// destination still stand.
	if( !IsValid( station ) )
	{
		UE_LOG( LogDrones, Error, TEXT( "AKRDroneVehicle::TravelToStation - Drone \"%s\" attempted to travel to null station." ), *GetName() );
		return false;
	}
	if( station == mDockedStation || !ReplaceActionsByWayTo( station->GetDroneDockingStartLocation() ) )
	{
		return false;
	}
	// Has to follow ReplaceActionsByWayTo, which clears the queue. The drone thus asks for docking
	// once it has flown the way.
	PushAction( MakeShared<FDroneAction_RequestDocking>( this, station, shouldTransferItems ) );
	mCurrentDestinationStation = station;
	return true;
}

bool AKRDroneVehicle::TravelToLocation( const FVector& location )
{
	if( !ReplaceActionsByWayTo( location ) )
	{
		return false;
	}
	PushAction( MakeShared<FDroneAction_MoveToLocation>( this, location, EDroneFlyingMode::DFM_Flying ) );
	return true;
}

bool AKRDroneVehicle::ReplaceActionsByWayTo( const FVector& location )
{
	// The path is made first, because a failure must leave the running actions and the docking as
	// they are.
	TArray<FVector> Path = GeneratePathToDestination( GetActorLocation(), location, GetWorld() );
	if( Path.IsEmpty() )
	{
		return false;
	}
	// Old actions go first, then the station undocks the drone, and only then is the way queued.
	// This keeps a takeoff that OnUndocked pushes in the meantime ahead of the flight.
	ClearAllActions( false );
	if( IsValid( mDockedStation ) )
	{
		mDockedStation->Undock( false ); // The drone takes off first.
	}

	Path.Pop(); // The last point is above the destination, which the caller's own action approaches.
	PushAction( MakeShared<FDroneAction_MoveToLocation>( this, Path[ 0 ], EDroneFlyingMode::DFM_Flying ) );
	Path.RemoveAt( 0 );
	// A way through three cells has four points: above the start, two crossings, and above the
	// destination. The drone moves to the first and traverses the two crossings. Within a single
	// cell no crossing is left, so both travel actions are omitted.
	if( !Path.IsEmpty() )
	{
		PushAction( MakeShared<FDroneAction_TravelStartSequence>( this, Path[ 0 ] ) );
		PushAction( MakeShared<FDroneAction_TraversePath>( this, Path, EDroneFlyingMode::DFM_Travel, false ) );
	}
	return true;
}

void AKRDroneVehicle::AbortTripAndReturnHome()
{
	// Ends the trip before the flight home, so that docking there finds mHasBegunTrip false and
	// records nothing.
	EndCurrentTrip( false );
	if( IsValid( mHomeStation ) )
	{
		TravelToStation( mHomeStation, false );
	}
}

void AKRDroneVehicle::NotifyPairedStationUpdated( AKRBuildableDroneStation* station )
{
	if( !mRunningAction && !mActionQueue.IsEmpty() )
	{
		// The station has just sent the drone off, and its next tick begins the first action.
		const TSharedPtr<FDroneAction> Next = mActionQueue[ 0 ];
		// Next holds its own reference, so the action survives even if its handler empties the
		// queue.
		Next->ReceiveActionEvent( EDroneActionEvent::DAE_NotifyPairedStationUpdate, station );
		return;
	}
	SendActionEvent( EDroneActionEvent::DAE_NotifyPairedStationUpdate, station );
}

// --- What the station learns of a trip ---

bool AKRDroneVehicle::BeginNewTrip( AKRBuildableDroneStation* station )
{
	// Starts the counts at zero. If the flight is refused, mHasBegunTrip stays false, and later
	// takeoffs count no cargo.
	mCurrentTripInformation = FDroneTripInformation();
	mHasBegunTrip = TravelToStation( station, true );
	return mHasBegunTrip;
}

void AKRDroneVehicle::EndCurrentTrip( bool recordTrip )
{
	// A drone that returns from a trip that was given up has nothing to record.
	if( recordTrip && mHasBegunTrip && IsValid( mHomeStation ) )
	{
		// Must come before the reset below, which wipes the collected counts.
		mHomeStation->GetInfo()->RegisterDroneTripInformation( mCurrentTripInformation );
	}
	mCurrentTripPowerCost = 0.f;
	mCurrentTripInformation = FDroneTripInformation();
	mHasBegunTrip = false;
}

/** Counts the items of an inventory, and sums up which shares of a full stack its slots hold. */
static void CountCargo( const UKRInventoryComponent& inventory, int32& out_items, float& out_stacks )
{
	out_items = 0;
	out_stacks = 0.f;
	for( int32 Slot = inventory.GetFirstIndexWithItem(); Slot != INDEX_NONE; Slot = inventory.GetFirstIndexWithItem( Slot + 1 ) )
	{
		const FInventoryStack& Stack = inventory.GetStackFromIndex( Slot );
		out_items += Stack.NumItems;
		// The cast avoids integer division. Slots with 50 of 200 and 100 of 100 items give 150
		// items and 0.25 + 1 = 1.25 stacks.
		out_stacks += Stack.NumItems / float( UKRItemDescriptor::GetStackSize( Stack.Item.ItemClass ) );
	}
}

// --- Docking ---

void AKRDroneVehicle::SetHomeStation( AKRBuildableDroneStation* station )
{
	// Both stations are set before the state, because SetDockingState reports to the home
	// station's info and then to the docked station.
	mHomeStation = mDockedStation = station;
	SetDockingState( EDroneDockingState::DS_DOCKED );
	UpdateRepresentation(); // The map's text names the home station.
}

void AKRDroneVehicle::SetDockingState( EDroneDockingState state )
{
	// The status belongs to the home station, so it changes there even when the drone docks or
	// takes off elsewhere.
	if( AKRDroneStationInfo* const HomeInfo = IsValid( mHomeStation ) ? mHomeStation->GetInfo() : nullptr )
	{
		switch( state )
		{
		case EDroneDockingState::DS_UNDOCKED: HomeInfo->SetDroneStatus( EDroneStatus::EDS_EN_ROUTE ); break;
		case EDroneDockingState::DS_DOCKING: HomeInfo->SetDroneStatus( EDroneStatus::EDS_DOCKING ); break;
		case EDroneDockingState::DS_DOCKED: HomeInfo->SetDroneStatus( EDroneStatus::EDS_DOCKED ); break;
		case EDroneDockingState::DS_TAKEOFF: HomeInfo->SetDroneStatus( EDroneStatus::EDS_TAKEOFF ); break;
		}
	}
	mCurrentDockingState.State = state;
	// State and start time are both written before the notify, whose handlers receive the state
	// together with its age.
	mCurrentDockingState.StateStartTime = float( GetServerTimeOf( GetWorld() ) );
	OnRep_DockingState();
}

float AKRDroneVehicle::GetTimeSinceDockingStateChanged() const
{
	// Measured on the server's clock: a state entered at 120 s and read at 123.5 s is 3.5 s old. A
	// machine that learns of the state late can thus join its sequence midway. Without a game
	// state, the age is 0.
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	return GameState ? float( GameState->GetServerWorldTimeSeconds() ) - mCurrentDockingState.StateStartTime : 0.f;
}

void AKRDroneVehicle::OnRep_DockingState()
{
	OnDockingStateChanged( mCurrentDockingState.State, GetTimeSinceDockingStateChanged() );
	// The docked station hears of each change of state as well. A change of the station alone
	// calls just that second notify, so a station that arrives later still gets the current state.
	OnRep_DockedStation();
}

void AKRDroneVehicle::OnRep_DockedStation()
{
	if( IsValid( mDockedStation ) )
	{
		mDockedStation->OnDockingStateChanged( mCurrentDockingState.State, GetTimeSinceDockingStateChanged() );
	}
}

void AKRDroneVehicle::BeginDocking( AKRBuildableDroneStation* station )
{
	// Set before the event, so that the action which handles it already finds the station here.
	mDockedStation = station;
	SendActionEvent( EDroneActionEvent::DAE_BeginDocking, nullptr );
}

// The payload is the address of the parameter and dies with this call, so a receiver has to copy
// the value.
void AKRDroneVehicle::UpdateDockingQueuePosition( int32 position ) { SendActionEvent( EDroneActionEvent::DAE_UpdateQueuePosition, &position ); }

// Hands over the station now, because EndTakeoffSequence clears mDockedStation.
void AKRDroneVehicle::OnUndocked() { PushAction( MakeShared<FDroneAction_TakeoffSequence>( this, mDockedStation ) ); }

void AKRDroneVehicle::OnDockedStationDestroyed()
{
	if( IsValid( mDockedStation ) )
	{
		mDockedStation->Undock( true );
	}
	// Cleared before the next two calls: the state would otherwise be reported to the destroyed
	// station, and the way home would undock from it once more.
	mDockedStation = nullptr;
	SetDockingState( EDroneDockingState::DS_UNDOCKED );
	AbortTripAndReturnHome();
}

void AKRDroneVehicle::StartDockingSequence_Implementation( AKRBuildableDroneStation* station )
{
	if( HasAuthority() && IsValid( station ) )
	{
		SetDockingState( EDroneDockingState::DS_DOCKING );
		station->StartDockingSequence( this );
	}
}

void AKRDroneVehicle::EndDockingSequence_Implementation( AKRBuildableDroneStation* station, bool shouldTransferItems )
{
	if( !HasAuthority() )
	{
		return;
	}
	mCurrentDestinationStation = nullptr;
	if( !IsValid( station ) )
	{
		// The station vanished during the approach, so the drone counts as flying again and gives
		// up the trip.
		SetDockingState( EDroneDockingState::DS_UNDOCKED );
		AbortTripAndReturnHome();
		return;
	}
	SetDockingState( EDroneDockingState::DS_DOCKED );
	station->EndDockingSequence( this, shouldTransferItems );
	// Only docking at home ends the trip. At the other station the data is kept, because the
	// return cargo is still to be counted.
	if( station == mHomeStation )
	{
		EndCurrentTrip( true );
	}
}

void AKRDroneVehicle::StartTakeoffSequence_Implementation( AKRBuildableDroneStation* station )
{
	if( !IsValid( station ) )
	{
		return;
	}
	SetDockingState( EDroneDockingState::DS_TAKEOFF );
	station->StartTakeoffSequence( this );
	if( !HasAuthority() || !mHasBegunTrip )
	{
		return;
	}
	FDroneTripInformation& Trip = mCurrentTripInformation;
	// Cargo is counted at takeoff, once for each direction: what leaves home is outgoing, what
	// leaves another station is incoming. Flights outside a trip are not counted.
	if( station == mHomeStation )
	{
		CountCargo( *mStorageInventory, Trip.OutgoingItemCount, Trip.OutgoingItemStacks );
	}
	else
	{
		CountCargo( *mStorageInventory, Trip.IncomingItemCount, Trip.IncomingItemStacks );
	}
}

void AKRDroneVehicle::EndTakeoffSequence_Implementation( AKRBuildableDroneStation* station )
{
	if( IsValid( station ) )
	{
		// The state changes while mDockedStation is still set, so that the station hears of it
		// too. The pointer is cleared afterwards.
		SetDockingState( EDroneDockingState::DS_UNDOCKED );
		station->EndTakeoffSequence( this );
	}
	mDockedStation = nullptr;
	mPaidLegEnergy = 0.f; // The drone flies now, so the leg is not refunded any more.
}

void AKRDroneVehicle::StartTravelStartSequence_Implementation() {}

void AKRDroneVehicle::EndTravelStartSequence_Implementation() {}
