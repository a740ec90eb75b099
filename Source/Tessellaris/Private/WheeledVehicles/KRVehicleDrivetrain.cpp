/*
 * Extends the Chaos vehicle simulation with engine bounce, gear change events and its own wheel
 * traces. In each step, ProcessMechanicalSimulation passes the speed of the driven wheels to the
 * engine, the engine speed to the transmission, and the resulting torque back to the wheels. This
 * order matters, because the transmission shifts by the engine speed of the same step and the
 * torque depends on the gear.
 */
#include "WheeledVehicles/KRVehicleDrivetrain.h"

#include "Engine/World.h"

// Both bounds must be set, and both can be drawn, the upper one too. A reversed range such as 20
// to 10 yields its lower bound, 20.
static int32 DrawBounceRPM( const FInt32Range& range )
{
	check( range.HasLowerBound() && range.HasUpperBound() );
	return FMath::RandRange( range.GetLowerBoundValue(), FMath::Max( range.GetLowerBoundValue(), range.GetUpperBoundValue() ) );
}

void FKRSimpleEngineSim::Simulate( float deltaTime )
{
	constexpr float RevLimiterMargin = 10.f;
	if( !EngineStarted )
	{
		return;
	}
	FSimpleEngineSim::Simulate( deltaTime );
	// The idle bounce lies above the idle speed: with 900 and a range of 20 to 60, the engine
	// jumps to between 920 and 960.
	if( CurrentRPM <= Setup().EngineIdleRPM )
	{
		Omega = Chaos::RPMToOmega( float( Setup().EngineIdleRPM + DrawBounceRPM( IdleBounceRange ) ) );
		RevRate *= IdleRevRateBounceFactor;
	}
	// The limiter acts slightly early and throws the engine back: with a maximum of 6000 and a
	// range of 100 to 300, it acts from 5990 and drops to between 5700 and 5900.
	if( CurrentRPM >= Setup().MaxRPM - RevLimiterMargin )
	{
		Omega = Chaos::RPMToOmega( float( Setup().MaxRPM - DrawBounceRPM( RevLimiterBounceRange ) ) );
		RevRate *= RevLimiterRevRateBounceFactor;
	}
}

void FKRSimpleTransmissionSim::SetGear( int32 gear, bool immediate )
{
	const int32 PreviousGear = CurrentGear;
	FSimpleTransmissionSim::SetGear( gear, immediate );
	// A request that leaves the gear as it was stays silent. A change that takes time is announced
	// here, and its end follows from Simulate.
	if( TargetGear != PreviousGear )
	{
		( immediate || Setup().GearChangeTime == 0.f ? GearChangedImmediateEvent : GearChangeBeginEvent ).Broadcast( TargetGear );
	}
}

void FKRSimpleTransmissionSim::Simulate( float deltaTime )
{
	ShiftAutomatically();
	if( AdvanceGearChange( deltaTime ) )
	{
		GearChangeEndEvent.Broadcast( TargetGear );
	}
}

// The vehicle owns the engines and transmissions in these arrays, so nothing else may delete them.
FKRSimpleWheeledVehicle::~FKRSimpleWheeledVehicle()
{
	for( Chaos::FSimpleEngineSim* const Each : Engine )
	{
		delete Each;
	}
	for( Chaos::FSimpleTransmissionSim* const Each : Transmission )
	{
		delete Each;
	}
}

