#pragma once

#include "Camera/CameraTypes.h"
#include "Components/SceneComponent.h"
#include "CameraComponent.generated.h"

/** A point of view. A player whose view target owns an active camera looks through it. */
UCLASS(ClassGroup=Camera, Blueprintable, meta=(BlueprintSpawnableComponent))
class ENGINE_API UCameraComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	UCameraComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The horizontal field of view, in degrees. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraSettings)
	float FieldOfView = 90.f;

	/** Looks where the owning pawn's controller looks, instead of along the component. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraOptions)
	bool bUsePawnControlRotation = false;

	virtual void SetFieldOfView(float InFieldOfView) { FieldOfView = InFieldOfView; }
	virtual void GetCameraView(float DeltaTime, FMinimalViewInfo& DesiredView);

	/** Moves the view relative to the camera, and widens the field of view by some degrees. Adds to what has been added before. */
	void AddAdditiveOffset(const FTransform& Transform, float FOV);
	void ClearAdditiveOffset();
	void GetAdditiveOffset(FTransform& OutAdditiveOffset, float& OutAdditiveFOVOffset) const;

protected:
	FTransform AdditiveOffset;
	float AdditiveFOVOffset = 0.f;
};
