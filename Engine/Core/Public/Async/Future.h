#pragma once

#include "HAL/Event.h"
#include "Misc/DateTime.h"
#include "Misc/Optional.h"
#include "Templates/Function.h"
#include "Templates/SharedPointer.h"

/** The state that a promise shares with its futures. */
template<typename ResultType> class TFutureState
{
public:
	using StoredType = std::conditional_t<std::is_void_v<ResultType>, uint8,
		std::conditional_t<std::is_reference_v<ResultType>, std::remove_reference_t<ResultType>*, ResultType>>;

	bool IsComplete() const
	{
		std::lock_guard Lock(Mutex);
		return bComplete;
	}

	bool WaitFor(const FTimespan& Duration) const
	{
		constexpr double Longest = 1.e15; // about thirty years; a longer time would make the clock overflow
		const double Microseconds = Duration.GetTotalMicroseconds();
		std::unique_lock Lock(Mutex);
		return Completed.wait_for(Lock, std::chrono::microseconds(int64(Microseconds < Longest ? Microseconds : Longest)), [this] { return bComplete; });
	}

	void Wait() const
	{
		std::unique_lock Lock(Mutex);
		Completed.wait(Lock, [this] { return bComplete; });
	}

	template<typename... ArgTypes> void Set(ArgTypes&&... Args)
	{
		TUniqueFunction<void()> Then;
		{
			std::lock_guard Lock(Mutex);
			if (bComplete)
			{
				return; // only the first value counts
			}
			Value.Emplace(Forward<ArgTypes>(Args)...);
			bComplete = true;
			Then = MoveTemp(Continuation);
			Completed.notify_all();
		}
		if (Then)
		{
			Then();
		}
	}

	void SetContinuation(TUniqueFunction<void()>&& Function)
	{
		{
			std::lock_guard Lock(Mutex);
			if (!bComplete)
			{
				Continuation = MoveTemp(Function);
				return;
			}
		}
		Function();
	}

	/** Returns the value. Call it only after a wait. */
	StoredType& GetValue() { return Value.GetValue(); }

private:
	mutable std::mutex Mutex;
	mutable std::condition_variable Completed;
	TOptional<StoredType> Value;
	TUniqueFunction<void()> Continuation;
	bool bComplete = false;
};

template<typename ResultType> class TSharedFuture;

/** A value that arrives later, and that only one future can take. */
template<typename ResultType> class TFuture
{
public:
	using FState = TFutureState<ResultType>;

	TFuture() = default;
	explicit TFuture(const TSharedPtr<FState, ESPMode::ThreadSafe>& InState)
		: State(InState)
	{}
	TFuture(TFuture&&) = default;
	TFuture& operator=(TFuture&&) = default;

	bool IsValid() const { return State.IsValid(); }
	bool IsReady() const { return State.IsValid() && State->IsComplete(); }
	void Wait() const { State->Wait(); }
	bool WaitFor(const FTimespan& Duration) const { return State->WaitFor(Duration); }
	void Reset() { State.Reset(); }

	/** Waits for the value and returns it. The value stays in the future. */
	std::conditional_t<std::is_void_v<ResultType>, void,
		std::add_lvalue_reference_t<std::conditional_t<std::is_reference_v<ResultType>, ResultType, const ResultType>>>
	Get() const
	{
		State->Wait();
		if constexpr (std::is_reference_v<ResultType>)
		{
			return *State->GetValue();
		}
		else if constexpr (!std::is_void_v<ResultType>)
		{
			return State->GetValue();
		}
	}

	/** Waits for the value and moves it out of the future, which is empty afterwards. */
	ResultType Consume()
	{
		const TSharedPtr<FState, ESPMode::ThreadSafe> Taken = MoveTemp(State);
		State.Reset();
		Taken->Wait();
		if constexpr (std::is_reference_v<ResultType>)
		{
			return *Taken->GetValue();
		}
		else if constexpr (!std::is_void_v<ResultType>)
		{
			return MoveTemp(Taken->GetValue());
		}
	}

	/** Calls the function with the completed future, at once or on the thread that completes it. This future becomes empty. */
	template<typename Func> auto Then(Func Continuation);
	/** Calls the function with the value. */
	template<typename Func> auto Next(Func Continuation)
	{
		return Then(
			[Continuation = MoveTemp(Continuation)](TFuture Self) mutable
			{
				if constexpr (std::is_void_v<ResultType>)
				{
					Self.Consume();
					return Continuation();
				}
				else
				{
					return Continuation(Self.Consume());
				}
			});
	}

	TSharedFuture<ResultType> Share();

private:
	TSharedPtr<FState, ESPMode::ThreadSafe> State;
};

