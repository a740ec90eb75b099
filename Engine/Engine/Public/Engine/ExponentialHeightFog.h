#pragma once

#include "GameFramework/Info.h"
#include "ExponentialHeightFog.generated.h"

/** The height fog of a level. It is not rendered. */
UCLASS(showcategories=(Movement, Rendering, Transformation), ClassGroup=Fog, MinimalAPI)
class ENGINE_API AExponentialHeightFog : public AInfo
{
	GENERATED_BODY()
};
