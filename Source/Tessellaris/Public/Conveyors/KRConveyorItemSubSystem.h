#pragma once

#include "Containers/Queue.h"
#include "Conveyors/KRConveyorLookupTable.h"
#include "KRSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "KRConveyorItemSubSystem.generated.h"

class AKRBuildableConveyorBase;
class AKRBuildableConveyorLift;
class AKRConveyorChainActor;
class UKRConveyorInstanceMeshBucket;
class UKRConveyorVisibilityMesh;
class UStaticMesh;

/** One instance that an update draws. */
struct FConveyorItemRenderRecord
{
	/** The index of the bucket group that draws it. */
	int32 BucketIndex = 0;

	/** For an item on a belt, what its transforms are computed from. A record of a lift has no table and gets its transforms at once. */
	const FConveyorLookupTable* Table = nullptr;
	float Offset = 0.f;
	float DistanceMoved = 0.f;

	FRenderTransform Transform;
	/** Where the instance was one frame ago, for motion blur. */
	FRenderTransform PreviousTransform;
};

/** The buckets that draw one class of item. */
USTRUCT()
struct TESSELLARIS_API FConveyorItemBucketGroup
{
	GENERATED_BODY()

	/** The number of parallel tasks of an update. Each writes to lists of its own, so that none needs a lock. */
	static constexpr int32 NumTasks = 16;

	/** Hands the transforms of TaskInstances to the buckets, hides the buckets that stay empty, and sets NumBucketsNeeded. */
	void Submit();

	UPROPERTY()
	TArray<TObjectPtr<UKRConveyorInstanceMeshBucket>> Buckets;

	/** The records that each task has found for this group in the current update. */
	TArray<const FConveyorItemRenderRecord*> TaskInstances[ NumTasks ];

	/** How many buckets the latest update would have filled. */
	int32 NumBucketsNeeded = 0;

private:
	/** The lists that Submit hands to the buckets. They are members only to keep their memory. */
	TArray<FRenderTransform> Current;
	TArray<FRenderTransform> Previous;
};

/**
 * Draws the items that chains carry, on the belts and lifts that are in view and near the local player.
 *
 * Whoever renders a world spawns it; the game itself never does. It is not replicated, and it does not tick on a dedicated server.
 * An update runs in parallel passes while the game thread waits, so nothing changes or frees the chains that it reads.
 */
UCLASS()
class TESSELLARIS_API AKRConveyorItemSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRConveyorItemSubsystem();

	/** Returns the world's item subsystem while that is in play, and else null. */
	static AKRConveyorItemSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRConveyorItemSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaTime ) override;

	// --- Lookup tables ---

	/** Queues a table that replaces the chain's current one. Any thread may call this. Does nothing in a world without the subsystem. */
	static void AddLookupTable( AKRConveyorChainActor* chain, FConveyorLookupTable table );
	/** Stops drawing the chain at once and queues the removal of its table. Does nothing in a world without the subsystem. */
	static void RemoveChainActorFromLookupTable( AKRConveyorChainActor* chain );

	/** Drops the tables whose removal is queued. */
	void CleanupLookupTables();
	/** Stores the queued tables of the chains that still exist. */
	void AddNewLookupTables();

	// --- Item classes ---

	/** Creates a bucket group for the lifts' carrier and for each loaded item that has a mesh of its own. Waits for the schematics, which load the items. */
	void InitializeConveyorItems();
	/** Creates a bucket group for a class that has none. Items without a group are not drawn. */
	void LazyAddConveyorItemOfClass( TSubclassOf<UKRItemDescriptor> itemClass );
	/** Returns null if the class has no bucket group. */
	const FConveyorItemBucketGroup* FindBucketGroup( TSubclassOf<UKRItemDescriptor> itemClass ) const;

	// --- Drawing ---

	/** Queues a conveyor that has come into view. Any thread may call this. */
	void AddVisibleConveyor( const UKRConveyorVisibilityMesh& visibilityMesh );

	/** Moves the instances to the items of the visible conveyors. Does nothing while the local player has no pawn. */
	void Update();

protected:
	/** The item whose mesh is drawn as a carrier with every item on a lift. Without it, items ride on lifts without a carrier. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Items" )
	TSubclassOf<UKRItemDescriptor> mLiftHandleItemDesc;

private:
	static constexpr int32 NumTasks = FConveyorItemBucketGroup::NumTasks;

	struct FPendingLookupTable
	{
		TWeakObjectPtr<AKRConveyorChainActor> ChainActor;
		FConveyorLookupTable Table;
	};

	const APawn* FindViewer() const;
	void UpdateTickInterval();
	void AddBucket( FConveyorItemBucketGroup& group, UStaticMesh* mesh );

	// The steps of Update.
	void TakeReportedConveyors();
	void CollectVisibleConveyors( const FVector& viewLocation );
	void CollectBeltRecords( int32 task );
	void ComputeBeltTransforms( int32 task );
	void CollectLiftRecords( int32 task );
	void SortRecordsIntoGroups( int32 task );
	void AddNeededBuckets();

	/** Returns the table of the conveyor's chain, or null if the conveyor's items cannot be drawn. */
	const FConveyorLookupTable* FindTableToDraw( const AKRBuildableConveyorBase& conveyor ) const;

	/** The chains are only keys. A chain that ends play queues the removal of its entry. */
	TMap<const AKRConveyorChainActor*, FConveyorLookupTable> mLookupTables;
	TQueue<const AKRConveyorChainActor*, EQueueMode::Mpsc> mPendingTableRemovals;
	TQueue<FPendingLookupTable, EQueueMode::Mpsc> mPendingTables;

	/** The conveyors that have come into view since the last update, and those that have been in view recently. */
	TQueue<TWeakObjectPtr<const UKRConveyorVisibilityMesh>, EQueueMode::Mpsc> mPendingVisibleConveyors;
	TArray<TWeakObjectPtr<const UKRConveyorVisibilityMesh>> mActiveConveyors;

	/** The item classes that have a bucket group, in the order of mItemBuckets. */
	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRItemDescriptor>> mKnownItems;

	UPROPERTY( Transient )
	TArray<FConveyorItemBucketGroup> mItemBuckets;

	/** The index of each class in mKnownItems. The worlds of one process may know different classes. */
	TMap<const UClass*, int32> mItemIndices;

	/** What the current update draws. The pointers are valid only during Update. */
	TArray<const AKRBuildableConveyorBase*> mVisibleBelts;
	TArray<const AKRBuildableConveyorLift*> mVisibleLifts;
	TArray<FConveyorItemRenderRecord> mTaskRecords[ NumTasks ];

	bool mIsInitialized = false;
};
