/*
 * Describes a mesh that is bent along one cubic segment, and builds collision boxes that follow
 * it. The boxes are built on demand, kept in Geometry and also give the bounds, so each change of
 * the curve or mesh has to clear Geometry before the bounds are updated.
 */
#include "Components/SplineMeshComponent.h"

#include "CollisionGeometry.h"
#include "Components/SplineComponent.h"
#include "Engine/StaticMesh.h"
#include "Math/RotationMatrix.h"

USplineMeshComponent::USplineMeshComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

void USplineMeshComponent::SetStartAndEnd(FVector StartPos, FVector StartTangent, FVector EndPos, FVector EndTangent, bool bUpdateMesh)
{
	SplineParams.StartPos = StartPos;
	SplineParams.StartTangent = StartTangent;
	SplineParams.EndPos = EndPos;
	SplineParams.EndTangent = EndTangent;
	UpdateIf(bUpdateMesh);
}

void USplineMeshComponent::UpdateMesh()
{
	// Has to come first: UpdateBounds leads to CalcBounds, which would otherwise reuse the old
	// boxes.
	Geometry = nullptr;
	if (IsRegistered())
	{
		UpdateBounds();
		CollisionChanged(true);
	}
}

bool USplineMeshComponent::SetStaticMesh(UStaticMesh* NewMesh)
{
	// Cleared before the call, since the base class updates bounds and collision itself when it
	// takes the mesh.
	Geometry = nullptr;
	return Super::SetStaticMesh(NewMesh);
}

FTransform USplineMeshComponent::CalcSliceTransformAtSplineOffset(float Alpha) const
{
	const FSplineMeshParams& P = SplineParams;
	const FVector Place = FMath::CubicInterp(P.StartPos, P.StartTangent, P.EndPos, P.EndTangent, Alpha);
	const FVector Direction = FMath::CubicInterpDerivative(P.StartPos, P.StartTangent, P.EndPos, P.EndTangent, Alpha);
	const FQuat Roll(FVector::ForwardVector, FMath::Lerp(P.StartRoll, P.EndRoll, Alpha));
	const FVector2D Scale = FMath::Lerp(P.StartScale, P.EndScale, Alpha);
	// The roll is the right factor, so it turns the slice around its own X axis before that axis
	// is laid along the curve. X keeps scale 1, which limits the scale to the cross-section.
	return FTransform(FRotationMatrix::MakeFromXZ(Direction, SplineUpDir).ToQuat() * Roll, Place, FVector(1, Scale.X, Scale.Y));
}

TSharedPtr<const FCollisionGeometry> USplineMeshComponent::GetCollisionGeometry() const
{
	if (!Geometry && GetStaticMesh())
	{
		// The collision consists of straight boxes, which follow the curve and have the cross-section of the mesh.
		const FSplineMeshParams& P = SplineParams;
		const int32 NumPieces = USplineComponent::IsSegmentStraight(P.StartPos, P.StartTangent.GetSafeNormal(), P.EndPos, P.EndTangent.GetSafeNormal()) ? 1 : 8;
		const int32 Forward = ForwardAxis;
		const FBox Box = GetStaticMesh()->GetBoundingBox();
		const FVector Middle = Box.GetCenter(), Half = Box.GetExtent();
		// The two axes after the forward axis become Y and Z of the slice: Y and Z for forward X,
		// but Z and X for forward Y.
		const FVector Side(0, Middle[(Forward + 1) % 3], Middle[(Forward + 2) % 3]), Size(0, Half[(Forward + 1) % 3], Half[(Forward + 2) % 3]);
		TArray<FCollisionElement> Elements;
		for (int32 Piece = 0; Piece < NumPieces; ++Piece)
		{
			// Orientation and scale come from the middle of the piece, the length from its ends.
			// The first of 8 pieces runs from 0 to 0.125 and takes its slice at 0.0625.
			const FTransform Slice = CalcSliceTransformAtSplineOffset((Piece + 0.5f) / NumPieces);
			const FVector From = CalcSliceTransformAtSplineOffset((float)Piece / NumPieces).GetLocation(),
						  To = CalcSliceTransformAtSplineOffset((Piece + 1.f) / NumPieces).GetLocation();
			const FQuat Rotation = FRotationMatrix::MakeFromXZ(To - From, Slice.GetUnitAxis(EAxis::Z)).ToQuat();
			const FVector Scale = Slice.GetScale3D();
			Elements.Add(FCollisionElement::Box(
				Size * Scale + FVector((To - From).Size() * 0.5, 0, 0), (From + To) * 0.5 + Rotation.RotateVector(Side * Scale), Rotation));
		}
		Geometry = FCollisionGeometry::Make(MoveTemp(Elements));
	}
	return Geometry;
}

FBoxSphereBounds USplineMeshComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	const TSharedPtr<const FCollisionGeometry> Shape = GetCollisionGeometry();
	return Shape ? FBoxSphereBounds(Shape->GetBounds(LocalToWorld)) : FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(SplineMeshComponent)
