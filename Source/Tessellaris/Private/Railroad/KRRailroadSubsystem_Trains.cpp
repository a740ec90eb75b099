/*
 * Creates, joins, cuts and removes trains, so that coupled vehicles share one train.
 * AddRailroadVehicle makes a train for a vehicle without one, CoupleTrains moves the vehicles of
 * one train into another, and DecoupleTrains splits off a part into a new train.
 * RemoveRailroadVehicle is built on the latter: it cuts the vehicle free on both sides and removes
 * the train that is left around it. The list mTrains can hold null or destroyed entries, so the
 * loops over it check them. After a change of the track graphs, UpdateGraphsOfTrains brings the
 * trains up to date.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"

AKRTrain* AKRRailroadSubsystem::SpawnTrain() const
{
	// An actor that destroys itself while it spawns is returned as null. The callers use the train
	// at once, so the native class steps in for both this case and a missing class.
	if( AKRTrain* const Train = mTrainClass ? GetWorld()->SpawnActor<AKRTrain>( mTrainClass ) : nullptr )
	{
		return Train;
	}
	UE_LOG( LogRailroad, Error, TEXT( "%s uses the native train, because its mTrainClass is %s" ), *GetClass()->GetName(),
		mTrainClass ? TEXT( "destroyed while it spawns" ) : TEXT( "not set" ) );
	return GetWorld()->SpawnActor<AKRTrain>();
}

AKRTrain* AKRRailroadSubsystem::CreateTrain( AKRRailroadVehicle* vehicle ) const
{
	check( vehicle && !vehicle->GetTrain() );
	AKRTrain* const Train = SpawnTrain();
	// The train spans the whole chain, so vehicles that are coupled already do not need one train
	// each.
	Train->Initialize( &vehicle->FindFirstCoupledVehicle(), &vehicle->FindLastCoupledVehicle() );
	return Train;
}

void AKRRailroadSubsystem::RemoveTrain( AKRTrain* train )
{
	// The vehicles are not touched here. Callers have to give them another train or clear their
	// pointer, or they would refer to a destroyed actor.
	mTrains.Remove( train );
	train->Destroy();
}

void AKRRailroadSubsystem::AddRailroadVehicle( AKRRailroadVehicle* vehicle )
{
	check( vehicle );
	if( !HasAuthority() )
	{
		return;
	}
	AKRTrain* const Train = vehicle->GetTrain();
	if( IsValid( Train ) && !Train->IsActorBeingDestroyed() )
	{
		Train->OnVehiclesChanged();
		return;
	}
	// The pointer may still lead to a dying train, and CreateTrain insists on a vehicle without
	// one.
	vehicle->SetTrain( nullptr );
	mTrains.Add( CreateTrain( vehicle ) );
}

/**
 * Returns which part of a train keeps its name and its time table when a vehicle leaves: the one with the master or, without one, with the first engine. If
 * there is no other engine, it is the front.
 */
static EDecouplingPolicy FindPartToKeep( const AKRRailroadVehicle* leaving )
{
	const TArray<TObjectPtr<AKRRailroadVehicle>>& Vehicles = leaving->GetTrain()->GetConsist().Vehicles;
	const AKRLocomotive* const Master = leaving->GetTrain()->GetMultipleUnitMaster();
	const int32 Engine = Master && Master != leaving
		? Vehicles.IndexOfByKey( Master )
		: Vehicles.IndexOfByPredicate( [ leaving ]( const AKRRailroadVehicle* vehicle ) { return vehicle != leaving && Cast<AKRLocomotive>( vehicle ); } );
	// Without another engine the index is -1, which is never greater, so the front is kept. If the
	// leaving vehicle has index 2 and the master index 3, the rear keeps the train.
	return Engine > Vehicles.IndexOfByKey( leaving ) ? EDecouplingPolicy::KeepRear : EDecouplingPolicy::KeepFront;
}

void AKRRailroadSubsystem::RemoveRailroadVehicle( AKRRailroadVehicle* vehicle )
{
	check( vehicle );
	if( !HasAuthority() )
	{
		return;
	}
	if( !vehicle->GetTrain() && ( vehicle->GetPreviousVehicle() || vehicle->GetNextVehicle() ) )
	{
		AddRailroadVehicle( vehicle ); // The trains have been purged, and only vehicles of a train can be decoupled.
	}
	if( AKRRailroadVehicle* const Previous = vehicle->GetPreviousVehicle() )
	{
		DecoupleTrains( Previous, vehicle, FindPartToKeep( vehicle ) );
	}
	if( AKRRailroadVehicle* const Next = vehicle->GetNextVehicle() )
	{
		// Whichever part was kept by the first cut, the vehicle now leads the train it is in.
		// Keeping the rear leaves that train to the vehicles behind and puts this one alone into a
		// new train, which is removed below.
		DecoupleTrains( vehicle, Next, EDecouplingPolicy::KeepRear );
	}
	if( AKRTrain* const Train = vehicle->GetTrain() )
	{
		Train->DisconnectFromThirdRail();
		RemoveTrain( Train );
		vehicle->SetTrain( nullptr );
	}
}

