#pragma once

#include "Camera/CameraComponent.h"
#include "CineCameraSettings.h"
#include "CineCameraComponent.generated.h"

/** A camera with a lens that focuses. The stand-in draws no picture, so focus and aperture are only kept. The real engine has a module for it. */
UCLASS(HideCategories=(CameraSettings), HideFunctions=(SetFieldOfView, SetAspectRatio), Blueprintable, ClassGroup=Camera, meta=(BlueprintSpawnableComponent),
	config=Engine)
class GAMEPLAYCAMERAS_API UCineCameraComponent : public UCameraComponent
{
	GENERATED_BODY()

public:
	UCineCameraComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Current Camera Settings")
	FCameraFocusSettings FocusSettings;

	/** In f-stops. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Current Camera Settings")
	float CurrentAperture = 2.8f;

	/** The distance at which the last view was sharp. */
	UPROPERTY(VisibleAnywhere, BlueprintReadOnly, Category="Current Camera Settings")
	float CurrentFocusDistance = 0.f;

	virtual void GetCameraView(float DeltaTime, FMinimalViewInfo& DesiredView) override;

protected:
	/** Returns 0 where the method has no distance, and for a tracked actor that is not there. */
	virtual float GetDesiredFocusDistance(const FVector& InLocation) const;
};
