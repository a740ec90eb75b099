/*
 * Keeps the list of a train's vehicles and what follows from it: the sums over the vehicles, the
 * master locomotive, the headlights and the link to the third rail. The chain from FirstVehicle is
 * the source on the server, where each change runs through OnVehiclesChanged and spawns a new
 * replication actor. Clients rebuild their list from that actor, and both sides then compute the
 * same sums locally. So mConsistData.Vehicles has to be rebuilt before anything that searches it,
 * such as the choice of a master.
 */
#include "Railroad/KRTrain.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Engine/World.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "Railroad/KRTrainConstants.h"
#include "Railroad/KRTrainReplicationActor.h"

void AKRTrain::ForEachVehicle( TFunctionRef<void( AKRRailroadVehicle& )> function ) const
{
	AKRRailroadVehicle* Next = nullptr;
	for( AKRRailroadVehicle* Vehicle = FirstVehicle; Vehicle; Vehicle = Next )
	{
		Next = Vehicle->GetNextVehicle(); // The function may decouple the vehicle.
		function( *Vehicle );
	}
}

// The vehicles must already be coupled into one chain. Both ends are set before ForEachVehicle,
// which starts from FirstVehicle, and each vehicle knows its train before OnVehiclesChanged works
// on them.
void AKRTrain::Initialize( AKRRailroadVehicle* firstVehicle, AKRRailroadVehicle* lastVehicle )
{
	check( firstVehicle && lastVehicle );
	mTrackGraphID = firstVehicle->GetTrackGraphID();
	FirstVehicle = firstVehicle;
	LastVehicle = lastVehicle;
	ForEachVehicle( [ this ]( AKRRailroadVehicle& vehicle ) { vehicle.SetTrain( this ); } );
	OnVehiclesChanged();
}

void AKRTrain::OnVehiclesChanged()
{
	check( HasAuthority() );
	ConnectToThirdRail();
	// Has to precede the checks below, which look for the docked locomotive and the master in the
	// new list.
	RebuildConsist_Server();
	if( IsDocked() && !( mDockedAtStation && mConsistData.Vehicles.Contains( mDockedAtStation->GetDockingLocomotive() ) ) )
	{
		// The locomotive that has docked is gone, so the station would never let these vehicles go.
		CancelDockingSequence();
		// Comes after the cancelling, since it clears mDockedAtStation, which
		// CancelDockingSequence needs to reach the station.
		OnDockingComplete();
	}
	// The master is kept only if a player drives and the engine is still in this train. A
	// self-driving train loses its master here and gets one again when FindPath succeeds.
	if( mIsSelfDrivingEnabled || !IsPlayerDriven() || !mConsistData.Vehicles.Contains( mMultipleUnitMaster ) )
	{
		// A driver whose engine has come from another train goes on driving.
		SetMultipleUnitMaster( mIsSelfDrivingEnabled ? nullptr : FindDrivenLocomotive(), true );
	}
	UpdateTrainStatus();
}

// ---------------------------------------------------------------------------------------------------------------------
// The list of vehicles

static UClass* GetReplicationActorClass( int32 numVehicles )
{
	// The limits are inclusive: 10 vehicles take the short class, 11 the medium one and 31 the
	// very long one.
	if( numVehicles <= 10 )
	{
		return AKRTrainReplicationActorShort::StaticClass();
	}
	if( numVehicles <= 20 )
	{
		return AKRTrainReplicationActorMedium::StaticClass();
	}
	return numVehicles <= 30 ? AKRTrainReplicationActorLong::StaticClass() : AKRTrainReplicationActorVeryLong::StaticClass();
}

void AKRTrain::RebuildConsist_Server()
{
	check( HasAuthority() );
	mConsistData.Vehicles.Reset();
	ForEachVehicle( [ this ]( AKRRailroadVehicle& vehicle ) { mConsistData.Vehicles.Add( &vehicle ); } );

	// Spawning is deferred so that the vehicles are in the actor before it begins play.
	AKRTrainReplicationActor* const ReplicationActor = GetWorld()->SpawnActorDeferred<AKRTrainReplicationActor>(
		GetReplicationActorClass( mConsistData.Vehicles.Num() ), FTransform::Identity );
	check( ReplicationActor );
	ReplicationActor->mVehicles = mConsistData.Vehicles;
	ReplicationActor->FinishSpawning( FTransform( mSimulationData.Center ) );
	// The old actor goes only after the new one is complete. Clients notice the exchange through
	// OnRep_TrainReplicationActor.
	if( mTrainReplicationActor )
	{
		mTrainReplicationActor->Destroy();
	}
	mTrainReplicationActor = ReplicationActor;
	ReplicationActor->ForceNetUpdate();

	RecalculateConsistData();
}

