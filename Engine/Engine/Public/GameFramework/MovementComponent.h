#pragma once

#include "Components/ActorComponent.h"
#include "MovementComponent.generated.h"

/** Moves one scene component of its actor, normally the root. */
UCLASS(ClassGroup=Movement, BlueprintType, abstract)
class ENGINE_API UMovementComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UMovementComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(BlueprintReadOnly, Transient, Category=MovementComponent)
	TObjectPtr<USceneComponent> UpdatedComponent;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Velocity)
	FVector Velocity = FVector::ZeroVector;

	virtual void SetUpdatedComponent(USceneComponent* NewUpdatedComponent);
	virtual float GetMaxSpeed() const { return 0.f; }
	virtual void StopMovementImmediately() { Velocity = FVector::ZeroVector; }
	virtual void InitializeComponent() override;
};
