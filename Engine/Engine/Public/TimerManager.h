#pragma once

#include "CoreMinimal.h"
#include "Containers/Map.h"
#include "Delegates/Delegate.h"
#include "Engine/TimerHandle.h"
#include "Templates/SharedPointer.h"
#include "UObject/ScriptDelegates.h"

class UGameInstance;

DECLARE_DELEGATE(FTimerDelegate);
DECLARE_DYNAMIC_DELEGATE(FTimerDynamicDelegate);

struct FTimerManagerTimerParameters
{
	bool bLoop = false;
	bool bMaxOncePerFrame = false;
	float FirstDelay = -1.f;
};

/**
 * Calls delegates after a time of the world that owns it.
 *
 * A timer exists until its last call has returned. One that is set during a frame never fires in that frame's tick if it was set
 * with SetTimerForNextTick. Timers of objects that died are dropped without a call.
 */
class ENGINE_API FTimerManager
{
public:
	explicit FTimerManager(UGameInstance* GameInstance = nullptr);
	virtual ~FTimerManager();
	FTimerManager(const FTimerManager&) = delete;
	FTimerManager& operator=(const FTimerManager&) = delete;

	/** Timers that are set from here to the end of the next Tick begin to run after it: the time of that tick has already passed. */
	void BeginFrame() { bTickedThisFrame = false; }
	void Tick(float DeltaTime);
	bool HasBeenTickedThisFrame() const { return bTickedThisFrame; }

	/** Sets a timer, in place of the one that the handle names. A rate of 0 or less only clears it. @param InFirstDelay replaces the rate once, if not negative. */
	template<class UserClass>
	void SetTimer(FTimerHandle& InOutHandle, UserClass* Object, std::type_identity_t<void (UserClass::*)()> Method, float Rate, bool bLoop = false,
		float FirstDelay = -1.f)
	{
		InternalSetTimer(InOutHandle, FCallback(FTimerDelegate::CreateUObject(Object, Method)), Rate, FTimerManagerTimerParameters{ bLoop, false, FirstDelay });
	}
	template<class UserClass>
	void SetTimer(FTimerHandle& InOutHandle, const UserClass* Object, std::type_identity_t<void (UserClass::*)() const> Method, float Rate, bool bLoop = false,
		float FirstDelay = -1.f)
	{
		InternalSetTimer(InOutHandle, FCallback(FTimerDelegate::CreateUObject(Object, Method)), Rate, FTimerManagerTimerParameters{ bLoop, false, FirstDelay });
	}
	template<class UserClass>
	void SetTimer(FTimerHandle& InOutHandle, UserClass* Object, std::type_identity_t<void (UserClass::*)()> Method, float Rate,
		const FTimerManagerTimerParameters& Parameters)
	{
		InternalSetTimer(InOutHandle, FCallback(FTimerDelegate::CreateUObject(Object, Method)), Rate, Parameters);
	}
	void SetTimer(FTimerHandle& InOutHandle, const FTimerDelegate& Delegate, float Rate, bool bLoop = false, float FirstDelay = -1.f)
	{
		InternalSetTimer(InOutHandle, FCallback(Delegate), Rate, FTimerManagerTimerParameters{ bLoop, false, FirstDelay });
	}
	void SetTimer(FTimerHandle& InOutHandle, const FTimerDelegate& Delegate, float Rate, const FTimerManagerTimerParameters& Parameters)
	{
		InternalSetTimer(InOutHandle, FCallback(Delegate), Rate, Parameters);
	}
	void SetTimer(FTimerHandle& InOutHandle, const FTimerDynamicDelegate& Delegate, float Rate, bool bLoop = false, float FirstDelay = -1.f)
	{
		InternalSetTimer(InOutHandle, FCallback(Delegate), Rate, FTimerManagerTimerParameters{ bLoop, false, FirstDelay });
	}
	void SetTimer(FTimerHandle& InOutHandle, float Rate, bool bLoop = false, float FirstDelay = -1.f)
	{
		InternalSetTimer(InOutHandle, FCallback(), Rate, FTimerManagerTimerParameters{ bLoop, false, FirstDelay });
	}
	void SetTimer(FTimerHandle& InOutHandle, TFunction<void()>&& Callback, float Rate, bool bLoop = false, float FirstDelay = -1.f)
	{
		InternalSetTimer(InOutHandle, FCallback(MoveTemp(Callback)), Rate, FTimerManagerTimerParameters{ bLoop, false, FirstDelay });
	}

