/*
 * Hands functions to the scheduler's workers or to a queue for the game thread, and ties them
 * together with events. Dispatch wraps a task so that it completes its own event, and holds it
 * back until its prerequisites are complete. Completing an event runs the functions left with
 * OnComplete, and these send the tasks that waited. Queued game thread tasks run only inside
 * ProcessThreadUntilIdle or a Wait for an event that needs that thread.
 */
#include "Async/Async.h"
#include "Async/TaskGraphInterfaces.h"
#include "Misc/AssertionMacros.h"
#include "ParallelBatch.h"
#include "Scheduler.h"

namespace
{
	/** The tasks that wait for the game thread. */
	class FGameThreadTasks
	{
	public:
		// Never destroyed, so that a thread can still post while the process ends.
		static FGameThreadTasks& Get()
		{
			static FGameThreadTasks* const Tasks = new FGameThreadTasks;
			return *Tasks;
		}

		void Post(TUniqueFunction<void()>&& Task)
		{
			std::lock_guard Lock(Mutex);
			Tasks.push_back(MoveTemp(Task));
			Added.notify_all();
		}

		void Run()
		{
			std::unique_lock Lock(Mutex);
			// Counts only what is queued now, so a task that posts itself again cannot keep this
			// from returning. A task may also empty the queue from inside by waiting for an event,
			// hence the second condition.
			for (size_t Left = Tasks.size(); Left > 0 && !Tasks.empty(); --Left)
			{
				RunFirst(Lock);
			}
		}

		/** Runs the tasks one after the other until the event is complete. */
		void RunUntil(const FGraphEventRef& Event)
		{
			// The completed event wakes the wait below, as a new task does.
			Event->OnComplete(
				[this]
				{
					// Without the lock, this call could fall between the check of IsComplete and
					// the wait below and be lost. A completed event calls this at once on the same
					// thread, so it is registered before that thread takes the lock.
					std::lock_guard Lock(Mutex);
					Added.notify_all();
				});
			std::unique_lock Lock(Mutex);
			while (!Event->IsComplete())
			{
				if (Tasks.empty())
				{
					Added.wait(Lock);
				}
				else
				{
					RunFirst(Lock);
				}
			}
		}

		std::atomic<int32> Depth{ 0 };

	private:
		void RunFirst(std::unique_lock<std::mutex>& Lock)
		{
			{
				TUniqueFunction<void()> Task = MoveTemp(Tasks.front());
				Tasks.pop_front();
				Lock.unlock();
				++Depth;
				Task();
				--Depth;
			}
			Lock.lock();
		}

		std::mutex Mutex;
		std::condition_variable Added;
		std::deque<TUniqueFunction<void()>> Tasks;
	};

	void Send(TUniqueFunction<void()>&& Task, ENamedThreads::Type Thread)
	{
		if (ENamedThreads::GetThreadIndex(Thread) == ENamedThreads::AnyThread)
		{
			FScheduler::Get().Post(MoveTemp(Task), (Thread & ENamedThreads::HighTaskPriority) != 0);
		}
		else if (FParallelBatch* Batch = FParallelBatch::GetCurrent())
		{
			Batch->GameThreadTasks.push_back(MoveTemp(Task));
		}
		else
		{
			FGameThreadTasks::Get().Post(MoveTemp(Task)); // there is no rendering thread, so the game thread runs its tasks
		}
	}
}

FGraphEventRef FGraphEvent::CreateGraphEvent() { return FGraphEventRef(new FGraphEvent); }

uint32 FGraphEvent::Release()
{
	const uint32 Left = References.fetch_sub(1, std::memory_order_acq_rel) - 1;
	if (Left == 0)
	{
		delete this;
	}
	return Left;
}

void FGraphEvent::DispatchSubsequents()
{
	TArray<TUniqueFunction<void()>> Waiting;
	{
		// Flag and list change under one lock, so OnComplete either adds its function in time or
		// sees the flag and calls it itself. The functions run after the unlock, as they may use
		// events again.
		std::lock_guard Lock(Mutex);
		bComplete.store(true, std::memory_order_release);
		Waiting = MoveTemp(Subsequents);
		Completed.notify_all();
	}
	for (TUniqueFunction<void()>& Each : Waiting)
	{
		Each();
	}
}

void FGraphEvent::OnComplete(TUniqueFunction<void()>&& Function)
{
	{
		std::lock_guard Lock(Mutex);
		if (!IsComplete())
		{
			Subsequents.Add(MoveTemp(Function));
			return;
		}
	}
	Function();
}

