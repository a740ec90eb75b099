// The movement of trains. Each train is one body that moves along the track, and its vehicles follow the one that leads.

#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/World.h"
#include "Factory/KRFactoryTickSettings.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRRailroadTickSettings.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainReplicationActor.h"
#include "Railroad/KRTrainScheduler.h"

namespace TrainMovement
{
	/** A train stands if its velocity, or the distance of a step, is not above this. */
	constexpr float Standstill = 1e-8f;
	constexpr float NegligibleDistance = 0.0001f;
	/** A client's train that is this far from its place on the server is taken to stand there. */
	constexpr float SmallError = 50.f;
	/** How far before the end of the line a vehicle stops, as a share of its length. */
	constexpr float EndMargin = 0.45f;

	/** Moves the vehicles of one train by one step. */
	class FVehicleMover
	{
	public:
		FVehicleMover( AKRRailroadSubsystem& railroad, AKRTrain& train, float deltaTime, float distance )
			: mRailroad( railroad )
			, mTrain( train )
			, mData( train.GetSimulationData() )
			, mDeltaTime( deltaTime )
			, mDistance( distance )
			, mDirection( mData.Velocity >= 0.f ? 1.f : -1.f )
		{}

		void Run();

	private:
		// These return false if the vehicle has left the tracks that this client knows.

		bool MoveVehicle( AKRRailroadVehicle& vehicle, UKRRailroadVehicleMovementComponent& movement );
		/** Moves the vehicle that leads, as far as its stop, the end of the track and other trains let it. */
		bool MoveLead( AKRRailroadVehicle& vehicle, FRailroadTrackPosition& position );
		bool Follow( const AKRRailroadVehicle& vehicle, FRailroadTrackPosition& position ) const;

		/** Returns whether another train may stop this one. On a client, none keeps it from the place where it stands on the server. */
		bool CanCollide() const;
		/** Returns whether the line goes on at the end of the track, on a track that this client does not know. */
		bool LeadsToUnknownTrack( const FRailroadTrackPosition& position, float distance ) const;
		/** Lets the train stop exactly at the offset that automatic train control has set. The rest is the way to the end of the track. */
		void StopAtCatchOffset( float rest );
		void ThrowTrailingSwitch( const FRailroadTrackPosition& from, const FRailroadTrackPosition& to, float facingDirection ) const;

		AKRRailroadSubsystem& mRailroad;
		AKRTrain& mTrain;
		FTrainSimulationData& mData;
		const float mDeltaTime;
		/** How far the train moves in this step, in its own direction. The lead shortens it when something stops the train. */
		float mDistance;
		/** 1 if the first vehicle leads, and -1 if the last one does. */
		const float mDirection;
		const AKRRailroadVehicle* mPrevious = nullptr;
	};

	/** Returns 1, or -1 for a vehicle that faces against the direction of its train. */
	static float GetOrientation( const AKRRailroadVehicle& vehicle ) { return vehicle.IsOrientationReversed() ? -1.f : 1.f; }

	/** Returns where the simulation has the vehicle. The actor of a simulated vehicle follows only in its own tick. */
	static FVector GetLocation( const AKRRailroadVehicle& vehicle )
	{
		FVector Location = vehicle.GetActorLocation(), Direction;
		if( vehicle.IsSimulated() && vehicle.GetTrackPosition().IsValid() )
		{
			vehicle.GetTrackPosition().GetWorldLocationAndDirection( Location, Direction );
		}
		return Location;
	}

	/**
	 * Returns how far a client's vehicle has to move, in the direction that it faces, to where the server has it. It is MAX_flt if its track does not lead
	 * there: when a client learns too late that a switch was thrown, it sends the train down the other branch.
	 */
	static float MeasureWay( const FRailroadTrackPosition& from, const FRailroadTrackPosition& to )
	{
		constexpr double MaxMiss = 200.0;
		if( !from.IsValid() )
		{
			return MAX_flt;
		}
		FVector Start, Target, Direction;
		to.GetWorldLocationAndDirection( Target, Direction );
		from.GetWorldLocationAndDirection( Start, Direction );
		const double Distance = FVector::Dist( Start, Target );
		const float Way = float( ( ( Target - Start ) | Direction ) < 0.0 ? -Distance : Distance );
		if( Distance > MaxMiss )
		{
			FRailroadTrackPosition Reached = from;
			float Moved = 0.f;
			AKRRailroadSubsystem::MoveTrackPosition( Reached, Way, Moved, 0.f );
			Reached.GetWorldLocationAndDirection( Start, Direction );
			return FVector::Dist( Start, Target ) > MaxMiss ? MAX_flt : Way;
		}
		return Way;
	}

