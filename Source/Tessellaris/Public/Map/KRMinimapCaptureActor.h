#pragma once

#include "Engine/SceneCapture2D.h"
#include "KRMinimapCaptureActor.generated.h"

/** Marks the square of the world that the map shows. */
UCLASS()
class TESSELLARIS_API AKRMinimapCaptureActor : public ASceneCapture2D
{
	GENERATED_BODY()
};
