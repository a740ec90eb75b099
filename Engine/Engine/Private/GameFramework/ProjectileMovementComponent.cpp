/*
 * Flies a projectile by cutting each frame into short steps. TickComponent calls Advance for each
 * step, which works out the move from velocity and acceleration, sweeps the component along it and
 * passes a blocking hit to HandleImpact, where the flight either bounces or stops. The time left
 * after a bounce is flown in further steps of the same frame. Apart from the flight, a second
 * component can be shown trailing behind corrected positions: LocationLag and RotationLag hold its
 * distance from its resting place and shrink to nothing over the following ticks.
 */
#include "GameFramework/ProjectileMovementComponent.h"

#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "WorldBounds.h"

/** What is left of a frame below this is not worth a step. */
static constexpr float MinProjectileStep = 1.e-6f;

UProjectileMovementComponent::UProjectileMovementComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bInitialVelocityInLocalSpace(true)
	, bRotationFollowsVelocity(false)
	, bSimulationEnabled(true)
	, bSweepCollision(true)
	, bIsHomingProjectile(false)
	, bShouldBounce(false)
	, bInterpMovement(false)
	, bInterpRotation(false)
{
	Velocity = FVector(1.0, 0.0, 0.0);
}

void UProjectileMovementComponent::InitializeComponent()
{
	Super::InitializeComponent();
	// With a positive InitialSpeed only the direction of Velocity counts; otherwise its own length
	// is the speed.
	if (InitialSpeed > 0.f)
	{
		Velocity = Velocity.GetSafeNormal() * InitialSpeed;
	}
	if (bInitialVelocityInLocalSpace)
	{
		SetVelocityInLocalSpace(Velocity);
	}
	if (bRotationFollowsVelocity && UpdatedComponent && !Velocity.IsZero())
	{
		UpdatedComponent->SetWorldRotation(Velocity.Rotation());
	}
	UpdateComponentVelocity();
}

void UProjectileMovementComponent::SetVelocityInLocalSpace(FVector NewVelocity)
{
	if (UpdatedComponent)
	{
		Velocity = UpdatedComponent->GetComponentQuat().RotateVector(NewVelocity);
	}
}

FVector UProjectileMovementComponent::LimitVelocity(FVector NewVelocity) const
{
	const float Limit = GetMaxSpeed();
	// A limit of zero or less means no limit. The plane constraint comes last and can only shorten
	// the vector further.
	return ConstrainDirectionToPlane(Limit > 0.f ? NewVelocity.GetClampedToMaxSize(Limit) : NewVelocity);
}

// ---------------------------------------------------------------------------------------------------------------------
// The flight

void UProjectileMovementComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	TickInterpolation(DeltaTime);
	// The force gathered since the last tick acts unchanged on all steps of this frame. It is
	// moved out first, so a force added while the steps run, such as from a bounce listener, waits
	// for the next frame.
	PendingForceThisUpdate = PendingForce;
	PendingForce = FVector::ZeroVector;

	float TimeLeft = DeltaTime;
	for (int32 Step = 1; TimeLeft > MinProjectileStep; ++Step)
	{
		// An impact may stop the flight, or destroy the actor.
		if (!bSimulationEnabled || HasStoppedSimulation() || !IsValid(GetOwner()) || UpdatedComponent->IsSimulatingPhysics())
		{
			return;
		}
		if (!WorldBounds::CheckStillInWorld(*GetOwner()))
		{
			return;
		}
		// The last permitted step takes all the time that is left, however long. With a step of
		// 0.05, a frame of 0.12 is flown as 0.05, 0.05 and 0.02, but with two iterations as 0.05
		// and 0.07.
		const bool bIsLastStep = Step >= MaxSimulationIterations;
		const float Taken = Advance(bIsLastStep ? TimeLeft : FMath::Min(TimeLeft, MaxSimulationTimeStep));
		// A projectile that bounces to and fro in a corner gets the rest of its time in the next frame.
		TimeLeft = bIsLastStep ? 0.f : TimeLeft - Taken;
	}
	UpdateComponentVelocity();
}

