/*
 * Gives a landscape its collision: a component builds a shape from a grid of heights, and the
 * actor owns one such component as its root. The shape is built when it is first asked for and
 * then kept, so code that replaces the heights must also drop the shape.
 */
#include "Landscape.h"

#include "CollisionGeometry.h"
#include "LandscapeHeightfieldCollisionComponent.h"

ULandscapeHeightfieldCollisionComponent::ULandscapeHeightfieldCollisionComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	static const FName BlockAll(TEXT("BlockAll"));
	BodyInstance.SetCollisionProfileName(BlockAll);
	Mobility = EComponentMobility::Static;
	bGenerateOverlapEvents = false;
}

void ULandscapeHeightfieldCollisionComponent::SetHeightField(const FKHeightFieldElem& NewHeightField)
{
	HeightField = NewHeightField;
	// The old shape must go before the bounds are updated, because CalcBounds measures whatever
	// GetCollisionGeometry returns.
	Geometry = nullptr;
	if (IsRegistered())
	{
		UpdateBounds();
		CollisionChanged(true);
	}
}

void ULandscapeHeightfieldCollisionComponent::PostLoad()
{
	Super::PostLoad();
	// Loading may have replaced the heights, so a shape that was built earlier no longer counts.
	Geometry = nullptr;
}

TSharedPtr<const FCollisionGeometry> ULandscapeHeightfieldCollisionComponent::GetCollisionGeometry() const
{
	// Without heights the result is null and nothing is kept, so a later call tries again.
	if (!Geometry && HeightField.Heights.Num() > 0)
	{
		FKAggregateGeom AggGeom;
		AggGeom.HeightFieldElems.Add(HeightField);
		Geometry = AggGeom.MakeGeometry(GetPathName());
	}
	return Geometry;
}

FBoxSphereBounds ULandscapeHeightfieldCollisionComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	const TSharedPtr<const FCollisionGeometry> Shape = GetCollisionGeometry();
	const FBox Box = Shape ? Shape->GetBounds(LocalToWorld) : FBox(ForceInit);
	// Without a shape, the bounds shrink to a point at the component's location.
	return Box.IsValid ? FBoxSphereBounds(Box) : FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
}

ALandscapeProxy::ALandscapeProxy(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	Ground = CreateDefaultSubobject<ULandscapeHeightfieldCollisionComponent>(TEXT("Ground"));
	// Four heights with NumX = 2 make a grid of 2 by 2 points, which is a single cell from -50000
	// to 50000 on both axes.
	Ground->HeightField.Origin = FVector(-50000, -50000, 0);
	Ground->HeightField.CellSize = 100000.f;
	Ground->HeightField.NumX = 2;
	Ground->HeightField.Heights = { 0.f, 0.f, 0.f, 0.f };
	RootComponent = Ground;
}

ALandscape::ALandscape(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Landscape)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LandscapeProxy)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LandscapeHeightfieldCollisionComponent)
