// The names of the stations, and the search for them.

#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneSubsystem.h"
#include "KRPlayerNames.h"

// --- Names ---

void AKRDroneSubsystem::InitializeStationNames()
{
	mStationNames.Append(
		{ TEXT( "Alder Knoll" ), TEXT( "Bittern Reach" ), TEXT( "Cinder Stair" ), TEXT( "Dunlin Bank" ), TEXT( "Ember Quay" ), TEXT( "Fallow Ridge" ),
			TEXT( "Gannet Stone" ), TEXT( "Hazel Drop" ), TEXT( "Inkwater" ), TEXT( "Juniper Ledge" ), TEXT( "Kestrel Yard" ), TEXT( "Lantern Moor" ),
			TEXT( "Mallow Bend" ), TEXT( "Nettle Cross" ), TEXT( "Osprey Mount" ), TEXT( "Pebble Wharf" ), TEXT( "Quarry Light" ), TEXT( "Rushlight Fen" ) } );
}

bool AKRDroneSubsystem::IsStationNameAvailable( const FString& name ) const
{
	// Entries that are not valid count as no station, so they never block a name.
	return !mStations.ContainsByPredicate( [ &name ]( const AKRDroneStationInfo* station )
		{ return IsValid( station ) && KRPlayerNames::AreEqual( IKRBuildingTagInterface::Execute_GetBuildingTag( station ), name ); } );
}

FText AKRDroneSubsystem::GenerateStationName() const
{
	constexpr int32 MaxNumber = 1000;
	// Before InitializeStationNames has run, both lists can be empty. Then this case and the next
	// are passed over, and the first name is "Drone Port 1".
	if( mStations.IsEmpty() && !mStationNames.IsEmpty() )
	{
		return FText::FromString( mStationNames[ 0 ] );
	}
	if( mStations.Num() < mStationNames.Num() )
	{
		// The search starts at a random name and wraps around, so it tries each name once. With 18
		// names and a start of 16 it goes 16, 17, 0, 1 and so on up to 15.
		const int32 Start = FMath::RandHelper( mStationNames.Num() );
		for( int32 Offset = 0; Offset < mStationNames.Num(); ++Offset )
		{
			if( const FString& Name = mStationNames[ ( Start + Offset ) % mStationNames.Num() ]; IsStationNameAvailable( Name ) )
			{
				return FText::FromString( Name );
			}
		}
	}
	// With 18 stations the first try is "Drone Port 19". If that is taken, the number goes up
	// until a free one is found.
	for( int32 Number = mStations.Num() + 1; Number <= MaxNumber; ++Number )
	{
		if( const FString Name = FString::Printf( TEXT( "Drone Port %i" ), Number ); IsStationNameAvailable( Name ) )
		{
			return FText::FromString( Name );
		}
	}
	// Reached when no number up to the limit is free, or when there are already 1000 stations or
	// more. This name is not checked, so several stations can share it.
	return FText::FromString( TEXT( "Drone Port" ) );
}

// --- The search ---

void AKRDroneSubsystem::SearchStations( AKRDroneStationInfo* originStation, AKRDroneStationInfo* hostStation, const FString& filter, bool connectionsOnly,
	bool excludeOrigin, bool pairedFirst, bool includeEmptyStation, TArray<FDroneStationData>& result ) const
{
	// Without a valid origin the result stays as the caller passed it, without even the empty
	// entry.
	if( !IsValid( originStation ) )
	{
		return;
	}
	const AKRDroneStationInfo* const PairedStation = originStation->GetPairedStation();

	TOptional<FDroneStationData> PairedEntry, HostEntry;
	for( AKRDroneStationInfo* const Station : mStations )
	{
		if( !IsValid( Station ) )
		{
			continue; // A client may not have received it yet.
		}
		// A pairing counts from either side, since a station can point at the origin without the
		// origin pointing back.
		const bool IsConnected = Station->GetPairedStation() == originStation || Station == PairedStation;
		// The origin obeys excludeOrigin alone, so connectionsOnly does not drop it.
		if( Station == originStation ? excludeOrigin : connectionsOnly && !IsConnected )
		{
			continue;
		}
		if( !KRPlayerNames::FitsFilter( IKRBuildingTagInterface::Execute_GetBuildingTag( Station ), filter ) )
		{
			continue;
		}

		FDroneStationData Entry;
		Entry.Station = Station;
		Entry.IsOrigin = Station == originStation;
		Entry.IsPairedToOrigin = Station->GetPairedStation() == originStation;
		Entry.IsPairedFromOrigin = Station == PairedStation;
		// Unreal measures in centimetres, so 250000 units become 2500 metres.
		Entry.Distance = float( FVector::Dist( originStation->GetStationLocation(), Station->GetStationLocation() ) / 100.0 );
		// This is asked before the host, so a host that is also the paired station is held once
		// and not listed twice.
		if( pairedFirst && Entry.IsPairedFromOrigin )
		{
			PairedEntry = Entry;
		}
		else if( Station == hostStation )
		{
			HostEntry = Entry;
		}
		else
		{
			result.Add( Entry );
		}
	}

	result.Sort( []( const FDroneStationData& a, const FDroneStationData& b ) { return a.Distance > b.Distance; } );
	// Both were kept out of the sort. Each goes in at the front, so the host ends up ahead of the
	// paired station.
	for( const TOptional<FDroneStationData>& Entry : { PairedEntry, HostEntry } )
	{
		if( Entry )
		{
			result.Insert( *Entry, 0 );
		}
	}
	if( includeEmptyStation )
	{
		result.Insert( FDroneStationData(), 0 );
	}
}
