/*
 * Drives a real vehicle along its path by chasing the simulation, which moves ahead of it and
 * waits when needed. Each frame Tick gathers the sensors, lets TrackProgress update the timers,
 * chooses a state and turns it into pedals and steering for the vehicle. The last state counts in
 * the next choice, because some manoeuvres run until they are finished. A vehicle that gets
 * nowhere probes its surroundings and breaks out, or turns to ghosting when another vehicle blocks
 * it or its time is up.
 */
#include "WheeledVehicles/KRWheeledVehicleAIController.h"

#include "Components/PrimitiveComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWheeledVehicleAIController )

/** What the autopilot senses in a frame. Angles are in degrees from -180 to 180, and speeds in world units per second. */
struct FDrivingSensorData
{
	FVector VehicleLocation = FVector::ZeroVector;
	/** Where the simulation will be a moment later. */
	FVector AimLocation = FVector::ZeroVector;
	// Zero is straight ahead and positive is to the right. The distance on the ground does not
	// matter, only the direction.
	float AngleToAim = 0.f;
	// The direction in which the simulation faces, relative to the vehicle. It differs from the
	// angle to the aim when the vehicle stands beside the path.
	float YawToPath = 0.f;
	float Acceleration = 0.f;
	/** Negative in reverse. */
	float Speed = 0.f;
	/** A little less than the speed of the simulation, which waits for the vehicle anyway. */
	float SimulationSpeed = 0.f;
	bool IsAimMovingAway = false;
	bool IsInReverseGear = false;
	bool IsSimulationPaused = false;

	double GetDistanceToAim() const { return FVector::Dist( VehicleLocation, AimLocation ); }
	// Exactly 90 degrees to either side still counts as in front.
	bool IsAimInFront() const { return FMath::Abs( AngleToAim ) <= 90.f; }
	/** Returns the same angle as seen from the vehicle's rear. */
	float GetAngleToAimReversed() const { return FRotator3f::NormalizeAxis( AngleToAim + 180.f ); }
};

/** The pedals and the wheel. The defaults let the vehicle roll. */
struct FDrivingInputData
{
	/** Whether the brake drives a standing vehicle backwards. */
	bool IsReverseAllowed = true;
	// From -1, full left, to 1, full right. The pedals go from 0 to 1.
	float Steering = 0.f;
	float Throttle = 0.f;
	float Brake = 0.f;
	bool IsHandbrakeOn = false;

	/** Whether the simulation visits some locations before it returns to the path. Without any, it visits the target. */
	bool RequestsStops = false;
	TArray<FVector> Stops;

	// Reversing is forbidden because a full brake would otherwise drive the standing vehicle
	// backwards. The steering is left alone, so a caller may still turn the wheels.
	void Stop()
	{
		IsReverseAllowed = false;
		Throttle = 0.f;
		Brake = 1.f;
		IsHandbrakeOn = true;
	}
};

namespace Autopilot
{
	static constexpr float AlignedAngle = 5.f;
	static constexpr float FullSteeringAngle = 45.f;

	/** The vehicle breaks out when it has been stuck for this long, and again after the longer time. */
	static constexpr float StuckSeconds = 1.f;
	static constexpr float StuckSecondsAfterBreakOut = 5.f;

	// Full lock is reached at 45 degrees, so 22.5 degrees give 0.5 and 90 degrees still give 1.
	static float SteerTowards( float angle ) { return FMath::Clamp( angle / FullSteeringAngle, -1.f, 1.f ); }

	/** Returns a brake that is full at 20 km/h above the speed. */
	static float BrakeAbove( float speed, float presentSpeed ) { return FMath::Clamp( ( presentSpeed - speed ) / 555.556f, 0.f, 1.f ); }

	/** Returns a pedal that is full at 5 km/h below the speed. */
	static float PedalBelow( float speed, float presentSpeed ) { return FMath::Clamp( ( speed - presentSpeed ) / 138.889f, 0.f, 1.f ); }