float UProjectileMovementComponent::Advance(float DeltaTime)
{
	const FVector OldVelocity = Velocity;
	const FVector Delta = ComputeMoveDelta(OldVelocity, DeltaTime);
	Velocity = ComputeVelocity(OldVelocity, DeltaTime);
	// A zero velocity has no direction, so the current rotation is kept.
	const FQuat Rotation = bRotationFollowsVelocity && !Velocity.IsZero() ? Velocity.ToOrientationQuat() : UpdatedComponent->GetComponentQuat();

	FHitResult Hit(1.f);
	MoveUpdatedComponent(Delta, Rotation, bSweepCollision, &Hit);
	// Listeners to the move may have destroyed the owner or stopped the flight. The step then
	// counts as used up, and the caller's loop checks the state again.
	if (!Hit.bBlockingHit || !IsValid(GetOwner()) || HasStoppedSimulation())
	{
		return DeltaTime;
	}
	const float Taken = DeltaTime * Hit.Time;
	// The velocity computed above holds for the full step. It is worked out again for the time up
	// to the impact, so that gravity after the hit does not count. A hit at 0.4 of a 0.05 step
	// takes 0.02, and the caller flies the other 0.03.
	Velocity = ComputeVelocity(OldVelocity, Taken);
	HandleImpact(Hit, Taken, Delta);
	return Taken;
}

FVector UProjectileMovementComponent::ComputeMoveDelta(const FVector& InVelocity, float DeltaTime) const
{
	// The mean of the start and end velocity is exact for constant acceleration. From rest at -980
	// for 0.1 seconds the end velocity is -98 and the move -4.9, which is half of a times t
	// squared.
	return (InVelocity + ComputeVelocity(InVelocity, DeltaTime)) * (0.5 * DeltaTime);
}

FVector UProjectileMovementComponent::ComputeVelocity(FVector InitialVelocity, float DeltaTime) const
{
	return LimitVelocity(InitialVelocity + ComputeAcceleration(InitialVelocity, DeltaTime) * DeltaTime);
}

FVector UProjectileMovementComponent::ComputeAcceleration(const FVector& InVelocity, float DeltaTime) const
{
	const FVector Acceleration = FVector(0.0, 0.0, GetGravityZ()) + PendingForceThisUpdate;
	// The target may vanish in flight; the projectile then carries on under gravity and the
	// pending force alone.
	return bIsHomingProjectile && HomingTargetComponent.IsValid() ? Acceleration + ComputeHomingAcceleration(InVelocity, DeltaTime) : Acceleration;
}

FVector UProjectileMovementComponent::ComputeHomingAcceleration(const FVector& InVelocity, float DeltaTime) const
{
	// At the target itself the safe normal is zero, so there is no pull rather than a division by
	// zero.
	return (HomingTargetComponent->GetComponentLocation() - UpdatedComponent->GetComponentLocation()).GetSafeNormal() * HomingAccelerationMagnitude;
}

// ---------------------------------------------------------------------------------------------------------------------
// Bouncing and stopping

void UProjectileMovementComponent::HandleImpact(const FHitResult& Hit, float TimeSlice, const FVector& MoveDelta)
{
	if (bShouldBounce)
	{
		const FVector VelocityBefore = Velocity;
		Velocity = LimitVelocity(ComputeBounceResult(Hit, TimeSlice, MoveDelta));
		// Listeners run before the threshold test below, so a velocity that they set decides
		// whether the flight goes on.
		OnProjectileBounce.Broadcast(Hit, VelocityBefore);
		if (Velocity.SizeSquared() >= FMath::Square(BounceVelocityStopSimulatingThreshold))
		{
			return;
		}
	}
	StopSimulating(Hit);
}

FVector UProjectileMovementComponent::ComputeBounceResult(const FHitResult& Hit, float TimeSlice, const FVector& MoveDelta)
{
	// The velocity is split into a part along the surface, which friction reduces, and a part into
	// it, which bounciness turns round. With velocity (300, 0, -400), an upward normal, friction
	// 0.2 and bounciness 0.6, the parts become 240 along and 240 away.
	const FVector Along = FVector::VectorPlaneProject(Velocity, Hit.Normal) * FMath::Clamp(1.f - Friction, 0.f, 1.f);
	// The dot product is negative when moving into the surface. A projectile already moving away
	// gets 0 here and keeps only its motion along the surface.
	const double AwaySpeed = FMath::Max(-(Velocity | Hit.Normal), 0.0) * FMath::Max(Bounciness, 0.f);
	// Gravity would end a weaker bounce within a step, so the projectile would never come to rest.
	const double MinAwaySpeed = FMath::Abs(GetGravityZ()) * MaxSimulationTimeStep;
	return AwaySpeed > MinAwaySpeed ? Along + Hit.Normal * AwaySpeed : Along;
}

