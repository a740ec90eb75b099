/*
 * Turns wheel contacts and driver inputs into impulses on one rigid body. A step finds the ground,
 * sets steering and brakes, runs the engine and gearbox, then applies suspension loads and finally
 * tire friction. The stages pass results on through VehicleState, WheelState, Contacts and the
 * wheels themselves, so their order matters: friction needs the loads and contact points that the
 * suspension stage has just written. Wheel speed and spin come last, and the engine reads them in
 * the next step. Init must run before the first step.
 */
#include "ChaosWheeledVehicleSimulation.h"

#include "Engine/World.h"
#include "RigidBodySimulation.h"

// Takes ownership of the vehicle. The arrays are sized once from its wheels, so all wheels must
// already exist, each with a suspension at the same index.
void UChaosWheeledVehicleSimulation::Init(UWorld* InWorld, TUniquePtr<Chaos::FSimpleWheeledVehicle> Vehicle)
{
	World = InWorld;
	PVehicle = MoveTemp(Vehicle);
	WheelState.Trace.SetNum(PVehicle->Wheels.Num());
	WheelState.TraceResult.SetNum(PVehicle->Wheels.Num());
	Contacts.SetNum(PVehicle->Wheels.Num());
}

void UChaosWheeledVehicleSimulation::Step(FRigidBodySimulation& Bodies, int32 Body, const FTransform& Transform, float DeltaTime)
{
	VehicleState.VehicleWorldTransform = Transform;
	VehicleState.VehicleWorldVelocity = Bodies.GetLinearVelocity(Body);
	VehicleState.ForwardSpeed = static_cast<float>(VehicleState.VehicleWorldVelocity | Transform.GetUnitAxis(EAxis::X));
	// Added to a contact point P, this gives it the lever arm about the real centre of mass that P
	// has about the override O: (P + COM - O) - COM = P - O. The body's own centre stays as it is.
	LeverShift = CenterOfMassOverride ? Bodies.GetCenterOfMass(Body) - Transform.TransformPosition(*CenterOfMassOverride) : FVector::ZeroVector;

	FindGround();
	ApplyInput();
	ProcessMechanicalSimulation(DeltaTime);
	ApplySuspensionForces(Bodies, Body, DeltaTime);
	ApplyWheelFrictionForces(Bodies, Body, DeltaTime);
}

bool UChaosWheeledVehicleSimulation::IsWheelSpinning() const
{
	// The flags date from the last UpdateWheelSpeed, so during the mechanical stage they describe
	// the previous step.
	return PVehicle->Wheels.ContainsByPredicate([](const Chaos::FSimpleWheelSim& Wheel) { return Wheel.bSpinning; });
}

void UChaosWheeledVehicleSimulation::FindGround()
{
	TArray<Chaos::FSimpleWheelSim>& Wheels = PVehicle->Wheels;
	for (int32 Index = 0; Index < Wheels.Num(); ++Index)
	{
		WheelState.Trace[Index] = PVehicle->Suspension[Index].GetTrace(VehicleState.VehicleWorldTransform, Wheels[Index].GetEffectiveRadius());
	}
	PerformSuspensionTraces(WheelState.Trace, QueryParams, QueryResponses, QueryKinds);

	// A wall that only touches the side of a wheel's sphere does not carry the wheel.
	constexpr double MinGroundFacing = 0.2;
	const FVector Up = VehicleState.VehicleWorldTransform.GetUnitAxis(EAxis::Z);
	VehicleState.NumWheelsOnGround = 0;
	for (int32 Index = 0; Index < Wheels.Num(); ++Index)
	{
		const FHitResult& Hit = WheelState.TraceResult[Index];
		// The normal must lie within about 78 degrees of the vehicle's own up axis, not the
		// world's. A hit below the trace's end would mean negative compression, so it does not
		// count either.
		Wheels[Index].bInContact = Hit.bBlockingHit && (Hit.ImpactNormal | Up) > MinGroundFacing
			&& ((Hit.ImpactPoint - WheelState.Trace[Index].End) | Up) >= 0.0;
		VehicleState.NumWheelsOnGround += Wheels[Index].bInContact;
	}
	VehicleState.bAllWheelsOnGround = VehicleState.NumWheelsOnGround == Wheels.Num();
	VehicleState.bVehicleInAir = VehicleState.NumWheelsOnGround == 0;
}

