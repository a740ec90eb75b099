#pragma once

#include "CoreMinimal.h"
#include "Math/Interval.h"
#include "Templates/SubclassOf.h"
#include "KRWeatherTypes.generated.h"

class AKRWeatherReaction;

/** The kinds of weather, for content to use. */
UENUM( BlueprintType )
enum class EWeatherType : uint8
{
	Weather_Default,
	Weather_Thunder,
	Weather_Rain,
	Weather_Clear,
	Weather_Overcast,
	Weather_Unset
};

/** The strengths of weather, for content to use. */
UENUM( BlueprintType )
enum class EWeatherIntensity : uint8
{
	WeatherIntensity_Calm,
	WeatherIntensity_Medium,
	WeatherIntensity_High,
	WeatherIntensity_Insane
};

/** One weather state that a sky can choose. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FWeatherChanceEntry
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	FName EntryName;

	/** The weight of the state. The sky scales all weights to a sum of 100 when play begins. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	float mProbability = 0.f;

	/** The actor that shows the state. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	TSubclassOf<AKRWeatherReaction> mWeatherBehaviour;

	/** The state is not chosen until this many days have passed. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	int32 mWeatherStartupDelayDays = 0;

	/** For content. Whatever it says, the native choice never lets a state follow itself. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	bool bAllowedToRunInSequence = false;

	/** Whether the sky takes the rain occlusion capture in every tick of this state. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	bool bRequiresOcclusionRenderTarget = false;

	/** The real seconds that the state lasts; 0 if Min is greater than Max. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	FFloatInterval mWeatherEffectDuration;
};
