/*
 * Brings a loaded railroad back into a consistent state before play goes on. Station identifiers
 * come first, then couplers, then trains, whose repair walks along the couplers. Rejected actors
 * are destroyed and leave null in their list, which is cleaned after each pass. Trains of older
 * saves are replaced only after that, as the replacement relies on a list without gaps.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "EngineUtils.h"
#include "KRLogCategories.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"

void AKRRailroadSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	RepairStationsAfterLoad();
	// Must come before the trains: finding the first vehicle and visiting the others both follow
	// the couplers, and would not end on a ring.
	RepairCouplersAfterLoad();
	RepairTrainsAfterLoad();
	for( UKRPowerConnectionComponent* const ThirdRail : TInlineComponentArray<UKRPowerConnectionComponent*>( this ) )
	{
		ThirdRail->SetIsReplicated( false );
		mLoadedThirdRails.Add( ThirdRail );
	}
	constexpr int32 FirstVersionWithTrainClass = 28;
	// A save of version 27 is migrated, one of version 28 is not.
	if( saveVersion < FirstVersionWithTrainClass )
	{
		ReplaceTrainsOfOldClass();
	}
	PurgeInvalidStationsFromTimeTables();
}

/** Destroys an actor that the load has rejected, and empties its place in a list. */
template<class T> static void RejectLoadedActor( TObjectPtr<T>& actor )
{
	// Takes the list entry by reference, so the entry itself becomes null. The list keeps its
	// length, and the caller can go on iterating over it.
	actor->Destroy();
	actor = nullptr;
}

