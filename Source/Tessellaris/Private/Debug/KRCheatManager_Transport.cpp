/*
 * Carries out cheats for trains, freight, wheeled vehicles and drones. The self-driving and
 * rerailing cheats take their trains from GetOwnTrains, which gives none on a client, while the
 * freight cheats and the purge walk the actors of the world directly. Filling freight first runs
 * the cheat that empties it. Flipping a vehicle involves two machines: the driver's machine asks
 * the server, and also turns its own copy if it lacks authority. The purge depends on its order,
 * as it takes trains apart before it destroys time tables and stations.
 */
#include "Algo/MinElement.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Debug/KRCheatHelpers.h"
#include "Debug/KRCheatManager.h"
#include "Debug/LoadContentClasses.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneVehicle.h"
#include "Engine/HitResult.h"
#include "EngineUtils.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Railroad/KRFreightWagon.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Resources/KRItemDescriptor.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRWorldGridSubsystem.h"

// ---------------------------------------------------------------------------------------------------------------------
// Trains

namespace
{
	/** Returns the trains that this machine decides about: none on a client. */
	TArray<AKRTrain*> GetOwnTrains( const UWorld* world )
	{
		// A separate array, so callers can change trains in their loops without disturbing a walk
		// through the subsystem's own list.
		TArray<AKRTrain*> Trains;
		const AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( world );
		if( Railroad && Railroad->HasAuthority() )
		{
			Railroad->GetAllTrains( Trains );
			// Drops null and destroyed trains, which is why the callers use the pointers without a
			// test.
			Trains.RemoveAll( []( const AKRTrain* train ) { return !IsValid( train ); } );
		}
		return Trains;
	}

	/** Returns the item that the cheat for freight loads: the first solid one of the cheat board, by path. */
	TSubclassOf<UKRItemDescriptor> FindItemForFreight()
	{
		const FKRCheatBoardParameterFilter_ItemDescriptor SolidItems( EResourceForm::RF_SOLID );
		TArray<UClass*> Items = LoadContentClasses( UKRItemDescriptor::StaticClass() );
		Items.RemoveAll( [ &SolidItems ]( UClass* item ) { return SolidItems.IsClassFilteredOut( item ); } );
		// The order in which classes are loaded is no basis for a choice, so the smallest path
		// decides and the same content gives the same item each time. The result points into
		// Items, and is null when no item passed the filter.
		const auto* const First = Algo::MinElementBy( Items, []( const UClass* item ) { return item->GetPathName(); } );
		return First ? *First : nullptr;
	}
}

void UKRCheatManager::Trains_EnableSelfDriving( bool requireValidTimeTable )
{
	for( AKRTrain* const Train : GetOwnTrains( GetWorld() ) )
	{
		// Without the requirement every train is switched on; with it, trains that have no time
		// table keep their present state.
		if( !requireValidTimeTable || Train->HasTimeTable() )
		{
			Train->SetSelfDrivingEnabled( true );
		}
	}
}

void UKRCheatManager::Trains_DisableSelfDriving()
{
	for( AKRTrain* const Train : GetOwnTrains( GetWorld() ) )
	{
		Train->SetSelfDrivingEnabled( false );
	}
}

void UKRCheatManager::Trains_EnableSelfDrivingForTestCase( FString trainNameTag )
{
	if( trainNameTag.IsEmpty() )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "Trains_EnableSelfDrivingForTestCase: Tag cannot be empty." ) );
		return;
	}
	for( AKRTrain* const Train : GetOwnTrains( GetWorld() ) )
	{
		// Contains ignores case unless told otherwise, so the tag "test" also matches a train
		// named "North TEST 2".
		if( Train->GetTrainName().ToString().Contains( trainNameTag ) )
		{
			// Flips the state instead of setting it: a matching train that already drives itself
			// is switched off, and a second call undoes the first.
			Train->SetSelfDrivingEnabled( !Train->IsSelfDrivingEnabled() );
		}
	}
}

void UKRCheatManager::Server_Trains_FillAllFreightCars_Implementation( float pct )
{
	const TSubclassOf<UKRItemDescriptor> Item = FindItemForFreight();
	// Tested before anything is emptied, so a bad number or a lack of solid items leaves the
	// freight as it is.
	if( !Item || !AreNumbersFinite( pct ) )
	{
		return;
	}
	Server_Trains_EmptyAllFreightCars_Implementation();
	// Despite its name, pct is a fraction from 0 to 1, so 50 counts as 1. With a stack size of
	// 200, 0.25 gives 50 items. With a stack size of 50, 0.004 gives 0.2, which rounds to none;
	// every wagon is then skipped below and stays as the emptying left it.
	const FInventoryStack Stack( FMath::RoundToInt32( UKRItemDescriptor::GetStackSize( Item ) * FMath::Clamp( pct, 0.f, 1.f ) ), Item );
	for( const AKRFreightWagon* const Wagon : TActorRange<AKRFreightWagon>( GetWorld() ) )
	{
		// Only wagons that report no cargo type are filled. An emptied wagon qualifies if it
		// reports FCT_NONE by now; one with another kind of cargo is left alone by both steps.
		if( Wagon->GetFreightCargoType() != EFreightCargoType::FCT_NONE || !Stack.HasItems() )
		{
			continue;
		}
		// Adds one stack for each slot. The size is read once, at the start: 32 slots and a stack
		// of 50 make 1600 items.
		for( int32 Left = Wagon->GetFreightInventory()->GetSizeLinear(); Left > 0; --Left )
		{
			Wagon->GetFreightInventory()->AddStack( Stack, true );
		}
	}
}

