/*
 * Calls callbacks after a delay, once or in a loop. The Timers map holds the timers, while the
 * heap and the pending list just name their handles. Clearing therefore removes the map entry
 * alone, and leftover handles are recognised and dropped when their turn comes. Tick advances the
 * clock, calls what has expired and then starts the timers that were set meanwhile. Callbacks may
 * change timers, so the state is checked again after each call.
 */
#include "TimerManager.h"

#include "Logging/LogMacros.h"
#include "Misc/WorldAccessCheck.h"

DEFINE_LOG_CATEGORY_STATIC(LogTimerManager, Log, All);

namespace
{
	// The sum of the frame times has small rounding errors, so a call may come this much too early.
	constexpr double ExpireTolerance = 1e-5;

	uint64 LastTimerHandle = 0; // all managers share it, so that no handle is valid in two worlds
}

bool FTimerManager::FCallback::IsBound() const { return Function || Delegate.IsBound() || Dynamic.IsBound(); }

// Plain functions are not tied to an object here, so ClearAllTimersForObject does not find them.
bool FTimerManager::FCallback::IsBoundToObject(const void* Object) const { return Delegate.IsBoundToObject(Object) || Dynamic.IsBoundToObject(Object); }

void FTimerManager::FCallback::Execute()
{
	if (Function)
	{
		Function();
	}
	else if (Delegate.IsBound())
	{
		FTimerDelegate(Delegate).Execute(); // copied, because the call may set or clear this timer
	}
	else if (Dynamic.IsBound())
	{
		Dynamic.Execute();
	}
}

FTimerManager::FTimerManager(UGameInstance* GameInstance) {}

FTimerManager::~FTimerManager() = default;

void FTimerManager::InternalSetTimer(FTimerHandle& InOutHandle, FCallback&& Callback, float Rate, const FTimerManagerTimerParameters& Parameters)
{
	// The old timer goes even if the rate is 0 or less, so setting such a rate simply clears it.
	ClearTimer(InOutHandle);
	if (Rate > 0.f)
	{
		// A negative FirstDelay means that the first call comes after one full rate.
		AddTimer(InOutHandle, MoveTemp(Callback), Rate, Parameters.FirstDelay >= 0.f ? Parameters.FirstDelay : Rate, Parameters);
	}
}

FTimerHandle FTimerManager::InternalSetTimerForNextTick(FCallback&& Callback)
{
	FTimerHandle Handle;
	// Without a delay the timer has expired by the next Tick. If it is set during a Tick, it waits
	// as pending and is not called in the same one.
	AddTimer(Handle, MoveTemp(Callback), 0.f, 0.f, FTimerManagerTimerParameters());
	return Handle;
}

void FTimerManager::AddTimer(FTimerHandle& OutHandle, FCallback&& Callback, float Rate, float Delay, const FTimerManagerTimerParameters& Parameters)
{
	CheckWorldAccess(TEXT("Changing a timer"));
	const TSharedPtr<FTimer> Timer = MakeShared<FTimer>();
	Timer->Callback = MoveTemp(Callback);
	Timer->Handle = OutHandle.Handle = ++LastTimerHandle;
	Timer->Rate = Rate;
	Timer->bLoop = Parameters.bLoop;
	Timer->bMaxOncePerFrame = Parameters.bMaxOncePerFrame;
	Timers.Add(Timer->Handle, Timer);
	Activate(*Timer, Delay);
}

// ExpireTime has two meanings: a point on the manager's clock while the timer is active, and the
// remaining delay while it is pending or paused. During the calls that Tick makes, timers become
// pending, so a callback that sets timers without delay cannot keep the loop going forever.
void FTimerManager::Activate(FTimer& Timer, double Delay)
{
	if (bTickedThisFrame)
	{
		Timer.Status = EStatus::Active;
		Timer.ExpireTime = InternalTime + Delay;
		ActiveHeap.HeapPush(FHeapEntry{ Timer.ExpireTime, Timer.Handle });
	}
	else
	{
		Timer.Status = EStatus::Pending;
		Timer.ExpireTime = Delay;
		PendingTimers.Add(Timer.Handle);
	}
}

void FTimerManager::Tick(float DeltaTime)
{
	bTickedThisFrame = false;
	InternalTime += DeltaTime;

	while (ActiveHeap.Num() > 0 && ActiveHeap.HeapTop().ExpireTime <= InternalTime + ExpireTolerance)
	{
		FHeapEntry Entry;
		ActiveHeap.HeapPop(Entry, EAllowShrinking::No);
		const TSharedPtr<FTimer> Timer = Timers.FindRef(Entry.Handle);
		// An entry is outdated if its timer was cleared, paused or planned anew. Both sides store
		// the same double, so the exact comparison is right: a timer resumed for 8 ignores its old
		// entry for 5.
		if (Timer && Timer->Status == EStatus::Active && Timer->ExpireTime == Entry.ExpireTime)
		{
			Call(Timer);
		}
	}

	// Set before the loop below, so that Activate now puts the timers on the heap instead of back
	// into the pending list.
	bTickedThisFrame = true;
	const TArray<uint64> Starting = MoveTemp(PendingTimers);
	PendingTimers.Reset();
	for (const uint64 Handle : Starting)
	{
		const TSharedPtr<FTimer> Timer = Timers.FindRef(Handle);
		// A timer may have been cleared or paused after it was listed.
		if (Timer && Timer->Status == EStatus::Pending)
		{
			Activate(*Timer, Timer->ExpireTime);
		}
	}
}

