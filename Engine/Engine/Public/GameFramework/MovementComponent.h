#pragma once

#include "CollisionQueryParams.h"
#include "Components/ActorComponent.h"
#include "Engine/HitResult.h"
#include "MovementComponent.generated.h"

class APhysicsVolume;
class UPrimitiveComponent;
class USceneComponent;

/** Moves one scene component of its actor, normally the root. It ticks before its actor. */
UCLASS(ClassGroup=Movement, BlueprintType, abstract)
class ENGINE_API UMovementComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UMovementComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(BlueprintReadOnly, Transient, Category=MovementComponent)
	TObjectPtr<USceneComponent> UpdatedComponent;

	/** UpdatedComponent if it has a shape, or else null. */
	UPROPERTY(BlueprintReadOnly, Transient, Category=MovementComponent)
	TObjectPtr<UPrimitiveComponent> UpdatedPrimitive;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Velocity)
	FVector Velocity = FVector::ZeroVector;

	/** Removes from every move the part along PlaneConstraintNormal. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=PlanarMovement)
	bool bConstrainToPlane = false;

	virtual void InitializeComponent() override;
	virtual void SetUpdatedComponent(USceneComponent* NewUpdatedComponent);

	virtual float GetMaxSpeed() const { return 0.f; }
	/** Returns whether the speed is above MaxSpeed by more than a percent. */
	virtual bool IsExceedingMaxSpeed(float MaxSpeed) const;
	virtual void StopMovementImmediately();
	/** Copies Velocity to the updated component, where others read it. */
	virtual void UpdateComponentVelocity();

	virtual float GetGravityZ() const;
	virtual APhysicsVolume* GetPhysicsVolume() const;
	virtual bool IsInWater() const;
	/** Called when the updated component has entered another physics volume. */
	UFUNCTION()
	virtual void PhysicsVolumeChanged(APhysicsVolume* NewVolume) {}

	virtual FVector ConstrainDirectionToPlane(FVector Direction) const;

	/** Moves the updated component. Returns whether it moved. */
	bool MoveUpdatedComponent(
		const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* OutHit = nullptr, ETeleportType Teleport = ETeleportType::None);
	bool MoveUpdatedComponent(
		const FVector& Delta, const FRotator& NewRotation, bool bSweep, FHitResult* OutHit = nullptr, ETeleportType Teleport = ETeleportType::None);
	/** Like MoveUpdatedComponent, but a component that starts inside something is first pushed out of it. */
	bool SafeMoveUpdatedComponent(
		const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult& OutHit, ETeleportType Teleport = ETeleportType::None);
	/** Returns the offset that ends the penetration of a hit, with a small gap. */
	virtual FVector GetPenetrationAdjustment(const FHitResult& Hit) const;
	/** Moves the component by Adjustment, and on out of whatever that pushes it into. Returns false if it finds no free place. */
	bool ResolvePenetration(const FVector& Adjustment, const FHitResult& Hit, const FQuat& NewRotation)
	{
		return ResolvePenetrationImpl(Adjustment, Hit, NewRotation);
	}

	/** Returns what remains of the share Time of Delta when it is deflected along a surface. */
	virtual FVector ComputeSlideVector(const FVector& Delta, const float Time, const FVector& Normal, const FHitResult& Hit) const;
	/** Moves the share Time of a blocked move along the surface, and along the crease if a second surface is hit. Returns the share that was moved. */
	virtual float SlideAlongSurface(const FVector& Delta, float Time, const FVector& Normal, FHitResult& Hit, bool bHandleImpact = false);
	/** Called when a move is blocked. */
	virtual void HandleImpact(const FHitResult& Hit, float TimeSlice = 0.f, const FVector& MoveDelta = FVector::ZeroVector) {}

	/** Adds the ignore lists and the responses with which the updated component moves to the parameters of a query. */
	virtual void InitCollisionParams(FCollisionQueryParams& OutParams, FCollisionResponseParams& OutResponseParam) const;

protected:
	/** Does the work of ResolvePenetration. Without a free place, the component stays where it is. */
	virtual bool ResolvePenetrationImpl(const FVector& Adjustment, const FHitResult& Hit, const FQuat& NewRotation);
	/** Sweeps a shape that collides like the updated component, without moving anything. Hits nothing while the component's collision is off. */
	bool SweepLikeUpdatedComponent(FHitResult& OutHit, const FVector& Start, const FVector& End, const FCollisionShape& Shape) const;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=PlanarMovement)
	FVector PlaneConstraintNormal = FVector::ZeroVector;
};
