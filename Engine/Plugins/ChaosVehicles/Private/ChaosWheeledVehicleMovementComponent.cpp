/*
 * Drives a wheeled vehicle in two alternating parts. The tick captures the body's motion, turns
 * raw or replicated controls into inputs and hands them to the simulation; the physics step runs
 * the simulation on the body, and FillOutput copies gears and wheel contacts back for the next
 * tick. All of this exists only while the component has a physics state, which is built once play
 * has begun. Wheels, their setups, statuses, trace results and simulated counterparts share one
 * index, so their order must stay the same.
 */
#include "ChaosWheeledVehicleMovementComponent.h"

#include "Components/MeshComponent.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "Net/UnrealNetwork.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "Physics/PhysicsScene.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(ChaosWheeledVehicleMovementComponent)

DEFINE_LOG_CATEGORY(LogVehicle);

// Moves towards the new value at a constant rate without overshooting. RiseRate applies when the
// change points away from zero or starts at zero, FallRate when it points back. With rates 2.5 and
// 5 and a step of 0.1 s, 0.5 moves towards 1 by at most 0.25, to 0.75, but towards -1 by at most
// 0.5, to 0.
float FVehicleInputRateConfig::InterpInputValue(float DeltaTime, float CurrentValue, float NewValue) const
{
	const float Change = NewValue - CurrentValue;
	const float MaxChange = DeltaTime * (Change * CurrentValue >= 0.f ? RiseRate : FallRate);
	return CurrentValue + FMath::Clamp(Change, -MaxChange, MaxChange);
}

const Chaos::FSimpleEngineConfig& FVehicleEngineConfig::GetPhysicsEngineConfig()
{
	constexpr int32 NumSamples = 21;
	const FRichCurve& Curve = *TorqueCurve.GetRichCurveConst();
	float Lowest = 0.f, Highest = 0.f;
	Curve.GetValueRange(Lowest, Highest);
	// The configuration is a member that is filled again with each call, so old samples would
	// otherwise pile up.
	PEngineConfig.TorqueCurve.Reset();
	for (int32 Sample = 0; Sample < NumSamples; ++Sample)
	{
		// Samples lie at equal distances from 0 to MaxRPM, every 300 RPM for a maximum of 6000.
		// Dividing by the peak leaves the curve's shape, while MaxTorque carries the strength. A
		// curve without a positive peak gives zeros instead of a division by zero.
		PEngineConfig.TorqueCurve.Add(Highest > 0.f ? Curve.Eval(MaxRPM * Sample / (NumSamples - 1)) / Highest : 0.f);
	}
	PEngineConfig.MaxTorque = MaxTorque;
	// The conversion drops fractions, and the value has to fit into 16 bits, so at most 65535.
	PEngineConfig.MaxRPM = static_cast<uint16>(MaxRPM);
	PEngineConfig.EngineIdleRPM = static_cast<uint16>(EngineIdleRPM);
	PEngineConfig.EngineRevUpMOI = EngineRevUpMOI;
	PEngineConfig.EngineRevDownRate = EngineRevDownRate;
	return PEngineConfig;
}

const Chaos::FSimpleTransmissionConfig& FVehicleTransmissionConfig::GetPhysicsTransmissionConfig()
{
	// The values are matched to the fields by position, so their order matters.
	PTransmissionConfig = { ForwardGearRatios, ReverseGearRatios, FinalRatio, static_cast<uint32>(ChangeUpRPM), static_cast<uint32>(ChangeDownRPM),
		GearChangeTime, TransmissionEfficiency, bUseAutomaticGears ? Chaos::ETransmissionType::Automatic : Chaos::ETransmissionType::Manual };
	return PTransmissionConfig;
}

UChaosWheeledVehicleMovementComponent::UChaosWheeledVehicleMovementComponent()
{
	// Full steering from the centre takes 0.4 s, and the way back to the centre 0.2 s.
	SteeringInputRate.RiseRate = 2.5f;
	SteeringInputRate.FallRate = 5.f;
	SetIsReplicatedByDefault(true);
}

void UChaosWheeledVehicleMovementComponent::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(UChaosWheeledVehicleMovementComponent, ReplicatedState);
}

AController* UChaosWheeledVehicleMovementComponent::GetController() const { return PawnOwner ? PawnOwner->GetController() : nullptr; }
UMeshComponent* UChaosWheeledVehicleMovementComponent::GetMesh() const { return Cast<UMeshComponent>(UpdatedComponent); }

