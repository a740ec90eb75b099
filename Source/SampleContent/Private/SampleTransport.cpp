/*
 * Sets up rail, road and drone traffic in a world, using recipes to choose what to build. Rail
 * parts depend on each other: a platform gets its own track on creation, further platforms and
 * tracks join onto existing track connections, and a train is placed on the track of a finished
 * platform. Trucks get a closed loop of target points and then drive themselves, while a drone
 * starts docked at its home station. Vehicles are configured between spawning and begin play,
 * because they need their recipe, track position or couplings by then.
 */
#include "SampleTransport.h"

#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableTrainPlatform.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "Progression/KRRecipe.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrainPlatformConnection.h"
#include "Resources/KRVehicleDescriptor.h"
#include "RoundedRoute.h"
#include "SampleConstruction.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

namespace
{
	/** Joins the ends before the track begins play, so that it joins their graph. Both ends may be null. */
	AKRBuildableRailroadTrack& BuildTrackPiece( UWorld& world, TSubclassOf<UKRRecipe> recipe, const FRoutePiece& piece,
		UKRRailroadTrackConnectionComponent* from, UKRRailroadTrackConnectionComponent* to )
	{
		// The transform has no rotation, so the spline points of the piece are offsets along the
		// world axes from its location.
		AKRBuildable& Building = SampleConstruction::Build( world, recipe, FTransform( piece.Location ),
			[ &piece ]( AKRBuildable& unfinished )
			{
				*CastChecked<AKRBuildableRailroadTrack>( &unfinished )->GetMutableSplinePointData() = piece.Points;
				unfinished.bDeferBeginPlay = true;
			} );
		AKRBuildableRailroadTrack& Track = *CastChecked<AKRBuildableRailroadTrack>( &Building );
		Track.SetupConnections();
		// Connection 0 takes the start of the piece and connection 1 its end. BuildTracks and
		// BuildPlatformBehind rely on this order when they chain tracks.
		Track.GetConnection( 0 )->AddConnection( from );
		Track.GetConnection( 1 )->AddConnection( to );
		Track.DeferredBeginPlay();
		return Track;
	}

	/** Gives a platform its track, which runs from the rear to the front and joins that of the platform ahead. */
	void BuildPlatformTrack( AKRBuildableTrainPlatform& platform, TSubclassOf<UKRRecipe> recipe, UKRRailroadTrackConnectionComponent* ahead )
	{
		// Platform connection 0 is the rear and connection 1 the front.
		const FVector Rear = platform.GetPlatformConnections()[ 0 ]->GetComponentLocation();
		const FVector Way = platform.GetPlatformConnections()[ 1 ]->GetComponentLocation() - Rear;
		// The offset to the front also serves as the tangent at both ends, which makes the spline
		// a straight line with even spacing. With the front 1600 units ahead on X, both tangents
		// are (1600, 0, 0) and the halfway point lies at 800.
		const FRoutePiece Piece{ Rear, { FSplinePointData( FVector::ZeroVector, Way ), FSplinePointData( Way, Way ) } };
		// The rear end stays free, so that a platform built behind can join it later.
		platform.AssignRailroadTrack( &BuildTrackPiece( *platform.GetWorld(), recipe, Piece, nullptr, ahead ) );
	}

	/** Spawns a vehicle. The callback sets what it must know before it begins play. */
	template<class TVehicle>
	TVehicle& BuildVehicle( UWorld& world, TSubclassOf<UKRRecipe> recipe, const FTransform& transform, TFunctionRef<void( TVehicle& )> configure )
	{
		const TSubclassOf<UKRVehicleDescriptor> Descriptor = UKRRecipe::GetDescriptorForRecipe( recipe ).Get();
		// AlwaysSpawn keeps the spawn from failing when the place overlaps something, such as the
		// platform under a train.
		TVehicle& Vehicle = *CastChecked<TVehicle>( world.SpawnActorDeferred<AActor>(
			UKRVehicleDescriptor::GetVehicleClass( Descriptor ), transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn ) );
		Vehicle.SetBuiltWithRecipe( recipe );
		configure( Vehicle );
		Vehicle.FinishSpawning( transform );
		return Vehicle;
	}
}

// --- Railroads ---

AKRBuildableTrainPlatform& SampleTransport::BuildPlatform(
	UWorld& world, TSubclassOf<UKRRecipe> recipe, TSubclassOf<UKRRecipe> trackRecipe, const FTransform& transform )
{
	AKRBuildableTrainPlatform& Platform = *CastChecked<AKRBuildableTrainPlatform>(
		&SampleConstruction::Build( world, recipe, transform, []( AKRBuildable& ) {} ) );
	BuildPlatformTrack( Platform, trackRecipe, nullptr );
	return Platform;
}

