/*
 * Builds a standing track from its spline points and keeps count of what is on it and across it.
 * mSplineData is the source, from which the spline component, the length and the placement of both
 * end connections are derived before play begins; the collision boxes follow, and then the track
 * joins the railroad subsystem. Vehicles are recorded as they enter and exit, and are passed on to
 * the signal block if there is one. Crossing tracks are found with the collision boxes and
 * recorded on both sides.
 */
#include "Buildables/KRBuildableRailroadTrack.h"

#include "Buildables/KRSplineShape.h"
#include "Engine/World.h"
#include "Hologram/KRRailroadTrackHologram.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Rendering/KRSplineMeshGenerationLibrary.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadTrack )

AKRBuildableRailroadTrack::AKRBuildableRailroadTrack()
{
	mHologramClass = AKRRailroadTrackHologram::StaticClass();

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetMobility( EComponentMobility::Static );
	mSplineComponent->SetupAttachment( RootComponent );
	// A new USplineComponent brings default points of its own. Without them, the spline stays
	// empty until it is filled from mSplineData.
	mSplineComponent->ClearSplinePointsData();

	const FName ConnectionNames[] = { TEXT( "TrackConnection0" ), TEXT( "TrackConnection1" ) };
	for( const int32 End : { 0, 1 } )
	{
		// Index 0 is the start of the spline and index 1 its end. SetupConnections and Split rely
		// on this order.
		mConnections[ End ] = CreateDefaultSubobject<UKRRailroadTrackConnectionComponent>( ConnectionNames[ End ] );
		mConnections[ End ]->SetMobility( EComponentMobility::Static );
		mConnections[ End ]->SetupAttachment( RootComponent );
		mConnections[ End ]->bAutoRegister = false; // SetupConnections has yet to place it.
	}
}

void AKRBuildableRailroadTrack::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Clients receive the points and derive the spline, the length and the connections from them
	// in BeginPlay.
	DOREPLIFETIME( AKRBuildableRailroadTrack, mSplineData );
	DOREPLIFETIME( AKRBuildableRailroadTrack, mSignalBlockID );
}

void AKRBuildableRailroadTrack::BeginPlay()
{
	// SetupConnections asserts the same condition, so damaged points have to be caught before it
	// is called.
	if( !KRSplineShape::AreUsable( mSplineData ) )
	{
		UE_LOG(
			LogGame, Error, TEXT( "%s::BeginPlay, the %i spline points are damaged or fewer than 2. The track is destroyed." ), *GetName(), mSplineData.Num() );
		// Unreal requires every BeginPlay to reach the base class, even for an actor about to be
		// destroyed.
		Super::BeginPlay();
		Destroy();
		return;
	}
	// This must come before Super::BeginPlay, after which the actor counts as having begun play
	// and the check in SetupConnections would fail. The collision boxes below also need the filled
	// spline.
	SetupConnections();

	constexpr float CollisionProbeStep = 300.f;
	const FVector CollisionExtent( 200.0, 300.0, 30.0 );
	const FVector CollisionOffset( 0.0, 0.0, 31.0 );
	UKRSplineMeshGenerationLibrary::BuildSplineCollisionBoxesWithVariableSteps<UBoxComponent>(
		mSplineComponent, CollisionExtent, CollisionProbeStep, CollisionOffset, KRCollisionProfile::RailroadTrack );
	Super::BeginPlay();

	if( HasAuthority() )
	{
		for( UKRRailroadTrackConnectionComponent* const Connection : mConnections )
		{
			if( Connection->IsFacingSwitch() )
			{
				// By the next tick, neighbours that begin play in this frame have placed their
				// connections too. The timer is bound to the connection, so it does not fire if
				// that is destroyed first.
				GetWorldTimerManager().SetTimerForNextTick( Connection, &UKRRailroadTrackConnectionComponent::SortConnections );
			}
		}
	}
	// Registration comes last, when the length and the connections are ready for the subsystem to
	// use.
	UKRWhenReady::Call( this, [ this ]( AKRRailroadSubsystem& railroad ) { railroad.AddTrack( this ); } );
}

void AKRBuildableRailroadTrack::Destroyed()
{
	if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Railroad->RemoveTrack( this );
	}
	// A dismantled track has done this already. The call here covers tracks that are destroyed in
	// another way, for example by BeginPlay.
	LeaveSignals();
	Super::Destroyed();
}