void UChaosWheeledVehicleSimulation::PerformSuspensionTraces(const TArray<Chaos::FSuspensionTrace>& SuspensionTrace, FCollisionQueryParams& TraceParams,
	FCollisionResponseContainer& CollisionResponse, TArray<FWheelTraceParams>& WheelTraceParams)
{
	for (int32 Index = 0; Index < SuspensionTrace.Num(); ++Index)
	{
		World->LineTraceSingleByChannel(WheelState.TraceResult[Index], SuspensionTrace[Index].Start, SuspensionTrace[Index].End, ECC_WorldDynamic, TraceParams,
			FCollisionResponseParams(CollisionResponse));
	}
}

void UChaosWheeledVehicleSimulation::ApplyInput()
{
	if (PVehicle->HasEngine())
	{
		PVehicle->GetEngine().SetThrottle(Inputs.ThrottleInput);
	}
	for (Chaos::FSimpleWheelSim& Wheel : PVehicle->Wheels)
	{
		const Chaos::FSimpleWheelConfig& Setup = Wheel.Setup();
		Wheel.SteeringAngle = Setup.SteeringEnabled ? Inputs.SteeringInput * SteeringScale * Setup.MaxSteeringAngle : 0.f;
		const float Brake = Setup.BrakeEnabled ? Inputs.BrakeInput * Setup.MaxBrakeTorque : 0.f;
		const float Handbrake = Setup.HandbrakeEnabled ? Inputs.HandbrakeInput * Setup.HandbrakeTorque : 0.f;
		// The stronger brake wins instead of both adding up: 1500 and 3000 give 3000, not 4500.
		Wheel.BrakeTorque = Chaos::TorqueMToCm(FMath::Max(Brake, Handbrake));
	}
}

void UChaosWheeledVehicleSimulation::ProcessMechanicalSimulation(float DeltaTime)
{
	if (!PVehicle->HasEngine())
	{
		return;
	}
	Chaos::FSimpleEngineSim& Engine = PVehicle->GetEngine();
	Chaos::FSimpleTransmissionSim& Transmission = PVehicle->GetTransmission();
	float WheelRPM = 0.f;
	for (const Chaos::FSimpleWheelSim& Wheel : PVehicle->Wheels)
	{
		// The fastest driven wheel sets the engine speed, whichever way it turns.
		WheelRPM = Wheel.EngineEnabled ? FMath::Max(WheelRPM, FMath::Abs(Wheel.GetWheelRPM())) : WheelRPM;
	}
	const bool bInGear = Transmission.GetCurrentGear() != 0;
	// In neutral the engine runs free and ignores the RPM passed here. In gear, a wheel at 300 RPM
	// with a total ratio of 12 asks for 3600. Reverse ratios are negative, hence the absolute
	// value.
	Engine.SetEngineRPM(!bInGear, FMath::Abs(WheelRPM * Transmission.GetGearRatio(Transmission.GetCurrentGear())));
	Engine.Simulate(DeltaTime);
	Transmission.SetEngineRPM(Engine.GetEngineRPM());
	// In the air or with a spinning wheel, the RPM says nothing about road speed, and would cause
	// needless shifts.
	Transmission.SetAllowedToChangeGear(bInGear && !VehicleState.bVehicleInAir && !IsWheelSpinning());
	Transmission.Simulate(DeltaTime);
	for (Chaos::FSimpleWheelSim& Wheel : PVehicle->Wheels)
	{
		// The loop covers undriven wheels too, so TorqueRatio alone decides what share each wheel
		// gets.
		Wheel.SetDriveTorque(Chaos::TorqueMToCm(Transmission.GetTransmissionTorque(Engine.GetEngineTorque())) * Wheel.Setup().TorqueRatio);
	}
}

