#pragma once

#include "Components/LightComponent.h"
#include "SpotLightComponent.generated.h"

/** A cone of light. This is a shell: it has a place and a visibility, and lights nothing. */
UCLASS(Blueprintable, ClassGroup=Lights, meta=(BlueprintSpawnableComponent))
class ENGINE_API USpotLightComponent : public ULightComponent
{
	GENERATED_BODY()
};
