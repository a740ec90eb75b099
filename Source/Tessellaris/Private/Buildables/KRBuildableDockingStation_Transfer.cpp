/*
 * Moves items and fuel between the station and its vehicles in the factory tick, and derives the
 * rates that the station shows. Items go in timed batches until the source is empty or the target
 * has no room, which ends the transfer once per docking. Fuel flows to the docked and the
 * refueling vehicle regardless of that transfer. Docking times and transferred amounts feed
 * running averages per vehicle, from which the rates are summed up again after each docking,
 * transfer or change of vehicles.
 */
#include "Buildables/KRBuildableDockingStation.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameThread.h"
#include "WheeledVehicles/KRDockableInterface.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

// The same name registers the property and marks it dirty in Factory_TickProducing, so it must
// match the member's name exactly.
static const FName TransferProgressName( TEXT( "mTransferProgress" ) );

void AKRBuildableDockingStation::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), TransferProgressName );
}

// --- The factory tick ---

void AKRBuildableDockingStation::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	// The docked actor was destroyed without undocking. It frees the station, and there is nobody
	// left to notify.
	if( mHasDockedActor && !IsValid( mDockedActor ) )
	{
		Undock( false );
	}
	if( mVehicleFuelConsumptionRate == 0.f && mLastFuelClass && !mDockingVehicles.IsEmpty() )
	{
		UpdateVehicleFuelConsumptionRate(); // The path of a vehicle may have got its fuel account since the last time.
	}
	for( auto& Entry : mDockingVehicleStatistics )
	{
		// Time counts from the first docking that gave an average; before that there is no
		// interval to measure.
		if( Entry.Value.mWeightedAverageTimeBetweenDocks > 0.f )
		{
			Entry.Value.mTimeSinceLastDocking += dt;
		}
	}
}

bool AKRBuildableDockingStation::CanProduce_Implementation() const
{
	return Super::CanProduce_Implementation() && ( IsValid( mDockedActor ) || mRefuelingVehicle.IsValid() );
}

EProductionStatus AKRBuildableDockingStation::GetProductionIndicatorStatus() const
{
	return CanRun() ? EProductionStatus::IS_PRODUCING : EProductionStatus::IS_ERROR;
}

void AKRBuildableDockingStation::Factory_CollectInput_Implementation()
{
	const auto CollectInto = [ this ]( UKRInventoryComponent& inventory, const TArray<UKRFactoryConnectionComponent*>& inputs )
	{
		// Both inventories are asked for room per item, so a full one leaves the offered items on
		// their conveyor.
		const auto HasRoom = [ &inventory ]( const FInventoryItem& item ) { return inventory.HasEnoughSpaceForItem( item ); };
		const auto Store = [ &inventory ]( const FInventoryStack& stack ) { inventory.AddStack( stack ); };
		for( UKRFactoryConnectionComponent* const Input : inputs )
		{
			Factory_GrabOfferedItems( *Input, nullptr, HasRoom, Store );
		}
	};
	CollectInto( *mFuelInventory, mFuelInputs );
	CollectInto( *mInventory, mItemInputs );
}

void AKRBuildableDockingStation::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	AKRWheeledVehicle* const DockedVehicle = IsValid( mDockedActor ) ? Cast<AKRWheeledVehicle>( mDockedActor ) : nullptr;
	AKRWheeledVehicle* const RefuelingVehicle = mRefuelingVehicle.Get();
	if( IsValid( mDockedActor ) )
	{
		mTransferProgress += dt;
		// mTransferSpeed is the number of seconds per batch. With 1 second and ticks of 0.3, a
		// batch moves at the fourth tick, at 1.2; the rest of 0.2 is dropped, and one tick moves
		// one batch at most.
		if( mTransferProgress >= mTransferSpeed )
		{
			mTransferProgress = 0.f;
			UKRInventoryComponent* const DockInventory = mIsLoadUnloading ? IKRDockableInterface::Execute_GetDockInventory( mDockedActor ) : nullptr;
			if( DockInventory && !Factory_TransferBatch( *DockInventory ) )
			{
				LoadUnloadVehicleComplete();
			}
		}
		mPropertyReplicator.MarkPropertyDirty( TransferProgressName );
	}
	// A vehicle that is both docked and refueling appears once in the list, or it would get fuel
	// at twice the speed.
	for( AKRWheeledVehicle* const Vehicle : { DockedVehicle, RefuelingVehicle == DockedVehicle ? nullptr : RefuelingVehicle } )
	{
		if( Vehicle )
		{
			Factory_LoadFuel( *Vehicle, dt / mFuelTransferSpeed );
		}
	}
}

