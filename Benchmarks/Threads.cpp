// What the scheduler costs, beside a bare pool of threads that does nothing but hand out an index.

#include "Async/ParallelFor.h"

#include <atomic>
#include <benchmark/benchmark.h>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

namespace
{
	// Times 100 equal pieces of work on one thread, on a minimal pool and through ParallelFor. In
	// the pool, Loop publishes a job under the mutex, raises Round and wakes the workers. They and
	// the caller then draw indices from Next until none is left. The last worker to finish brings
	// Busy to zero and releases the caller. The pool holds one job at a time, so Loop must not be
	// called from two threads at once.
	class FBarePool
	{
	public:
		FBarePool()
		{
			// Starts at 1 because the caller works too. If the number of processors is unknown,
			// reported as 0, no thread starts and the caller does everything.
			for (uint32 Index = 1; Index < std::thread::hardware_concurrency(); ++Index)
			{
				Threads.emplace_back([this] { Run(); });
			}
		}

		~FBarePool()
		{
			{
				std::lock_guard Lock(Mutex);
				bEnding = true;
			}
			Wake.notify_all();
			for (std::thread& Thread : Threads)
			{
				Thread.join();
			}
		}

		template<typename FuncType> void Loop(int32 InNum, FuncType& Function)
		{
			{
				std::lock_guard Lock(Mutex);
				Body = [](void* Context, int32 Index) { (*static_cast<FuncType*>(Context))(Index); };
				// A bare pointer is enough, because Loop does not return before all workers are
				// done with it.
				Context = &Function;
				Num = InNum;
				Next = 0;
				// Each worker must report back, even one that wakes too late to get an index.
				// Otherwise it could still be reading this job while the next one is written.
				Busy = int32(Threads.size());
				++Round;
			}
			Wake.notify_all();
			Work();
			std::unique_lock Lock(Mutex);
			Done.wait(Lock, [this] { return Busy == 0; });
		}

	private:
		void Work()
		{
			for (int32 Index; (Index = Next++) < Num;)
			{
				Body(Context, Index);
			}
		}

		void Run()
		{
			std::unique_lock Lock(Mutex);
			for (uint64 Seen = 0;;)
			{
				// Comparing rounds ignores spurious wake-ups, and catches a job that was published
				// before this thread began to wait.
				Wake.wait(Lock, [&] { return bEnding || Round != Seen; });
				if (bEnding)
				{
					return;
				}
				Seen = Round;
				Lock.unlock();
				Work();
				Lock.lock();
				if (--Busy == 0)
				{
					Done.notify_one();
				}
			}
		}

		std::mutex Mutex;
		std::condition_variable Wake, Done;
		std::vector<std::thread> Threads;
		void (*Body)(void*, int32) = nullptr;
		void* Context = nullptr;
		int32 Num = 0;
		std::atomic<int32> Next{ 0 };
		int32 Busy = 0;
		uint64 Round = 0;
		bool bEnding = false;
	};

	/** Some nanoseconds, or some microseconds, of arithmetic. */
	void Spin(int32 Steps)
	{
		uint32 Value = 1;
		for (int32 Step = 0; Step < Steps; ++Step)
		{
			benchmark::DoNotOptimize(Value = Value * 1664525u + 1013904223u);
		}
	}

	void SingleThread(benchmark::State& State)
	{
		for (auto _ : State)
		{
			for (int32 Index = 0; Index < 100; ++Index)
			{
				Spin(int32(State.range(0)));
			}
		}
	}

	void BarePool(benchmark::State& State)
	{
		FBarePool Pool;
		auto Body = [&State](int32) { Spin(int32(State.range(0))); };
		for (auto _ : State)
		{
			Pool.Loop(100, Body);
		}
	}

	void Scheduler(benchmark::State& State)
	{
		for (auto _ : State)
		{
			ParallelFor(100, [&State](int32) { Spin(int32(State.range(0))); });
		}
	}
}

BENCHMARK(SingleThread)->Arg(1)->Arg(1000)->Arg(10000)->UseRealTime();
BENCHMARK(BarePool)->Arg(1)->Arg(1000)->Arg(10000)->UseRealTime();
BENCHMARK(Scheduler)->Arg(1)->Arg(1000)->Arg(10000)->UseRealTime();