	/** Sets the pedals so that the vehicle reaches the speed of the simulation. Only an aligned vehicle may be faster for a while. */
	static void ControlSpeed( const FDrivingSensorData& sensors, bool isReversing, FDrivingInputData& out_inputs )
	{
		// In reverse the pedals swap their roles: the brake drives and the throttle slows down.
		float& Pedal = isReversing ? out_inputs.Brake : out_inputs.Throttle;
		float& OppositePedal = isReversing ? out_inputs.Throttle : out_inputs.Brake;
		const float Speed = sensors.Speed;
		const float SpeedAhead = isReversing ? -Speed : Speed; // Negative while the vehicle still rolls the other way.
		const float Wanted = sensors.SimulationSpeed;
		const float Angle = isReversing ? sensors.GetAngleToAimReversed() : sensors.AngleToAim;
		// The signed speed is compared, so a reversing vehicle ends up here whenever some speed is
		// wanted. At a speed of -300 with 400 wanted, the pedal gets ( 400 - 300 ) / 138.889 =
		// 0.72. At -600 it clamps to 0 and the vehicle just rolls.
		if( Wanted > Speed )
		{
			Pedal = PedalBelow( Wanted, SpeedAhead );
		}
		else if( FMath::Abs( Angle ) >= AlignedAngle )
		{
			// Too fast and not pointing at the aim: slow down before anything else, without
			// slipping into reverse.
			out_inputs.IsReverseAllowed = false;
			out_inputs.Brake = 1.f;
		}
		else if( sensors.IsInReverseGear != isReversing )
		{
			Pedal = PedalBelow( Wanted, SpeedAhead );
		}
		else if( Speed > Wanted )
		{
			out_inputs.Brake = BrakeAbove( Wanted, Speed );
		}
		else
		{
			// Both speeds are equal here, so the forecast v² = v0² + 2as decides. At 500 with an
			// acceleration of -50 and 400 units to go, it gives 250000 - 40000 = 210000, which is
			// below 250000, so the driving pedal is pressed to make up for the loss.
			const double SpeedSqAtAim = FMath::Square( Speed ) + 2.0 * sensors.Acceleration * sensors.GetDistanceToAim();
			( FMath::Square( Wanted ) > SpeedSqAtAim ? Pedal : OppositePedal ) = 1.f;
		}
	}

	static void DriveTowardsAim( const FDrivingSensorData& sensors, bool isReversing, FDrivingInputData& out_inputs )
	{
		constexpr float MaxReverseSpeed = 416.667f;
		const float Angle = isReversing ? sensors.GetAngleToAimReversed() : sensors.AngleToAim;
		// Rolling backwards mirrors the effect of the wheels. An aim at 170 degrees lies at -10
		// degrees as seen from the rear, and in the reverse gear gives a steering of 10 / 45 =
		// 0.22. The gear is asked, not the intention, as it may still lag behind.
		out_inputs.Steering = SteerTowards( sensors.IsInReverseGear ? -Angle : Angle );

		// Both angles must be large. A vehicle beside the path that already faces along it does
		// not have to slow down for its turn.
		const bool IsFarOff = FMath::Abs( Angle ) > FullSteeringAngle && FMath::Abs( sensors.YawToPath ) > FullSteeringAngle;
		if( IsFarOff && sensors.SimulationSpeed <= sensors.Speed )
		{
			out_inputs.Brake = 0.5f;
		}
		else
		{
			ControlSpeed( sensors, isReversing, out_inputs );
		}
		// This limit has the last word and overwrites the pedals chosen above, but keeps the
		// steering. Reversing is capped at 15 km/h: at 600 units per second the brake becomes (
		// 600 - 416.667 ) / 555.556 = 0.33.
		const float MaxSpeed = isReversing ? MaxReverseSpeed : sensors.SimulationSpeed;
		if( const float SpeedAhead = isReversing ? -sensors.Speed : sensors.Speed; SpeedAhead > MaxSpeed )
		{
			out_inputs.IsReverseAllowed = false; // In the reverse gear, the brake would drive the vehicle.
			out_inputs.Throttle = 0.f;
			out_inputs.Brake = BrakeAbove( MaxSpeed, SpeedAhead );
		}
	}
}

