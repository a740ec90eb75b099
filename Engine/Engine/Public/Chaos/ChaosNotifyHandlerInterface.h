#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"
#include "ChaosNotifyHandlerInterface.generated.h"

class UPrimitiveComponent;

/** Describes a collision of a simulated piece of geometry. */
USTRUCT(BlueprintType)
struct ENGINE_API FChaosPhysicsCollisionInfo
{
	GENERATED_BODY()

	/** The component that the piece belongs to, and what it has hit. */
	UPROPERTY(BlueprintReadOnly, Category=ChaosPhysics)
	TObjectPtr<UPrimitiveComponent> Component;

	UPROPERTY(BlueprintReadOnly, Category=ChaosPhysics)
	FVector Location = FVector::ZeroVector;

	UPROPERTY(BlueprintReadOnly, Category=ChaosPhysics)
	FVector Normal = FVector::ZeroVector;

	UPROPERTY(BlueprintReadOnly, Category=ChaosPhysics)
	FVector Velocity = FVector::ZeroVector;

	UPROPERTY(BlueprintReadOnly, Category=ChaosPhysics)
	float Mass = 0.f;
};
