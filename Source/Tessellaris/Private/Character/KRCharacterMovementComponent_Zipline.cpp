#include "Character/KRCharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRZiplineTravel )

// TODO(Equipment): the ride along a wire.
void UKRCharacterMovementComponent::StartZiplineMovement( AActor* wire, const FVector& point1, const FVector& point2, const FVector& actorForward ) {}

void UKRCharacterMovementComponent::StopZiplineMovement( const FVector& exitForce ) {}

void UKRCharacterMovementComponent::PhysZipline( float deltaTime ) {}

void UKRCharacterMovementComponent::UpdateZiplineEffects() {}
