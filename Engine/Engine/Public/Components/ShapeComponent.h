#pragma once

#include "Components/PrimitiveComponent.h"
#include "ShapeComponent.generated.h"

/** A simple shape that only collides. */
UCLASS(abstract, hidecategories=(Object, LOD, Lighting, TextureStreaming, Activation, "Components|Activation"), editinlinenew, meta=(BlueprintSpawnableComponent), showcategories=(Mobility))
class ENGINE_API UShapeComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UShapeComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Shape)
	uint8 bDrawOnlyIfSelected : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Navigation)
	uint8 bDynamicObstacle : 1;

	virtual TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const override;

protected:
	virtual FCollisionShape GetUnscaledShape() const { return FCollisionShape(); }
	/** Updates the component for a new size. Subclasses call it after every change of the size. */
	void ShapeChanged(bool bUpdateOverlaps);

private:
	mutable TSharedPtr<const FCollisionGeometry> Geometry;
};