AKRWheeledVehicleAIController::AKRWheeledVehicleAIController() { PrimaryActorTick.bCanEverTick = true; }

const TCHAR* AKRWheeledVehicleAIController::GetStateName( EAutopilotState state )
{
	// The names are looked up by the number of the state, so their order and count must match the
	// enumeration. The index is not checked.
	static constexpr const TCHAR* Names[] = { TEXT( "Idling" ), TEXT( "Following in reverse" ), TEXT( "Reversing to alignment" ),
		TEXT( "Aligning with target behind" ), TEXT( "Following target" ), TEXT( "Awaiting target" ), TEXT( "Pausing at target" ), TEXT( "Staying at dock" ),
		TEXT( "Awaiting block" ), TEXT( "Breaking out" ), TEXT( "Ghosting to next" ), TEXT( "No fuel!" ), TEXT( "No target!" ) };
	return Names[ int32( state ) ];
}

// --- Possession ---

void AKRWheeledVehicleAIController::OnPossess( APawn* pawn )
{
	Super::OnPossess( pawn );
	// A controller drives one vehicle at a time, and OnUnPossess has to release the old one first.
	check( !mVehicle.IsValid() );
	AKRWheeledVehicle* const Vehicle = CastChecked<AKRWheeledVehicle>( pawn );
	mVehicle = Vehicle;
	mSimulationMovement = Vehicle->GetInfo()->GetSimulationMovement();
	Vehicle->GetVehicleMovementComponent()->SetHasDriver( true, false );

	const AKRDrivingTargetList* const TargetList = Vehicle->GetTargetList( false );
	// Without a path, or while one is being recorded, the vehicle is possessed but not driven,
	// because Tick idles until the info follows a path.
	if( Vehicle->IsAutopilotEnabled() && !Vehicle->IsRecording() && TargetList && IsValid( TargetList->GetFirst() ) )
	{
		Vehicle->GetInfo()->SetIsFollowingPath( true );
		VehiclePossessed( Vehicle );
	}
}

void AKRWheeledVehicleAIController::OnUnPossess()
{
	Super::OnUnPossess();
	mState = EAutopilotState::Idling;
	mCurrentTarget = nullptr;
	// The vehicle may have been destroyed before its controller, and its info as well, so both are
	// tested.
	if( AKRWheeledVehicle* const Vehicle = mVehicle.Get() )
	{
		Vehicle->GetVehicleMovementComponent()->SetHasDriver( false, false );
		if( IsValid( Vehicle->GetInfo() ) )
		{
			Vehicle->GetInfo()->SetIsFollowingPath( false );
			Vehicle->GetInfo()->SetTarget( nullptr );
		}
	}
	mVehicle = nullptr;
}

// --- The frame ---

