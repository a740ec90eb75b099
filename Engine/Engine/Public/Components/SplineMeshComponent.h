/*
 * Bends a static mesh along one cubic curve, described by a position, tangent, scale and roll at
 * each end. Setters store their value in SplineParams or in the component's own fields, then call
 * UpdateMesh unless told not to. CalcSliceTransformAtSplineOffset gives the cross-section at a
 * fraction of the curve, and the collision geometry is held in a shared pointer.
 */
#pragma once

#include "Components/StaticMeshComponent.h"
#include "SplineMeshComponent.generated.h"

UENUM(BlueprintType)
namespace ESplineMeshAxis
{
	/* The plain enum inside a namespace keeps the values qualified, as in ESplineMeshAxis::X, and
	   still works with TEnumAsByte. */
	enum Type : int
	{
		X,
		Y,
		Z,
	};
}

/** The cubic curve that a spline mesh follows, in the space of its component. */
USTRUCT()
struct FSplineMeshParams
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FVector StartPos = FVector::ZeroVector;

	/* With the other defaults this makes a straight piece: both tangents equal the step from start
	   to end, (100, 0, 0), so a cubic Hermite curve passes X = 50 at its middle. */
	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FVector StartTangent = FVector(100, 0, 0);

	/* Two components are enough because a cross-section has no extent along the curve. */
	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FVector2D StartScale = FVector2D(1, 1);

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	float StartRoll = 0.f;

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FVector EndPos = FVector(100, 0, 0);

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FVector EndTangent = FVector(100, 0, 0);

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FVector2D EndScale = FVector2D(1, 1);

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	float EndRoll = 0.f;
};

/** A mesh bent along a cubic curve. Its collision is a row of boxes. */
UCLASS(ClassGroup=Rendering, hidecategories=(Physics), meta=(BlueprintSpawnableComponent))
class ENGINE_API USplineMeshComponent : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	USplineMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, Category=SplineMesh, meta=(ShowOnlyInnerProperties))
	FSplineMeshParams SplineParams;

	UPROPERTY(EditAnywhere, AdvancedDisplay, Category=SplineMesh)
	FVector SplineUpDir = FVector::UpVector;

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	TEnumAsByte<ESplineMeshAxis::Type> ForwardAxis = ESplineMeshAxis::X;

	/* When several values change together, pass false to all calls but the last, or call
	   UpdateMesh once at the end. */
	void SetStartAndEnd(FVector StartPos, FVector StartTangent, FVector EndPos, FVector EndTangent, bool bUpdateMesh = true);
	FVector GetStartPosition() const { return SplineParams.StartPos; }
	FVector GetStartTangent() const { return SplineParams.StartTangent; }
	FVector GetEndPosition() const { return SplineParams.EndPos; }
	FVector GetEndTangent() const { return SplineParams.EndTangent; }
	void SetStartScale(FVector2D StartScale = FVector2D(1, 1), bool bUpdateMesh = true)
	{
		SplineParams.StartScale = StartScale;
		UpdateIf(bUpdateMesh);
	}
	void SetEndScale(FVector2D EndScale = FVector2D(1, 1), bool bUpdateMesh = true)
	{
		SplineParams.EndScale = EndScale;
		UpdateIf(bUpdateMesh);
	}
	void SetSplineUpDir(const FVector& InSplineUpDir, bool bUpdateMesh = true)
	{
		/* Only the direction is kept: (0, 0, 2) is stored as (0, 0, 1). A vector too short to
		   normalise is stored as zero. Assigning the public field directly skips this step. */
		SplineUpDir = InSplineUpDir.GetSafeNormal();
		UpdateIf(bUpdateMesh);
	}
	void SetForwardAxis(ESplineMeshAxis::Type InForwardAxis, bool bUpdateMesh = true)
	{
		ForwardAxis = InForwardAxis;
		UpdateIf(bUpdateMesh);
	}
	/* Call this after writing SplineParams directly or after setters that were passed false, since
	   neither triggers it. */
	void UpdateMesh();
	/** Returns the transform of the cross-section at Alpha, which runs from 0 to 1 along the curve. */
	FTransform CalcSliceTransformAtSplineOffset(float Alpha) const;

	virtual bool SetStaticMesh(UStaticMesh* NewMesh) override;
	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const override;

private:
	void UpdateIf(bool bUpdate)
	{
		if (bUpdate)
		{
			UpdateMesh();
		}
	}

	/* Mutable so that const methods such as GetCollisionGeometry can assign it. Whoever holds a
	   copy of the shared pointer keeps that geometry alive even after this field is reset. */
	mutable TSharedPtr<const FCollisionGeometry> Geometry;
};