// Places a platform so that its front connection meets the rear connection of the one ahead, with
// the same rotation. The platform ahead must already have its track, as the new track is joined to
// the rear end of it.
AKRBuildableTrainPlatform& SampleTransport::BuildPlatformBehind(
	AKRBuildableTrainPlatform& ahead, TSubclassOf<UKRRecipe> recipe, TSubclassOf<UKRRecipe> trackRecipe )
{
	UKRTrainPlatformConnection& Rear = *ahead.GetPlatformConnections()[ 0 ];
	// The offset of the front connection is needed before the platform exists, so it is read from
	// the class defaults.
	const AKRBuildableTrainPlatform* const Defaults = CastChecked<AKRBuildableTrainPlatform>(
		SampleConstruction::GetBuildableClass( recipe )->GetDefaultObject() );
	const FVector FrontOffset = Defaults->GetPlatformConnections()[ 1 ]->GetRelativeLocation();
	// The offset is turned into the world and subtracted from the meeting point. With the rear at
	// the origin and an offset of (800, 0, 0), an unrotated platform goes to (-800, 0, 0); with a
	// yaw of 90 degrees it goes to (0, -800, 0).
	const FTransform Place( ahead.GetActorQuat(), Rear.GetComponentLocation() - ahead.GetActorQuat().RotateVector( FrontOffset ) );
	AKRBuildableTrainPlatform& Platform = *CastChecked<AKRBuildableTrainPlatform>(
		&SampleConstruction::Build( *ahead.GetWorld(), recipe, Place, []( AKRBuildable& ) {} ) );
	UKRTrainPlatformConnection& Front = *Platform.GetPlatformConnections()[ 1 ];
	Front.AttachToConnection( &Rear );
	Rear.AttachToConnection( &Front );
	BuildPlatformTrack( Platform, trackRecipe, ahead.GetRailroadTrack()->GetConnection( 0 ) );
	return Platform;
}

// Lays a chain of tracks from one connection through the corners, which are world positions, and
// on to an optional last connection. Returns the start of the first track and the end of the last.
// A route without pieces would return null and the connection it started from.
TPair<UKRRailroadTrackConnectionComponent*, UKRRailroadTrackConnectionComponent*> SampleTransport::BuildTracks(
	TSubclassOf<UKRRecipe> recipe, UKRRailroadTrackConnectionComponent& from, const TArray<FVector>& corners, UKRRailroadTrackConnectionComponent* to )
{
	constexpr double CurveRadius = 4000.0;
	constexpr double MaxTrackLength = 10000.0;
	TArray<FVector> Corners{ from.GetComponentLocation() };
	Corners.Append( corners );
	if( to )
	{
		Corners.Add( to->GetComponentLocation() );
	}

	UKRRailroadTrackConnectionComponent* First = nullptr;
	UKRRailroadTrackConnectionComponent* Last = &from;
	const TArray<FRoutePiece> Pieces = PlanRoundedRoute( Corners, CurveRadius, MaxTrackLength );
	for( const FRoutePiece& Piece : Pieces )
	{
		// Each track starts at the end of the previous one, and the first at the given connection.
		// The loop variable refers into the array, so comparing addresses finds the last piece,
		// the one that joins the destination.
		const AKRBuildableRailroadTrack& Track = BuildTrackPiece( *from.GetWorld(), recipe, Piece, Last, &Piece == &Pieces.Last() ? to : nullptr );
		First = First ? First : Track.GetConnection( 0 );
		Last = Track.GetConnection( 1 );
	}
	return { First, Last };
}

void SampleTransport::BuildSignal( TSubclassOf<UKRRecipe> recipe, UKRRailroadTrackConnectionComponent& guarded )
{
	SampleConstruction::Build( *guarded.GetWorld(), recipe, FTransform( guarded.GetComponentQuat(), guarded.GetComponentLocation() ),
		[ &guarded ]( AKRBuildable& signal ) { CastChecked<AKRBuildableRailroadSignal>( &signal )->AddGuardedConnection( &guarded ); } );
}

