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
			delete this;
		}

		// Somebody waits for the promise: the work is done even so.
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
	case EAsyncExecution::ThreadIfForkSafe: std::thread([Function = MoveTemp(Function)]() mutable { Function(); }).detach(); break;
	case EAsyncExecution::ThreadPool: GThreadPool->AddQueuedWork(new FFunctionWork(MoveTemp(Function))); break;
	}
}