void FTimerManager::Call(const TSharedPtr<FTimer>& Timer)
{
	// If a frame is longer than the rate, the calls that were due in it follow each other at once.
	int32 NumCalls = 1;
	if (Timer->bLoop)
	{
		// With a rate of 0.25, a planned time of 1.0 and a clock at 1.6, 0.6 / 0.25 gives 2
		// further calls, 3 in total, and the next is planned for 1.75. The maximum with 0 covers a
		// call that comes early within the tolerance.
		NumCalls += static_cast<int32>(FMath::Max(0.0, InternalTime - Timer->ExpireTime) / Timer->Rate);
	}

	Timer->Status = EStatus::Executing;
	for (int32 Call = 0; Call < (Timer->bMaxOncePerFrame ? 1 : NumCalls) && Timer->Status == EStatus::Executing && Timers.Contains(Timer->Handle); ++Call)
	{
		// The bound object may be gone. Ending the loop lets the code below remove the timer.
		if (!Timer->Callback.IsBound())
		{
			Timer->bLoop = false;
			break;
		}
		Timer->Callback.Execute();
	}

	if (Timer->Status != EStatus::Executing || !Timers.Contains(Timer->Handle))
	{
		return; // the timer has been paused or cleared by its own callback
	}
	if (Timer->bLoop)
	{
		Timer->Status = EStatus::Active;
		// Counted from the planned time and not from the clock, so late frames cause no drift. The
		// skipped calls of a bMaxOncePerFrame timer are included and are not made up for later.
		Timer->ExpireTime += double(NumCalls) * Timer->Rate;
		ActiveHeap.HeapPush(FHeapEntry{ Timer->ExpireTime, Timer->Handle });
	}
	else
	{
		Timers.Remove(Timer->Handle);
	}
}

void FTimerManager::ClearTimer(FTimerHandle& InHandle)
{
	CheckWorldAccess(TEXT("Changing a timer"));
	// An unknown handle removes nothing.
	Timers.Remove(InHandle.Handle);
	InHandle.Invalidate();
}

void FTimerManager::ClearAllTimersForObject(const void* Object)
{
	CheckWorldAccess(TEXT("Changing a timer"));
	if (Object)
	{
		for (auto It = Timers.CreateIterator(); It; ++It)
		{
			if (It->Value->Callback.IsBoundToObject(Object))
			{
				It.RemoveCurrent();
			}
		}
	}
}

void FTimerManager::PauseTimer(const FTimerHandle& InHandle)
{
	CheckWorldAccess(TEXT("Changing a timer"));
	const TSharedPtr<FTimer> Timer = FindTimer(InHandle);
	if (Timer && Timer->Status != EStatus::Paused)
	{
		// A looping timer that pauses itself starts again with a full period.
		Timer->ExpireTime = Timer->Status == EStatus::Executing ? Timer->Rate : GetTimeLeft(*Timer);
		// Changed last, because the remaining time is worked out from the old status.
		Timer->Status = EStatus::Paused;
	}
}

void FTimerManager::UnPauseTimer(const FTimerHandle& InHandle)
{
	CheckWorldAccess(TEXT("Changing a timer"));
	const TSharedPtr<FTimer> Timer = FindTimer(InHandle);
	if (Timer && Timer->Status == EStatus::Paused)
	{
		Activate(*Timer, Timer->ExpireTime);
	}
}

double FTimerManager::GetTimeLeft(const FTimer& Timer) const
{
	switch (Timer.Status)
	{
	case EStatus::Active: return FMath::Max(0.0, Timer.ExpireTime - InternalTime);
	case EStatus::Executing: return 0.0;
	// Pending and paused timers already store the remaining delay.
	default: return Timer.ExpireTime;
	}
}

bool FTimerManager::IsTimerActive(const FTimerHandle& InHandle) const
{
	const TSharedPtr<FTimer> Timer = FindTimer(InHandle);
	// Pending timers and one whose callback is running count as active too.
	return Timer && Timer->Status != EStatus::Paused;
}

bool FTimerManager::IsTimerPaused(const FTimerHandle& InHandle) const
{
	const TSharedPtr<FTimer> Timer = FindTimer(InHandle);
	return Timer && Timer->Status == EStatus::Paused;
}

float FTimerManager::GetTimerElapsed(const FTimerHandle& InHandle) const
{
	const TSharedPtr<FTimer> Timer = FindTimer(InHandle);
	// A timer in its own callback has no time left and so reports its full rate. An unknown handle
	// gives -1.
	return Timer ? static_cast<float>(Timer->Rate - GetTimeLeft(*Timer)) : -1.f;
}

float FTimerManager::GetTimerRemaining(const FTimerHandle& InHandle) const
{
	const TSharedPtr<FTimer> Timer = FindTimer(InHandle);
	return Timer ? static_cast<float>(GetTimeLeft(*Timer)) : -1.f;
}

// Searches through the timers one by one and compares dynamic delegates. Without a match, the
// returned handle is invalid.
FTimerHandle FTimerManager::FindTimerHandle(const FTimerDynamicDelegate& Delegate) const
{
	FTimerHandle Result;
	for (const auto& Pair : Timers)
	{
		if (Pair.Value->Callback.Dynamic == Delegate)
		{
			Result.Handle = Pair.Key;
			break;
		}
	}
	return Result;
}