void AKRWheeledVehicleAIController::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	// Until the targets of the world are initialized, the path cannot be judged.
	if( !mVehicle.IsValid() || !mSimulationMovement.IsValid() || ( Vehicles && !Vehicles->HasInitializedTargets() ) )
	{
		return;
	}
	const AKRWheeledVehicleInfo& Info = *mVehicle->GetInfo();
	// A simulated vehicle is moved without pedals. Going back to idling also drops an unfinished
	// manoeuvre, so it does not resume when the vehicle becomes real again.
	if( !Info.IsFollowingPath() || mVehicle->IsSimulated() )
	{
		mState = EAutopilotState::Idling;
		return;
	}
	const FDrivingSensorData Sensors = GatherSensorData();
	// The comparison has to come before the assignment, or a new target would never be noticed and
	// the timers would run on.
	const bool HasNewTarget = mCurrentTarget != Info.GetTarget();
	mCurrentTarget = Info.GetTarget();
	TrackProgress( Sensors, HasNewTarget, deltaTime );

	mState = ChooseDrivingState( Sensors );
	// The time without fuel or target must not count as being stuck once driving is possible
	// again.
	if( mState == EAutopilotState::NoFuel || mState == EAutopilotState::NoTarget )
	{
		ResetTimers();
	}
	if( mState == EAutopilotState::BreakingOut )
	{
		// The timer is refilled before the probe, so that the second choice below cannot return
		// the same state, and the next attempt waits for five seconds if the vehicle stays stuck.
		mStuckTimer = Autopilot::StuckSecondsAfterBreakOut;
		if( !ProbeForObstacles() )
		{
			// Nothing is in the way, so there is nothing to break out of and normal driving goes
			// on.
			mState = ChooseDrivingState( Sensors );
		}
		else if( mIsBlockedByVehicle )
		{
			// Pushing against another vehicle does not help, since that one may be waiting for
			// this one.
			mState = EAutopilotState::GhostingToNext;
		}
	}
	if( mState == EAutopilotState::GhostingToNext )
	{
		ResetTimers();
		mVehicle->StartGhosting();
		// No inputs are written in this frame, as the pedals no longer matter.
		return;
	}
	FDrivingInputData Inputs;
	Drive( Sensors, Inputs );
	ApplyDrivingInputs( Inputs );
}

FDrivingSensorData AKRWheeledVehicleAIController::GatherSensorData() const
{
	constexpr double LookAheadSeconds = 0.35;
	constexpr double MaxLookAheadSpeed = 10000.0;
	constexpr float ShareOfSimulationSpeed = 0.75f;
	const FVector Velocity = mSimulationMovement->GetSimulatedVelocity();
	const double VehicleYaw = mVehicle->GetActorRotation().Yaw;

	FDrivingSensorData Data;
	Data.VehicleLocation = mVehicle->GetActorLocation();
	// The aim leads the simulation by 0.35 seconds: at 2000 units per second it lies 700 units
	// ahead. The speed is capped for this, so the lead stays within 3500 units.
	Data.AimLocation = mSimulationMovement->GetSimulatedLocation() + Velocity.GetClampedToMaxSize( MaxLookAheadSpeed ) * LookAheadSeconds;
	const FVector ToAim = Data.AimLocation - Data.VehicleLocation;
	// Normalizing takes the short way round: a direction of -170 seen from a yaw of 170 gives
	// -340, which becomes 20.
	Data.AngleToAim = float( FRotator::NormalizeAxis( ToAim.Rotation().Yaw - VehicleYaw ) );
	Data.YawToPath = float( FRotator::NormalizeAxis( mSimulationMovement->GetSimulatedRotation().Yaw - VehicleYaw ) );
	Data.Acceleration = mVehicle->GetAcceleration();
	Data.Speed = Chaos::KmHToCmS( float( mVehicle->GetSpeedInKMH() ) );
	// A simulation at 2000 units per second gives a wanted speed of 1500. The thresholds in
	// ChooseDrivingState apply to this reduced value.
	Data.SimulationSpeed = ShareOfSimulationSpeed * GetSimulationSpeed();
	// The dot product is positive when the simulation travels in the direction from the vehicle to
	// the aim, that is, away from the vehicle.
	Data.IsAimMovingAway = ( ToAim | Velocity ) > 0.0;
	Data.IsInReverseGear = mVehicle->IsInReverseGear();
	Data.IsSimulationPaused = mSimulationMovement->IsPaused();
	return Data;
}

bool AKRWheeledVehicleAIController::HasToStop() const
{
	// These are the reasons for which the simulation stands still on purpose. A pause that only
	// lets the vehicle catch up is not among them.
	return mVehicle->GetTargetWaitTime() > 0.f || mSimulationMovement->IsBlocked() || mSimulationMovement->IsDocked();
}