void UProjectileMovementComponent::StopSimulating(const FHitResult& HitResult)
{
	PendingForce = PendingForceThisUpdate = FVector::ZeroVector;
	StopMovementImmediately();
	// The pointer is null from here on, so code that runs after an impact has to ask
	// HasStoppedSimulation before it uses UpdatedComponent. Stop listeners find it cleared as
	// well.
	SetUpdatedComponent(nullptr);
	OnProjectileStop.Broadcast(HitResult);
}

// ---------------------------------------------------------------------------------------------------------------------
// Interpolation

void UProjectileMovementComponent::SetInterpolatedComponent(USceneComponent* Component)
{
	// This has to come before the pointer changes, because it puts the former component back in
	// its resting place.
	ResetInterpolation();
	InterpolatedComponent = Component;
	InterpolatedPlace = Component ? Component->GetRelativeTransform() : FTransform::Identity;
}

void UProjectileMovementComponent::MoveInterpolationTarget(const FVector& NewLocation, const FRotator& NewRotation)
{
	if (!UpdatedComponent)
	{
		return;
	}
	if (USceneComponent* const Interpolated = GetInterpolatedComponent())
	{
		// Must be read before the component is moved below. Adding the jump to the lag keeps the
		// shown component where it was: from x = 100 to 110 the jump is -10, and 110 - 10 is still
		// 100.
		const FVector Jump = UpdatedComponent->GetComponentLocation() - NewLocation;
		if (bInterpMovement)
		{
			// A jump beyond the snap distance drops the lag altogether, so the shown component
			// goes straight to the new place instead of gliding across.
			LocationLag = Jump.Size() > InterpLocationSnapToTargetDistance ? FVector::ZeroVector
																		   : (LocationLag + Jump).GetClampedToMaxSize(InterpLocationMaxLagDistance);
		}
		if (bInterpRotation)
		{
			// Multiplied by the new rotation, this gives the old rotation times the old lag, so
			// the shown rotation does not change at the moment of the correction.
			RotationLag = NewRotation.Quaternion().Inverse() * UpdatedComponent->GetComponentQuat() * RotationLag;
		}
	}
	UpdatedComponent->SetWorldLocationAndRotation(NewLocation, NewRotation.Quaternion(), false, nullptr, ETeleportType::TeleportPhysics);
	PlaceInterpolatedComponent();
}

void UProjectileMovementComponent::ResetInterpolation()
{
	LocationLag = FVector::ZeroVector;
	RotationLag = FQuat::Identity;
	PlaceInterpolatedComponent();
}

void UProjectileMovementComponent::TickInterpolation(float DeltaTime)
{
	if (IsInterpolationComplete())
	{
		return;
	}
	constexpr double NegligibleLag = 0.1;
	// Each tick removes a share of the lag still left. With a time of 0.1 and a tick of 0.02 the
	// share is 0.2, leaving 80 percent. A time of zero or less removes all of it, and the cap of 1
	// prevents overshooting.
	const auto GetShareMadeUp = [DeltaTime](float Time) { return Time > 0.f ? FMath::Min(DeltaTime / Time, 1.f) : 1.f; };
	LocationLag *= 1.f - GetShareMadeUp(InterpLocationTime);
	RotationLag = FQuat::Slerp(RotationLag, FQuat::Identity, GetShareMadeUp(InterpRotationTime));
	// Shares of a remainder may never add up to the whole, so a small rest is set to zero to end
	// the interpolation.
	if (LocationLag.SizeSquared() < FMath::Square(NegligibleLag))
	{
		LocationLag = FVector::ZeroVector;
	}
	if (RotationLag.Equals(FQuat::Identity, 1.e-4))
	{
		RotationLag = FQuat::Identity;
	}
	PlaceInterpolatedComponent();
}

void UProjectileMovementComponent::PlaceInterpolatedComponent()
{
	USceneComponent* const Interpolated = GetInterpolatedComponent();
	if (Interpolated && Interpolated->GetAttachParent())
	{
		// LocationLag is in world space, while the component is placed relative to its parent, so
		// the parent's rotation and scale are taken out of it.
		const FTransform& Parent = Interpolated->GetAttachParent()->GetComponentTransform();
		Interpolated->SetRelativeLocationAndRotation(
			InterpolatedPlace.GetLocation() + Parent.InverseTransformVector(LocationLag), RotationLag * InterpolatedPlace.GetRotation());
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ProjectileMovementComponent)
