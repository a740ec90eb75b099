#pragma once

#include "Components/SceneComponent.h"
#include "SceneCaptureComponent2D.generated.h"

/** A 2D scene capture. Nothing is rendered, so only its transform and its size matter. */
UCLASS(hidecategories=(Collision, Object, Physics, SceneComponent), ClassGroup=Rendering, editinlinenew, meta=(BlueprintSpawnableComponent))
class ENGINE_API USceneCaptureComponent2D : public USceneComponent
{
	GENERATED_BODY()

public:
	/** World units from the left to the right edge of an orthographic picture. */
	UPROPERTY(interp, EditAnywhere, BlueprintReadWrite, Category=Projection)
	float OrthoWidth = 512.f;
};
