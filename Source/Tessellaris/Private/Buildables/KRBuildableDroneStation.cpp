/*
 * Sets up a drone station and keeps its surroundings informed: the replicated station info, the
 * drone subsystem, the map and the station's own drone. The info is created on the authority after
 * a load or at the start of play, and receives the drone's fuel type, status and trips from then
 * on. BeginPlay sizes the three inventories and sorts the connections that the factory tick later
 * draws from. Dismantling and EndPlay undo the registration and let go of a visiting drone.
 */
#include "Buildables/KRBuildableDroneStation.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneVehicle.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableDroneStation )

// Input connections with this component tag fill the fuel inventory; inputs without it fill the
// goods inventory.
const FName AKRBuildableDroneStation::sFuelTag( TEXT( "Fuel" ) );

AKRBuildableDroneStation::AKRBuildableDroneStation()
{
	mInputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "InputInventory" ) );
	mOutputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "OutputInventory" ) );
	mFuelInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "FuelInventory" ) );
}

void AKRBuildableDroneStation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableDroneStation, mInfo );
	DOREPLIFETIME( AKRBuildableDroneStation, mStationDrone );
	DOREPLIFETIME( AKRBuildableDroneStation, mDockedDrone );
	DOREPLIFETIME( AKRBuildableDroneStation, mItemTransferringStage );
	DOREPLIFETIME( AKRBuildableDroneStation, mStationHasDronesInQueue );
	DOREPLIFETIME( AKRBuildableDroneStation, mMapText );
}

// --- Life cycle ---

void AKRBuildableDroneStation::BeginPlay()
{
	if( HasAuthority() )
	{
		// Done ahead of Super::BeginPlay, so the info is there for whatever the base class sets
		// off.
		EnsureInfoCreated();
	}
	Super::BeginPlay();

	mFuelInventory->mClassFilter.BindUObject( this, &AKRBuildableDroneStation::FilterFuelClasses );
	mFuelInventory->OnItemAddedDelegate.AddUniqueDynamic( this, &AKRBuildableDroneStation::OnFuelItemAdded );
	// The number of slots is columns times rows, so a storage of 6 by 3 holds 18 stacks.
	mInputInventory->SetDefaultSize( mStorageSizeX * mStorageSizeY );
	mOutputInventory->SetDefaultSize( mStorageSizeX * mStorageSizeY );
	mFuelInventory->SetDefaultSize( mFuelStorageSizeX * mFuelStorageSizeY );
	for( UKRInventoryComponent* const Inventory : { mInputInventory.Get(), mOutputInventory.Get(), mFuelInventory.Get() } )
	{
		Inventory->SetReplicationRelevancyOwner( this );
	}
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			// Inputs are only gathered here, because Factory_CollectInput chooses an inventory for
			// each by its tag. Outputs are tied to the output inventory straight away.
			mInputConnections.Add( Connection );
		}
		else if( HasAuthority() && Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT )
		{
			Connection->SetInventory( mOutputInventory );
		}
	}
	if( !HasAuthority() )
	{
		return;
	}

	// A station inside a blueprint designer gets a null subsystem here, and so appears neither on
	// the map nor among the stations. EndPlay makes the same distinction.
	if( AKRDroneSubsystem* const Drones = GetBlueprintDesigner() ? nullptr : AKRDroneSubsystem::Get( GetWorld() ) )
	{
		AddAsRepresentation();
		Drones->AddStation( this );
	}
	// A station that already has its drone when play begins has to subscribe here, since
	// SetStationDrone is not called on this path.
	if( IsValid( mStationDrone ) )
	{
		FollowFuelOfStationDrone();
	}
	SetHasDronesInQueue( !mDroneDockingQueue.IsEmpty() );

	// The estimates need the world grid and the infos of all stations, which are complete only now.
	mInfo->UpdateDroneFuelInformation();
}

void AKRBuildableDroneStation::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( !HasAuthority() )
	{
		return;
	}
	// When play merely ends, as on a level change, a docked visitor is not told that its station
	// was destroyed.
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		ReleaseVisitor();
	}
	if( GetBlueprintDesigner() )
	{
		mInfo->Destroy(); // The subsystem does not know the station.
	}
	else if( AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get( GetWorld() ) )
	{
		RemoveAsRepresentation();
		Drones->RemoveStation( this );
	}
}

void AKRBuildableDroneStation::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	EnsureInfoCreated();
}