void AKRTrain::RebuildConsist_Client()
{
	check( !HasAuthority() );
	mConsistData.Vehicles.Reset();
	if( mTrainReplicationActor )
	{
		mConsistData.Vehicles = mTrainReplicationActor->GetVehicles();
		// References to vehicles that do not exist on this client are dropped, because
		// RecalculateConsistData uses each entry without a check.
		mConsistData.Vehicles.RemoveAll( []( const AKRRailroadVehicle* vehicle ) { return !IsValid( vehicle ); } );
	}
	RecalculateConsistData();
}

void AKRTrain::OnRep_TrainReplicationActor( AKRTrainReplicationActor* previousActor )
{
	if( previousActor )
	{
		// Otherwise a late change in the old actor would still trigger a rebuild.
		previousActor->mOnVehiclesChanged.RemoveAll( this );
	}
	if( mTrainReplicationActor )
	{
		mTrainReplicationActor->mOnVehiclesChanged.AddUObject( this, &AKRTrain::RebuildConsist_Client );
	}
	// Rebuilds at once as well, since the vehicles may have arrived before the delegate was bound.
	// Without an actor, this empties the list.
	RebuildConsist_Client();
}

// ---------------------------------------------------------------------------------------------------------------------
// The sums over the vehicles

void AKRTrain::RecalculateConsistData()
{
	// The sums start from a fresh struct, so nothing of the former vehicles remains in them.
	FTrainConsist Consist;
	for( const AKRRailroadVehicle* const Vehicle : mConsistData.Vehicles )
	{
		Consist.Length += Vehicle->GetLength();
		if( UKRRailroadVehicleMovementComponent* const Movement = Vehicle->GetRailroadVehicleMovementComponent() )
		{
			Consist.MaxTractiveEffort += Movement->GetMaxTractiveEffort();
			Consist.MaxAirBrakingEffort += Movement->GetMaxAirBrakingEffort();
			Consist.MaxDynamicBrakingEffort += Movement->GetMaxDynamicBrakingEffort();
			// The slowest vehicle limits the train: with 3000 and 2500, it is 2500.
			Consist.MaxSpeed = FMath::Min( Consist.MaxSpeed, Movement->GetMaxForwardSpeed() );
			Movement->UpdateOrientation();
		}
	}
	// The list moves over only after the loop that reads it, and before the assignment below
	// replaces the whole struct.
	Consist.Vehicles = MoveTemp( mConsistData.Vehicles );
	mConsistData = MoveTemp( Consist );
	// Runs last, because it needs the final list, braking effort and top speed.
	RecalculateConsistPayloadData();
}

// Renews only what depends on mass, so a change of load needs no new sums of length or effort.
// With a braking effort of 4000000, a mass of 20000 and a top speed of 2000, the deceleration is
// 200 and the braking distance 4000000 / 400 = 10000 cm.
void AKRTrain::RecalculateConsistPayloadData()
{
	mConsistData.Mass = 0.f;
	for( const AKRRailroadVehicle* const Vehicle : mConsistData.Vehicles )
	{
		const UKRRailroadVehicleMovementComponent* const Movement = IsValid( Vehicle ) ? Vehicle->GetRailroadVehicleMovementComponent() : nullptr;
		mConsistData.Mass += Movement ? Movement->GetMass() : 0.f;
	}
	mConsistData.MaxAirBrakeDeceleration = mConsistData.MaxAirBrakingEffort / mConsistData.Mass;
	mConsistData.MaxSpeedBrakeDistance = FMath::Square( mConsistData.MaxSpeed ) / ( 2.f * mConsistData.MaxAirBrakeDeceleration );
}

// ---------------------------------------------------------------------------------------------------------------------
// The master and the lights

bool AKRTrain::SetMultipleUnitMaster( AKRLocomotive* locomotive, bool force )
{
	// A train that has a master keeps it unless the caller forces the change. With force, null
	// takes the master away.
	if( mMultipleUnitMaster && !force )
	{
		return false;
	}
	mMultipleUnitMaster = locomotive;
	// Follows the assignment, so that the locomotives choose their lights by the new master.
	UpdateHeadlights();
	return true;
}

void AKRTrain::OnDriverEntered()
{
	UpdateRepresentation();
	UpdateTrainStatus();
}

