#pragma once

#include "Conveyors/KRConveyorBeltItem.h"
#include "Conveyors/KRConveyorChainDeltas.h"
#include "Conveyors/KRConveyorChainTypes.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"

#include <atomic>

#include "KRConveyorChainActor.generated.h"

class AKRBuildableConveyorBase;
class AKRConveyorChainSubsystem;
class UKRFactoryConnectionComponent;
struct FConveyorItemDescRange;
struct FConveyorItemSpacingRange;

/**
 * Simulates a whole run of connected conveyors as one object. While it exists, it holds the items of its conveyors.
 *
 * A chain offset runs from 0 at the input end of the last conveyor to the total length at the output end of the first one. Segment 0 is at the output end.
 * The items lie in a ring of fixed size, from the lead slot (nearest to the output) to the tail slot; an "item index" is a slot of that ring.
 *
 * A chain never changes its shape. When the run changes, the buildable subsystem reverts the chain and spawns a new one.
 *
 * On a server, most ticks only note their length. The chain makes up for them when an item is about to arrive at the output or to leave room at the input, or
 * when somebody asks for an item. The items end up exactly where they would be if each tick had moved them.
 *
 * A client asks for the segments and then for all items (UKRConveyorChainRemoteCallObject). After that it only receives which items enter and leave,
 * and moves them itself.
 *
 * The Factory_ functions run on the workers of the factory tick, one worker for each chain. Everything else is for the game thread.
 */
