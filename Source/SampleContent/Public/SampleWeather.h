#pragma once

#include "Atmosphere/KRWeatherReaction.h"
#include "SampleWeather.generated.h"

/** The weather of the sample game. It shows nothing, and only keeps how far it has faded in. Its content classes answer their events with these bodies. */
UCLASS()
class SAMPLECONTENT_API ASampleWeather : public AKRWeatherReaction
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void FadeIn( ASampleWeather* weather, float dt, float percentage ) { weather->mStrength = percentage; }
	UFUNCTION()
	static void FadeOut( ASampleWeather* weather, float dt, float percentage ) { weather->mStrength = 1.f - percentage; }
	UFUNCTION()
	static void FinishFade( ASampleWeather* weather, bool eventFinished ) { weather->mStrength = eventFinished ? 0.f : 1.f; }

	/** From 0 to 1. */
	float mStrength = 0.f;
};
