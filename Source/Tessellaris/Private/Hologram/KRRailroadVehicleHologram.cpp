/*
 * Places a railroad vehicle on a track, optionally beside another vehicle, and spawns it coupled
 * to that one. Aiming finds the track position closest to the hit, turns it to face as the player
 * chose, and moves it next to the nearest vehicle if that has a free coupler. The track position
 * is the leading state: once it is valid, the actor's transform is derived from it, and the
 * overlap queries then use that transform. The checks and the handling of construct messages may
 * drop the snapped vehicle, which from then on counts as an obstacle.
 */
#include "Hologram/KRRailroadVehicleHologram.h"

#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Hologram/KRTrackDisqualifiers.h"
#include "Hologram/KRTrackEnds.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRFreightWagon.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadVehicleHologram )

/** How far beyond its own ends a vehicle looks for another one to couple with. */
static constexpr double CouplerReach = 200.0;

void AKRRailroadVehicleHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRRailroadVehicleHologram, mTrackPosition );
}

// The length comes from the class defaults, since no vehicle exists yet. The overlap box, the
// distance to a neighbour and the room checks all depend on it.
void AKRRailroadVehicleHologram::BeginPlay()
{
	Super::BeginPlay();
	mLength = CastChecked<AKRRailroadVehicle>( mBuildClass.GetDefaultObject() )->GetLength();
}

// Returning null for the cargo mesh leaves it out of the hologram. Other components are set up by
// the base class.
USceneComponent* AKRRailroadVehicleHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	return componentName == AKRFreightWagon::CargoMeshComponentName ? nullptr
																	: Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
}

// --- Placement ---

void AKRRailroadVehicleHologram::ScrollRotate( int32 delta, int32 step )
{
	Super::ScrollRotate( delta, step );
	// An odd number of notches turns the vehicle around, an even one changes nothing. The
	// remainder of a negative odd delta is -1 and not 1, hence the comparison with zero.
	mIsTurned = mIsTurned != ( delta % 2 != 0 );
}

void AKRRailroadVehicleHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// The vehicle stands across the view, so the player sees where its front is.
	const FVector View = ( hitResult.Location - hitResult.TraceStart ).GetSafeNormal2D();
	// For a view along +X, the cross product is +Y, which is the player's right. The front thus
	// points left at first and right once turned. A view straight down gives a zero vector, which
	// StandFacing takes as forward along the track.
	const FVector Aimed = ( FVector::UpVector ^ View ) * ( mIsTurned ? 1.0 : -1.0 );
	SetActorLocationAndRotation( hitResult.Location, Aimed.ToOrientationQuat() );

	// Each aim starts without a neighbour, so that one found earlier is not coupled to after the
	// player has aimed elsewhere.
	mSnappedVehicle = nullptr;
	AKRBuildableRailroadTrack* const Track = Cast<AKRBuildableRailroadTrack>( hitResult.GetActor() );
	mTrackPosition = FHologramHelpers::IsStanding( Track ) ? Track->FindTrackPositionClosestToWorldLocation( hitResult.Location ) : FRailroadTrackPosition();
	if( mTrackPosition.IsValid() )
	{
		// The vehicle must stand along the track before the search, because the overlap box takes
		// the actor's location and rotation. Only the nearest vehicle is tried. If it has no
		// place, the hologram stays where it was aimed.
		StandFacing( Aimed );
		const TArray<AKRRailroadVehicle*> Neighbours = OverlapRailroadVehicles( CouplerReach );
		const FRailroadTrackPosition Place = Neighbours.IsEmpty() ? FRailroadTrackPosition() : FindPlaceBeside( *Neighbours[ 0 ] );
		if( Place.IsValid() )
		{
			mSnappedVehicle = Neighbours[ 0 ];
			mTrackPosition = Place;
			// The place beside the neighbour may lie on another track and comes with its own
			// direction, so the facing is chosen again.
			StandFacing( Aimed );
		}
	}
}

// Chooses the direction along the track that is closer to the given one, with forward on a tie,
// and moves the actor there. The track position must be valid, because its track is dereferenced.
void AKRRailroadVehicleHologram::StandFacing( const FVector& direction )
{
	FVector Location, TrackDirection;
	mTrackPosition.GetTrack()->GetWorldLocationAndDirectionAtDistance( mTrackPosition.Offset, Location, TrackDirection );
	mTrackPosition.Forward = ( TrackDirection | direction ) >= 0.0 ? 1.f : -1.f;
	StandOnTrack();
}

void AKRRailroadVehicleHologram::StandOnTrack()
{
	if( mTrackPosition.IsValid() )
	{
		FVector Location, Direction;
		mTrackPosition.GetWorldLocationAndDirection( Location, Direction );
		SetActorLocationAndRotation( Location, Direction.ToOrientationQuat() );
	}
}

