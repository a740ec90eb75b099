/*
 * Stores cargo in one inventory and lets belts or pipes fill and empty it between the transfers
 * with a docked wagon. BeginPlay sizes the inventory and sets its filter by the type of cargo,
 * then sorts the connections into the lists that the input and output methods walk. Those methods
 * all ask IsStorageOpen first, which shuts the storage from the start of a transfer until its end,
 * so the docking status is what keeps belts, pipes and wagon apart. The pipe methods count what
 * they move, and Factory_Tick turns the counts into smoothed flow rates for replication.
 */
#include "Buildables/KRBuildableTrainPlatformCargo.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Components/StaticMeshComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrainPlatformConnection.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableTrainPlatformCargo )

const FName AKRBuildableTrainPlatformCargo::mCargoMeshComponentName( TEXT( "SM_Freight_Cargo" ) );

namespace CargoPlatformProperty
{
	// The names must match the replicated properties. They are used both to register the rates and
	// to mark them dirty, so the two places cannot drift apart.
	static const FName OutflowRate( TEXT( "mReplicatedOutflowRate" ) );
	static const FName InflowRate( TEXT( "mReplicatedInflowRate" ) );
}

AKRBuildableTrainPlatformCargo::AKRBuildableTrainPlatformCargo() { mInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "Inventory" ) ); }

void AKRBuildableTrainPlatformCargo::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mCanUnloadAny );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsFullUnload );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mCanLoadAny );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsFullLoad );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsInLoadMode );
	DOREPLIFETIME( AKRBuildableTrainPlatformCargo, mIsLoadUnloading );
}

void AKRBuildableTrainPlatformCargo::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), TEXT( "mSmoothedLoadRate" ), TEXT( "OnRep_SmoothedLoadRate" ) );
	outProps.Emplace( StaticClass(), TEXT( "mSmoothedUnloadRate" ), TEXT( "OnRep_SmoothedUnloadRate" ) );
	outProps.Emplace( StaticClass(), CargoPlatformProperty::OutflowRate );
	outProps.Emplace( StaticClass(), CargoPlatformProperty::InflowRate );
}

// --- The start of play ---

void AKRBuildableTrainPlatformCargo::BeginPlay()
{
	Super::BeginPlay();
	for( int32 Index = 0; Index < mPlatformConnections.Num(); ++Index )
	{
		UE_LOG( LogRailroad, Log, TEXT( "%s: mPlatformConnection%i connected to %s" ), *GetName(), Index,
			*GetPathNameSafe( mPlatformConnections[ Index ]->GetConnectedTo() ) );
	}

	// A tank is one slot, while item storage is a grid: 6 by 8, for example, gives 48 slots.
	mInventory->SetDefaultSize( IsForFluids() ? 1 : mStorageSizeX * mStorageSizeY );
	if( IsForFluids() )
	{
		// The single slot gets its own size here, and Factory_PullPipeInput_Implementation
		// measures the free room by the size of that slot.
		mInventory->AddArbitrarySlotSize( 0, GetScaledFluidStackSize() );
	}
	mInventory->mFormFilter.BindUObject( this, &AKRBuildableTrainPlatformCargo::FilterResourceForms );
	mInventory->SetReplicationRelevancyOwner( this );

	// Looks for a mesh of exactly this name directly under the platform; the pointer is null if
	// there is none.
	mCargoMeshComponent = FindObjectFast<UStaticMeshComponent>( this, mCargoMeshComponentName );
	SetPlatformCargoContainerVisible( false );
	if( HasAuthority() )
	{
		// Bound on the server alone, as the handler pauses and resumes the timers of the docking
		// sequence.
		mOnHasPowerChanged.AddDynamic( this, &AKRBuildableTrainPlatformCargo::OnCargoPowerStateChanged );
	}
	CacheConnections();
}

