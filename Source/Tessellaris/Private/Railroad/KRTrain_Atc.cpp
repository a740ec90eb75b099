/*
 * Watches the track ahead of the master locomotive and derives from it how fast the train may go
 * and whether it can dock. TickAtc first brings the target points up to date, then the next
 * signals and the next switch, and only then the target speed and the docking state, which depend
 * on them. If the track ahead cannot be followed, it drops the path and leaves the rest of the
 * tick out. TickPlayerDriving uses the next switch to turn the driver's steering into a switch
 * position.
 */
#include "Railroad/KRTrain.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainConstants.h"

// Speeds are in centimetres per second, and accelerations in centimetres per second squared.

float AKRTrain::CalcBrakeDistance( float speed, float endSpeed, float deceleration )
{
	// From v² - u² = 2as. Braking from 2000 to 0 at 100 takes 4000000 / 200 = 20000 cm. The
	// deceleration must not be 0.
	return ( FMath::Square( speed ) - FMath::Square( endSpeed ) ) / ( 2.f * deceleration );
}

float AKRTrain::CalcTargetSpeed( float endSpeed, float deceleration, float distance )
{
	// The inverse of CalcBrakeDistance: the highest speed from which the train still gets down to
	// endSpeed within the distance.
	return FMath::Sqrt( 2.f * deceleration * distance + FMath::Square( endSpeed ) );
}

float AKRTrain::CalcTargetAcceleration( float speed, float targetSpeed, float distance )
{
	// Gives 0 once the target speed is reached. The added 0.1 keeps the divisor above 0 at no
	// distance.
	return FMath::Max( 0.f, FMath::Square( targetSpeed ) - FMath::Square( speed ) ) / ( 2.f * ( FMath::Max( distance, 0.f ) + 0.1f ) );
}

float AKRTrain::CalcTargetDeceleration( float speed, float targetSpeed, float distance )
{
	// From 300 to 100 within 99 cm, this gives 80000 / (2 * 100) = 400.
	return FMath::Max( 0.f, FMath::Square( speed ) - FMath::Square( targetSpeed ) ) / ( 2.f * ( FMath::Max( distance, 0.f ) + 1.f ) );
}

void AKRTrain::TickAtc( float deltaTime )
{
	check( mMultipleUnitMaster );
	const FRailroadTrackPosition Position = mMultipleUnitMaster->GetTrackPosition();
	UKRRailroadTrackConnectionComponent* const Connection = Position.GetForwardConnection();
	const float SightRange = FMath::Max( mConsistData.MaxSpeedBrakeDistance, TrainConstants::SWITCH_INTERACTION_DISTANCE );
	// The target points advance only when the train has come to another connection, but their
	// distances and aspects are refreshed on every tick.
	if( !Connection || ( Connection != mAtcData.CurrentConnection && !mAtcData.AdvanceTargetPoints( Connection, SightRange ) )
		|| !mAtcData.RefreshTargetPointsDistanceAndAspect( Position.GetForwardOffset() ) )
	{
		mAtcData.ClearPath();
		return;
	}

	mAtcData.CurrentConnectionDistance = Position.GetReverseOffset();
	mAtcData.CurrentSpeed = FMath::Abs( mSimulationData.Velocity );
	mAtcData.BrakeDistance = CalcBrakeDistance( mAtcData.CurrentSpeed, 0.f, FMath::Max( mConsistData.MaxAirBrakeDeceleration, UE_KINDA_SMALL_NUMBER ) );
	mAtcData.UpdateNextRestrictiveSignal( mConsistData.MaxSpeedBrakeDistance );
	mAtcData.UpdateNextSignal( mConsistData.MaxSpeedBrakeDistance );
	mAtcData.UpdateNextSwitch( TrainConstants::SWITCH_INTERACTION_DISTANCE );
	UpdateTargetSpeed();
	UpdateReadyToDock();
}

void AKRTrain::UpdateTargetSpeed()
{
	using namespace TrainConstants;
	FTrainAtcData::FRestrictiveSignal& Restriction = mAtcData.NextRestrictiveSignal;
	if( !Restriction.Connection.IsValid() )
	{
		mAtcData.TargetSpeed = mConsistData.MaxSpeed;
	}
	else if( Restriction.Distance > RESTRICTED_SPEED_DISTANCE )
	{
		// A positive grade pulls the train forward, which takes away from what its brakes achieve.
		// If it outweighs them, Deceleration is 0 and the target falls to RESTRICTED_SPEED at
		// once.
		const float DownhillAcceleration = mSimulationData.GravityForce * Restriction.Grade / mConsistData.Mass;
		const float Deceleration = FMath::Max( 0.f, mConsistData.MaxAirBrakeDeceleration - DownhillAcceleration );
		Restriction.Speed = RESTRICTED_SPEED;
		mAtcData.TargetSpeed = CalcTargetSpeed( RESTRICTED_SPEED, Deceleration, Restriction.Distance - RESTRICTED_SPEED_DISTANCE );
	}
	else
	{
		// The last stretch is run at RESTRICTED_SPEED until the stop offset is reached. The small
		// number counts a train exactly at the offset as arrived.
		mAtcData.TargetSpeed = Restriction.StopOffset + UE_KINDA_SMALL_NUMBER > Restriction.Distance ? 0.f : RESTRICTED_SPEED;
	}
}

void AKRTrain::UpdateReadyToDock()
{
	// A docked train keeps its state here, as OnDockingComplete is what ends it.
	if( mDockingState == ETrainDockingState::TDS_Docked )
	{
		return;
	}
	const AKRBuildableRailroadStation* const Station = mAtcData.CurrentConnection->GetStation();
	const bool IsReady = Station && Station->CanDock( mMultipleUnitMaster )
		&& FMath::Abs( mAtcData.CurrentConnectionDistance - TrainConstants::DOCK_STOP_OFFSET ) < TrainConstants::DOCK_DISTANCE
		&& mAtcData.CurrentSpeed < TrainConstants::DOCK_SPEED;
	SetDockingState( IsReady ? ETrainDockingState::TDS_ReadyToDock : ETrainDockingState::TDS_None );
}

void AKRTrain::TickPlayerDriving( float deltaTime )
{
	check( mMultipleUnitMaster );
	const int32 Steering = mMultipleUnitMaster->GetLocomotiveMovementComponent()->GetSteering( true );
	UKRRailroadTrackConnectionComponent* const Switch = mAtcData.NextSwitch.Connection.Get();
	if( Steering != 0 && Switch && Switch->IsSwitchClear() )
	{
		// Steering is relative, so it moves the switch on from its present position, and only
		// while the switch is clear.
		Switch->SetSwitchPosition( Switch->GetSwitchPosition() + Steering );
	}
}
