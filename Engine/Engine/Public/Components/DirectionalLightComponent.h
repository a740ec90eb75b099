#pragma once

#include "Components/LightComponent.h"
#include "DirectionalLightComponent.generated.h"

/** The light of a far source, such as the sun. This is a shell: it keeps its values, and lights nothing. */
UCLASS(Blueprintable, ClassGroup=Lights, meta=(BlueprintSpawnableComponent))
class ENGINE_API UDirectionalLightComponent : public ULightComponent
{
	GENERATED_BODY()

public:
	/** How far the shadows of distance fields are traced. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	float TraceDistance = 10000.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	float CloudShadowStrength = 1.f;
};