// Adds to the lists without emptying them, so a second call would enter the connections twice and
// serve them twice per tick.
void AKRBuildableTrainPlatformCargo::CacheConnections()
{
	const bool IsForItems = mFreightCargoType == EFreightCargoType::FCT_Standard;
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( !IsForItems )
		{
			UE_LOG( LogGame, Warning, TEXT( "Factory Connection Component present on non-standard TrainCargoPlatform in %s" ), *GetFullName() );
		}
		else if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			mStorageInputConnections.Add( Connection );
		}
		else if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT && HasAuthority() )
		{
			// Outputs need no list of their own: the peek and grab methods are handed the
			// connection in question.
			Connection->SetInventory( mInventory );
			Connection->SetForwardPeekAndGrabToBuildable( true ); // The platform shuts belts out while it loads.
		}
	}
	for( UKRPipeConnectionComponent* const Connection : TInlineComponentArray<UKRPipeConnectionComponent*>( this ) )
	{
		if( !IsForFluids() )
		{
			UE_LOG( LogGame, Warning, TEXT( "Pipe Connection Component present on non-Liquid TrainCargoPlatform in %s" ), *GetFullName() );
			continue;
		}
		// Index 0 is the one slot that a fluid platform has. A connection that is neither consumer
		// nor producer gets the index but is put in neither list.
		Connection->SetInventoryAccessIndex( 0 );
		if( Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_CONSUMER )
		{
			mPipeInputConnections.Add( Connection );
		}
		else if( Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_PRODUCER )
		{
			mPipeOutputConnections.Add( Connection );
		}
	}
}

bool AKRBuildableTrainPlatformCargo::FilterResourceForms( TSubclassOf<UKRItemDescriptor> itemClass, int32 slotIndex ) const
{
	// Without a class there is no form to ask for, so the item is refused.
	if( !itemClass )
	{
		return false;
	}
	const EResourceForm Form = UKRItemDescriptor::GetForm( itemClass );
	switch( mFreightCargoType )
	{
	case EFreightCargoType::FCT_Standard: return Form == EResourceForm::RF_SOLID;
	// Gas shares the tank platform with liquid. A cargo type without a case of its own lets
	// nothing in.
	case EFreightCargoType::FCT_Liquid: return Form == EResourceForm::RF_LIQUID || Form == EResourceForm::RF_GAS;
	default: return false;
	}
}

float AKRBuildableTrainPlatformCargo::GetDockedVehicleOffset() const
{
	const float Offset = mStationDockingMaster ? mStationDockingMaster->GetDockedVehicleOffset() : 0.f;
	// A reversed platform mirrors the offset of its station: 200 becomes -200. Without a station
	// it is 0 either way.
	return mIsOrientationReversed ? -Offset : Offset;
}

// --- The factory tick ---

void AKRBuildableTrainPlatformCargo::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	mTimeSinceLastLoadTransferUpdate += dt;
	mTimeSinceLastUnloadTransferUpdate += dt;
	if( IsForFluids() )
	{
		// The new rate counts by half a second's worth of its step, which needs no division by the step.
		constexpr float SmoothingPerSecond = 0.5f;
		constexpr float ItemsPerCubicMetre = 1000.f;
		const auto Smooth = [ this, dt ]( float& rate, int32& amount, FName name )
		{
			// With a step of 0.1 s and 500 items moved, the flow is 0.5 cubic metres in 0.1 s, or
			// 5 per second. From 0 the rate rises to 0.25; once at 5 it stays there, as 0.25 +
			// 0.95 * 5 = 5. Without flow it shrinks by a twentieth per step.
			rate = SmoothingPerSecond * amount / ItemsPerCubicMetre + ( 1.f - SmoothingPerSecond * dt ) * rate;
			// Cleared after use, so that the next tick counts only what the pipes move from now
			// on.
			amount = 0;
			mPropertyReplicator.MarkPropertyDirty( name );
		};
		Smooth( mReplicatedOutflowRate, mFluidOutflowAmount, CargoPlatformProperty::OutflowRate );
		Smooth( mReplicatedInflowRate, mFluidInflowAmount, CargoPlatformProperty::InflowRate );
	}
}