void AKRRailroadSubsystem::RepairStationsAfterLoad()
{
	TSet<AKRBuildableRailroadStation*> Stations;
	for( TObjectPtr<AKRTrainStationIdentifier>& Identifier : mTrainStationIdentifiers )
	{
		if( !Identifier )
		{
			continue;
		}
		AKRBuildableRailroadStation* const Station = Identifier->GetStation();
		if( !IsValid( Station ) )
		{
			UE_LOG( LogSave, Warning, TEXT( "PostLoadGame, found station identifier with a nulled station, destroying." ) );
			RejectLoadedActor( Identifier );
		}
		else if( Stations.Contains( Station ) )
		{
			UE_LOG( LogSave, Warning, TEXT( "PostLoadGame, found duplicate station identifier, destroying." ) );
			RejectLoadedActor( Identifier );
		}
		else
		{
			UE_LOG( LogSave, Log, TEXT( "PostLoadGame, station '%s' maps to identifier '%s' with name '%s'." ), *Station->GetName(), *Identifier->GetName(),
				*Identifier->GetStationName().ToString() );
			Stations.Add( Station );
			Station->SetStationIdentifier( Identifier );
		}
	}
	// Done after the loop, because removing entries inside it would upset the iteration. The order
	// of the list is not kept.
	const int32 NumRemoved = mTrainStationIdentifiers.RemoveSwap( nullptr );
	UE_CLOG( NumRemoved > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mTrainStationIdentifiers during load" ), NumRemoved );
	DestroySurplusIdentifiers();
}

void AKRRailroadSubsystem::DestroySurplusIdentifiers()
{
	TArray<AKRTrainStationIdentifier*> Used;
	GetAllTrainStations( Used );
	// A time table may still name an identifier that is not in the list. It counts as used, so no
	// stop loses its station here.
	for( const AKRRailroadTimeTable* const TimeTable : TActorRange<AKRRailroadTimeTable>( GetWorld() ) )
	{
		for( int32 Index = 0; Index < TimeTable->GetNumStops(); ++Index )
		{
			Used.Add( TimeTable->GetStop( Index ).Station );
		}
	}
	for( AKRTrainStationIdentifier* const Identifier : TActorRange<AKRTrainStationIdentifier>( GetWorld() ) )
	{
		if( !Used.Contains( Identifier ) )
		{
			Identifier->Destroy();
		}
	}
}

void AKRRailroadSubsystem::RepairCouplersAfterLoad()
{
	TArray<AKRRailroadVehicle*> Vehicles;
	for( AKRRailroadVehicle* const Vehicle : TActorRange<AKRRailroadVehicle>( GetWorld() ) )
	{
		Vehicles.Add( Vehicle );
	}

	// A coupler that its partner does not confirm would let a walk over the train run on for ever.
	for( AKRRailroadVehicle* const Vehicle : Vehicles )
	{
		const AKRRailroadVehicle* const Next = Vehicle->GetNextVehicle();
		const AKRRailroadVehicle* const Previous = Vehicle->GetPreviousVehicle();
		// Each vehicle checks its own claims. If A names B as next, but B names C as previous, A
		// opens its rear coupler.
		if( Next && Next->GetPreviousVehicle() != Vehicle )
		{
			UE_LOG( LogSave, Warning, TEXT( "PostLoadGame, vehicle '%s' is coupled to '%s' on one side only, decoupling." ), *Vehicle->GetName(),
				*Next->GetName() );
			Vehicle->DecoupleVehicleAt( Vehicle->GetRearCoupler() );
		}
		if( Previous && Previous->GetNextVehicle() != Vehicle )
		{
			UE_LOG( LogSave, Warning, TEXT( "PostLoadGame, vehicle '%s' is coupled to '%s' on one side only, decoupling." ), *Vehicle->GetName(),
				*Previous->GetName() );
			Vehicle->DecoupleVehicleAt( Vehicle->GetFrontCoupler() );
		}
	}

	// Shared by all walks, so each vehicle is visited once and even a ring comes to an end.
	TSet<AKRRailroadVehicle*> Checked;
	for( AKRRailroadVehicle* const Vehicle : Vehicles )
	{
		for( AKRRailroadVehicle* Other = Vehicle; Other && !Checked.Contains( Other ); )
		{
			Checked.Add( Other );
			AKRRailroadVehicle* const Next = Other->GetNextVehicle();
			// The walk has come back to its start. In a ring of A, B and C that starts at A, this
			// happens at C: the rear of C and the front of A are opened, and A becomes the head.
			if( Next == Vehicle )
			{
				UE_LOG( LogSave, Warning, TEXT( "PostLoadGame, the train of vehicle '%s' is coupled to its own tail, decoupling." ), *Vehicle->GetName() );
				Other->DecoupleVehicleAt( Other->GetRearCoupler() );
				Vehicle->DecoupleVehicleAt( Vehicle->GetFrontCoupler() );
			}
			Other = Other->GetNextVehicle();
		}
	}
}

void AKRRailroadSubsystem::RepairTrainsAfterLoad()
{
	TSet<AKRRailroadVehicle*> FirstVehicles;
	for( TObjectPtr<AKRTrain>& Train : mTrains )
	{
		if( !Train )
		{
			continue;
		}
		if( !IsValid( Train->FirstVehicle ) )
		{
			UE_LOG( LogSave, Warning, TEXT( "PostLoadGame, found train with nulled vehicles, destroying." ) );
			RejectLoadedActor( Train );
			continue;
		}
		// The saved vehicle may no longer be the head of its train, so the head is looked up
		// again. This also makes two trains on the same vehicles comparable.
		Train->FirstVehicle = &Train->FirstVehicle->FindFirstCoupledVehicle();
		if( FirstVehicles.Contains( Train->FirstVehicle ) )
		{
			UE_LOG( LogSave, Warning, TEXT( "PostLoadGame, found duplicate train, destroying." ) );
			RejectLoadedActor( Train );
			continue;
		}
		UE_LOG( LogSave, Log, TEXT( "PostLoadGame, first vehicle '%s' maps to train '%s' with name '%s'." ), *Train->FirstVehicle->GetName(), *Train->GetName(),
			*Train->GetTrainName().ToString() );
		FirstVehicles.Add( Train->FirstVehicle );
		Train->ForEachVehicle(
			[ &Train ]( AKRRailroadVehicle& vehicle )
			{
				UE_LOG( LogSave, Log, TEXT( "PostLoadGame, vehicle '%s' maps to same train." ), *vehicle.GetName() );
				vehicle.SetTrain( Train );
				// Overwritten on each step, so the vehicle visited last remains.
				Train->LastVehicle = &vehicle;
			} );
	}
	const int32 NumRemoved = mTrains.RemoveSwap( nullptr );
	UE_CLOG( NumRemoved > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mTrains during load" ), NumRemoved );
}

void AKRRailroadSubsystem::ReplaceTrainsOfOldClass()
{
	for( TObjectPtr<AKRTrain>& Train : mTrains )
	{
		UE_LOG( LogSave, Log, TEXT( "PostLoadGame, migrating train '%s' to new blueprint class '%s'." ), *Train->GetName(), *GetNameSafe( mTrainClass ) );
		AKRTrain* const NewTrain = SpawnTrain();
		// What is not copied here is lost in the migration. Of the simulation data only the speed
		// is carried over.
		NewTrain->FirstVehicle = Train->FirstVehicle;
		NewTrain->LastVehicle = Train->LastVehicle;
		NewTrain->mSimulationData.Velocity = Train->mSimulationData.Velocity;
		NewTrain->mTrainName = Train->mTrainName;
		NewTrain->TimeTable = Train->TimeTable;
		NewTrain->mIsSelfDrivingEnabled = Train->mIsSelfDrivingEnabled;
		// The vehicles are handed over before the old train is destroyed, so none of them is left
		// pointing to it.
		NewTrain->ForEachVehicle( [ NewTrain ]( AKRRailroadVehicle& vehicle ) { vehicle.SetTrain( NewTrain ); } );

		Train->TimeTable = nullptr; // The old train would destroy it.
		Train->Destroy();
		// The new train takes the place of the old one, which keeps its index in the list.
		Train = NewTrain;
	}
}
