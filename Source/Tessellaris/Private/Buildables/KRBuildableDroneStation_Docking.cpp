// The pad, its queue, and the transfer of items. Most of this runs on a worker of the factory tick.

#include "Buildables/KRBuildableDroneStation.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"

/** Returns whether a drone can still dock. One that is being dismantled dissolves for a while, and does nothing more. */
static bool IsInService( const AKRDroneVehicle* drone ) { return IsValid( drone ) && !drone->GetIsDismantled(); }

/** Sets the status that the drone's home station shows, wherever the drone is. */
static void SetStatusOfDrone( const AKRDroneVehicle& drone, EDroneStatus status )
{
	if( const AKRBuildableDroneStation* const Home = drone.GetHomeStation(); IsValid( Home ) && IsValid( Home->GetInfo() ) )
	{
		Home->GetInfo()->SetDroneStatus( status );
	}
}

// --- The queue ---

int32 AKRBuildableDroneStation::RequestDocking( AKRDroneVehicle* droneToDock )
{
	if( !HasAuthority() )
	{
		return INDEX_NONE;
	}
	if( !IsValid( droneToDock ) )
	{
		UE_LOG( LogDroneStation, Error, TEXT( "Trying to request docking for invalid drone." ) );
		return INDEX_NONE;
	}
	if( IsDroneInQueue( droneToDock ) )
	{
		// A drone that is already waiting gets INDEX_NONE too, not its present place.
		return INDEX_NONE;
	}
	SetHasDronesInQueue( true );
	// The result is the place in the queue, counted from 0: with two drones waiting, the next gets
	// 2.
	return mDroneDockingQueue.Add( droneToDock );
}

void AKRBuildableDroneStation::SetHasDronesInQueue( bool hasDronesInQueue )
{
	if( hasDronesInQueue != mStationHasDronesInQueue )
	{
		mStationHasDronesInQueue = hasDronesInQueue;
		// The event belongs on the game thread, while this may run on a factory worker. The value
		// is captured, so a later change cannot alter what this call reports.
		KRGameThread::RunOrPost( this, [ hasDronesInQueue ]( AKRBuildableDroneStation& self ) { self.OnStationHasDroneQueueUpdated( hasDronesInQueue ); } );
	}
}

// Has to follow every removal from the queue, since the drones behind move up. Entries are used
// unchecked, which is why Factory_Tick sweeps out the unusable ones first.
void AKRBuildableDroneStation::TellQueuePositions()
{
	for( int32 Position = 0; Position < mDroneDockingQueue.Num(); ++Position )
	{
		mDroneDockingQueue[ Position ]->UpdateDockingQueuePosition( Position );
	}
	SetHasDronesInQueue( !mDroneDockingQueue.IsEmpty() );
}

void AKRBuildableDroneStation::Factory_Tick( float dt )
{
	if( HasAuthority() )
	{
		if( mDroneDockingQueue.RemoveAll( []( const AKRDroneVehicle* drone ) { return !IsInService( drone ); } ) > 0 )
		{
			TellQueuePositions();
		}
		if( !IsValid( mDockedDrone ) )
		{
			// The drone on the pad may have been destroyed. With no valid drone, Undock ends a
			// transfer that is still running and clears the pointer.
			Undock( false );
		}
	}
	Super::Factory_Tick( dt );
}

// --- The pad ---

void AKRBuildableDroneStation::Undock( bool isQuiet )
{
	if( !HasAuthority() )
	{
		return;
	}
	// The transfer ends while mDockedDrone is still set, because SetItemTransferringStage uses it
	// to tell the drone and its home station.
	if( IsTransferringItems() )
	{
		EndItemTransfer();
	}
	if( IsValid( mDockedDrone ) && !isQuiet )
	{
		// The pad stays taken here and is freed in EndTakeoffSequence. A quiet undocking frees it
		// at once and tells the drone nothing.
		mDockedDrone->OnUndocked();
	}
	else
	{
		mDockedDrone = nullptr;
	}
}

void AKRBuildableDroneStation::StartDockingSequence_Implementation( AKRDroneVehicle* drone ) {}

void AKRBuildableDroneStation::EndDockingSequence_Implementation( AKRDroneVehicle* drone, bool shouldTransferItems )
{
	if( drone != mDockedDrone )
	{
		UE_LOG( LogDroneStation, Warning, TEXT( "Trying to finalize docking for unexpected drone. " ) );
		return;
	}
	if( IsValid( drone ) && shouldTransferItems )
	{
		// A transfer starts with unloading even if the drone is empty; the first step then finds
		// nothing to move and goes on to loading.
		SetItemTransferringStage( EItemTransferringStage::ITS_UNLOAD );
		UE_LOG( LogDroneStation, Verbose, TEXT( "Drone Station: Started item transfer" ) );
	}
}

void AKRBuildableDroneStation::StartTakeoffSequence_Implementation( AKRDroneVehicle* drone ) {}

