/*
 * Gives brushes and volumes their collision shape, their bounds and a test for whether a point
 * lies inside or near them. The brush component supplies the geometry, and the volume queries go
 * through it with the component's transform. Each constructor adjusts what its base class has set,
 * so the base must run first.
 */
#include "GameFramework/Volume.h"

#include "CollisionGeometry.h"
#include "Components/BrushComponent.h"
#include "Engine/BlockingVolume.h"
#include "PhysicsEngine/BodySetup.h"

UBrushComponent::UBrushComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	static const FName OverlapAll(TEXT("OverlapAll"));
	BodyInstance.SetCollisionProfileName(OverlapAll);
	bHiddenInGame = true;
}

TSharedPtr<const FCollisionGeometry> UBrushComponent::GetCollisionGeometry() const
{
	// MakeBox takes half extents, so a brush without a body setup acts as a cube 200 units wide.
	// All such brushes share this one object.
	static const TSharedPtr<const FCollisionGeometry> Cube = FCollisionGeometry::Make(FCollisionShape::MakeBox(FVector(100)));
	return BrushBodySetup ? BrushBodySetup->GetGeometry() : Cube;
}

FBoxSphereBounds UBrushComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	const FBox Box = GetCollisionGeometry()->GetBounds(LocalToWorld);
	// Geometry without a valid box still gets a position, with zero size.
	return Box.IsValid ? FBoxSphereBounds(Box) : FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
}

ABrush::ABrush(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	BrushComponent = CreateDefaultSubobject<UBrushComponent>(TEXT("BrushComponent0"));
	BrushComponent->SetMobility(EComponentMobility::Static);
	BrushComponent->SetGenerateOverlapEvents(false);
	RootComponent = BrushComponent;
	SetHidden(true);
	SetCanBeDamaged(false);
}

AVolume::AVolume(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	// ABrush has turned overlap events off; volumes need them back on.
	GetBrushComponent()->SetGenerateOverlapEvents(true);
}

bool AVolume::EncompassesPoint(FVector Point, float SphereRadius, float* OutDistanceToPoint) const
{
	const UBrushComponent* Brush = GetBrushComponent();
	// Without a brush the distance is -1, which the range test below rejects for any radius. With
	// a radius of 0, only a distance of exactly 0 passes.
	const double Distance = Brush ? Brush->GetCollisionGeometry()->GetDistance(Brush->GetComponentTransform(), Point) : -1.0;
	if (OutDistanceToPoint)
	{
		*OutDistanceToPoint = static_cast<float>(Distance);
	}
	return Distance >= 0.0 && Distance <= SphereRadius;
}

FBoxSphereBounds AVolume::GetBounds() const
{
	return GetBrushComponent() ? GetBrushComponent()->CalcBounds(GetBrushComponent()->GetComponentTransform()) : FBoxSphereBounds(ForceInit);
}

ABlockingVolume::ABlockingVolume(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	// Replaces the OverlapAll profile set by the component's own constructor.
	GetBrushComponent()->SetCollisionProfileName(TEXT("InvisibleWall"));
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(BlockingVolume)
#include UE_INLINE_GENERATED_CPP_BY_NAME(Brush)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BrushComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(Volume)
