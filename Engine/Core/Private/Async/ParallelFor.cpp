#include "Async/ParallelFor.h"
#include "Async/Async.h"
#include "ParallelBatch.h"
#include "Scheduler.h"

#include <algorithm>
#include <map>
#include <utility>

namespace
{
	thread_local FParallelBatch* CurrentBatch = nullptr;

	using FRangeBody = TFunctionRef<void(int32, int32)>;

	/** Runs the body for a range of indices, and returns the tasks that it posted to the game thread. */
	FPostedTasks RunBatch(const FRangeBody& Body, int32 Begin, int32 End)
	{
		FParallelBatch Batch;
		Body(Begin, End);
		return MoveTemp(Batch.GameThreadTasks);
	}

	/** Posts the tasks in their order. The tasks of a nested loop thereby join the batch of the outer loop. */
	void PostInOrder(FPostedTasks&& Tasks)
	{
		for (TUniqueFunction<void()>& Task : Tasks)
		{
			AsyncTask(ENamedThreads::GameThread, MoveTemp(Task));
		}
	}

	/** Divides the indices into ranges, and gives each thread the next one. */
	class FRangeLoop final : public FScheduler::FLoop
	{
	public:
		FRangeLoop(int32 InNum, int32 InBatchSize, const FRangeBody& InBody)
			: Num(InNum)
			, BatchSize(InBatchSize)
			, Body(InBody)
		{}

		virtual void Work() override
		{
			int64 Begin;
			while ((Begin = Next.fetch_add(BatchSize, std::memory_order_relaxed)) < Num)
			{
				FPostedTasks Tasks = RunBatch(Body, static_cast<int32>(Begin), static_cast<int32>(std::min<int64>(Begin + BatchSize, Num)));
				if (!Tasks.empty())
				{
					std::lock_guard Lock(PostedMutex);
					PostedByFirstIndex.emplace(Begin, MoveTemp(Tasks));
				}
			}
		}

		virtual bool HasWorkLeft() const override { return Next.load(std::memory_order_relaxed) < Num; }

		/** Passes on what the batches posted to the game thread. Call it when all threads have left the loop. */
		void PostHeldTasks()
		{
			for (auto& [FirstIndex, Tasks] : PostedByFirstIndex)
			{
				PostInOrder(MoveTemp(Tasks));
			}
		}

	private:
		const int64 Num;
		const int32 BatchSize;
		const FRangeBody& Body;
		std::atomic<int64> Next{ 0 };
		std::mutex PostedMutex;
		std::map<int64, FPostedTasks> PostedByFirstIndex;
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

FParallelBatch::FParallelBatch()
	: Outer(std::exchange(CurrentBatch, this))
{}

FParallelBatch::~FParallelBatch() { CurrentBatch = Outer; }

FParallelBatch* FParallelBatch::GetCurrent() { return CurrentBatch; }

bool IsInParallelGameThread() { return CurrentBatch != nullptr; }

void ParallelForImpl::Run(int32 Num, int32 MinBatchSize, TFunctionRef<void(int32, int32)> Body, EParallelForFlags Flags)
{
	if (Num <= 0)
	{
		return;
	}
	MinBatchSize = std::max(1, MinBatchSize);
	const int32 NumHelpers = GetNumHelpers(Num, MinBatchSize, Flags);
	if (NumHelpers == 0)
	{
		PostInOrder(RunBatch(Body, 0, Num));
		return;
	}

	// Several batches for each thread even out their speeds.
	const int32 BatchSize = (Flags & EParallelForFlags::Unbalanced) ? MinBatchSize : std::max(MinBatchSize, Num / ((NumHelpers + 1) * 4));
	FRangeLoop Loop(Num, BatchSize, Body);
	Loop.MaxHelpers = NumHelpers;
	FScheduler::Get().Run(Loop);
	Loop.PostHeldTasks();
}
