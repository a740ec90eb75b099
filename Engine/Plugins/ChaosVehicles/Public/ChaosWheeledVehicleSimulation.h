#pragma once

#include "ChaosVehicleWheel.h"
#include "CollisionQueryParams.h"
#include "Engine/HitResult.h"

class FRigidBodySimulation;
class UWorld;

/** The processed inputs of one frame. */
struct FControlInputs
{
	float SteeringInput = 0.f;
	float ThrottleInput = 0.f;
	float BrakeInput = 0.f;
	float HandbrakeInput = 0.f;
};

/** The pose and the motion of a vehicle's body at one moment. */
struct FVehicleState
{
	FTransform VehicleWorldTransform;
	FVector VehicleWorldVelocity = FVector::ZeroVector;
	float ForwardSpeed = 0.f;
	int32 NumWheelsOnGround = 0;
	bool bAllWheelsOnGround = false;
	bool bVehicleInAir = false;
};

struct FWheelTraceParams
{
	ESweepType SweepType = ESweepType::SimpleSweep;
	ESweepShape SweepShape = ESweepShape::Raycast;
};

/** Steps one wheeled vehicle: it finds the ground, runs the drivetrain, and pushes the body at the wheels. A step allocates nothing. */
class CHAOSVEHICLES_API UChaosWheeledVehicleSimulation
{
public:
	virtual ~UChaosWheeledVehicleSimulation() = default;

	/** Returns whether any wheel turns faster than the ground passes. */
	bool IsWheelSpinning() const;

	TUniquePtr<Chaos::FSimpleWheeledVehicle> PVehicle;

protected:
	/** Fills WheelState.TraceResult with the blocking hit of each wheel. */
	virtual void PerformSuspensionTraces(const TArray<Chaos::FSuspensionTrace>& SuspensionTrace, FCollisionQueryParams& TraceParams,
		FCollisionResponseContainer& CollisionResponse, TArray<FWheelTraceParams>& WheelTraceParams);
	/** Steps the engine and the transmission, and sets the drive torque of each wheel. */
	virtual void ProcessMechanicalSimulation(float DeltaTime);

	UWorld* World = nullptr;
	/** Here, the vehicle is in the air only while no wheel touches the ground. */
	FVehicleState VehicleState;
	struct
	{
		TArray<Chaos::FSuspensionTrace> Trace;
		TArray<FHitResult> TraceResult;
	} WheelState;

private:
	friend class UChaosWheeledVehicleMovementComponent;

	/** Where a tire meets the ground, and the impulses that it has given the body in this step. */
	struct FTireContact
	{
		FVector Point, Forward, Side;
		double ForwardMass = 0, SideMass = 0;
		double ForwardImpulse = 0, SideImpulse = 0;
		bool bSliding = false;
	};

	void Init(UWorld* InWorld, TUniquePtr<Chaos::FSimpleWheeledVehicle> Vehicle);
	void Step(FRigidBodySimulation& Bodies, int32 Body, const FTransform& Transform, float DeltaTime);
	void FindGround();
	void ApplyInput();
	void ApplySuspensionForces(FRigidBodySimulation& Bodies, int32 Body, float DeltaTime);
	void ApplyWheelFrictionForces(FRigidBodySimulation& Bodies, int32 Body, float DeltaTime);
	/** Returns the impulse that brings a tire as near to rolling as its grip and its brake allow. */
	static FVector SolveTire(const Chaos::FSimpleWheelSim& Wheel, FTireContact& Contact, const FVector& Velocity, float DeltaTime);
	static void UpdateWheelSpeed(Chaos::FSimpleWheelSim& Wheel, const FTireContact& Contact, const FVector& Velocity, float DeltaTime);

	FControlInputs Inputs;
	float SteeringScale = 1.f;
	/** The centre of mass in the body's space, if the vehicle has one of its own. The wheels turn the body around it. */
	TOptional<FVector> CenterOfMassOverride;
	FVector LeverShift = FVector::ZeroVector;
	FCollisionQueryParams QueryParams;
	FCollisionResponseContainer QueryResponses;
	TArray<FWheelTraceParams> QueryKinds;
	TArray<FTireContact> Contacts;
};