// Returns whether another batch may follow: false means that the source is empty or that the
// target has no room for the whole batch.
bool AKRBuildableDockingStation::Factory_TransferBatch( UKRInventoryComponent& dockInventory )
{
	UKRInventoryComponent& From = mIsInLoadMode ? *mInventory : dockInventory;
	UKRInventoryComponent& To = mIsInLoadMode ? dockInventory : *mInventory;
	const int32 Slot = mIsInLoadMode ? From.GetFullestStackIndex() : From.GetFirstIndexWithItem();
	if( Slot == INDEX_NONE )
	{
		return false;
	}
	FInventoryStack Batch = From.GetStackFromIndex( Slot );
	// With a stack size of 200 and a transfer size of 0.25, a batch has 50 items. A stack size of
	// 1 would round down to 0 and never move, hence the minimum of 1; the slot's content is the
	// upper limit.
	const int32 BatchSize = FMath::FloorToInt( UKRItemDescriptor::GetStackSize( Batch.Item.ItemClass ) * mStackTransferSize );
	Batch.NumItems = FMath::Min( FMath::Max( BatchSize, 1 ), Batch.NumItems );
	if( !To.HasEnoughSpaceForStack( Batch ) )
	{
		return false;
	}
	To.AddStack( Batch );
	From.RemoveFromIndex( Slot, Batch.NumItems );
	mItemsTransferred += Batch.NumItems;
	return !From.IsEmpty();
}

void AKRBuildableDockingStation::LoadUnloadVehicleComplete()
{
	// The batch that ends a transfer and a later Undock both come here, and this check lets just
	// the first one count.
	if( !mIsLoadUnloading )
	{
		return;
	}
	mIsLoadUnloading = false;
	if( !IsValid( mDockedActor ) )
	{
		return;
	}
	if( FDockingVehicleStatistics* const Statistics = mDockingVehicleStatistics.Find( Cast<AKRWheeledVehicle>( mDockedActor ) ) )
	{
		float& Average = Statistics->mWeightedAverageItemsTransferred;
		// Each new transfer weighs as much as all earlier ones together: an average of 100 and a
		// transfer of 50 give 75.
		Average = Average == 0.f ? mItemsTransferred : ( Average + mItemsTransferred ) * 0.5f;
		UpdateItemTransferRate();
	}
	mItemsTransferred = 0.f;
	KRGameThread::Post( mDockedActor.Get(), []( AActor& actor ) { IKRDockableInterface::Execute_OnTransferComplete( &actor ); } );
}

void AKRBuildableDockingStation::Factory_LoadFuel( AKRWheeledVehicle& vehicle, float numStacks )
{
	const int32 Slot = mFuelInventory->GetFirstIndexWithItem();
	if( Slot == INDEX_NONE )
	{
		return;
	}
	FInventoryStack Fuel = mFuelInventory->GetStackFromIndex( Slot );
	// Consumption depends on the kind of fuel, so a new class needs a new rate at once.
	if( mLastFuelClass != Fuel.Item.ItemClass )
	{
		mLastFuelClass = Fuel.Item.ItemClass;
		UpdateVehicleFuelConsumptionRate();
	}
	const int32 StackSize = UKRItemDescriptor::GetStackSize( mLastFuelClass );
	// Rounding up moves at least one item per tick: a stack of 100 and 0.005 stacks give 0.5,
	// which becomes 1. One call moves a full stack at most.
	Fuel.NumItems = FMath::Min3( FMath::CeilToInt( StackSize * numStacks ), StackSize, Fuel.NumItems );

	// A tank that had to take the whole amount would never get full, and its truck might wait for that.
	if( const int32 NumAdded = vehicle.GetFuelInventory()->AddStack( Fuel, true ); NumAdded > 0 )
	{
		mFuelInventory->RemoveFromIndex( Slot, NumAdded );
	}
}

bool AKRBuildableDockingStation::FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	return object && object->IsChildOf<UKRItemDescriptor>() && UKRItemDescriptor::GetEnergyValue( object.Get() ) > 0.f;
}

// --- Statistics and rates ---

/** Returns the seconds that a lap of a vehicle's path takes; 0 without a path. */
static float GetLapTime( AKRWheeledVehicle& vehicle )
{
	const AKRDrivingTargetList* const TargetList = vehicle.GetTargetList( false );
	return TargetList ? TargetList->GetPathTime() : 0.f;
}

void AKRBuildableDockingStation::AddDockingVehicle( AKRWheeledVehicle* vehicle )
{
	mDockingVehicles.Add( vehicle );
	// Loaded statistics survive until the vehicle docks, while a vehicle that is added anew starts
	// from zero.
	if( FDockingVehicleStatistics& Statistics = mDockingVehicleStatistics.FindOrAdd( vehicle ); !Statistics.IsLoaded )
	{
		Statistics = FDockingVehicleStatistics();
	}
	UpdateVehicleFuelConsumptionRate();
	UpdateMaximumStackTransferRate();
	UpdateItemTransferRate();
}

void AKRBuildableDockingStation::RemoveDockingVehicle( AKRWheeledVehicle* vehicle )
{
	mDockingVehicles.Remove( vehicle );
	mDockingVehicleStatistics.Remove( vehicle );
	UpdateVehicleFuelConsumptionRate();
	UpdateMaximumStackTransferRate();
	UpdateItemTransferRate();
}

