// How a character moves without a floor: jumping, falling, landing, swimming and flying.

#include "Components/BrushComponent.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PhysicsVolume.h"

// ---------------------------------------------------------------------------------------------------------------------
// Jumping and falling

bool UCharacterMovementComponent::CanAttemptJump() const { return IsJumpAllowed() && (IsMovingOnGround() || IsFalling()); }

bool UCharacterMovementComponent::DoJump(bool bReplayingMoves)
{
	if (!CharacterOwner || !CharacterOwner->CanJump() || (bConstrainToPlane && FMath::Abs(PlaneConstraintNormal.Z) == 1.0))
	{
		return false;
	}
	Velocity.Z = FMath::Max<double>(Velocity.Z, GetMaxJumpZVelocity());
	SetMovementMode(MOVE_Falling);
	return true;
}

FVector UCharacterMovementComponent::NewFallVelocity(const FVector& InitialVelocity, const FVector& Gravity, float DeltaTime) const
{
	const FVector Result = InitialVelocity + Gravity * DeltaTime;
	const FVector Down = Gravity.GetSafeNormal();
	return Result - Down * FMath::Max((Result | Down) - FMath::Abs(GetPhysicsVolume()->TerminalVelocity), 0.0);
}

float UCharacterMovementComponent::BoostAirControl(float DeltaTime, float TickAirControl, const FVector& FallAcceleration)
{
	const bool bIsBoosted = AirControlBoostMultiplier > 0.f && Velocity.Size2D() < AirControlBoostVelocityThreshold;
	return bIsBoosted ? FMath::Min(TickAirControl * AirControlBoostMultiplier, 1.f) : TickAirControl;
}

void UCharacterMovementComponent::PhysFalling(float DeltaTime, int32 Iterations)
{
	float RemainingTime = DeltaTime;
	while (RemainingTime >= MIN_TICK_TIME && Iterations < MaxSimulationIterations && IsFalling() && HasValidData())
	{
		const float Step = GetSimulationTimeStep(RemainingTime, ++Iterations);
		RemainingTime -= Step;
		bJustTeleported = false;

		const FVector OldVelocity = Velocity;
		const FVector Input(Acceleration.X, Acceleration.Y, 0.0);
		{
			const TGuardValue<FVector> AirAcceleration(Acceleration, Input * BoostAirControl(Step, AirControl, Input));
			Velocity.Z = 0.0;
			CalcVelocity(Step, FallingLateralFriction, false, GetMaxBrakingDeceleration());
			Velocity.Z = OldVelocity.Z;
		}
		Velocity = NewFallVelocity(Velocity, FVector(0.0, 0.0, GetGravityZ()), Step);

		FHitResult Hit;
		if (MoveThroughAir((OldVelocity + Velocity) * (0.5 * Step), Hit))
		{
			Velocity.Z = FMath::Lerp(OldVelocity.Z, Velocity.Z, double(Hit.Time));
			ProcessLanded(Hit, Step * (1.f - Hit.Time), Iterations);
		}
		else if (HasValidData() && IsFalling() && Velocity.Z < 0.0 && IsInWater())
		{
			// If the fall begins in the water, as from a ladder, the character never crosses the surface. So the volume is checked here.
			PhysicsVolumeChanged(GetPhysicsVolume());
		}
	}
	StartNewPhysics(RemainingTime, Iterations);
}

