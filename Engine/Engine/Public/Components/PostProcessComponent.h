#pragma once

#include "Components/SceneComponent.h"
#include "PostProcessComponent.generated.h"

/** Changes the picture of the cameras near it. A shell: it keeps its weight. */
UCLASS()
class ENGINE_API UPostProcessComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	/** From 0 for no effect to 1 for the full effect. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=PostProcessVolume)
	float BlendWeight = 1.f;
};
