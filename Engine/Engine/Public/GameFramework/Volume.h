#pragma once

#include "Engine/Brush.h"
#include "Volume.generated.h"

/** A region of space that affects or marks what is inside it. */
UCLASS(abstract, hidecategories=(Brush, Physics), ConversionRoot)
class ENGINE_API AVolume : public ABrush
{
	GENERATED_BODY()

public:
	AVolume(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Returns whether a point, or a sphere around it, is inside the volume or touches it. Works even if the volume's collision is off. */
	bool EncompassesPoint(FVector Point, float SphereRadius = 0.f, float* OutDistanceToPoint = nullptr) const;
	FBoxSphereBounds GetBounds() const;
};
