#pragma once

#include "Async/Future.h"
#include "Misc/Optional.h"
#include "Online/CoreOnline.h"

namespace UE::Online
{
	/** Why an online operation has failed. */
	struct FOnlineError
	{
		FString Message;
	};

	/** The outcome of an online operation: its result or an error. */
	template<typename OpType> class TOnlineResult
	{
	public:
		explicit TOnlineResult(typename OpType::Result InValue)
			: Value(MoveTemp(InValue))
		{}
		explicit TOnlineResult(FOnlineError InError)
			: Error(MoveTemp(InError))
		{}

		bool IsOk() const { return Value.IsSet(); }
		bool IsError() const { return !IsOk(); }
		const typename OpType::Result& GetOkValue() const { return Value.GetValue(); }
		const FOnlineError& GetErrorValue() const { return Error; }

	private:
		TOptional<typename OpType::Result> Value;
		FOnlineError Error;
	};

	/** An online operation that has been started. */
	template<typename OpType> class TOnlineAsyncOpHandle
	{
	public:
		explicit TOnlineAsyncOpHandle(TFuture<TOnlineResult<OpType>>&& InResult)
			: Result(MoveTemp(InResult))
		{}

		/** Sets the one handler that gets the outcome. It runs at once if the operation has already completed. */
		void OnComplete(TFunction<void(const TOnlineResult<OpType>&)> Handler) { Result.Next(MoveTemp(Handler)); }

	private:
		TFuture<TOnlineResult<OpType>> Result;
	};

	/** The operation that reads statistics of an account. */
	struct FQueryStats
	{
		struct Params
		{
			FAccountId LocalAccountId;
			FAccountId TargetAccountId;
			TArray<FString> StatNames;
		};
		struct Result
		{
			TMap<FString, int64> Stats;
		};
	};

	/** The statistics of an online service. No service is built in: a test implements this and gives the answers, on the game thread. */
	class IStats
	{
	public:
		virtual ~IStats() = default;
		virtual TOnlineAsyncOpHandle<FQueryStats> QueryStats(FQueryStats::Params&& Params) = 0;
	};
	using IStatsPtr = TSharedPtr<IStats>;
}