float AKRWheeledVehicleAIController::GetSimulationSpeed() const
{
	// A simulation that has waited for the vehicle since its start has had no speed yet, and the vehicle must get there.
	const AKRTargetPoint* const Target = mVehicle->GetInfo()->GetTarget();
	const float Speed = float( mSimulationMovement->GetSimulatedVelocity().Size() );
	const bool IsWaitingSinceStart = Speed == 0.f && mSimulationMovement->IsPaused() && !HasToStop();
	// The average speed of the leg stands in: 3000 units in 3 seconds give 1000. During an
	// intended stop the result stays 0, which TrackProgress relies on to notice that the
	// simulation has come to rest.
	return IsWaitingSinceStart && Target && Target->GetCachedTargetTime() > 0.f ? Target->GetCachedTargetDistance() / Target->GetCachedTargetTime() : Speed;
}

void AKRWheeledVehicleAIController::ResetTimers()
{
	mStuckTimer = Autopilot::StuckSeconds;
	mTimeOnTarget = 0.f;
}

void AKRWheeledVehicleAIController::TrackProgress( const FDrivingSensorData& sensors, bool hasNewTarget, float deltaTime )
{
	constexpr float MaxStandingSpeed = 50.f;
	// A truck brakes to a stand a little short of its stop, and holds there with the handbrake.
	constexpr double MaxStandingDistance = 500.0;
	constexpr float MaxSecondsOnTarget = 20.f;
	const bool IsStanding = FMath::Abs( sensors.Speed ) < MaxStandingSpeed;
	if( HasToStop() )
	{
		// The approach is measured only after the simulation has come to rest, since a moving aim
		// would change the distance by itself.
		if( mIsApproachingStop && sensors.SimulationSpeed == 0.f )
		{
			// Heights are ignored, because the origins of the vehicle and its simulation may
			// differ in height on uneven ground.
			const double DistanceSq = FVector::DistSquared2D( sensors.VehicleLocation, sensors.AimLocation );
			const bool StandsAtStop = IsStanding && DistanceSq < FMath::Square( MaxStandingDistance );
			// A growing distance also ends the approach: after 620 and 600 units, a measured 610
			// means that the vehicle has passed its nearest point and should brake instead of
			// circling.
			mHasReachedStop = StandsAtStop || DistanceSq > mLastStopDistanceSq;
			mIsApproachingStop = !mHasReachedStop;
			mLastStopDistanceSq = DistanceSq;
		}
		else if( !mHasReachedStop && !mIsApproachingStop )
		{
			// The first measurement has nothing to compare with, and the largest number keeps it
			// from looking like a growing distance.
			mLastStopDistanceSq = MAX_dbl;
			mIsApproachingStop = true;
		}
		// Waiting at a stop is not being stuck, so both timers start afresh when it ends.
		ResetTimers();
		return;
	}

	// The stop is over, and the next one needs an approach of its own.
	mIsApproachingStop = mHasReachedStop = false;
	if( hasNewTarget )
	{
		ResetTimers();
		return;
	}
	mTimeOnTarget += deltaTime;
	// A vehicle that rolls backwards while the simulation waits for it gets no nearer either.
	const bool IsStuck = ( sensors.IsSimulationPaused && sensors.Speed < MaxStandingSpeed ) || mTimeOnTarget > MaxSecondsOnTarget;
	// A single frame of progress refills the timer, so only an unbroken second counts as stuck.
	// Past 20 seconds on one target, the vehicle is treated as stuck even while it moves.
	mStuckTimer = IsStuck ? mStuckTimer - deltaTime : Autopilot::StuckSeconds;
}