// ---------------------------------------------------------------------------------------------------------------------
// Creating the vehicle

bool UChaosWheeledVehicleMovementComponent::ShouldCreatePhysicsState() const { return HasBegunPlay() && UpdatedPrimitive && !WheelSetups.IsEmpty(); }

void UChaosWheeledVehicleMovementComponent::BeginPlay()
{
	Super::BeginPlay();
	// This has to follow Super::BeginPlay, which sets the flag that ShouldCreatePhysicsState asks
	// for through HasBegunPlay. Before that, no physics state is created.
	RecreatePhysicsState();
}

// The order matters: CreatePhysicsVehicle makes the simulation and output objects, SetupVehicle
// needs the wheels, and the simulation takes over the vehicle only when it is complete.
void UChaosWheeledVehicleMovementComponent::OnCreatePhysicsState()
{
	Super::OnCreatePhysicsState();
	TUniquePtr<Chaos::FSimpleWheeledVehicle> Vehicle = CreatePhysicsVehicle();
	CreateWheels();
	SetupVehicle(Vehicle);
	// The simulation owns the vehicle from here on, and the local pointer is empty. Later access
	// goes through VehicleSimulationPT->PVehicle.
	VehicleSimulationPT->Init(GetWorld(), MoveTemp(Vehicle));
	PrepareSimulation();
	// FillOutput assigns by index and does not grow the array.
	PVehicleOutput->Wheels.SetNum(Wheels.Num());
	// The body gets the same mass that SetupVehicle used for the damping of the springs.
	UpdatedPrimitive->SetMassOverrideInKg(NAME_None, Mass);
	StepHandle = GetWorld()->GetPhysicsScene()->OnPhysSceneStep.AddUObject(this, &UChaosWheeledVehicleMovementComponent::StepVehicle);
}

void UChaosWheeledVehicleMovementComponent::OnDestroyPhysicsState()
{
	if (const UWorld* const World = GetWorld())
	{
		// StepVehicle uses the simulation without a null check, so it must be unbound before the
		// simulation is released.
		World->GetPhysicsScene()->OnPhysSceneStep.Remove(StepHandle);
	}
	// The vehicle goes before the wheels, because it was built with the addresses of
	// configurations that are stored in them.
	VehicleSimulationPT.Reset();
	PVehicleOutput.Reset();
	Wheels.Reset();
	WheelStatus.Reset();
	Super::OnDestroyPhysicsState();
}

TUniquePtr<Chaos::FSimpleWheeledVehicle> UChaosWheeledVehicleMovementComponent::CreatePhysicsVehicle()
{
	VehicleSimulationPT = MakeUnique<UChaosWheeledVehicleSimulation>();
	PVehicleOutput = MakeUnique<FPhysicsVehicleOutput>();
	return MakeUnique<Chaos::FSimpleWheeledVehicle>();
}

void UChaosWheeledVehicleMovementComponent::CreateWheels()
{
	Wheels.Reset();
	for (const FChaosWheelSetup& Setup : WheelSetups)
	{
		// A setup without a class gets the base wheel with its default settings.
		UChaosVehicleWheel* const Wheel = NewObject<UChaosVehicleWheel>(this, Setup.WheelClass ? Setup.WheelClass.Get() : UChaosVehicleWheel::StaticClass());
		// Add returns the position in Wheels, which equals the position in WheelSetups because no
		// setup is skipped. SetupVehicle relies on that to find the bone.
		Wheel->WheelIndex = Wheels.Add(Wheel);
	}
	// Until the first step, no wheel counts as touching the ground.
	WheelStatus.Init(FWheelStatus(), Wheels.Num());
}

