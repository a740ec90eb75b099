/*
 * Shares a limited set of visual components among many building decorations, choosing by distance
 * from the player's view. The game thread queues requests, and a worker thread per world resolves
 * them, rates the items and assigns instances. At the start of a frame UpdateOnGameThread does its
 * part if the worker is idle: it spawns, resizes and updates the instances and copies the view
 * location, then wakes the worker for one cycle. The mIsWaiting flag passes the shared pools back
 * and forth, so neither side needs a lock on them. Production entries travel through a queue of
 * their own and are summed per item.
 */
#include "Rendering/KRBackgroundThread.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRDecorationTemplate.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformProcess.h"
#include "HAL/RunnableThread.h"
#include "KRLogCategories.h"
#include "Misc/CoreDelegates.h"
#include "Player/KRPlayerControllerBase.h"
#include "Rendering/KRPoolableProxyComponentBase.h"
#include "Rendering/KRPoolInstances.h"
#include "Rendering/KRPoolSettings.h"
#include "Resources/KRItemDescriptor.h"

// At 0 the worker still wakes but does no work. Requests stay queued until the pooler is on again,
// and instances keep their present items.
static TAutoConsoleVariable<int32> CVarPoolerEnabled( TEXT( "Pooler.Enabled" ), 1, TEXT( "0 = Off, 1 = True" ), ECVF_Cheat | ECVF_RenderThreadSafe );

// At 1, removed foundations are reported as changed ground as well; placed ones are reported at
// any value.
static TAutoConsoleVariable<int32> CVarPoolEnvironmentAware( TEXT( "pool.EnvironmentAware" ), 0, TEXT( "" ), ECVF_Cheat );

// At 1, each update of an instance is forced, except in pools of type EPT_InstanceMesh.
static TAutoConsoleVariable<int32> CVarPoolForceDirty( TEXT( "pool.ForceDirty" ), 0, TEXT( "" ), ECVF_Cheat );

/** The threads of all worlds. Only the game thread uses it. */
static TArray<TPair<const UWorld*, FKRBackgroundThread*>> RunningPoolThreads;

/** The components of one type, and the items that want them. */
struct FVisualPool
{
	FKRPoolType mType;
	// A pool of type EPT_InstanceMesh holds at most one instance, which all its items share. The
	// casts to FPoolInstanceComponent rely on that type.
	TArray<TUniquePtr<FPoolInstanceBase>> mInstances;
	TArray<FPoolItem*> mRelevantItems; // Filled anew in each cycle.

	// Null until a variable of the configured name exists.
	IConsoleVariable* mCountVariable = nullptr;
	IConsoleVariable* mRelevancyVariable = nullptr;
	IConsoleVariable* mQualityVariable = nullptr;
};

// ---------------------------------------------------------------------------------------------------------------------
// Start and end

FKRBackgroundThread* FKRBackgroundThread::InitTessellarisBackgroundThread( UWorld* world )
{
	if( world->bIsTearingDown )
	{
		UE_LOG( LogPoolSystem, Error, TEXT( "Failed to make thread, this is bIsTearingDown." ) );
		return nullptr;
	}
	if( world->IsNetMode( NM_DedicatedServer ) )
	{
		UE_LOG( LogPoolSystem, Log, TEXT( "Running Dedicated Server. Skiping Initializing KRBackgroundThread" ) );
		return nullptr;
	}
	if( FKRBackgroundThread* const Running = Get( world ) )
	{
		return Running;
	}
	if( !world->IsGameWorld() || GetDefault<UKRPoolSettings>()->PoolEntry.IsEmpty() )
	{
		return nullptr;
	}
	FKRBackgroundThread* const Thread = new FKRBackgroundThread( *world );
	RunningPoolThreads.Emplace( world, Thread );
	// The new thread first waits in Run, so no cycle starts before the next OnBeginFrame has
	// prepared the data.
	Thread->mThread.Reset( FRunnableThread::Create( Thread, TEXT( "TessellarisBackgroundTasks" ), 0, TPri_Lowest ) );
	return Thread;
}

