#pragma once

#include "Engine/EngineBaseTypes.h"

/** Calls the tick functions of one world, one group after the other. Disabled functions cost no time. */
class FTickSchedule : public TSharedFromThis<FTickSchedule>
{
public:
	/** Finds the functions that are due. In a paused frame, these are only the ones that tick during a pause. */
	void BeginFrame(float DeltaSeconds, ELevelTick TickType, bool bPaused);
	/** Runs a group. That includes functions that were enabled in this frame for this group or an earlier one. */
	void RunGroup(ETickingGroup Group);
	void EndFrame();

	void Register(FTickFunction& Function);
	void Unregister(FTickFunction& Function);
	void SetEnabled(FTickFunction& Function, bool bEnabled);
	void SetInterval(FTickFunction& Function, float Interval);

private:
	bool IsDue(const FTickFunction& Function) const;
	ETickingGroup Queue(FTickFunction& Function);
	void Unqueue(FTickFunction& Function);
	void Execute(FTickFunction& Function);

	TArray<FTickFunction*> Enabled; // in the order in which they were enabled; a removed function leaves a null entry until the next frame
	TArray<FTickFunction*> Queues[TG_NewlySpawned];
	int32 NumHoles = 0;
	uint32 Frame = 0;
	double Time = 0.0;
	float Delta = 0.f;
	ELevelTick Type = LEVELTICK_All;
	ETickingGroup CurrentGroup = TG_MAX; // TG_MAX between two frames
	bool bPausedFrame = false;
};
