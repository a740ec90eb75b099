#pragma once

#include "HAL/Event.h"
#include "Misc/QueuedThreadPool.h"
#include "Stats/Stats.h"
#include "Templates/UnrealTemplate.h"
#include <atomic>

/** Base for tasks that must be carried out even when their pool ends. */
class FNonAbandonableTask
{
public:
	bool CanAbandon() const { return false; }
	void Abandon() {}
};

/** Runs a task on a pool for an owner who asks for the result, and may start it again. */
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

	/** Waits; work that is still queued is done here unless that is forbidden. */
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

	/** @return true when the work was still queued and will not be done. */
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
		Done.Trigger(); // the owner may destroy the task from here on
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