void UKRCheatManager::Server_Trains_EmptyAllFreightCars_Implementation()
{
	for( const AKRFreightWagon* const Wagon : TActorRange<AKRFreightWagon>( GetWorld() ) )
	{
		// Limits the emptying to standard freight, so wagons with any other cargo type keep their
		// load.
		if( Wagon->GetFreightCargoType() == EFreightCargoType::FCT_Standard )
		{
			Wagon->GetFreightInventory()->Empty();
		}
	}
}

void UKRCheatManager::Server_Trains_RerailAll_Implementation()
{
	for( AKRTrain* const Train : GetOwnTrains( GetWorld() ) )
	{
		Train->Rerail();
	}
}

void UKRCheatManager::Server_Trains_MarkTrackGraphsAsChanged_Implementation()
{
	if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Railroad->Debug_MarkAllGraphsAsChanged();
	}
}

void UKRCheatManager::Server_Trains_MarkTrackGraphsForRebuild_Implementation()
{
	if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Railroad->Debug_MarkAllGraphsForFullRebuild();
	}
}

void UKRCheatManager::Server_PurgeAllTrainState_Implementation()
{
	AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() );
	if( !Railroad )
	{
		return;
	}
	// Collected before the trains go, so that the number in the log includes the tables that
	// disappear with their trains.
	TArray<AKRRailroadTimeTable*> TimeTables; // A train destroys its own.
	for( AKRRailroadTimeTable* const TimeTable : TActorRange<AKRRailroadTimeTable>( GetWorld() ) )
	{
		TimeTables.Add( TimeTable );
	}

	int32 NumTrains = 0;
	for( AKRTrain* const Train : TActorRange<AKRTrain>( GetWorld() ) )
	{
		// A docked train is taken out of its docking sequence while it still has its vehicles and
		// is known to the railroad.
		if( Train->IsDocked() )
		{
			Train->CancelDockingSequence();
			Train->OnDockingComplete();
		}
		// The vehicles let go of the train before it is removed, so that none of them keeps
		// pointing to it.
		Train->ForEachVehicle( []( AKRRailroadVehicle& vehicle ) { vehicle.SetTrain( nullptr ); } );
		Railroad->RemoveTrain( Train );
		++NumTrains;
	}
	for( AKRRailroadTimeTable* const TimeTable : TimeTables )
	{
		// For a table that its train has already destroyed, this call has nothing left to do. It
		// matters for tables without a train.
		TimeTable->Destroy();
	}
	int32 NumStations = 0;
	for( AKRTrainStationIdentifier* const Identifier : TActorRange<AKRTrainStationIdentifier>( GetWorld() ) )
	{
		// An identifier may have no station, and is then just destroyed. Otherwise the railroad
		// gives up the station while the identifier still exists.
		if( Identifier->GetStation() )
		{
			Railroad->RemoveTrainStation( Identifier->GetStation() );
		}
		Identifier->Destroy();
		++NumStations;
	}
	UE_LOG( LogCheatManager, Log, TEXT( "PurgeAllTrainState, %d, %d, %d" ), NumTrains, TimeTables.Num(), NumStations );
}

// ---------------------------------------------------------------------------------------------------------------------
// Vehicles

/** Lifts a vehicle, and turns it onto its roof. */
static void FlipVehicle( AKRWheeledVehicle& vehicle )
{
	constexpr double Lift = 400.0;
	const FVector Location = vehicle.GetActorLocation() + FVector( 0.0, 0.0, Lift );
	// The third number of a rotator is the roll, so the vehicle turns about its own long axis and
	// keeps its heading. A second flip brings the roll to 360 degrees, which is upright again, but
	// 400 units higher.
	const FRotator Rotation = vehicle.GetActorRotation() + FRotator( 0.0, 0.0, 180.0 );
	// Moves without a sweep, so obstacles don't stop it, and as a teleport, so the physics body
	// gains no speed from the jump.
	vehicle.SetActorLocationAndRotation( Location, Rotation, false, nullptr, ETeleportType::TeleportPhysics );
}

