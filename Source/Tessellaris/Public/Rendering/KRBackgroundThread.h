#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/Queue.h"
#include "Delegates/Delegate.h"
#include "HAL/Event.h"
#include "HAL/Runnable.h"
#include "Math/Vector.h"
#include "Templates/SubclassOf.h"
#include "Templates/UniquePtr.h"
#include "UObject/ObjectKey.h"
#include <atomic>

class AActor;
class AKRBuildable;
class APoolRoot;
class FRunnableThread;
class UKRItemDescriptor;
class UWorld;
struct FPoolItem;
struct FVisualPool;

/**
 * Draws the small decorative meshes and lights of buildings with a fixed number of components, which it hands to the buildings nearest to the player.
 *
 * Each world with a local player has one such thread if there are pools (UKRPoolSettings); the world of a dedicated server has none.
 *
 * Game code queues requests. The thread carries them out, decides which visual gets a component, and waits for the next frame. At its beginning, the game
 * thread updates the components and hands over what this thread needs to know, so this thread itself never touches an engine object.
 */
class TESSELLARIS_API FKRBackgroundThread : public FRunnable
{
public:
	// All static functions belong to the game thread. Those for buildings do nothing in a world without a thread.

	/** Starts the thread of a world, unless it runs already. Returns null if the world needs none. */
	static FKRBackgroundThread* InitTessellarisBackgroundThread( UWorld* world );
	/** Ends the thread of a world and destroys its components. Does nothing for a world without one. */
	static void Shutdown( UWorld* world );
	/** Returns the thread of a world, or null. */
	static FKRBackgroundThread* Get( const UWorld* world );

	/**
	 * Takes in the visuals of a building's decoration template, unless the building is registered already. They start in the state that
	 * GetPoolHandleInitialState returns.
	 */
	static void RegisterActor( AKRBuildable& building );
	/** Removes the visuals of a building. It may be registered again. */
	static void RemoveHandles( const AKRBuildable& building );
	/** Switches the visuals of a building on or off, if it is registered. */
	static void UpdateItemStateViaHandle( const AKRBuildable& building, bool isOn );
	/** Marks what has changed about the visuals of a building, with bits of EPoolInstanceFlags. */
	static void SetItemFlags( const AKRBuildable& building, uint8 flags );

	/**
	 * Makes the visuals near a new foundation look for the ground again, and near a removed one if pool.EnvironmentAware is set. Does nothing for other
	 * classes. Only needed for buildings without an actor: the functions above do it for the others.
	 */
	static void OnGroundChanged( const UWorld* world, const UClass* buildableClass, const FVector& location, bool isRemoved );

	/** Adds to the total production of an item. The value has no meaning yet. */
	static void EnqueueProductionEntry( TSubclassOf<UKRItemDescriptor> item, uint64 amount, float value, const AActor* producer );

	/** Waits on the game thread until this thread has done its work and waits for the next frame. Meant for tests, which must not depend on its speed. */
	void WaitForCycle() const;
	/** Returns the amounts of EnqueueProductionEntry. Only valid after WaitForCycle, until the next frame. */
	const TMap<TSubclassOf<UKRItemDescriptor>, uint64>& GetProductionTotals() const { return mProductionTotals; }

	~FKRBackgroundThread() override;

	// FRunnable
	uint32 Run() override;
	void Stop() override;

private:
	enum class ERequest : uint8
	{
		Register, // Takes in an item.
		Remove,
		SwitchOn,
		SwitchOff,
		SetFlags,
		GroundChanged, // A foundation has come or gone at mLocation.
	};

	/** Something to be done with an item. All requests are carried out in their order, so an item is never named after its removal. */
	struct FRequest
	{
		ERequest mType = ERequest::Register;
		uint8 mFlags = 0;
		FPoolItem* mItem = nullptr;
		FVector mLocation = FVector::ZeroVector;
	};

	struct FProductionEntry
	{
		TSubclassOf<UKRItemDescriptor> mItem;
		uint64 mAmount = 0;
	};

	explicit FKRBackgroundThread( UWorld& world );
	static void OnWorldCleanup( UWorld* world, bool sessionEnded, bool cleanupResources );
	void RequestForBuilding( const AKRBuildable& building, ERequest type, uint8 flags = 0 );

	// --- The game thread's part of a cycle, while this thread waits ---

	/** Does the game thread's part at the beginning of a frame, unless this thread is still busy with the cycle before. */
	void UpdateOnGameThread();
	/** Reads the console variables of the pools, and gives each pool the number of components that they ask for. */
	void RefreshScalabilityVariables();
	void SetNumInstances( FVisualPool& pool, int32 num );
	void ReadView();

	// --- This thread's part ---

	void ResolveRequests();
	void ResolveRequest( const FRequest& request );
	void RemoveItem( FPoolItem& item );
	/** Makes the visuals near foundations that have come or gone look for the ground again. */
	void ResolveEnvironmentAwareness();
	void UpdateItems();
	void UpdateRelevance( FPoolItem& item ) const;
	/** Gives the components of a pool to the items that shall be drawn. */
	static void AssignInstances( FVisualPool& pool );
	void ResolveProductionQueue();

	UWorld& mWorld;
	TUniquePtr<FRunnableThread> mThread;
	std::atomic<bool> mIsStopping = false;
	std::atomic<bool> mIsWaiting = false; // Whether this thread waits for the game thread's part.
	FEventRef mNextCycle; // Triggered when the game thread's part is done, and by Stop.

	// The game thread's data.

	TMap<TObjectKey<AKRBuildable>, TArray<FPoolItem*>> mItemsOfBuildings;
	TWeakObjectPtr<APoolRoot> mPoolRoot;
	FDelegateHandle mWorldCleanupHandle;
	FDelegateHandle mBeginFrameHandle;

	// Written by the game thread and read by this one.

	TQueue<FRequest, EQueueMode::Mpsc> mRequests;
	TQueue<FProductionEntry, EQueueMode::Mpsc> mProductionQueue;

	// Only one thread at a time uses what follows: the game thread while this one waits for it, otherwise this one.

	TArray<TUniquePtr<FVisualPool>> mPools;
	TArray<FPoolItem*> mItems; // Owned.
	TArray<FVector> mChangedGround;
	TMap<TSubclassOf<UKRItemDescriptor>, uint64> mProductionTotals;
	FVector mViewLocation = FVector::ZeroVector;
	bool mHasView = false;
	bool mIsEnabled = false;
};
