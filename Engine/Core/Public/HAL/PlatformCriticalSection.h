#pragma once

#include "Containers/UnrealString.h"
#include "Misc/Timespan.h"

/** A lock by name among all processes of the machine. A process that ends, in whatever way, lets go of it. */
class CORE_API FSystemWideCriticalSection
{
public:
	/** Waits for the lock, but no longer than the timeout: ask IsValid afterwards. */
	explicit FSystemWideCriticalSection(const FString& InName, FTimespan InTimeout = FTimespan::Zero());
	FSystemWideCriticalSection(const FSystemWideCriticalSection&) = delete;
	FSystemWideCriticalSection& operator=(const FSystemWideCriticalSection&) = delete;
	~FSystemWideCriticalSection() { Release(); }

	/** Whether this object holds the lock. */
	bool IsValid() const { return Socket >= 0; }
	void Release();

private:
	int Socket = -1;
};
