#pragma once

#include "Engine/Brush.h"
#include "Volume.generated.h"

/** A part of space that says something about what is in it. */
UCLASS(abstract, hidecategories=(Brush, Physics), ConversionRoot)
class ENGINE_API AVolume : public ABrush
{
	GENERATED_BODY()

public:
	AVolume(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Whether a point, or a ball around it, lies in the volume or touches it; also where the volume does not collide. */
	bool EncompassesPoint(FVector Point, float SphereRadius = 0.f, float* OutDistanceToPoint = nullptr) const;
	FBoxSphereBounds GetBounds() const;
};