void UKRWheeledVehicleSimulation::PerformSuspensionTraces( const TArray<Chaos::FSuspensionTrace>& suspensionTrace, FCollisionQueryParams& traceParams,
	FCollisionResponseContainer& collisionResponse, TArray<FWheelTraceParams>& wheelTraceParams )
{
	const FCollisionResponseParams Responses( collisionResponse );
	// Traces, parameters, wheels and results belong together by index, so the arrays must match in
	// length and order.
	for( int32 Index = 0; Index < suspensionTrace.Num(); ++Index )
	{
		const auto& [ Start, End ] = suspensionTrace[ Index ];
		FHitResult& Hit = WheelState.TraceResult[ Index ];
		traceParams.bTraceComplex = wheelTraceParams[ Index ].SweepType == ESweepType::ComplexSweep;
		if( wheelTraceParams[ Index ].SweepShape == ESweepShape::Spherecast )
		{
			// The sphere starts one radius further up, so that its lowest point begins at the
			// start of the trace. With a start at height 100 and a radius of 30, its centre begins
			// at 130.
			const float Radius = PVehicle->Wheels[ Index ].GetEffectiveRadius();
			World->SweepSingleByChannel( Hit, Start + ( Start - End ).GetSafeNormal() * Radius, End, FQuat::Identity, ECC_WorldDynamic,
				FCollisionShape::MakeSphere( Radius ), traceParams, Responses );
		}
		else
		{
			World->LineTraceSingleByChannel( Hit, Start, End, ECC_WorldDynamic, traceParams, Responses );
		}
	}
}

float UKRWheeledVehicleSimulation::GetDrivenWheelRPM() const
{
	float Sum = 0.f;
	int32 Num = 0;
	// Absolute values keep opposite spins from cancelling out: 300 and -500 give 400. Wheels in
	// the air do not count, and without any contact the result is 0.
	for( const Chaos::FSimpleWheelSim& Wheel : PVehicle->Wheels )
	{
		if( Wheel.EngineEnabled && Wheel.InContact() )
		{
			Sum += FMath::Abs( Wheel.GetWheelRPM() );
			++Num;
		}
	}
	return Num > 0 ? Sum / Num : 0.f;
}

void UKRWheeledVehicleSimulation::ProcessMechanicalSimulation( float deltaTime )
{
	if( !PVehicle->HasEngine() )
	{
		return;
	}
	Chaos::FSimpleEngineSim& Engine = PVehicle->GetEngine();
	Chaos::FSimpleTransmissionSim& Transmission = PVehicle->GetTransmission();

	// During a change, the engine heads for the middle of the band between the two shift points.
	const float RPMFromWheels = Transmission.IsCurrentlyChangingGear()
		? FMath::Lerp( float( Transmission.Setup().ChangeDownRPM ), float( Transmission.Setup().ChangeUpRPM ), 0.5f )
		: FMath::Abs( Transmission.GetGearRatio( Transmission.GetCurrentGear() ) * GetDrivenWheelRPM() );
	// Chaos passes through gear 0 during a change, so only a target of 0 as well means neutral.
	const bool IsInNeutral = Transmission.GetCurrentGear() == 0 && Transmission.GetTargetGear() == 0;
	const bool RunsFree = IsInNeutral || VehicleState.bVehicleInAir;
	Engine.SetEngineRPM( RunsFree, RPMFromWheels );
	Engine.Simulate( deltaTime );

	Transmission.SetEngineRPM( Engine.GetEngineRPM() );
	// In the air or with spinning wheels, the engine speed says little about the speed on the
	// road, and shifting by it would pick wrong gears.
	Transmission.SetAllowedToChangeGear( !RunsFree && !IsWheelSpinning() );
	Transmission.Simulate( deltaTime );

	// Wheels that would turn the engine beyond its maximum get no drive: at a ratio of 10, 650
	// wheel revolutions mean 6500, too many for a maximum of 6000.
	const float Torque = RPMFromWheels > Engine.Setup().MaxRPM ? 0.f : Chaos::TorqueMToCm( Transmission.GetTransmissionTorque( Engine.GetEngineTorque() ) );
	for( Chaos::FSimpleWheelSim& Wheel : PVehicle->Wheels )
	{
		// Wheels without drive are set to 0 explicitly, or they would keep the torque of the
		// previous step.
		Wheel.SetDriveTorque( Wheel.Setup().EngineEnabled && Wheel.InContact() ? Wheel.Setup().TorqueRatio * Torque : 0.f );
	}
}
