#pragma once

#include "Async/Future.h"
#include "Async/TaskGraphInterfaces.h"

enum class EAsyncExecution
{
	TaskGraph, // on a worker thread
	TaskGraphMainThread, // on the game thread, when it next runs its tasks
	Thread, // on a new thread
	ThreadIfForkSafe,
	ThreadPool, // on a thread of GThreadPool, where it may block
};

/** Runs the function later on the given thread, and never before this call returns. */
CORE_API void AsyncTask(ENamedThreads::Type Thread, TUniqueFunction<void()> Function);

namespace AsyncImpl
{
	CORE_API void Run(EAsyncExecution Execution, TUniqueFunction<void()>&& Function);
}

/** Runs the function on another thread, and returns a future for its result. The completion callback runs on the same thread afterwards. */
template<typename CallableType>
auto Async(EAsyncExecution Execution, CallableType&& Callable, TUniqueFunction<void()> CompletionCallback = nullptr)
	-> TFuture<std::invoke_result_t<std::decay_t<CallableType>&>>
{
	using ResultType = std::invoke_result_t<std::decay_t<CallableType>&>;
	TPromise<ResultType> Promise;
	TFuture<ResultType> Future = Promise.GetFuture();
	AsyncImpl::Run(Execution,
		[Function = std::decay_t<CallableType>(Forward<CallableType>(Callable)), Promise = MoveTemp(Promise), Callback = MoveTemp(CompletionCallback)]() mutable
		{
			SetPromise(Promise, Function);
			if (Callback)
			{
				Callback();
			}
		});
	return Future;
}