EAutopilotState AKRWheeledVehicleAIController::ChooseDrivingState( const FDrivingSensorData& sensors ) const
{
	constexpr float LongOnTarget = 5.f;
	constexpr float CrawlingSpeed = 100.f;
	constexpr float FastAimSpeed = 1000.f;
	// The tests are ordered by rank: what makes driving impossible comes first, then a reached
	// stop, then the ways out of trouble, and only then the normal manoeuvres.
	if( !mVehicle->HasFuel() )
	{
		return EAutopilotState::NoFuel;
	}
	if( !mCurrentTarget )
	{
		return EAutopilotState::NoTarget;
	}
	if( mHasReachedStop && mSimulationMovement->IsDocked() )
	{
		return EAutopilotState::StayingAtDock;
	}
	if( mHasReachedStop )
	{
		return mSimulationMovement->IsBlocked() ? EAutopilotState::AwaitingBlock : EAutopilotState::PausingAtTarget;
	}
	// The allowed time grows with the leg: with a planned 10 seconds and a timeout of 30, the
	// vehicle gives up after 40.
	if( mTimeOnTarget > mCurrentTarget->GetCachedTargetTime() + mVehicle->GetGhostingTimeout() )
	{
		return EAutopilotState::GhostingToNext;
	}
	if( mStuckTimer < 0.f )
	{
		return EAutopilotState::BreakingOut;
	}

	// These manoeuvres go on until they are finished.
	const bool IsAligned = FMath::Abs( sensors.AngleToAim ) < Autopilot::AlignedAngle;
	const bool IsAlignedBehind = FMath::Abs( sensors.GetAngleToAimReversed() ) < Autopilot::AlignedAngle;
	// mState still holds the state of the last frame here. Without this, a reversing vehicle would
	// switch to following as soon as the aim came within 90 degrees, and could change back and
	// forth.
	if( ( mState == EAutopilotState::AligningWithTargetBehind && !IsAlignedBehind ) || ( mState == EAutopilotState::ReversingToAlignment && !IsAligned ) )
	{
		return mState;
	}

	if( sensors.IsAimInFront() )
	{
		return EAutopilotState::FollowingTarget;
	}
	// An aim that hardly moves will not come to the vehicle, so waiting for it would be useless.
	const bool IsAimStanding = sensors.IsSimulationPaused || sensors.SimulationSpeed < CrawlingSpeed;
	if( !IsAimStanding && !sensors.IsAimMovingAway )
	{
		return EAutopilotState::AwaitingTarget;
	}
	const bool IsAimEscaping = !IsAimStanding && sensors.SimulationSpeed > FastAimSpeed;
	// Reversing along the path is fine for a short, slow stretch. If the aim is fast or the target
	// has taken more than five seconds, turning the nose towards it pays off, because reversing is
	// limited to a low speed.
	return IsAimEscaping || mTimeOnTarget > LongOnTarget ? EAutopilotState::ReversingToAlignment : EAutopilotState::FollowingInReverse;
}

void AKRWheeledVehicleAIController::ApplyDrivingInputs( const FDrivingInputData& inputs )
{
	// The vehicle keeps these values and applies them in its own tick, so they have to be complete
	// in each frame and not just when they change.
	mVehicle->mAutopilotReverseAllowed = inputs.IsReverseAllowed;
	mVehicle->mAutopilotSteering = inputs.Steering;
	mVehicle->mAutopilotThrottle = inputs.Throttle;
	mVehicle->mAutopilotBrake = inputs.Brake;
	mVehicle->mAutopilotHandbrake = inputs.IsHandbrakeOn;
	if( inputs.RequestsStops )
	{
		// An empty list means the target itself. The target cannot be null here, since only
		// BreakOut requests stops and ChooseDrivingState does not return its state without one.
		mSimulationMovement->AddDynamicStops_Server( inputs.Stops.IsEmpty() ? TArray<FVector>{ mCurrentTarget->GetActorLocation() } : inputs.Stops );
	}
}

// --- Driving ---

void AKRWheeledVehicleAIController::Drive( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs )
{
	switch( mState )
	{
	case EAutopilotState::FollowingTarget: Autopilot::DriveTowardsAim( sensors, false, out_inputs ); break;
	case EAutopilotState::FollowingInReverse: Autopilot::DriveTowardsAim( sensors, true, out_inputs ); break;
	case EAutopilotState::ReversingToAlignment: ReverseToAlignment( sensors, out_inputs ); break;
	case EAutopilotState::AligningWithTargetBehind: AlignWithTargetBehind( sensors, out_inputs ); break;
	case EAutopilotState::BreakingOut: BreakOut( sensors, out_inputs ); break;
	case EAutopilotState::AwaitingTarget:
		out_inputs.Stop();
		// The wheels already turn towards the path while the vehicle stands and lets the
		// simulation come closer.
		out_inputs.Steering = Autopilot::SteerTowards( sensors.YawToPath );
		break;
	// The remaining states are waits or faults, and they hold the vehicle with brake and
	// handbrake.
	default: out_inputs.Stop(); break;
	}
}

