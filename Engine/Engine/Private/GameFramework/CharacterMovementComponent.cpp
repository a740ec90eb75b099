/*
 * Simulates how a character moves: each tick turns input into an acceleration and chooses by
 * network role who carries out the move. A move goes through MoveWithInput and PerformMovement,
 * which follow the base, settle crouching, apply pending launches and impulses, run the physics of
 * the current mode and finally turn the character. These steps share Velocity, Acceleration and
 * MovementMode, so their order matters. Callbacks during a move may destroy the character, which
 * is why HasValidData is asked again after such steps.
 */
#include "GameFramework/CharacterMovementComponent.h"

#include "Components/CapsuleComponent.h"
#include "Engine/World.h"
#include "GameFramework/Character.h"
#include "GameFramework/Controller.h"
#include "GameFramework/PhysicsVolume.h"
#include "WorldBounds.h"

UCharacterMovementComponent::UCharacterMovementComponent()
{
	NavAgentProps.bCanJump = true;
	NavAgentProps.bCanWalk = true;
	NavAgentProps.bCanSwim = true;
}

void UCharacterMovementComponent::SetUpdatedComponent(USceneComponent* NewUpdatedComponent)
{
	// The base class sets PawnOwner, so it has to run first. For a pawn that is no character the
	// cast gives null, and HasValidData is then false.
	Super::SetUpdatedComponent(NewUpdatedComponent);
	CharacterOwner = Cast<ACharacter>(PawnOwner);
}

void UCharacterMovementComponent::BeginDestroy()
{
	ResetPredictionData_Client();
	Super::BeginDestroy();
}

bool UCharacterMovementComponent::HasValidData() const { return UpdatedPrimitive && IsValid(CharacterOwner); }

FVector UCharacterMovementComponent::GetActorFeetLocation() const
{
	return HasValidData() ? UpdatedComponent->GetComponentLocation() - FVector(0.0, 0.0, CharacterOwner->GetSimpleCollisionHalfHeight()) : FVector::ZeroVector;
}

// ---------------------------------------------------------------------------------------------------------------------
// Moves

void UCharacterMovementComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	// Consumed before any return, so that input does not pile up over ticks that do not move.
	const FVector Input = ConsumeInputVector();
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	// May destroy a character that has left the world, so the data is checked after it.
	CheckStillInWorld();
	if (!HasValidData() || DeltaTime < MIN_TICK_TIME)
	{
		return;
	}

	// The input is limited to a length of 1, so that a diagonal input of (1, 1, 0) does not
	// accelerate 1.41 times as much.
	const FVector InputAcceleration = ConstrainInputAcceleration(Input).GetClampedToMaxSize(1.0) * GetMaxAcceleration();
	if (CharacterOwner->GetLocalRole() == ROLE_SimulatedProxy)
	{
		SimulatedTick(DeltaTime);
	}
	else if (!CharacterOwner->HasAuthority())
	{
		if (CharacterOwner->IsLocallyControlled())
		{
			// Corrections from the server are worked in first, so that the new move starts from
			// the corrected state.
			ClientUpdatePositionAfterServerUpdate();
			ReplicateMoveToServer(DeltaTime, InputAcceleration);
		}
	}
	else if (CharacterOwner->IsLocallyControlled() || (!CharacterOwner->Controller && bRunPhysicsWithNoController))
	{
		MoveWithInput(DeltaTime, InputAcceleration);
	}
	else if (CharacterOwner->Controller)
	{
		// The moves of a remotely controlled character arrive through ServerMove, so its local
		// input is not used here.
		ServerTickRemoteCharacter(DeltaTime);
	}
}

void UCharacterMovementComponent::CheckStillInWorld()
{
	if (HasValidData())
	{
		WorldBounds::CheckStillInWorld(*CharacterOwner);
	}
}