// Lines up the vehicles from front to back, in the order of the recipes, with the first at the
// middle of the platform track. The platform needs a track and the list at least one recipe, since
// the train is taken from the last vehicle.
AKRTrain& SampleTransport::BuildTrain( const TArray<TSubclassOf<UKRRecipe>>& recipes, const AKRBuildableTrainPlatform& platform )
{
	AKRBuildableRailroadTrack* const Track = platform.GetRailroadTrack();
	UWorld& World = *platform.GetWorld();
	FRailroadTrackPosition Position( Track, Track->GetLength() / 2.f, 1.f );
	AKRRailroadVehicle* Last = nullptr;
	for( const TSubclassOf<UKRRecipe> Recipe : recipes )
	{
		const TSubclassOf<UKRVehicleDescriptor> Descriptor = UKRRecipe::GetDescriptorForRecipe( Recipe ).Get();
		// The vehicle does not exist yet, so its length comes from the class defaults.
		const float Length = CastChecked<AKRRailroadVehicle>( UKRVehicleDescriptor::GetVehicleClass( Descriptor )->GetDefaultObject() )->GetLength();
		if( Last )
		{
			float Moved = 0.f;
			// Vehicles are placed by their centres, so the step back is half of both lengths
			// together: 2000 and 1600 give -1800. Position carries over between passes, so each
			// step starts from the vehicle before.
			AKRRailroadSubsystem::MoveTrackPosition( Position, -0.5f * ( Last->GetLength() + Length ), Moved, 0.f );
		}
		FVector Location, Direction;
		Position.GetWorldLocationAndDirection( Location, Direction );
		// Runs before the vehicle begins play, with Last still the previous vehicle. The first one
		// has nothing to couple to.
		const auto Couple = [ &World, &Position, Last ]( AKRRailroadVehicle& vehicle )
		{
			vehicle.SetTrackPosition( Position );
			if( Last )
			{
				AKRRailroadSubsystem::Get( &World )->CoupleTrains( Last, &vehicle );
			}
		};
		Last = &BuildVehicle<AKRRailroadVehicle>( World, Recipe, FTransform( Direction.ToOrientationQuat(), Location ), Couple );
	}
	return *Last->GetTrain();
}

// --- Trucks ---

AKRWheeledVehicle& SampleTransport::BuildTruck(
	UWorld& world, TSubclassOf<UKRRecipe> recipe, TSubclassOf<UKRItemDescriptor> fuel, const TArray<FVector>& corners, int32 speed )
{
	constexpr double CurveRadius = 1500.0;
	constexpr double SecondsBetweenPoints = 1.5;
	constexpr double SpawnHeight = 100.0;

	TArray<FVector> Corners = corners;
	// Repeating the first corner closes the loop. The list must not be empty.
	Corners.Add( corners[ 0 ] );
	// Dividing km/h by 0.036 gives centimetres per second. At 36 km/h that is 1000, and 1.5
	// seconds between points make pieces of 1500 cm.
	const TArray<FRoutePiece> Pieces = PlanRoundedRoute( Corners, CurveRadius, speed / 0.036 * SecondsBetweenPoints );

	const FTransform Start( Pieces[ 0 ].Points[ 0 ].LeaveTangent.ToOrientationQuat(), corners[ 0 ] + FVector( 0.0, 0.0, SpawnHeight ) );
	AKRWheeledVehicle& Truck = BuildVehicle<AKRWheeledVehicle>( world, recipe, Start, []( AKRWheeledVehicle& ) {} );
	Truck.GetFuelInventory()->AddStack( FInventoryStack( UKRItemDescriptor::GetStackSize( fuel ), fuel ) );

	AKRDrivingTargetList* const Path = world.SpawnActor<AKRDrivingTargetList>();
	Path->SetVehicleType( Truck.GetClass() );
	for( const FRoutePiece& Piece : Pieces )
	{
		// A target stands at the start of each piece and faces along it. The end of the last piece
		// needs none, because the loop returns there to the first target.
		const FTransform Place( Piece.Points[ 0 ].LeaveTangent.ToOrientationQuat(), Piece.Location );
		AKRTargetPoint* const Target = world.SpawnActorDeferred<AKRTargetPoint>( Truck.GetTargetPointClass(), Place, Path );
		Target->SetTargetSpeed( speed );
		// The target joins the list and gets its speed before it begins play.
		Path->AppendItem( Target );
		Target->FinishSpawning( Place );
	}
	// The truck needs its path before the autopilot is turned on and the driverless entry starts
	// it.
	Truck.Server_LoadPath( Path );
	Truck.SetIsAutopilotEnabled( true );
	Truck.SelfDriverEnter( nullptr );
	return Truck;
}

// --- Drones ---

AKRDroneVehicle& SampleTransport::BuildDrone( TSubclassOf<UKRRecipe> recipe, AKRBuildableDroneStation& home, AKRBuildableDroneStation& destination )
{
	AKRDroneVehicle& Drone = BuildVehicle<AKRDroneVehicle>(
		*home.GetWorld(), recipe, FTransform( home.GetActorQuat(), home.GetDroneDockingLocation() ), []( AKRDroneVehicle& ) {} );
	// The station is given its drone before the route to the destination is set on its info.
	home.SetStationDrone( &Drone );
	home.GetInfo()->PairStation( destination.GetInfo() );
	return Drone;
}
