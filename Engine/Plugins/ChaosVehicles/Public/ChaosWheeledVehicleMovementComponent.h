#pragma once

#include "ChaosWheeledVehicleSimulation.h"
#include "Curves/CurveFloat.h"
#include "GameFramework/PawnMovementComponent.h"
#include "ChaosWheeledVehicleMovementComponent.generated.h"

class AController;
class FPhysicsScene;
class UMeshComponent;
class UPhysicalMaterial;

CHAOSVEHICLES_API DECLARE_LOG_CATEGORY_EXTERN(LogVehicle, Log, All);

/** The processed inputs of the machine that drives, for all other machines. */
USTRUCT()
struct FVehicleReplicatedState
{
	GENERATED_BODY()

	UPROPERTY()
	float SteeringInput = 0.f;

	UPROPERTY()
	float ThrottleInput = 0.f;

	UPROPERTY()
	float BrakeInput = 0.f;

	UPROPERTY()
	float PitchInput = 0.f;

	UPROPERTY()
	float RollInput = 0.f;

	UPROPERTY()
	float YawInput = 0.f;

	UPROPERTY()
	float HandbrakeInput = 0.f;

	UPROPERTY()
	int32 TargetGear = 0;
};

/** How fast a processed input follows its raw input, per second. */
USTRUCT()
struct CHAOSVEHICLES_API FVehicleInputRateConfig
{
	GENERATED_BODY()

	/** Moves a value towards a new one: at the rise rate if its magnitude grows, and at the fall rate otherwise. */
	float InterpInputValue(float DeltaTime, float CurrentValue, float NewValue) const;

	UPROPERTY(EditAnywhere, Category=VehicleInputRate)
	float RiseRate = 6.f;

	UPROPERTY(EditAnywhere, Category=VehicleInputRate)
	float FallRate = 10.f;
};

USTRUCT()
struct CHAOSVEHICLES_API FVehicleEngineConfig
{
	GENERATED_BODY()

	/** Fills the model's configuration from the properties again, and returns it. */
	const Chaos::FSimpleEngineConfig& GetPhysicsEngineConfig();

	/** The torque over the RPM. It is scaled so that its highest point is MaxTorque. */
	UPROPERTY(EditAnywhere, Category=Setup)
	FRuntimeFloatCurve TorqueCurve;

	UPROPERTY(EditAnywhere, Category=Setup)
	float MaxTorque = 300.f;

	UPROPERTY(EditAnywhere, Category=Setup)
	float MaxRPM = 4500.f;

	UPROPERTY(EditAnywhere, Category=Setup)
	float EngineIdleRPM = 1200.f;

	UPROPERTY(EditAnywhere, Category=Setup)
	float EngineRevUpMOI = 5.f;

	UPROPERTY(EditAnywhere, Category=Setup)
	float EngineRevDownRate = 600.f;

private:
	Chaos::FSimpleEngineConfig PEngineConfig;
};

USTRUCT()
struct CHAOSVEHICLES_API FVehicleTransmissionConfig
{
	GENERATED_BODY()

	/** Fills the model's configuration from the properties again, and returns it. */
	const Chaos::FSimpleTransmissionConfig& GetPhysicsTransmissionConfig();

	UPROPERTY(EditAnywhere, Category=Setup)
	bool bUseAutomaticGears = true;

	UPROPERTY(EditAnywhere, Category=Setup)
	float FinalRatio = 3.f;

	UPROPERTY(EditAnywhere, Category=Setup)
	TArray<float> ForwardGearRatios;

	UPROPERTY(EditAnywhere, Category=Setup)
	TArray<float> ReverseGearRatios;

	UPROPERTY(EditAnywhere, Category=Setup)
	float ChangeUpRPM = 4000.f;

	UPROPERTY(EditAnywhere, Category=Setup)
	float ChangeDownRPM = 2000.f;

	UPROPERTY(EditAnywhere, Category=Setup)
	float GearChangeTime = 0.4f;

	UPROPERTY(EditAnywhere, Category=Setup)
	float TransmissionEfficiency = 0.9f;

private:
	Chaos::FSimpleTransmissionConfig PTransmissionConfig;
};

USTRUCT()
struct FVehicleSteeringConfig
{
	GENERATED_BODY()

	/** The share of the steering angle over the forward speed in km/h. Without keys it is 1. */
	UPROPERTY(EditAnywhere, Category=Setup)
	FRuntimeFloatCurve SteeringCurve;
};

USTRUCT()
struct FChaosWheelSetup
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=WheelSetup)
	TSubclassOf<UChaosVehicleWheel> WheelClass;

	/** The bone at the wheel's centre while the suspension rests. */
	UPROPERTY(EditAnywhere, Category=WheelSetup)
	FName BoneName;
};

