#include "Scheduler.h"

#include <algorithm>
#include <pthread.h>

namespace
{
	// A worker that ran dry looks out for new work for some microseconds before it sleeps: loops often follow each other closely.
	constexpr int32 SpinsBeforeSleep = 400;

	void Pause()
	{
#if defined(__x86_64__)
		__builtin_ia32_pause();
#endif
	}
}

FScheduler& FScheduler::Get()
{
	static FScheduler* const Scheduler = new FScheduler;
	return *Scheduler;
}

FScheduler::FScheduler()
	: NumWorkers(std::max(1, static_cast<int32>(std::thread::hardware_concurrency()) - 1))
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
	bool bWake;
	{
		std::lock_guard Lock(Mutex);
		Loops.push_back(&Loop);
		Additions.fetch_add(1, std::memory_order_relaxed);
		bWake = Sleepers > 0;
	}
	if (bWake)
	{
		WorkAdded.notify_one(); // each worker that joins wakes the next, so the caller pays for one only
	}

	Loop.Work();

	{
		std::lock_guard Lock(Mutex);
		Loops.erase(std::find(Loops.begin(), Loops.end(), &Loop));
	}
	for (int32 Spin = 0; Spin < 2000 && Loop.Helpers.load(std::memory_order_acquire) != 0; ++Spin)
	{
		Pause();
	}
	if (Loop.Helpers.load(std::memory_order_acquire) != 0)
	{
		std::unique_lock Lock(Mutex);
		Loop.bOwnerSleeps = true;
		LoopLeft.wait(Lock, [&Loop] { return Loop.Helpers.load(std::memory_order_acquire) == 0; });
	}
}

FScheduler::FLoop* FScheduler::FindLoop()
{
	// The youngest first: the one inside of another loop's body is what that one waits for.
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
			Loop->Work();
			Lock.lock();
			const bool bOwnerSleeps = Loop->bOwnerSleeps;
			// The loop may be gone after this line.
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
			} // what the task held is released outside of the lock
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
			for (int32 Spin = 0; Spin < SpinsBeforeSleep && Additions.load(std::memory_order_relaxed) == Seen; ++Spin)
			{
				Pause();
			}
			Lock.lock();
			if (Additions.load(std::memory_order_relaxed) == Seen)
			{
				++Sleepers;
				WorkAdded.wait(Lock);
				--Sleepers;
			}
		}
	}
}

void FScheduler::WaitUntilIdle()
{
	std::unique_lock Lock(Mutex);
	TasksDone.wait(Lock, [this] { return RunningTasks == 0 && Tasks.empty(); });
}
