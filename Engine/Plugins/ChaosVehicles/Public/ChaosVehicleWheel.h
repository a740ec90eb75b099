#pragma once

#include "SimpleVehicle.h"
#include "UObject/Object.h"
#include "ChaosVehicleWheel.generated.h"

UENUM()
enum class ESweepShape : uint8
{
	Raycast,
	Spherecast,
	Shapecast,
};

UENUM()
enum class ESweepType : uint8
{
	SimpleSweep,
	ComplexSweep,
};

/** One wheel with its suspension. Content makes a subclass for each kind of wheel. Torques are in newton-metres. */
UCLASS(BlueprintType, Blueprintable)
class CHAOSVEHICLES_API UChaosVehicleWheel : public UObject
{
	GENERATED_BODY()

public:
	/** Fills the configuration from the properties again, and returns it. */
	const Chaos::FSimpleWheelConfig& GetPhysicsWheelConfig();
	/** Returns the force with which the wheel pressed on the ground in the last step. */
	float GetTireLoad() const { return TireLoad; }

	UPROPERTY(EditAnywhere, Category=Wheel)
	float WheelRadius = 32.f;

	/** The largest force along the ground, as a multiple of the wheel's load. */
	UPROPERTY(EditAnywhere, Category=Wheel)
	float FrictionForceMultiplier = 2.f;

	/** The share of the sideways grip that is left while the wheel spins or is locked. */
	UPROPERTY(EditAnywhere, Category=Wheel)
	float SideSlipModifier = 1.f;

	UPROPERTY(EditAnywhere, Category=Wheel)
	float MaxSteerAngle = 50.f;

	UPROPERTY(EditAnywhere, Category=Wheel)
	bool bAffectedBySteering = false;

	UPROPERTY(EditAnywhere, Category=Wheel)
	bool bAffectedByBrake = true;

	UPROPERTY(EditAnywhere, Category=Wheel)
	bool bAffectedByHandbrake = false;

	UPROPERTY(EditAnywhere, Category=Wheel)
	bool bAffectedByEngine = false;

	/** Keeps the drive torque below what would make the wheel spin. */
	UPROPERTY(EditAnywhere, Category=Wheel)
	bool bTractionControlEnabled = false;

	UPROPERTY(EditAnywhere, Category=Brakes)
	float MaxBrakeTorque = 1500.f;

	UPROPERTY(EditAnywhere, Category=Brakes)
	float MaxHandBrakeTorque = 3000.f;

	UPROPERTY(EditAnywhere, Category=Suspension)
	float SuspensionMaxRaise = 10.f;

	UPROPERTY(EditAnywhere, Category=Suspension)
	float SuspensionMaxDrop = 10.f;

	/** In newtons for each centimetre of compression. */
	UPROPERTY(EditAnywhere, Category=Suspension)
	float SpringRate = 250.f;

	/** With 1, the spring returns to rest without swinging. */
	UPROPERTY(EditAnywhere, Category=Suspension)
	float SuspensionDampingRatio = 0.5f;

	UPROPERTY(EditAnywhere, Category=Suspension)
	ESweepShape SweepShape = ESweepShape::Raycast;

	UPROPERTY(EditAnywhere, Category=Suspension)
	ESweepType SweepType = ESweepType::SimpleSweep;

	int32 WheelIndex = INDEX_NONE;
	Chaos::FSimpleWheelConfig PWheelConfig;

private:
	friend class UChaosWheeledVehicleMovementComponent;

	float TireLoad = 0.f;
};
