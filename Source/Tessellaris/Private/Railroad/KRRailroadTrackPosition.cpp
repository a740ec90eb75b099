/*
 * Describes a place on a track by an offset along it and a direction given by the sign of Forward,
 * and answers questions relative to that direction. Neighbouring tracks are looked up through the
 * switches at the ends, so those answers change when a switch is moved. Saving and replication
 * share one routine for the members.
 */
#include "Railroad/KRRailroadTrackPosition.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadTrackPosition )

const FRailroadTrackPosition FRailroadTrackPosition::InvalidTrackPosition;

float FRailroadTrackPosition::GetForwardOffset() const
{
	const AKRBuildableRailroadTrack* const OwnTrack = GetTrack();
	// The 0 returned here looks like a real position at the end of a track, so callers must test
	// validity themselves.
	if( !OwnTrack || Forward == 0.f )
	{
		return 0.f;
	}
	// On a track of length 1200 with Offset 300, this gives 300 for a positive Forward and 900 for
	// a negative one. GetReverseOffset gives the remainder, so the two add up to the length.
	return Forward > 0.f ? Offset : OwnTrack->GetLength() - Offset;
}

float FRailroadTrackPosition::GetReverseOffset() const
{
	const AKRBuildableRailroadTrack* const OwnTrack = GetTrack();
	if( !OwnTrack || Forward == 0.f )
	{
		return 0.f;
	}
	return Forward > 0.f ? OwnTrack->GetLength() - Offset : Offset;
}

UKRRailroadTrackConnectionComponent* FRailroadTrackPosition::GetConnectionTowards( float direction ) const
{
	const AKRBuildableRailroadTrack* const OwnTrack = GetTrack();
	return OwnTrack && direction != 0.f ? OwnTrack->GetConnection( direction > 0.f ? 1 : 0 ) : nullptr;
}

/** Returns the track behind the joint, as the connection's switch is set. The connection may be null. */
static AKRBuildableRailroadTrack* GetTrackBehindJoint( const UKRRailroadTrackConnectionComponent* connection )
{
	const UKRRailroadTrackConnectionComponent* const Next = connection ? connection->GetConnectionAtSwitchPosition() : nullptr;
	return Next ? Next->GetTrack() : nullptr;
}

AKRBuildableRailroadTrack* FRailroadTrackPosition::GetForwardTrack() const { return GetTrackBehindJoint( GetForwardConnection() ); }

AKRBuildableRailroadTrack* FRailroadTrackPosition::GetReverseTrack() const { return GetTrackBehindJoint( GetReverseConnection() ); }

void FRailroadTrackPosition::GetWorldLocationAndDirection( FVector& out_location, FVector& out_direction ) const
{
	if( const AKRBuildableRailroadTrack* const OwnTrack = GetTrack() )
	{
		OwnTrack->GetWorldLocationAndDirectionAtPosition( *this, out_location, out_direction );
	}
	else
	{
		out_location = out_direction = FVector::ZeroVector;
	}
}

void FRailroadTrackPosition::SerializeMembers( FArchive& ar )
{
	UObject* Object = GetTrack();
	// Track, offset and direction must keep this order, since saves and network data are both read
	// back with it.
	ar << Object;
	if( ar.IsLoading() )
	{
		Track = Cast<AKRBuildableRailroadTrack>( Object );
	}
	ar << Offset << Forward;
}

bool FRailroadTrackPosition::Serialize( FArchive& ar )
{
	// Before this version, only saves held positions.
	constexpr int32 PositionsOutsideSaves = 27;
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	// Older data outside saves holds nothing for this struct. Reading anyway would consume bytes
	// that belong to what follows.
	if( ar.IsSaveGame() || ar.CustomVer( FTessellarisCustomVersion::GUID ) >= PositionsOutsideSaves )
	{
		SerializeMembers( ar );
	}
	// True tells the engine that the struct is done, even if nothing was read. Otherwise it would
	// go on with tagged properties.
	return true;
}

bool FRailroadTrackPosition::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	SerializeMembers( ar );
	out_success = true;
	return true;
}
