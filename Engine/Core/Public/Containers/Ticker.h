#pragma once

#include "Containers/Array.h"
#include "Delegates/Delegate.h"
#include "HAL/CriticalSection.h"
#include "Templates/Function.h"

/** Receives the time since the last call. Returns whether it wants to be called again. */
DECLARE_DELEGATE_RetVal_OneParam(bool, FTickerDelegate, float)

	/** Calls functions once in each frame of the process, however many worlds there are. Any thread may add and remove them. */
	class CORE_API FTSTicker : private FNoncopyable
{
	struct FElement
	{
		double FireTime;
		float Delay;
		FTickerDelegate Delegate;
		bool bRemoved = false;
	};

public:
	using FDelegateHandle = TWeakPtr<FElement>;

	/** Returns the ticker that the host program runs in each frame. */
	static FTSTicker& GetCoreTicker();

	/** Calls the delegate every InDelay seconds, or in each frame if that is 0. */
	FDelegateHandle AddTicker(const FTickerDelegate& InDelegate, float InDelay = 0.f);
	FDelegateHandle AddTicker(const TCHAR* InName, float InDelay, TFunction<bool(float)> Function);
	static void RemoveTicker(FDelegateHandle Handle);
	void Tick(float DeltaTime);
	void Reset();

private:
	FCriticalSection Lock;
	TArray<TSharedPtr<FElement>> Elements;
	double CurrentTime = 0.0;
};
