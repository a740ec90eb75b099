#pragma once

#include "Buildables/KRBuildable.h"
#include "Conveyors/KRConveyorBeltItem.h"
#include "Rendering/KRSignificanceInterface.h"

#include <atomic>

#include "KRBuildableConveyorBase.generated.h"

class AKRConveyorChainActor;
class AKRRadioactivitySubsystem;
class UInstancedStaticMeshComponent;

/**
 * A belt or a lift: it pulls items in at its input port and carries them to its output port.
 *
 * Usually the items are held and moved by the chain actor of the conveyor's run, and the conveyor only forwards to it.
 * Without a chain, the conveyor moves the items of its own list. An offset on a conveyor runs from 0 at its input to its length at its output.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableConveyorBase : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	// The bits of mConveyorChainFlags, which tell the conveyor's place in its run.
	static constexpr uint8 ChainFlagFirst = 1; // The output end.
	static constexpr uint8 ChainFlagMiddle = 2;
	static constexpr uint8 ChainFlagLast = 4; // The input end.

	/** A player who aims closer than this to an item, measured along the conveyor, aims at that item. */
	static constexpr float ItemAimDistance = 150.f;

	AKRBuildableConveyorBase();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PreReplication( IRepChangedPropertyTracker& changedPropertyTracker ) override;
	/** Finds the ports again, which the defaults of a content class may have replaced. */
	void PostInitProperties() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	/** Calls TickItemTransforms. A conveyor ticks only if its class asks for it. */
	void Tick( float deltaTime ) override;
	void Serialize( FArchive& ar ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// --- Shape ---

	/** Return the input port and the output port. */
	UKRFactoryConnectionComponent* GetConnection0() const { return mConnection0; }
	UKRFactoryConnectionComponent* GetConnection1() const { return mConnection1; }

	UFUNCTION( BlueprintPure, Category = "Conveyor" )
	float GetLength() const { return mLength; }
	/** Returns the speed in world units per second. */
	UFUNCTION( BlueprintPure, Category = "Conveyor" )
	float GetSpeed() const { return mSpeed; }
	bool GetIsConveyorLift() const { return mIsLift; }

	/** Returns the offset at which the conveyor comes closest to a world location. */
	virtual float FindOffsetClosestToLocation( const FVector& location ) const
		PURE_VIRTUAL( AKRBuildableConveyorBase::FindOffsetClosestToLocation, return 0.f; );
	/** Gives the world location at an offset, and the direction in which items move there. */
	virtual void GetLocationAndDirectionAtOffset( float offset, FVector& out_location, FVector& out_direction ) const
		PURE_VIRTUAL( AKRBuildableConveyorBase::GetLocationAndDirectionAtOffset, );

	/** Return the distance from the input port, or from the output port, to its partner; 0 without a partner. */
	virtual float GetDistanceBetweenFirstConnection() const;
	virtual float GetDistanceBetweenLastConnection() const;

	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override;
	bool ShouldBlockGuidelinePathForHologram( const AKRHologram* hologram ) const override { return false; }
	bool ShouldBeConsideredForBase_Implementation() override { return false; }

	// --- The run and its chain ---

	uint8 GetConveyorChainFlags() const { return mConveyorChainFlags; }
	/** Returns the upstream neighbour in the run, or null. */
	AKRBuildableConveyorBase* GetNextTickConveyor() const { return mNextConveyor; }

	AKRConveyorChainActor* GetConveyorChainActor() const { return mConveyorChainActor; }
	void SetConveyorChainActor( AKRConveyorChainActor* chainActor );
	/** Returns the index of the conveyor's segment in its chain, or INDEX_NONE. */
	int32 GetChainSegmentIndex() const { return mChainSegmentIndex; }
	void SetChainSegmentIndex( int32 index ) { mChainSegmentIndex = index; }

	// --- Items, wherever they are held. Game thread only. ---

	/** Returns copies of all items on this conveyor, front first, with their offsets on this conveyor. */
	TArray<FConveyorBeltItem> GetItems() const;
	/** Removes and returns the same items. The run's chain is reverted, and built again in the next sub-step. */
	TArray<FConveyorBeltItem> TakeItems();
	/** Puts items on the conveyor, among those that it has. The run's chain is reverted, and built again in the next sub-step. */
	void AddItems( TArray<FConveyorBeltItem> items );

	void GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const override;
	void Dismantle_Implementation() override;

	// --- The factory tick, in KRBuildableConveyorBase_Tick.cpp ---

	/** Moves the own list and pulls items in. The factory tick calls this only while the run has no chain. */
	void Factory_Tick( float deltaTime ) override;

	bool Factory_PeekOutput_Implementation(
		const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const override;
	bool Factory_GrabOutput_Implementation(
		UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type ) override;

	bool Factory_RequestCall( const UKRFactoryConnectionComponent& output ) override;

	/** Returns how many items the conveyor can take in within a step of this length. */
	int32 MaxNumGrab( float deltaTime ) const override;
	/** Returns 1 if the conveyor can probably take an item within a step of this length, else 0. */
	int32 EstimatedMaxNumGrab_Threadsafe( float estimatedDeltaTime ) const override;
	/** Returns the free length at the input end of the own list after its last tick. Any worker may call this. */
	float GetCachedAvailableSpace_Threadsafe() const { return mCachedAvailableSpace.load( std::memory_order_relaxed ); }

	// --- The conveyor's own list of items, in KRBuildableConveyorBase_Tick.cpp ---

	/** Makes the factory tick look at a stalled conveyor again. Any worker may call this. */
	void ClearStalled_Threadsafe() { mIsStalled.store( false, std::memory_order_relaxed ); }

	/** Appends an item at the input end, as near to the offset as the spacing allows. */
	void Factory_EnqueueItem( FInventoryItem item, float offset );
	/** Removes the front item. The list must not be empty. */
	void Factory_DequeueItem();
	/** Removes any item, on the server only. The index must be valid. */
	void Factory_RemoveItemAt( int32 index );
	/** Hands the front item to the downstream neighbour if it has reached the end. out_item gets its offset on that neighbour. */
	virtual bool Factory_QuickPullConveyorToConveyor( FConveyorBeltItem& out_item, float availableSpace, float deltaTime );

	/** Returns the item of the own list that a player who aims at the world location would pick up, or null. */
	const FConveyorBeltItem* FindItemClosestToLocation( const FVector& location ) const;

	// --- Picking items up, in KRBuildableConveyorBase_Use.cpp ---

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override {}
	bool IsUseable_Implementation() const override { return true; }
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override {}
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	/** Gives a client's player the item of that class which lies near the chain offset at which the client saw it. Server only. */
	void OnUseServerRepInput( AKRCharacterPlayer* byCharacter, float itemOffset, TSubclassOf<UKRItemDescriptor> itemClass );

	// --- Significance and visuals ---

	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	void SetupForSignificance() override;
	bool GetIsSignificant() const { return mIsSignificant; }

	/** Shows the items of the own list where they are now. A client does this while the conveyor waits for its next chain. */
	virtual void BuildStaticItemInstances();
	virtual void DestroyStaticItemInstances();
	void DestroyStaticItemInstancesNextFrame();

	/** Returns when the conveyor was last in view. A conveyor that plays its build effect counts as just rendered. */
	float GetLastRenderTime() const override;

	/** Draws the items of the own list with one mesh component for each item class, and renews the emitters of the radioactive items. */
	void TickItemTransforms( float deltaTime );
	/** Destroys the components of TickItemTransforms. Its next call creates them again. */
	void DestroyVisualItems();

	// --- Radioactivity, in KRBuildableConveyorBase_Visuals.cpp. Each radioactive item is one emitter, located relative to the conveyor's root component. ---

	/** Adds the emitters at once. Game thread only. */
	void TickRadioactivity();
	/** Queues the emitters as one batch, if there are any. */
	void Factory_UpdateRadioactivity( AKRRadioactivitySubsystem* subsystem );
	/** Replaces the emitters of a significant conveyor. The factory tick calls this once in a frame. */
	void Factory_RenewEmitters();

protected:
	friend class AKRBuildableSubsystem;
	friend class AKRConveyorChainActor;

	/** Returns the box around the colliding components, because the meshes of the class say nothing about a conveyor's shape. */
	FBox CalculateBounds() const override { return GetComponentsBoundingBox(); }

	/** Appends the clearance boxes that follow from the conveyor's shape. */
	virtual void GenerateCachedClearanceData( TArray<FKRClearanceData>& out_data ) const {}

	/** How many instances one pass over the items has placed in each component of mItemMeshMap. */
	using FItemInstanceCounts = TMap<FName, int32>;

	/** Returns the transform of an item at an offset on this conveyor, relative to the root component. Any worker may call this. */
	virtual FTransform GetItemTransform( float offset ) const PURE_VIRTUAL( AKRBuildableConveyorBase::GetItemTransform, return FTransform::Identity; );
	/** Returns the component that tells whether the conveyor is in view, or null. */
	virtual const UPrimitiveComponent* GetVisibilityMesh() const { return nullptr; }

	/** Places the instances that show one valid item of the own list. */
	virtual void TickSingleItemTransform( const FConveyorBeltItem& item, FItemInstanceCounts& counts )
		PURE_VIRTUAL( AKRBuildableConveyorBase::TickSingleItemTransform, );
	/** Places the next instance in the component with this key, and creates the component if there is none. */
	void PlaceItemInstance( FName key, UStaticMesh* mesh, float cullDistance, const FTransform& transform, FItemInstanceCounts& counts );

	/** Adds an empty component to mFrozenItemsInstancedStaticMeshComponents. */
	UInstancedStaticMeshComponent& AddFrozenItemMeshes( UStaticMesh* mesh );

	/** Whether none of the items of the own list moved in the last tick. */
	std::atomic<bool> mIsStalled = false;
	/** Whether the factory tick may leave the conveyor out while it is stalled. Only another conveyor can wake it up again. */
	bool mCanSkipWhenStalled = true;
	/** The seconds for which the conveyor has been left out. */
	float mStalledTime = 0.f;

	/** In world units per second. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor" )
	float mSpeed = 0.f;

	/** A subclass sets it before it calls this class's BeginPlay. */
	float mLength = 0.f;

	/** The own list, which is empty while a chain holds the items. */
	UPROPERTY( Transient )
	FConveyorBeltItems mItems;

	/** The input end. */
	UPROPERTY( EditAnywhere, Category = "Conveyor" )
	TObjectPtr<UKRFactoryConnectionComponent> mConnection0;

	/** The output end. */
	UPROPERTY( EditAnywhere, Category = "Conveyor" )
	TObjectPtr<UKRFactoryConnectionComponent> mConnection1;

	std::atomic<float> mCachedAvailableSpace = 0.f;

	/** The upstream neighbour in the run. */
	AKRBuildableConveyorBase* mNextConveyor = nullptr;
	uint8 mConveyorChainFlags = 0;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UInstancedStaticMeshComponent>> mFrozenItemsInstancedStaticMeshComponents;

	/** The components of TickItemTransforms, by the name of the item class or of the mesh that they show. */
	UPROPERTY( Transient )
	TMap<FName, TObjectPtr<UInstancedStaticMeshComponent>> mItemMeshMap;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_ChainInformation )
	TObjectPtr<AKRConveyorChainActor> mConveyorChainActor;

	UPROPERTY( Replicated )
	int32 mChainSegmentIndex = INDEX_NONE;

	bool mIsLift = false;

	/** Filled when the clearance is first asked for. */
	mutable TArray<FKRClearanceData> mCachedClearanceData;

	bool mIsSignificant = false;

	/** The index of the conveyor's run in the buildable subsystem, or -1. */
	int32 mConveyorBucketID = INDEX_NONE;

private:
	/** Hands the conveyor to its chain on a client. */
	UFUNCTION()
	void OnRep_ChainInformation();

	/** Returns the free length at the input end of the own list. */
	float GetAvailableSpace() const { return mItems.Items.IsEmpty() ? mLength : mItems.Items.Last().Offset; }

	/** Adds items to the own list and keeps it ordered front first. */
	void AddToOwnList( TArray<FConveyorBeltItem> items );
	/** Brings the items of the whole run back into the own lists, and has the next sub-step build a new chain. */
	void RevertChain();

	// The steps of Factory_Tick. The first three return whether anything moved.
	bool MoveOwnItems( float deltaTime );
	bool GrabFromInput( float deltaTime );
	bool PullFromNextConveyor( float deltaTime );
	void WakeDownstreamConveyor();

	/** Drops items without a class that wait at the output, where nobody would ever take them. */
	void DropInvalidItemsAtOutput();

	/** Returns a component without collision that is attached to the root. The caller registers it. */
	UInstancedStaticMeshComponent& CreateItemMeshes( UStaticMesh* mesh );
	/** Removes the instances that were not placed, and the components that have none left. */
	void TrimItemMeshes( const FItemInstanceCounts& counts );

	/** Visits the radioactive items, in the chain if there is one and else in the own list, with their locations relative to the root component. */
	void ForEachRadioactiveItem( TFunctionRef<void( TSubclassOf<UKRItemDescriptor>, const FVector& )> visit ) const;

	// The ways of OnUse.
	void RequestPickUp( AKRCharacterPlayer& player, const FConveyorBeltItem& item, int32 index );
	void PickUpFromChain( AKRCharacterPlayer& player, int32 index );
	void PickUpFromOwnList( AKRCharacterPlayer& player, int32 index );

	/** Plays the pick-up sound at an item of the chain. */
	void PlayPickupFX( int32 itemIndex ) const;
};
