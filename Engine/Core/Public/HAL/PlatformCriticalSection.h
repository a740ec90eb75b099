#pragma once

#include "Containers/UnrealString.h"
#include "Misc/Timespan.h"

/** A named lock that all processes of the machine share. A process that ends, even by a crash, releases it. */
class CORE_API FSystemWideCriticalSection
{
public:
	/** Waits for the lock until the timeout has passed. Call IsValid to see whether it has been taken. */
	explicit FSystemWideCriticalSection(const FString& InName, FTimespan InTimeout = FTimespan::Zero());
	FSystemWideCriticalSection(const FSystemWideCriticalSection&) = delete;
	FSystemWideCriticalSection& operator=(const FSystemWideCriticalSection&) = delete;
	~FSystemWideCriticalSection() { Release(); }

	/** Returns whether this object holds the lock. */
	bool IsValid() const { return Socket >= 0; }
	void Release();

private:
	int Socket = -1;
};
