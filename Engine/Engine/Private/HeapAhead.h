#pragma once

#include "Async/Future.h"

#include <atomic>

/**
 * Lets a thread take memory from the system ahead of a load. The system clears each page when it is first touched, and a large world touches so much that the
 * game thread would spend a quarter of the load waiting for that.
 *
 * While an instance exists, the heap grows in large steps, and the thread touches each of them before the objects of the world arrive there.
 */
class FHeapAhead
{
public:
	FHeapAhead();
	~FHeapAhead();
	FHeapAhead(const FHeapAhead&) = delete;
	FHeapAhead& operator=(const FHeapAhead&) = delete;

private:
	void TouchHeap() const;

	std::atomic<bool> bIsLoading = true;
	TFuture<void> Toucher;
};
