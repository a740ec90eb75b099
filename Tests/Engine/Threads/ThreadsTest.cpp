/*
 * Exercises the engine's threading layer: parallel loops, tasks queued for the game thread, graph
 * tasks, futures, restartable tasks, threads and events. The thread that runs the tests acts as
 * the game thread, so what a test queues for that thread runs when the test pumps the queue or
 * waits for a task that depends on it. Many results go into plain, unlocked variables, which is
 * valid only while the tested calls order the accesses. Queued lambdas refer to locals of their
 * test, so each queue has to be drained before those locals go out of scope.
 */
#include "Async/Async.h"
#include "Async/AsyncWork.h"
#include "Async/ParallelFor.h"
#include "Async/WorkersAwake.h"
#include "HAL/PlatformTLS.h"
#include "HAL/ProcessorQuota.h"
#include "HAL/Runnable.h"
#include "HAL/RunnableThread.h"
#include "Math/UnrealMathUtility.h"
#include "Misc/Timespan.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace
{
	// Must be called on the game thread. Tasks that are posted by the tasks it runs stay queued
	// for the next call.
	void PumpGameThread() { FTaskGraphInterface::Get().ProcessThreadUntilIdle(ENamedThreads::GameThread); }

	TEST(GameThreadTasks, PostedFromALoopRunInTheOrderOfItsIndices)
	{
		// Each outer index owns 12 consecutive numbers: index 3 posts 36, then 37 to 46 from the
		// inner loop, then 47. A sorted result therefore shows that tasks keep the order of a
		// serial run, even when nested loops post them from several threads.
		constexpr int32 NumOuter = 2000, NumInner = 10;
		for (const EParallelForFlags Flags : { EParallelForFlags::None, EParallelForFlags::Unbalanced, EParallelForFlags::ForceSingleThread })
		{
			std::vector<int32> Order;
			const auto Post = [&Order](int32 Number) { AsyncTask(ENamedThreads::GameThread, [&Order, Number] { Order.push_back(Number); }); };
			ParallelFor(
				NumOuter,
				[&](int32 Outer)
				{
					const int32 First = Outer * (NumInner + 2);
					Post(First);
					ParallelFor(NumInner, [&](int32 Inner) { Post(First + 1 + Inner); });
					Post(First + 1 + NumInner);
				},
				Flags);
			PumpGameThread();
			EXPECT_EQ(Order.size(), size_t(NumOuter * (NumInner + 2)));
			EXPECT_TRUE(std::is_sorted(Order.begin(), Order.end()));
		}
	}

	struct FLoopCase
	{
		int32 Num;
		int32 MinBatch;
		EParallelForFlags Flags;
	};

	class ParallelLoops : public testing::TestWithParam<FLoopCase>
	{};

	TEST_P(ParallelLoops, VisitEveryIndexOnceBeforeTheyReturn)
	{
		const FLoopCase Case = GetParam();
		for (int32 Round = 0; Round < 200; ++Round)
		{
			std::vector<int32> Visits(Case.Num, 0); // plain memory: the sanitizer sees whether the return orders it
			ParallelFor(TEXT("Test"), Case.Num, Case.MinBatch, [&Visits](int32 Index) { ++Visits[Index]; }, Case.Flags);
			// Counting the entries that equal 1 catches both skipped and repeated indices. With no
			// indices, both sides are 0.
			ASSERT_EQ(std::count(Visits.begin(), Visits.end(), 1), Case.Num);
		}
	}

	// The sizes cover an empty loop, a single index and a count that the batch size does not
	// divide: 1000 is 142 batches of 7 and a rest of 6.
	INSTANTIATE_TEST_SUITE_P(Sizes, ParallelLoops,
		testing::Values(FLoopCase{ 0, 1, EParallelForFlags::None }, FLoopCase{ 1, 1, EParallelForFlags::None }, FLoopCase{ 16, 1, EParallelForFlags::None },
			FLoopCase{ 1000, 7, EParallelForFlags::None }, FLoopCase{ 100, 1, EParallelForFlags::Unbalanced },
			FLoopCase{ 100, 1, EParallelForFlags::ForceSingleThread }));

	TEST(ParallelLoop, AscendsOnTheCallerInSingleThreadMode)
	{
		std::vector<int32> Order;
		const uint32 Caller = FPlatformTLS::GetCurrentThreadId();
		ParallelFor(
			100,
			[&](int32 Index)
			{
				EXPECT_EQ(FPlatformTLS::GetCurrentThreadId(), Caller);
				// Needs no lock, because every index runs on the calling thread.
				Order.push_back(Index);
			},
			EParallelForFlags::ForceSingleThread);
		ASSERT_EQ(Order.size(), 100u);
		EXPECT_TRUE(std::is_sorted(Order.begin(), Order.end()));
	}

	TEST(ParallelLoop, MayHoldOthers)
	{
		std::atomic<int32> Sum{ 0 };
		ParallelFor(20, [&Sum](int32) { ParallelFor(20, [&Sum](int32) { ++Sum; }); });
		EXPECT_EQ(Sum, 400);
	}

	/** Returns how many seconds of processor time the process uses while this thread sleeps for a twentieth of a second. */
	double MeasureProcessorTimeOfASleep()
	{
		// The clock counts the processor time of all threads in the process. This thread sleeps,
		// so nearly all of the result comes from others: one spinning worker adds about 0.05
		// seconds.
		const clock_t Begin = clock();
		std::this_thread::sleep_for(std::chrono::milliseconds(50));
		return double(clock() - Begin) / CLOCKS_PER_SEC;
	}

	TEST(Workers, SleepBetweenFramesAndInFramesWithoutWork)
	{
		constexpr double AtMost = 0.01; // One worker that stays awake would use five times as much.
		const auto RunBusyFrame = []
		{
			const FWorkersAwake Frame;
			ParallelFor(100, [](int32) { std::this_thread::sleep_for(std::chrono::milliseconds(1)); }, EParallelForFlags::Unbalanced);
		};
		RunBusyFrame();
		RunBusyFrame();
		EXPECT_LT(MeasureProcessorTimeOfASleep(), AtMost);

		{
			const FWorkersAwake LongFrame;
			// The looser limit equals four workers spinning for the whole 50 milliseconds, so
			// workers may stay awake for a while in a frame but have to give up when no work
			// comes.
			EXPECT_LT(MeasureProcessorTimeOfASleep(), 0.2) << "a load may take a minute";
		}
		for (int32 Frame = 0; Frame < 2; ++Frame)
		{
			const FWorkersAwake IdleFrame;
			ParallelFor(10, [](int32) {});
			// Measured while the frame is still open: a trivial loop must not keep the workers
			// spinning for the rest of it.
			EXPECT_LT(MeasureProcessorTimeOfASleep(), AtMost);
		}
	}

	TEST(Workers, AreNoMoreThanTheQuotaOfAContainerOrServiceAllows)
	{
		// The quota is the allowance divided by the period, so 250000 / 100000 gives 2.5
		// processors. A parent's limit of 3 binds a child that has "max". The fifth case gives
		// 400000 / 200000 = 2 from the files at the top of the cpu hierarchy, and ignores the file
		// under memory. "max", -1, a period of zero and malformed lines all count as no limit.
		const struct
		{
			const char* Groups;
			std::vector<std::pair<const char*, const char*>> Files;
			double Expected;
		} Cases[] = {
			{ "0::/\n", {}, MAX_flt },
			{ "0::/\n", { { "cpu.max", "250000 100000\n" } }, 2.5 },
			{ "0::/\n", { { "cpu.max", "max 100000\n" } }, MAX_flt },
			{ "0::/system.slice/game.service\n", { { "system.slice/cpu.max", "300000 100000\n" }, { "system.slice/game.service/cpu.max", "max 100000\n" } },
				3 },
			{ "5:memory:/docker/1f2e\n4:cpu,cpuacct:/docker/1f2e\n0::/\n",
				{ { "cpu/cpu.cfs_quota_us", "400000\n" }, { "cpu/cpu.cfs_period_us", "200000\n" }, { "memory/cpu.max", "100000 100000\n" } }, 2 },
			{ "4:cpu:/\n", { { "cpu/cpu.cfs_quota_us", "-1\n" }, { "cpu/cpu.cfs_period_us", "100000\n" } }, MAX_flt },
			{ "no colon\n:\n::\n0::/../..\n", { { "cpu.max", "100000 0\n" } }, MAX_flt },
		};
		// The process id keeps test processes that run at the same time out of each other's files.
		const std::filesystem::path Root = std::filesystem::temp_directory_path() / ("ProcessorQuota." + std::to_string(getpid()));
		for (const auto& Case : Cases)
		{
			const auto Write = [&Root](const std::filesystem::path& File, const char* Text)
			{
				std::filesystem::create_directories((Root / File).parent_path());
				// The temporary stream closes at the end of this statement, so the text is on disk
				// before the quota is read.
				std::ofstream(Root / File) << Text;
			};
			Write("proc/self/cgroup", Case.Groups);
			for (const auto& [File, Text] : Case.Files)
			{
				Write(std::filesystem::path("sys/fs/cgroup") / File, Text);
			}
			EXPECT_EQ(FindProcessorQuota(Root), Case.Expected) << Case.Groups;
			// Files left over from one case would otherwise change the result of the next.
			std::filesystem::remove_all(Root);
		}
		// The comparison is strict: a quota of 4 allows at most 3 workers. The floor of 2 still
		// permits one worker when the quota is smaller.
		EXPECT_LT(FTaskGraphInterface::Get().GetNumWorkerThreads(), FMath::Max(FindProcessorQuota(), 2.0));
	}

	TEST(GameThreadTasks, RunLaterInTheOrderOfPosting)
	{
		std::vector<int32> Order;
		for (int32 Index = 0; Index < 5; ++Index)
		{
			AsyncTask(ENamedThreads::GameThread,
				[&Order, Index]
				{
					Order.push_back(Index);
					AsyncTask(ENamedThreads::GameThread, [&Order, Index] { Order.push_back(10 + Index); });
				});
		}
		// Posting from the game thread itself must not run the task on the spot.
		EXPECT_TRUE(Order.empty());
		PumpGameThread();
		EXPECT_EQ(Order, (std::vector<int32>{ 0, 1, 2, 3, 4 })); // what a task posts waits for the next frame
		PumpGameThread();
		EXPECT_EQ(Order, (std::vector<int32>{ 0, 1, 2, 3, 4, 10, 11, 12, 13, 14 }));
	}

	TEST(GameThreadTasks, WaitWhileTheGameThreadIsInALoop)
	{
		int32 Ran = 0; // only the game thread touches it
		ParallelFor(
			64,
			[&Ran](int32)
			{
				AsyncTask(ENamedThreads::GameThread,
					[&Ran]
					{
						EXPECT_TRUE(IsInGameThread());
						++Ran;
					});
				std::this_thread::sleep_for(std::chrono::microseconds(50));
			},
			EParallelForFlags::Unbalanced);
		// The calling thread is the game thread, yet it must not run queued tasks from inside the
		// loop, even though the sleeps leave time for that.
		EXPECT_EQ(Ran, 0);
		PumpGameThread();
		EXPECT_EQ(Ran, 64);
	}

	/** Runs a function once the given tasks are complete. */
	FGraphEventRef Dispatch(TUniqueFunction<void()> Function, const FGraphEventArray& Prerequisites = {}, ENamedThreads::Type Thread = ENamedThreads::AnyThread)
	{
		// The prerequisites may be a temporary that dies with the caller's statement, so the
		// pointer to them is good only during this call.
		return FTaskGraphInterface::Get().Dispatch(
			[Function = MoveTemp(Function)](ENamedThreads::Type, const FGraphEventRef&) { Function(); }, &Prerequisites, Thread);
	}

	TEST(GraphTasks, RunAfterTheirPrerequisites)
	{
		std::vector<int32> Order;
		FGraphEventArray First;
		for (int32 Index = 0; Index < 8; ++Index)
		{
			// The sleeps make it likely that these tasks are still unfinished when the next one is
			// dispatched.
			First.Add(Dispatch([] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); }));
		}
		const FGraphEventRef Second = Dispatch([&Order] { Order.push_back(2); }, First);
		// Puts a game thread task between two worker tasks. The chain also orders the unlocked
		// writes to the list.
		const FGraphEventRef Third = Dispatch([&Order] { Order.push_back(3); }, { Second }, ENamedThreads::GameThread);
		const FGraphEventRef Last = Dispatch([&Order] { Order.push_back(4); }, { Third });

		// The game thread has to lend a hand here, or nothing would ever come to an end.
		FTaskGraphInterface::Get().WaitUntilTaskCompletes(Last);
		EXPECT_EQ(Order, (std::vector<int32>{ 2, 3, 4 }));
	}

	TEST(GraphTasks, LeaveOtherGameThreadTasksAloneWhileWaitingForWorkers)
	{
		bool bRan = false;
		AsyncTask(ENamedThreads::GameThread, [&bRan] { bRan = true; });
		FTaskGraphInterface::Get().WaitUntilTaskCompletes(Dispatch([] {}));
		EXPECT_FALSE(bRan);
		// The queued task refers to a local variable, so it has to run before the test returns.
		PumpGameThread();
		EXPECT_TRUE(bRan);
	}

	TEST(Futures, CarryValuesBetweenThreads)
	{
		for (const EAsyncExecution Execution : { EAsyncExecution::TaskGraph, EAsyncExecution::Thread, EAsyncExecution::ThreadPool })
		{
			// The continuation turns 20 into the text "21", and its own future delivers that,
			// whichever way the first function was run.
			TFuture<FString> Future = Async(Execution, [] { return 20; }).Next([](int32 Value) { return FString::Printf(TEXT("%i"), Value + 1); });
			EXPECT_TRUE(Future.Get() == TEXT("21"));
		}
		TPromise<void> Promise;
		TFuture<void> Future = Promise.GetFuture();
		EXPECT_FALSE(Future.WaitFor(FTimespan::FromMilliseconds(1)));
		Promise.SetValue();
		EXPECT_TRUE(Future.IsReady());
	}

	TEST(Futures, CanBeAwaitedForEver)
	{
		const TFuture<void> Future = Async(EAsyncExecution::Thread, [] { std::this_thread::sleep_for(std::chrono::milliseconds(10)); });
		// Adding the longest time span to the current time would overflow, so a wait that computes
		// its deadline that way could time out at once.
		EXPECT_TRUE(Future.WaitFor(FTimespan::MaxValue()));
	}

	// The work that FAsyncTask wraps and calls. It does not own the counter, which has to outlive
	// the task.
	struct FAddTask
	{
		std::atomic<int32>* Sum;
		explicit FAddTask(std::atomic<int32>* InSum)
			: Sum(InSum)
		{}
		void DoWork() { ++*Sum; }
		bool CanAbandon() const { return false; }
		void Abandon() {}
	};

	TEST(AsyncTasks, RunOnceAndCanBeRestarted)
	{
		std::atomic<int32> Sum{ 0 };
		FAsyncTask<FAddTask> Task(&Sum);
		for (int32 Round = 1; Round <= 100; ++Round)
		{
			Task.StartBackgroundTask();
			// The same task object is started again in the next round, so the previous run has to
			// be over first.
			Task.EnsureCompletion();
			ASSERT_EQ(Sum, Round);
		}
	}

	// Blocks its thread until Stop is called. The event stays triggered until a wait consumes it,
	// so a Stop that comes before Run reaches the wait is not lost.
	class FWaiter final : public FRunnable
	{
	public:
		explicit FWaiter(bool bInStarts)
			: bStarts(bInStarts)
		{}
		virtual bool Init() override { return bStarts; }
		virtual uint32 Run() override
		{
			Stopped.Wait();
			bRan = true;
			return 0;
		}
		virtual void Stop() override { Stopped.Trigger(); }

		FEvent Stopped;
		bool bStarts;
		bool bRan = false;
	};

	TEST(Threads, RunUntilTheyAreAskedToStop)
	{
		FWaiter Waiter(true);
		// Deletion has to call Stop and wait for Run to end. Only then may this thread read the
		// plain flag and let the waiter go out of scope.
		delete FRunnableThread::Create(&Waiter, TEXT("A thread with a long name"));
		EXPECT_TRUE(Waiter.bRan);

		FWaiter Refusing(false);
		EXPECT_EQ(FRunnableThread::Create(&Refusing, TEXT("Refusing")), nullptr);
	}

	TEST(Events, OpenOnceOrUntilTheyAreReset)
	{
		// By default a successful wait consumes the trigger, so the second wait times out. With
		// true, the event stays open for every wait until Reset.
		FEvent Automatic, Manual(true);
		Automatic.Trigger();
		Manual.Trigger();
		EXPECT_TRUE(Automatic.Wait(0));
		EXPECT_FALSE(Automatic.Wait(1));
		EXPECT_TRUE(Manual.Wait(0));
		EXPECT_TRUE(Manual.Wait(0));
		Manual.Reset();
		EXPECT_FALSE(Manual.Wait(0));
	}
}
