#pragma once

#include "Components/SceneComponent.h"
#include "RadialForceComponent.generated.h"

/** Pushes simulated bodies away from itself. This is a shell: it keeps its settings, and pushes nothing. */
UCLASS(hidecategories=(Object, LOD, Lighting, TextureStreaming), editinlinenew, meta=(BlueprintSpawnableComponent), ClassGroup=Physics)
class ENGINE_API URadialForceComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	/** How far the force reaches. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RadialForceComponent)
	float Radius = 200.f;
};
