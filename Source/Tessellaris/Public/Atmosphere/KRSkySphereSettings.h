#pragma once

#include "CoreMinimal.h"
#include "KRSkySphereSettings.generated.h"

/** The light of sun and moon at one moment. Each value has a flag that says whether it is set; only values that are set take part in blending. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSkySphereSettings
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Sky" )
	FLinearColor SunLightColor = FLinearColor::Black;
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Sky" )
	float SunIntensity = 0.f;
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Sky" )
	FLinearColor MoonLightColor = FLinearColor::Black;
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Sky" )
	float MoonIntensity = 0.f;

	uint8 bOverride_SunLightColor : 1 = false;
	uint8 bOverride_SunIntensity : 1 = false;
	uint8 bOverride_MoonLightColor : 1 = false;
	uint8 bOverride_MoonIntensity : 1 = false;
};
