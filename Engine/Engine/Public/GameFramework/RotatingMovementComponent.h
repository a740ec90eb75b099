#pragma once

#include "GameFramework/MovementComponent.h"
#include "RotatingMovementComponent.generated.h"

/** Turns a component at a constant rate. */
UCLASS(ClassGroup=Movement, meta=(BlueprintSpawnableComponent))
class ENGINE_API URotatingMovementComponent : public UMovementComponent
{
	GENERATED_BODY()

public:
	/** In degrees per second. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RotatingComponent)
	FRotator RotationRate = FRotator(0.0, 180.0, 0.0);

	/** The point around which the component turns, relative to its rotation but not to its scale. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RotatingComponent)
	FVector PivotTranslation = FVector::ZeroVector;

	/** Whether the component turns around its own axes instead of those of the world. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RotatingComponent)
	uint32 bRotationInLocalSpace : 1;

	URotatingMovementComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get())
		: Super(ObjectInitializer)
		, bRotationInLocalSpace(true)
	{}

	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
};
