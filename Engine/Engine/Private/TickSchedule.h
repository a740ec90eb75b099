#pragma once

#include "Engine/EngineBaseTypes.h"

/** Calls the tick functions of one world, group after group. Only enabled functions cost anything. */
class FTickSchedule : public TSharedFromThis<FTickSchedule>
{
public:
	/** Finds out who is due. In a paused frame only those who tick even then. */
	void BeginFrame(float DeltaSeconds, ELevelTick TickType, bool bPaused);
	/** Also runs functions that came up during this frame for this or an earlier group. */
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

	TArray<FTickFunction*> Enabled; // in the order of enabling; gone ones leave holes until the next frame
	TArray<FTickFunction*> Queues[TG_NewlySpawned];
	int32 NumHoles = 0;
	uint32 Frame = 0;
	double Time = 0.0;
	float Delta = 0.f;
	ELevelTick Type = LEVELTICK_All;
	ETickingGroup CurrentGroup = TG_MAX; // TG_MAX between frames
	bool bPausedFrame = false;
};
