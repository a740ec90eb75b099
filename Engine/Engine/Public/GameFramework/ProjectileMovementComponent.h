#pragma once

#include "GameFramework/MovementComponent.h"
#include "UObject/ScriptDelegates.h"
#include "ProjectileMovementComponent.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FOnProjectileBounceDelegate, const FHitResult&, ImpactResult, const FVector&, ImpactVelocity);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FOnProjectileStopDelegate, const FHitResult&, ImpactResult);

/**
 * Flies a component along its velocity, under gravity and towards a homing target, until it hits something. Then it bounces or stops for good.
 *
 * Each step is swept, so nothing is passed through at any frame length.
 */
UCLASS(ClassGroup=Movement, meta=(BlueprintSpawnableComponent), ShowCategories=Velocity)
class ENGINE_API UProjectileMovementComponent : public UMovementComponent
{
	GENERATED_BODY()

public:
	UProjectileMovementComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	// --- Speed and forces ---

	/** The speed that the initial Velocity is scaled to, if it is above 0. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Projectile)
	float InitialSpeed = 0.f;

	/** The speed limit; 0 for none. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Projectile)
	float MaxSpeed = 0.f;

	/** Whether the initial Velocity is relative to the component's rotation. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Projectile)
	uint8 bInitialVelocityInLocalSpace : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Projectile)
	uint8 bRotationFollowsVelocity : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Projectile)
	float ProjectileGravityScale = 1.f;

	/** Whether the component moves at all. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileSimulation)
	uint8 bSimulationEnabled : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileSimulation)
	uint8 bSweepCollision : 1;

	/** Long frames are cut into steps of this many seconds, but into no more than MaxSimulationIterations. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileSimulation)
	float MaxSimulationTimeStep = 0.05f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileSimulation)
	int32 MaxSimulationIterations = 4;

	// --- Homing ---

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Homing)
	uint8 bIsHomingProjectile : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Homing)
	float HomingAccelerationMagnitude = 0.f;

	UPROPERTY(BlueprintReadWrite, Category=Homing)
	TWeakObjectPtr<USceneComponent> HomingTargetComponent;

	// --- Bouncing ---

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileBounces)
	uint8 bShouldBounce : 1;

	/** The share of the speed towards the surface that a bounce keeps. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileBounces)
	float Bounciness = 0.6f;

	/** The share of the speed along the surface that a bounce takes. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileBounces)
	float Friction = 0.2f;

	/** A projectile that is slower than this after a bounce stops. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileBounces)
	float BounceVelocityStopSimulatingThreshold = 5.f;

	/** Broadcast with the velocity before the bounce. */
	UPROPERTY(BlueprintAssignable)
	FOnProjectileBounceDelegate OnProjectileBounce;

	/** Broadcast when the projectile has stopped. It has no updated component any more. */
	UPROPERTY(BlueprintAssignable)
	FOnProjectileStopDelegate OnProjectileStop;

	// --- Interpolation. On clients, a child component glides to each place that the server reports, while the updated component jumps ---

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileInterpolation)
	uint8 bInterpMovement : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileInterpolation)
	uint8 bInterpRotation : 1;

	/** The seconds in which the interpolated component catches up with most of a jump. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileInterpolation)
	float InterpLocationTime = 0.1f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileInterpolation)
	float InterpRotationTime = 0.05f;

	/** The child component never lags behind by more than this. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileInterpolation)
	float InterpLocationMaxLagDistance = 300.f;

	/** A jump of more than this is not smoothed. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=ProjectileInterpolation)
	float InterpLocationSnapToTargetDistance = 500.f;

	/** Sets the component that is smoothed. It must be attached below the updated component. */
	virtual void SetInterpolatedComponent(USceneComponent* Component);
	USceneComponent* GetInterpolatedComponent() const { return InterpolatedComponent.Get(); }
	/** Moves the updated component without a sweep, and lets the interpolated component follow smoothly. */
	virtual void MoveInterpolationTarget(const FVector& NewLocation, const FRotator& NewRotation);
	/** Moves the interpolated component to its normal place at once. */
	virtual void ResetInterpolation();
	virtual bool IsInterpolationComplete() const { return LocationLag.IsZero() && RotationLag.IsIdentity(); }

	// --- Simulation ---

	virtual void InitializeComponent() override;
	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
	virtual float GetMaxSpeed() const override { return MaxSpeed; }
	virtual float GetGravityZ() const override { return Super::GetGravityZ() * ProjectileGravityScale; }
	virtual void HandleImpact(const FHitResult& Hit, float TimeSlice = 0.f, const FVector& MoveDelta = FVector::ZeroVector) override;

	/** Sets Velocity from one that is relative to the component's rotation. */
	virtual void SetVelocityInLocalSpace(FVector NewVelocity);
	FVector LimitVelocity(FVector NewVelocity) const;
	/** Ends the flight: gives up the updated component and broadcasts OnProjectileStop. */
	virtual void StopSimulating(const FHitResult& HitResult);
	bool HasStoppedSimulation() const { return !UpdatedComponent || !IsActive(); }

	/** Adds an acceleration for the next tick. */
	void AddForce(FVector Force) { PendingForce += Force; }
	FVector GetPendingForce() const { return PendingForceThisUpdate; }

	/** These compute one step of the flight. */
	virtual FVector ComputeMoveDelta(const FVector& InVelocity, float DeltaTime) const;
	virtual FVector ComputeVelocity(FVector InitialVelocity, float DeltaTime) const;
	/** Returns the acceleration by gravity, the pending force and homing. */
	virtual FVector ComputeAcceleration(const FVector& InVelocity, float DeltaTime) const;
	virtual FVector ComputeHomingAcceleration(const FVector& InVelocity, float DeltaTime) const;

protected:
	virtual FVector ComputeBounceResult(const FHitResult& Hit, float TimeSlice, const FVector& MoveDelta);
	virtual void TickInterpolation(float DeltaTime);

private:
	/** Makes one step of at most DeltaTime seconds, and returns the seconds that it has taken. */
	float Advance(float DeltaTime);
	void PlaceInterpolatedComponent();

	TWeakObjectPtr<USceneComponent> InterpolatedComponent;
	FTransform InterpolatedPlace; // The relative transform of the interpolated component at rest.
	FVector LocationLag = FVector::ZeroVector; // How far the interpolated component is from its place, in world space.
	FQuat RotationLag = FQuat::Identity;
	FVector PendingForce = FVector::ZeroVector;
	FVector PendingForceThisUpdate = FVector::ZeroVector;
};