void UChaosWheeledVehicleMovementComponent::SetupVehicle(TUniquePtr<Chaos::FSimpleWheeledVehicle>& PVehicle)
{
	// Unreal measures lengths in centimetres, so 1 N is 100 kg cm/s².
	constexpr float ForceUnitsPerNewton = 100.f;
	int32 NumDriven = 0;
	for (const UChaosVehicleWheel* Wheel : Wheels)
	{
		NumDriven += Wheel->bAffectedByEngine;
	}
	for (UChaosVehicleWheel* Wheel : Wheels)
	{
		// The driven wheels share the torque equally: 0.25 each for four, 0.5 each for two. The
		// division is reached only for a driven wheel, so NumDriven is at least 1 there.
		Wheel->PWheelConfig.TorqueRatio = Wheel->bAffectedByEngine ? 1.f / NumDriven : 0.f;
		PVehicle->Wheels.Emplace(&Wheel->GetPhysicsWheelConfig());

		Chaos::FSimpleSuspensionSim& Spring = PVehicle->Suspension.AddDefaulted_GetRef();
		Spring.RestingPosition = UpdatedComponent->GetSocketTransform(WheelSetups[Wheel->WheelIndex].BoneName, RTS_Component).GetLocation();
		Spring.MaxRaise = Wheel->SuspensionMaxRaise;
		Spring.MaxDrop = Wheel->SuspensionMaxDrop;
		Spring.SpringRate = Wheel->SpringRate * ForceUnitsPerNewton;
		// Damping is 2 * ratio * sqrt(stiffness * mass per wheel), where a ratio of 1 is critical
		// damping. A SpringRate of 100 gives a stiffness of 10000; with a mass of 1600 on four
		// wheels and a ratio of 0.5, the result is 2 * 0.5 * sqrt(10000 * 400) = 2000. Without the
		// factor 2 or the share per wheel, the ratio would lose that meaning.
		Spring.Damping = 2.f * Wheel->SuspensionDampingRatio * FMath::Sqrt(Spring.SpringRate * Mass / Wheels.Num());
	}
	DefaultEngine = MakeUnique<Chaos::FSimpleEngineSim>(&EngineSetup.GetPhysicsEngineConfig());
	DefaultTransmission = MakeUnique<Chaos::FSimpleTransmissionSim>(&TransmissionSetup.GetPhysicsTransmissionConfig());
	// The vehicle receives plain pointers, while the component keeps ownership. Engine and
	// transmission must therefore outlive the vehicle; they are replaced only when a new one is
	// set up.
	PVehicle->Engine.Add(DefaultEngine.Get());
	PVehicle->Transmission.Add(DefaultTransmission.Get());
}

void UChaosWheeledVehicleMovementComponent::PrepareSimulation()
{
	UChaosWheeledVehicleSimulation& Simulation = *VehicleSimulationPT;
	// The wheel queries start within the vehicle, and would otherwise hit its own body.
	Simulation.QueryParams.AddIgnoredActor(GetOwner());
	// Queries leave the material out unless asked, and FillOutput passes it on in WheelStatus.
	Simulation.QueryParams.bReturnPhysicalMaterial = true;
	// Wheels stand on whatever blocks, except vehicles and pawns. The general response must come
	// first, because it overwrites all channels.
	Simulation.QueryResponses = FCollisionResponseContainer(ECR_Block);
	Simulation.QueryResponses.SetResponse(ECC_Vehicle, ECR_Ignore);
	Simulation.QueryResponses.SetResponse(ECC_Pawn, ECR_Ignore);
	for (const UChaosVehicleWheel* Wheel : Wheels)
	{
		// One entry for each wheel, in wheel order. The list is only appended to, which works
		// because each physics state starts with a new simulation.
		Simulation.QueryKinds.Add({ Wheel->SweepType, Wheel->SweepShape });
	}
	if (bEnableCenterOfMassOverride)
	{
		Simulation.CenterOfMassOverride = CenterOfMassOverride;
	}
}

// Recreating the physics state also replaces the wheel objects, so pointers to the old ones must
// not be kept across this call.
void UChaosWheeledVehicleMovementComponent::ResetVehicleState()
{
	StopMovementImmediately();
	RecreatePhysicsState();
}

void UChaosWheeledVehicleMovementComponent::StopMovementImmediately()
{
	if (UpdatedPrimitive)
	{
		UpdatedPrimitive->SetPhysicsLinearVelocity(FVector::ZeroVector);
		UpdatedPrimitive->SetPhysicsAngularVelocityInRadians(FVector::ZeroVector);
	}
	// The stored speed would otherwise keep its old value until the next CaptureState.
	VehicleState.ForwardSpeed = 0.f;
	// This clears the targets. The smoothed inputs stay, and run down at their own rates in the
	// following frames.
	ClearRawInput();
	Super::StopMovementImmediately();
}

// ---------------------------------------------------------------------------------------------------------------------
// The frame

void UChaosWheeledVehicleMovementComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	if (UpdatedPrimitive && VehicleSimulationPT)
	{
		PreTickGT(DeltaTime);
	}
}

