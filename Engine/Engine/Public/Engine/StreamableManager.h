#pragma once

#include "CoreMinimal.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/StrongObjectPtr.h"

DECLARE_DELEGATE(FStreamableDelegate);

using TAsyncLoadPriority = int32;

class FStreamableManager;

/** One request to load assets. It keeps them from the garbage collector until it is released or destroyed. Game thread only. */
class ENGINE_API FStreamableHandle : public TSharedFromThis<FStreamableHandle>
{
public:
	bool IsStalled() const { return State == EState::Stalled; }
	bool IsLoadingInProgress() const { return State == EState::Stalled || State == EState::Loading; }
	const FString& GetDebugName() const { return DebugName; }
	TAsyncLoadPriority GetPriority() const { return Priority; }

	/** Replaces the delegate that is called once when the load completes. Returns false when the load is over already. */
	bool BindCompleteDelegate(FStreamableDelegate NewDelegate);
	/** Starts a request that was created with bStartStalled. */
	void StartStalledHandle();
	/** Releases the assets. A load in progress still completes first. */
	void ReleaseHandle();

	/** Returns the first requested asset; null before the load has completed and for a path that names nothing. */
	UObject* GetLoadedAsset() const { return LoadedAssets.IsEmpty() ? nullptr : LoadedAssets[0].Get(); }

private:
	friend class FStreamableManager;

	enum class EState : uint8
	{
		Stalled,
		Loading,
		Completed,
		Canceled,
	};

	void Complete();

	FStreamableManager* Manager = nullptr;
	TArray<FSoftObjectPath> RequestedAssets;
	TArray<TStrongObjectPtr<UObject>> LoadedAssets;
	FStreamableDelegate CompleteDelegate;
	FString DebugName;
	TAsyncLoadPriority Priority = 0;
	uint64 StartFrame = 0;
	EState State = EState::Stalled;
	bool bReleaseWhenLoaded = false;
};

/** Loads assets without making the caller wait. A request completes on the game thread, in a later frame than the one that started it. */
class ENGINE_API FStreamableManager : private FNoncopyable
{
public:
	static constexpr TAsyncLoadPriority DefaultAsyncLoadPriority = 0;

	/**
	 * Requests assets. Requests of a higher priority complete first, others in the order of their start.
	 *
	 * @param bManageActiveHandle	the manager keeps the handle, and so the assets, until ReleaseHandle is called.
	 * @param bStartStalled			nothing is loaded until StartStalledHandle is called.
	 * @return null when no path is set; the delegate is not called then.
	 */
	TSharedPtr<FStreamableHandle> RequestAsyncLoad(TArray<FSoftObjectPath> TargetsToStream, FStreamableDelegate DelegateToCall = FStreamableDelegate(),
		TAsyncLoadPriority Priority = DefaultAsyncLoadPriority, bool bManageActiveHandle = false, bool bStartStalled = false,
		FString DebugName = TEXT("ArrayDelegate"));
	TSharedPtr<FStreamableHandle> RequestAsyncLoad(const FSoftObjectPath& TargetToStream, FStreamableDelegate DelegateToCall = FStreamableDelegate(),
		TAsyncLoadPriority Priority = DefaultAsyncLoadPriority, bool bManageActiveHandle = false, bool bStartStalled = false,
		FString DebugName = TEXT("SingleDelegate"));

private:
	friend class FStreamableHandle;
	friend class UAssetManager;

	/** Only the asset manager makes one, for the life of the process: handles and the ticker point to it. */
	FStreamableManager() = default;

	void StartLoading(const TSharedRef<FStreamableHandle>& Handle);
	/** Completes the requests that were started in earlier frames. Returns whether any are left. */
	bool Tick(float DeltaTime);

	TArray<TSharedRef<FStreamableHandle>> LoadingHandles;
	TArray<TSharedRef<FStreamableHandle>> ManagedHandles;
	bool bIsTicking = false;
};
