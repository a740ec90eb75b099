/*
 * Appends each reported result to an array in the order of arrival, so that a test can inspect
 * them later.
 */
#pragma once

#include "AIController.h"
#include "Perception/AIPerceptionTypes.h"
#include "AIObserver.generated.h"

/** Records what a controller and a perception component tell. */
UCLASS()
class UAIObserver : public UObject
{
	GENERATED_BODY()

public:
	/* Dynamic delegates call their target by name, which requires a UFUNCTION. */
	UFUNCTION()
	void OnMoveCompleted(FAIRequestID RequestID, EPathFollowingResult::Type Result) { Moves.Add(Result); }
	UFUNCTION()
	void OnPerception(AActor* Actor, FAIStimulus Stimulus) { Stimuli.Add(Stimulus); }

	TArray<EPathFollowingResult::Type> Moves;
	TArray<FAIStimulus> Stimuli;
};