UCLASS()
class TESSELLARIS_API AKRConveyorChainActor : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRConveyorChainActor();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// --- Building and dissolving ---

	/** Sets the conveyors at the output end and at the input end. Call it before the spawn is finished. */
	void SetStartAndEndConveyors( AKRBuildableConveyorBase* first, AKRBuildableConveyorBase* last );

	/** Adds the chain to the chain subsystem, and tries again in every frame until that subsystem exists. */
	void RegisterWithSubsystem();
	/** Returns null until the chain is registered. */
	AKRConveyorChainSubsystem* GetChainSubsystem() const { return mConveyorChainSubsystem; }

	/** Builds segments, spline and ring from the conveyors and takes their items. Returns false if the two end conveyors are not the ends of one run. */
	bool BuildChain();

	/** Gives the ring its size, with room for all items of the conveyors. On a client, that is the size that the server has sent. */
	void InitializeConveyorItemArray();

	/** Fills the empty ring from the conveyors. */
	void MoveItemsFromBeltsToChain();
	/** Adds the items to the lists of their conveyors and frees the ring. */
	void MoveItemsFromChainToBelts();

	/** Gives the items back to the conveyors and destroys the chain. */
	void RevertChainActor();

	/** Measures the spline again, with this many steps between two points. */
	void RebuildSplineComponent( int32 reparamStepsPerSegment );

	// --- The factory tick, in KRConveyorChainActor_Tick.cpp ---

	/** Takes items in at the input and moves all items on. */
	virtual void Factory_Tick( float deltaTime );
	/** Starts to load what the next tick reads outside of the chain itself. */
	void PrefetchForTick( float deltaTime ) const;

	/**
	 * Moves the items by the ticks that were only noted. All functions that tell about items do this first, so call it only before several threads ask the
	 * same chain.
	 */
	void CatchUp() const
	{
		if( !mNotedSteps.IsEmpty() )
		{
			const_cast<AKRConveyorChainActor*>( this )->TakeNotedSteps();
		}
	}

	/** Appends an item behind the tail. The caller checks for room before, and hands the new tail slot to the input segment after. */
	void Factory_EnqueueItem( FInventoryItem item, float offset, float timeDebt );

	/** Appends the lead item if it has arrived at the output and is of the type; null means any type. Returns whether out_items has any item. */
	bool Factory_PeekOutput( TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const;
	/** Takes the lead item under the same conditions. */
	bool Factory_GrabOutput( FInventoryItem& out_item, TSubclassOf<UKRItemDescriptor> type );

	/** Has the chain call the consumer once an item has arrived at the output. Returns false if there is one already, or if the chain does not tick. */
	bool Factory_RequestCall();

	/** Removes any item. An item of another class than expected is removed too, with a warning. */
	void Factory_RemoveItemAt( int32 index, TSubclassOf<UKRItemDescriptor> expectedClass );

	/** Pays off at most deltaTime of an item's time debt. Returns the seconds that the item must move in addition; negative to hold it back. */
	float GetAndUseTimeDebtForItem( int32 index, float deltaTime );

	/** Returns the free length at the input end. */
	float GetAvailableSpace() const;
	/**
	 * Returns the free length at the input end as it was when a tick last moved the items. Whether it is enough for an item is always up to date.
	 * Other workers may call this while the chain ticks.
	 */
	float GetCachedAvailableSpace() const { return mCachedAvailableSpace.load( std::memory_order_relaxed ); }
	/** Returns whether the chain can take another item. Other workers may call this while the chain ticks. */
	bool EstimatedMaxNumGrab_Threadsafe( float deltaTime ) const;

	// --- Items, in KRConveyorChainActor_Lookups.cpp ---

	int32 GetNumActualItems() const { return CountSlots( mLeadItemIndex, mTailItemIndex ); }
	int32 GetNumItemsInSegment( const FConveyorChainSplineSegment& segment ) const
	{
		CatchUp();
		return CountSlots( segment.FirstItemIndex, segment.LastItemIndex );
	}

	/** Returns the size of the ring. */
	int32 GetNumSlots() const { return mNumItems; }
	/** Return the slots of the front item and of the back item, or INDEX_NONE for an empty chain. */
	int32 GetLeadItemIndex() const { return mLeadItemIndex; }
	int32 GetTailItemIndex() const { return mTailItemIndex; }
	/** Return the neighbouring slot towards the tail and towards the lead. */
	int32 GetNextSlot( int32 index ) const { return index + 1 < mNumItems ? index + 1 : 0; }
	int32 GetPreviousSlot( int32 index ) const { return index > 0 ? index - 1 : mNumItems - 1; }

	/** Returns how many slots lie between the lead and this one; 0 for an empty chain. */
	int32 GetIndexDistanceFromLeadItem( int32 index ) const;

	/** Return whether the slot holds an item of the chain, or an item of the segment. */
	bool IsItemIndexValid( int32 index ) const { return IsSlotInRun( index, mLeadItemIndex, mTailItemIndex ); }
	bool IsItemIndexValidForSegment( const FConveyorChainSplineSegment* segment, int32 index ) const;

	/** Returns null if the slot holds no item. */
	const FConveyorBeltItem* GetItemForIndex( int32 index ) const
	{
		CatchUp();
		return IsItemIndexValid( index ) ? &mConveyorChainItems[ index ] : nullptr;
	}

	/** Append the items of one segment, front first. The pointers are valid until the chain changes. */
	void GetItemsForSegment( const AKRBuildableConveyorBase* conveyor, TArray<const FConveyorBeltItem*>& out_items ) const;
	void GetItemsForSegmentIndex( int32 segmentIndex, TArray<const FConveyorBeltItem*>& out_items ) const;

	/** Visits the items on one conveyor, front first, without allocating. Visits nothing if the conveyor is not part of the chain. */
	template<class VisitorType> void ForEachItemOnConveyor( const AKRBuildableConveyorBase* conveyor, VisitorType&& visit ) const
	{
		if( const FConveyorChainSplineSegment* const Segment = GetSegmentForConveyorBase( conveyor ) )
		{
			ForEachItemInSegment( *Segment, visit );
		}
	}

	/** Returns the item nearest to the offset if it is closer than maxDistance, else null. With an itemClass, only items of that class count. */
	const FConveyorBeltItem* FindItemClosestToOffset(
		float offset, float maxDistance, bool skipLifts, int32& out_index, TSubclassOf<UKRItemDescriptor> itemClass = nullptr ) const;
	/** Returns the item that a player who aims at the world location would pick up, or null. */
	const FConveyorBeltItem* FindItemClosestToLocation(
		const FVector& location, bool skipLifts, int32& out_index, TSubclassOf<UKRItemDescriptor> itemClass = nullptr ) const;

	/** Gives the place of an item in the world. Leaves the results as they are if the slot holds no item. */
	void GetLocationAndRotationOfItem( int32 index, FVector& out_location, FRotator& out_rotation ) const;

	/** Makes the chain renew the emitters of its conveyors again. */
	void NotifyConveyorGainedSignificance() { mMayHaveSignificantConveyor = true; }

	// --- Segments and shape, in KRConveyorChainActor_Lookups.cpp ---

	const TArray<FConveyorChainSplineSegment>& GetChainSegments() const { return mChainSplineSegments; }
	/** These return null if there is no such segment. An offset beyond an end of the chain belongs to the segment at that end. */
	const FConveyorChainSplineSegment* GetSegmentForItemIndex( int32 index ) const;
	const FConveyorChainSplineSegment* GetSegmentForOffset( float offset ) const;
	const FConveyorChainSplineSegment* GetSegmentForConveyorBase( const AKRBuildableConveyorBase* conveyor ) const;

	float GetTotalLength() const { return mTotalLength; }
	float GetSpeedOfSlowestBelt() const { return mSpeedOfSlowestBelt; }
	USplineComponent* GetSplineComponent() const { return mSplineComponent; }

	float FindOffsetClosestToLocation( const FVector& location ) const;
	FVector GetLocationAtDistanceAlongSpline( float distance, ESplineCoordinateSpace::Type space ) const;

	/** Describes the ring and the run of each segment, for debugging. */
	FString DebugDrawChainInfo() const;

	// --- Drawing, in KRConveyorChainActor_Visuals.cpp ---

	/** Samples the spline and hands the table to the item subsystem. Does nothing in a world without that subsystem. */
	void BuildLUT();
	/** Returns whether the item subsystem has stored the chain's table, without which the items are not drawn. */
	bool HasLookupTable() const { return mHasLookupTable; }

	// --- Saves, in KRConveyorChainActor_Save.cpp ---

	void Serialize( FArchive& ar ) override;
	/** Restores the chain. One that is damaged or misses a conveyor gives its items back and destroys itself, so that the run is built again. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Removes the items whose class no longer exists. */
	void SanitizeItemsFromLoad();

	// --- Replication on the server, in KRConveyorChainActor_Replication.cpp ---

	/** Sends the connection all changes from now on. Call it when the connection has just been sent the complete item state. */
	void AddConnectionEntryForItemStateIndices( UNetConnection* connection );
	/** Records the changes from now on for a connection whose item state needs several messages, but does not send them yet. */
	void HoldDeltasForConnection( UNetConnection* connection );
	/** Starts to send the changes that were held back. */
	void ReleaseDeltasForConnection( UNetConnection* connection );
	/** Has the net driver look at the recorded changes. Any worker may call this. */
	void MarkDeltasDirty() const;
	/** Forgets the connection. Without any connection, no changes are recorded. */
	void RemoveConnectionEntryForItemStateIndices( UNetConnection* connection );
	void NotifyActorChannelClosedForNetConnection( UNetConnection* connection ) override;
	bool SendsDeltasTo( UNetConnection* connection ) const { return mNetConnectionKeys.Contains( connection ); }

	/** Describes all items as runs of one class and runs of even spacing. */
	void BuildItemRanges( TArray<FConveyorItemDescRange>& out_descRanges, TArray<FConveyorItemSpacingRange>& out_spacingRanges ) const;

	const FConveyorItemRemovalItems& GetItemRemovals() const { return mItemRemovals; }
	const FConveyorItemAdditionItems& GetItemAdditions() const { return mItemAdditions; }

	// --- Replication on a client, in KRConveyorChainActor_Client.cpp ---

	/** Takes over the received segments, builds the spline from them, and has the subsystem ask for the items. */
	void NetUpdateBuildSpline( TArray<FConveyorChainSplineSegment> segments );
	/** Replaces all items by the received ones, in a ring of numItems slots. The deltas continue at the two indices. */
	void NetUpdateBuildItemsFromRanges( int32 numItems, const TArray<FConveyorItemDescRange>& descRanges,
		const TArray<FConveyorItemSpacingRange>& spacingRanges, int32 removalIndex, int32 additionIndex );

	/** Has the subsystem ask for the complete item state again. */
	void MarkChainForItemUpdate();
	/** Returns whether the item state has been asked for and has not arrived yet. */
	bool IsWaitingForItemUpdate();

	/** Tell the chain that one of its conveyors has arrived or is gone. The next tick binds the conveyors to the segments. */
	void AddClientAvailableConveyor( AKRBuildableConveyorBase* conveyor );
	void RemoveClientAvailableConveyor( AKRBuildableConveyorBase* conveyor );

	/** Puts the items into the lists of the conveyors that no newer chain has taken over, and frees the ring. */
	void ClientMoveItemsFromChainToBelts();

	/** Draws the time debt of an item near the local player, for debugging. */
	void DebugDrawItemTimeDebt( int32 index ) const;

private:
	friend class AKRConveyorItemSubsystem;
	friend class UKRConveyorChainRemoteCallObject;
	friend struct FConveyorChainSplineSegment;

	/** Returns by how much rounding can at most displace an item while a tick is only noted. */
	float GetLargestRoundingError() const { return 1.f + mTotalLength * 1.e-6f; }
	/** Returns the number of slots from first to last, both included; 0 if either is INDEX_NONE. */
	int32 CountSlots( int32 first, int32 last ) const { return first < 0 || last < 0 ? 0 : last - first + 1 + ( last < first ? mNumItems : 0 ); }
	template<class VisitorType> void ForEachItemInSegment( const FConveyorChainSplineSegment& segment, VisitorType&& visit ) const
	{
		CatchUp();
		for( int32 Slot = segment.FirstItemIndex, NumLeft = GetNumItemsInSegment( segment ); NumLeft > 0; Slot = GetNextSlot( Slot ), --NumLeft )
		{
			visit( mConveyorChainItems[ Slot ] );
		}
	}
	bool IsSlotInRun( int32 index, int32 first, int32 last ) const;
	/** Returns the size of ring that the length and the segments need. */
	int32 CalculateNumSlots() const;
	/** Returns the index of the segment that holds the lead item. The chain must not be empty. */
	int32 FindLeadSegmentIndex() const;
	/** Returns the segment that holds the tail item, or null. */
	const FConveyorChainSplineSegment* FindTailSegment() const;

	/** Returns the run from its input end to its output end, or nothing if it does not end at mLastConveyor. */
	TArray<AKRBuildableConveyorBase*> CollectConveyors() const;
	void UpdateCachedAvailableSpace();
	/** Makes the conveyors forget the chain, and destroys it. */
	void ReleaseConveyorsAndDestroy();
	/** Returns whether the conveyor exists and names this chain as its own. */
	bool IsOwnConveyor( const AKRBuildableConveyorBase* conveyor ) const;
	/** Empties a segment and returns its items with their offsets on its conveyor. The caller frees the ring afterwards. */
	TArray<FConveyorBeltItem> TakeItemsOfSegment( FConveyorChainSplineSegment& segment );
	/** Drops all items and all slots. Without slots the chain does not tick. */
	void FreeItemRing();

	/** A tick of a server that has not moved the items yet. */
	struct FNotedStep
	{
		float DeltaTime = 0.f;
		bool IsFirstSubStep = false;
	};
	static constexpr int32 MaxNotedSteps = 16;

	// The steps of Factory_Tick.
	void TakeItemsFromInput( float deltaTime );
	/** Returns whether it is enough to note the tick, because nobody outside of the chain can tell the difference. */
	bool CanNoteStep( float deltaTime ) const { return deltaTime <= mSecondsUntilNews && mNotedSteps.Num() + 1 < MaxNotedSteps; }
	/** Returns for how long no item arrives at the output or leaves room for the next one at the input, unless an item is added or removed. */
	float CalculateSecondsUntilNews() const;
	void TakeNotedSteps();
	/**
	 * Moves each item by as many of the steps as possible before it turns to the next item, so that the items are fetched from memory only once.
	 * Returns the number of steps, which is 0 if an item may cross into the next segment in the first one.
	 */
	int32 TakeStepsTogether( TConstArrayView<FNotedStep> steps );
	/** Returns for how long no item crosses into another segment. */
	float CalculateSecondsUntilCrossing() const;
	/** Moves all items, unless they are at rest. */
	void TakeStep( float deltaTime, bool isFirstSubStep );
	/** Returns the furthest offset that the lead item may reach. It may pass the end by one step, and then waits there. The chain must not be empty. */
	float GetLimitOfLead() const;
	/** Returns true if every item waits, owes no time, and cannot move again before one is removed. */
	template<bool UsesTimeDebt> bool MoveItems( float deltaTime, bool isFirstSubStep );
	/** Returns true if an item has crossed into the next segment. */
	bool CrossSegmentBoundaries();
	void SortItemsIntoSegments();
	void RenewEmitters();

	bool IsLeadItemReady( TSubclassOf<UKRItemDescriptor> type ) const;
	/** Makes the next tick move the items. Call it whenever an item was added or removed. */
	void NotifyItemsChanged()
	{
		mIsAtRest = false;
		mSecondsUntilNews = 0.f;
	}
	/** Removes and returns the lead item. The chain must not be empty. */
	FInventoryItem RemoveLeadItem();
	/** Removes an item and closes the gap by moving the items behind it up. Returns false if the slot holds no item. */
	bool RemoveItemAt_Internal( int32 index );

	// The steps of Factory_Tick on a client.
	void BindClientConveyors();
	void HandleClientAdditions();
	void HandleClientRemovals();
	/** Returns whether changes of the server wait: removals of items that have not arrived at the output yet, or additions that have no room at the input. */
	bool IsBehindServer() const { return mItemAdditions.HasWaitingEntries() || mItemRemovals.HasWaitingEntries(); }
	/**
	 * Moves the items that make the changes of the server wait, because a full belt would never make up for it otherwise. Removals wait for the queue at the
	 * output, and additions for the queue at the input. Items between them, or behind a gap, are not late, and would run ahead of the server's.
	 */
	void MoveLateQueues( float deltaTime );
	/** Calls visit( item, queueOffset, speed ) for all items, front first. An item stands in a queue with the one before it if it has reached that offset. */
	template<class VisitorType> void ForEachItemAndQueueOffset( VisitorType visit );
	/** Asks for all items again if the chain is far behind the changes that the server sends. */
	void AskForItemsIfLate( float deltaTime );
	/** Removes the item of an entry that is no lead grab. Returns false if the entry has to wait for that item. */
	bool ApplyClientRemoval( const FConveyorItemRemovalItem& entry, int32 numPendingGrabs );

	/** Gives each received item to the segment in which its offset lies. */
	void AssignItemsToSegmentsByOffset();
	/** Has the conveyors show the items standing still, until another chain takes over. */
	void FreezeItemsOnConveyors();

	// The steps of PostLoadGame.
	/** Returns whether the loaded lengths fit together and fit the spline. */
	bool AreLoadedLengthsSound() const;
	/** Returns whether the loaded ring size, indices and runs describe exactly the loaded items. */
	bool AreLoadedIndicesSound() const;
	/** Returns whether the conveyors of the segments are linked in that order and belong to this chain. */
	bool AreLoadedConveyorsSound() const;
	/** Puts the loaded items on the conveyors by their offsets alone, without trusting any index. */
	void SalvageLoadedItems();

	UPROPERTY( VisibleAnywhere, Category = "Conveyor Chain" )
	TObjectPtr<USceneComponent> mSceneComponent;

	/** Stays at the identity of the world, wherever the actor stands, so its local space is world space. */
	UPROPERTY( VisibleAnywhere, Category = "Conveyor Chain" )
	TObjectPtr<USplineComponent> mSplineComponent;

	UPROPERTY()
	TArray<FConveyorChainSplineSegment> mChainSplineSegments;

	/** The item ring. */
	UPROPERTY()
	TArray<FConveyorBeltItem> mConveyorChainItems;

	/** The conveyor at the output end. */
	UPROPERTY()
	TObjectPtr<AKRBuildableConveyorBase> mFirstConveyor;

	/** The conveyor at the input end. */
	UPROPERTY()
	TObjectPtr<AKRBuildableConveyorBase> mLastConveyor;

	/** The input of the chain. */
	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> mConnection0;

	/** The output of the chain. */
	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> mConnection1;

	/** The length of all conveyors and gaps. */
	UPROPERTY( Replicated )
	float mTotalLength = 0.f;

	UPROPERTY( Replicated )
	float mSpeedOfSlowestBelt = 0.f;

	UPROPERTY( Replicated )
	FConveyorItemRemovalItems mItemRemovals;

	UPROPERTY( Replicated )
	FConveyorItemAdditionItems mItemAdditions;

	UPROPERTY()
	TObjectPtr<AKRConveyorChainSubsystem> mConveyorChainSubsystem;

	/** The connections that have been sent the complete item state, and get the deltas. Each is removed when its channel closes. */
	TArray<UNetConnection*> mNetConnectionKeys;

	/** On a client, the conveyors of this chain that have arrived. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableConveyorBase>> mClientAvailableConveyors;
	/** Whether the next tick has to bind those conveyors to the segments. */
	bool mClientConveyorsDirty = false;

	int32 mLeadItemIndex = INDEX_NONE;
	int32 mTailItemIndex = INDEX_NONE;
	/** The number of slots of the ring, whether they hold an item or not. */
	int32 mNumItems = 0;
	int32 mNumSegments = 0;

	/** The only value that other workers read while the chain ticks. */
	std::atomic<float> mCachedAvailableSpace = 0.f;

	/** While the chain is empty, how far the item that left last would have come by now. The next one keeps its distance from it, as on a longer belt. */
	float mOffsetOfLastGone = TNumericLimits<float>::Max();

	/** Whether the next tick hands items that were pushed back beyond the start of their conveyor to the segment upstream. */
	bool mSortItemsIntoSegments = false;

	/** The ticks that CatchUp still has to make up for. */
	TArray<FNotedStep, TInlineAllocator<MaxNotedSteps>> mNotedSteps;
	/** For how long the next ticks need only be noted. */
	float mSecondsUntilNews = 0.f;

	/** On a client, for how long changes of the server have been waiting. */
	float mSecondsLate = 0.f;

	/** Whether nothing can move until an item is added or removed. The tick then skips the items, so a jam costs the same at any length. */
	bool mIsAtRest = false;
	/** Whether the last tick of a server has left the lead short of the end. Nobody needs to fetch the items then, only to learn that none can be taken. */
	bool mIsLeadOnItsWay = false;
	/** Whether the consumer waits to be called. */
	bool mIsConsumerWaiting = false;
	/** While this is false, the tick need not fetch the conveyors from memory only to learn that no player is near them. */
	bool mMayHaveSignificantConveyor = true;

	bool mHasLookupTable = false;

	/** The items of a save, front first, between Serialize and PostLoadGame. No ring is allocated before its saved size has been checked. */
	UPROPERTY( Transient )
	TArray<FConveyorBeltItem> mLoadedItems;
	/** Whether Serialize has read all that the save announced. */
	bool mWasLoadedWhole = false;
};

// These classes add nothing. Replication gives the longer chains a longer cull distance by their class.

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeMedium : public AKRConveyorChainActor
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeLarge : public AKRConveyorChainActor
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeHuge : public AKRConveyorChainActor
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeNoCull : public AKRConveyorChainActor
{
	GENERATED_BODY()
};