void FGraphEvent::Wait(ENamedThreads::Type CurrentThreadIfKnown)
{
	if (IsComplete())
	{
		return;
	}
	// The tasks that a parallel loop posts to the game thread are held until it ends, so this wait would never end.
	check(!(IsInParallelGameThread() && NeedsGameThread()));
	const bool bInGameThread = IsInGameThread();
	{
		std::unique_lock Lock(Mutex);
		// The game thread must not sleep on if the event needs it, because it would hold up the
		// very tasks it waits for.
		Completed.wait(Lock, [this, bInGameThread] { return IsComplete() || (bInGameThread && NeedsGameThread()); });
	}
	if (!IsComplete())
	{
		FGameThreadTasks::Get().RunUntil(FGraphEventRef(this));
	}
}

FTaskGraphInterface& FTaskGraphInterface::Get()
{
	static FTaskGraphInterface Graph;
	return Graph;
}

FGraphEventRef FTaskGraphInterface::Dispatch(
	TUniqueFunction<void(ENamedThreads::Type, const FGraphEventRef&)>&& Task, const FGraphEventArray* Prerequisites, ENamedThreads::Type DesiredThread)
{
	FGraphEventRef Event = FGraphEvent::CreateGraphEvent();
	// Any named thread becomes the game thread. This drops the priority, so Send gets
	// DesiredThread instead.
	const ENamedThreads::Type Thread = ENamedThreads::GetThreadIndex(DesiredThread) == ENamedThreads::AnyThread ? ENamedThreads::AnyThread
																												: ENamedThreads::GameThread;
	if (Thread == ENamedThreads::GameThread)
	{
		Event->SetNeedsGameThread();
	}
	TUniqueFunction<void()> Run = [Task = MoveTemp(Task), Event, Thread]() mutable
	{
		Task(Thread, Event);
		Task = nullptr; // whatever the task holds is destroyed before others learn that it is done
		Event->DispatchSubsequents();
	};
	if (!Prerequisites || Prerequisites->Num() == 0)
	{
		Send(MoveTemp(Run), DesiredThread);
		return Event;
	}

	struct FPending
	{
		TUniqueFunction<void()> Run;
		std::atomic<int32> Left;
	};
	// Left counts the prerequisites still to arrive. With three, one of them null, the null one
	// brings it to 2 at once and the next to 1; the last finds 1, sends the task and deletes
	// Pending.
	FPending* Pending = new FPending{ MoveTemp(Run), { Prerequisites->Num() } };
	for (const FGraphEventRef& Prerequisite : *Prerequisites)
	{
		// The need is inherited, so that a Wait for this event also runs the queue its
		// prerequisites depend on.
		if (Prerequisite && Prerequisite->NeedsGameThread())
		{
			Event->SetNeedsGameThread();
		}
	}
	for (const FGraphEventRef& Prerequisite : *Prerequisites)
	{
		const auto Arrived = [Pending, DesiredThread]
		{
			if (Pending->Left.fetch_sub(1, std::memory_order_acq_rel) == 1)
			{
				Send(MoveTemp(Pending->Run), DesiredThread);
				delete Pending;
			}
		};
		if (Prerequisite)
		{
			Prerequisite->OnComplete(Arrived);
		}
		else
		{
			Arrived();
		}
	}
	return Event;
}

void FTaskGraphInterface::ProcessThreadUntilIdle(ENamedThreads::Type CurrentThread) { FGameThreadTasks::Get().Run(); }

void FTaskGraphInterface::WaitUntilTaskCompletes(const FGraphEventRef& Task, ENamedThreads::Type CurrentThreadIfKnown) { Task->Wait(CurrentThreadIfKnown); }

// A worker's task that called this would wait for itself, since it counts as running.
void FTaskGraphInterface::WaitUntilWorkersAreIdle() { FScheduler::Get().WaitUntilIdle(); }

int32 FTaskGraphInterface::GetNumWorkerThreads() const { return FScheduler::Get().GetNumWorkers(); }

bool FTaskGraphInterface::IsThreadProcessingTasks(ENamedThreads::Type Thread) const
{
	return ENamedThreads::GetThreadIndex(Thread) == ENamedThreads::GameThread && FGameThreadTasks::Get().Depth > 0;
}

void AsyncTask(ENamedThreads::Type Thread, TUniqueFunction<void()> Function) { Send(MoveTemp(Function), Thread); }