	/** Returns whether the server's lead is about to reach the end of the tracks that this client knows. */
	static bool IsLeavingKnownTracks( const FTrainReplicatedSimulationData& snapshot )
	{
		constexpr float SecondsAhead = 1.f;
		FRailroadTrackPosition Ahead = snapshot.FirstVehiclePosition;
		float Moved = 0.f;
		const float Distance = snapshot.Velocity * SecondsAhead * GetOrientation( *snapshot.FirstVehicle );
		return !AKRRailroadSubsystem::MoveTrackPosition( Ahead, Distance, Moved, EndMargin * snapshot.FirstVehicle->GetLength() );
	}

	/** Puts a client's train where the server has it. */
	static void JumpToSnapshot( FTrainSimulationData& data, const FTrainReplicatedSimulationData& snapshot )
	{
		const int32 Lead = snapshot.Velocity >= 0.f ? 0 : data.SimulatedVehicles.Num() - 1;
		if( data.SimulatedVehicles[ Lead ] == snapshot.FirstVehicle )
		{
			// Without a position, the others are placed behind the lead in this step. They might stay on the track beside it otherwise.
			for( AKRRailroadVehicle* const Vehicle : data.SimulatedVehicles )
			{
				Vehicle->SetTrackPosition( FRailroadTrackPosition::InvalidTrackPosition );
			}
		}
		snapshot.FirstVehicle->SetTrackPosition( snapshot.FirstVehiclePosition );
		data.Velocity = snapshot.Velocity;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The frame

void AKRRailroadSubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( HasAuthority() )
	{
		TickTrackGraphs( deltaTime );
		DriveTrains( deltaTime );
		mTrainScheduler->TickScheduler();
	}
	if( IsBlockVisualizationWanted() )
	{
		TickBlockVisualization();
	}

	PreTickTrainMovement( deltaTime );
	const UKRRailroadTickSettings& Settings = *GetDefault<UKRRailroadTickSettings>();
	const FFactorySubSteps SubSteps = FFactorySubSteps::Cut( deltaTime,
		Settings.mMaxDeltaTime > 0.f ? Settings.mMaxDeltaTime : UKRRailroadTickSettings::DefaultMaxDeltaTime,
		Settings.mMaxSubsteps > 0 ? Settings.mMaxSubsteps : UKRRailroadTickSettings::DefaultMaxSubsteps );
	for( int32 Index = 0; Index < SubSteps.Num && SubSteps.Delta > 0.f; ++Index )
	{
		TickTrainMovement( SubSteps.Delta );
	}
	if( HasAuthority() )
	{
		PostTickTrainMovement();
	}
}

void AKRRailroadSubsystem::DriveTrains( float deltaTime )
{
	// A copy, because the content that hears a horn or a docking may remove a train.
	for( AKRTrain* const Train : TArray<TObjectPtr<AKRTrain>>( mTrains ) )
	{
		if( !IsValid( Train ) )
		{
			continue;
		}
		if( Train->GetMultipleUnitMaster() )
		{
			Train->TickAtc( deltaTime );
		}
		if( Train->IsSelfDrivingEnabled() )
		{
			Train->TickSelfDriving( deltaTime );
		}
		else if( Train->IsPlayerDriven() )
		{
			Train->TickPlayerDriving( deltaTime );
		}
	}
}

void AKRRailroadSubsystem::PreTickTrainMovement( float deltaTime )
{
	for( AKRTrain* const Train : mTrains )
	{
		if( !IsValid( Train ) )
		{
			continue; // A client does not know the train yet.
		}
		UpdateSimulationData( Train );
		const FTrainSimulationData& Data = Train->GetSimulationData();
		if( Data.MasterMovement )
		{
			Data.MasterMovement->TickMasterInput( deltaTime );
		}
		for( UKRRailroadVehicleMovementComponent* const Movement : Data.SimulatedMovements )
		{
			if( Movement != Data.MasterMovement )
			{
				Movement->TickSlaveInput( deltaTime, Data.MasterMovement );
			}
		}
		for( AKRRailroadVehicle* const Vehicle : Data.SimulatedVehicles )
		{
			Vehicle->UpdatePower();
		}
	}
}

void AKRRailroadSubsystem::UpdateSimulationData( AKRTrain* train )
{
	check( train );
	FTrainSimulationData& Data = train->GetSimulationData();
	Data.SimulatedVehicles.Reset();
	Data.SimulatedMovements.Reset();
	Data.Center = FVector::ZeroVector;
	for( AKRRailroadVehicle* const Vehicle : train->GetConsist().Vehicles )
	{
		UKRRailroadVehicleMovementComponent* const Movement = IsValid( Vehicle ) ? Vehicle->GetRailroadVehicleMovementComponent() : nullptr;
		if( Movement )
		{
			FVector Location, Direction;
			Vehicle->GetTrackPosition().GetWorldLocationAndDirection( Location, Direction );
			Data.SimulatedVehicles.Add( Vehicle );
			Data.SimulatedMovements.Add( Movement );
			Data.Center += Location;
		}
	}
	Data.Center /= FMath::Max( Data.SimulatedVehicles.Num(), 1 );
	Data.HalfLength = train->GetConsist().Length * 0.5f;

	const AKRLocomotive* const Master = train->GetMultipleUnitMaster();
	Data.MasterMovement = IsValid( Master ) ? Master->GetLocomotiveMovementComponent() : nullptr;
}

void AKRRailroadSubsystem::TickTrainMovement( float deltaTime )
{
	// A copy, because the content that hears of a collision may remove a train.
	for( AKRTrain* const Train : TArray<TObjectPtr<AKRTrain>>( mTrains ) )
	{
		if( !IsValid( Train ) || Train->GetSimulationData().SimulatedMovements.IsEmpty() )
		{
			continue;
		}
		FTrainSimulationData& Data = Train->GetSimulationData();
		SumForces( Data, deltaTime );
		if( Train->IsDerailed() )
		{
			Data.Velocity = 0.f;
		}
		else if( !Train->HasPendingCollision() )
		{
			const float Velocity = MoveTrainBody( *Train, deltaTime );
			TrainMovement::FVehicleMover( *this, *Train, deltaTime, Velocity * deltaTime ).Run();
		}
	}
}

void AKRRailroadSubsystem::PostTickTrainMovement()
{
	TickPendingCollisions();
	for( const AKRTrain* const Train : mTrains )
	{
		if( AKRTrainReplicationActor* const ReplicationActor = IsValid( Train ) ? Train->GetTrainReplicationActor() : nullptr )
		{
			const FTrainSimulationData& Data = Train->GetSimulationData();
			FTrainReplicatedSimulationData Snapshot;
			if( Data.FirstVehicle )
			{
				Snapshot.FirstVehicle = Data.FirstVehicle;
				Snapshot.FirstVehiclePosition = Data.FirstVehicle->GetTrackPosition();
				Snapshot.Velocity = Data.Velocity;
			}
			ReplicationActor->SetLastServerSimulationState( Snapshot );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The train as one body

void AKRRailroadSubsystem::SumForces( FTrainSimulationData& data, float deltaTime ) const
{
	data.GravityForce = data.TractiveForce = data.GradientForce = data.ResistanceForce = data.AirBrakingForce = data.DynamicBrakingForce = 0.f;
	const float Gravity = -GetWorld()->GetGravityZ();
	for( UKRRailroadVehicleMovementComponent* const Movement : data.SimulatedMovements )
	{
		Movement->TickTractionAndFriction( deltaTime );
		data.GravityForce += Gravity * Movement->GetMass();
		data.TractiveForce += Movement->GetTractiveForce() * Movement->GetOrientation();
		data.GradientForce += Movement->GetGradientForce();
		data.ResistanceForce += Movement->GetResistance();
		data.AirBrakingForce += Movement->GetAirBrakingForce();
		data.DynamicBrakingForce += Movement->GetDynamicBrakingForce();
	}
	data.FirstVehicle = data.SimulatedVehicles[ 0 ];
}

float AKRRailroadSubsystem::MoveTrainBody( AKRTrain& train, float deltaTime ) const
{
	FTrainSimulationData& Data = train.GetSimulationData();
	const float Mass = train.GetConsist().Mass;
	if( train.IsDocked() || Mass <= 0.f )
	{
		// A client learns late that the train has docked, and its copy has missed the stop by then.
		Data.Velocity = 0.f;
		return HasAuthority() ? 0.f : SteerTowardsServer( train, deltaTime );
	}
	// Resistances and brakes slow the train to a stop, but never push it backwards.
	const float Momentum = Data.Velocity * Mass + ( Data.TractiveForce + Data.GradientForce ) * deltaTime;
	const float Braking = ( Data.ResistanceForce + Data.AirBrakingForce + Data.DynamicBrakingForce ) * deltaTime;
	Data.Velocity = ( Momentum - FMath::Sign( Momentum ) * FMath::Min( FMath::Abs( Momentum ), Braking ) ) / Mass;
	const float Correction = HasAuthority() ? 0.f : SteerTowardsServer( train, deltaTime ); // This also changes the velocity.
	return Data.Velocity + Correction;
}

float AKRRailroadSubsystem::SteerTowardsServer( AKRTrain& train, float deltaTime ) const
{
	constexpr float FullSpeed = 277.77777f; // 10 km/h
	constexpr float MaxLeadOfOwnTrain = 500.f;

	const AKRTrainReplicationActor* const ReplicationActor = train.GetTrainReplicationActor();
	if( !ReplicationActor )
	{
		return 0.f;
	}
	const FTrainReplicatedSimulationData& Snapshot = ReplicationActor->GetLastServerSimulationState();
	AKRRailroadVehicle* const Vehicle = Snapshot.FirstVehicle;
	if( Snapshot.ServerTime <= 0.0 || !IsValid( Vehicle ) )
	{
		return 0.f;
	}
	FTrainSimulationData& Data = train.GetSimulationData();
	if( !Snapshot.FirstVehiclePosition.IsValid() || ( Vehicle->IsBeyondKnownTracks() && TrainMovement::IsLeavingKnownTracks( Snapshot ) ) )
	{
		Data.Velocity = Snapshot.Velocity; // The vehicles that are still on known tracks go on at the speed of the train.
		return 0.f;
	}

	const float TimeSinceSnapshot = float( GetWorld()->GetTimeSeconds() - Snapshot.ServerTime );
	const float Error = TrainMovement::MeasureWay( Vehicle->GetTrackPosition(), Snapshot.FirstVehiclePosition ) * TrainMovement::GetOrientation( *Vehicle )
		+ TimeSinceSnapshot * Snapshot.Velocity;
	if( FMath::Abs( Error ) > mClientSimulationResetDistance )
	{
		TrainMovement::JumpToSnapshot( Data, Snapshot );
		return 0.f;
	}
	const AKRLocomotive* const Master = train.GetMultipleUnitMaster();
	// A player's own train sets off before he can hear that the server's has.
	const float MaxLead = IsValid( Master ) && Master->IsLocallyControlled() ? MaxLeadOfOwnTrain : TrainMovement::SmallError;
	if( FMath::Abs( Snapshot.Velocity ) <= TrainMovement::Standstill && FMath::Abs( Error ) > MaxLead && Error * Data.Velocity < 0.f )
	{
		Data.Velocity = 0.f; // The server's train has stopped abruptly. Blending alone would let this one run on for metres.
	}
	Data.Velocity = FMath::Lerp( Data.Velocity, Snapshot.Velocity, mClientVelocityBlendRate * deltaTime );
	// A train that stands shows its errors the most.
	return Error * mClientPositionCorrectionGain * ( 1.f + FMath::Clamp( 1.f - FMath::Abs( Data.Velocity / FullSpeed ), 0.f, 1.f ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// The vehicles of a train

void TrainMovement::FVehicleMover::Run()
{
	const int32 Num = mData.SimulatedVehicles.Num();
	mData.FirstVehicle = mData.SimulatedVehicles[ mDirection > 0.f ? 0 : Num - 1 ];
	for( int32 Index = 0; Index < Num; ++Index )
	{
		const int32 Place = mDirection > 0.f ? Index : Num - 1 - Index;
		AKRRailroadVehicle& Vehicle = *mData.SimulatedVehicles[ Place ];
		const bool IsOnKnownTrack = MoveVehicle( Vehicle, *mData.SimulatedMovements[ Place ] );
		if( !IsOnKnownTrack )
		{
			mData.SimulatedMovements[ Place ]->SetForwardSpeed( mData.Velocity ); // Its resistance still slows the train.
		}
		// A client may hear that a vehicle has derailed before it hears it of the train.
		Vehicle.SetIsBeyondKnownTracks( !IsOnKnownTrack && !Vehicle.IsDerailed() );
		mPrevious = IsOnKnownTrack ? &Vehicle : mPrevious;
	}
}

bool TrainMovement::FVehicleMover::CanCollide() const
{
	const AKRTrainReplicationActor* const ReplicationActor = mRailroad.HasAuthority() ? nullptr : mTrain.GetTrainReplicationActor();
	if( !ReplicationActor || !IsValid( ReplicationActor->GetLastServerSimulationState().FirstVehicle ) )
	{
		return true;
	}
	const FTrainReplicatedSimulationData& Snapshot = ReplicationActor->GetLastServerSimulationState();
	const float Way = MeasureWay( Snapshot.FirstVehicle->GetTrackPosition(), Snapshot.FirstVehiclePosition ) * GetOrientation( *Snapshot.FirstVehicle );
	const bool LeadsToPlace = Way * mDistance > 0.f && FMath::Abs( mDistance ) <= FMath::Abs( Way );
	return FMath::Abs( Snapshot.Velocity ) > Standstill || ( FMath::Abs( Way ) < SmallError && !LeadsToPlace );
}

bool TrainMovement::FVehicleMover::LeadsToUnknownTrack( const FRailroadTrackPosition& position, float distance ) const
{
	const UKRRailroadTrackConnectionComponent* const Ahead = distance > 0.f ? position.GetForwardConnection() : position.GetReverseConnection();
	return !mRailroad.HasAuthority() && Ahead && Ahead->IsConnected();
}

bool TrainMovement::FVehicleMover::MoveVehicle( AKRRailroadVehicle& vehicle, UKRRailroadVehicleMovementComponent& movement )
{
	const FRailroadTrackPosition From = vehicle.GetTrackPosition();
	FRailroadTrackPosition To = From;
	if( !From.IsValid() && ( !mPrevious || !mPrevious->GetTrackPosition().IsValid() ) )
	{
		if( !mRailroad.HasAuthority() && FMath::Abs( mData.Velocity ) > Standstill )
		{
			return false; // The vehicles behind it may still be on known tracks, and go on.
		}
		mData.Velocity = 0.f;
		mDistance = 0.f;
		movement.SetForwardSpeed( 0.f );
		return !vehicle.IsBeyondKnownTracks();
	}
	if( !( mPrevious ? Follow( vehicle, To ) : MoveLead( vehicle, To ) ) )
	{
		vehicle.SetTrackPosition( FRailroadTrackPosition::InvalidTrackPosition );
		return false;
	}

	if( To.Track != From.Track && mRailroad.HasAuthority() )
	{
		ThrowTrailingSwitch( From, To, mDirection * GetOrientation( vehicle ) );
	}
	vehicle.SetTrackPosition( To );
	movement.SetForwardSpeed( mData.Velocity );
	// A vehicle that comes back into view must not be seen at its old place first.
	const bool MustMoveActor = !vehicle.IsSimulated() || vehicle.IsBeyondKnownTracks();
	movement.MoveVehicle( mDeltaTime, To, MustMoveActor && !vehicle.IsDerailed() );
	return true;
}

void TrainMovement::FVehicleMover::StopAtCatchOffset( float rest )
{
	const float Remaining = FMath::Max( rest - mData.CatchOffset, 0.f );
	const float Sign = FMath::Sign( mData.Velocity );
	if( mDistance * Sign + NegligibleDistance > Remaining )
	{
		mDistance = Sign * Remaining;
		mData.Velocity = 0.f;
	}
	else if( FMath::Abs( mData.Velocity ) > Standstill )
	{
		mData.Velocity -= mData.Velocity * FMath::Abs( mData.Velocity ) / Remaining * mDeltaTime;
	}
	if( FMath::Abs( mData.Velocity ) <= Standstill )
	{
		mData.CatchOffset = -1.f;
	}
}

bool TrainMovement::FVehicleMover::MoveLead( AKRRailroadVehicle& vehicle, FRailroadTrackPosition& position )
{
	const FRailroadTrackPosition From = position;
	const float Orientation = GetOrientation( vehicle );
	if( mData.CatchOffset >= 0.f )
	{
		StopAtCatchOffset( mDirection * Orientation > 0.f ? position.GetReverseOffset() : position.GetForwardOffset() );
	}
	float Moved = 0.f;
	if( !AKRRailroadSubsystem::MoveTrackPosition( position, mDistance * Orientation, Moved, EndMargin * vehicle.GetLength() ) )
	{
		if( LeadsToUnknownTrack( position, mDistance * Orientation ) )
		{
			return false;
		}
		mData.Velocity = 0.f;
		mDistance = Moved * Orientation;
	}
	if( FMath::Abs( mDistance ) <= Standstill )
	{
		return true;
	}

	float Fraction = 1.f;
	AKRRailroadVehicle* const Hit = CanCollide() ? mRailroad.SolveVehicleCollisions( mTrain, vehicle, From, position, mDistance, Fraction ) : nullptr;
	if( Hit )
	{
		mDistance = Moved * Orientation * Fraction;
		position = From;
		AKRRailroadSubsystem::MoveTrackPosition( position, mDistance * Orientation, Moved, 0.f );
		mRailroad.OnVehiclesTouched( mTrain, vehicle, *Hit, Fraction );
	}
	return true;
}

bool TrainMovement::FVehicleMover::Follow( const AKRRailroadVehicle& vehicle, FRailroadTrackPosition& position ) const
{
	constexpr float Tolerance = 100.f;
	constexpr float CorrectionRate = 2.f; // for each second

	const float Orientation = GetOrientation( vehicle );
	const float Gap = ( vehicle.GetLength() + mPrevious->GetLength() ) * 0.5f;
	const float Error = float( FVector::Dist( GetLocation( vehicle ), GetLocation( *mPrevious ) ) ) - Gap;
	float Distance = 0.f;
	if( ( FMath::Abs( Error ) > Tolerance || !position.IsValid() ) && mPrevious->GetTrackPosition().IsValid() )
	{
		position = mPrevious->GetTrackPosition();
		position.Forward *= GetOrientation( *mPrevious ) * Orientation;
		Distance = -Gap * mDirection;
	}
	else
	{
		Distance = mDistance + CorrectionRate * mDeltaTime * ( mDirection * Error - mDistance );
	}
	float Moved = 0.f;
	return AKRRailroadSubsystem::MoveTrackPosition( position, Distance * Orientation, Moved, EndMargin * vehicle.GetLength() )
		|| !LeadsToUnknownTrack( position, Distance * Orientation );
}

void TrainMovement::FVehicleMover::ThrowTrailingSwitch( const FRailroadTrackPosition& from, const FRailroadTrackPosition& to, float facingDirection ) const
{
	// The end by which the vehicle has come onto the track lies behind it, unless it runs backwards.
	UKRRailroadTrackConnectionComponent* const Entry = facingDirection > 0.f ? to.GetReverseConnection() : to.GetForwardConnection();
	const int32 Branch = Entry ? Entry->GetSwitchPositionForTrack( from.GetTrack() ) : INDEX_NONE;
	if( Branch != INDEX_NONE )
	{
		Entry->SetSwitchPosition( Branch );
	}
}
