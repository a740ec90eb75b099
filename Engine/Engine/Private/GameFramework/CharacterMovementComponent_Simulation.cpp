// How a character moves on the clients that do not control it.

#include "Components/SkeletalMeshComponent.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"

// Moves a character between server updates by extrapolating its last velocity, and hides the jumps
// that updates cause. SmoothCorrection puts the capsule at the new place at once but leaves the
// mesh where it was, as an offset that each SimulatedTick shrinks after moving the capsule. Both
// share the client prediction data, where a correction also restarts the extrapolation clock.
void UCharacterMovementComponent::SimulatedTick(float DeltaSeconds)
{
	// If the server has sent nothing about a character for this many seconds, it has probably stopped.
	constexpr float MaxExtrapolatedTime = 1.f;

	FNetworkPredictionData_Client_Character& Data = *GetPredictionData_Client_Character();
	// With 0.98 s already extrapolated, a frame of 0.05 s moves the character for only 0.02 s.
	// After that it stays put until a correction resets the clock.
	const float Time = FMath::Min(DeltaSeconds, MaxExtrapolatedTime - Data.ExtrapolatedTime);
	if (MovementMode != MOVE_None && !UpdatedComponent->GetAttachParent())
	{
		// Runs outside the time limit, so a character that has stopped still follows its moving
		// base.
		UpdateBasedMovement(DeltaSeconds);
		const FVector OldLocation = UpdatedComponent->GetComponentLocation();
		const FVector OldVelocity = Velocity;
		if (Time >= MIN_TICK_TIME && !Velocity.IsZero())
		{
			Data.ExtrapolatedTime += Time;
			Extrapolate(Time);
		}
		OnMovementUpdated(DeltaSeconds, OldLocation, OldVelocity);
		UpdateComponentVelocity();
	}
	// Events during the move may have invalidated the character.
	if (HasValidData())
	{
		SmoothClientPosition(DeltaSeconds);
	}
}

void UCharacterMovementComponent::Extrapolate(float DeltaSeconds)
{
	// The input is unknown here. The character is taken to keep its velocity, except for gravity.
	Acceleration = FVector::ZeroVector;
	if (IsMovingOnGround())
	{
		StepWalking(DeltaSeconds);
	}
	else if (IsFalling())
	{
		PhysFalling(DeltaSeconds, 0);
	}
	else
	{
		MoveSmooth(Velocity, DeltaSeconds);
	}
}

void UCharacterMovementComponent::MoveSmooth(const FVector& InVelocity, const float DeltaSeconds, FStepDownResult* OutStepDownResult)
{
	Velocity = InVelocity;
	MoveFreely(DeltaSeconds);
}

void UCharacterMovementComponent::SmoothCorrection(const FVector& OldLocation, const FQuat& OldRotation, const FVector& NewLocation, const FQuat& NewRotation)
{
	if (!HasValidData())
	{
		return;
	}
	FNetworkPredictionData_Client_Character& Data = *GetPredictionData_Client_Character();
	Data.ExtrapolatedTime = 0.f;
	const FVector Error = OldLocation - NewLocation;
	if (Error.Size() > Data.NoSmoothNetUpdateDist || !CharacterOwner->HasActorBegunPlay())
	{
		Data.MeshTranslationOffset = FVector::ZeroVector;
		Data.MeshRotationOffset = FQuat::Identity;
	}
	else
	{
		// Adding the error keeps the mesh still in the world: with an offset of 3, a capsule moved
		// from 10 to 12 gets 3 - 2 = 1, and the mesh stays at 13.
		Data.MeshTranslationOffset += Error.GetClampedToMaxSize(Data.MaxSmoothNetUpdateDist);
		Data.MeshRotationOffset = NewRotation.Inverse() * OldRotation * Data.MeshRotationOffset;
	}

	UpdatedComponent->SetWorldLocationAndRotation(NewLocation, NewRotation, false, nullptr, ETeleportType::TeleportPhysics);
	bJustTeleported = true;
	RefreshFloor();
}

void UCharacterMovementComponent::SmoothClientPosition(float DeltaSeconds)
{
	FNetworkPredictionData_Client_Character& Data = *GetPredictionData_Client_Character();
	// Exponential decay makes the result independent of frame rate. A smoothing time of zero drops
	// the offset at once.
	const auto GetRemainingShare = [DeltaSeconds](float SmoothTime) { return SmoothTime > 0.f ? FMath::Exp(-DeltaSeconds / SmoothTime) : 0.f; };
	Data.MeshTranslationOffset *= GetRemainingShare(NetworkSimulatedSmoothLocationTime);
	Data.MeshRotationOffset = FQuat::Slerp(FQuat::Identity, Data.MeshRotationOffset, GetRemainingShare(NetworkSimulatedSmoothRotationTime));

	USkeletalMeshComponent* const Mesh = CharacterOwner->GetMesh();
	if (Mesh && !Mesh->IsSimulatingPhysics())
	{
		// The translation offset is kept in world space, but the mesh is placed relative to the
		// capsule.
		const FVector Offset = UpdatedComponent->GetComponentTransform().InverseTransformVectorNoScale(Data.MeshTranslationOffset);
		Mesh->SetRelativeLocationAndRotation(
			CharacterOwner->GetBaseTranslationOffset() + Offset, Data.MeshRotationOffset * CharacterOwner->GetBaseRotationOffset());
	}
}
