#pragma once

#include "Containers/UnrealString.h"
#include "HAL/PlatformAffinity.h"
#include <thread>

class FRunnable;

/** A thread that runs an FRunnable. Its destructor stops the runnable and waits for it. */
class CORE_API FRunnableThread
{
public:
	/** Starts a thread. Returns when Init has run on it, or null if Init failed. Priority and affinity have no effect. */
	static FRunnableThread* Create(FRunnable* Runnable, const TCHAR* ThreadName, uint32 StackSize = 0, EThreadPriority Priority = TPri_Normal,
		uint64 AffinityMask = FPlatformAffinity::GetNoAffinityMask(), uint32 CreateFlags = 0);
	~FRunnableThread();
	FRunnableThread(const FRunnableThread&) = delete;
	FRunnableThread& operator=(const FRunnableThread&) = delete;

	/** Asks the runnable to stop. @param bShouldWait waits until it has stopped */
	bool Kill(bool bShouldWait = true);
	void WaitForCompletion();

private:
	FRunnableThread() = default;

	FRunnable* Runnable = nullptr;
	FString Name;
	std::thread Thread;
};
