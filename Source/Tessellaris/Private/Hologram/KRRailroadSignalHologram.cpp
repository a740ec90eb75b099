/*
 * Places a railroad signal at the joint of two tracks, at a point inside a track that is then cut
 * in two, or over a signal that it upgrades. Each placement pass clears the targets, and snapping
 * then sets either a connection or a track with an offset. A construct message instead brings its
 * targets along, and they are snapped again from the transform that came with it.
 * CheckValidPlacement judges the chosen target, and ConfigureActor turns it into the connection
 * that the new signal guards.
 */
#include "Hologram/KRRailroadSignalHologram.h"

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Hologram/KRTrackDisqualifiers.h"
#include "Hologram/KRTrackEnds.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadSignalHologram )

void AKRRailroadSignalHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRRailroadSignalHologram, mSnappedConnection );
	DOREPLIFETIME( AKRRailroadSignalHologram, mSnappedRailroadTrack );
	DOREPLIFETIME( AKRRailroadSignalHologram, mUpgradeTarget );
}

void AKRRailroadSignalHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildableRailroadTrack::StaticClass() );
	// Only the local player's hologram turns on the block display; EndPlay turns it off under the
	// same condition, so the two calls stay paired.
	if( AKRRailroadSubsystem* const Railroad = IsLocalHologram() ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr )
	{
		Railroad->EnableBlockVisualization( this );
	}
}

void AKRRailroadSignalHologram::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( AKRRailroadSubsystem* const Railroad = IsLocalHologram() ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr )
	{
		Railroad->DisableBlockVisualization( this );
	}
	Super::EndPlay( endPlayReason );
}

// --- Upgrades ---

AActor* AKRRailroadSignalHologram::GetUpgradedActor() const { return mUpgradeTarget; }

bool AKRRailroadSignalHologram::CanUpgrade( const AActor* actor ) const { return CanReplace( Cast<AKRBuildableRailroadSignal>( actor ) ); }

bool AKRRailroadSignalHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	return CanUpgrade( hitResult.GetActor() ) || Super::IsValidHitResult( hitResult );
}

bool AKRRailroadSignalHologram::TryUpgrade( const FHitResult& hitResult )
{
	if( !CanUpgrade( hitResult.GetActor() ) )
	{
		return false;
	}
	BeginUpgrade( *CastChecked<AKRBuildableRailroadSignal>( hitResult.GetActor() ) );
	return true;
}

// The first guarded connection of the old signal is kept, so that ConfigureActor can give it to
// the new one. The track is cleared so that an upgrade does not cut anything.
void AKRRailroadSignalHologram::BeginUpgrade( AKRBuildableRailroadSignal& signal )
{
	const TArray<UKRRailroadTrackConnectionComponent*> Guarded = signal.GetGuardedConnections();
	mUpgradeTarget = &signal;
	mSnappedConnection = Guarded.IsEmpty() ? nullptr : Guarded[ 0 ];
	mSnappedRailroadTrack = nullptr;
	SetActorTransform( signal.GetActorTransform() );
}

bool AKRRailroadSignalHologram::TakeUpgradeTargetFromMessage( AActor* target )
{
	mUpgradeTarget = nullptr;
	if( CanUpgrade( target ) )
	{
		BeginUpgrade( *CastChecked<AKRBuildableRailroadSignal>( target ) );
	}
	// If CanUpgrade refuses, the field is still null. The comparison then accepts a message
	// without a target and rejects one that names an unsuitable actor.
	return mUpgradeTarget == target;
}

// --- Placement ---

void AKRRailroadSignalHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );
	// The targets last for one pass only, but mIsReversed is kept, so a flip by the scroll wheel
	// survives into the next pass.
	mUpgradeTarget = nullptr;
	mSnappedConnection = nullptr;
	mSnappedRailroadTrack = nullptr;
	mSnappedTrackOffset = 0.f;
}

void AKRRailroadSignalHologram::ScrollRotate( int32 delta, int32 step )
{
	// On a track the signal can face only one of two ways, so a scroll flips it whatever its
	// amount.
	if( IsValid( mSnappedRailroadTrack ) )
	{
		mIsReversed = !mIsReversed;
		return;
	}
	Super::ScrollRotate( delta, step );
}

bool AKRRailroadSignalHologram::TrySnapToActor( const FHitResult& hitResult )
{
	constexpr float Grid = 100.f;

	AKRBuildableRailroadTrack* const Track = Cast<AKRBuildableRailroadTrack>( hitResult.GetActor() );
	if( !FHologramHelpers::IsStanding( Track ) )
	{
		return Super::TrySnapToActor( hitResult );
	}

	ClearSnapTargets();
	const float Offset = Track->FindTrackPositionClosestToWorldLocation( hitResult.Location ).Offset;
	const float Rest = Track->GetLength() - Offset;
	// Closer to an end than one mesh length, the signal goes to that end instead of cutting off a
	// short piece. With a mesh length of 1200, a track of 2900 and an offset of 2000, the rest is
	// 900, so it snaps to connection 1. At the exact middle connection 1 wins too.
	if( FMath::Min( Offset, Rest ) < Track->GetMeshLength() )
	{
		SnapToConnection( *Track->GetConnection( Rest <= Offset ? 1 : 0 ) );
	}
	else
	{
		// With guide lines on, the offset is rounded to whole steps of 100, so 1234 becomes 1200
		// and 1260 becomes 1300.
		SnapToTrack( *Track, mSnapToGuideLines ? FMath::GridSnap( Offset, Grid ) : Offset, 0.f );
	}
	return true;
}

