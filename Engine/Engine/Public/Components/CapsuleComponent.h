#pragma once

#include "Components/ShapeComponent.h"
#include "CapsuleComponent.generated.h"

/** An upright cylinder with half a sphere at each end. */
UCLASS(ClassGroup="Collision", editinlinenew, hidecategories=(Object, LOD, Lighting, TextureStreaming), meta=(DisplayName="Capsule Collision", BlueprintSpawnableComponent))
class ENGINE_API UCapsuleComponent : public UShapeComponent
{
	GENERATED_BODY()

public:
	UCapsuleComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Sets the radius and the half height, both unscaled. The half height includes the hemisphere. */
	virtual void SetCapsuleSize(float InRadius, float InHalfHeight, bool bUpdateOverlaps = true);
	void InitCapsuleSize(float InRadius, float InHalfHeight);
	void SetCapsuleHalfHeight(float HalfHeight, bool bUpdateOverlaps = true) { SetCapsuleSize(CapsuleRadius, HalfHeight, bUpdateOverlaps); }
	float GetUnscaledCapsuleRadius() const { return CapsuleRadius; }
	float GetUnscaledCapsuleHalfHeight() const { return CapsuleHalfHeight; }
	float GetShapeScale() const;
	float GetScaledCapsuleRadius() const { return CapsuleRadius * GetShapeScale(); }
	float GetScaledCapsuleHalfHeight() const { return CapsuleHalfHeight * GetShapeScale(); }
	void GetScaledCapsuleSize(float& OutRadius, float& OutHalfHeight) const
	{
		OutRadius = GetScaledCapsuleRadius();
		OutHalfHeight = GetScaledCapsuleHalfHeight();
	}

	virtual FCollisionShape GetCollisionShape(float Inflation = 0.f) const override;
	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual void CalcBoundingCylinder(float& CylinderRadius, float& CylinderHalfHeight) const override;

protected:
	virtual FCollisionShape GetUnscaledShape() const override { return FCollisionShape::MakeCapsule(CapsuleRadius, CapsuleHalfHeight); }
	virtual FTransform GetBodyTransform() const override;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Shape, meta=(ClampMin="0", UIMin="0"))
	float CapsuleHalfHeight;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Shape, meta=(ClampMin="0", UIMin="0"))
	float CapsuleRadius;
};
