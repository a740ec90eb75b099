/*
 * Adds two ways of homing to the engine's projectile movement, towards a fixed location or along a
 * fixed direction, where the location wins if both are set.
 */
#include "Equipment/KRProjectileMovementComponent.h"

#include "Components/SceneComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProjectileMovementComponent )

FVector UKRProjectileMovementComponent::ComputeAcceleration( const FVector& velocity, float deltaTime ) const
{
	if( !bIsHomingProjectile || ( !mHasHomingTargetLocation && mHomingTargetDirection.IsNearlyZero() ) )
	{
		return Super::ComputeAcceleration( velocity, deltaTime );
	}
	const FVector Direction = mHasHomingTargetLocation ? mHomingTargetLocation - UpdatedComponent->GetComponentLocation() : mHomingTargetDirection;
	// With the target 300 units along X and a magnitude of 1000, the homing part is (1000, 0, 0):
	// distance does not weaken it.
	return FVector( 0.0, 0.0, GetGravityZ() ) + GetPendingForce() + Direction.GetSafeNormal() * HomingAccelerationMagnitude;
}

void UKRProjectileMovementComponent::SetHomingTargetLocation( FVector location )
{
	mHomingTargetLocation = location;
	mHasHomingTargetLocation = true;
}

void UKRProjectileMovementComponent::ClearHomingTargetLocation()
{
	mHomingTargetLocation = FVector::ZeroVector;
	mHasHomingTargetLocation = false;
}
