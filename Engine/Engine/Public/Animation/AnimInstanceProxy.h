#pragma once

#include "UObject/ObjectMacros.h"
#include "AnimInstanceProxy.generated.h"

class UAnimInstance;

/** Gathers the values from which an animation instance computes its pose. */
USTRUCT()
struct ENGINE_API FAnimInstanceProxy
{
	GENERATED_BODY()

	virtual ~FAnimInstanceProxy() = default;

	/** Called on the game thread when the animation starts, and before each update. */
	virtual void Initialize(UAnimInstance* InAnimInstance) {}
	virtual void PreUpdate(UAnimInstance* InAnimInstance, float DeltaSeconds) {}
	/** Works only with the proxy's own values, because the engine may call it on a worker. */
	virtual void Update(float DeltaSeconds) {}
};
