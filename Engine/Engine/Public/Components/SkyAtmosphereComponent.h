#pragma once

#include "GameFramework/Info.h"
#include "SkyAtmosphereComponent.generated.h"

/** The atmosphere of a level. It is not rendered. */
UCLASS(showcategories=(Movement, Rendering, Transformation), ClassGroup=Fog, MinimalAPI)
class ENGINE_API ASkyAtmosphere : public AInfo
{
	GENERATED_BODY()
};
