#pragma once

#include "GameFramework/Info.h"
#include "ExponentialHeightFog.generated.h"

/** The fog of a level. Nobody sees it here. */
UCLASS(showcategories=(Movement, Rendering, Transformation), ClassGroup=Fog, MinimalAPI)
class ENGINE_API AExponentialHeightFog : public AInfo
{
	GENERATED_BODY()
};