void AKRTrain::OnDriverLeft()
{
	UpdateRepresentation();
	UpdateTrainStatus();
}

AKRLocomotive* AKRTrain::FindDrivenLocomotive() const
{
	const auto IsDriven = []( const AKRRailroadVehicle* vehicle ) { return vehicle && vehicle->IsA<AKRLocomotive>() && vehicle->HasActiveDriver(); };
	// A derailed train has no driven locomotive, even with a driver aboard. Otherwise the first
	// one in list order wins.
	const TObjectPtr<AKRRailroadVehicle>* const Driven = mIsDerailed ? nullptr : mConsistData.Vehicles.FindByPredicate( IsDriven );
	return Driven ? CastChecked<AKRLocomotive>( *Driven ) : nullptr;
}

void AKRTrain::GiveControlToDriver()
{
	if( !IsPlayerDriven() )
	{
		// Forced, so a master that nobody drives is replaced, or cleared if no locomotive has a
		// driver.
		SetMultipleUnitMaster( FindDrivenLocomotive(), true );
	}
	if( mMultipleUnitMaster )
	{
		mMultipleUnitMaster->GiveHumanDriverControl();
	}
}

void AKRTrain::OnRep_MultipleUnitMaster( AKRLocomotive* previousMaster )
{
	// Who gets into an engine has prepared its controls himself, and may be using them already.
	if( previousMaster && mMultipleUnitMaster && mMultipleUnitMaster->IsLocallyControlled() && !IsInputDisabled() )
	{
		mMultipleUnitMaster->GiveHumanDriverControl();
	}
	UpdateRepresentation_Local();
}

void AKRTrain::UpdateHeadlights()
{
	for( AKRRailroadVehicle* const Vehicle : mConsistData.Vehicles )
	{
		if( AKRLocomotive* const Locomotive = Cast<AKRLocomotive>( Vehicle ) )
		{
			Locomotive->UpdateHeadlightsMode();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The third rail

void AKRTrain::DisconnectFromThirdRail()
{
	ForEachVehicle(
		[]( AKRRailroadVehicle& vehicle )
		{
			if( UKRPowerConnectionComponent* const Shoe = vehicle.GetSlidingShoe() )
			{
				Shoe->ClearHiddenConnections();
			}
		} );
}

void AKRTrain::ConnectToThirdRail()
{
	const AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() );
	UKRPowerConnectionComponent* const ThirdRail = Railroad ? Railroad->GetThirdRailForTrackGraph( mTrackGraphID ) : nullptr;
	// Done before the check for a third rail, so that a train whose track graph has none also
	// loses its old links.
	DisconnectFromThirdRail();
	if( !ThirdRail )
	{
		return;
	}
	ForEachVehicle(
		[ ThirdRail ]( AKRRailroadVehicle& vehicle )
		{
			if( UKRPowerConnectionComponent* const Shoe = vehicle.GetSlidingShoe() )
			{
				Shoe->AddHiddenConnection( ThirdRail );
			}
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// Debugging

void AKRTrain::Cheat_Teleport( const AKRBuildableRailroadStation* station )
{
	FRailroadTrackPosition Place = station ? station->GetTrackPosition() : FRailroadTrackPosition::InvalidTrackPosition;
	// The train is placed from its first vehicle backwards, so it needs a locomotive at that end.
	if( !Place.IsValid() || !Cast<AKRLocomotive>( FirstVehicle ) )
	{
		return;
	}
	// The first vehicle stands this far behind the station's position. Later ones use the spacing
	// worked out at the end of each step.
	float Distance = TrainConstants::DOCK_STOP_OFFSET;
	ForEachVehicle(
		[ &Place, &Distance ]( AKRRailroadVehicle& vehicle )
		{
			float Moved = 0.f;
			AKRRailroadSubsystem::MoveTrackPosition( Place, -Distance, Moved, 0.f );
			FRailroadTrackPosition Facing = Place;
			// Only the copy is turned for a reversed vehicle. Place keeps its direction, so that
			// the next step still moves backwards along the train.
			Facing.Forward *= vehicle.IsOrientationReversed() ? -1.f : 1.f;
			vehicle.SetTrackPosition( Facing );
			vehicle.GetRailroadVehicleMovementComponent()->MoveVehicle( 0.f, Facing, true );

			const AKRRailroadVehicle* const Next = vehicle.GetNextVehicle();
			// Half of each length lies between two neighbours: 1600 and 1200 give 1400.
			Distance = Next ? ( vehicle.GetLength() + Next->GetLength() ) * 0.5f : 0.f;
		} );
}
