// How a character walks: the search for a floor, slopes, steps, walls, and bases that move.

#include "Components/CapsuleComponent.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/Controller.h"

// ---------------------------------------------------------------------------------------------------------------------
// The floor

bool UCharacterMovementComponent::IsWalkable(const FHitResult& Hit) const
{
	if (!Hit.IsValidBlockingHit() || Hit.ImpactNormal.Z < UE_KINDA_SMALL_NUMBER)
	{
		return false;
	}
	const UPrimitiveComponent* const Component = Hit.GetComponent();
	if (!Component)
	{
		return Hit.ImpactNormal.Z >= GetWalkableFloorZ();
	}
	const bool bRefusesToCarry = Cast<APawn>(Component->GetOwner()) && !Component->CanCharacterStepUp(CharacterOwner);
	return !bRefusesToCarry && Hit.ImpactNormal.Z >= Component->GetWalkableSlopeOverride().ModifyWalkableFloorZ(GetWalkableFloorZ());
}

void UCharacterMovementComponent::FindFloor(const FVector& CapsuleLocation, FFindFloorResult& OutFloorResult, bool bCanUseCachedLocation) const
{
	// The probe is a little smaller than the capsule, so that it slips past the walls that the capsule touches.
	constexpr float Inset = 0.2f;
	OutFloorResult.Clear();
	if (!HasValidData())
	{
		return;
	}

	const FCollisionShape Probe = UpdatedPrimitive->GetCollisionShape(-Inset);
	const double Reach = MaxStepHeight + MAX_FLOOR_DIST + Inset;
	FHitResult& Hit = OutFloorResult.HitResult;
	if (SweepLikeUpdatedComponent(Hit, CapsuleLocation, CapsuleLocation - FVector(0.0, 0.0, Reach), Probe) && !Hit.bStartPenetrating)
	{
		OutFloorResult.bBlockingHit = true;
		OutFloorResult.FloorDist = float(Hit.Time * Reach) - Inset;
		OutFloorResult.bWalkableFloor = IsWalkable(Hit);
		if (!OutFloorResult.bWalkableFloor)
		{
			FindFloorBesideSlope(Probe, OutFloorResult);
		}
	}
}

/** A capsule that touches a steep slope can still stand: on a floor at the foot of the slope, or wedged in a ditch between two slopes. */
void UCharacterMovementComponent::FindFloorBesideSlope(const FCollisionShape& Probe, FFindFloorResult& InOutFloor) const
{
	const FHitResult& Slope = InOutFloor.HitResult;
	const FVector Downhill = FVector::VectorPlaneProject(FVector::DownVector, Slope.Normal).GetSafeNormal();
	const FVector Start = Slope.Location + Slope.Normal * 0.01;
	FHitResult Next;
	if (Downhill.IsZero() || !SweepLikeUpdatedComponent(Next, Start, Start + Downhill * (2.0 * MAX_FLOOR_DIST), Probe) || Next.bStartPenetrating)
	{
		return;
	}

	if (!IsWalkable(Next))
	{
		const FVector AlongDitch = (Slope.Normal ^ Next.Normal).GetSafeNormal();
		if (AlongDitch.IsZero())
		{
			return;
		}
		Next.ImpactNormal = FVector::VectorPlaneProject(FVector::UpVector, AlongDitch).GetSafeNormal();
		if (!IsWalkable(Next))
		{
			// The ditch is steep, too. The capsule can stand if something closes the lower end, and the two ditches that begin there lead up.
			const FVector Side = Next.Normal;
			const FVector Bottom = Next.Location + (Slope.Normal + Side) * 0.01;
			const FVector DownDitch = AlongDitch * -FMath::Sign(AlongDitch.Z);
			if (!SweepLikeUpdatedComponent(Next, Bottom, Bottom + DownDitch * (2.0 * MAX_FLOOR_DIST), Probe) || Next.bStartPenetrating)
			{
				return;
			}
			const FVector AlongSide = Side ^ Next.Normal, AlongSlope = Next.Normal ^ Slope.Normal;
			const double Outwards = FMath::Sign(AlongSide | Slope.Normal);
			if (FMath::Min(AlongSide.Z * Outwards, AlongSlope.Z * Outwards) < 0.0)
			{
				return;
			}
			Next.ImpactNormal = FVector::UpVector;
		}
	}
	if (IsWalkable(Next))
	{
		InOutFloor.FloorDist += float(Slope.Location.Z - Next.Location.Z);
		InOutFloor.bWalkableFloor = true;
		InOutFloor.HitResult = Next;
	}
}

