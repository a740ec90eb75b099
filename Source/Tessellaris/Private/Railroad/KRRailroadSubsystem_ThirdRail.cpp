#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Power/KRPowerConnectionComponent.h"

UKRPowerConnectionComponent* AKRRailroadSubsystem::GetThirdRailForTrackGraph( int32 graphID ) const
{
	const FTrackGraph* const Graph = mTrackGraphs.Find( graphID );
	return Graph ? Graph->ThirdRail.Get() : nullptr;
}

UKRPowerConnectionComponent* AKRRailroadSubsystem::GetThirdRailForTrack( const AKRBuildableRailroadTrack* track ) const
{
	return IsValid( track ) ? GetThirdRailForTrackGraph( track->GetTrackGraphID() ) : nullptr;
}