void AKRRailroadSubsystem::UpdateGraphsOfTrains()
{
	for( AKRTrain* const Train : mTrains )
	{
		if( !IsValid( Train ) )
		{
			continue; // The content has destroyed it.
		}
		// This is done even if the ID stays the same, since the signal blocks of a graph can be
		// rebuilt without a new ID.
		Train->GetAtcData().OnTrackGraphChanged();
		const int32 OldID = Train->GetTrackGraphID();
		// The first vehicle speaks for the whole train; a train without vehicles gets -1.
		const int32 NewID = Train->GetFirstVehicle() ? Train->GetFirstVehicle()->GetTrackGraphID() : INDEX_NONE;
		// The third rail belongs to the graph with this ID, so there is nothing to reconnect.
		if( NewID == OldID )
		{
			UE_LOG( LogRailroad, Log, TEXT( "Tick, SKIP updating train '%s', Track: %i" ), *Train->GetTrainName().ToString(), OldID );
			continue;
		}
		UE_LOG( LogRailroad, Log, TEXT( "Tick, updating train '%s', Track: %i to %i" ), *Train->GetTrainName().ToString(), OldID, NewID );
		Train->SetTrackGraphID( NewID );
		Train->ConnectToThirdRail();
	}
}

void AKRRailroadSubsystem::GetAllTrains( TArray<AKRTrain*>& out_trains ) const
{
	// This replaces the content of the array, whereas GetTrains appends to it.
	out_trains = mTrains;
	out_trains.Remove( nullptr );
}

void AKRRailroadSubsystem::GetTrains( int32 trackID, TArray<AKRTrain*>& out_trains ) const
{
	for( AKRTrain* const Train : mTrains )
	{
		if( trackID != INDEX_NONE && Train && Train->GetTrackGraphID() == trackID )
		{
			out_trains.Add( Train );
		}
	}
}

void AKRRailroadSubsystem::SortTrains( TArray<AKRTrain*>& trains ) const
{
	// TArray::Sort dereferences the pointers for the comparison, so the array must not contain
	// null. Trains with equal names can end up in either order.
	trains.Sort( []( const AKRTrain& left, const AKRTrain& right )
		{ return left.GetTrainName().ToString().Compare( right.GetTrainName().ToString(), ESearchCase::IgnoreCase ) < 0; } );
}

