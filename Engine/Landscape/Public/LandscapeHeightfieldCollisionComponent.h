/*
 * Declares a collision component that keeps its heights as an editable property and derives the
 * shape and the bounds from them.
 */
#pragma once

#include "Components/PrimitiveComponent.h"
#include "PhysicsEngine/AggregateGeom.h"
#include "LandscapeHeightfieldCollisionComponent.generated.h"

/** A part of a landscape, as a grid of heights for collision. */
UCLASS()
class LANDSCAPE_API ULandscapeHeightfieldCollisionComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	ULandscapeHeightfieldCollisionComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/* Once the shape exists, change this through SetHeightField, because a direct write leaves the
	   old shape in use. */
	UPROPERTY(EditAnywhere, Category=Landscape)
	FKHeightFieldElem HeightField;

	void SetHeightField(const FKHeightFieldElem& NewHeightField);

	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const override;
	virtual void PostLoad() override;

private:
	/* Mutable, because the const getter fills it on demand. */
	mutable TSharedPtr<const FCollisionGeometry> Geometry;
};