void FKRBackgroundThread::Shutdown( UWorld* world )
{
	const int32 Index = RunningPoolThreads.IndexOfByPredicate( [ world ]( const auto& running ) { return running.Key == world; } );
	// Each thread object binds its own cleanup handler, so with several worlds this is called more
	// than once for the same world. The later calls find no entry and do nothing.
	if( Index != INDEX_NONE )
	{
		FKRBackgroundThread* const Thread = RunningPoolThreads[ Index ].Value;
		// The entry goes first, so that Get can't return an object that is being destroyed.
		RunningPoolThreads.RemoveAtSwap( Index );
		delete Thread;
	}
}

void FKRBackgroundThread::OnWorldCleanup( UWorld* world, bool sessionEnded, bool cleanupResources ) { Shutdown( world ); }

FKRBackgroundThread* FKRBackgroundThread::Get( const UWorld* world )
{
	for( const auto& [ World, Thread ] : RunningPoolThreads )
	{
		if( World == world )
		{
			return Thread;
		}
	}
	return nullptr;
}

FKRBackgroundThread::FKRBackgroundThread( UWorld& world )
	: mWorld( world )
{
	mWorldCleanupHandle = FWorldDelegates::OnWorldCleanup.AddStatic( &FKRBackgroundThread::OnWorldCleanup );
	mBeginFrameHandle = FCoreDelegates::OnBeginFrame.AddRaw( this, &FKRBackgroundThread::UpdateOnGameThread );
	for( const FKRPoolType& Type : GetDefault<UKRPoolSettings>()->PoolEntry )
	{
		// Pools keep the order of the settings and are never removed, because items refer to them
		// by index.
		mPools.Add( MakeUnique<FVisualPool>() );
		mPools.Last()->mType = Type;
		if( Type.Type == EPoolType::EPT_Component )
		{
			UE_LOG( LogPoolSystem, Error, TEXT( "Scene compontents arent supported yet!" ) );
		}
	}
}

FKRBackgroundThread::~FKRBackgroundThread()
{
	FWorldDelegates::OnWorldCleanup.Remove( mWorldCleanupHandle );
	FCoreDelegates::OnBeginFrame.Remove( mBeginFrameHandle );
	mThread.Reset(); // Stops the thread and waits for it.

	ResolveRequests(); // The items in the queue must be deleted, too.
	for( FPoolItem* const Item : mItems )
	{
		delete Item;
	}
	// A world that ends destroys its actors itself.
	if( APoolRoot* const Root = mWorld.bIsTearingDown ? nullptr : mPoolRoot.Get() )
	{
		Root->Destroy();
	}
}

void FKRBackgroundThread::Stop()
{
	mIsStopping = true;
	// The worker may be asleep in Wait and would never see the flag without this wake-up. The flag
	// is set first, so the woken thread finds it.
	mNextCycle->Trigger();
}

// ---------------------------------------------------------------------------------------------------------------------
// Requests

void FKRBackgroundThread::RegisterActor( AKRBuildable& building )
{
	UWorld* const World = building.GetWorld();
	OnGroundChanged( World, building.GetClass(), building.GetActorLocation(), false );

	// A building of the map may begin play before the subsystem that starts the thread.
	const bool MayHaveThread = !World->IsNetMode( NM_DedicatedServer ) && !World->bIsTearingDown;
	const bool HasDecoration = building.mDecoratorClass && !building.GetIsDismantled();
	FKRBackgroundThread* const Thread = MayHaveThread && HasDecoration ? InitTessellarisBackgroundThread( World ) : nullptr;
	// A building that is already registered must not get a second set of items. Even a building
	// without a matching pool gets an empty list below, so it counts as registered too.
	if( !Thread || Thread->mItemsOfBuildings.Contains( &building ) )
	{
		return;
	}

	TArray<FPoolItem*> Items;
	for( const UKRPoolableProxyComponentBase* const Template : AKRDecorationTemplate::GetPoolAbleComponentsFromSubclass( building.mDecoratorClass ) )
	{
		// The class must match exactly; a component of a derived class needs its own pool entry,
		// or it is skipped.
		const int32 Pool = Thread->mPools.IndexOfByPredicate(
			[ Template ]( const TUniquePtr<FVisualPool>& pool ) { return pool->mType.mProxyComponent.Get() == Template->GetClass(); } );
		if( Pool == INDEX_NONE )
		{
			continue;
		}
		FPoolItem* const Item = new FPoolItem;
		Item->mTransform = Template->GetRelativeTransform() * building.GetActorTransform();
		Item->mBuilding = &building;
		Item->mPool = Pool;
		Item->mIsOn = building.GetPoolHandleInitialState();
		Items.Add( Item );
		// From here on the worker owns the item: it adds it to mItems and later deletes it. The
		// game thread only keeps the pointer to name the item in further requests.
		Thread->mRequests.Enqueue( FRequest{ .mType = ERequest::Register, .mItem = Item } );
	}
	Thread->mItemsOfBuildings.Add( &building, MoveTemp( Items ) );
}