void AKRRailroadSubsystem::PurgeInvalidStationsFromTimeTables()
{
	for( const AKRTrain* const Train : mTrains )
	{
		if( AKRRailroadTimeTable* const TimeTable = Train ? Train->GetTimeTable() : nullptr )
		{
			TimeTable->PurgeInvalidStops();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Joining and cutting

void AKRRailroadSubsystem::CoupleTrains( AKRRailroadVehicle* parent, AKRRailroadVehicle* other )
{
	check( parent && other );
	const auto FindCouplerTowards = []( const AKRRailroadVehicle& from, const AKRRailroadVehicle& to )
	{
		// The sign of the dot product tells whether the other vehicle lies ahead. Exactly beside
		// counts as behind.
		const bool IsAhead = ( ( to.GetActorLocation() - from.GetActorLocation() ) | from.GetActorForwardVector() ) > 0.0;
		return IsAhead ? ERailroadVehicleCoupler::RVC_FRONT : ERailroadVehicleCoupler::RVC_BACK;
	};
	const ERailroadVehicleCoupler ParentCoupler = FindCouplerTowards( *parent, *other );
	const ERailroadVehicleCoupler OtherCoupler = FindCouplerTowards( *other, *parent );
	const AKRRailroadVehicle* const ParentPartner = parent->GetCoupledVehicleAt( ParentCoupler );
	const AKRRailroadVehicle* const OtherPartner = other->GetCoupledVehicleAt( OtherCoupler );
	// All refusals come before the first change, so a failed call leaves both trains as they were.
	if( IsValid( ParentPartner ) || IsValid( OtherPartner ) )
	{
		UE_LOG( LogRailroad, Warning,
			TEXT(
				"AKRRailroadSubsystem::CoupleTrains failed, one or both vehicles are already connected, parent is coupled to '%s', other is coupled to '%s'" ),
			*GetNameSafe( ParentPartner ), *GetNameSafe( OtherPartner ) );
		return;
	}

	if( !parent->GetTrain() )
	{
		AddRailroadVehicle( parent ); // The trains have been purged since the vehicle began play.
	}
	AKRTrain* const Train = parent->GetTrain();
	AKRTrain* const OtherTrain = other->GetTrain();
	check( Train );
	// Joining the two ends of one train would make a ring, without a first or a last vehicle.
	if( Train == OtherTrain )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "AKRRailroadSubsystem::CoupleTrains failed, cannot couple train to it's own tail, parent '%s', other '%s'" ),
			*parent->GetName(), *other->GetName() );
		return;
	}

	TArray<AKRRailroadVehicle*> Joining;
	if( OtherTrain )
	{
		UE_LOG( LogRailroad, Log, TEXT( "AKRRailroadSubsystem::CoupleTrains, couple an existing train to parent '%s', other '%s'" ), *parent->GetName(),
			*other->GetName() );
		// The vehicles are gathered first, so that the walk through the other train is over before
		// they change trains.
		OtherTrain->ForEachVehicle( [ &Joining ]( AKRRailroadVehicle& vehicle ) { Joining.Add( &vehicle ); } );
	}
	else
	{
		UE_LOG( LogRailroad, Log, TEXT( "AKRRailroadSubsystem::CoupleTrains, couple a new vehicle to parent '%s', other '%s'" ), *parent->GetName(),
			*other->GetName() );
		// Only this one vehicle is moved to the train, so nothing else may be attached to it.
		check( !other->GetNextVehicle() && !other->GetPreviousVehicle() );
		Joining.Add( other );
	}

	// The front of one vehicle meets the back of the other if both face the same way.
	const bool ShouldFaceSameWay = ParentCoupler != OtherCoupler;
	// If both fronts meet, the vehicles face opposite ways and their flags have to differ. With
	// equal flags this gives true != false, so the joining vehicles turn. If a front meets a back
	// and the flags are equal, it gives true != true, and they stay as they are.
	const bool ShouldTurn = ( parent->IsOrientationReversed() == other->IsOrientationReversed() ) != ShouldFaceSameWay;
	for( AKRRailroadVehicle* const Vehicle : Joining )
	{
		Vehicle->SetTrain( Train );
		// Each flag is flipped or each is kept, so the vehicles of the joining train still face
		// the same way relative to each other.
		Vehicle->SetOrientationReversed( Vehicle->IsOrientationReversed() != ShouldTurn );
	}
	if( OtherTrain )
	{
		RemoveTrain( OtherTrain );
	}
	parent->CoupleVehicleAt( other, ParentCoupler );
	other->CoupleVehicleAt( parent, OtherCoupler );
	// The joint is closed from both sides by now, so the search for the first and last vehicle
	// crosses it. The parent's train object lives on with its own data.
	Train->Initialize( &parent->FindFirstCoupledVehicle(), &parent->FindLastCoupledVehicle() );
}

void AKRRailroadSubsystem::DecoupleTrains( AKRRailroadVehicle* first, AKRRailroadVehicle* second, EDecouplingPolicy policy )
{
	AKRTrain* const Train = first ? first->GetTrain() : nullptr;
	AKRTrain* const SecondTrain = second ? second->GetTrain() : nullptr;
	// A missing vehicle or train ends here too. The checks below require first to be directly
	// ahead of second, seen from both vehicles, and nothing has been changed up to then.
	if( !Train || Train != SecondTrain )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "AKRRailroadSubsystem::DecoupleTrains failed, the vehicles belong to the trains '%s' and '%s'." ),
			*GetNameSafe( Train ), *GetNameSafe( SecondTrain ) );
		return;
	}
	if( first->GetNextVehicle() != second )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "AKRRailroadSubsystem::DecoupleTrains failed, first vehicle '%s' is not coupled to second vehicle '%s'." ),
			*first->GetName(), *second->GetName() );
		return;
	}
	if( second->GetPreviousVehicle() != first )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "AKRRailroadSubsystem::DecoupleTrains failed, second vehicle '%s' is not coupled to first vehicle '%s'." ),
			*second->GetName(), *first->GetName() );
		return;
	}
	first->DecoupleVehicleAt( first->GetRearCoupler() );
	second->DecoupleVehicleAt( second->GetFrontCoupler() );

	// The new train rolls on, and lies beside the track if the old one does.
	AKRTrain* const NewTrain = SpawnTrain();
	NewTrain->mSimulationData.Velocity = Train->mSimulationData.Velocity;
	NewTrain->mIsDerailed = Train->mIsDerailed;
	mTrains.Add( NewTrain );

	// Any policy but KeepRear keeps the front. When vehicles 1 to 4 are cut after 2 with KeepRear,
	// the old train goes on with 3 and 4, and the new one gets 1 and 2.
	const bool IsFrontKept = policy != EDecouplingPolicy::KeepRear;
	// Both ends are read before the first Initialize, which gives the old train new ones. Read
	// afterwards, the last vehicle of a kept front would be first, and the rear would lose its
	// true end.
	AKRRailroadVehicle* const OldFirst = Train->FirstVehicle;
	AKRRailroadVehicle* const OldLast = Train->LastVehicle;
	( IsFrontKept ? Train : NewTrain )->Initialize( OldFirst, first );
	( IsFrontKept ? NewTrain : Train )->Initialize( second, OldLast );
}
