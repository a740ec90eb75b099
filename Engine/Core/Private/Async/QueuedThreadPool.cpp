/*
 * Runs queued work on a set number of threads, which start when the first work arrives. One mutex
 * guards the queues, but work runs outside it and may therefore queue more work. Destroying the
 * pool abandons the waiting work and lets running work finish.
 */
#include "Misc/QueuedThreadPool.h"

#include <algorithm>
#include <array>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

namespace
{
	class FThreadPool final : public FQueuedThreadPool
	{
	public:
		explicit FThreadPool(uint32 InNumThreads = 0)
			: NumThreads(InNumThreads)
		{}
		virtual ~FThreadPool() override { FThreadPool::Destroy(); }

		virtual bool Create(uint32 NumQueuedThreads, uint32, EThreadPriority, const TCHAR*) override
		{
			// Comes before the lock, because Destroy takes the same mutex, which can't be locked
			// twice by one thread.
			Destroy();
			std::lock_guard Lock(Mutex);
			NumThreads = NumQueuedThreads;
			bEnding = false;
			return NumThreads > 0;
		}

		virtual void Destroy() override
		{
			// Both are filled under the lock but handled after it: the threads need the mutex to
			// end, and Abandon may call the pool again.
			std::vector<std::thread> Ending;
			std::vector<IQueuedWork*> Abandoned;
			{
				std::lock_guard Lock(Mutex);
				bEnding = true;
				Ending.swap(Threads);
				for (std::deque<IQueuedWork*>& Queue : Queues)
				{
					Abandoned.insert(Abandoned.end(), Queue.begin(), Queue.end());
					Queue.clear();
				}
			}
			Added.notify_all();
			for (IQueuedWork* Work : Abandoned)
			{
				Work->Abandon();
			}
			for (std::thread& Thread : Ending)
			{
				Thread.join();
			}
		}

		virtual void AddQueuedWork(IQueuedWork* Work, EQueuedWorkPriority Priority) override
		{
			{
				std::lock_guard Lock(Mutex);
				if (!bEnding)
				{
					while (Threads.size() < NumThreads)
					{
						Threads.emplace_back([this] { Run(); });
					}
					Queues[static_cast<size_t>(Priority)].push_back(Work);
					Work = nullptr;
				}
			}
			// Work is still set only if the pool is ending; the caller's thread then abandons it,
			// outside the lock.
			if (Work)
			{
				Work->Abandon();
				return;
			}
			Added.notify_one();
		}

		virtual bool RetractQueuedWork(IQueuedWork* Work) override
		{
			std::lock_guard Lock(Mutex);
			for (std::deque<IQueuedWork*>& Queue : Queues)
			{
				const auto Found = std::find(Queue.begin(), Queue.end(), Work);
				if (Found != Queue.end())
				{
					Queue.erase(Found);
					return true;
				}
			}
			// The work was never queued or a thread has already taken it, so it may be running or
			// gone.
			return false;
		}

	private:
		void Run()
		{
			std::unique_lock Lock(Mutex);
			for (;;)
			{
				// Takes the first queue that has work, so a lower value of the priority goes
				// first, and the oldest work within it.
				const auto Queue = std::find_if(Queues.begin(), Queues.end(), [](const std::deque<IQueuedWork*>& Each) { return !Each.empty(); });
				if (Queue != Queues.end())
				{
					IQueuedWork* Work = Queue->front();
					Queue->pop_front();
					Lock.unlock();
					Work->DoThreadedWork();
					Lock.lock();
				}
				else if (bEnding)
				{
					return;
				}
				else
				{
					Added.wait(Lock);
				}
			}
		}

		std::mutex Mutex;
		std::condition_variable Added;
		std::array<std::deque<IQueuedWork*>, static_cast<size_t>(EQueuedWorkPriority::Count)> Queues;
		std::vector<std::thread> Threads;
		uint32 NumThreads;
		bool bEnding = false;
	};
}

FQueuedThreadPool* FQueuedThreadPool::Allocate() { return new FThreadPool; }

// It is never destroyed, because its threads may still wait in it while the process ends.
FQueuedThreadPool* const GThreadPool = new FThreadPool(4);
