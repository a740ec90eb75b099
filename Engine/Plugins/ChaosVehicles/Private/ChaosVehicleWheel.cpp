/*
 * Copies a wheel's settings into the configuration that the simulation reads. TorqueRatio is left
 * alone, because it depends on the other wheels and SetupVehicle sets it before calling this.
 */
#include "ChaosVehicleWheel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(ChaosVehicleWheel)

const Chaos::FSimpleWheelConfig& UChaosVehicleWheel::GetPhysicsWheelConfig()
{
	// A radius below 1, such as 0, becomes 1.
	PWheelConfig.WheelRadius = FMath::Max(WheelRadius, 1.f);
	PWheelConfig.MaxSteeringAngle = MaxSteerAngle;
	PWheelConfig.MaxBrakeTorque = MaxBrakeTorque;
	PWheelConfig.HandbrakeTorque = MaxHandBrakeTorque;
	PWheelConfig.FrictionMultiplier = FrictionForceMultiplier;
	PWheelConfig.SideSlipModifier = SideSlipModifier;
	PWheelConfig.SteeringEnabled = bAffectedBySteering;
	PWheelConfig.BrakeEnabled = bAffectedByBrake;
	PWheelConfig.HandbrakeEnabled = bAffectedByHandbrake;
	PWheelConfig.EngineEnabled = bAffectedByEngine;
	PWheelConfig.TractionControlEnabled = bTractionControlEnabled;
	return PWheelConfig;
}
