#include "Async/ParallelFor.h"
#include "Scheduler.h"

#include <algorithm>

namespace
{
	/** Hands out ranges by one shared index. */
	class FRangeLoop final : public FScheduler::FLoop
	{
	public:
		using FBody = TFunctionRef<void(int32, int32, int32)>;

		FRangeLoop(int32 InNum, int32 InBatchSize, const FBody& InBody)
			: Num(InNum)
			, BatchSize(InBatchSize)
			, Body(InBody)
		{}

		virtual void Work() override
		{
			const int32 Participant = Participants.fetch_add(1, std::memory_order_relaxed);
			int64 Begin;
			while ((Begin = Next.fetch_add(BatchSize, std::memory_order_relaxed)) < Num)
			{
				Body(static_cast<int32>(Begin), static_cast<int32>(std::min<int64>(Begin + BatchSize, Num)), Participant);
			}
		}

		virtual bool HasWorkLeft() const override { return Next.load(std::memory_order_relaxed) < Num; }

	private:
		const int64 Num;
		const int32 BatchSize;
		const FBody& Body;
		std::atomic<int64> Next{ 0 };
		std::atomic<int32> Participants{ 0 };
	};

	int32 GetNumHelpers(int32 Num, int32 MinBatchSize, EParallelForFlags Flags)
	{
		if (Flags & EParallelForFlags::ForceSingleThread)
		{
			return 0;
		}
		const int64 Batches = (int64(Num) + MinBatchSize - 1) / MinBatchSize;
		return static_cast<int32>(std::clamp<int64>(Batches - 1, 0, FScheduler::Get().GetNumWorkers()));
	}
}

int32 ParallelForImpl::GetMaxParticipants(int32 Num, int32 MinBatchSize, EParallelForFlags Flags)
{
	return Num > 0 ? GetNumHelpers(Num, std::max(1, MinBatchSize), Flags) + 1 : 0;
}

void ParallelForImpl::Run(int32 Num, int32 MinBatchSize, TFunctionRef<void(int32, int32, int32)> Body, EParallelForFlags Flags)
{
	if (Num <= 0)
	{
		return;
	}
	MinBatchSize = std::max(1, MinBatchSize);
	const int32 NumHelpers = GetNumHelpers(Num, MinBatchSize, Flags);
	if (NumHelpers == 0)
	{
		Body(0, Num, 0);
		return;
	}

	// Several batches for each thread even out their speeds.
	const int32 BatchSize = (Flags & EParallelForFlags::Unbalanced) ? MinBatchSize : std::max(MinBatchSize, Num / ((NumHelpers + 1) * 4));
	FRangeLoop Loop(Num, BatchSize, Body);
	Loop.MaxHelpers = NumHelpers;
	FScheduler::Get().Run(Loop);
}
