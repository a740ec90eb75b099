/*
 * Binds to three delegates of a world event and appends one word for each call, so that a test can
 * check the order and number of calls by comparing one string.
 */
#pragma once

#include "World/KRWorldEventActor.h"
#include "WorldEventRecorder.generated.h"

/** Writes down what it hears from a world event. */
UCLASS()
class UWorldEventRecorder : public UObject
{
	GENERATED_BODY()

public:
	void Record(AKRWorldEventActor& Event)
	{
		Event.mOnWorldEventTriggered.AddUniqueDynamic(this, &UWorldEventRecorder::OnTriggered);
		Event.mOnWorldEventFinished.AddUniqueDynamic(this, &UWorldEventRecorder::OnFinished);
		Event.mOnWorldEventReset.AddUniqueDynamic(this, &UWorldEventRecorder::OnReset);
	}

	FString Story;
	/* Makes OnTriggered call back into the event while its trigger is still being broadcast. */
	bool bResetsAtOnce = false;

private:
	UFUNCTION()
	void OnTriggered(AKRWorldEventActor* Event)
	{
		Story += TEXT("triggered ");
		if (bResetsAtOnce)
		{
			Event->ResetWorldEvent();
		}
	}
	UFUNCTION()
	void OnFinished(AKRWorldEventActor* Event) { Story += TEXT("finished "); }
	UFUNCTION()
	void OnReset(AKRWorldEventActor* Event) { Story += TEXT("reset "); }
};
