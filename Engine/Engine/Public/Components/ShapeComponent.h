#pragma once

#include "Components/PrimitiveComponent.h"
#include "ShapeComponent.generated.h"

/** A simple shape that only collides. */
UCLASS(abstract, hidecategories=(Object, LOD, Lighting, TextureStreaming, Activation, "Components|Activation"), editinlinenew, meta=(BlueprintSpawnableComponent), showcategories=(Mobility))
class ENGINE_API UShapeComponent : public UPrimitiveComponent
{
	GENERATED_BODY()
};
