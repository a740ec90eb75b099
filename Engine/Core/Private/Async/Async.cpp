/*
 * Sends a function to the task graph, a thread of its own or the thread pool. Work for the pool is
 * wrapped in an object that owns the function.
 */
#include "Async/Async.h"
#include "Misc/QueuedThreadPool.h"

#include <thread>

namespace
{
	class FFunctionWork final : public IQueuedWork
	{
	public:
		explicit FFunctionWork(TUniqueFunction<void()>&& InFunction)
			: Function(MoveTemp(InFunction))
		{}

		virtual void DoThreadedWork() override
		{
			Function();
			// Nobody else deletes the work, so the pool must not touch it after this call.
			delete this;
		}

		// Does the work even if the pool ends first, because somebody may wait for the promise.
		virtual void Abandon() override { DoThreadedWork(); }

	private:
		TUniqueFunction<void()> Function;
	};
}

void AsyncImpl::Run(EAsyncExecution Execution, TUniqueFunction<void()>&& Function)
{
	switch (Execution)
	{
	case EAsyncExecution::TaskGraph: AsyncTask(ENamedThreads::AnyThread, MoveTemp(Function)); break;
	case EAsyncExecution::TaskGraphMainThread: AsyncTask(ENamedThreads::GameThread, MoveTemp(Function)); break;
	case EAsyncExecution::Thread:
	// Nobody joins the detached thread, so the function must own what it uses.
	case EAsyncExecution::ThreadIfForkSafe: std::thread([Function = MoveTemp(Function)]() mutable { Function(); }).detach(); break;
	case EAsyncExecution::ThreadPool: GThreadPool->AddQueuedWork(new FFunctionWork(MoveTemp(Function))); break;
	}
}
