/*
 * Moves a pawn without gravity or a floor: each tick turns the control input into a new velocity,
 * sweeps the pawn along it and lets it slide along what it hits.
 */
#include "GameFramework/FloatingPawnMovement.h"

#include "Components/PrimitiveComponent.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(FloatingPawnMovement)

void UFloatingPawnMovement::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	const AController* const Controller = PawnOwner ? PawnOwner->GetController() : nullptr;
	if (!UpdatedComponent || !Controller || !Controller->IsLocalController())
	{
		return;
	}

	ApplyControlInputToVelocity(DeltaTime);
	const FVector Delta = Velocity * DeltaTime;
	if (!Delta.IsNearlyZero(1e-6))
	{
		const FVector OldLocation = UpdatedComponent->GetComponentLocation();
		FHitResult Hit;
		SafeMoveUpdatedComponent(Delta, UpdatedComponent->GetComponentQuat(), true, Hit);
		if (Hit.bBlockingHit)
		{
			HandleImpact(Hit, DeltaTime, Delta);
			SlideAlongSurface(Delta, 1.f - Hit.Time, Hit.Normal, Hit, true);
			// The way really covered becomes the velocity, so that the pawn does not keep pressing
			// against a wall at full speed. DeltaTime is not zero here, because Delta was not.
			Velocity = (UpdatedComponent->GetComponentLocation() - OldLocation) / DeltaTime;
		}
	}
	UpdateComponentVelocity();
}

void UFloatingPawnMovement::ApplyControlInputToVelocity(float DeltaTime)
{
	const FVector Input = ConsumeInputVector().GetClampedToMaxSize(1.0);
	const double InputLimit = Input.Size() * MaxSpeed;
	const bool bIsTooFast = IsExceedingMaxSpeed(float(InputLimit));
	if (!Input.IsZero() && !bIsTooFast)
	{
		// Turning does not change the speed.
		Velocity += (Input.GetSafeNormal() * Velocity.Size() - Velocity) * FMath::Min(DeltaTime * TurningBoost, 1.f);
	}
	else if (!Velocity.IsZero())
	{
		// With a MaxSpeed of 1200 and half input, the limit is 600. A pawn at 1000 with a
		// Deceleration of 4000 drops to 800 in 0.05 seconds, and in a longer tick to no less than
		// 600.
		const double Speed = FMath::Max(Velocity.Size() - Deceleration * DeltaTime, Input.IsZero() ? 0.0 : InputLimit);
		Velocity = Velocity.GetSafeNormal() * Speed;
	}
	// Input can still bend the path of a pawn above the limit, but not speed it up: the cap is
	// then its present speed.
	Velocity = (Velocity + Input * Acceleration * DeltaTime).GetClampedToMaxSize(FMath::Max(InputLimit, Velocity.Size()));
}