void UChaosWheeledVehicleMovementComponent::PreTickGT(float DeltaTime)
{
	// This comes first, because the steering scale and the sleep test below use the speed and
	// contacts that it captures.
	UpdateState(DeltaTime);
	if (VehicleSimulationPT)
	{
		VehicleSimulationPT->Inputs = { SteeringInput, ThrottleInput, BrakeInput, HandbrakeInput };
		// The curve is read in km/h, so 1000 cm/s is looked up at 36, and reversing counts like
		// driving forwards. An empty curve gives 1, which leaves the steering unscaled.
		VehicleSimulationPT->SteeringScale = SteeringSetup.SteeringCurve.GetRichCurveConst()->Eval(Chaos::CmSToKmH(FMath::Abs(GetForwardSpeed())), 1.f);
		ProcessSleeping(VehicleSimulationPT->Inputs);
	}
}

void UChaosWheeledVehicleMovementComponent::CaptureState()
{
	VehicleState.VehicleWorldTransform = UpdatedPrimitive->GetComponentTransform();
	VehicleState.VehicleWorldVelocity = Velocity = UpdatedPrimitive->GetPhysicsLinearVelocity();
	// The dot product keeps the sign: the speed is negative when the vehicle rolls backwards.
	VehicleState.ForwardSpeed = static_cast<float>(Velocity | UpdatedPrimitive->GetForwardVector());
	VehicleState.NumWheelsOnGround = 0;
	for (const FWheelStatus& Wheel : WheelStatus)
	{
		// The contacts date from the last FillOutput, so they are those of the latest physics
		// step.
		VehicleState.NumWheelsOnGround += Wheel.bInContact;
	}
	VehicleState.bAllWheelsOnGround = VehicleState.NumWheelsOnGround == WheelStatus.Num();
	VehicleState.bVehicleInAir = !VehicleState.bAllWheelsOnGround;
}

bool UChaosWheeledVehicleMovementComponent::ShouldProcessInputLocally() const
{
	const AController* const Controller = GetController();
	// PVehicleOutput exists only along with the physics state, so without one the replicated
	// inputs are used.
	return PVehicleOutput && Controller && (!bRequiresControllerForInputs || Controller->IsLocalController());
}

void UChaosWheeledVehicleMovementComponent::UpdateState(float DeltaTime)
{
	CaptureState();
	if (!ShouldProcessInputLocally())
	{
		// Replicated inputs were smoothed by the sender, so they skip ProcessRawInput and are not
		// sent on.
		ApplyReplicatedState();
		return;
	}
	// The gear is chosen before the inputs are processed, because CalcThrottleBrakeInput reads the
	// pedals according to the target gear. Throttle selects first gear from neutral or reverse,
	// even while the vehicle still rolls backwards.
	if (RawThrottleInput > 0.f && GetTargetGear() <= 0)
	{
		SetTargetGear(1, true);
	}
	else if (bReverseAsBrake && RawThrottleInput <= 0.f && RawBrakeInput > 0.f && GetTargetGear() >= 0 && GetForwardSpeed() < WrongDirectionThreshold)
	{
		// The brake pedal turns into reverse once the vehicle is slow enough. With a threshold of
		// 100, braking at 500 cm/s only brakes; below 100 the gear becomes -1, and the same pedal
		// then accelerates backwards.
		SetTargetGear(-1, true);
	}
	ProcessRawInput(DeltaTime);
}

void UChaosWheeledVehicleMovementComponent::ProcessRawInput(float DeltaTime)
{
	float Throttle = 0.f, Brake = 0.f;
	CalcThrottleBrakeInput(Throttle, Brake);
	// The previous input is the starting point of the interpolation, so these members carry the
	// smoothing from frame to frame.
	ThrottleInput = ThrottleInputRate.InterpInputValue(DeltaTime, ThrottleInput, Throttle);
	BrakeInput = BrakeInputRate.InterpInputValue(DeltaTime, BrakeInput, Brake);
	SteeringInput = SteeringInputRate.InterpInputValue(DeltaTime, SteeringInput, CalcSteeringInput());
	PitchInput = PitchInputRate.InterpInputValue(DeltaTime, PitchInput, CalcPitchInput());
	RollInput = RollInputRate.InterpInputValue(DeltaTime, RollInput, CalcRollInput());
	YawInput = YawInputRate.InterpInputValue(DeltaTime, YawInput, CalcYawInput());
	HandbrakeInput = HandbrakeInputRate.InterpInputValue(DeltaTime, HandbrakeInput, CalcHandbrakeInput());
	ServerUpdateState(SteeringInput, ThrottleInput, BrakeInput, HandbrakeInput, GetCurrentGear(), RollInput, PitchInput, YawInput);
}