void AKRRailroadSignalHologram::SnapToConnection( UKRRailroadTrackConnectionComponent& connection )
{
	mSnappedConnection = &connection;
	SetActorLocationAndRotation( connection.GetComponentLocation(), connection.GetComponentQuat() );
}

// The tolerance shortens the margin that must remain on both sides of the cut. With a mesh length
// of 1200 and a tolerance of 1, an offset of 1199.5 still passes, while a tolerance of 0 refuses
// it. A refused point is still shown, with a disqualifier.
void AKRRailroadSignalHologram::SnapToTrack( AKRBuildableRailroadTrack& track, float offset, float tolerance )
{
	mSnappedRailroadTrack = &track;
	mSnappedTrackOffset = offset;

	// The track of a platform cannot be cut.
	const float Margin = track.GetMeshLength() - tolerance;
	if( offset < Margin || track.GetLength() - offset <= Margin || track.IsOwnedByPlatform() )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}

	FVector Location, Direction;
	track.GetWorldLocationAndDirectionAtDistance( offset, Location, Direction );
	SetActorLocationAndRotation( Location, ( mIsReversed ? -Direction : Direction ).ToOrientationQuat() );
}

void AKRRailroadSignalHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	// The client and the server may place the same point of the track a hair apart.
	constexpr float OffsetTolerance = 1.f;

	AKRBuildableRailroadTrack* const Track = mSnappedRailroadTrack;
	UKRRailroadTrackConnectionComponent* const Connection = mSnappedConnection;
	// Both fields are emptied before either is snapped again, so a target that no longer stands
	// leaves nothing behind and CheckValidPlacement reports the missing track.
	mSnappedRailroadTrack = nullptr;
	mSnappedConnection = nullptr;
	if( KRTrackEnds::IsStanding( Connection ) )
	{
		SnapToConnection( *Connection );
	}
	else if( FHologramHelpers::IsStanding( Track ) )
	{
		FRailroadTrackPosition Position = Track->FindTrackPositionClosestToWorldLocation( GetActorLocation() );
		FVector Location, Direction;
		Position.GetWorldLocationAndDirection( Location, Direction );
		// The facing is recovered from the transform: a hologram that looks against the track
		// gives a negative dot product. It must be known before SnapToTrack, which sets the
		// rotation from it.
		mIsReversed = ( Direction | GetActorForwardVector() ) < 0.0;
		SnapToTrack( *Track, Position.Offset, OffsetTolerance );
	}
}

// --- Checks and construction ---

void AKRRailroadSignalHologram::CheckValidPlacement()
{
	// An upgrade skips these checks, since its connection may belong to the very signal that is
	// being replaced.
	if( mUpgradeTarget )
	{
		return;
	}
	if( !mSnappedRailroadTrack && !mSnappedConnection )
	{
		AddConstructDisqualifier( UKRCDMustHaveRailRoadTrack::StaticClass() );
	}
	if( mSnappedConnection && FHologramHelpers::IsStanding( mSnappedConnection->GetFacingSignal() ) )
	{
		AddConstructDisqualifier( UKRCDSignalAlreadyPlaced::StaticClass() );
	}
	if( mSnappedConnection && !mSnappedConnection->IsConnected() )
	{
		AddConstructDisqualifier( UKRCDSignalCannotBePlaceAtTheEndOfATrack::StaticClass() );
	}
}

void AKRRailroadSignalHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );

	UKRRailroadTrackConnectionComponent* Guarded = mSnappedConnection;
	if( !Guarded && FHologramHelpers::IsStanding( mSnappedRailroadTrack ) )
	{
		// The cut happens here, during construction, and not while aiming. A snapped connection
		// takes precedence and leaves the track whole.
		const TArray<AKRBuildableRailroadTrack*> Halves = AKRBuildableRailroadTrack::Split( mSnappedRailroadTrack, mSnappedTrackOffset, true );
		if( !Halves.IsEmpty() )
		{
			// The cut leaves two ends facing each other. A signal along the track guards end 1 of
			// the first half, and a reversed one guards end 0 of the second.
			Guarded = mIsReversed ? Halves[ 1 ]->GetConnection( 0 ) : Halves[ 0 ]->GetConnection( 1 );
		}
	}
	if( IsValid( Guarded ) )
	{
		CastChecked<AKRBuildableRailroadSignal>( inBuildable )->AddGuardedConnection( Guarded );
	}
}
