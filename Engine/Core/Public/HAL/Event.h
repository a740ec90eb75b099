#pragma once

#include "CoreTypes.h"
#include <condition_variable>
#include <mutex>

struct FTimespan;

/** Lets threads wait until another one triggers. An automatic event lets one waiter pass and closes; a manual one stays open until Reset. */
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
	/** @return false when the time in milliseconds ran out first. */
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

/** An event that lives in its scope. */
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