/** Returns the pedal for a turn on the spot, which gets slower towards its end. */
static float GetTurningPedal( float angle ) { return FMath::Clamp( ( FMath::Abs( angle ) - Autopilot::AlignedAngle ) / 5.f, 0.f, 1.f ) * 0.5f; }

// Limits both turning manoeuvres to 18 km/h.
static constexpr float MaxTurningSpeed = 500.f;

void AKRWheeledVehicleAIController::ReverseToAlignment( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs ) const
{
	// The brake first stops the vehicle, and then engages the reverse gear.
	out_inputs.Brake = 1.f;
	if( sensors.IsInReverseGear )
	{
		// The nose has to swing towards the aim, and in reverse the wheels must point the other
		// way for that.
		out_inputs.Steering = Autopilot::SteerTowards( -sensors.AngleToAim );
		out_inputs.IsReverseAllowed = -sensors.Speed < MaxTurningSpeed;
		// Above the limit, reversing is forbidden and the full brake really brakes. Below it the
		// pedal fades out: 0.5 from 10 degrees on, 0.3 at 8 degrees, and 0 at 5 degrees, where the
		// manoeuvre ends.
		out_inputs.Brake = out_inputs.IsReverseAllowed ? GetTurningPedal( sensors.AngleToAim ) : 1.f;
	}
}

void AKRWheeledVehicleAIController::AlignWithTargetBehind( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs ) const
{
	// The throttle first has to bring the vehicle out of the reverse gear. Steering would turn it
	// the wrong way until then.
	if( sensors.IsInReverseGear )
	{
		out_inputs.Throttle = 1.f;
		return;
	}
	// Driving forwards, the vehicle turns until its rear points at the aim, and can then follow it
	// in reverse.
	out_inputs.Steering = Autopilot::SteerTowards( sensors.GetAngleToAimReversed() );
	if( sensors.Speed < MaxTurningSpeed )
	{
		out_inputs.Throttle = GetTurningPedal( sensors.GetAngleToAimReversed() );
	}
	else
	{
		out_inputs.Brake = 1.f;
	}
}

// --- Obstacles ---

/** The boxes around the quarters of a vehicle's footprint, above the lower half of its wheels. */
struct FDrivingProbe
{
	// Half extents of 400, 200 and 150 with a wheel radius of 50 give 200, 100 and 125 for each
	// quarter.
	FVector HalfExtent;
	// The centre rises by half the radius while the height shrinks by the same amount to each
	// side. The top thus stays in place and the bottom rises by a whole radius, from -150 to -100
	// in the same example, so that the ground does not count as an obstacle.
	FVector Offset;

	explicit FDrivingProbe( const AKRWheeledVehicleInfo& info )
		: HalfExtent( info.GetLocalBounds().GetExtent() * FVector( 0.5, 0.5, 1.0 ) - FVector( 0.0, 0.0, info.GetWheelRadius() / 2.f ) )
		, Offset( info.GetLocalBounds().GetCenter() + FVector( 0.0, 0.0, info.GetWheelRadius() / 2.f ) )
	{}
};

