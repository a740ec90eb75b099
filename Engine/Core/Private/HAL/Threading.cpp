/*
 * Implements thread ids, events and threads on top of the standard library and pthreads. An event
 * is a flag guarded by a mutex, with a condition variable to wake waiting threads. Thread creation
 * uses such an event to hold the creator until the new thread has run Init, so a failed Init can
 * be reported as null.
 */
#include "HAL/Event.h"
#include "HAL/PlatformTLS.h"
#include "HAL/Runnable.h"
#include "HAL/RunnableThread.h"
#include "HAL/ThreadingBase.h"
#include "Misc/Timespan.h"

#include <algorithm>
#include <chrono>
#include <pthread.h>
#include <sys/syscall.h>
#include <unistd.h>

// Set during static initialisation, so the thread that runs this initialiser counts as the game
// thread.
uint32 GGameThreadId = FPlatformTLS::GetCurrentThreadId();

bool IsInGameThread() { return FPlatformTLS::GetCurrentThreadId() == GGameThreadId; }

uint32 FPlatformTLS::GetCurrentThreadId()
{
	static thread_local uint32 Id = 0;
	// The system call is made once for each thread; 0 can mark an unset id because no thread has
	// it.
	if (Id == 0)
	{
		Id = static_cast<uint32>(syscall(SYS_gettid));
	}
	return Id;
}

bool FEvent::Create(bool bInManualReset)
{
	bManualReset = bInManualReset;
	Reset();
	return true;
}

void FEvent::Trigger()
{
	// The lock is held while waiting threads are notified, because such a thread may destroy the event as soon as it goes on.
	std::lock_guard Lock(Mutex);
	bTriggered = true;
	if (bManualReset)
	{
		Changed.notify_all();
	}
	else
	{
		Changed.notify_one();
	}
}

void FEvent::Reset()
{
	std::lock_guard Lock(Mutex);
	bTriggered = false;
}

bool FEvent::Wait(uint32 WaitTime, bool bIgnoreThreadIdleStats)
{
	std::unique_lock Lock(Mutex);
	// The flag is tested again after each wake-up, so spurious ones do no harm, and a trigger that
	// came before the wait is not lost.
	const auto IsOpen = [this] { return bTriggered; };
	if (WaitTime == ~0u)
	{
		Changed.wait(Lock, IsOpen);
	}
	else if (!Changed.wait_for(Lock, std::chrono::milliseconds(WaitTime), IsOpen))
	{
		return false;
	}
	// A manual event stays open for other waiters until Reset, while an automatic one closes again
	// behind the single thread it let through.
	bTriggered = bManualReset;
	return true;
}

bool FEvent::Wait(const FTimespan& WaitTime, bool bIgnoreThreadIdleStats)
{
	const double Milliseconds = std::max(0.0, WaitTime.GetTotalMilliseconds());
	// The largest value means an endless wait, so longer spans become endless. Negative spans
	// become 0, which only tests the flag.
	return Wait(Milliseconds >= double(~0u) ? ~0u : static_cast<uint32>(Milliseconds), bIgnoreThreadIdleStats);
}

FRunnableThread* FRunnableThread::Create(
	FRunnable* Runnable, const TCHAR* ThreadName, uint32 StackSize, EThreadPriority Priority, uint64 AffinityMask, uint32 CreateFlags)
{
	FRunnableThread* Result = new FRunnableThread;
	Result->Runnable = Runnable;
	Result->Name = ThreadName;

	FEvent Started;
	bool bInitialised = false;
	Result->Thread = std::thread(
		[Result, Runnable, &Started, &bInitialised]
		{
			char ShortName[16] = {}; // the system allows no longer name
			for (int32 Index = 0; Index < 15 && Index < Result->Name.Len(); ++Index)
			{
				ShortName[Index] = static_cast<char>(Result->Name[Index]);
			}
			pthread_setname_np(pthread_self(), ShortName);

			const bool bRuns = Runnable->Init();
			// Must be written before Trigger, because the creator reads it as soon as its wait
			// ends. Both variables live on the creator's stack and may not be touched after that.
			bInitialised = bRuns;
			Started.Trigger();
			if (bRuns)
			{
				Runnable->Run();
				Runnable->Exit();
			}
		});
	Started.Wait();
	if (!bInitialised)
	{
		// The thread must be joined before its object is deleted. It is then no longer joinable,
		// so the destructor does not call Stop on a runnable that failed to start.
		Result->Thread.join();
		delete Result;
		return nullptr;
	}
	return Result;
}

FRunnableThread::~FRunnableThread() { Kill(true); }

bool FRunnableThread::Kill(bool bShouldWait)
{
	if (Thread.joinable())
	{
		// Stop only asks the runnable to finish; Run has to return by itself before the join can
		// end.
		Runnable->Stop();
		if (bShouldWait)
		{
			WaitForCompletion();
		}
	}
	return true;
}

void FRunnableThread::WaitForCompletion()
{
	if (Thread.joinable())
	{
		Thread.join();
	}
}
