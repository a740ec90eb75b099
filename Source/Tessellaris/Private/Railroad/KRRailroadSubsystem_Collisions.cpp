/*
 * Finds out where vehicles touch on the track and what follows from it. SweepRailroadPositions is
 * the shared test, used both for a vehicle in motion and for a free place to put one.
 * OnVehiclesTouched stops both trains and sorts the contact into a bump, which is reported at
 * once, or a derailment, which is queued. TickPendingCollisions later carries out the queued ones,
 * once a train is significant or the ground is there.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Engine/World.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainConstants.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"

// Returns the share of the move from start to end that is free, from 0 to 1. The X of the extents
// is half the length of a vehicle and the Y its radius.
float AKRRailroadSubsystem::SweepRailroadPositions( const FVector2f& extents, const FRailroadTrackPosition& start, float direction,
	const FRailroadTrackPosition& end, const FVector2f& otherExtents, const FRailroadTrackPosition& otherPosition )
{
	FVector Start, StartDirection, End, EndDirection, Other, OtherDirection;
	start.GetWorldLocationAndDirection( Start, StartDirection );
	end.GetWorldLocationAndDirection( End, EndDirection );
	otherPosition.GetWorldLocationAndDirection( Other, OtherDirection );

	// A sphere at the leading end of the one vehicle moves against the capsule of the other.
	const FVector Lead = StartDirection * direction * ( extents.X - extents.Y );
	// The radius is taken off the half length because the round end of the capsule adds it again.
	const FVector Core = OtherDirection * ( otherExtents.X - otherExtents.Y );
	const auto CalcGap = [ &, Reach = extents.Y + otherExtents.Y ]( const FVector& centre )
	{ return float( FVector::Dist( FMath::ClosestPointOnSegment( centre, Other + Core, Other - Core ), centre ) - Reach ); };

	const float StartGap = CalcGap( Start + Lead );
	const float EndGap = CalcGap( End + Lead );
	// Vehicles that overlap before the move get no way at all.
	if( StartGap < 0.f )
	{
		return 0.f;
	}
	// The gap is taken to shrink evenly over the move. A gap of 300 that ends at -100 gives 300 /
	// 400, so the first 75 percent are free. The divisor cannot be zero, as the start gap is not
	// negative here and the end gap is.
	return EndGap < 0.f ? StartGap / ( StartGap - EndGap ) : 1.f;
}

/** How far from the middle of its track a vehicle touches others, however wide it is. */
static constexpr float VehicleCollisionRadius = 250.f;

bool AKRRailroadSubsystem::HasRoomForVehicle( const FRailroadTrackPosition& position, float length, const AKRRailroadVehicle* neighbour ) const
{
	FVector Location, TrackDirection;
	position.GetWorldLocationAndDirection( Location, TrackDirection );
	const FVector2f Extents( length * 0.5f, VehicleCollisionRadius );
	const auto IsInWay = [ & ]( const AKRRailroadVehicle* other )
	{
		// A client does not know the place of a vehicle on tracks that are out of its view.
		if( !IsValid( other ) || other == neighbour || !other->GetTrackPosition().IsValid() )
		{
			return false;
		}
		// A wreck may lie far from its place on the track.
		const FRailroadTrackPosition OtherPosition = other->GetTrackPosition();
		FVector OtherLocation, OtherDirection;
		OtherPosition.GetWorldLocationAndDirection( OtherLocation, OtherDirection );
		// A cheap test that spares the sweeps. It allows the full length where half would do: with
		// two vehicles of 1600 the limit is 2400, though they touch end to end at 1600.
		if( FVector::Dist( OtherLocation, Location ) >= other->GetLength() * 0.5f + length )
		{
			return false;
		}
		const FVector2f OtherExtents( other->GetLength() * 0.5f, VehicleCollisionRadius );
		const auto TouchesAhead = [ & ]( float direction )
		{
			// Start and end are the same place, so the sweep gives 0 on overlap and 1 otherwise.
			// Each vehicle takes its turn as the sphere, because one end may reach the side of the
			// other while its own ends are clear.
			return SweepRailroadPositions( Extents, position, direction, position, OtherExtents, OtherPosition ) < 1.f
				|| SweepRailroadPositions( OtherExtents, OtherPosition, direction, OtherPosition, Extents, position ) < 1.f;
		};
		return TouchesAhead( 1.f ) || TouchesAhead( -1.f );
	};
	return !mTrains.ContainsByPredicate(
		[ &IsInWay ]( const AKRTrain* train ) { return IsValid( train ) && train->GetConsist().Vehicles.ContainsByPredicate( IsInWay ); } );
}

