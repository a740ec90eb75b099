#pragma once

#include "Components/SceneComponent.h"
#include "LightComponent.generated.h"

/** The base of all lights. This is a shell: a light keeps its values, and lights nothing. */
UCLASS(abstract, ClassGroup=Lights)
class ENGINE_API ULightComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	void SetIntensity(float NewIntensity) { Intensity = NewIntensity; }
	void SetLightColor(FLinearColor NewLightColor, bool bSRGB = true) { LightColor = NewLightColor.ToFColor(bSRGB); }
	void SetCastShadows(bool bNewValue) { CastShadows = bNewValue; }

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	float Intensity = 1.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	FColor LightColor = FColor::White;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	bool CastShadows = true;
};
