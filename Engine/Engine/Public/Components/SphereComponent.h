/*
 * Gives a collision sphere whose radius is stored without scale. The scaled getter multiplies it
 * by the component's scale on each call, so a change of scale needs no update of the stored
 * radius.
 */
#pragma once

#include "Components/ShapeComponent.h"
#include "SphereComponent.generated.h"

UCLASS(ClassGroup="Collision", editinlinenew, hidecategories=(Object, LOD, Lighting, TextureStreaming), meta=(DisplayName="Sphere Collision", BlueprintSpawnableComponent))
class ENGINE_API USphereComponent : public UShapeComponent
{
	GENERATED_BODY()

public:
	/** Sets the unscaled radius. The sphere is scaled by the smallest component of the scale. */
	void SetSphereRadius(float InSphereRadius, bool bUpdateOverlaps = true);
	/* Writes the field alone, without the overlap option that SetSphereRadius offers, so it suits
	   setup before the component is in use. */
	void InitSphereRadius(float InSphereRadius) { SphereRadius = InSphereRadius; }
	float GetUnscaledSphereRadius() const { return SphereRadius; }
	/* Signs are dropped: a scale of (2, -0.5, 3) gives 0.5, so a radius of 32 becomes 16. */
	float GetShapeScale() const { return static_cast<float>(GetComponentScale().GetAbsMin()); }
	float GetScaledSphereRadius() const { return SphereRadius * GetShapeScale(); }

	virtual FCollisionShape GetCollisionShape(float Inflation = 0.f) const override;
	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual void CalcBoundingCylinder(float& CylinderRadius, float& CylinderHalfHeight) const override;

protected:
	virtual FCollisionShape GetUnscaledShape() const override { return FCollisionShape::MakeSphere(SphereRadius); }

	/* ClampMin limits what is typed in the editor, not what code assigns. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Shape, meta=(ClampMin="0", UIMin="0"))
	float SphereRadius = 32.f;
};
