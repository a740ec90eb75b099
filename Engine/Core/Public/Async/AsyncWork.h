#pragma once

#include "HAL/Event.h"
#include "Misc/QueuedThreadPool.h"
#include "Stats/Stats.h"
#include "Templates/UnrealTemplate.h"
#include <atomic>

/** A base for tasks that must be carried out even if their thread pool ends first. */
class FNonAbandonableTask
{
public:
	bool CanAbandon() const { return false; }
	void Abandon() {}
};

/** Runs a task on a thread pool. The owner can wait for it, read its result and start it again. */
template<typename TaskType> class FAsyncTask final : private IQueuedWork
{
public:
	template<typename... ArgTypes>
	explicit FAsyncTask(ArgTypes&&... Args)
		: Task(Forward<ArgTypes>(Args)...)
	{}
	virtual ~FAsyncTask() override { EnsureCompletion(); }

	TaskType& GetTask() { return Task; }
	const TaskType& GetTask() const { return Task; }

	void StartBackgroundTask(FQueuedThreadPool* InPool = GThreadPool, EQueuedWorkPriority Priority = EQueuedWorkPriority::Normal)
	{
		Begin();
		Pool = InPool;
		Pool->AddQueuedWork(this, Priority);
	}

	/** Waits until the work is done. If it has not started, does it on this thread, unless the first argument is false. */
	void EnsureCompletion(bool bDoWorkOnThisThreadIfNotStarted = true, bool bIsLatencySensitive = false)
	{
		if (bStarted)
		{
			if (bDoWorkOnThisThreadIfNotStarted && Pool && Pool->RetractQueuedWork(this))
			{
				DoThreadedWork();
			}
			Done.Wait();
			bStarted = false;
		}
	}

	/** @return true if the work had not started, and now never will */
	bool Cancel()
	{
		if (bStarted && Pool && Pool->RetractQueuedWork(this))
		{
			Finish();
			return true;
		}
		return false;
	}

	bool IsDone() const { return !bWorking.load(std::memory_order_acquire); }
	bool IsIdle() const { return !bStarted; }

private:
	void Begin()
	{
		EnsureCompletion();
		bStarted = true;
		bWorking = true;
		Done.Reset();
	}

	void Finish()
	{
		bWorking.store(false, std::memory_order_release);
		Done.Trigger(); // the owner may destroy the task as soon as it is done
	}

	virtual void DoThreadedWork() override
	{
		Task.DoWork();
		Finish();
	}

	virtual void Abandon() override
	{
		if (Task.CanAbandon())
		{
			Task.Abandon();
			Finish();
		}
		else
		{
			DoThreadedWork();
		}
	}

	TaskType Task;
	FEvent Done{ true };
	FQueuedThreadPool* Pool = nullptr;
	std::atomic<bool> bWorking{ false };
	bool bStarted = false;
};