void UChaosWheeledVehicleSimulation::ApplySuspensionForces(FRigidBodySimulation& Bodies, int32 Body, float DeltaTime)
{
	// All loads are measured before any is applied, so that the order of the wheels does not tilt the body.
	const FVector Up = VehicleState.VehicleWorldTransform.GetUnitAxis(EAxis::Z);
	for (int32 Index = 0; Index < Contacts.Num(); ++Index)
	{
		Chaos::FSimpleWheelSim& Wheel = PVehicle->Wheels[Index];
		const FHitResult& Hit = WheelState.TraceResult[Index];
		Contacts[Index].Point = Hit.ImpactPoint + LeverShift;
		const double Compression = (Hit.ImpactPoint - WheelState.Trace[Index].End) | Up;
		// Positive while the body moves towards the ground, that is, while the spring is being
		// compressed.
		const double Speed = -(Bodies.GetVelocityAt(Body, Contacts[Index].Point) | Hit.ImpactNormal);
		// A wheel without contact gets no load, which turns its impulse in the next loop into
		// zero.
		Wheel.Load = Wheel.bInContact ? PVehicle->Suspension[Index].GetForce(static_cast<float>(Compression), static_cast<float>(Speed)) : 0.f;
	}
	for (int32 Index = 0; Index < Contacts.Num(); ++Index)
	{
		Bodies.AddImpulseAt(Body, WheelState.TraceResult[Index].ImpactNormal * (PVehicle->Wheels[Index].Load * DeltaTime), Contacts[Index].Point);
	}
}

void UChaosWheeledVehicleSimulation::ApplyWheelFrictionForces(FRigidBodySimulation& Bodies, int32 Body, float DeltaTime)
{
	TArray<Chaos::FSimpleWheelSim>& Wheels = PVehicle->Wheels;
	for (int32 Index = 0; Index < Wheels.Num(); ++Index)
	{
		if (Wheels[Index].bInContact)
		{
			FTireContact& Contact = Contacts[Index];
			const FVector Normal = WheelState.TraceResult[Index].ImpactNormal;
			const FVector Heading = VehicleState.VehicleWorldTransform.TransformVectorNoScale(FRotator(0, Wheels[Index].SteeringAngle, 0).Vector());
			// The two cross products put both axes into the ground plane. With the normal along Z
			// and the heading along X, Side is Y and Forward is X again.
			Contact.Side = (Normal ^ Heading).GetSafeNormal();
			Contact.Forward = Contact.Side ^ Normal;
			Contact.ForwardMass = Bodies.GetEffectiveMassAt(Body, Contact.Point, Contact.Forward);
			Contact.SideMass = Bodies.GetEffectiveMassAt(Body, Contact.Point, Contact.Side);
			// SolveTire limits the totals of one step, so they must start from zero here.
			Contact.ForwardImpulse = Contact.SideImpulse = 0.0;
		}
	}

	// The tires also resist the gravity of this step, which is applied later. Otherwise, a braked vehicle would slowly slide down a slope.
	constexpr int32 NumPasses = 6;
	const FVector Fall(0, 0, World->GetGravityZ() * DeltaTime);
	// An impulse at one wheel changes the velocity at the others, so the wheels are solved in turn
	// several times to approach a common solution.
	for (int32 Pass = 0; Pass < NumPasses; ++Pass)
	{
		for (int32 Index = 0; Index < Wheels.Num(); ++Index)
		{
			if (Wheels[Index].bInContact)
			{
				FTireContact& Contact = Contacts[Index];
				Bodies.AddImpulseAt(Body, SolveTire(Wheels[Index], Contact, Bodies.GetVelocityAt(Body, Contact.Point) + Fall, DeltaTime), Contact.Point);
			}
		}
	}
	for (int32 Index = 0; Index < Wheels.Num(); ++Index)
	{
		UpdateWheelSpeed(Wheels[Index], Contacts[Index], Bodies.GetVelocityAt(Body, Contacts[Index].Point) + Fall, DeltaTime);
	}
}

