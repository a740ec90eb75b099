#include "Buildables/KRBuildableRailroadTrack.h"

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Buildables/KRSplineReplacement.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"

namespace TrackSplit
{
	using FConnections = TArray<UKRRailroadTrackConnectionComponent*>;

	/** Remembers which branches the switches around a track select, while the track is replaced by two others. */
	class FSelectedBranches
	{
	public:
		explicit FSelectedBranches( const AKRBuildableRailroadTrack& track )
		{
			for( const int32 End : { 0, 1 } )
			{
				Remember( track.GetConnection( End ) );
				for( UKRRailroadTrackConnectionComponent* const Joined : track.GetConnection( End )->GetConnections() )
				{
					Remember( Joined );
				}
			}
		}

		/** Selects the same branches again. The function gives the connection that has replaced a former one. */
		void Restore( TFunctionRef<UKRRailroadTrackConnectionComponent*( UKRRailroadTrackConnectionComponent* )> getReplacement ) const
		{
			for( const TPair<UKRRailroadTrackConnectionComponent*, UKRRailroadTrackConnectionComponent*>& Selection : mBranches )
			{
				UKRRailroadTrackConnectionComponent* const Connection = getReplacement( Selection.Key );
				Connection->SortConnections();
				Connection->SetSwitchPosition( Connection->GetConnections().Find( getReplacement( Selection.Value ) ) );
			}
		}

	private:
		void Remember( UKRRailroadTrackConnectionComponent* connection )
		{
			UKRRailroadTrackConnectionComponent* const Branch = connection ? connection->GetConnectionAtSwitchPosition() : nullptr;
			if( Branch )
			{
				mBranches.Add( connection, Branch );
			}
		}

		TMap<UKRRailroadTrackConnectionComponent*, UKRRailroadTrackConnectionComponent*> mBranches;
	};
}

TArray<AKRBuildableRailroadTrack*> AKRBuildableRailroadTrack::Split( AKRBuildableRailroadTrack* track, float offset, bool connectNewTracks )
{
	check( track );
	if( !( offset > 0.f && offset <= track->mLength ) || track->mIsOwnedByPlatform )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRBuildableRailroadTrack::Split, failed to split '%s'." ), *track->GetName() );
		return {};
	}

	// A point this near to the split takes its place, or a segment without length would be left, whose direction nobody knows.
	constexpr float AbsorbDistance = 1.f;
	const auto [ First, Second, FirstLength ] = KRSplineReplacement::SpawnHalves( *track, offset, AbsorbDistance );
	UKRRailroadTrackConnectionComponent* const NewEnds[] = { First->mConnections[ 0 ], Second->mConnections[ 1 ] };
	const auto GetReplacement = [ track, &NewEnds ]( UKRRailroadTrackConnectionComponent* connection )
	{
		const bool IsOldEnd = connection == track->mConnections[ 0 ] || connection == track->mConnections[ 1 ];
		return IsOldEnd ? NewEnds[ connection == track->mConnections[ 1 ] ] : connection;
	};

	const TrackSplit::FSelectedBranches SelectedBranches( *track );
	const TrackSplit::FConnections Joined[] = { track->mConnections[ 0 ]->GetConnections(), track->mConnections[ 1 ]->GetConnections() };
	for( const int32 End : { 0, 1 } )
	{
		for( UKRRailroadTrackConnectionComponent* const Connection : Joined[ End ] )
		{
			Connection->RemoveConnection( track->mConnections[ End ] );
			NewEnds[ End ]->AddConnection( GetReplacement( Connection ) );
		}
		if( AKRBuildableRailroadSwitchControl* const Control = track->mConnections[ End ]->GetSwitchControl() )
		{
			Control->SetControlledConnection( NewEnds[ End ] );
		}
		// A signal finds the new end by itself only if there is a track on its other side.
		if( AKRBuildableRailroadSignal* const Signal = track->mConnections[ End ]->GetFacingSignal() )
		{
			Signal->AddGuardedConnection( NewEnds[ End ] );
		}
		if( AKRBuildableRailroadSignal* const Signal = track->mConnections[ End ]->GetTrailingSignal() )
		{
			Signal->AddObservedConnection( NewEnds[ End ] );
		}
	}
	if( connectNewTracks )
	{
		First->mConnections[ 1 ]->AddConnection( Second->mConnections[ 0 ] );
	}

	for( AKRRailroadVehicle* const Vehicle : track->mVehicles.Array() )
	{
		const FRailroadTrackPosition Position = Vehicle->GetTrackPosition();
		const bool IsOnFirst = Position.Offset < FirstLength;
		Vehicle->SetTrackPosition(
			FRailroadTrackPosition( IsOnFirst ? First : Second, IsOnFirst ? Position.Offset : Position.Offset - FirstLength, Position.Forward ) );
	}

	First->mSignalBlockID = Second->mSignalBlockID = track->mSignalBlockID; // The next rebuild of the blocks keeps this ID for one of them.
	First->DeferredBeginPlay();
	Second->DeferredBeginPlay();
	SelectedBranches.Restore( GetReplacement );
	IKRDismantleInterface::Execute_Dismantle( track );
	return { First, Second };
}