void UChaosWheeledVehicleMovementComponent::CalcThrottleBrakeInput(float& ThrottleOut, float& BrakeOut) const
{
	ThrottleOut = FMath::Max(RawThrottleInput, 0.f);
	BrakeOut = FMath::Max(RawBrakeInput, 0.f);
	if (ThrottleOut == 0.f && BrakeOut == 0.f)
	{
		// With both pedals released, a slow vehicle is held by the full brake, and a faster one is
		// slowed by IdleBrakeInput.
		BrakeOut = FMath::Abs(GetForwardSpeed()) < StopThreshold ? 1.f : IdleBrakeInput;
		return;
	}
	if (!bReverseAsBrake)
	{
		return;
	}
	const bool bReversing = GetTargetGear() < 0;
	if (bReversing)
	{
		// In reverse the pedals change roles: a raw brake of 1 and throttle of 0 become a throttle
		// of 1 and a brake of 0.
		Swap(ThrottleOut, BrakeOut);
	}
	// Throttle against the direction of travel brakes first. In a forward gear at -500 cm/s with a
	// threshold of 100, 500 > 100 gives throttle 0 and brake 1, until the speed is within the
	// threshold. In reverse, the sign is the other way round.
	if (ThrottleOut > 0.f && (bReversing ? GetForwardSpeed() : -GetForwardSpeed()) > WrongDirectionThreshold)
	{
		ThrottleOut = 0.f;
		BrakeOut = 1.f;
	}
}

void UChaosWheeledVehicleMovementComponent::ApplyReplicatedState()
{
	SteeringInput = ReplicatedState.SteeringInput;
	ThrottleInput = ReplicatedState.ThrottleInput;
	BrakeInput = ReplicatedState.BrakeInput;
	PitchInput = ReplicatedState.PitchInput;
	RollInput = ReplicatedState.RollInput;
	YawInput = ReplicatedState.YawInput;
	HandbrakeInput = ReplicatedState.HandbrakeInput;
	// This can run in each frame, because SetTargetGear does nothing if the gear is already the
	// target.
	SetTargetGear(ReplicatedState.TargetGear, true);
}

void UChaosWheeledVehicleMovementComponent::ServerUpdateState_Implementation(float InSteeringInput, float InThrottleInput, float InBrakeInput,
	float InHandbrakeInput, int32 InCurrentGear, float InRollInput, float InPitchInput, float InYawInput)
{
	for (const float Input : { InSteeringInput, InThrottleInput, InBrakeInput, InHandbrakeInput, InRollInput, InPitchInput, InYawInput })
	{
		// A clamp is no reliable filter for NaN, so this check comes before any assignment. One
		// such value rejects the whole update, and the last accepted state stays.
		if (!FMath::IsFinite(Input))
		{
			return;
		}
	}
	ReplicatedState.SteeringInput = FMath::Clamp(InSteeringInput, -1.f, 1.f);
	ReplicatedState.ThrottleInput = FMath::Clamp(InThrottleInput, 0.f, 1.f);
	ReplicatedState.BrakeInput = FMath::Clamp(InBrakeInput, 0.f, 1.f);
	ReplicatedState.HandbrakeInput = FMath::Clamp(InHandbrakeInput, 0.f, 1.f);
	ReplicatedState.RollInput = FMath::Clamp(InRollInput, -1.f, 1.f);
	ReplicatedState.PitchInput = FMath::Clamp(InPitchInput, -1.f, 1.f);
	ReplicatedState.YawInput = FMath::Clamp(InYawInput, -1.f, 1.f);
	// Negative gears are reverse, 0 is neutral. With two reverse and five forward ratios, the
	// range is -2 to 5.
	ReplicatedState.TargetGear = FMath::Clamp(InCurrentGear, -TransmissionSetup.ReverseGearRatios.Num(), TransmissionSetup.ForwardGearRatios.Num());
}

void UChaosWheeledVehicleMovementComponent::ClearRawInput()
{
	RawSteeringInput = RawThrottleInput = RawBrakeInput = RawPitchInput = RawRollInput = RawYawInput = 0.f;
	bRawHandbrakeInput = false;
}

