/*
 * Ties a skeletal mesh and a wheeled movement component to one pawn, so that subclasses and other
 * code can reach both through plain getters.
 */
#pragma once

#include "GameFramework/Pawn.h"
#include "WheeledVehiclePawn.generated.h"

class UChaosWheeledVehicleMovementComponent;
class USkeletalMeshComponent;

/** A pawn with a simulated mesh and the movement component that drives it. */
UCLASS(abstract, BlueprintType)
class CHAOSVEHICLES_API AWheeledVehiclePawn : public APawn
{
	GENERATED_BODY()

public:
	AWheeledVehiclePawn(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	USkeletalMeshComponent* GetMesh() const { return Mesh; }
	UChaosWheeledVehicleMovementComponent* GetVehicleMovementComponent() const { return VehicleMovementComponent; }

private:
	/* The details panel can edit the component's properties in the class defaults, but it cannot
	   replace the component. */
	UPROPERTY(VisibleDefaultsOnly, Category=Vehicle)
	TObjectPtr<USkeletalMeshComponent> Mesh;

	UPROPERTY(VisibleDefaultsOnly, Category=Vehicle)
	TObjectPtr<UChaosWheeledVehicleMovementComponent> VehicleMovementComponent;
};
