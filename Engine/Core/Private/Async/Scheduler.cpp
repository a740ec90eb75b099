#include "Scheduler.h"
#include "Async/WorkersAwake.h"
#include "HAL/ProcessorQuota.h"

#include <algorithm>
#include <chrono>
#include <pthread.h>
#include <sched.h>

namespace
{
	using FClock = std::chrono::steady_clock;

	// A worker without work looks for new work this many times before it sleeps, which takes some microseconds, because loops often follow each other closely.
	constexpr int32 SpinsBeforeSleep = 400;
	// How long a worker stays awake without work while a frame runs. Only a load or a save leaves a longer gap between two loops.
	constexpr FClock::duration LongestGapBetweenLoops = std::chrono::milliseconds(4);
	// If all loops of a frame together take less time than this, the workers sleep between the loops of the next one. Such a frame is short in any case.
	constexpr FClock::duration LeastTimeInLoops = std::chrono::milliseconds(2);
	// The caller of a loop waits this long for the last workers before it sleeps. Waking it up takes nearly as long.
	constexpr FClock::duration LongestWaitForWorkers = std::chrono::microseconds(500);

	void Pause()
	{
#if defined(__x86_64__)
		__builtin_ia32_pause();
#endif
	}

	/**
	 * Waits without sleep until the condition is true, but not much longer than the given time. Returns early if another thread wants the core, be it of
	 * this process or of another one: the thread may be what the caller waits for.
	 */
	template<class ConditionType> void WaitAwake(FClock::duration Longest, const ConditionType& IsTrue)
	{
		constexpr int32 SpinsBetweenYields = 50;
		constexpr FClock::duration LongestYieldOfFreeCore = std::chrono::microseconds(20);
		const FClock::time_point Begin = FClock::now();
		for (FClock::time_point BeforeYield = Begin; BeforeYield - Begin < Longest;)
		{
			for (int32 Spin = 0; Spin < SpinsBetweenYields; ++Spin)
			{
				if (IsTrue())
				{
					return;
				}
				Pause();
			}
			BeforeYield = FClock::now();
			sched_yield();
			if (FClock::now() - BeforeYield > LongestYieldOfFreeCore)
			{
				return;
			}
		}
	}

	/** Takes the lock. Others hold it only for a few instructions, so a thread that slept for it would wake up late. */
	void LockAwake(std::unique_lock<std::mutex>& Lock)
	{
		for (int32 Spin = 0; Spin < SpinsBeforeSleep; ++Spin)
		{
			if (Lock.try_lock())
			{
				return;
			}
			Pause();
		}
		Lock.lock();
	}

	/** Returns the number of cores that the process may use. An operator can give it fewer than the machine has, or a share of their time. */
	int32 GetNumCores()
	{
		cpu_set_t Cores;
		const int32 Num = sched_getaffinity(0, sizeof(Cores), &Cores) == 0 ? CPU_COUNT(&Cores) : static_cast<int32>(std::thread::hardware_concurrency());
		return static_cast<int32>(std::min<double>(Num, FindProcessorQuota()));
	}
}

FScheduler& FScheduler::Get()
{
	static FScheduler* const Scheduler = new FScheduler;
	return *Scheduler;
}

FScheduler::FScheduler()
	: NumCores(GetNumCores())
	, NumWorkers(std::max(1, NumCores - 1))
{}

void FScheduler::StartWorkers()
{
	std::call_once(Started,
		[this]
		{
			for (int32 Index = 0; Index < NumWorkers; ++Index)
			{
				std::thread Thread([this] { WorkerMain(); });
				pthread_setname_np(Thread.native_handle(), "Worker");
				Thread.detach();
			}
		});
}

void FScheduler::Post(TUniqueFunction<void()>&& Task, bool bUrgent)
{
	StartWorkers();
	{
		std::lock_guard Lock(Mutex);
		if (bUrgent)
		{
			Tasks.push_front(MoveTemp(Task));
		}
		else
		{
			Tasks.push_back(MoveTemp(Task));
		}
		Additions.fetch_add(1, std::memory_order_relaxed);
		if (Sleepers == 0)
		{
			return;
		}
	}
	WorkAdded.notify_one();
}