/** What a wheel touched in the last step. */
struct FWheelStatus
{
	bool bInContact = false;
	FVector ContactPoint = FVector::ZeroVector;
	TWeakObjectPtr<UPhysicalMaterial> PhysMaterial;
};

struct FWheelsOutput
{
	bool InContact = false;
	float SlipMagnitude = 0.f;
	float SkidMagnitude = 0.f;
};

/** The results of the last step. */
struct FPhysicsVehicleOutput
{
	TArray<FWheelsOutput> Wheels;
	int32 CurrentGear = 0;
	int32 TargetGear = 0;
	float EngineRPM = 0.f;
};

/**
 * Drives the simulated body of its updated component by the forces at its wheels.
 *
 * Each frame turns the raw inputs into rate-limited ones, or takes those that the driving machine has sent. Each step of the physics scene then
 * runs the simulation object on the game thread. The vehicle exists while the component has a physics state.
 */
UCLASS(ClassGroup=Physics, meta=(BlueprintSpawnableComponent))
class CHAOSVEHICLES_API UChaosWheeledVehicleMovementComponent : public UPawnMovementComponent
{
	GENERATED_BODY()

public:
	UChaosWheeledVehicleMovementComponent();

	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
	virtual bool ShouldCreatePhysicsState() const override;
	virtual void BeginPlay() override;
	/** Stops the body, and clears the raw inputs. */
	virtual void StopMovementImmediately() override;

	void SetThrottleInput(float Throttle) { RawThrottleInput = FMath::Clamp(Throttle, -1.f, 1.f); }
	void SetBrakeInput(float Brake) { RawBrakeInput = FMath::Clamp(Brake, -1.f, 1.f); }
	void SetSteeringInput(float Steering) { RawSteeringInput = FMath::Clamp(Steering, -1.f, 1.f); }
	void SetHandbrakeInput(bool bNewHandbrake) { bRawHandbrakeInput = bNewHandbrake; }
	float GetThrottleInput() const { return RawThrottleInput; }
	bool GetHandbrakeInput() const { return bRawHandbrakeInput; }

	/** Requests a gear from the transmission, unless it is already changing to it. */
	void SetTargetGear(int32 GearNum, bool bImmediate);
	int32 GetCurrentGear() const { return PVehicleOutput ? PVehicleOutput->CurrentGear : 0; }
	int32 GetTargetGear() const { return PVehicleOutput ? PVehicleOutput->TargetGear : 0; }
	float GetForwardSpeed() const { return VehicleState.ForwardSpeed; }

	void SetSleeping(bool bEnableSleep);
	/** Stops the vehicle, and creates its engine, transmission and wheels again. */
	void ResetVehicleState();

	/** In kilograms. */
	UPROPERTY(EditAnywhere, Category=VehicleSetup)
	float Mass = 1500.f;

	/** Makes the brake drive the vehicle backwards once it stands. */
	UPROPERTY(EditAnywhere, Category=VehicleSetup)
	bool bReverseAsBrake = true;

	UPROPERTY(EditAnywhere, Category=VehicleSetup)
	bool bEnableCenterOfMassOverride = false;

	/** In the space of the updated component. */
	UPROPERTY(EditAnywhere, Category=VehicleSetup)
	FVector CenterOfMassOverride = FVector::ZeroVector;

	/** The speed below which a vehicle without throttle falls asleep. With 0 it never does. */
	UPROPERTY(EditAnywhere, Category=VehicleSetup)
	float SleepThreshold = 10.f;

	UPROPERTY(EditAnywhere, Category=WheelSetup)
	TArray<FChaosWheelSetup> WheelSetups;

	UPROPERTY(EditAnywhere, Category=MechanicalSetup)
	FVehicleEngineConfig EngineSetup;

	UPROPERTY(EditAnywhere, Category=MechanicalSetup)
	FVehicleTransmissionConfig TransmissionSetup;

	UPROPERTY(EditAnywhere, Category=SteeringSetup)
	FVehicleSteeringConfig SteeringSetup;

	UPROPERTY(Transient, BlueprintReadOnly, Category=Vehicle)
	TArray<TObjectPtr<UChaosVehicleWheel>> Wheels;

protected:
	virtual void OnCreatePhysicsState() override;
	virtual void OnDestroyPhysicsState() override;

