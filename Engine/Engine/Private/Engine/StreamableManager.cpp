/*
 * Completes load requests on the game thread, in a later frame than the one they were started in.
 * RequestAsyncLoad makes a handle, StartStalledHandle passes it to StartLoading, and Tick
 * completes the handles that are due. Completing one loads its assets in a blocking way and then
 * calls its delegate. The ticker is registered only while handles are waiting.
 */
#include "Engine/StreamableManager.h"

#include "Containers/Ticker.h"
#include "CoreGlobals.h"
#include "Engine/AssetManager.h"

bool FStreamableHandle::BindCompleteDelegate(FStreamableDelegate NewDelegate)
{
	if (!IsLoadingInProgress())
	{
		return false;
	}
	// This replaces a delegate that was bound earlier.
	CompleteDelegate = MoveTemp(NewDelegate);
	return true;
}

void FStreamableHandle::StartStalledHandle()
{
	if (IsStalled())
	{
		State = EState::Loading;
		// Tick takes only handles from earlier frames: one started in frame 100 completes in frame
		// 101 at the earliest, so the delegate never runs inside the request.
		StartFrame = GFrameCounter;
		Manager->StartLoading(AsShared());
	}
}

void FStreamableHandle::ReleaseHandle()
{
	if (IsLoadingInProgress())
	{
		// The release is postponed to the end of Complete, so the assets are still loaded and the
		// delegate is still called.
		bReleaseWhenLoaded = true;
		return;
	}
	// The manager may hold the last other reference, and the handle must outlive its removal from
	// the array.
	const TSharedRef<FStreamableHandle> KeepAlive = AsShared();
	LoadedAssets.Empty();
	Manager->ManagedHandles.Remove(KeepAlive);
}

void FStreamableHandle::Complete()
{
	if (State != EState::Loading)
	{
		return;
	}
	for (const FSoftObjectPath& Path : RequestedAssets)
	{
		// A path that fails to load gives null, and the handle still completes.
		LoadedAssets.Emplace(Path.TryLoad());
	}
	// This is set before the delegate runs, so a release from inside the delegate takes effect at
	// once.
	State = EState::Completed;

	// The delegate may hold a reference to this handle, so the handle must not keep it after the call.
	const FStreamableDelegate Delegate = CompleteDelegate;
	CompleteDelegate.Unbind();
	Delegate.ExecuteIfBound();

	if (bReleaseWhenLoaded)
	{
		ReleaseHandle();
	}
}

TSharedPtr<FStreamableHandle> FStreamableManager::RequestAsyncLoad(TArray<FSoftObjectPath> TargetsToStream, FStreamableDelegate DelegateToCall,
	TAsyncLoadPriority Priority, bool bManageActiveHandle, bool bStartStalled, FString DebugName)
{
	check(IsInGameThread());
	TargetsToStream.RemoveAll([](const FSoftObjectPath& Path) { return Path.IsNull(); });
	if (TargetsToStream.IsEmpty())
	{
		// Without a valid path there is no handle, and the delegate is not called.
		return nullptr;
	}

	const TSharedRef<FStreamableHandle> Handle = MakeShared<FStreamableHandle>();
	Handle->Manager = this;
	Handle->RequestedAssets = MoveTemp(TargetsToStream);
	Handle->CompleteDelegate = MoveTemp(DelegateToCall);
	Handle->DebugName = MoveTemp(DebugName);
	Handle->Priority = Priority;
	if (bManageActiveHandle)
	{
		ManagedHandles.Add(Handle);
	}
	if (!bStartStalled)
	{
		Handle->StartStalledHandle();
	}
	return Handle;
}

TSharedPtr<FStreamableHandle> FStreamableManager::RequestAsyncLoad(const FSoftObjectPath& TargetToStream, FStreamableDelegate DelegateToCall,
	TAsyncLoadPriority Priority, bool bManageActiveHandle, bool bStartStalled, FString DebugName)
{
	return RequestAsyncLoad(
		TArray<FSoftObjectPath>{ TargetToStream }, MoveTemp(DelegateToCall), Priority, bManageActiveHandle, bStartStalled, MoveTemp(DebugName));
}

void FStreamableManager::StartLoading(const TSharedRef<FStreamableHandle>& Handle)
{
	LoadingHandles.Add(Handle);
	if (!bIsTicking)
	{
		bIsTicking = true;
		FTSTicker::GetCoreTicker().AddTicker(FTickerDelegate::CreateRaw(this, &FStreamableManager::Tick));
	}
}

bool FStreamableManager::Tick(float DeltaTime)
{
	// Delegates may make new requests, so this works on a copy.
	TArray<TSharedRef<FStreamableHandle>> Due = LoadingHandles.FilterByPredicate(
		[](const TSharedRef<FStreamableHandle>& Handle) { return Handle->StartFrame < GFrameCounter; });
	// The highest priority comes first, and a stable sort keeps the order of requests with equal
	// priority.
	Due.StableSort([](const TSharedRef<FStreamableHandle>& A, const TSharedRef<FStreamableHandle>& B) { return A->Priority > B->Priority; });
	for (const TSharedRef<FStreamableHandle>& Handle : Due)
	{
		Handle->Complete();
	}

	// Handles that delegates have just started are still loading, so they stay in the list for a
	// later frame.
	LoadingHandles.RemoveAll([](const TSharedRef<FStreamableHandle>& Handle) { return !Handle->IsLoadingInProgress(); });
	bIsTicking = !LoadingHandles.IsEmpty();
	// Returning false unregisters the ticker. The flag must agree with that, because StartLoading
	// uses it to decide whether to register again.
	return bIsTicking;
}

FStreamableManager& UAssetManager::GetStreamableManager()
{
	// It is never destroyed, because its handles refer to objects that are gone by the time static objects end.
	static FStreamableManager* const Manager = new FStreamableManager();
	return *Manager;
}