bool UCharacterMovementComponent::MoveThroughAir(FVector Delta, FHitResult& OutHit)
{
	constexpr int32 MaxSurfaces = 3;
	constexpr double JumpOffSpeed = 100.0;
	FVector PreviousNormal = FVector::ZeroVector;
	float Moved = 0.f;
	for (int32 Surface = 0; Surface < MaxSurfaces && !Delta.IsNearlyZero(); ++Surface)
	{
		SafeMoveUpdatedComponent(Delta, UpdatedComponent->GetComponentQuat(), true, OutHit);
		if (!OutHit.bBlockingHit || !HasValidData() || !IsFalling())
		{
			return false;
		}
		if (OutHit.bStartPenetrating)
		{
			Velocity = FVector::ZeroVector; // The capsule is stuck, and must not gather speed for the moment when it gets free.
			return false;
		}
		Moved += (1.f - Moved) * OutHit.Time;
		if (IsValidLandingSpot(UpdatedComponent->GetComponentLocation(), OutHit))
		{
			OutHit.Time = Moved;
			return true;
		}

		HandleImpact(OutHit, 0.f, Delta);
		const FVector Rest = Delta * (1.f - OutHit.Time);
		Delta = ComputeSlideVector(Rest, 1.f, OutHit.Normal, OutHit);
		if ((Velocity | OutHit.Normal) < 0.0)
		{
			Velocity = ComputeSlideVector(Velocity, 1.f, OutHit.Normal, OutHit);
		}
		if ((Delta | PreviousNormal) < -UE_KINDA_SMALL_NUMBER)
		{
			const FVector Crease = (PreviousNormal ^ OutHit.Normal).GetSafeNormal();
			Delta = Rest.ProjectOnToNormal(Crease);
			Velocity = Velocity.ProjectOnToNormal(Crease);
		}
		PreviousNormal = OutHit.Normal;

		// The character has landed on a pawn that it must not stand on. The top of the pawn is too flat to slide off, so the character is pushed away.
		if (OutHit.Normal.Z >= GetWalkableFloorZ() && Cast<APawn>(OutHit.GetActor()) && Velocity.Size2D() < JumpOffSpeed)
		{
			const FVector Away = OutHit.Normal.GetSafeNormal2D();
			Velocity += (Away.IsZero() ? UpdatedComponent->GetForwardVector() : Away) * JumpOffSpeed;
		}
	}
	return false;
}

FVector UCharacterMovementComponent::ComputeSlideVector(const FVector& Delta, const float Time, const FVector& Normal, const FHitResult& Hit) const
{
	const FVector Slide = Super::ComputeSlideVector(Delta, Time, Normal, Hit);
	if (!IsFalling() || Normal.Z <= 0.0 || Slide.Z <= FMath::Max(Delta.Z * Time, 0.0))
	{
		return Slide;
	}
	// A steep slope must not turn horizontal speed into height, or it could be climbed by jumping at it.
	const FVector AlongWall = FVector::VectorPlaneProject(Delta, Normal.GetSafeNormal2D()) * Time;
	return (AlongWall | Normal) < 0.0 ? FVector::VectorPlaneProject(AlongWall, Normal) : AlongWall;
}

bool UCharacterMovementComponent::IsValidLandingSpot(const FVector& CapsuleLocation, const FHitResult& Hit) const
{
	// An edge that only grazes the side of the capsule gives no hold, and a rising character passes it.
	constexpr double MinContactNormalZ = 0.1;
	if (!Hit.IsValidBlockingHit() || Hit.Normal.Z < MinContactNormalZ || (Velocity.Z > 0.0 && Hit.Normal.Z < GetWalkableFloorZ()))
	{
		return false;
	}
	FFindFloorResult Floor;
	FindFloor(CapsuleLocation, Floor, false);
	// A capsule that reaches into something finds no floor. It lands all the same, because only a walking character is pushed out.
	return Floor.HitResult.bStartPenetrating || (Floor.IsWalkableFloor() && Floor.FloorDist <= 2.f * MAX_FLOOR_DIST);
}

void UCharacterMovementComponent::ProcessLanded(const FHitResult& Hit, float RemainingTime, int32 Iterations)
{
	if (CharacterOwner->ShouldNotifyLanded(Hit))
	{
		CharacterOwner->Landed(Hit);
	}
	if (HasValidData() && IsFalling())
	{
		SetPostLandedPhysics(Hit);
	}
	if (HasValidData() && IsMovingOnGround())
	{
		// The input has acted on the velocity for the whole step already, so the rest of the step only moves.
		StepWalking(FMath::Max(RemainingTime, MIN_TICK_TIME));
	}
	else
	{
		StartNewPhysics(RemainingTime, Iterations);
	}
}

void UCharacterMovementComponent::SetPostLandedPhysics(const FHitResult& Hit) { SetMovementMode(CanEverSwim() && IsInWater() ? MOVE_Swimming : MOVE_Walking); }

