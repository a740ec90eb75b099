/*
 * Counts a duration down by the elapsed time of each update, and passes the stored link to the
 * response for when it has run out.
 */
#pragma once

#include "Engine/LatentActionManager.h"
#include "LatentActions.h"

/** A latent action that finishes after a time. */
class FDelayAction : public FPendingLatentAction
{
public:
	float TimeRemaining;
	FName ExecutionFunction;
	int32 OutputLink;
	TWeakObjectPtr<UObject> CallbackTarget;

	FDelayAction(float Duration, const FLatentActionInfo& LatentInfo)
		: TimeRemaining(Duration)
		, ExecutionFunction(LatentInfo.ExecutionFunction)
		, OutputLink(LatentInfo.Linkage)
		, CallbackTarget(LatentInfo.CallbackTarget)
	{}

	virtual void UpdateOperation(FLatentResponse& Response) override
	{
		/* Subtracting before the test lets a duration of 0 finish on the first update; 0.5 with
		   steps of 0.3 finishes on the second, at -0.1. */
		TimeRemaining -= Response.ElapsedTime();
		Response.FinishAndTriggerIf(TimeRemaining <= 0.f, ExecutionFunction, OutputLink, CallbackTarget);
	}
};
