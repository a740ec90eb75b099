#pragma once

#include "GameFramework/Info.h"
#include "VolumetricCloudComponent.generated.h"

/** The clouds of a level. They are not rendered. */
UCLASS()
class ENGINE_API AVolumetricCloud : public AInfo
{
	GENERATED_BODY()
};
