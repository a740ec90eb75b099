#pragma once

#include "Components/PrimitiveComponent.h"
#include "BrushComponent.generated.h"

/** The shape of a volume: the simple shapes of its body setup or, without one, a cube of two metres. */
UCLASS(editinlinenew, MinimalAPI, hidecategories=(Physics, Lighting, Rendering), showcategories=(Mobility, "Rendering|Material"))
class ENGINE_API UBrushComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UBrushComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, Instanced, Category=Brush)
	TObjectPtr<UBodySetup> BrushBodySetup = nullptr;

	/** Keeps the shape for questions about distances, also while the collision is off. */
	UPROPERTY(EditAnywhere, Category=Collision)
	bool bAlwaysCreatePhysicsState = false;

	virtual UBodySetup* GetBodySetup() override { return BrushBodySetup; }
	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const override;
};