void AKRBuildableDroneStation::EndTakeoffSequence_Implementation( AKRDroneVehicle* drone )
{
	if( drone != mDockedDrone )
	{
		UE_LOG( LogDroneStation, Warning, TEXT( "A drone has taken off from a pad that it did not hold." ) );
		return;
	}
	mDockedDrone = nullptr;
	// Keeps the next drone from docking until this one has moved away, see
	// Factory_ForgetDepartedDrone.
	mRecentlyDockedDrone = drone;
}

void AKRBuildableDroneStation::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	// The order saves ticks: a pad that has just become clear is given away in the same tick, and
	// a drone whose transfer has just ended can leave in it.
	Factory_ForgetDepartedDrone();
	Factory_DockNextDrone();
	Factory_ExchangeItems( dt );
	Factory_SendDroneOff();
}

void AKRBuildableDroneStation::Factory_ForgetDepartedDrone()
{
	constexpr double ClearDistance = 100.0;
	// Only the horizontal distance counts, so climbing straight up does not clear the pad. An
	// offset of 60 and 80 does: 3600 + 6400 equals 100 squared.
	if( IsValid( mRecentlyDockedDrone )
		&& FVector::DistSquared2D( mRecentlyDockedDrone->GetActorLocation(), GetDroneDockingStartLocation() ) >= FMath::Square( ClearDistance ) )
	{
		mRecentlyDockedDrone = nullptr;
	}
}

void AKRBuildableDroneStation::Factory_DockNextDrone()
{
	if( !IsValid( mDockedDrone ) && !IsValid( mRecentlyDockedDrone ) && !mDroneDockingQueue.IsEmpty() )
	{
		mDockedDrone = mDroneDockingQueue[ 0 ];
		mDroneDockingQueue.RemoveAt( 0 );
		mDockedDrone->BeginDocking( this );
		TellQueuePositions();
	}
}

void AKRBuildableDroneStation::Factory_SendDroneOff()
{
	// A drone that already has a destination is skipped, or each further tick would prepare
	// another trip for it.
	if( !IsValid( mDockedDrone ) || mDockedDrone->GetCurrentDockingState() != EDroneDockingState::DS_DOCKED || IsTransferringItems()
		|| IsValid( mDockedDrone->GetCurrentDestinationStation() ) )
	{
		return;
	}
	AKRDroneVehicle& Drone = *mDockedDrone;
	const bool IsVisitor = &Drone != mStationDrone;
	const AKRDroneStationInfo* const PairedStation = mInfo->GetPairedStation();
	// The station's own drone flies to the paired station and waits here while there is none. A
	// visitor goes home and needs no pairing.
	if( !IsVisitor && !IsValid( PairedStation ) )
	{
		return;
	}

	AKRBuildableDroneStation* const Destination = IsVisitor ? Drone.GetHomeStation() : PairedStation->GetStation();
	if( !Drone.PrepareTripFromDockedStation( Destination ) )
	{
		// The drone stays docked, so the trip is tried again on the next tick.
		SetStatusOfDrone( Drone, EDroneStatus::EDS_NOT_ENOUGH_FUEL );
	}
	else if( !( IsVisitor ? Drone.TravelToStation( Destination, true ) : Drone.BeginNewTrip( Destination ) ) )
	{
		// The trip was prepared but did not start, so the preparation is undone before the next
		// tick prepares it again.
		Drone.RefundLeg();
	}
}

// --- Items ---

void AKRBuildableDroneStation::Factory_CollectInput_Implementation()
{
	for( UKRFactoryConnectionComponent* const Input : mInputConnections )
	{
		UKRInventoryComponent& Inventory = Input->ComponentHasTag( sFuelTag ) ? *mFuelInventory : *mInputInventory;
		const auto HasRoom = [ &Inventory ]( const FInventoryItem& item ) { return Inventory.HasEnoughSpaceForItem( item ); };
		const auto Store = [ &Inventory ]( const FInventoryStack& stack ) { Inventory.AddStack( stack ); };
		Factory_GrabOfferedItems( *Input, nullptr, HasRoom, Store );
	}
}

void AKRBuildableDroneStation::Factory_ExchangeItems( float dt )
{
	if( !IsValid( mDockedDrone ) || !IsTransferringItems() )
	{
		return;
	}
	if( !IsValid( mDockedDrone->GetStorageInventory() ) )
	{
		// Without this the stage would never return to none, and Factory_SendDroneOff would hold
		// the drone for good.
		EndItemTransfer();
		return;
	}
	mTransferProgress += dt;
	// mTransferSpeed is the time per step, and has to be above zero. At 1 second a tick of 2.5
	// makes two steps and carries 0.5 over. A step that returns false ends the work for this tick.
	while( mTransferProgress >= mTransferSpeed )
	{
		mTransferProgress -= mTransferSpeed;
		if( !Factory_TransferStep() )
		{
			return;
		}
	}
}