AKRRailroadVehicle* AKRRailroadSubsystem::SolveVehicleCollisions( const AKRTrain& train, const AKRRailroadVehicle& vehicle, const FRailroadTrackPosition& from,
	const FRailroadTrackPosition& to, float distance, float& out_fraction ) const
{
	const FVector Location = vehicle.GetActorLocation();
	// The sweep needs the leading end in terms of the track position, not of the train. A reversed
	// vehicle that moves by a negative distance gives -1 * -1 = 1. A distance of zero puts the
	// sphere at the middle of the vehicle.
	const float Direction = FMath::Sign( distance ) * ( vehicle.IsOrientationReversed() ? -1.f : 1.f );
	AKRRailroadVehicle* Hit = nullptr;
	out_fraction = 1.f;
	for( const AKRTrain* const Other : mTrains )
	{
		if( !IsValid( Other ) || Other == &train )
		{
			continue;
		}
		const FTrainSimulationData& Data = Other->GetSimulationData();
		// Leaves out a whole train by its center and half length before its vehicles are looked at
		// one by one.
		if( FVector::DistSquared( Data.Center, Location ) >= FMath::Square( Data.HalfLength + vehicle.GetLength() ) )
		{
			continue;
		}
		for( AKRRailroadVehicle* const Candidate : Data.SimulatedVehicles )
		{
			const float HalfLength = Candidate->GetLength() * 0.5f;
			if( FVector::DistSquared( Candidate->GetActorLocation(), Location ) >= FMath::Square( HalfLength + vehicle.GetLength() ) )
			{
				continue;
			}
			const float Fraction = SweepRailroadPositions( FVector2f( vehicle.GetLength() * 0.5f, VehicleCollisionRadius ), from, Direction, to,
				FVector2f( HalfLength, VehicleCollisionRadius ), Candidate->GetTrackPosition() );
			// Only a smaller fraction replaces the hit, so the nearest vehicle wins, and the first
			// one found wins a tie. With no contact the fraction stays 1 and the result is null.
			if( Fraction < out_fraction )
			{
				out_fraction = Fraction;
				Hit = Candidate;
			}
		}
	}
	return Hit;
}

