#pragma once

#include "Templates/Function.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

/**
 * The process's workers. They take part in parallel loops first and run background tasks otherwise.
 *
 * A worker without work sleeps, and is late for the loop that wakes it. So while a frame runs, the workers stay awake between its loops, unless the frame
 * before gave them hardly anything to do or another thread wants the core.
 *
 * One lock guards both lists; it is held for a few instructions at a time. The object is never destroyed, so that threads may
 * still wait in it while the process ends.
 */
class FScheduler
{
public:
	/** A loop that workers may join. It lies on the stack of the calling thread, which removes it from the list and waits for the workers inside. */
	class FLoop
	{
	public:
		virtual void Work() = 0;
		virtual bool HasWorkLeft() const = 0;

		int32 MaxHelpers = 0;

	protected:
		~FLoop() = default;

	private:
		friend FScheduler;
		std::atomic<int32> Helpers{ 0 };
		bool bOwnerSleeps = false;
	};

	static FScheduler& Get();

	int32 GetNumWorkers() const { return NumWorkers; }
	void Post(TUniqueFunction<void()>&& Task, bool bUrgent = false);
	/** Runs the loop on this thread and on free workers. Returns when no thread is in it any more. */
	void Run(FLoop& Loop);
	/** Waits until no background task is queued or running. Not for workers. */
	void WaitUntilIdle();

	/** Wakes all workers together if the frame before had enough work for them. They stay awake until EndFrame. */
	void BeginFrame();
	void EndFrame();

private:
	FScheduler();
	void StartWorkers();
	void WorkerMain();
	FLoop* FindLoop();
	/** Waits without sleeping. Returns when work was added after SeenAdditions was read, or when it is time to sleep. */
	void LookOutForWork(uint32 SeenAdditions) const;

	const int32 NumCores; // that the process may use
	const int32 NumWorkers;
	std::once_flag Started;
	std::mutex Mutex;
	std::condition_variable WorkAdded, LoopLeft, TasksDone;
	std::vector<FLoop*> Loops;
	std::deque<TUniqueFunction<void()>> Tasks;
	int32 RunningTasks = 0;
	int32 Sleepers = 0;
	std::chrono::steady_clock::duration TimeInLoops{}; // the time that all workers together have spent in loops since the frame began

	// Idle workers read these two without the lock. What changes more often would slow them down on the same cache line.
	alignas(64) std::atomic<uint32> Additions{ 0 };
	std::atomic<bool> bStaysAwake{ false };
};
