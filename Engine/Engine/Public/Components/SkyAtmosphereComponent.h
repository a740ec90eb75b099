#pragma once

#include "GameFramework/Info.h"
#include "SkyAtmosphereComponent.generated.h"

/** The air of a level. Nobody sees it here. */
UCLASS(showcategories=(Movement, Rendering, Transformation), ClassGroup=Fog, MinimalAPI)
class ENGINE_API ASkyAtmosphere : public AInfo
{
	GENERATED_BODY()
};