void FScheduler::Run(FLoop& Loop)
{
	StartWorkers();
	std::unique_lock Lock(Mutex, std::defer_lock);
	LockAwake(Lock);
	Loops.push_back(&Loop);
	Additions.fetch_add(1, std::memory_order_relaxed);
	const bool bWake = Sleepers > 0;
	Lock.unlock();
	if (bWake && bStaysAwake.load(std::memory_order_relaxed))
	{
		WorkAdded.notify_all();
	}
	else if (bWake)
	{
		WorkAdded.notify_one(); // each worker that joins wakes the next, so a short loop wakes no more than it needs
	}

	Loop.Work();

	LockAwake(Lock);
	Loops.erase(std::find(Loops.begin(), Loops.end(), &Loop));
	Lock.unlock();
	WaitAwake(LongestWaitForWorkers, [&Loop] { return Loop.Helpers.load(std::memory_order_acquire) == 0; });
	if (Loop.Helpers.load(std::memory_order_acquire) != 0)
	{
		Lock.lock();
		Loop.bOwnerSleeps = true;
		LoopLeft.wait(Lock, [&Loop] { return Loop.Helpers.load(std::memory_order_acquire) == 0; });
	}
}

FScheduler::FLoop* FScheduler::FindLoop()
{
	// The newest loop comes first: if the body of a loop has started it, that body waits for it.
	for (auto It = Loops.rbegin(); It != Loops.rend(); ++It)
	{
		if ((*It)->Helpers.load(std::memory_order_relaxed) < (*It)->MaxHelpers && (*It)->HasWorkLeft())
		{
			return *It;
		}
	}
	return nullptr;
}

void FScheduler::WorkerMain()
{
	std::unique_lock Lock(Mutex);
	for (;;)
	{
		if (FLoop* Loop = FindLoop())
		{
			Loop->Helpers.fetch_add(1, std::memory_order_relaxed);
			const bool bWakeNext = Sleepers > 0 && FindLoop() != nullptr;
			Lock.unlock();
			if (bWakeNext)
			{
				WorkAdded.notify_one();
			}
			const FClock::time_point Begin = FClock::now();
			Loop->Work();
			const FClock::duration Time = FClock::now() - Begin;
			LockAwake(Lock);
			TimeInLoops += Time;
			const bool bOwnerSleeps = Loop->bOwnerSleeps;
			// The loop may be destroyed after this line.
			if (Loop->Helpers.fetch_sub(1, std::memory_order_acq_rel) == 1 && bOwnerSleeps)
			{
				LoopLeft.notify_all();
			}
		}
		else if (!Tasks.empty())
		{
			{
				TUniqueFunction<void()> Task = MoveTemp(Tasks.front());
				Tasks.pop_front();
				++RunningTasks;
				Lock.unlock();
				Task();
			} // whatever the task holds is destroyed after the lock is released
			Lock.lock();
			if (--RunningTasks == 0 && Tasks.empty())
			{
				TasksDone.notify_all();
			}
		}
		else
		{
			const uint32 Seen = Additions.load(std::memory_order_relaxed);
			Lock.unlock();
			LookOutForWork(Seen);
			LockAwake(Lock);
			if (Additions.load(std::memory_order_relaxed) == Seen)
			{
				++Sleepers;
				WorkAdded.wait(Lock);
				--Sleepers;
			}
		}
	}
}

void FScheduler::LookOutForWork(uint32 SeenAdditions) const
{
	const auto HasNews = [this, SeenAdditions] { return Additions.load(std::memory_order_relaxed) != SeenAdditions; };
	for (int32 Spin = 0; Spin < SpinsBeforeSleep && !HasNews(); ++Spin)
	{
		Pause();
	}
	WaitAwake(LongestGapBetweenLoops, [this, &HasNews] { return HasNews() || !bStaysAwake.load(std::memory_order_relaxed); });
}

void FScheduler::BeginFrame()
{
	{
		std::lock_guard Lock(Mutex);
		// With a single core, a worker that stays awake only takes time from the game thread.
		const bool bHadWork = std::exchange(TimeInLoops, FClock::duration::zero()) >= LeastTimeInLoops && NumCores > 1;
		bStaysAwake.store(bHadWork, std::memory_order_relaxed);
		if (!bHadWork || Sleepers == 0)
		{
			return;
		}
	}
	WorkAdded.notify_all();
}

void FScheduler::EndFrame() { bStaysAwake.store(false, std::memory_order_relaxed); }

void FScheduler::WaitUntilIdle()
{
	std::unique_lock Lock(Mutex);
	TasksDone.wait(Lock, [this] { return RunningTasks == 0 && Tasks.empty(); });
}

FWorkersAwake::FWorkersAwake() { FScheduler::Get().BeginFrame(); }

FWorkersAwake::~FWorkersAwake() { FScheduler::Get().EndFrame(); }