bool AKRBuildableTrainPlatformCargo::CanProduce_Implementation() const
{
	using enum ETrainPlatformDockingStatus;
	const bool IsMovingCargo = mPlatformDockingStatus == ETPDS_Loading || mPlatformDockingStatus == ETPDS_Unloading
		|| mPlatformDockingStatus == ETPDS_WaitingForTransfer;
	// The vehicle can be destroyed while the status still says that cargo is moving; the status is
	// put right only by the next docking step.
	return IsMovingCargo && IsValid( mDockedRailroadVehicle ) && Super::CanProduce_Implementation();
}

bool AKRBuildableTrainPlatformCargo::IsStorageOpen() const
{
	using enum ETrainPlatformDockingStatus;
	// WaitForTransferCondition leaves the storage open on purpose: belts and pipes have to bring
	// the cargo, or make the room, that the train is waiting for. From WaitingToStart until the
	// transfer it is shut, so the contents do not change under a transfer that is already being
	// prepared.
	switch( mPlatformDockingStatus )
	{
	case ETPDS_WaitingToStart:
	case ETPDS_Loading:
	case ETPDS_Unloading:
	case ETPDS_WaitingForTransfer: return false;
	default: return true;
	}
}

void AKRBuildableTrainPlatformCargo::Factory_CollectInput_Implementation()
{
	if( !IsStorageOpen() )
	{
		return;
	}
	const auto HasRoom = [ this ]( const FInventoryItem& item ) { return mInventory->HasEnoughSpaceForItem( item ); };
	const auto Store = [ this ]( const FInventoryStack& stack ) { mInventory->AddStack( stack ); };
	// Inputs are served in list order, and each finds the storage as the one before has left it.
	for( UKRFactoryConnectionComponent* const Input : mStorageInputConnections )
	{
		Factory_GrabOfferedItems( *Input, nullptr, HasRoom, Store );
	}
}

bool AKRBuildableTrainPlatformCargo::Factory_PeekOutput_Implementation(
	const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	// The same conditions guard the grab below, so a belt is not shown items that it would then be
	// refused.
	return connection && IsStorageOpen() && connection->Factory_Internal_PeekOutputInventory( out_items, type );
}

bool AKRBuildableTrainPlatformCargo::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
{
	// Set before the checks, so the caller gets a defined value even if nothing is grabbed.
	out_OffsetBeyond = 0.f;
	return connection && IsStorageOpen() && connection->Factory_Internal_GrabOutputInventory( out_item, type );
}

void AKRBuildableTrainPlatformCargo::Factory_PullPipeInput_Implementation( float dt )
{
	if( !IsStorageOpen() )
	{
		return;
	}
	for( UKRPipeConnectionComponent* const Input : mPipeInputConnections )
	{
		// Read anew for each pipe, since the one before may have filled the slot. With a slot size
		// of 50000 and 48000 held, the pipe is asked for no more than 2000, and for the fluid that
		// is already there.
		const FInventoryStack& Held = mInventory->GetStackFromIndex( 0 );
		const int32 Room = mInventory->GetSlotSize( 0 ) - Held.NumItems;
		FInventoryStack Pulled;
		if( Room > 0 && Input->IsConnected() && Input->Factory_PullPipeInput( dt, Pulled, Held.Item.ItemClass, Room ) && Pulled.HasItems() )
		{
			mFluidInflowAmount += mInventory->AddStackToIndex( 0, Pulled, true );
		}
	}
}

void AKRBuildableTrainPlatformCargo::Factory_PushPipeOutput_Implementation( float dt )
{
	if( !IsStorageOpen() )
	{
		return;
	}
	for( UKRPipeConnectionComponent* const Output : mPipeOutputConnections )
	{
		// Tested inside the loop because an earlier output may have taken the last of the fluid.
		if( !Output->IsConnected() || mInventory->IsIndexEmpty( 0 ) )
		{
			continue;
		}
		if( const int32 NumPushed = Output->Factory_PushPipeOutput( dt, mInventory->GetStackFromIndex( 0 ) ); NumPushed > 0 )
		{
			// The push leaves the slot as it is, so exactly the amount that the pipe took is
			// removed here and counted for the outflow rate.
			mInventory->RemoveFromIndex( 0, NumPushed );
			mFluidOutflowAmount += NumPushed;
		}
	}
}