// Limits the accumulated impulse rather than each pass's share, and returns only the change. With
// 50 applied so far, 30 more wanted and a grip of 60, the total becomes 60 and the result is 10.
// Later passes can thus also take back what earlier ones gave.
FVector UChaosWheeledVehicleSimulation::SolveTire(const Chaos::FSimpleWheelSim& Wheel, FTireContact& Contact, const FVector& Velocity, float DeltaTime)
{
	constexpr double RollingResistance = 0.02;
	const double Grip = Wheel.Load * Wheel.FrictionMultiplier * DeltaTime;
	const double Brake = (Wheel.BrakeTorque / Wheel.GetEffectiveRadius() + Wheel.Load * RollingResistance) * DeltaTime;
	double Drive = Wheel.DriveTorque / Wheel.GetEffectiveRadius() * DeltaTime;
	if (Wheel.TractionControlEnabled)
	{
		// Only the drive is limited here. The brake can still push the wanted impulse past the
		// grip and lock the wheel.
		Drive = FMath::Clamp(Drive, -Grip, Grip);
	}

	// The first argument would bring the contact to rest along Forward. The wheel can only pass on
	// its drive, give or take the brake: with a drive of 0 and a brake of 100, it supplies up to
	// 100 either way, but no more than stopping takes.
	const double Wanted = FMath::Clamp(Contact.ForwardImpulse - (Velocity | Contact.Forward) * Contact.ForwardMass, Drive - Brake, Drive + Brake);
	Contact.bSliding = FMath::Abs(Wanted) > Grip;
	const double SideGrip = Contact.bSliding ? Grip * Wheel.SideSlipModifier : Grip;
	const double Forward = FMath::Clamp(Wanted, -Grip, Grip);
	const double Side = FMath::Clamp(Contact.SideImpulse - (Velocity | Contact.Side) * Contact.SideMass, -SideGrip, SideGrip);

	const FVector Change = Contact.Forward * (Forward - Contact.ForwardImpulse) + Contact.Side * (Side - Contact.SideImpulse);
	Contact.ForwardImpulse = Forward;
	Contact.SideImpulse = Side;
	return Change;
}

void UChaosWheeledVehicleSimulation::UpdateWheelSpeed(Chaos::FSimpleWheelSim& Wheel, const FTireContact& Contact, const FVector& Velocity, float DeltaTime)
{
	// A sliding tire spins if the drive beats the brake, and otherwise counts as locked.
	Wheel.bSpinning = Wheel.bInContact && Contact.bSliding && FMath::Abs(Wheel.DriveTorque) > Wheel.BrakeTorque;
	if (!Wheel.bInContact)
	{
		// In the air, any brake stops the wheel at once. Without one it keeps its speed.
		Wheel.Omega = Wheel.BrakeTorque > 0.f ? 0.f : Wheel.Omega;
		Wheel.SlipMagnitude = Wheel.SkidMagnitude = 0.f;
		return;
	}
	constexpr float SpinSpeed = 300.f; // How much faster than the ground the tread of a spinning tire moves.
	const float GroundSpeed = static_cast<float>(Velocity | Contact.Forward);
	// At a ground speed of 500, a tire spinning forwards has a tread speed of 800, a locked one 0
	// and a rolling one 500. The slip below is then 300, -500 or 0.
	const float TreadSpeed = Wheel.bSpinning ? GroundSpeed + FMath::Sign(Wheel.DriveTorque) * SpinSpeed : Contact.bSliding ? 0.f : GroundSpeed;
	Wheel.Omega = TreadSpeed / Wheel.GetEffectiveRadius();
	Wheel.SlipMagnitude = TreadSpeed - GroundSpeed;
	Wheel.SkidMagnitude = static_cast<float>(Velocity | Contact.Side);
}
