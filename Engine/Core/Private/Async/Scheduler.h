#pragma once

#include "Templates/Function.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

/**
 * The process's workers. They take part in parallel loops first and run background tasks otherwise.
 *
 * One lock guards both lists; it is held for a few instructions at a time. The object is never destroyed, so that threads may
 * still wait in it while the process ends.
 */
class FScheduler
{
public:
	/** A loop that workers may join. Lies on the stack of the caller, who takes it out of the list and waits for those inside. */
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
	/** Runs the loop with whoever is free, and returns when nobody is in it any more. */
	void Run(FLoop& Loop);
	/** Waits until no background task is queued or running. Not for workers. */
	void WaitUntilIdle();

private:
	FScheduler();
	void StartWorkers();
	void WorkerMain();
	FLoop* FindLoop();

	const int32 NumWorkers;
	std::once_flag Started;
	std::mutex Mutex;
	std::condition_variable WorkAdded, LoopLeft, TasksDone;
	std::vector<FLoop*> Loops;
	std::deque<TUniqueFunction<void()>> Tasks;
	int32 RunningTasks = 0;
	int32 Sleepers = 0;
	std::atomic<uint32> Additions{ 0 }; // lets an idle worker look for new work without the lock
};