bool AKRWheeledVehicleAIController::ProbeForObstacles()
{
	// The flags describe the latest probe only, and BreakOut reads them in the same frame.
	mIsBlockedLeft = mIsBlockedRight = mIsBlockedFront = mIsBlockedRear = mIsBlockedByVehicle = false;
	const FDrivingProbe Probe( *mVehicle->GetInfo() );
	const FTransform Transform = mVehicle->GetActorTransform();
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( ProbeForObstacles ), false, mVehicle.Get() );
	// X is 1 for the front and Y is 1 for the right side. The vehicle itself is left out of the
	// query.
	for( const FVector& Side : { FVector( 1, -1, 0 ), FVector( 1, 1, 0 ), FVector( -1, -1, 0 ), FVector( -1, 1, 0 ) } )
	{
		TArray<FOverlapResult> Overlaps;
		GetWorld()->OverlapMultiByObjectType( Overlaps, Transform.TransformPosition( Probe.Offset + Probe.HalfExtent * Side ), Transform.GetRotation(),
			FCollisionObjectQueryParams::AllObjects, FCollisionShape::MakeBox( Probe.HalfExtent ), Params );
		// Volumes that only answer queries, such as triggers, do not hold a vehicle up, so the
		// component must take part in physics.
		const FOverlapResult* const Obstacle = Overlaps.FindByPredicate( []( const FOverlapResult& overlap )
			{ return overlap.GetComponent() && overlap.GetComponent()->GetCollisionEnabled() >= ECollisionEnabled::PhysicsOnly; } );
		if( Obstacle )
		{
			( Side.X > 0.0 ? mIsBlockedFront : mIsBlockedRear ) = true;
			( Side.Y > 0.0 ? mIsBlockedRight : mIsBlockedLeft ) = true;
			mIsBlockedByVehicle |= Obstacle->GetActor() && Obstacle->GetActor()->IsA<AKRWheeledVehicle>();
		}
	}
	// Each obstacle sets one of these two along with a side, so the sides need no test.
	return mIsBlockedFront || mIsBlockedRear;
}

void AKRWheeledVehicleAIController::BreakOut( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs )
{
	const FDrivingProbe Probe( *mVehicle->GetInfo() );
	// This is half the length of the vehicle, as the probe covers only a quarter of the footprint.
	const double Length = 2.0 * Probe.HalfExtent.X;
	const bool IsAimInFront = sensors.IsAimInFront();
	const double Ahead = IsAimInFront ? 1.0 : -1.0;
	const auto AddStop = [ & ]( double x, double y )
	{ out_inputs.Stops.Add( mVehicle->GetActorTransform().TransformPosition( FVector( Probe.Offset.X + x, Probe.Offset.Y + y, 0.0 ) ) ); };

	out_inputs.RequestsStops = true;
	// If the way towards the aim is blocked, the vehicle has to turn first. The new state takes
	// effect in the next frame and is then kept by ChooseDrivingState until the vehicle is
	// aligned.
	if( IsAimInFront ? mIsBlockedFront : mIsBlockedRear )
	{
		mState = IsAimInFront ? EAutopilotState::ReversingToAlignment : EAutopilotState::AligningWithTargetBehind;
	}
	else
	{
		// The way is free, so the first stop lies half a length on the side away from the aim, to
		// gain room for another attempt.
		AddStop( -Ahead * Length, 0.0 );
	}
	// A detour past the obstacle makes sense only if the aim lies roughly along the vehicle's
	// axis. Otherwise no second stop is added, and an empty list sends the simulation to the
	// target.
	if( FMath::Abs( IsAimInFront ? sensors.AngleToAim : sensors.GetAngleToAimReversed() ) <= Autopilot::FullSteeringAngle )
	{
		const bool IsRight = sensors.AngleToAim > 0.f;
		// With a half extent of 100 the stop lies 200 to 202 units to the side of the aim, and
		// twice as far if that side is blocked. The random part makes repeated attempts differ a
		// little.
		const double Lateral = 2.0 * ( Probe.HalfExtent.Y + FMath::FRand() ) * ( ( IsRight ? mIsBlockedRight : mIsBlockedLeft ) ? 2.0 : 1.0 );
		AddStop( Ahead * Length, IsRight ? Lateral : -Lateral );
		( IsAimInFront ? out_inputs.Brake : out_inputs.Throttle ) = 1.f;
	}
}
