#pragma once

#include "GameFramework/PawnMovementComponent.h"
#include "FloatingPawnMovement.generated.h"

/** Flies a pawn in the direction of its input, without gravity. */
UCLASS(ClassGroup=Movement, meta=(BlueprintSpawnableComponent))
class ENGINE_API UFloatingPawnMovement : public UPawnMovementComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=FloatingPawnMovement)
	float MaxSpeed = 1200.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=FloatingPawnMovement)
	float Acceleration = 4000.f;

	/** Brakes a pawn that has no input, or is too fast. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=FloatingPawnMovement)
	float Deceleration = 8000.f;

	/** The rate at which the velocity turns towards the input; 0 for none. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=FloatingPawnMovement, meta=(ClampMin="0"))
	float TurningBoost = 8.f;

	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
	virtual float GetMaxSpeed() const override { return MaxSpeed; }

protected:
	virtual void ApplyControlInputToVelocity(float DeltaTime);
};
