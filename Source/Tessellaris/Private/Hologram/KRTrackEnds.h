#pragma once

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Hologram/HologramHelpers.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

/** What the holograms of the railroad ask about tracks, some of which a client has named. */
namespace KRTrackEnds
{
	/** Returns whether a connection belongs to a track that stands, and not to a hologram. */
	inline bool IsStanding( const UKRRailroadTrackConnectionComponent* connection )
	{
		return IsValid( connection ) && Cast<AKRBuildableRailroadTrack>( connection->GetOwner() ) && FHologramHelpers::IsStanding( connection->GetOwner() );
	}
}