// Finds the vehicles in a box around the hologram, nearest first. A length of 1600 with 200 extra
// gives a half length of 1000. A negative extra shrinks the box, so that vehicles which merely
// touch are not found. The box reaches from the actor's height to 400 above it.
TArray<AKRRailroadVehicle*> AKRRailroadVehicleHologram::OverlapRailroadVehicles( double extraLength ) const
{
	constexpr ECollisionChannel RailroadVehicleChannel = ECC_GameTraceChannel11;
	const FVector Centre = GetActorLocation() + FVector( 0.0, 0.0, 200.0 );
	const FVector Extent( mLength * 0.5 + extraLength, 200.0, 200.0 );

	FCollisionResponseParams Responses( ECR_Ignore );
	Responses.CollisionResponse.SetResponse( RailroadVehicleChannel, ECR_Overlap );
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByChannel( Overlaps, Centre, GetActorQuat(), RailroadVehicleChannel, FCollisionShape::MakeBox( Extent ),
		FCollisionQueryParams( SCENE_QUERY_STAT( RailroadVehicles ), false, this ), Responses );

	TArray<AKRRailroadVehicle*> Vehicles;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		// A vehicle can overlap with several of its components, and is listed once.
		if( AKRRailroadVehicle* const Vehicle = Cast<AKRRailroadVehicle>( Overlap.GetActor() ); IsValid( Vehicle ) )
		{
			Vehicles.AddUnique( Vehicle );
		}
	}
	const auto GetDistance = [ &Centre ]( const AKRRailroadVehicle& vehicle ) { return FVector::DistSquared( vehicle.GetActorLocation(), Centre ); };
	// The engine's sort hands pointers to the comparison as references, so the list must not hold
	// null, which the IsValid test above ensures.
	Vehicles.StableSort( [ &GetDistance ]( const AKRRailroadVehicle& a, const AKRRailroadVehicle& b ) { return GetDistance( a ) < GetDistance( b ); } );
	return Vehicles;
}

// --- Coupling ---

bool AKRRailroadVehicleHologram::CanCoupleTo( const AKRRailroadVehicle& vehicle ) const
{
	// A positive dot product means that the hologram is on the front side of the other vehicle, so
	// the front coupler is the one that must be free.
	const bool IsAhead = ( ( GetActorLocation() - vehicle.GetActorLocation() ) | vehicle.GetActorForwardVector() ) > 0.0;
	const ERailroadVehicleCoupler Coupler = IsAhead ? ERailroadVehicleCoupler::RVC_FRONT : ERailroadVehicleCoupler::RVC_BACK;
	return !vehicle.IsDerailed() && !IsValid( vehicle.GetCoupledVehicleAt( Coupler ) );
}

// Returns the track position at which this vehicle would stand end to end with the given one, or
// an invalid position if that is derailed or has both couplers taken.
FRailroadTrackPosition AKRRailroadVehicleHologram::FindPlaceBeside( const AKRRailroadVehicle& vehicle ) const
{
	const bool IsFrontFree = !IsValid( vehicle.GetCoupledVehicleAt( ERailroadVehicleCoupler::RVC_FRONT ) );
	const bool IsBackFree = !IsValid( vehicle.GetCoupledVehicleAt( ERailroadVehicleCoupler::RVC_BACK ) );
	if( vehicle.IsDerailed() || !( IsFrontFree || IsBackFree ) )
	{
		return FRailroadTrackPosition();
	}

	const bool IsAimedAhead = ( ( GetActorLocation() - vehicle.GetActorLocation() ) | vehicle.GetActorForwardVector() ) > 0.0;
	// The aimed side wins if it is free, otherwise the other side is used. If the front is taken,
	// the back must be free, because the test above has left only vehicles with a free side.
	const bool IsAhead = IsFrontFree && ( IsAimedAhead || !IsBackFree );
	// Positions refer to the middle of a vehicle, so lengths of 1600 and 1200 put the middles 1400
	// apart.
	const float Distance = ( vehicle.GetLength() + mLength ) * 0.5f;
	float Moved = 0.f;
	FRailroadTrackPosition Position = vehicle.GetTrackPosition();
	AKRRailroadSubsystem::MoveTrackPosition( Position, IsAhead ? Distance : -Distance, Moved, 0.f );
	return Position;
}

// --- Checks ---