bool AKRBuildableDockingStation::HasSufficientFuelType() const
{
	// Vehicles that no longer exist are passed over, and without vehicles the fuel counts as
	// sufficient.
	for( const TWeakObjectPtr<AKRWheeledVehicle>& Vehicle : mDockingVehicles )
	{
		if( Vehicle.IsValid() && !Vehicle->IsSufficientFuelType( mLastFuelClass ) )
		{
			return false;
		}
	}
	return true;
}

void AKRBuildableDockingStation::RecordDocking( AKRWheeledVehicle& vehicle )
{
	FDockingVehicleStatistics& Statistics = mDockingVehicleStatistics.FindOrAdd( &vehicle );
	float& Average = Statistics.mWeightedAverageTimeBetweenDocks;
	// The first docking has no interval yet, so the lap time stands in for it. Without a path this
	// stays 0, and the next docking tries again.
	if( Average == 0.f )
	{
		Average = GetLapTime( vehicle );
	}
	else if( !Statistics.IsLoaded ) // A vehicle that was docked when the world was saved docks a second time after the load.
	{
		// An average of 120 seconds and 100 seconds since the last docking give 110.
		Average = ( Average + Statistics.mTimeSinceLastDocking ) * 0.5f;
	}
	Statistics.mTimeSinceLastDocking = 0.f;
	Statistics.IsLoaded = false;
	UpdateMaximumStackTransferRate();
	UpdateItemTransferRate();
}

void AKRBuildableDockingStation::UpdateMaximumStackTransferRate()
{
	float Rate = 0.f;
	for( auto It = mDockingVehicleStatistics.CreateIterator(); It; ++It )
	{
		AKRWheeledVehicle* const Vehicle = It.Key();
		if( !IsValid( Vehicle ) )
		{
			It.RemoveCurrent();
			continue;
		}
		const float Average = It.Value().mWeightedAverageTimeBetweenDocks;
		// An average of next to nothing is replaced by the lap time. A storage of 48 slots that
		// comes every 120 seconds adds 48 / 120 = 0.4 stacks per second; the divisor of at least 1
		// keeps very short intervals from inflating the rate.
		if( const float Seconds = Average > 0.1f ? Average : GetLapTime( *Vehicle ); Seconds > 0.f )
		{
			Rate += Vehicle->GetStorageInventory()->GetSizeLinear() / FMath::Max( 1.f, Seconds );
		}
	}
	SetRate( &AKRBuildableDockingStation::mMaximumStackTransferRate, &AKRBuildableDockingStation::MaximumStackTransferRateChangedDelegate, Rate );
}

void AKRBuildableDockingStation::UpdateItemTransferRate()
{
	float Rate = 0.f;
	for( const auto& Entry : mDockingVehicleStatistics )
	{
		const float Seconds = Entry.Value.mWeightedAverageTimeBetweenDocks;
		// Entries of destroyed vehicles are just skipped here; UpdateMaximumStackTransferRate is
		// the one that removes them.
		if( Seconds > 0.f && IsValid( Entry.Key ) )
		{
			Rate += Entry.Value.mWeightedAverageItemsTransferred / FMath::Max( 1.f, Seconds );
		}
	}
	SetRate( &AKRBuildableDockingStation::mItemTransferRate, &AKRBuildableDockingStation::ItemTransferRateChangedDelegate, Rate );
}

void AKRBuildableDockingStation::UpdateVehicleFuelConsumptionRate()
{
	const int32 Slot = mFuelInventory->GetFirstIndexWithItem();
	// The fuel handed out last has priority over the one in store. With neither, the slot must not
	// be read, and the function leaves the old rate as it is.
	const TSubclassOf<UKRItemDescriptor> Fuel = mLastFuelClass || Slot == INDEX_NONE ? mLastFuelClass
																					 : mFuelInventory->GetStackFromIndex( Slot ).Item.ItemClass;
	if( !Fuel )
	{
		return;
	}
	float Rate = 0.f;
	for( auto It = mDockingVehicles.CreateIterator(); It; ++It )
	{
		if( !It->IsValid() )
		{
			It.RemoveCurrent();
		}
		else if( const AKRDrivingTargetList* const TargetList = ( *It )->GetTargetList( false ) )
		{
			Rate += TargetList->CalculateFuelConsumptionRate( Fuel );
		}
	}
	SetRate( &AKRBuildableDockingStation::mVehicleFuelConsumptionRate, &AKRBuildableDockingStation::VehicleFuelConsumptionRateChangedDelegate, Rate );
}

void AKRBuildableDockingStation::SetRate(
	float AKRBuildableDockingStation::* rate, FDockingStationRateChanged AKRBuildableDockingStation::* changed, float value )
{
	// The write may happen after this call has returned, so the comparison belongs inside the
	// lambda, against the value at that time. Listeners hear of real changes only, although the
	// updates run often.
	KRGameThread::RunOrPost( this,
		[ rate, changed, value ]( AKRBuildableDockingStation& self )
		{
			if( self.*rate != value )
			{
				self.*rate = value;
				( self.*changed ).Broadcast();
			}
		} );
}