bool AKRBuildableDroneStation::Factory_TransferStep()
{
	UKRInventoryComponent& Cargo = *mDockedDrone->GetStorageInventory();
	if( mItemTransferringStage == EItemTransferringStage::ITS_UNLOAD )
	{
		switch( ItemTransferTick( Cargo, *mOutputInventory, true ) )
		{
		case ETransferResult::Moved: SetStatusOfDrone( *mDockedDrone, EDroneStatus::EDS_UNLOADING ); return true;
		// The stage stays at unloading, so a drone with cargo left waits until the output
		// inventory has room.
		case ETransferResult::NoRoom: SetStatusOfDrone( *mDockedDrone, EDroneStatus::EDS_CANNOT_UNLOAD ); return false;
		case ETransferResult::NothingToMove: break;
		}
		UE_LOG( LogDroneStation, Verbose, TEXT( "Drone Station: Finished Unloading, starting Loading." ) );
		SetItemTransferringStage( EItemTransferringStage::ITS_LOAD );
	}

	if( ItemTransferTick( *mInputInventory, Cargo, false ) != ETransferResult::NothingToMove )
	{
		return true;
	}
	// Reached when nothing more can be loaded, whether the input is empty or the cargo is full.
	if( mDockedDrone != mStationDrone || IsValid( mInfo->GetPairedStation() ) )
	{
		EndItemTransfer();
	}
	return false; // The station's own drone stays and goes on loading until there is somewhere to fly.
}

AKRBuildableDroneStation::ETransferResult AKRBuildableDroneStation::ItemTransferTick(
	UKRInventoryComponent& source, UKRInventoryComponent& target, bool isUnloading ) const
{
	for( int32 Slot = source.GetFirstIndexWithItem(); Slot != INDEX_NONE; Slot = source.GetFirstIndexWithItem( Slot + 1 ) )
	{
		FInventoryStack Batch = source.GetStackFromIndex( Slot );
		// With a stack size of 100 and a share of 0.25 a batch is 25 items, or 12 if the slot
		// holds only 12. A stack size of 1 gives 0, which is raised to 1 so that such items move
		// at all.
		const int32 BatchSize = int32( UKRItemDescriptor::GetStackSize( Batch.Item.ItemClass ) * mStackTransferSize );
		Batch.NumItems = FMath::Min( FMath::Max( BatchSize, 1 ), Batch.NumItems );
		// A batch that does not fit is passed over, and a later slot with another item may still
		// go.
		if( target.HasEnoughSpaceForStack( Batch ) )
		{
			target.AddStack( Batch );
			source.RemoveFromIndex( Slot, Batch.NumItems );
			return ETransferResult::Moved;
		}
	}
	// Only unloading reports a lack of room. A full drone that is being loaded counts as done, or
	// it could never leave.
	return isUnloading && !source.IsEmpty() ? ETransferResult::NoRoom : ETransferResult::NothingToMove;
}

void AKRBuildableDroneStation::SetItemTransferringStage( EItemTransferringStage stage )
{
	mItemTransferringStage = stage;
	if( !IsValid( mDockedDrone ) )
	{
		return;
	}
	switch( stage )
	{
	case EItemTransferringStage::ITS_UNLOAD: SetStatusOfDrone( *mDockedDrone, EDroneStatus::EDS_UNLOADING ); break;
	case EItemTransferringStage::ITS_LOAD: SetStatusOfDrone( *mDockedDrone, EDroneStatus::EDS_LOADING ); break;
	case EItemTransferringStage::ITS_NONE: SetStatusOfDrone( *mDockedDrone, EDroneStatus::EDS_DOCKED ); break;
	}
	// Replication does not call this on the authority, so its own drone is told by hand.
	OnRep_ItemTransferringStage();
}

void AKRBuildableDroneStation::OnRep_ItemTransferringStage()
{
	if( IsValid( mDockedDrone ) )
	{
		KRGameThread::RunOrPost( mDockedDrone.Get(),
			[ Stage = mItemTransferringStage ]( AKRDroneVehicle& drone )
			{
				switch( Stage )
				{
				case EItemTransferringStage::ITS_UNLOAD: IKRDockableInterface::Execute_OnBeginUnloadVehicle( &drone ); break;
				case EItemTransferringStage::ITS_LOAD: IKRDockableInterface::Execute_OnBeginLoadVehicle( &drone ); break;
				case EItemTransferringStage::ITS_NONE: IKRDockableInterface::Execute_OnTransferComplete( &drone ); break;
				}
			} );
	}
}

void AKRBuildableDroneStation::EndItemTransfer()
{
	SetItemTransferringStage( EItemTransferringStage::ITS_NONE );
	// Otherwise the next drone would start with the time left over from this one.
	mTransferProgress = 0.f;
	UE_LOG( LogDroneStation, Verbose, TEXT( "Drone Station: Ended item transfer" ) );
}