// Can be called repeatedly: an existing info is kept and only linked to this station again. The
// check allows it on the authority only.
void AKRBuildableDroneStation::EnsureInfoCreated()
{
	check( HasAuthority() );
	if( !IsValid( mInfo ) )
	{
		mInfo = GetWorld()->SpawnActor<AKRDroneStationInfo>();
	}
	mInfo->SetStation( this );
}

void AKRBuildableDroneStation::Dismantle_Implementation()
{
	if( !GetIsDismantled() )
	{
		Super::Dismantle_Implementation();
		ReleaseVisitor();
	}
}

void AKRBuildableDroneStation::ReleaseVisitor()
{
	// The station's own drone is left out, because it is listed as a child to be dismantled along
	// with the station.
	if( IsValid( mDockedDrone ) && mDockedDrone != mStationDrone )
	{
		mDockedDrone->OnDockedStationDestroyed();
	}
}

void AKRBuildableDroneStation::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	Super::GetChildDismantleActors_Implementation( out_childDismantleActors );
	if( IsValid( mStationDrone ) )
	{
		out_childDismantleActors.AddUnique( mStationDrone );
	}
}

// --- The station's drone ---

void AKRBuildableDroneStation::SetStationDrone( AKRDroneVehicle* drone )
{
	if( IsValid( drone ) )
	{
		mStationDrone = drone;
		FollowFuelOfStationDrone();
		drone->SetActorLocation( GetDroneDockingStartLocation() );
		drone->SetHomeStation( this );
		// The drone has to hold the pad before EndDockingSequence, which turns away any other. A
		// new drone thus starts out docked, without queueing, and goes straight to the item
		// transfer.
		mDockedDrone = drone;
		EndDockingSequence( drone, true );
		return;
	}
	if( IsValid( mStationDrone ) )
	{
		// Unsubscribed while the pointer is still set; afterwards a fuel change of the former
		// drone would still reach this station's info.
		mStationDrone->DroneFuelTypeChangedDelegate.RemoveDynamic( this, &AKRBuildableDroneStation::OnDroneFuelTypeChanged );
	}
	mStationDrone = nullptr;
	if( IsValid( mInfo ) )
	{
		mInfo->SetDroneStatus( EDroneStatus::EDS_NO_DRONE );
		mInfo->ClearLatestDroneTrips();
	}
}

void AKRBuildableDroneStation::FollowFuelOfStationDrone()
{
	mStationDrone->DroneFuelTypeChangedDelegate.AddUniqueDynamic( this, &AKRBuildableDroneStation::OnDroneFuelTypeChanged );
	// The delegate reports changes only, so the current type is passed on once by hand. The
	// callers make sure that mStationDrone is valid.
	OnDroneFuelTypeChanged( mStationDrone->GetActiveFuelType() );
}

void AKRBuildableDroneStation::OnDroneFuelTypeChanged( const FKRDroneFuelType& newFuelType )
{
	if( IsValid( mInfo ) )
	{
		mInfo->UpdateActiveDroneFuelType( newFuelType.Item );
	}
}

bool AKRBuildableDroneStation::FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	// The class default object answers for the drone, so the filter works while the station has
	// none. Without a drone class, no item is accepted.
	return object && object->IsChildOf<UKRItemDescriptor>() && mDroneClass && mDroneClass.GetDefaultObject()->IsValidFuelItem( object.Get() );
}

void AKRBuildableDroneStation::OnFuelItemAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory )
{
	if( HasAuthority() && IsValid( mInfo ) && itemClass )
	{
		mInfo->SetLastInsertedFuelType( itemClass );
	}
}

// --- The map, and the outline ---

bool AKRBuildableDroneStation::UpdateRepresentation()
{
	if( IsValid( mStationDrone ) )
	{
		mStationDrone->UpdateRepresentation(); // Its text contains the station's name.
	}
	return IKRActorRepresentationInterface::UpdateRepresentation();
}

void AKRBuildableDroneStation::SetActorRepresentationText( const FText& newText )
{
	mMapText = newText;
	UpdateRepresentation();
}

void AKRBuildableDroneStation::StartIsLookedAtForSnapping( AKRCharacterPlayer* byCharacter, bool isValid )
{
	if( !GetIsDismantled() )
	{
		ShowOutlineFor( byCharacter, isValid ? EOutlineColor::OC_HOLOGRAM : EOutlineColor::OC_RED );
	}
}

void AKRBuildableDroneStation::StopIsLookedAtForSnapping( AKRCharacterPlayer* byCharacter ) { HideOutlineFor( byCharacter ); }