	/** Creates the simulation object and the output record, and returns the empty physics vehicle. */
	virtual TUniquePtr<Chaos::FSimpleWheeledVehicle> CreatePhysicsVehicle();
	/** Creates a wheel object for each wheel setup. */
	virtual void CreateWheels();
	/** Gives the physics vehicle its wheels, suspension, engine and transmission. */
	virtual void SetupVehicle(TUniquePtr<Chaos::FSimpleWheeledVehicle>& PVehicle);
	/** Runs once in each frame, before physics. */
	virtual void PreTickGT(float DeltaTime);
	/** Captures the vehicle's state, and updates the gear and the processed inputs. */
	virtual void UpdateState(float DeltaTime);
	virtual void ProcessSleeping(const FControlInputs& ControlInputs);

	/** Reads VehicleState from the body and the wheels. Here, the vehicle is in the air as soon as one wheel is. */
	void CaptureState();
	/** Returns whether this machine turns its raw inputs into the vehicle's inputs. */
	bool ShouldProcessInputLocally() const;
	/** Moves the processed inputs towards the raw ones, and sends them to the server. */
	void ProcessRawInput(float DeltaTime);
	void ApplyReplicatedState();
	void CalcThrottleBrakeInput(float& ThrottleOut, float& BrakeOut) const;
	float CalcSteeringInput() const { return RawSteeringInput; }
	float CalcPitchInput() const { return RawPitchInput; }
	float CalcRollInput() const { return RawRollInput; }
	float CalcYawInput() const { return RawYawInput; }
	float CalcHandbrakeInput() const { return bRawHandbrakeInput ? 1.f : 0.f; }
	void ClearRawInput();
	AController* GetController() const;
	UMeshComponent* GetMesh() const;

	/** Stores the driver's inputs, clamped to their ranges. A call with a number that is not finite is dropped. */
	UFUNCTION(Unreliable, Server)
	void ServerUpdateState(float InSteeringInput, float InThrottleInput, float InBrakeInput, float InHandbrakeInput, int32 InCurrentGear, float InRollInput,
		float InPitchInput, float InYawInput);

	UPROPERTY(Transient, Replicated)
	FVehicleReplicatedState ReplicatedState;

	/** With this, only the machine of a local controller processes inputs. Without it, every machine does on which there is a controller. */
	UPROPERTY(EditAnywhere, Category=VehicleInput)
	bool bRequiresControllerForInputs = true;

	/** The brake of a vehicle that rolls without any pedal pressed. */
	UPROPERTY(EditAnywhere, Category=VehicleInput)
	float IdleBrakeInput = 0.f;

	/** The speed below which a vehicle without any pedal pressed brakes fully. */
	UPROPERTY(EditAnywhere, Category=VehicleInput)
	float StopThreshold = 10.f;

	/** The speed against the wanted direction above which either pedal brakes. */
	UPROPERTY(EditAnywhere, Category=VehicleInput)
	float WrongDirectionThreshold = 100.f;

	UPROPERTY(EditAnywhere, Category=VehicleInput)
	FVehicleInputRateConfig ThrottleInputRate;

	UPROPERTY(EditAnywhere, Category=VehicleInput)
	FVehicleInputRateConfig BrakeInputRate;

	UPROPERTY(EditAnywhere, Category=VehicleInput)
	FVehicleInputRateConfig SteeringInputRate;

	UPROPERTY(EditAnywhere, Category=VehicleInput)
	FVehicleInputRateConfig HandbrakeInputRate;

	UPROPERTY(EditAnywhere, Category=VehicleInput)
	FVehicleInputRateConfig PitchInputRate;

	UPROPERTY(EditAnywhere, Category=VehicleInput)
	FVehicleInputRateConfig RollInputRate;

	UPROPERTY(EditAnywhere, Category=VehicleInput)
	FVehicleInputRateConfig YawInputRate;

	float RawSteeringInput = 0.f, RawThrottleInput = 0.f, RawBrakeInput = 0.f, RawPitchInput = 0.f, RawRollInput = 0.f, RawYawInput = 0.f;
	bool bRawHandbrakeInput = false;
	/** Pitch, roll and yaw are processed and replicated, but no part of a wheeled vehicle responds to them. */
	float SteeringInput = 0.f, ThrottleInput = 0.f, BrakeInput = 0.f, PitchInput = 0.f, RollInput = 0.f, YawInput = 0.f, HandbrakeInput = 0.f;

	FVehicleState VehicleState;
	TArray<FWheelStatus> WheelStatus;
	TUniquePtr<UChaosWheeledVehicleSimulation> VehicleSimulationPT;
	TUniquePtr<FPhysicsVehicleOutput> PVehicleOutput;

private:
	void PrepareSimulation();
	void StepVehicle(FPhysicsScene* Scene, float DeltaTime);
	void FillOutput();

	TUniquePtr<Chaos::FSimpleEngineSim> DefaultEngine;
	TUniquePtr<Chaos::FSimpleTransmissionSim> DefaultTransmission;
	FDelegateHandle StepHandle;
	float SecondsAtRest = 0.f;
};
