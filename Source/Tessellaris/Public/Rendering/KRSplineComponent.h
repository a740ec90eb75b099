#pragma once

#include "Components/SplineComponent.h"
#include "KRSplineComponent.generated.h"

/** A spline that carries evenly spaced mesh pieces along its length. */
UCLASS( meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRSplineComponent : public USplineComponent
{
	GENERATED_BODY()

	// TODO(Rendering): the mesh pieces and the collision boxes, built by UpdateSplineMeshes.
};