	template<class UserClass> FTimerHandle SetTimerForNextTick(UserClass* Object, std::type_identity_t<void (UserClass::*)()> Method)
	{
		return InternalSetTimerForNextTick(FCallback(FTimerDelegate::CreateUObject(Object, Method)));
	}
	template<class UserClass> FTimerHandle SetTimerForNextTick(const UserClass* Object, std::type_identity_t<void (UserClass::*)() const> Method)
	{
		return InternalSetTimerForNextTick(FCallback(FTimerDelegate::CreateUObject(Object, Method)));
	}
	FTimerHandle SetTimerForNextTick(const FTimerDelegate& Delegate) { return InternalSetTimerForNextTick(FCallback(Delegate)); }
	FTimerHandle SetTimerForNextTick(const FTimerDynamicDelegate& Delegate) { return InternalSetTimerForNextTick(FCallback(Delegate)); }
	FTimerHandle SetTimerForNextTick(TFunction<void()>&& Callback) { return InternalSetTimerForNextTick(FCallback(MoveTemp(Callback))); }

	/** Ends the timer, also from within its own call. The handle becomes invalid. */
	void ClearTimer(FTimerHandle& InHandle);
	void ClearAllTimersForObject(const void* Object);

	void PauseTimer(const FTimerHandle& InHandle);
	void UnPauseTimer(const FTimerHandle& InHandle);

	/** Seconds between two calls, or -1 without such a timer; likewise below. */
	float GetTimerRate(const FTimerHandle& InHandle) const;
	/** True for a timer that is not paused, also during its own call. */
	bool IsTimerActive(const FTimerHandle& InHandle) const;
	bool IsTimerPending(const FTimerHandle& InHandle) const { return IsTimerActive(InHandle); }
	bool IsTimerPaused(const FTimerHandle& InHandle) const;
	bool TimerExists(const FTimerHandle& InHandle) const { return FindTimer(InHandle).IsValid(); }
	float GetTimerElapsed(const FTimerHandle& InHandle) const;
	float GetTimerRemaining(const FTimerHandle& InHandle) const;

	/** Finds the timer of a dynamic delegate, for the script functions that know no handle. */
	FTimerHandle FindTimerHandle(const FTimerDynamicDelegate& Delegate) const;

	void ListTimers() const;

private:
	/** One of the forms that a callback may have. */
	struct ENGINE_API FCallback
	{
		FTimerDelegate Delegate;
		FTimerDynamicDelegate Dynamic;
		TFunction<void()> Function;

		FCallback() = default;
		explicit FCallback(const FTimerDelegate& InDelegate)
			: Delegate(InDelegate)
		{}
		explicit FCallback(const FTimerDynamicDelegate& InDynamic)
			: Dynamic(InDynamic)
		{}
		explicit FCallback(TFunction<void()>&& InFunction)
			: Function(MoveTemp(InFunction))
		{}

		bool IsBound() const;
		bool IsBoundToObject(const void* Object) const;
		void Execute();
	};

	enum class EStatus : uint8
	{
		Pending, // set in this frame; runs after the next tick
		Active,
		Paused,
		Executing,
	};

	struct FTimer
	{
		FCallback Callback;
		uint64 Handle = 0;
		double ExpireTime = 0.0; // while it is paused or pending: seconds left
		float Rate = 0.f;
		EStatus Status = EStatus::Pending;
		bool bLoop = false;
		bool bMaxOncePerFrame = false;
	};

	struct FHeapEntry
	{
		double ExpireTime;
		uint64 Handle;
		bool operator<(const FHeapEntry& Other) const { return ExpireTime < Other.ExpireTime || (ExpireTime == Other.ExpireTime && Handle < Other.Handle); }
	};

	void InternalSetTimer(FTimerHandle& InOutHandle, FCallback&& Callback, float Rate, const FTimerManagerTimerParameters& Parameters);
	FTimerHandle InternalSetTimerForNextTick(FCallback&& Callback);
	void AddTimer(FTimerHandle& OutHandle, FCallback&& Callback, float Rate, float Delay, const FTimerManagerTimerParameters& Parameters);
	/** Shared with Tick, which holds on to the timer that it calls. */
	TSharedPtr<FTimer> FindTimer(const FTimerHandle& InHandle) const { return Timers.FindRef(InHandle.Handle); }
	void Activate(FTimer& Timer, double Delay);
	void Call(const TSharedPtr<FTimer>& Timer);
	double GetTimeLeft(const FTimer& Timer) const;

	TMap<uint64, TSharedPtr<FTimer>> Timers;
	TArray<FHeapEntry> ActiveHeap; // entries that do not fit their timer any more are skipped
	TArray<uint64> PendingTimers;
	double InternalTime = 0.0;
	bool bTickedThisFrame = true;
};
