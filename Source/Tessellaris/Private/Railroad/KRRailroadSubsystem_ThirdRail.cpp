/*
 * Joins the power connections of train platforms to the third rail of the track graph they stand
 * on. UpdatePlatformPowerConnections walks the tracks of a graph, finds the platforms that own
 * them and hands each one to UpdatePlatformPowerConnection. That method looks up the rail through
 * the track's graph ID, so the IDs of the tracks must be up to date before either is called.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableTrainPlatform.h"
#include "DrawDebugHelpers.h"
#include "HAL/IConsoleManager.h"
#include "Power/KRPowerConnectionComponent.h"

static TAutoConsoleVariable<bool> CVarDebugPlatformConnections( TEXT( "KR.Trains.DebugPlatformConnections" ), false,
	TEXT( "1 = platform connections debug visualization should be drawn when platforms are built, 0 = disabled" ) );

UKRPowerConnectionComponent* AKRRailroadSubsystem::GetThirdRailForTrackGraph( int32 graphID ) const
{
	// No graph has the ID -1, so a track outside the graphs yields null.
	const FTrackGraph* const Graph = mTrackGraphs.Find( graphID );
	return Graph ? Graph->ThirdRail.Get() : nullptr;
}

UKRPowerConnectionComponent* AKRRailroadSubsystem::GetThirdRailForTrack( const AKRBuildableRailroadTrack* track ) const
{
	return IsValid( track ) ? GetThirdRailForTrackGraph( track->GetTrackGraphID() ) : nullptr;
}

void AKRRailroadSubsystem::UpdatePlatformPowerConnection( const AKRBuildableTrainPlatform& platform )
{
	UKRPowerConnectionComponent* const ThirdRail = GetThirdRailForTrack( platform.GetRailroadTrack() );
	UKRPowerConnectionComponent* const Connection = platform.FindComponentByClass<UKRPowerConnectionComponent>();
	if( !ThirdRail || !Connection || Connection->HasHiddenConnection( ThirdRail ) )
	{
		return; // Joining the same rail anew would cut the power for a moment.
	}
	// After a merge or a split the platform may still be joined to the rail of its former graph;
	// clearing first leaves it with a single one.
	Connection->ClearHiddenConnections();
	Connection->AddHiddenConnection( ThirdRail );
	if( CVarDebugPlatformConnections.GetValueOnGameThread() )
	{
		DrawDebugLine( GetWorld(), Connection->GetComponentLocation(), platform.GetRailroadTrack()->GetActorLocation(), FColor::Green, true );
	}
}

void AKRRailroadSubsystem::UpdatePlatformPowerConnections( const FTrackGraph& graph )
{
	for( const AKRBuildableRailroadTrack* const Track : graph.Tracks )
	{
		const auto* const Platform = Track->IsOwnedByPlatform() ? Cast<AKRBuildableTrainPlatform>( Track->GetParentBuildableActor() ) : nullptr;
		if( IsValid( Platform ) && !Platform->GetIsDismantled() )
		{
			UpdatePlatformPowerConnection( *Platform );
		}
	}
}