void FKRBackgroundThread::RequestForBuilding( const AKRBuildable& building, ERequest type, uint8 flags )
{
	if( const TArray<FPoolItem*>* const Items = mItemsOfBuildings.Find( &building ) )
	{
		for( FPoolItem* const Item : *Items )
		{
			mRequests.Enqueue( FRequest{ .mType = type, .mFlags = flags, .mItem = Item } );
		}
	}
}

void FKRBackgroundThread::RemoveHandles( const AKRBuildable& building )
{
	if( FKRBackgroundThread* const Thread = Get( building.GetWorld() ) )
	{
		Thread->RequestForBuilding( building, ERequest::Remove );
		// The worker deletes the items when it reaches the Remove requests. Dropping the pointers
		// here ensures that no later request can name a deleted item.
		Thread->mItemsOfBuildings.Remove( &building );
		OnGroundChanged( building.GetWorld(), building.GetClass(), building.GetActorLocation(), true );
	}
}

void FKRBackgroundThread::UpdateItemStateViaHandle( const AKRBuildable& building, bool isOn )
{
	if( FKRBackgroundThread* const Thread = Get( building.GetWorld() ) )
	{
		Thread->RequestForBuilding( building, isOn ? ERequest::SwitchOn : ERequest::SwitchOff );
	}
}

void FKRBackgroundThread::SetItemFlags( const AKRBuildable& building, uint8 flags )
{
	if( FKRBackgroundThread* const Thread = Get( building.GetWorld() ) )
	{
		Thread->RequestForBuilding( building, ERequest::SetFlags, flags );
	}
}

void FKRBackgroundThread::OnGroundChanged( const UWorld* world, const UClass* buildableClass, const FVector& location, bool isRemoved )
{
	FKRBackgroundThread* const Thread = Get( world );
	const bool IsWatched = !isRemoved || CVarPoolEnvironmentAware.GetValueOnGameThread() == 1;
	if( Thread && IsWatched && buildableClass->IsChildOf( AKRBuildableFoundation::StaticClass() ) )
	{
		Thread->mRequests.Enqueue( FRequest{ .mType = ERequest::GroundChanged, .mLocation = location } );
	}
}

