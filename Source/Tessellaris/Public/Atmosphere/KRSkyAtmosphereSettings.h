#pragma once

#include "CoreMinimal.h"
#include "KRSkyAtmosphereSettings.generated.h"

/** How the air scatters light at one moment. Each value has a flag that says whether it is set; only values that are set take part in blending. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSkyAtmosphereSettings
{
	GENERATED_BODY()

	/** Takes the values of the engine's default sky atmosphere, and sets no flag. */
	FSkyAtmosphereSettings();

	float RayleighScatteringScale;
	FLinearColor RayleighScattering;
	float RayleighExponentialDistribution;
	float MieScatteringScale;
	FLinearColor MieScattering;
	float MieAbsorptionScale;
	FLinearColor MieAbsorption;
	float MieAnisotropy;
	float MieExponentialDistribution;
	float OtherAbsorptionScale;
	FLinearColor OtherAbsorption;

	uint16 bOverride_RayleighScatteringScale : 1 = false;
	uint16 bOverride_RayleighScattering : 1 = false;
	uint16 bOverride_RayleighExponentialDistribution : 1 = false;
	uint16 bOverride_MieScatteringScale : 1 = false;
	uint16 bOverride_MieScattering : 1 = false;
	uint16 bOverride_MieAbsorptionScale : 1 = false;
	uint16 bOverride_MieAbsorption : 1 = false;
	uint16 bOverride_MieAnisotropy : 1 = false;
	uint16 bOverride_MieExponentialDistribution : 1 = false;
	uint16 bOverride_OtherAbsorptionScale : 1 = false;
	uint16 bOverride_OtherAbsorption : 1 = false;
};
