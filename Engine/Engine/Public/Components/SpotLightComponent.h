#pragma once

#include "Components/LightComponent.h"
#include "SpotLightComponent.generated.h"

class UMaterialInterface;

/**
 * A cone of light. This is a shell: it keeps its values, and lights nothing.
 *
 * In the engine, most of these members belong to base classes that nothing else uses here.
 */
UCLASS(Blueprintable, ClassGroup=Lights, meta=(BlueprintSpawnableComponent))
class ENGINE_API USpotLightComponent : public ULightComponent
{
	GENERATED_BODY()

public:
	void SetAttenuationRadius(float NewRadius) { AttenuationRadius = NewRadius; }
	void SetInnerConeAngle(float NewInnerConeAngle) { InnerConeAngle = NewInnerConeAngle; }
	void SetOuterConeAngle(float NewOuterConeAngle) { OuterConeAngle = NewOuterConeAngle; }
	void SetLightFalloffExponent(float NewLightFalloffExponent) { LightFalloffExponent = NewLightFalloffExponent; }
	void SetLightFunctionMaterial(UMaterialInterface* NewLightFunctionMaterial) { LightFunctionMaterial = NewLightFunctionMaterial; }

	/** The distance that the light reaches. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	float AttenuationRadius = 1000.f;

	// In degrees, from the axis of the cone.

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	float InnerConeAngle = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	float OuterConeAngle = 44.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Light)
	float LightFalloffExponent = 8.f;

	/** A material that shapes the light. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=LightFunction)
	TObjectPtr<UMaterialInterface> LightFunctionMaterial;

	/** The distance from the view beyond which the light is not drawn; 0 for no limit. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Performance)
	float MaxDrawDistance = 0.f;

	/** The distance over which the light fades out before MaxDrawDistance. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Performance)
	float MaxDistanceFadeRange = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=DistanceFieldShadows)
	bool bUseRayTracedDistanceFieldShadows = false;
};
