#pragma once

#include "Components/ShapeComponent.h"
#include "BoxComponent.generated.h"

UCLASS(ClassGroup="Collision", hidecategories=(Object, LOD, Lighting, TextureStreaming), editinlinenew, meta=(DisplayName="Box Collision", BlueprintSpawnableComponent))
class ENGINE_API UBoxComponent : public UShapeComponent
{
	GENERATED_BODY()

public:
	/** Sets the box's extent, which is half its size before the component's scale is applied. */
	void SetBoxExtent(FVector InBoxExtent, bool bUpdateOverlaps = true);
	void InitBoxExtent(const FVector& InBoxExtent) { BoxExtent = InBoxExtent; }
	FVector GetScaledBoxExtent() const { return BoxExtent * GetComponentScale().GetAbs(); }
	FVector GetUnscaledBoxExtent() const { return BoxExtent; }

	virtual FCollisionShape GetCollisionShape(float Inflation = 0.f) const override;
	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;

protected:
	virtual FCollisionShape GetUnscaledShape() const override { return FCollisionShape::MakeBox(BoxExtent); }

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Shape)
	FVector BoxExtent = FVector(32, 32, 32);
};
