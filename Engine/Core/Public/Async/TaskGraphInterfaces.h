#pragma once

#include "Containers/Array.h"
#include "HAL/Event.h"
#include "HAL/ThreadingBase.h"
#include "Stats/Stats.h"
#include "Templates/Function.h"
#include "Templates/RefCounting.h"
#include "Templates/UniquePtr.h"

namespace ENamedThreads
{
	enum Type : int32
	{
		UnusedAnchor = -1,
		RHIThread = 1,
		GameThread = 2,
		ActualRenderingThread = 3,
		AnyThread = 0xff,

		LocalQueue = 0x100,
		GameThread_Local = GameThread | LocalQueue,

		HighTaskPriority = 0x200,
		AnyHiPriThreadNormalTask = AnyThread | 0x400,
		AnyHiPriThreadHiPriTask = AnyThread | 0x400 | HighTaskPriority,
		AnyNormalThreadNormalTask = AnyThread,
		AnyNormalThreadHiPriTask = AnyThread | HighTaskPriority,
		AnyBackgroundThreadNormalTask = AnyThread | 0x800,
		AnyBackgroundHiPriTask = AnyThread | 0x800 | HighTaskPriority,
	};

	constexpr Type GetThreadIndex(Type Thread) { return static_cast<Type>(Thread & 0xff); }
}

namespace ESubsequentsMode
{
	enum Type
	{
		TrackSubsequents,
		FireAndForget,
	};
}

class FGraphEvent;
using FGraphEventRef = TRefCountPtr<FGraphEvent>;
using FGraphEventArray = TArray<FGraphEventRef>;

/** Tells others when a task is done, or something else that its creator waits for. */
class CORE_API FGraphEvent
{
public:
	static FGraphEventRef CreateGraphEvent();

	bool IsComplete() const { return bComplete.load(std::memory_order_acquire); }
	/** Marks the event as complete, and runs the functions that wait for it. */
	void DispatchSubsequents();
	void Wait(ENamedThreads::Type CurrentThreadIfKnown = ENamedThreads::AnyThread);

	/** Calls the function when the event is complete, or at once if it already is. */
	void OnComplete(TUniqueFunction<void()>&& Function);
	/** Returns whether the event can only complete after a task of the game thread has run. */
	bool NeedsGameThread() const { return bNeedsGameThread.load(std::memory_order_relaxed); }
	void SetNeedsGameThread() { bNeedsGameThread.store(true, std::memory_order_relaxed); }

	uint32 AddRef() { return References.fetch_add(1, std::memory_order_relaxed) + 1; }
	uint32 Release();
	uint32 GetRefCount() const { return References.load(std::memory_order_relaxed); }

private:
	FGraphEvent() = default;
	~FGraphEvent() = default;

	std::mutex Mutex;
	std::condition_variable Completed;
	TArray<TUniqueFunction<void()>> Subsequents;
	std::atomic<uint32> References{ 0 };
	std::atomic<bool> bComplete{ false };
	std::atomic<bool> bNeedsGameThread{ false };
};

/**
 * Sends tasks to the workers or to the game thread.
 *
 * The game thread runs its tasks once in each frame, in the order in which they were posted. It
 * never runs them inside of the call that posts them, nor while it waits in a parallel loop.
 */
class CORE_API FTaskGraphInterface
{
public:
	static FTaskGraphInterface& Get();
	static bool IsRunning() { return true; }

	/** Runs the task as soon as all prerequisites are complete. */
	FGraphEventRef Dispatch(
		TUniqueFunction<void(ENamedThreads::Type, const FGraphEventRef&)>&& Task, const FGraphEventArray* Prerequisites, ENamedThreads::Type DesiredThread);

	/** Runs the tasks that were posted to the game thread before this call. The tasks that they post run next time. */
	void ProcessThreadUntilIdle(ENamedThreads::Type CurrentThread = ENamedThreads::GameThread);

	/**
	 * Waits until the task is complete. Called on the game thread, it runs the tasks of that thread meanwhile, but only if the
	 * awaited task needs one of them.
	 */
	void WaitUntilTaskCompletes(const FGraphEventRef& Task, ENamedThreads::Type CurrentThreadIfKnown = ENamedThreads::AnyThread);

	/** Waits until no background task is queued or running. Called before a library is unloaded, and at the end of the process. */
	void WaitUntilWorkersAreIdle();

	int32 GetNumWorkerThreads() const;
	bool IsThreadProcessingTasks(ENamedThreads::Type Thread) const;
};

/** A task whose class decides on which thread it runs, and what it does. */
template<typename TaskType> class TGraphTask
{
public:
	class FConstructor
	{
	public:
		template<typename... ArgTypes> FGraphEventRef ConstructAndDispatchWhenReady(ArgTypes&&... Args)
		{
			TUniquePtr<TaskType> Task(new TaskType(Forward<ArgTypes>(Args)...));
			const ENamedThreads::Type Thread = Task->GetDesiredThread();
			return FTaskGraphInterface::Get().Dispatch([Task = MoveTemp(Task)](ENamedThreads::Type CurrentThread, const FGraphEventRef& Event)
				{ Task->DoTask(CurrentThread, Event); }, Prerequisites, Thread);
		}

		const FGraphEventArray* Prerequisites;
	};

	static FConstructor CreateTask(const FGraphEventArray* Prerequisites = nullptr, ENamedThreads::Type CurrentThreadIfKnown = ENamedThreads::AnyThread)
	{
		return FConstructor{ Prerequisites };
	}
};
