#pragma once

#include "Components/SceneComponent.h"
#include "ExponentialHeightFogComponent.generated.h"

/** The second of the two layers of a height fog. */
USTRUCT(BlueprintType)
struct FExponentialHeightFogData
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=FogData)
	float FogDensity = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=FogData)
	float FogHeightFalloff = 0.2f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=FogData)
	float FogHeightOffset = 0.f;
};

/** A fog that thins out with the height above it. This is a shell: it keeps its values, and hides nothing. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API UExponentialHeightFogComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float FogDensity = 0.02f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float FogHeightFalloff = 0.2f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float FullyDirectionalInscatteringColorDistance = 100000.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float NonDirectionalInscatteringColorDistance = 1000.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float DirectionalInscatteringExponent = 4.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float DirectionalInscatteringStartDistance = 10000.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float FogMaxOpacity = 1.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float StartDistance = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	float FogCutoffDistance = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	FLinearColor FogInscatteringLuminance = FLinearColor::Black;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	FLinearColor DirectionalInscatteringLuminance = FLinearColor::Black;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ExponentialHeightFogComponent)
	FExponentialHeightFogData SecondFogData;

	void SetFogDensity(float Value) { FogDensity = Value; }
	void SetFogHeightFalloff(float Value) { FogHeightFalloff = Value; }
	void SetFullyDirectionalInscatteringColorDistance(float Value) { FullyDirectionalInscatteringColorDistance = Value; }
	void SetNonDirectionalInscatteringColorDistance(float Value) { NonDirectionalInscatteringColorDistance = Value; }
	void SetDirectionalInscatteringExponent(float Value) { DirectionalInscatteringExponent = Value; }
	void SetDirectionalInscatteringStartDistance(float Value) { DirectionalInscatteringStartDistance = Value; }
	void SetFogMaxOpacity(float Value) { FogMaxOpacity = Value; }
	void SetStartDistance(float Value) { StartDistance = Value; }
	void SetFogCutoffDistance(float Value) { FogCutoffDistance = Value; }
	void SetFogInscatteringColor(FLinearColor Value) { FogInscatteringLuminance = Value; }
	void SetDirectionalInscatteringColor(FLinearColor Value) { DirectionalInscatteringLuminance = Value; }
	void SetSecondFogDensity(float Value) { SecondFogData.FogDensity = Value; }
	void SetSecondFogHeightFalloff(float Value) { SecondFogData.FogHeightFalloff = Value; }
	void SetSecondFogHeightOffset(float Value) { SecondFogData.FogHeightOffset = Value; }
};