void AKRRailroadSubsystem::OnVehiclesTouched( AKRTrain& train, AKRRailroadVehicle& vehicle, AKRRailroadVehicle& hitVehicle, float fraction )
{
	constexpr float MinFraction = 0.0001f;
	constexpr float MinBumpSpeed = 27.777779f; // 1 km/h

	AKRTrain* const HitTrain = hitVehicle.GetTrain();
	if( !HitTrain )
	{
		train.GetSimulationData().Velocity = 0.f; // A client knows the vehicle, but not yet to which train it belongs.
		return;
	}
	// Both speeds are read before they are set to zero below, as the collision events still need
	// them.
	const float Velocity = train.GetSimulationData().Velocity;
	const float HitVelocity = HitTrain->GetSimulationData().Velocity;
	const auto CalcMotion = []( const AKRRailroadVehicle& mover, float velocity )
	{ return mover.GetActorForwardVector() * ( mover.IsOrientationReversed() ? -velocity : velocity ); };
	const FVector Motion = CalcMotion( vehicle, Velocity );
	const FVector HitMotion = CalcMotion( hitVehicle, HitVelocity );
	// Takes the view of each vehicle in turn, because one that stands still has no direction to
	// measure along. Head on at 1000 each gives 1000 + 1000 = 2000. A vehicle at 1000 behind one
	// at 600 gives 400 from its own view and -400 from the other.
	const double ClosingSpeed = FMath::Max( Motion.Size() - ( HitMotion | Motion.GetSafeNormal() ), HitMotion.Size() - ( Motion | HitMotion.GetSafeNormal() ) );

	train.GetSimulationData().Velocity = 0.f;
	HitTrain->GetSimulationData().Velocity = 0.f;
	if( !HasAuthority() )
	{
		return;
	}
	if( ClosingSpeed > TrainConstants::MIN_SPEED_FOR_DERAILMENT )
	{
		train.SetPendingCollision();
		HitTrain->SetPendingCollision();
		// The event keeps the speeds from before the stop, since both trains stand still by the
		// time it is handled.
		mPendingCollisions.Add( { vehicle.GetActorLocation(), &vehicle, &hitVehicle, &train, HitTrain, Velocity, HitVelocity } );
		OnTrainsCollided( &train, HitTrain );
	}
	else if( fraction >= MinFraction && FMath::Max( Velocity, HitVelocity ) >= MinBumpSpeed )
	{
		train.OnCollided( &vehicle, Velocity, &hitVehicle, HitVelocity, false );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Derailing collisions

bool AKRRailroadSubsystem::IsWorldStreamedIn( const FVector& location ) const
{
	const UWorldPartition* const Partition = GetWorld()->GetWorldPartition();
	// Without world partition there are no cells to wait for.
	if( !Partition )
	{
		return true;
	}
	const TArray<FWorldPartitionStreamingSource> Sources = { FWorldPartitionStreamingSource(
		TEXT( "TrainCollision" ), location, FRotator::ZeroRotator, EStreamingSourceTargetState::Activated ) };
	return Partition->IsStreamingCompleted( &Sources );
}

void AKRRailroadSubsystem::TickPendingCollisions()
{
	// Runs backwards because RemoveAtSwap fills the gap with the last event, which has been
	// handled or put off by then.
	for( int32 Index = mPendingCollisions.Num() - 1; Index >= 0; --Index )
	{
		// A copy, since the trains are still needed after the entry has been removed.
		const FPendingTrainCollisionEvent Event = mPendingCollisions[ Index ];
		AKRRailroadVehicle* const Vehicle = Event.Vehicle.Get();
		AKRRailroadVehicle* const OtherVehicle = Event.OtherVehicle.Get();
		if( Vehicle && OtherVehicle && Vehicle->GetTrain() && OtherVehicle->GetTrain() ) // A dismantled vehicle has no train.
		{
			if( !Vehicle->GetTrain()->IsSignificant() && !OtherVehicle->GetTrain()->IsSignificant() && !IsWorldStreamedIn( Event.Location ) )
			{
				continue; // The wrecks would fall through a ground that is not there yet.
			}
			Vehicle->GetTrain()->OnCollided( Vehicle, Event.Velocity, OtherVehicle, Event.OtherVelocity, true );
		}
		mPendingCollisions.RemoveAtSwap( Index );
		for( const TWeakObjectPtr<AKRTrain>& Train : { Event.Train, Event.OtherTrain } )
		{
			// A train may be part of several events. With A-B and B-C queued, the end of A-B frees
			// A, but B stays pending until B-C is done. This also runs when a vehicle is gone, so
			// that the surviving train does not stay pending.
			const auto IsNamed = [ &Train ]( const FPendingTrainCollisionEvent& other ) { return other.Train == Train || other.OtherTrain == Train; };
			if( Train.IsValid() && !mPendingCollisions.ContainsByPredicate( IsNamed ) )
			{
				Train->ClearPendingCollision();
			}
		}
	}
}
