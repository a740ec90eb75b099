#pragma once

#include "Perception/AISense.h"
#include "AISense_Hearing.generated.h"

/** A noise that listeners can hear. */
struct FAINoiseEvent
{
	FVector NoiseLocation = FVector::ZeroVector;
	float Loudness = 1.f;
	/** The farthest distance at which a noise of loudness 1 is heard; 0 for no limit but the listener's own. */
	float MaxRange = 0.f;
	TWeakObjectPtr<AActor> Instigator;
	FName Tag;
};

DECLARE_MULTICAST_DELEGATE_OneParam(FOnNoiseReported, const FAINoiseEvent& /*Event*/);

/** Hears noises. A noise carries as far as its loudness times the smaller of its own range and the listener's. */
UCLASS(ClassGroup=AI, config=Engine)
class AIMODULE_API UAISense_Hearing : public UAISense
{
	GENERATED_BODY()

public:
	/** Reports a noise, which is heard in the next frame. */
	UFUNCTION(BlueprintCallable, Category="AI|Perception", meta=(WorldContext="WorldContextObject"))
	static void ReportNoiseEvent(
		UObject* WorldContextObject, FVector NoiseLocation, float Loudness = 1.f, AActor* Instigator = nullptr, float MaxRange = 0.f, FName Tag = NAME_None);

	/** Broadcast for the noises of all worlds, so that a test can count them. */
	static FOnNoiseReported OnNoiseReported;

	virtual void Update(UAIPerceptionSystem& System, float DeltaSeconds) override;

private:
	TArray<FAINoiseEvent> NoiseEvents;
};
