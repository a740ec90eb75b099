/*
 * Names train stations and keeps the registry of their identifiers. AddTrainStation gives a
 * station an identifier actor with a generated name and puts it into mTrainStationIdentifiers, the
 * list that the name check and the lookup by track graph read. RemoveTrainStation takes it out
 * again and has the time tables purged, while UpdateTrainStation copies the station's current
 * graph ID to the identifier. InitializeStationNames has to run before the first station is added,
 * or that station becomes "Station 1".
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"

// --- Names ---

void AKRRailroadSubsystem::InitializeStationNames()
{
	static const TCHAR* const Names[] = {
		TEXT( "First Light" ),
		TEXT( "Amber Halt" ),
		TEXT( "Basalt Steps" ),
		TEXT( "Blackreed" ),
		TEXT( "Brackish Bend" ),
		TEXT( "Cinderford" ),
		TEXT( "Copper Lane" ),
		TEXT( "Crane's Rest" ),
		TEXT( "Dry Lantern" ),
		TEXT( "Dustmere" ),
		TEXT( "Eastern Kiln" ),
		TEXT( "Emberfall" ),
		TEXT( "Fernhollow" ),
		TEXT( "Flintwick" ),
		TEXT( "Fogbank" ),
		TEXT( "Gantry Green" ),
		TEXT( "Glasswater" ),
		TEXT( "Granite Ear" ),
		TEXT( "Hammer Hill" ),
		TEXT( "Heronsgate" ),
		TEXT( "Idle Furnace" ),
		TEXT( "Juniper Cut" ),
		TEXT( "Kettle Row" ),
		TEXT( "Long Shadow" ),
		TEXT( "Lower Spindle" ),
		TEXT( "Marrow Pass" ),
		TEXT( "Millstone" ),
		TEXT( "Moth Market" ),
		TEXT( "Nettle Dock" ),
		TEXT( "Old Conveyor" ),
		TEXT( "Pebble Junction" ),
		TEXT( "Quarry Steps" ),
		TEXT( "Rust Meadow" ),
		TEXT( "Saltpan" ),
		TEXT( "Silver Sidings" ),
		TEXT( "Tallow End" ),
		TEXT( "Upper Spindle" ),
		TEXT( "Violet Ridge" ),
		TEXT( "Wicker Bridge" ),
		TEXT( "Yonder" ),
	};
	static_assert( UE_ARRAY_COUNT( Names ) == 40 );
	for( const TCHAR* const Name : Names )
	{
		// The names are appended, so a second call would put each of them into the pool twice.
		mStationNames.Add( Name );
	}
}

bool AKRRailroadSubsystem::IsStationNameAvailable( const FString& name ) const
{
	// FString compares without regard to case, so "amber halt" blocks "Amber Halt". Null entries
	// block nothing.
	return !mTrainStationIdentifiers.ContainsByPredicate(
		[ &name ]( const AKRTrainStationIdentifier* station ) { return station && station->GetStationName().ToString() == name; } );
}

FText AKRRailroadSubsystem::GenerateStationName() const
{
	constexpr int32 MaxNumberedName = 999;
	const int32 NumStations = mTrainStationIdentifiers.Num();
	if( NumStations == 0 && !mStationNames.IsEmpty() )
	{
		return FText::FromString( mStationNames[ 0 ] );
	}
	// The new station is not in the list yet, so a count of 199 means that it will be the 200th.
	if( NumStations == 199 )
	{
		return FText::FromString( TEXT( "Two Hundred and Counting" ) );
	}
	if( NumStations < mStationNames.Num() )
	{
		// The search starts at a random name and wraps around: with 40 names, a start of 38 and an
		// offset of 3 lead to index 1. With fewer stations than distinct names, a free one turns
		// up.
		const int32 Start = FMath::RandHelper( mStationNames.Num() );
		for( int32 Offset = 0; Offset < mStationNames.Num(); ++Offset )
		{
			const FString& Name = mStationNames[ ( Start + Offset ) % mStationNames.Num() ];
			if( IsStationNameAvailable( Name ) )
			{
				return FText::FromString( Name );
			}
		}
	}
	// At 40 stations the search starts with "Station 41" and goes up past names already taken.
	// From 999 stations on the loop does not run, and the plain "Station" below is no longer
	// unique.
	for( int32 Number = NumStations + 1; Number <= MaxNumberedName; ++Number )
	{
		const FString Name = FString::Printf( TEXT( "Station %i" ), Number );
		if( IsStationNameAvailable( Name ) )
		{
			return FText::FromString( Name );
		}
	}
	return FText::FromString( TEXT( "Station" ) );
}

// --- The registry ---

void AKRRailroadSubsystem::AddTrainStation( AKRBuildableRailroadStation* station )
{
	check( station );
	const int32 TrackGraphID = station->GetTrackGraphID();
	UE_LOG( LogRailroad, Log, TEXT( "KRRailroadSubsystem::AddTrainStation, Station: '%s', Track: %i" ), *station->GetName(), TrackGraphID );
	// A station that already has an identifier keeps it, along with its name.
	if( IsValid( station->GetStationIdentifier() ) )
	{
		station->GetStationIdentifier()->SetTrackGraphID( TrackGraphID );
		return;
	}

	UE_LOG( LogRailroad, Log, TEXT( "KRRailroadSubsystem::AddTrainStation, Creating identifier for station '%s'" ), *station->GetName() );
	const FTransform Transform( station->GetActorLocation() );
	// Spawning is deferred so that the station and the name are set before the identifier begins
	// play.
	AKRTrainStationIdentifier* const Identifier = GetWorld()->SpawnActorDeferred<AKRTrainStationIdentifier>(
		AKRTrainStationIdentifier::StaticClass(), Transform );
	station->SetStationIdentifier( Identifier );
	Identifier->mStation = station;
	Identifier->mStationName = GenerateStationName();
	Identifier->FinishSpawning( Transform );
	mTrainStationIdentifiers.Add( Identifier );
	Identifier->SetTrackGraphID( TrackGraphID );
}

void AKRRailroadSubsystem::RemoveTrainStation( AKRBuildableRailroadStation* station )
{
	check( station );
	UE_LOG( LogRailroad, Log, TEXT( "KRRailroadSubsystem::RemoveTrainStation, Removed '%s'." ), *station->GetName() );
	if( AKRTrainStationIdentifier* const Identifier = station->GetStationIdentifier() )
	{
		mTrainStationIdentifiers.RemoveSwap( Identifier );
		Identifier->Destroy();
		station->SetStationIdentifier( nullptr );
	}
	PurgeInvalidStationsFromTimeTables();
}

void AKRRailroadSubsystem::GetTrainStations( int32 trackID, TArray<AKRTrainStationIdentifier*>& out_stations ) const
{
	for( AKRTrainStationIdentifier* const Identifier : mTrainStationIdentifiers )
	{
		// Matches are appended to what the caller passes in. An ID of -1 finds nothing, even if
		// identifiers carry it.
		if( trackID != INDEX_NONE && IsValid( Identifier ) && Identifier->GetTrackGraphID() == trackID )
		{
			out_stations.Add( Identifier );
		}
	}
}

void AKRRailroadSubsystem::UpdateTrainStation( AKRBuildableRailroadStation* station )
{
	AKRTrainStationIdentifier* const Identifier = station->GetStationIdentifier();
	if( !Identifier )
	{
		return;
	}
	const int32 TrackGraphID = station->GetTrackGraphID();
	UE_LOG( LogRailroad, Log, TEXT( "KRRailroadSubsystem::UpdateTrainStation, Name: '%s', Track: %i to %i" ), *station->GetName(),
		Identifier->GetTrackGraphID(), TrackGraphID );
	Identifier->SetTrackGraphID( TrackGraphID );
}