FVector UCharacterMovementComponent::ConstrainInputAcceleration(const FVector& InputAcceleration) const
{
	// Drops the vertical part without stretching the rest. On the ground, an input of (0.6, 0,
	// -0.8) becomes (0.6, 0, 0). When swimming or flying it stays whole.
	if (InputAcceleration.Z != 0.0 && (IsMovingOnGround() || IsFalling()))
	{
		return FVector(InputAcceleration.X, InputAcceleration.Y, 0.0);
	}
	return InputAcceleration;
}

void UCharacterMovementComponent::MoveWithInput(float DeltaTime, const FVector& InputAcceleration)
{
	const float Limit = GetMaxAcceleration();
	// Constrained and limited here as well, so that the rules hold for callers that do not pass
	// fresh input.
	Acceleration = ConstrainInputAcceleration(InputAcceleration).GetClampedToMaxSize(Limit);
	// An acceleration is rounded for the network, which must not take anything from a full input.
	AnalogInputModifier = Limit > 0.f ? float(Acceleration.Size()) / Limit : 0.f;
	// A share of 0.9995 counts as a full input, while 0.5 remains and halves the top speed in
	// CalcVelocity.
	AnalogInputModifier = AnalogInputModifier > 0.999f ? 1.f : AnalogInputModifier;

	// The jump input is read before the move and cleared after it. The other way round, a press
	// with no hold time would be gone before it could cause a jump.
	CharacterOwner->CheckJumpInput(DeltaTime);
	PerformMovement(DeltaTime);
	if (HasValidData())
	{
		CharacterOwner->ClearJumpInput(DeltaTime);
	}
}

void UCharacterMovementComponent::PerformMovement(float DeltaTime)
{
	// A character that is attached to something, such as a seat, is moved by that.
	if (!HasValidData() || MovementMode == MOVE_None || UpdatedComponent->GetAttachParent())
	{
		// Otherwise, pushes would collect while the character cannot move and act all at once when
		// it is released.
		ClearAccumulatedForces();
		return;
	}

	// Comes before OldLocation is taken, so that being carried by the base does not count as the
	// character's own movement.
	UpdateBasedMovement(DeltaTime);
	const FVector OldLocation = UpdatedComponent->GetComponentLocation();
	const FVector OldVelocity = Velocity;
	// Crouching changes the capsule and the top speed, so it is settled before the physics runs.
	UpdateCrouchState();
	// May switch the mode to falling, so it has to come before StartNewPhysics selects by mode.
	ApplyPendingVelocityChanges(DeltaTime);
	StartNewPhysics(DeltaTime, 0);
	if (HasValidData())
	{
		PhysicsRotation(DeltaTime);
		OnMovementUpdated(DeltaTime, OldLocation, OldVelocity);
		UpdateComponentVelocity();
	}
}

void UCharacterMovementComponent::StartNewPhysics(float DeltaTime, int32 Iterations)
{
	// The iteration limit ends a chain of modes that pass on their remaining time with a growing
	// count. Time that is left then is dropped.
	if (DeltaTime < MIN_TICK_TIME || Iterations >= MaxSimulationIterations || !HasValidData())
	{
		return;
	}
	switch (MovementMode)
	{
	case MOVE_Walking:
	case MOVE_NavWalking: PhysWalking(DeltaTime, Iterations); break;
	case MOVE_Falling: PhysFalling(DeltaTime, Iterations); break;
	case MOVE_Swimming: PhysSwimming(DeltaTime, Iterations); break;
	case MOVE_Flying: PhysFlying(DeltaTime, Iterations); break;
	case MOVE_Custom: PhysCustom(DeltaTime, Iterations); break;
	default: break;
	}
}

float UCharacterMovementComponent::GetSimulationTimeStep(float RemainingTime, int32 Iterations) const
{
	const bool bIsSplit = RemainingTime > MaxSimulationTimeStep && Iterations < MaxSimulationIterations;
	// Halving avoids a tiny last step. With a maximum of 0.05, a remaining 0.06 is split into 0.03
	// and 0.03 and not into 0.05 and 0.01. Once the iterations are used up, the rest is taken as
	// one step.
	return FMath::Max(bIsSplit ? FMath::Min(MaxSimulationTimeStep, RemainingTime * 0.5f) : RemainingTime, MIN_TICK_TIME);
}

