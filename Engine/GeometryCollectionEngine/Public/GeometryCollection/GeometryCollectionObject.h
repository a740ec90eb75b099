#pragma once

#include "UObject/Object.h"
#include "GeometryCollectionObject.generated.h"

/** The pieces into which a mesh breaks. This is a shell: it only identifies the asset. */
UCLASS(BlueprintType)
class ENGINE_API UGeometryCollection : public UObject
{
	GENERATED_BODY()
};