void AKRRailroadVehicleHologram::CheckRoomOnTrack()
{
	// The ends may touch, as in the gap that a dismantled wagon leaves in a train. In a bend, the corners of the vehicles even overlap.
	constexpr float CouplerSlack = 50.f;
	const AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() );
	// A vehicle of 1600 asks for 1500 of track, 50 less at each end. Without a subsystem or a
	// track position this counts as room, because CheckValidPlacement has already given a reason
	// for that.
	const bool HasRoom = !Railroad || !mTrackPosition.IsValid() || Railroad->HasRoomForVehicle( mTrackPosition, mLength - 2.f * CouplerSlack, mSnappedVehicle );
	const auto IsInWay = [ this ]( const AKRRailroadVehicle* vehicle ) { return vehicle != mSnappedVehicle; };
	if( !HasRoom || OverlapRailroadVehicles( -CouplerSlack ).ContainsByPredicate( IsInWay ) ) // The second test also finds wrecks that lie on the track.
	{
		AddConstructDisqualifier( UKRCDEncroachingVehicle::StaticClass() );
	}

	// The last unit may be missing, so that a vehicle fits a track of its own length.
	const float Reach = mLength * 0.5f - 1.f;
	// A vehicle of 1600 needs 799 of track on either side of its middle. Each pass moves its own
	// copy, so both walks start from the middle.
	for( const float Distance : { Reach, -Reach } )
	{
		float Moved = 0.f;
		FRailroadTrackPosition Position = mTrackPosition;
		if( !AKRRailroadSubsystem::MoveTrackPosition( Position, Distance, Moved, 0.f ) )
		{
			AddConstructDisqualifier( UKRCDNotEnoughSpaceOnTrack::StaticClass() );
		}
	}
}

void AKRRailroadVehicleHologram::CheckValidPlacement()
{
	if( !mTrackPosition.IsValid() || !AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		AddConstructDisqualifier( UKRCDMustHaveRailRoadTrack::StaticClass() );
	}

	// The neighbour may have left or been coupled since the last aim, which is long ago if the hologram is locked.
	if( mSnappedVehicle && !( OverlapRailroadVehicles( CouplerReach ).Contains( mSnappedVehicle ) && CanCoupleTo( *mSnappedVehicle ) ) )
	{
		// This has to happen before CheckRoomOnTrack, which leaves the snapped vehicle out of its
		// overlap test. Once dropped, the neighbour is in the way if it overlaps, and
		// ConstructVehicle does not couple to it.
		mSnappedVehicle = nullptr;
	}
	CheckRoomOnTrack();
}

void AKRRailroadVehicleHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	const AKRBuildableRailroadTrack* const Track = mTrackPosition.GetTrack();
	// IsStanding comes first, because the range test dereferences the track. The direction must be
	// exactly 1 or -1, the two values that StandFacing assigns. A position that fails becomes
	// invalid, which CheckValidPlacement then reports.
	if( !FHologramHelpers::IsStanding( Track ) || mTrackPosition.Offset < 0.f || mTrackPosition.Offset > Track->GetLength()
		|| FMath::Abs( mTrackPosition.Forward ) != 1.f )
	{
		mTrackPosition = FRailroadTrackPosition();
	}
	// The transform is derived again from the track position, so the distance below and the later
	// overlap tests apply to the place where the vehicle will really stand.
	StandOnTrack();

	// A vehicle that reaches deep into its neighbour is not beside it, but in its way.
	if( mSnappedVehicle
		&& FVector::Dist( GetActorLocation(), mSnappedVehicle->GetActorLocation() ) < ( mSnappedVehicle->GetLength() + mLength ) * 0.5 - CouplerReach )
	{
		// With two vehicles of 1600, middles closer than 1600 - 200 = 1400 are too near.
		mSnappedVehicle = nullptr;
	}
}

// --- Construction ---

AKRVehicle* AKRRailroadVehicleHologram::ConstructVehicle( FNetConstructionID constructionID ) const
{
	AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() );
	if( !Railroad || !mTrackPosition.IsValid() )
	{
		return nullptr;
	}

	// AlwaysSpawn is needed because coupled vehicles may touch or, in a bend, overlap.
	AKRRailroadVehicle* const Vehicle = Cast<AKRRailroadVehicle>(
		BeginSpawnVehicle( GetActorTransform(), constructionID, ESpawnActorCollisionHandlingMethod::AlwaysSpawn ) );
	if( Vehicle )
	{
		// The vehicle gets its track position before it is coupled, and both happen before
		// FinishSpawning, so they are in place when it begins play.
		Vehicle->SetTrackPosition( mTrackPosition );
		if( IsValid( mSnappedVehicle ) )
		{
			Railroad->CoupleTrains( mSnappedVehicle, Vehicle );
		}
		// The second argument marks the transform as a default, so the identity does not replace
		// the one given at the start of the spawn.
		Vehicle->FinishSpawning( FTransform::Identity, true );
	}
	return Vehicle;
}
