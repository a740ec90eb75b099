#pragma once

#include "PhysicsEngine/AggregateGeom.h"
#include "UObject/Object.h"
#include "BodySetup.generated.h"

class UPhysicalMaterial;

UENUM()
enum EBodyCollisionResponse : int
{
	BodyCollision_Enabled,
	BodyCollision_Disabled,
};

/** The simple collision of a mesh, shared by all that use it. */
UCLASS(hidecategories=Object, EditInlineNew, MinimalAPI)
class ENGINE_API UBodySetup : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=BodySetup, meta=(DisplayName="Primitives", NoResetToDefault))
	FKAggregateGeom AggGeom;

	UPROPERTY(EditAnywhere, Category=Physics, meta=(DisplayName="Simple Collision Physical Material"))
	TObjectPtr<UPhysicalMaterial> PhysMaterial = nullptr;

	/** The body of a bone can be left out of its mesh's collision, as that of a wheel must be. */
	UPROPERTY(EditAnywhere, Category=Collision)
	TEnumAsByte<EBodyCollisionResponse> CollisionReponse = BodyCollision_Enabled;

	/** The bone that the body follows. */
	UPROPERTY()
	FName BoneName;

	UPhysicalMaterial* GetPhysMaterial() const { return PhysMaterial; }
	/** Returns the collision geometry. It is built on first use, so later changes of the elements have no effect. Game thread only. */
	TSharedPtr<const FCollisionGeometry> GetGeometry() const;

private:
	mutable TSharedPtr<const FCollisionGeometry> Geometry;
};
