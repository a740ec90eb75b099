#pragma once

#include "Components/SceneComponent.h"
#include "Engine/TextureRenderTarget2D.h"
#include "SceneCaptureComponent2D.generated.h"

class UPrimitiveComponent;

UENUM()
namespace ECameraProjectionMode
{
	enum Type : int
	{
		Perspective,
		Orthographic,
	};
}

/** What a scene capture writes to its target. */
UENUM()
enum ESceneCaptureSource : int
{
	SCS_SceneColorHDR,
	SCS_SceneDepth,
};

/** A 2D scene capture. This is a shell: it keeps its settings and counts the captures, and renders nothing. */
UCLASS(hidecategories=(Collision, Object, Physics, SceneComponent), ClassGroup=Rendering, editinlinenew, meta=(BlueprintSpawnableComponent))
class ENGINE_API USceneCaptureComponent2D : public USceneComponent
{
	GENERATED_BODY()

public:
	/** World units from the left to the right edge of an orthographic picture. */
	UPROPERTY(interp, EditAnywhere, BlueprintReadWrite, Category=Projection)
	float OrthoWidth = 512.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Projection)
	TEnumAsByte<ECameraProjectionMode::Type> ProjectionType = ECameraProjectionMode::Perspective;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SceneCapture)
	TEnumAsByte<ESceneCaptureSource> CaptureSource = SCS_SceneColorHDR;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SceneCapture)
	TObjectPtr<UTextureRenderTarget2D> TextureTarget;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SceneCapture)
	bool bCaptureEveryFrame = true;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SceneCapture)
	bool bCaptureOnMovement = true;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SceneCapture)
	FString ProfilingEventName;

	/** If it is not empty, only these are in the picture. */
	UPROPERTY(EditAnywhere, Category=SceneCapture)
	TArray<TWeakObjectPtr<UPrimitiveComponent>> ShowOnlyComponents;

	void ClearShowOnlyComponents() { ShowOnlyComponents.Reset(); }
	/** Adds all primitives of the actor. */
	void ShowOnlyActorComponents(AActor* InActor, const bool bIncludeFromChildActors = false);

	void CaptureScene() { ++NumRecordedCaptures; }

	/** How often CaptureScene was called. For tests; the real engine has no such member. */
	int32 NumRecordedCaptures = 0;
};
