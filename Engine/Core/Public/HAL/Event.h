#pragma once

#include "CoreTypes.h"
#include <condition_variable>
#include <mutex>

struct FTimespan;

/**
 * Lets threads wait until another thread calls Trigger. An automatic event lets one waiting thread go on and closes again; a
 * manual event stays open until Reset is called.
 */
class CORE_API FEvent
{
public:
	explicit FEvent(bool bInManualReset = false)
		: bManualReset(bInManualReset)
	{}
	FEvent(const FEvent&) = delete;
	FEvent& operator=(const FEvent&) = delete;

	bool Create(bool bInManualReset = false);
	void Trigger();
	void Reset();

	void Wait() { Wait(~0u); }
	/** @return false if the time, in milliseconds, has passed without a trigger */
	bool Wait(uint32 WaitTime, bool bIgnoreThreadIdleStats = false);
	bool Wait(const FTimespan& WaitTime, bool bIgnoreThreadIdleStats = false);

private:
	std::mutex Mutex;
	std::condition_variable Changed;
	bool bManualReset;
	bool bTriggered = false;
};

enum class EEventMode
{
	AutoReset,
	ManualReset,
};

/** An event that is destroyed at the end of its scope. */
class FEventRef
{
public:
	explicit FEventRef(EEventMode Mode = EEventMode::AutoReset)
		: Event(Mode == EEventMode::ManualReset)
	{}

	FEvent* operator->() { return &Event; }
	FEvent* Get() { return &Event; }

private:
	FEvent Event;
};
