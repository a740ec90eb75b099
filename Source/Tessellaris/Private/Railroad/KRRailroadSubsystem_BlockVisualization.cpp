/*
 * Shows or hides the coloring of signal blocks on the tracks near the local player. Requesters are
 * held weakly, and each change to their list runs the tick at once. The tick then compares the
 * wanted state of each live track with its shown state.
 */
#include "Buildables/KRBuildableRailroadTrack.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Player/KRPlayerController.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

void AKRRailroadSubsystem::EnableBlockVisualization( UObject* requester )
{
	mBlockVisualizationRequesters.AddUnique( requester );
	TickBlockVisualization();
}

void AKRRailroadSubsystem::DisableBlockVisualization( UObject* requester )
{
	mBlockVisualizationRequesters.Remove( requester );
	TickBlockVisualization();
}

void AKRRailroadSubsystem::ToggleBlockVisualizationAlways( bool enabled )
{
	mBlockVisualizationAlways = enabled;
	if( !IsBlockVisualizationWanted() )
	{
		for( const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : mTracks )
		{
			if( Track.IsValid() )
			{
				Track->StopBlockVisualization();
			}
		}
	}
}

void AKRRailroadSubsystem::TickBlockVisualization()
{
	const APlayerController* const Controller = UKRBlueprintFunctionLibrary::GetLocalPlayerController( this );
	if( !Controller )
	{
		return;
	}
	FVector ViewLocation;
	FRotator ViewRotation;
	Controller->GetPlayerViewPoint( ViewLocation, ViewRotation );

	// A requester that was destroyed without disabling its request drops out here, so it cannot
	// keep the blocks visible.
	mBlockVisualizationRequesters.RemoveAll( []( const TWeakObjectPtr<UObject>& requester ) { return !requester.IsValid(); } );
	const bool IsWanted = IsBlockVisualizationWanted();
	for( const TWeakObjectPtr<AKRBuildableRailroadTrack>& Weak : mTracks )
	{
		AKRBuildableRailroadTrack* const Track = Weak.Get();
		if( !Track )
		{
			continue;
		}
		const FVector Middle = ( Track->GetConnection( 0 )->GetComponentLocation() + Track->GetConnection( 1 )->GetComponentLocation() ) / 2.0;
		const bool IsNear = FVector::Dist( ViewLocation, Middle ) < mBlockVisualizationDistance;
		// Show and Stop are called on a change only. A track without a signal block is never
		// shown.
		if( const bool ShouldShow = IsWanted && IsNear && Track->GetSignalBlockID() != INDEX_NONE; ShouldShow != Track->IsBlockVisualizationShown() )
		{
			ShouldShow ? Track->ShowBlockVisualization() : Track->StopBlockVisualization();
		}
	}
}

FLinearColor AKRRailroadSubsystem::GetBlockVisualizationColor( int32 blockID ) const
{
	const int32 NumColors = mBlockVisualizationColors.Num();
	// The second modulo keeps the index in range for negative IDs. With 4 colors, -5 gives -1,
	// then 3, while 6 gives 2.
	return NumColors > 0 ? mBlockVisualizationColors[ ( blockID % NumColors + NumColors ) % NumColors ] : FLinearColor::White;
}
