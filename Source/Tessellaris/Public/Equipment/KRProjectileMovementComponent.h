#pragma once

#include "GameFramework/ProjectileMovementComponent.h"
#include "KRProjectileMovementComponent.generated.h"

/** Can also home towards a place or in a direction. A place wins over a direction, and both win over the homing target component. */
UCLASS( meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRProjectileMovementComponent : public UProjectileMovementComponent
{
	GENERATED_BODY()

public:
	FVector ComputeAcceleration( const FVector& velocity, float deltaTime ) const override;

	UFUNCTION( BlueprintCallable, Category = "Homing" )
	void SetHomingTargetLocation( FVector location );
	UFUNCTION( BlueprintCallable, Category = "Homing" )
	void ClearHomingTargetLocation();
	UFUNCTION( BlueprintCallable, Category = "Homing" )
	void SetHomingTargetDirection( FVector direction ) { mHomingTargetDirection = direction.GetSafeNormal(); }
	UFUNCTION( BlueprintCallable, Category = "Homing" )
	void ClearHomingTargetDirection() { mHomingTargetDirection = FVector::ZeroVector; }

	UPROPERTY( BlueprintReadOnly, Category = "Homing" )
	FVector mHomingTargetLocation = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Homing" )
	bool mHasHomingTargetLocation = false;

	/** A unit vector, or zero for none. */
	UPROPERTY( BlueprintReadOnly, Category = "Homing" )
	FVector mHomingTargetDirection = FVector::ZeroVector;
};
