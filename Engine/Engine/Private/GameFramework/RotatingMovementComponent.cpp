/*
 * Turns the updated component at RotationRate and shifts it in the same move, so that its pivot
 * stays where it is in the world.
 */
#include "GameFramework/RotatingMovementComponent.h"

#include "Components/SceneComponent.h"

void URotatingMovementComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	if (!UpdatedComponent)
	{
		return;
	}
	const FQuat Old = UpdatedComponent->GetComponentQuat();
	const FQuat Turn = (RotationRate * DeltaTime).Quaternion();
	// A turn multiplied on the right is about the component's own axes, on the left about the
	// world's.
	const FQuat New = bRotationInLocalSpace ? Old * Turn : Turn * Old;
	// The pivot lies at the location plus the rotated PivotTranslation, so the difference of the
	// two offsets cancels its movement.
	MoveUpdatedComponent(Old.RotateVector(PivotTranslation) - New.RotateVector(PivotTranslation), New, false);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(RotatingMovementComponent)
