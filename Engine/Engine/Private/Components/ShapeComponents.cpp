/*
 * Gives box, sphere and capsule components their collision geometry, bounds and sizes. Geometry is
 * made from the unscaled shape on first request and then cached. The Set functions write the new
 * size and call ShapeChanged, which drops the cache and, on a registered component, refreshes
 * bounds, bodies and, if asked, overlaps. GetCollisionShape instead answers with the scaled size
 * plus an inflation, clamped at zero. Sphere and capsule bounds use the smallest axis scale alone,
 * so that the shape stays round, while box bounds take the full transform.
 */
#include "Components/BoxComponent.h"
#include "CollisionGeometry.h"
#include "Components/CapsuleComponent.h"
#include "Components/SphereComponent.h"

#include "Engine/CollisionProfile.h"

UShapeComponent::UShapeComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bDrawOnlyIfSelected(false)
	, bDynamicObstacle(false)
{
	static const FName OverlapAllDynamic(TEXT("OverlapAllDynamic"));
	BodyInstance.SetCollisionProfileName(OverlapAllDynamic);
	bHiddenInGame = true;
	CastShadow = false;
}

TSharedPtr<const FCollisionGeometry> UShapeComponent::GetCollisionGeometry() const
{
	if (!Geometry)
	{
		Geometry = FCollisionGeometry::Make(GetUnscaledShape()); // without the scale, which the body has itself
	}
	return Geometry;
}

void UShapeComponent::ShapeChanged(bool bUpdateOverlaps)
{
	// Has to go before UpdateBodies, so that a request for geometry during the update builds it
	// from the new size. An unregistered component stops here and builds its geometry on demand.
	Geometry = nullptr;
	if (IsRegistered())
	{
		UpdateBounds();
		UpdateBodies(true);
		if (bUpdateOverlaps)
		{
			UpdateOverlaps();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Box

void UBoxComponent::SetBoxExtent(FVector InBoxExtent, bool bUpdateOverlaps)
{
	BoxExtent = InBoxExtent;
	ShapeChanged(bUpdateOverlaps);
}

FCollisionShape UBoxComponent::GetCollisionShape(float Inflation) const
{
	// A negative inflation larger than a half extent flattens that axis to zero instead of turning
	// it inside out: (10, 20, 30) with -15 gives (0, 5, 15).
	return FCollisionShape::MakeBox((GetScaledBoxExtent() + Inflation).ComponentMax(FVector::ZeroVector));
}

FBoxSphereBounds UBoxComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	return FBoxSphereBounds(FBox(-BoxExtent, BoxExtent)).TransformBy(LocalToWorld);
}

// ---------------------------------------------------------------------------------------------------------------------
// Sphere

void USphereComponent::SetSphereRadius(float InSphereRadius, bool bUpdateOverlaps)
{
	SphereRadius = InSphereRadius;
	ShapeChanged(bUpdateOverlaps);
}

FCollisionShape USphereComponent::GetCollisionShape(float Inflation) const
{
	return FCollisionShape::MakeSphere(FMath::Max(0.f, GetScaledSphereRadius() + Inflation));
}

FBoxSphereBounds USphereComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	// A radius of 50 under the scale (1, 2, 3) stays 50.
	const double Radius = SphereRadius * LocalToWorld.GetMinimumAxisScale();
	return FBoxSphereBounds(LocalToWorld.GetLocation(), FVector(Radius), Radius);
}

void USphereComponent::CalcBoundingCylinder(float& CylinderRadius, float& CylinderHalfHeight) const
{
	CylinderRadius = CylinderHalfHeight = GetScaledSphereRadius();
}

// ---------------------------------------------------------------------------------------------------------------------
// Capsule

UCapsuleComponent::UCapsuleComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, CapsuleHalfHeight(44.f)
	, CapsuleRadius(22.f)
{}

// Writes the fields alone, without dropping cached geometry or refreshing anything; SetCapsuleSize
// adds that through ShapeChanged.
void UCapsuleComponent::InitCapsuleSize(float InRadius, float InHalfHeight)
{
	CapsuleRadius = FMath::Max(0.f, InRadius);
	// The half height includes the round end, so it can't be less than the radius: radius 50 with
	// half height 20 gives 50, which is a sphere.
	CapsuleHalfHeight = FMath::Max3(0.f, InHalfHeight, InRadius);
}

void UCapsuleComponent::SetCapsuleSize(float InRadius, float InHalfHeight, bool bUpdateOverlaps)
{
	InitCapsuleSize(InRadius, InHalfHeight);
	ShapeChanged(bUpdateOverlaps);
}

// Absolute values keep a mirrored scale positive: (-2, 3, 4) gives 2.
float UCapsuleComponent::GetShapeScale() const { return static_cast<float>(GetComponentScale().GetAbsMin()); }

/** The scale changes radius and height alike. */
FTransform UCapsuleComponent::GetBodyTransform() const
{
	FTransform Transform = GetComponentTransform();
	Transform.SetScale3D(FVector(GetShapeScale()));
	return Transform;
}

FCollisionShape UCapsuleComponent::GetCollisionShape(float Inflation) const
{
	return FCollisionShape::MakeCapsule(FMath::Max(0.f, GetScaledCapsuleRadius() + Inflation), FMath::Max(0.f, GetScaledCapsuleHalfHeight() + Inflation));
}

FBoxSphereBounds UCapsuleComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	// The box contains the spheres at both ends.
	const double Scale = LocalToWorld.GetMinimumAxisScale();
	// Half the segment between the end spheres' centres, projected on the world axes; adding the
	// radius gives the box. With radius 22 and half height 44, an upright capsule gets (0, 0, 22)
	// + 22 = (22, 22, 44), and one lying along X gets (44, 22, 22).
	const FVector Axis = LocalToWorld.GetRotation().GetAxisZ().GetAbs() * ((CapsuleHalfHeight - CapsuleRadius) * Scale);
	return FBoxSphereBounds(LocalToWorld.GetLocation(), Axis + FVector(CapsuleRadius * Scale), CapsuleHalfHeight * Scale);
}

void UCapsuleComponent::CalcBoundingCylinder(float& CylinderRadius, float& CylinderHalfHeight) const
{
	CylinderRadius = GetScaledCapsuleRadius();
	CylinderHalfHeight = GetScaledCapsuleHalfHeight();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ShapeComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BoxComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SphereComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(CapsuleComponent)