/** A value that arrives later, and that any number of futures can read. */
template<typename ResultType> class TSharedFuture
{
public:
	TSharedFuture() = default;
	explicit TSharedFuture(TFuture<ResultType>&& Future)
		: Inner(MakeShared<TFuture<ResultType>, ESPMode::ThreadSafe>(MoveTemp(Future)))
	{}

	bool IsValid() const { return Inner.IsValid() && Inner->IsValid(); }
	bool IsReady() const { return IsValid() && Inner->IsReady(); }
	void Wait() const { Inner->Wait(); }
	bool WaitFor(const FTimespan& Duration) const { return Inner->WaitFor(Duration); }
	decltype(auto) Get() const { return Inner->Get(); }

private:
	TSharedPtr<TFuture<ResultType>, ESPMode::ThreadSafe> Inner;
};

template<typename ResultType> TSharedFuture<ResultType> TFuture<ResultType>::Share() { return TSharedFuture<ResultType>(MoveTemp(*this)); }

/** Sets the value of the futures that were made from it. */
template<typename ResultType> class TPromise
{
public:
	using FState = TFutureState<ResultType>;

	TPromise()
		: State(MakeShared<FState, ESPMode::ThreadSafe>())
	{}
	explicit TPromise(TUniqueFunction<void()>&& CompletionCallback)
		: TPromise()
	{
		State->SetContinuation(MoveTemp(CompletionCallback));
	}
	TPromise(TPromise&&) = default;
	TPromise& operator=(TPromise&&) = default;

	TFuture<ResultType> GetFuture() { return TFuture<ResultType>(State); }

	template<typename ValueType = ResultType> void SetValue(ValueType&& Value)
	{
		if constexpr (std::is_reference_v<ResultType>)
		{
			State->Set(&Value);
		}
		else
		{
			State->Set(Forward<ValueType>(Value));
		}
	}
	void SetValue()
		requires std::is_void_v<ResultType>
	{
		State->Set(uint8(0));
	}

private:
	TSharedPtr<FState, ESPMode::ThreadSafe> State;
};

/** Calls the function, and sets the promise to its result. */
template<typename ResultType, typename Func, typename... ArgTypes> void SetPromise(TPromise<ResultType>& Promise, Func& Function, ArgTypes&&... Args)
{
	if constexpr (std::is_void_v<ResultType>)
	{
		Function(Forward<ArgTypes>(Args)...);
		Promise.SetValue();
	}
	else
	{
		Promise.SetValue(Function(Forward<ArgTypes>(Args)...));
	}
}

template<typename ResultType> template<typename Func> auto TFuture<ResultType>::Then(Func Continuation)
{
	using NextType = std::invoke_result_t<Func&, TFuture>;
	TPromise<NextType> Promise;
	TFuture<NextType> Result = Promise.GetFuture();
	TSharedPtr<FState, ESPMode::ThreadSafe> Shared = MoveTemp(State);
	State.Reset();
	Shared->SetContinuation([Shared, Promise = MoveTemp(Promise), Continuation = MoveTemp(Continuation)]() mutable
		{ SetPromise(Promise, Continuation, TFuture(MoveTemp(Shared))); });
	return Result;
}

template<typename ResultType> TFuture<std::decay_t<ResultType>> MakeFulfilledPromiseFuture(ResultType&& Value)
{
	TPromise<std::decay_t<ResultType>> Promise;
	Promise.SetValue(Forward<ResultType>(Value));
	return Promise.GetFuture();
}