void UCharacterMovementComponent::HandleImpact(const FHitResult& Hit, float TimeSlice, const FVector& MoveDelta)
{
	if (CharacterOwner)
	{
		CharacterOwner->MoveBlockedBy(Hit);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Modes

void UCharacterMovementComponent::SetMovementMode(EMovementMode NewMovementMode, uint8 NewCustomMode)
{
	const EMovementMode PreviousMode = MovementMode;
	const uint8 PreviousCustomMode = CustomMovementMode;
	MovementMode = NewMovementMode;
	// Cleared for the built-in modes, so that a leftover number is not taken for a change of mode.
	CustomMovementMode = NewMovementMode == MOVE_Custom ? NewCustomMode : 0;
	if ((MovementMode != PreviousMode || CustomMovementMode != PreviousCustomMode) && HasValidData())
	{
		OnMovementModeChanged(PreviousMode, PreviousCustomMode);
	}
}

void UCharacterMovementComponent::OnMovementModeChanged(EMovementMode PreviousMovementMode, uint8 PreviousCustomMode)
{
	if (IsMovingOnGround())
	{
		// Walking follows the floor, so a falling speed must not remain in the velocity.
		Velocity.Z = 0.0;
		RefreshFloor();
	}
	else
	{
		if (IsFalling())
		{
			// Has to be read before SetBase(nullptr) below. The speed of the base becomes the
			// character's own: one that runs at 300 along a platform moving at 1000 leaves it at
			// 1300.
			const UPrimitiveComponent* const Base = GetMovementBase();
			Velocity += Base ? Base->GetComponentVelocity() : FVector::ZeroVector;
			CharacterOwner->Falling();
		}
		CurrentFloor.Clear();
		CharacterOwner->SetBase(nullptr);
	}
	if (MovementMode == MOVE_None)
	{
		StopMovementImmediately();
		CharacterOwner->ResetJumpState();
	}
	// Comes last, so that listeners find velocity, floor and base already settled.
	CharacterOwner->OnMovementModeChanged(PreviousMovementMode, PreviousCustomMode);
}

void UCharacterMovementComponent::SetDefaultMovementMode()
{
	if (CanEverSwim() && IsInWater())
	{
		SetMovementMode(DefaultWaterMovementMode);
		return;
	}
	FFindFloorResult Floor;
	if (HasValidData())
	{
		// Without valid data the floor stays unwalkable, so walking turns into falling below.
		FindFloor(UpdatedComponent->GetComponentLocation(), Floor, false);
	}
	// Walking needs a floor under the character. Other default modes are used as they are.
	SetMovementMode(DefaultLandMovementMode == MOVE_Walking && !Floor.IsWalkableFloor() ? MOVE_Falling : DefaultLandMovementMode.GetValue());
}

void UCharacterMovementComponent::PhysicsVolumeChanged(APhysicsVolume* NewVolume)
{
	// Simulated proxies get their mode from the server through ReplicatedMovementMode.
	if (!HasValidData() || MovementMode == MOVE_None || CharacterOwner->GetLocalRole() == ROLE_SimulatedProxy)
	{
		return;
	}
	const bool bIsInWater = NewVolume && NewVolume->bWaterVolume;
	// A flying character goes on flying when it enters water.
	if (bIsInWater && CanEverSwim() && !IsFlying())
	{
		SetMovementMode(MOVE_Swimming);
	}
	else if (!bIsInWater && IsSwimming())
	{
		SetMovementMode(MOVE_Falling);
	}
}

void UCharacterMovementComponent::OnTeleported()
{
	bJustTeleported = true;
	if (HasValidData() && IsMovingOnGround())
	{
		CharacterOwner->SetBase(nullptr); // Otherwise, the velocity of the old base would be added when the character falls at the new location.
		StayOnFloor();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Velocity

float UCharacterMovementComponent::GetMaxSpeed() const
{
	switch (MovementMode)
	{
	case MOVE_Walking:
	case MOVE_NavWalking: return IsCrouching() ? MaxWalkSpeedCrouched : MaxWalkSpeed;
	// The crouched speed applies on the ground. A crouched character in the air still has the full
	// walking speed as its limit.
	case MOVE_Falling: return MaxWalkSpeed;
	case MOVE_Swimming: return MaxSwimSpeed;
	case MOVE_Flying: return MaxFlySpeed;
	case MOVE_Custom: return MaxCustomMovementSpeed;
	default: return 0.f;
	}
}

float UCharacterMovementComponent::GetMaxBrakingDeceleration() const
{
	switch (MovementMode)
	{
	case MOVE_Walking:
	case MOVE_NavWalking: return BrakingDecelerationWalking;
	case MOVE_Falling: return BrakingDecelerationFalling;
	case MOVE_Swimming: return BrakingDecelerationSwimming;
	case MOVE_Flying: return BrakingDecelerationFlying;
	// This includes custom modes, which brake by friction alone unless they pass a deceleration of
	// their own to CalcVelocity.
	default: return 0.f;
	}
}

void UCharacterMovementComponent::CalcVelocity(float DeltaTime, float Friction, bool bFluid, float BrakingDeceleration)
{
	if (DeltaTime < MIN_TICK_TIME)
	{
		return;
	}
	// The share of the velocity that friction changes in this step. Without the limit, a friction
	// of 8 over 0.2 seconds would give 1.6 and overshoot the target.
	const double FrictionShare = FMath::Clamp(Friction * DeltaTime, 0.f, 1.f);
	// A partly tilted stick lowers the top speed too: with a modifier of 0.5, a maximum of 600
	// becomes 300.
	const float MaxSpeed = GetMaxSpeed() * AnalogInputModifier;
	const bool bAccelerates = !Acceleration.IsZero();

	if (!bAccelerates)
	{
		ApplyVelocityBraking(DeltaTime, Friction, BrakingDeceleration);
	}
	else if (IsExceedingMaxSpeed(MaxSpeed))
	{
		// Braking only reduces the speed to the one that the input gives.
		const FVector Direction = Velocity.GetSafeNormal();
		ApplyVelocityBraking(DeltaTime, Friction, BrakingDeceleration);
		// If braking from 620 overshoots to 580 while the input still points forward, the speed is
		// set back to the maximum of 600.
		if ((Acceleration | Direction) > 0.0 && Velocity.Size() < MaxSpeed)
		{
			Velocity = Direction * MaxSpeed;
		}
	}
	else
	{
		// Friction is the grip with which the character turns its velocity towards the input.
		Velocity += (Acceleration.GetSafeNormal() * Velocity.Size() - Velocity) * FrictionShare;
	}

	// A fluid slows the character even while it accelerates, in addition to the steering above.
	if (bFluid)
	{
		Velocity *= 1.0 - FrictionShare;
	}
	if (bAccelerates)
	{
		// Above the maximum, the limit is the current speed: at 800 with a maximum of 600, input
		// can change the direction but not go beyond 800. Braking brings the speed down.
		Velocity = (Velocity + Acceleration * DeltaTime).GetClampedToMaxSize(IsExceedingMaxSpeed(MaxSpeed) ? Velocity.Size() : MaxSpeed);
	}
}

void UCharacterMovementComponent::ApplyVelocityBraking(float DeltaTime, float Friction, float BrakingDeceleration)
{
	constexpr double StopSpeed = 0.01;
	// The exact solution of v' = -Drag * v - Deceleration, so that the frame rate does not change how quickly the character stops.
	const double Drag = FMath::Max(Friction * BrakingFrictionFactor, 0.f);
	const double Deceleration = FMath::Max(BrakingDeceleration, 0.f);
	const double Speed = Velocity.Size();
	// With a speed of 600, a drag of 16 and a deceleration of 2048, 0.1 seconds give 728 *
	// exp(-1.6) - 128, or about 19. Very small drags use the linear form, as the other would
	// divide by almost zero. For 0.1 seconds without drag that gives 395.2.
	const double NewSpeed = Drag > UE_KINDA_SMALL_NUMBER ? (Speed + Deceleration / Drag) * FMath::Exp(-Drag * DeltaTime) - Deceleration / Drag
														 : Speed - Deceleration * DeltaTime;
	// The result can be negative when the character would stop within the step. It then stands
	// still instead of moving backwards. Speed is not zero in the division, since NewSpeed does
	// not exceed it.
	Velocity = NewSpeed > StopSpeed ? Velocity * (NewSpeed / Speed) : FVector::ZeroVector;
}

void UCharacterMovementComponent::StopMovementImmediately()
{
	Super::StopMovementImmediately();
	Acceleration = FVector::ZeroVector;
	// Pushes that are still waiting must go too, or the next move would set the character in
	// motion again.
	ClearAccumulatedForces();
}

void UCharacterMovementComponent::Launch(const FVector& LaunchVel)
{
	if (MovementMode != MOVE_None && IsActive())
	{
		// A later launch before the next move replaces this one, whereas impulses and forces add
		// up. A launch of zero counts as none.
		PendingLaunchVelocity = LaunchVel;
	}
}

void UCharacterMovementComponent::AddImpulse(FVector Impulse, bool bVelocityChange)
{
	if (MovementMode != MOVE_None && IsActive() && (bVelocityChange || Mass > UE_SMALL_NUMBER))
	{
		PendingImpulseToApply += bVelocityChange ? Impulse : Impulse / Mass;
	}
}

void UCharacterMovementComponent::AddForce(FVector Force)
{
	if (MovementMode != MOVE_None && IsActive() && Mass > UE_SMALL_NUMBER)
	{
		// Stored as an acceleration. It is multiplied by the time step when it is applied, unlike
		// an impulse.
		PendingForceToApply += Force / Mass;
	}
}

void UCharacterMovementComponent::ClearAccumulatedForces()
{
	PendingForceToApply = FVector::ZeroVector;
	PendingLaunchVelocity = FVector::ZeroVector;
	PendingImpulseToApply = FVector::ZeroVector;
}

void UCharacterMovementComponent::ApplyPendingVelocityChanges(float DeltaTime)
{
	const FVector LaunchVelocity = PendingLaunchVelocity;
	const FVector Impulse = PendingImpulseToApply + PendingForceToApply * DeltaTime;
	// Cleared before the mode changes below, so that a push added by a listener of that change is
	// kept for the next move.
	ClearAccumulatedForces();
	if (!LaunchVelocity.IsZero())
	{
		// The launch replaces the velocity, and the impulses are then added to the result.
		Velocity = LaunchVelocity;
	}
	Velocity += Impulse;
	// On the ground, an upward push has to start a fall, because walking would not lift the
	// character off the floor.
	if (!LaunchVelocity.IsZero() || (IsMovingOnGround() && Impulse.Z > 0.0))
	{
		SetMovementMode(MOVE_Falling);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Turning

FRotator UCharacterMovementComponent::ComputeOrientToMovementRotation(const FRotator& CurrentRotation, float DeltaTime, FRotator& DeltaRotation) const
{
	// Without horizontal acceleration there is no direction to face, so the character keeps its
	// rotation instead of turning to yaw 0.
	return Acceleration.SizeSquared2D() < UE_KINDA_SMALL_NUMBER ? CurrentRotation : Acceleration.Rotation();
}

void UCharacterMovementComponent::PhysicsRotation(float DeltaTime)
{
	const AController* const Controller = CharacterOwner->Controller;
	if (!bOrientRotationToMovement && !(bUseControllerDesiredRotation && Controller))
	{
		return;
	}
	FRotator Rotation = UpdatedComponent->GetComponentRotation();
	// A negative rate means no limit, as 360 degrees allow any turn in one step.
	const auto GetMaxTurn = [DeltaTime](double Rate) { return Rate < 0.0 ? 360.0 : Rate * DeltaTime; };
	FRotator MaxTurn(GetMaxTurn(RotationRate.Pitch), GetMaxTurn(RotationRate.Yaw), GetMaxTurn(RotationRate.Roll));
	// Facing the movement wins if both options are set. Otherwise the check above has made sure
	// that there is a controller. MaxTurn is passed by reference, so an override can change the
	// limits used below.
	const FRotator Desired = bOrientRotationToMovement ? ComputeOrientToMovementRotation(Rotation, DeltaTime, MaxTurn) : Controller->GetDesiredRotation();
	// Normalizing picks the shorter way round. From 170 to -170 the difference of -340 becomes 20,
	// and a limit of 6 gives 176.
	Rotation.Yaw += FMath::Clamp(FRotator::NormalizeAxis(Desired.Yaw - Rotation.Yaw), -MaxTurn.Yaw, MaxTurn.Yaw);
	if (!ShouldRemainVertical())
	{
		Rotation.Pitch += FMath::Clamp(FRotator::NormalizeAxis(Desired.Pitch - Rotation.Pitch), -MaxTurn.Pitch, MaxTurn.Pitch);
		Rotation.Roll += FMath::Clamp(FRotator::NormalizeAxis(Desired.Roll - Rotation.Roll), -MaxTurn.Roll, MaxTurn.Roll);
	}
	MoveUpdatedComponent(FVector::ZeroVector, Rotation, false);
}

// ---------------------------------------------------------------------------------------------------------------------
// Crouching

bool UCharacterMovementComponent::IsCrouching() const { return CharacterOwner && CharacterOwner->bIsCrouched; }

bool UCharacterMovementComponent::CanCrouchInCurrentState() const { return CanEverCrouch() && (IsMovingOnGround() || IsFalling()); }

void UCharacterMovementComponent::UpdateCrouchState()
{
	// Compares the wish with the state in every move. So a character whose way up is blocked tries
	// again, and one that starts to swim stands up.
	const bool bShouldCrouch = bWantsToCrouch && CanCrouchInCurrentState();
	if (bShouldCrouch && !IsCrouching())
	{
		Crouch();
	}
	else if (!bShouldCrouch && IsCrouching())
	{
		UnCrouch();
	}
}

static float GetStandingHalfHeight(const ACharacter& Character)
{
	// Taken from the class defaults, because the character's own capsule may be crouched at the
	// moment.
	return GetDefault<ACharacter>(Character.GetClass())->GetCapsuleComponent()->GetUnscaledCapsuleHalfHeight();
}

void UCharacterMovementComponent::SetCapsuleHalfHeight(float UnscaledHalfHeight, double CentreOffsetZ)
{
	UCapsuleComponent* const Capsule = CharacterOwner->GetCapsuleComponent();
	// The overlaps are not updated here but at the end, when both size and place are final.
	// Otherwise the half-finished state could begin or end overlaps.
	Capsule->SetCapsuleHalfHeight(UnscaledHalfHeight, false);
	if (CharacterOwner->GetLocalRole() != ROLE_SimulatedProxy)
	{
		Capsule->MoveComponent(FVector(0.0, 0.0, CentreOffsetZ), Capsule->GetComponentQuat(), false, nullptr, MOVECOMP_NoFlags, ETeleportType::TeleportPhysics);
	}
	else if (CharacterOwner->HasActorBegunPlay())
	{
		// The server's update moves the centre, sooner or later than this. The mesh stays in place through both.
		GetPredictionData_Client_Character()->MeshTranslationOffset.Z += CentreOffsetZ;
	}
	Capsule->UpdateOverlaps();
}

void UCharacterMovementComponent::Crouch(bool bClientSimulation)
{
	if (!HasValidData() || (!bClientSimulation && !CanCrouchInCurrentState()))
	{
		return;
	}
	const UCapsuleComponent* const Capsule = CharacterOwner->GetCapsuleComponent();
	const float Scale = Capsule->GetShapeScale();
	// A capsule cannot be lower than its round ends, so the radius is the least half height.
	const float HalfHeight = FMath::Max(CrouchedHalfHeight, Capsule->GetUnscaledCapsuleRadius());

	// On the ground the feet stay in place, and in the air the centre does.
	CharacterOwner->bIsCrouched = true;
	// When the half height goes from 88 to 60 at scale 1, the centre sinks by 28. With the centre
	// at 100, the feet are at 12 before and after.
	SetCapsuleHalfHeight(HalfHeight, IsMovingOnGround() ? (HalfHeight - Capsule->GetUnscaledCapsuleHalfHeight()) * Scale : 0.0);

	// Measured from the standing height and not from the current one, so the mesh is raised
	// correctly even if the capsule is already low.
	const float Adjust = GetStandingHalfHeight(*CharacterOwner) - HalfHeight;
	CharacterOwner->OnStartCrouch(Adjust, Adjust * Scale);
}

void UCharacterMovementComponent::UnCrouch(bool bClientSimulation)
{
	if (!HasValidData())
	{
		return;
	}
	const UCapsuleComponent* const Capsule = CharacterOwner->GetCapsuleComponent();
	const float HalfHeight = GetStandingHalfHeight(*CharacterOwner);
	const float Adjust = HalfHeight - Capsule->GetUnscaledCapsuleHalfHeight();
	const double Growth = Adjust * Capsule->GetShapeScale();

	// Measures the room above and below the crouched capsule. Together they must take twice the growth of the half height.
	const auto MeasureRoom = [&](double Direction)
	{
		constexpr double Gap = 0.1;
		FHitResult Hit;
		const FVector Start = Capsule->GetComponentLocation();
		// The sweep goes a little further than needed, and the gap is taken off a hit again, so
		// the grown capsule keeps a small distance. With a Growth of 28 the reach is 56.1, and a
		// hit after 40 leaves 39.9.
		const double Reach = 2.0 * Growth + Gap;
		SweepLikeUpdatedComponent(Hit, Start, Start + FVector(0.0, 0.0, Direction * Reach), Capsule->GetCollisionShape());
		return Hit.bBlockingHit ? FMath::Max(Hit.Time * Reach - Gap, 0.0) : 2.0 * Growth;
	};
	double CentreOffset = IsMovingOnGround() ? Growth : 0.0;
	if (!bClientSimulation)
	{
		const double Above = MeasureRoom(1.0);
		// The feet already stand on the floor, so all of the room has to be above.
		const double Below = IsMovingOnGround() ? 0.0 : MeasureRoom(-1.0);
		if (Above + Below < 2.0 * Growth)
		{
			// The character stays crouched. As the wish is unchanged, UpdateCrouchState tries
			// again in the next move.
			return;
		}
		// Shifts the centre as little as possible. With a Growth of 28 and 56 free above, 10 below
		// lifts it by 18. With 10 above and 56 below, it sinks by 18. On the ground, Below is 0
		// and it rises by the full 28.
		CentreOffset = FMath::Min(FMath::Max(Growth - Below, 0.0), Above - Growth);
	}

	// Set before OnEndCrouch, which chooses the eye height by this flag.
	CharacterOwner->bIsCrouched = false;
	SetCapsuleHalfHeight(HalfHeight, CentreOffset);
	CharacterOwner->OnEndCrouch(Adjust, float(Growth));
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(CharacterMovementComponent)
