/*
 * Wraps one scene capture component in an actor and gives callers access to it.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "SceneCapture2D.generated.h"

class USceneCaptureComponent2D;

/** A camera actor that captures the scene and belongs to no player. */
UCLASS(hidecategories=(Collision, Material, Attachment, Actor), MinimalAPI)
class ENGINE_API ASceneCapture2D : public AActor
{
	GENERATED_BODY()

public:
	ASceneCapture2D(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	USceneCaptureComponent2D* GetCaptureComponent2D() const { return CaptureComponent2D; }

private:
	/* Unreal rejects Blueprint access to a private member without AllowPrivateAccess. Being a
	   UPROPERTY also keeps the component referenced for garbage collection. */
	UPROPERTY(VisibleAnywhere, BlueprintReadOnly, Category=DecalActor, meta=(AllowPrivateAccess="true"))
	TObjectPtr<USceneCaptureComponent2D> CaptureComponent2D;
};