void AKRBuildableRailroadTrack::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	constexpr int32 LastVersionWithRotatedTracks = 41;
	// A save of version 41 is still converted, one of version 42 is left alone. This changes
	// mSplineData, so it has to happen before SetupConnections reads the points.
	if( saveVersion <= LastVersionWithRotatedTracks )
	{
		UnrotateForBlueprintPlaced();
	}
}

void AKRBuildableRailroadTrack::PostSerializedFromBlueprint( bool isBlueprintWorld )
{
	Super::PostSerializedFromBlueprint( isBlueprintWorld );
	UnrotateForBlueprintPlaced();
	// Damaged points are skipped here, as they would fail the check in SetupConnections.
	if( isBlueprintWorld && KRSplineShape::AreUsable( mSplineData ) )
	{
		SetupConnections(); // No actor of that world begins play.
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Shape

UKRConnectionComponent* AKRBuildableRailroadTrack::GetSplineConnection0() const { return mConnections[ 0 ]; }

UKRConnectionComponent* AKRBuildableRailroadTrack::GetSplineConnection1() const { return mConnections[ 1 ]; }

void AKRBuildableRailroadTrack::SetupConnections()
{
	check( !HasActorBegunPlay() && KRSplineShape::AreUsable( mSplineData ) );
	PopulateSplineComponentFromSplinePointsData();
	mLength = mSplineComponent->GetSplineLength();

	for( const int32 End : { 0, 1 } )
	{
		UKRRailroadTrackConnectionComponent* const Connection = mConnections[ End ];
		check( Connection );

		// A static component can only be moved while it is not registered, and the track position only be set then.
		if( Connection->IsRegistered() )
		{
			Connection->UnregisterComponent();
		}
		const FSplinePointData& Point = End == 0 ? mSplineData[ 0 ] : mSplineData.Last();
		// Both connections face away from the track. On a straight track along +X, where both
		// tangents point to +X, connection 0 faces -X and connection 1 faces +X.
		const FVector Outwards = End == 0 ? -Point.LeaveTangent : Point.ArriveTangent;
		Connection->SetRelativeLocationAndRotation( Point.Location, Outwards.ToOrientationQuat() );
		// The track positions face the other way, into the track: from offset 0 along the spline,
		// and from offset mLength against it.
		Connection->SetTrackPosition( End == 0 ? FRailroadTrackPosition( this, 0.f, 1.f ) : FRailroadTrackPosition( this, mLength, -1.f ) );
		Connection->RegisterComponent();
	}
}

void AKRBuildableRailroadTrack::UnrotateForBlueprintPlaced() { KRSplineShape::BakeRotationIntoPoints( *RootComponent, mSplineData ); }

FRailroadTrackPosition AKRBuildableRailroadTrack::FindTrackPositionClosestToWorldLocation( const FVector& worldLocation )
{
	// The direction is always that of the spline, as a location alone tells nothing about a
	// heading.
	return FRailroadTrackPosition( this, mSplineComponent->GetDistanceAlongSplineAtLocation( worldLocation, ESplineCoordinateSpace::World ), 1.f );
}

void AKRBuildableRailroadTrack::GetWorldLocationAndDirectionAtDistance( float distance, FVector& out_location, FVector& out_direction ) const
{
	out_location = mSplineComponent->GetWorldLocationAtDistanceAlongSpline( distance );
	out_direction = mSplineComponent->GetWorldDirectionAtDistanceAlongSpline( distance );
}

void AKRBuildableRailroadTrack::GetWorldLocationAndDirectionAtPosition(
	const FRailroadTrackPosition& position, FVector& out_location, FVector& out_direction ) const
{
	// The offset is read on this track's spline, so the position must belong to this track. An
	// invalid position gives zero vectors, and its direction is then not a unit vector.
	if( position.IsValid() )
	{
		GetWorldLocationAndDirectionAtDistance( position.Offset, out_location, out_direction );
		// A Forward of -1 turns the spline's direction around for something that faces the start
		// of the track.
		out_direction *= position.Forward;
	}
	else
	{
		out_location = out_direction = FVector::ZeroVector;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The track's graph and the tracks that cross it

UKRPowerConnectionComponent* AKRBuildableRailroadTrack::GetThirdRail() const
{
	// Clients always get null here.
	const AKRRailroadSubsystem* const Railroad = HasAuthority() ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr;
	return Railroad ? Railroad->GetThirdRailForTrack( this ) : nullptr;
}

bool AKRBuildableRailroadTrack::UpdateOverlappingTracks()
{
	// Joined tracks touch this one at its ends and would otherwise be taken for crossing tracks.
	TSet<const AActor*> Ignored = { this };
	for( const UKRRailroadTrackConnectionComponent* const Connection : mConnections )
	{
		for( const UKRRailroadTrackConnectionComponent* const Joined : Connection->GetConnections() )
		{
			Ignored.Add( Joined ? Joined->GetTrack() : nullptr );
		}
	}

	// Only this track's own list is rebuilt. Entries for this track in the lists of others stay.
	mOverlappingTracks.Reset();
	for( USceneComponent* const Child : mSplineComponent->GetAttachChildren() )
	{
		const UPrimitiveComponent* const Box = Cast<UPrimitiveComponent>( Child );
		TArray<FOverlapResult> Overlaps;
		if( Box )
		{
			GetWorld()->ComponentOverlapMulti( Overlaps, Box, Box->GetComponentLocation(), Box->GetComponentQuat(),
				FComponentQueryParams::DefaultComponentQueryParams, FCollisionObjectQueryParams( FCollisionObjectQueryParams::AllStaticObjects ) );
		}
		for( const FOverlapResult& Overlap : Overlaps )
		{
			AKRBuildableRailroadTrack* const Track = Cast<AKRBuildableRailroadTrack>( Overlap.GetActor() );
			if( IsValid( Track ) && !Ignored.Contains( Track ) )
			{
				// Several boxes can hit the same track, which must still be listed once.
				mOverlappingTracks.AddUnique( Track );
				// The other track may have searched before this one existed, so it is told here.
				Track->AddOverlappingTrack( this );
			}
		}
	}
	return !mOverlappingTracks.IsEmpty();
}

void AKRBuildableRailroadTrack::RemoveStaleOverlappingTracks()
{
	// Destroyed does not visit the lists of other tracks. Dead entries are dropped when a list is
	// next read or extended.
	mOverlappingTracks.RemoveAll( []( const AKRBuildableRailroadTrack* track ) { return !IsValid( track ); } );
}

void AKRBuildableRailroadTrack::AddOverlappingTrack( AKRBuildableRailroadTrack* track )
{
	RemoveStaleOverlappingTracks();
	mOverlappingTracks.AddUnique( track );
}

TArray<AKRBuildableRailroadTrack*> AKRBuildableRailroadTrack::GetOverlappingTracks()
{
	RemoveStaleOverlappingTracks();
	// The caller gets a copy, so it can loop over it while the list changes.
	return TArray<AKRBuildableRailroadTrack*>( mOverlappingTracks );
}

// ---------------------------------------------------------------------------------------------------------------------
// Vehicles and the signal block

void AKRBuildableRailroadTrack::OnVehicleEntered( AKRRailroadVehicle* vehicle )
{
	check( vehicle );
	UE_LOG( LogRailroad, VeryVerbose, TEXT( "OnVehicleEntered, '%s' entered into '%s'" ), *vehicle->GetName(), *GetName() );
	// The vehicle is recorded even if there is no block. SetSignalBlock enters all recorded
	// vehicles into a block that comes later.
	mVehicles.Add( vehicle );
	if( const TSharedPtr<FKRRailroadSignalBlock> Block = mSignalBlock.Pin() )
	{
		Block->BlockEntered( vehicle );
	}
}

void AKRBuildableRailroadTrack::OnVehicleExited( AKRRailroadVehicle* vehicle )
{
	check( vehicle );
	UE_LOG( LogRailroad, VeryVerbose, TEXT( "OnVehicleExited, '%s' exited from '%s'" ), *vehicle->GetName(), *GetName() );
	mVehicles.Remove( vehicle );
	if( const TSharedPtr<FKRRailroadSignalBlock> Block = mSignalBlock.Pin() )
	{
		Block->BlockExited( vehicle );
	}
}

bool AKRBuildableRailroadTrack::IsConnectionOccupied( const UKRRailroadTrackConnectionComponent* connection, float distance ) const
{
	// Offsets can only be compared along the same track.
	check( connection && connection->GetTrack() == this );
	const float Offset = connection->GetTrackPosition().Offset;
	for( const AKRRailroadVehicle* const Vehicle : mVehicles )
	{
		// The limit itself does not count. With the connection at 1000 and a distance of 300, a
		// vehicle at 750 occupies it, but one at 700 does not.
		if( FMath::Abs( Offset - Vehicle->GetTrackPosition().Offset ) < distance )
		{
			return true;
		}
	}
	return false;
}