void UCharacterMovementComponent::RefreshFloor()
{
	if (IsMovingOnGround())
	{
		const FVector Middle = UpdatedComponent->GetComponentLocation();
		FindFloor(Middle, CurrentFloor, false);
		FHitResult Floor = CurrentFloor.HitResult;
		bool bCarries = CurrentFloor.IsWalkableFloor();
		if (Floor.bStartPenetrating)
		{
			// A neighbour touches the capsule, or the roof of a vehicle has risen into it. A line still finds what carries the character.
			const double Reach = CharacterOwner->GetSimpleCollisionHalfHeight() + MaxStepHeight;
			bCarries = SweepLikeUpdatedComponent(Floor, Middle, Middle - FVector(0.0, 0.0, Reach), FCollisionShape()) && IsWalkable(Floor);
		}
		CharacterOwner->SetBase(bCarries ? Floor.GetComponent() : nullptr);
		SaveBaseLocation();
	}
}

void UCharacterMovementComponent::StayOnFloor()
{
	const FQuat Rotation = UpdatedComponent->GetComponentQuat();
	FindFloor(UpdatedComponent->GetComponentLocation(), CurrentFloor, false);
	if (const FHitResult Hit = CurrentFloor.HitResult; Hit.bStartPenetrating)
	{
		if (ResolvePenetration(GetPenetrationAdjustment(Hit), Hit, Rotation))
		{
			FindFloor(UpdatedComponent->GetComponentLocation(), CurrentFloor, false);
		}
		else
		{
			OnCharacterStuckInGeometry(&Hit);
			if (!CharacterOwner->HasAuthority())
			{
				return; // The server frees him, unless he is only stuck here.
			}
		}
	}
	if (!IsMovingOnGround())
	{
		return;
	}
	if (!CurrentFloor.IsWalkableFloor())
	{
		SetMovementMode(MOVE_Falling);
		return;
	}

	CharacterOwner->SetBase(CurrentFloor.HitResult.GetComponent());
	if (CurrentFloor.FloorDist < MIN_FLOOR_DIST || CurrentFloor.FloorDist > MAX_FLOOR_DIST)
	{
		const double OldZ = UpdatedComponent->GetComponentLocation().Z;
		MoveUpdatedComponent(FVector(0.0, 0.0, 0.5f * (MIN_FLOOR_DIST + MAX_FLOOR_DIST) - CurrentFloor.FloorDist), Rotation, true);
		CurrentFloor.FloorDist += float(UpdatedComponent->GetComponentLocation().Z - OldZ);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Walking

void UCharacterMovementComponent::PhysWalking(float DeltaTime, int32 Iterations)
{
	float RemainingTime = DeltaTime;
	while (RemainingTime >= MIN_TICK_TIME && Iterations < MaxSimulationIterations && IsMovingOnGround() && HasValidData())
	{
		const float Step = GetSimulationTimeStep(RemainingTime, ++Iterations);
		RemainingTime -= Step;
		Velocity.Z = 0.0;
		Acceleration.Z = 0.0;
		CalcVelocity(Step, GroundFriction, false, GetMaxBrakingDeceleration());
		StepWalking(Step);
	}
	StartNewPhysics(RemainingTime, Iterations);
}

void UCharacterMovementComponent::StepWalking(float DeltaTime)
{
	bJustTeleported = false;
	const FVector OldLocation = UpdatedComponent->GetComponentLocation();
	const bool bWasUnhindered = MoveAlongFloor(FVector(Velocity.X, Velocity.Y, 0.0) * DeltaTime);
	if (!HasValidData() || !IsMovingOnGround())
	{
		return;
	}
	if (!bWasUnhindered && !bJustTeleported)
	{
		const FVector Moved = UpdatedComponent->GetComponentLocation() - OldLocation;
		Velocity = (FVector(Moved.X, Moved.Y, 0.0) / DeltaTime).GetClampedToMaxSize(Velocity.Size2D());
	}
	StayOnFloor();
}

bool UCharacterMovementComponent::MoveAlongFloor(FVector Delta)
{
	constexpr int32 MaxSurfaces = 4;
	constexpr double LevelCeilingZ = -0.99;
	constexpr double GapToCeiling = 0.1;
	FVector FloorNormal = CurrentFloor.IsWalkableFloor() ? CurrentFloor.HitResult.ImpactNormal : FVector::UpVector;
	FVector WallNormal = FVector::ZeroVector;
	bool bIsUnhindered = true;
	for (int32 Surface = 0; Surface < MaxSurfaces && !Delta.IsNearlyZero(); ++Surface)
	{
		// A slope changes the height of the move, but not its horizontal length.
		FHitResult Hit;
		SafeMoveUpdatedComponent(FVector(Delta.X, Delta.Y, -(Delta | FloorNormal) / FloorNormal.Z), UpdatedComponent->GetComponentQuat(), true, Hit);
		if (!Hit.bBlockingHit || !HasValidData() || !IsMovingOnGround())
		{
			return bIsUnhindered;
		}
		Delta *= 1.0 - Hit.Time;

		// The round bottom of the capsule rolls over a low edge as over a slope.
		FHitResult Contact = Hit;
		Contact.ImpactNormal = Hit.Normal;
		if (IsWalkable(Contact))
		{
			FloorNormal = Hit.Normal;
			continue;
		}
		if (StepUp(FVector::DownVector, Delta, Hit))
		{
			return bIsUnhindered;
		}
		if (Hit.Normal.Z < LevelCeilingZ)
		{
			// A head that just touches a ceiling would catch on the seams of its tiles. Below the capsule is room, because it floats above the floor.
			MoveUpdatedComponent(FVector(0.0, 0.0, -GapToCeiling), UpdatedComponent->GetComponentQuat(), true);
			continue;
		}

		// Everything else counts as an upright wall, so that no steep slope is climbed.
		HandleImpact(Hit, 0.f, Delta);
		bIsUnhindered = false;
		const FVector PreviousWallNormal = WallNormal;
		WallNormal = Hit.Normal.GetSafeNormal2D();
		Delta = FVector::VectorPlaneProject(Delta, WallNormal);
		if (WallNormal.IsZero() || (Delta | PreviousWallNormal) < -UE_KINDA_SMALL_NUMBER)
		{
			return false;
		}
	}
	return bIsUnhindered && Delta.IsNearlyZero();
}

bool UCharacterMovementComponent::StepUp(const FVector& GravDir, const FVector& Delta, const FHitResult& Hit)
{
	const double FloorZ = CurrentFloor.IsWalkableFloor() ? CurrentFloor.HitResult.ImpactPoint.Z : GetActorFeetLocation().Z;
	const auto IsLowEnough = [&](const FHitResult& Obstacle)
	{
		const UPrimitiveComponent* const Component = Obstacle.GetComponent();
		return Obstacle.ImpactPoint.Z - FloorZ <= MaxStepHeight + UE_KINDA_SMALL_NUMBER && (!Component || Component->CanCharacterStepUp(CharacterOwner));
	};
	if (!Hit.IsValidBlockingHit() || !IsLowEnough(Hit))
	{
		return false;
	}

	// The way up, forward and down is only tried out, so that a step that fails causes no overlap events.
	const FVector Start = UpdatedComponent->GetComponentLocation();
	FVector Place = Start;
	const auto Advance = [&, Shape = UpdatedPrimitive->GetCollisionShape()](const FVector& Way)
	{
		constexpr double Gap = 0.1;
		FHitResult Block;
		SweepLikeUpdatedComponent(Block, Place, Place + Way, Shape);
		Place += Block.bBlockingHit ? Way.GetClampedToMaxSize(FMath::Max(Block.Time * Way.Size() - Gap, 0.0)) : Way;
		return Block;
	};
	Advance(-GravDir * MaxStepHeight);
	const double Raised = Place.Z - Start.Z;
	const FHitResult Ahead = Advance(Delta);
	const FHitResult Below = Advance(GravDir * Raised);

	const bool bIsHigher = Place.Z > Start.Z + UE_KINDA_SMALL_NUMBER;
	const bool bIsPossible = bIsHigher ? IsWalkable(Below) && IsLowEnough(Below) && FVector::DistSquared2D(Place, Start) > 0.0 : !Ahead.bBlockingHit;
	return bIsPossible && MoveUpdatedComponent(Place - Start, UpdatedComponent->GetComponentQuat(), false);
}

// ---------------------------------------------------------------------------------------------------------------------
// Bases

UPrimitiveComponent* UCharacterMovementComponent::GetMovementBase() const { return CharacterOwner ? CharacterOwner->GetMovementBase() : nullptr; }

bool UCharacterMovementComponent::HasMovingCopies(const UPrimitiveComponent* Base)
{
	const AActor* const BaseActor = Base ? Base->GetOwner() : nullptr;
	// A vehicle may turn off the replication of its movement, and bring its copies to its place in a way of its own.
	const bool bDoCopiesMove = BaseActor && BaseActor->GetIsReplicated() && (BaseActor->IsReplicatingMovement() || BaseActor->IsA<APawn>());
	return bDoCopiesMove && Base->Mobility == EComponentMobility::Movable && Base->IsSupportedForNetworking();
}

FTransform UCharacterMovementComponent::GetFrameOfBase(const UPrimitiveComponent& Base)
{
	// When a character looks around, characters that stand on it do not turn with it.
	return FTransform(Cast<ACharacter>(Base.GetOwner()) ? FQuat::Identity : Base.GetComponentQuat(), Base.GetComponentLocation());
}

void UCharacterMovementComponent::SaveBaseLocation()
{
	if (const UPrimitiveComponent* const Base = GetMovementBase())
	{
		OldBaseTransform = GetFrameOfBase(*Base);
	}
}

FBasedMovementInfo UCharacterMovementComponent::GetBasedMovement() const
{
	FBasedMovementInfo Result;
	if (UPrimitiveComponent* const Base = GetMovementBase(); HasMovingCopies(Base))
	{
		// Whoever stands still on a rolling train has the same place there in each update.
		constexpr double Precision = 1.0 / 16.0, PrecisionOfYaw = 1.0;
		Result.MovementBase = Base;
		Result.Location = OldBaseTransform.InverseTransformPositionNoScale(UpdatedComponent->GetComponentLocation()).GridSnap(Precision);
		Result.Rotation.Yaw = FMath::GridSnap(UpdatedComponent->GetComponentRotation().Yaw - OldBaseTransform.Rotator().Yaw, PrecisionOfYaw);
	}
	return Result;
}

void UCharacterMovementComponent::UpdateBasedMovement(float DeltaSeconds)
{
	UPrimitiveComponent* const Base = GetMovementBase();
	if (!Base || !HasValidData() || GetFrameOfBase(*Base).Equals(OldBaseTransform, UE_SMALL_NUMBER))
	{
		return;
	}

	const FTransform Frame = GetFrameOfBase(*Base);
	const FVector Feet = GetActorFeetLocation();
	const FVector Delta = Frame.TransformPositionNoScale(OldBaseTransform.InverseTransformPositionNoScale(Feet)) - Feet;
	const FRotator Yaw(0.0, (Frame.GetRotation() * OldBaseTransform.GetRotation().Inverse()).Rotator().Yaw, 0.0);
	SaveBaseLocation();

	// A base that has risen overlaps the capsule, and must not block the move.
	const TArray<TObjectPtr<UPrimitiveComponent>> Ignored = UpdatedPrimitive->MoveIgnoreComponents;
	UpdatedPrimitive->IgnoreComponentWhenMoving(Base, true);
	FHitResult Hit;
	MoveUpdatedComponent(Delta, Yaw.Quaternion() * UpdatedComponent->GetComponentQuat(), true, &Hit);
	const FVector Place = Feet + Delta;
	const bool bIsProxy = CharacterOwner->GetLocalRole() == ROLE_SimulatedProxy;
	TArray<UPrimitiveComponent*> Passed;
	const auto LetsPass = [&](const ACharacter* Other)
	{
		constexpr float Tolerance = 1.f;
		UPrimitiveComponent* const Obstacle = Hit.GetComponent();
		const bool bIsRider = Other && Other->GetMovementBase() == Base;
		bool bPasses = bIsRider || (Other && bIsProxy);
		if (bIsRider)
		{
			WayOnBase = Place - GetActorFeetLocation();
			Other->GetCharacterMovement()->UpdateBasedMovement(DeltaSeconds); // Otherwise, he might only follow the base later in this frame.
			WayOnBase = FVector::ZeroVector;
		}
		// A rider who is himself in the middle of this function will make room, but only as far as he still has to go.
		const FVector OthersWay = bPasses ? Other->GetCharacterMovement()->WayOnBase : FVector::ZeroVector;
		if (bPasses && CharacterOwner->HasAuthority())
		{
			// If the other rider is in the way even then, something holds him back. Only the server knows that.
			const FVector Target = UpdatedComponent->GetComponentLocation() + Place - GetActorFeetLocation() - OthersWay;
			bPasses = !Obstacle->OverlapComponent(Target, UpdatedComponent->GetComponentQuat(), UpdatedPrimitive->GetCollisionShape(-Tolerance));
		}
		if (bPasses)
		{
			UpdatedPrimitive->IgnoreComponentWhenMoving(Obstacle, true);
			if (OthersWay.IsZero())
			{
				Passed.Add(Obstacle);
			}
		}
		return bPasses;
	};
	while (LetsPass(Cast<ACharacter>(Hit.GetActor())))
	{
		Hit = FHitResult();
		MoveUpdatedComponent(Place - GetActorFeetLocation(), UpdatedComponent->GetComponentQuat(), true, &Hit);
	}
	if (bIsProxy)
	{
		// Anything else may be gone on the server, which then has nothing to correct. So the character still has the rest of the way to make.
		OldBaseTransform.AddToTranslation(GetActorFeetLocation() - Place);
	}
	UpdatedPrimitive->MoveIgnoreComponents = Ignored;
	const auto EndsIn = [&](const UPrimitiveComponent* Rider)
	{ return Rider->OverlapComponent(UpdatedComponent->GetComponentLocation(), UpdatedComponent->GetComponentQuat(), UpdatedPrimitive->GetCollisionShape()); };
	if (CharacterOwner->HasAuthority() && IsMovingOnGround() && Passed.ContainsByPredicate(EndsIn))
	{
		StayOnFloor(); // This leads him out of the other rider, who may be held back and could not make room.
	}

	if (AController* const Controller = CharacterOwner->Controller; Controller && Controller->IsLocalController())
	{
		Controller->SetControlRotation(Controller->GetControlRotation() + Yaw);
	}
}
