/*
 * Calls registered functions once their delay has passed, and again as long as they return true.
 * Adding, ticking and resetting share one list under a lock, while removal only sets a flag on the
 * element. The next tick takes flagged elements out of the list.
 */
#include "Containers/Ticker.h"

#include "Misc/ScopeLock.h"

FTSTicker& FTSTicker::GetCoreTicker()
{
	static FTSTicker Ticker;
	return Ticker;
}

FTSTicker::FDelegateHandle FTSTicker::AddTicker(const FTickerDelegate& InDelegate, float InDelay)
{
	FScopeLock Guard(&Lock);
	TSharedPtr<FElement> Element = MakeShared<FElement>(FElement{ CurrentTime + InDelay, InDelay, InDelegate });
	Elements.Add(Element);
	return Element;
}

FTSTicker::FDelegateHandle FTSTicker::AddTicker(const TCHAR* InName, float InDelay, TFunction<bool(float)> Function)
{
	return AddTicker(FTickerDelegate::CreateLambda([Function = MoveTemp(Function)](float DeltaTime) { return Function(DeltaTime); }), InDelay);
}

void FTSTicker::RemoveTicker(FDelegateHandle Handle)
{
	// The handle does not keep the element alive, so an old handle simply does nothing.
	if (TSharedPtr<FElement> Element = Handle.Pin())
	{
		__atomic_store_n(&Element->bRemoved, true, __ATOMIC_RELEASE);
	}
}

void FTSTicker::Tick(float DeltaTime)
{
	// Functions that are added during a call start with the next frame. The lock is not held while they run.
	TArray<TSharedPtr<FElement>> Current;
	{
		FScopeLock Guard(&Lock);
		CurrentTime += DeltaTime;
		Elements.RemoveAll([](const TSharedPtr<FElement>& Element) { return __atomic_load_n(&Element->bRemoved, __ATOMIC_ACQUIRE); });
		Current = Elements;
	}
	for (const TSharedPtr<FElement>& Element : Current)
	{
		// The flag is read again because a function called earlier in this loop may have removed
		// this one.
		if (__atomic_load_n(&Element->bRemoved, __ATOMIC_ACQUIRE) || CurrentTime < Element->FireTime)
		{
			continue;
		}
		if (Element->Delegate.IsBound() && Element->Delegate.Execute(DeltaTime))
		{
			// The delay counts from now: with a delay of 1, a call at 1.2 is followed by one at
			// 2.2.
			Element->FireTime = CurrentTime + Element->Delay;
		}
		else
		{
			__atomic_store_n(&Element->bRemoved, true, __ATOMIC_RELEASE);
		}
	}
}

void FTSTicker::Reset()
{
	FScopeLock Guard(&Lock);
	Elements.Empty();
}
