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
 * Calls delegates after a delay, measured in the time of the world that owns the manager.
 *
 * A timer exists until its last call has returned. A timer set with SetTimerForNextTick never fires in the frame in which it was set. Timers of
 * destroyed objects are removed without being called.
 */
class ENGINE_API FTimerManager
{
public:
	explicit FTimerManager(UGameInstance* GameInstance = nullptr);
	virtual ~FTimerManager();
	FTimerManager(const FTimerManager&) = delete;
	FTimerManager& operator=(const FTimerManager&) = delete;

	/** Starts a frame. Timers set from now until the end of the next Tick start counting after it, because that tick's time has already passed. */
	void BeginFrame() { bTickedThisFrame = false; }
	void Tick(float DeltaTime);

	/**
	 * Sets a timer, replacing the one that the handle refers to. A Rate of 0 or less only clears it. FirstDelay, if not negative, is the delay of the
	 * first call.
	 */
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

	/** Clears the timer and invalidates the handle. May be called from the timer's own callback. */
	void ClearTimer(FTimerHandle& InHandle);
	void ClearAllTimersForObject(const void* Object);

	void PauseTimer(const FTimerHandle& InHandle);
	void UnPauseTimer(const FTimerHandle& InHandle);

	/** Returns whether the timer exists and is not paused. It is also active during its own callback. */
	bool IsTimerActive(const FTimerHandle& InHandle) const;
	bool IsTimerPending(const FTimerHandle& InHandle) const { return IsTimerActive(InHandle); }
	bool IsTimerPaused(const FTimerHandle& InHandle) const;
	bool TimerExists(const FTimerHandle& InHandle) const { return FindTimer(InHandle).IsValid(); }
	float GetTimerElapsed(const FTimerHandle& InHandle) const;
	float GetTimerRemaining(const FTimerHandle& InHandle) const;

	/** Finds the timer of a dynamic delegate, for script functions that have no handle. */
	FTimerHandle FindTimerHandle(const FTimerDynamicDelegate& Delegate) const;

private:
	/** A timer's callback, in any of the supported forms. */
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
		Pending, // was set in this frame, and starts to count after the next tick
		Active,
		Paused,
		Executing,
	};

	struct FTimer
	{
		FCallback Callback;
		uint64 Handle = 0;
		double ExpireTime = 0.0; // While the timer is paused or pending, the seconds that remain.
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
	/** Finds a timer. It is shared, so that Tick can keep it alive during its callback. */
	TSharedPtr<FTimer> FindTimer(const FTimerHandle& InHandle) const { return Timers.FindRef(InHandle.Handle); }
	void Activate(FTimer& Timer, double Delay);
	void Call(const TSharedPtr<FTimer>& Timer);
	double GetTimeLeft(const FTimer& Timer) const;

	TMap<uint64, TSharedPtr<FTimer>> Timers;
	TArray<FHeapEntry> ActiveHeap; // Entries that no longer match their timer are skipped.
	TArray<uint64> PendingTimers;
	double InternalTime = 0.0;
	bool bTickedThisFrame = true;
};