// ---------------------------------------------------------------------------------------------------------------------
// Swimming and flying

FHitResult UCharacterMovementComponent::MoveFreely(float DeltaTime)
{
	bJustTeleported = false;
	const EMovementMode Mode = MovementMode;
	const FVector OldLocation = UpdatedComponent->GetComponentLocation();
	const FVector Delta = Velocity * DeltaTime;
	FHitResult Hit;
	SafeMoveUpdatedComponent(Delta, UpdatedComponent->GetComponentQuat(), true, Hit);
	if (Hit.bBlockingHit && HasValidData())
	{
		HandleImpact(Hit, DeltaTime, Delta);
		FHitResult SlideHit = Hit;
		SlideAlongSurface(Delta, 1.f - Hit.Time, Hit.Normal, SlideHit, true);
		if (!bJustTeleported && MovementMode == Mode)
		{
			Velocity = ((UpdatedComponent->GetComponentLocation() - OldLocation) / DeltaTime).GetClampedToMaxSize(Velocity.Size());
		}
	}
	return Hit;
}

float UCharacterMovementComponent::ImmersionDepth() const
{
	if (!HasValidData() || !IsInWater())
	{
		return 0.f;
	}
	const FVector Feet = GetActorFeetLocation();
	const FVector Head = 2.0 * UpdatedComponent->GetComponentLocation() - Feet;
	FHitResult Surface;
	return GetPhysicsVolume()->GetBrushComponent()->LineTraceComponent(Surface, Head, Feet, FCollisionQueryParams::DefaultQueryParam) ? 1.f - Surface.Time
																																	  : 1.f;
}

void UCharacterMovementComponent::PhysSwimming(float DeltaTime, int32 Iterations)
{
	// With its chest out of the water, a character cannot swim any higher.
	constexpr float MinDepthToRise = 0.65f;
	// Damps a dive and the bobbing at the surface, per second.
	constexpr double VerticalDrag = 2.0;

	const float Depth = ImmersionDepth();
	if (Depth < MinDepthToRise)
	{
		Acceleration.Z = FMath::Min(Acceleration.Z, 0.0);
	}
	// Without vertical input, strokes and braking leave the vertical speed to gravity and buoyancy.
	const double FloatingSpeed = Acceleration.Z == 0.0 ? Velocity.Z : 0.0;
	Velocity.Z -= FloatingSpeed;
	CalcVelocity(DeltaTime, 0.5f * GetPhysicsVolume()->FluidFriction * Depth, true, GetMaxBrakingDeceleration());
	Velocity.Z += FloatingSpeed * FMath::Exp(-VerticalDrag * DeltaTime) + GetGravityZ() * DeltaTime * (1.f - Buoyancy * Depth);

	const FHitResult Hit = MoveFreely(DeltaTime);
	const bool bSwimsAgainstWall = Hit.IsValidBlockingHit() && FMath::Abs(Hit.Normal.Z) < GetWalkableFloorZ()
		&& (Acceleration.GetSafeNormal2D() | Hit.Normal) < -0.5;
	if (bSwimsAgainstWall && HasValidData() && IsSwimming())
	{
		const FVector Head = 2.0 * UpdatedComponent->GetComponentLocation() - GetActorFeetLocation();
		const FVector OverTheBank = Head - Hit.Normal * (2.0 * CharacterOwner->GetSimpleCollisionRadius());
		FHitResult Wall;
		if (!GetPhysicsVolume()->EncompassesPoint(Head) && !SweepLikeUpdatedComponent(Wall, Head, OverTheBank, FCollisionShape()))
		{
			Velocity.Z = OutofWaterZ;
		}
	}
}

void UCharacterMovementComponent::PhysFlying(float DeltaTime, int32 Iterations)
{
	if (bCheatFlying && Acceleration.IsZero())
	{
		Velocity = FVector::ZeroVector;
	}
	CalcVelocity(DeltaTime, 0.5f * GetPhysicsVolume()->FluidFriction, true, GetMaxBrakingDeceleration());
	MoveFreely(DeltaTime);
}