void UChaosWheeledVehicleMovementComponent::SetTargetGear(int32 GearNum, bool bImmediate)
{
	// PVehicleOutput also stands for the simulation here, since both are created and released
	// together.
	if (PVehicleOutput && GearNum != GetTargetGear() && VehicleSimulationPT->PVehicle->HasTransmission())
	{
		VehicleSimulationPT->PVehicle->GetTransmission().SetGear(GearNum, bImmediate);
		// The new gear is published at once instead of after the next step, so that the input
		// processing of the same frame can see it.
		FillOutput();
	}
}

// Throttle wakes the body, while steering and brakes do not. An awake body falls asleep after a
// period of rest. A sleeping one keeps the trace results of its last step, because StepVehicle
// skips it; a blocking hit whose component no longer exists thus shows that the ground has gone.
void UChaosWheeledVehicleMovementComponent::ProcessSleeping(const FControlInputs& ControlInputs)
{
	constexpr float SecondsUntilSleep = 0.5f;
	constexpr double RestingTurnRate = 0.05;
	if (ControlInputs.ThrottleInput > 0.f)
	{
		SetSleeping(false);
	}
	else if (UpdatedPrimitive->RigidBodyIsAwake())
	{
		const bool bAtRest = VehicleState.bAllWheelsOnGround && Velocity.Size() < SleepThreshold
			&& UpdatedPrimitive->GetPhysicsAngularVelocityInRadians().Size() < RestingTurnRate;
		// The rest must be unbroken: one frame of movement starts the count again. With frames of
		// 0.2 s, the third resting frame reaches 0.6 s and puts the body to sleep.
		SecondsAtRest = bAtRest ? SecondsAtRest + GetWorld()->GetDeltaSeconds() : 0.f;
		if (SecondsAtRest > SecondsUntilSleep)
		{
			SetSleeping(true);
		}
	}
	else if (VehicleSimulationPT->WheelState.TraceResult.ContainsByPredicate([](const FHitResult& Hit) { return Hit.bBlockingHit && !Hit.GetComponent(); }))
	{
		// What a wheel stood on is gone. The physics notices that only if the body could collide with it, too.
		SetSleeping(false);
	}
}

void UChaosWheeledVehicleMovementComponent::SetSleeping(bool bEnableSleep)
{
	// Either change restarts the count, so a body that was just woken stays awake for the full
	// period.
	SecondsAtRest = 0.f;
	if (UpdatedPrimitive)
	{
		bEnableSleep ? UpdatedPrimitive->PutRigidBodyToSleep() : UpdatedPrimitive->WakeRigidBody();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The step

void UChaosWheeledVehicleMovementComponent::StepVehicle(FPhysicsScene* Scene, float DeltaTime)
{
	const int32 Body = UpdatedPrimitive && IsActive() ? FPhysicsScene::GetBodyOf(*UpdatedPrimitive) : INDEX_NONE;
	FRigidBodySimulation* const Bodies = Scene->FindSimulationOf(Body);
	// A sleeping body is not simulated, and the outputs keep the values of its last step.
	if (Bodies && Bodies->IsAwake(Body))
	{
		VehicleSimulationPT->Step(*Bodies, Body, Scene->Spatial.GetTransform(Body), DeltaTime);
		FillOutput();
	}
}

// Runs after each simulated step and after a gear change, which may come before the first step.
// The trace results therefore need an entry for each wheel from the start.
void UChaosWheeledVehicleMovementComponent::FillOutput()
{
	const Chaos::FSimpleWheeledVehicle& Vehicle = *VehicleSimulationPT->PVehicle;
	// SetupVehicle adds engine and transmission together, so the one check covers both.
	if (Vehicle.HasEngine())
	{
		PVehicleOutput->EngineRPM = Vehicle.GetEngine().GetEngineRPM();
		PVehicleOutput->CurrentGear = Vehicle.GetTransmission().GetCurrentGear();
		PVehicleOutput->TargetGear = Vehicle.GetTransmission().GetTargetGear();
	}
	for (int32 Index = 0; Index < Wheels.Num(); ++Index)
	{
		const Chaos::FSimpleWheelSim& Wheel = Vehicle.Wheels[Index];
		const FHitResult& Hit = VehicleSimulationPT->WheelState.TraceResult[Index];
		PVehicleOutput->Wheels[Index] = { Wheel.bInContact, Wheel.SlipMagnitude, Wheel.SkidMagnitude };
		// CaptureState counts these contacts in the next tick.
		WheelStatus[Index] = { Wheel.bInContact, Hit.ImpactPoint, Hit.PhysMaterial };
		Wheels[Index]->TireLoad = Wheel.Load;
	}
}