void UKRCheatManager::Server_Vehicle_SpawnNew_Implementation( TSubclassOf<AKRVehicle> vehicleClass, int32 numToSpawn )
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	FHitResult Hit;
	// The order matters: the character must be known to exist before TraceView dereferences it.
	if( numToSpawn < 1 || !KRCheats::IsConcrete( vehicleClass ) || !Character
		|| !KRCheats::TraceView( *Character, KRCheats::ViewDistance, ECC_Visibility, Hit ) )
	{
		return;
	}
	const USkeletalMeshComponent* const Mesh = vehicleClass.GetDefaultObject()->GetMesh();
	// Half the diagonal of the bounding box, taken from the class defaults so that nothing has to
	// be spawned to measure it. Half sizes of 300, 150 and 100 give a spacing of 350. Without a
	// mesh it is 0.
	const double Spacing = Mesh ? Mesh->CalcBounds( FTransform::Identity ).BoxExtent.Size() : 0.0;
	// Set for drones only, so this pointer also serves below as the sign that the height has to be
	// replaced.
	const AKRWorldGridSubsystem* const Grid = vehicleClass->IsChildOf<AKRDroneVehicle>() ? AKRWorldGridSubsystem::Get( GetWorld() ) : nullptr;
	for( FVector& Place : KRCheats::ChooseSpawnPlaces( Hit.Location, KRCheats::LimitNum( numToSpawn ), Spacing, nullptr ) )
	{
		if( Grid )
		{
			Place.Z = Grid->GetCellElevationFromWorldLocation( Place );
		}
		FActorSpawnParameters Parameters;
		// Overlaps may shift a vehicle but never prevent it from being spawned.
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn;
		GetWorld()->SpawnActor<AKRVehicle>( vehicleClass, FTransform( Place ), Parameters );
	}
}

void UKRCheatManager::Vehicle_FlipDrivenVehicle()
{
	AKRWheeledVehicle* const Vehicle = Cast<AKRWheeledVehicle>( GetPawn() );
	if( !Vehicle )
	{
		return;
	}
	Server_Vehicle_FlipDrivenVehicle( Vehicle );
	// With authority, the server call above has already run and flipped the vehicle. A second flip
	// would put it back on its wheels, 800 units up.
	if( !Vehicle->HasAuthority() )
	{
		FlipVehicle( *Vehicle ); // The driver's machine decides where the vehicle is.
	}
}

void UKRCheatManager::Server_Vehicle_FlipDrivenVehicle_Implementation( AKRWheeledVehicle* vehicle )
{
	// The pointer comes from another machine and may no longer stand for a vehicle here, so it is
	// checked before it is dereferenced.
	if( IsInWorld( vehicle ) )
	{
		FlipVehicle( *vehicle );
	}
}

void UKRCheatManager::Server_Vehicle_ResetDeadlocks_Implementation()
{
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		Vehicles->ResetAllDeadlocks();
	}
}

void UKRCheatManager::Server_Vehicle_ResetTheChosenVehicle_Implementation()
{
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		Vehicles->ResetBeingTheChosenWheeledVehicle( Vehicles->GetTheChosenWheeledVehicle(), false );
	}
}

void UKRCheatManager::Server_Vehicle_BringIdleDrones_Implementation()
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	const AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get( GetWorld() );
	if( !Character || !Drones )
	{
		return;
	}
	for( AKRDroneVehicle* const Drone : Drones->GetDrones() )
	{
		// Drones that have a home station or are busy are left to their work. The others get the
		// character's location as it is now and don't follow later movement.
		if( IsValid( Drone ) && !Drone->GetHomeStation() && Drone->IsDroneIdle() )
		{
			Drone->TravelToLocation( Character->GetActorLocation() );
		}
	}
}

void UKRCheatManager::Vehicle_DumpInfoAboutLookedAtVehicle()
{
	constexpr double Reach = 5000.0;
	for( const AKRCharacterPlayer* const Character : TActorRange<AKRCharacterPlayer>( GetWorld() ) )
	{
		// Only characters controlled on this machine count, and each of them gets its own report.
		if( !Character->IsLocallyControlled() )
		{
			continue;
		}
		FHitResult Hit;
		KRCheats::TraceView( *Character, Reach, ECC_Vehicle, Hit );
		// Covers a miss as well as a hit on something else: either way the cast gives null and the
		// same message is logged.
		const AKRWheeledVehicle* const Vehicle = Cast<AKRWheeledVehicle>( Hit.GetActor() );
		if( !Vehicle )
		{
			UE_LOG( LogCheatManager, Log, TEXT( "No vehicle within trace distance" ) );
			continue;
		}
		UE_LOG( LogCheatManager, Log, TEXT( "############### VEHICLE INFO ##########" ) );
		TArray<FInventoryStack> Fuel;
		// A vehicle without a fuel inventory leaves the list empty, and the report goes on with
		// the driver.
		if( const UKRInventoryComponent* const Inventory = Vehicle->GetFuelInventory() )
		{
			Inventory->GetInventoryStacks( Fuel, true );
		}
		for( const FInventoryStack& Stack : Fuel )
		{
			UE_LOG( LogCheatManager, Log, TEXT( "Fuel: %s" ), *GetFullNameSafe( Stack.Item.ItemClass ) );
		}
		UE_LOG( LogCheatManager, Log, TEXT( "Driver: %s" ), *GetFullNameSafe( Vehicle->GetDriver() ) );
	}
}
