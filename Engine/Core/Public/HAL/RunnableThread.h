#pragma once

#include "Containers/UnrealString.h"
#include "HAL/PlatformAffinity.h"
#include <thread>

class FRunnable;

/** A thread that carries out a runnable. Deleting it stops the runnable and waits. */
class CORE_API FRunnableThread
{
public:
	/** Returns once Init has run on the new thread; null when that failed. Priority and affinity are left to the system. */
	static FRunnableThread* Create(FRunnable* Runnable, const TCHAR* ThreadName, uint32 StackSize = 0, EThreadPriority Priority = TPri_Normal,
		uint64 AffinityMask = FPlatformAffinity::GetNoAffinityMask(), uint32 CreateFlags = 0);
	~FRunnableThread();
	FRunnableThread(const FRunnableThread&) = delete;
	FRunnableThread& operator=(const FRunnableThread&) = delete;

	/** Asks the runnable to stop. @param bShouldWait returns only when it has. */
	bool Kill(bool bShouldWait = true);
	void WaitForCompletion();

private:
	FRunnableThread() = default;

	FRunnable* Runnable = nullptr;
	FString Name;
	std::thread Thread;
};