void FKRBackgroundThread::EnqueueProductionEntry( TSubclassOf<UKRItemDescriptor> item, uint64 amount, float value, const AActor* producer )
{
	// The producer serves only to find the world; without one the entry is dropped.
	if( FKRBackgroundThread* const Thread = producer ? Get( producer->GetWorld() ) : nullptr )
	{
		Thread->mProductionQueue.Enqueue( FProductionEntry{ item, amount } );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The cycle

uint32 FKRBackgroundThread::Run()
{
	while( !mIsStopping )
	{
		// From this point until the next wake-up the game thread may change the pools and their
		// instances.
		mIsWaiting = true;
		mNextCycle->Wait();
		if( !mIsStopping && mIsEnabled )
		{
			ResolveRequests();
			ResolveEnvironmentAwareness();
			// Without a view there is no distance to rate, so items keep their instances and
			// production entries stay queued. Requests and ground changes are still handled above.
			if( mHasView )
			{
				UpdateItems();
				ResolveProductionQueue();
			}
		}
	}
	return 0;
}

void FKRBackgroundThread::WaitForCycle() const
{
	// In the cycle code only UpdateOnGameThread clears this flag. A caller on the game thread can
	// therefore use the worker's data after this returns, until the next update.
	while( !mIsWaiting )
	{
		FPlatformProcess::Sleep( 0.0001f );
	}
}

// --- The game thread's part ---

void FKRBackgroundThread::UpdateOnGameThread()
{
	// A cycle may last longer than a frame. The update is then skipped instead of holding up the
	// game thread.
	if( !mIsWaiting )
	{
		return;
	}
	mIsEnabled = CVarPoolerEnabled.GetValueOnGameThread() != 0 && !mWorld.bIsTearingDown;
	if( mIsEnabled )
	{
		// A root that was spawned and later destroyed is stale but not explicitly null, so it
		// isn't spawned again. A failed spawn is retried at the next update.
		if( mPoolRoot.IsExplicitlyNull() )
		{
			mPoolRoot = mWorld.SpawnActor<APoolRoot>();
		}
		// This precedes the updates below, so that instances marked dirty by a changed setting are
		// updated in the same frame.
		RefreshScalabilityVariables();
		for( const TUniquePtr<FVisualPool>& Pool : mPools )
		{
			const bool IsForced = CVarPoolForceDirty.GetValueOnGameThread() == 1 && Pool->mType.Type != EPoolType::EPT_InstanceMesh;
			for( const TUniquePtr<FPoolInstanceBase>& Instance : Pool->mInstances )
			{
				Instance->Update( Pool->mType, IsForced );
			}
		}
		ReadView();
	}
	// The flag must be cleared before the wake-up. In the opposite order the worker could finish
	// its cycle and set the flag first, and clearing it then would leave both sides waiting for
	// good.
	mIsWaiting = false;
	mNextCycle->Trigger();
}

void FKRBackgroundThread::ReadView()
{
	const AKRPlayerControllerBase* const Controller = Cast<AKRPlayerControllerBase>( mWorld.GetFirstPlayerController() );
	mHasView = Controller != nullptr;
	if( mHasView )
	{
		FRotator Rotation;
		// The worker uses this copy of the location and never touches the controller.
		Controller->GetPlayerViewPoint( mViewLocation, Rotation );
	}
}

/** Finds a variable once it exists. Returns null while there is none, or if the name is empty. */
static IConsoleVariable* FindPoolVariable( const FString& name, IConsoleVariable*& cached )
{
	if( !cached && !name.IsEmpty() )
	{
		cached = IConsoleManager::Get().FindConsoleVariable( *name );
	}
	return cached;
}

void FKRBackgroundThread::RefreshScalabilityVariables()
{
	for( const TUniquePtr<FVisualPool>& Pool : mPools )
	{
		FKRPoolType& Type = Pool->mType;
		const float OldScale = Type.mCachedRelevancyScaleScalabilityValue;
		const int32 OldQuality = Type.mCachedQualityScalabilityValue;
		if( const IConsoleVariable* const Variable = FindPoolVariable( Type.mCVarRelevancyScalabilityString, Pool->mRelevancyVariable ) )
		{
			Type.mCachedRelevancyScaleScalabilityValue = Variable->GetFloat();
		}
		if( const IConsoleVariable* const Variable = FindPoolVariable( Type.mCvarQualityScalabilityString, Pool->mQualityVariable ) )
		{
			Type.mCachedQualityScalabilityValue = Variable->GetInt();
		}
		if( OldScale != Type.mCachedRelevancyScaleScalabilityValue || OldQuality != Type.mCachedQualityScalabilityValue )
		{
			for( const TUniquePtr<FPoolInstanceBase>& Instance : Pool->mInstances )
			{
				Instance->MarkDirty( EPoolInstanceFlags::Dirty_Scalability );
			}
		}

		int32 Count = Type.Count;
		// The console variable, once found, takes precedence over the configured count.
		if( const IConsoleVariable* const Variable = FindPoolVariable( Type.mCVarCountScalabilityString, Pool->mCountVariable ) )
		{
			Count = Type.mCachedCountScalabilityValue = Variable->GetInt();
		}
		SetNumInstances( *Pool, Count );
	}
}

void FKRBackgroundThread::SetNumInstances( FVisualPool& pool, int32 num )
{
	APoolRoot* const Root = mPoolRoot.Get();
	if( !Root )
	{
		return;
	}
	const bool IsShared = pool.mType.Type == EPoolType::EPT_InstanceMesh;
	// A shared pool without a count variable gets one instance whatever its configured count is.
	// With a variable, 0 or less removes the instance, and 8 still gives one. Other pools take the
	// number as it is, with negative values raised to 0.
	const int32 NumWanted = IsShared && pool.mCountVariable == nullptr ? 1 : FMath::Clamp( num, 0, IsShared ? 1 : MAX_int32 );
	while( pool.mInstances.Num() < NumWanted )
	{
		TUniquePtr<FPoolInstanceBase> Instance = FPoolInstanceBase::Create( pool.mType, *Root );
		if( !Instance )
		{
			return;
		}
		pool.mInstances.Add( MoveTemp( Instance ) );
	}
	if( pool.mInstances.Num() == NumWanted )
	{
		return;
	}
	while( pool.mInstances.Num() > NumWanted )
	{
		// The item must be released while the instance still exists, since items point to their
		// instances.
		pool.mInstances.Last()->Release();
		pool.mInstances.Last()->DestroyComponent();
		pool.mInstances.Pop();
	}
	Root->Components.RemoveAll( []( const UActorComponent* component ) { return !IsValid( component ); } );
}

// --- This thread's part ---

void FKRBackgroundThread::ResolveRequests()
{
	FRequest Request;
	// Requests are resolved in the order they were queued, so an item is registered before it is
	// switched and is removed last.
	while( mRequests.Dequeue( Request ) )
	{
		ResolveRequest( Request );
	}
}

void FKRBackgroundThread::ResolveRequest( const FRequest& request )
{
	FPoolItem* const Item = request.mItem;
	switch( request.mType )
	{
	case ERequest::Register: Item->mIndex = mItems.Add( Item ); break;
	case ERequest::Remove: RemoveItem( *Item ); break;
	case ERequest::SwitchOn: Item->mIsOn = true; break;
	case ERequest::SwitchOff:
		// The instance is given back at once, even in a cycle without a view. Switching on only
		// sets the flag, and UpdateItems finds an instance later.
		Item->mIsOn = false;
		if( Item->mInstance )
		{
			Item->mInstance->Release();
		}
		break;
	case ERequest::SetFlags:
		// Flags for an item without an instance are dropped, not stored.
		if( Item->mInstance )
		{
			Item->mInstance->MarkDirty( request.mFlags );
		}
		break;
	case ERequest::GroundChanged: mChangedGround.Add( request.mLocation ); break;
	}
}

void FKRBackgroundThread::RemoveItem( FPoolItem& item )
{
	if( item.mInstance )
	{
		item.mInstance->Release();
	}
	const FVisualPool& Pool = *mPools[ item.mPool ];
	if( Pool.mType.Type == EPoolType::EPT_InstanceMesh && !Pool.mInstances.IsEmpty() )
	{
		// The shared instance receives its items through SetItems, so it must forget this one
		// before the deletion below.
		static_cast<FPoolInstanceComponent&>( *Pool.mInstances[ 0 ] ).Remove( item );
	}
	// The last item takes the freed place, so its index is corrected first. Removing index 1 of
	// five items moves item 4 to index 1. If the item is itself the last, this changes nothing.
	mItems.Last()->mIndex = item.mIndex;
	mItems.RemoveAtSwap( item.mIndex );
	delete &item;
}

void FKRBackgroundThread::ResolveEnvironmentAwareness()
{
	// In Unreal units this is 100 metres.
	constexpr double MaxDistance = 10000.0;
	if( mChangedGround.IsEmpty() )
	{
		return;
	}
	for( const TUniquePtr<FVisualPool>& Pool : mPools )
	{
		if( !Pool->mType.bAdjustHeight )
		{
			continue;
		}
		for( const TUniquePtr<FPoolInstanceBase>& Instance : Pool->mInstances )
		{
			const FPoolItem* const Item = Instance->GetItem();
			const auto IsNear = [ Item ]( const FVector& place )
			{ return FVector::DistSquared( place, Item->mTransform.GetLocation() ) < FMath::Square( MaxDistance ); };
			// The item is tested first because a free instance has none, and IsNear would
			// dereference null.
			if( Item && mChangedGround.ContainsByPredicate( IsNear ) )
			{
				Instance->MarkDirty( EPoolInstanceFlags::Dirty_EnvironmentContext );
			}
		}
	}
	mChangedGround.Reset();
}

void FKRBackgroundThread::UpdateRelevance( FPoolItem& item ) const
{
	const FKRPoolType& Type = mPools[ item.mPool ]->mType;
	// An override close to zero counts as not set.
	const FVector& Location = item.mLocationOverride.IsNearlyZero() ? item.mTransform.GetLocation() : item.mLocationOverride;
	const float Range = Type.RelevanceDistance * Type.mCachedRelevancyScaleScalabilityValue;
	const float DistanceSquared = static_cast<float>( FVector::DistSquared( mViewLocation, Location ) - FMath::Square( item.mRadius ) );
	// The value is a ratio of squares, with 1 at the edge of the range. A distance of 5000 and a
	// scale of 2 give a range of 10000; an item 6000 away with no radius then gets 0.36. A view
	// inside the radius gives 0, and a range of 0 or less makes the item irrelevant at any
	// distance.
	item.mRelevance = Range > 0.f ? FMath::Max( 0.f, DistanceSquared / FMath::Square( Range ) ) : MAX_flt;
}

void FKRBackgroundThread::UpdateItems()
{
	for( FPoolItem* const Item : mItems )
	{
		UpdateRelevance( *Item );
		if( Item->mIsOn && Item->mRelevance <= 1.f )
		{
			mPools[ Item->mPool ]->mRelevantItems.Add( Item );
		}
		else if( Item->mInstance )
		{
			Item->mInstance->Release();
		}
	}
	// Assignment waits until all items have been rated, so that instances given up by irrelevant
	// items are released beforehand.
	for( const TUniquePtr<FVisualPool>& Pool : mPools )
	{
		AssignInstances( *Pool );
		// The list must not outlive the cycle, because the next one may delete items before it
		// rates them.
		Pool->mRelevantItems.Reset();
	}
}

void FKRBackgroundThread::AssignInstances( FVisualPool& pool )
{
	TArray<FPoolItem*>& Items = pool.mRelevantItems;
	const int32 NumInstances = pool.mInstances.Num();
	if( NumInstances == 0 )
	{
		return;
	}
	if( pool.mType.Type == EPoolType::EPT_InstanceMesh )
	{
		static_cast<FPoolInstanceComponent&>( *pool.mInstances[ 0 ] ).SetItems( Items );
		return;
	}

	// With 5 items and 3 instances, the two with the highest relevance value, the farthest for
	// their range, lose their instances and leave the list. Pools with bVisual_Instanced skip this
	// and serve items in list order.
	if( Items.Num() > NumInstances && !pool.mType.bVisual_Instanced )
	{
		Items.Sort( []( const FPoolItem& left, const FPoolItem& right ) { return left.mRelevance < right.mRelevance; } );
		for( int32 Index = NumInstances; Index < Items.Num(); ++Index )
		{
			if( Items[ Index ]->mInstance )
			{
				Items[ Index ]->mInstance->Release();
			}
		}
		Items.SetNum( NumInstances );
	}
	int32 NextFree = 0;
	for( FPoolItem* const Item : Items )
	{
		// An item keeps the instance it has, so visuals don't jump between buildings from cycle to
		// cycle.
		if( Item->mInstance )
		{
			continue;
		}
		// No instance is released in this loop, so the search can go on from where it stopped and
		// never needs to start over.
		while( NextFree < NumInstances && !pool.mInstances[ NextFree ]->IsFree() )
		{
			++NextFree;
		}
		if( NextFree == NumInstances )
		{
			// Items still without an instance are tried again in a later cycle.
			return;
		}
		pool.mInstances[ NextFree ]->Claim( *Item );
	}
}

void FKRBackgroundThread::ResolveProductionQueue()
{
	FProductionEntry Entry;
	while( mProductionQueue.Dequeue( Entry ) )
	{
		// Entries for the same item add up: amounts of 3 and 5 raise its total by 8.
		mProductionTotals.FindOrAdd( Entry.mItem ) += Entry.mAmount;
	}
}
