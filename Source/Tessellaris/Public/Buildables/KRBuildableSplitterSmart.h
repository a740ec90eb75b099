#pragma once

#include "Buildables/KRBuildableConveyorAttachment.h"
#include "KRBuildableSplitterSmart.generated.h"

/** Lets items of one class leave through one output. The class may also be one of the descriptors for any item, any undefined item and overflow. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSplitterSortRule
{
	GENERATED_BODY()

	FSplitterSortRule() = default;
	FSplitterSortRule( TSubclassOf<UKRItemDescriptor> itemClass, int32 outputIndex )
		: ItemClass( itemClass )
		, OutputIndex( outputIndex )
	{}

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Sort" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	/** Counts the outputs from 0. A rule that names a missing output is skipped. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Sort" )
	int32 OutputIndex = 0;
};

/** One entry of a smart splitter's plan: the item that an output hands out until the next tick. */
struct FConnectionItemStruct
{
	UKRFactoryConnectionComponent* Connection = nullptr;
	FInventoryItem Item;
	/** The slot of the buffer that holds the item, also after it was grabbed. */
	int32 SlotIndex = INDEX_NONE;
	float OffsetBeyond = 0.f;
	bool bGrabbed = false;
};

/** What a smart splitter remembers of the conveyor behind one output. */
struct FConveyorSpaceData
{
	/** The free length at the conveyor's input at the end of the last tick. */
	float Space = 0.f;
	/** Whether the conveyor has taken an item since then. */
	bool bItemTaken = false;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnSortRulesChanged );

/**
 * A splitter that routes items by rules.
 *
 * Each tick plans at most one buffered item for each output. The conveyors grab the planned items in their own pass, and the next tick empties
 * the slots of those items. The outputs answer no peek, and ignore the filter of a grab. The rules are changed on the game thread only.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSplitterSmart : public AKRBuildableConveyorAttachment
{
	GENERATED_BODY()

public:
	AKRBuildableSplitterSmart();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override;
	void GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const override;

	// --- Rules. A bad index, or a rule beyond the limit, is logged and changes nothing. ---

	UFUNCTION( BlueprintPure, Category = "Sort" )
	TArray<FSplitterSortRule> GetSortRules() const { return mSortRules; }
	UFUNCTION( BlueprintPure, Category = "Sort" )
	int32 GetNumSortRules() const { return mSortRules.Num(); }
	UFUNCTION( BlueprintPure, Category = "Sort" )
	int32 GetMaxNumSortRules() const { return mMaxNumSortRules; }
	UFUNCTION( BlueprintPure, Category = "Sort" )
	bool IsValidSortRuleAt( int32 index ) const { return mSortRules.IsValidIndex( index ); }
	/** For a bad index, returns a rule without a class whose output is -1. */
	UFUNCTION( BlueprintPure, Category = "Sort" )
	FSplitterSortRule GetSortRuleAt( int32 index ) const;

	UFUNCTION( BlueprintCallable, Category = "Sort" )
	void AddSortRule( FSplitterSortRule rule );
	UFUNCTION( BlueprintCallable, Category = "Sort" )
	void SetSortRuleAt( int32 index, FSplitterSortRule rule );
	UFUNCTION( BlueprintCallable, Category = "Sort" )
	void RemoveSortRuleAt( int32 index );
	/** Replaces all rules, and broadcasts once. */
	UFUNCTION( BlueprintCallable, Category = "Sort" )
	void SetSortRules( TArray<FSplitterSortRule> newSortRules );

	// --- The factory tick ---

	void Factory_Tick( float deltaTime ) override;
	bool Factory_GrabOutput_Implementation(
		UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type ) override;
	bool Factory_RequestCall( const UKRFactoryConnectionComponent& output ) override;

	/** Returns the linked outputs through which the rules let the item leave now. */
	TArray<UKRFactoryConnectionComponent*> GetAllOutputConnectionsForItem( const FInventoryItem& item, float deltaTime ) const;
	/** Returns whether there is a conveyor behind the output that can probably take an item soon. */
	bool EstimatedMaxNumGrabFromConveyor( UKRFactoryConnectionComponent* output, float deltaTime ) const;

	/** Broadcast on the server and on clients when the rules have changed. */
	UPROPERTY( BlueprintAssignable, Category = "Sort" )
	FOnSortRulesChanged OnSortRulesChangedDelegate;

private:
	/** Indices into mOutputs. */
	using FOutputList = TArray<int32, TInlineAllocator<8>>;

	UFUNCTION()
	void OnRep_SortRules();
	void NotifySortRulesChanged();
	int32 CountRulesFor( TSubclassOf<UKRItemDescriptor> itemClass ) const;
	/** Gives the class a turn of its own if a rule names it already. Call it before another rule for the class is stored. */
	void AddTurnIfNamed( TSubclassOf<UKRItemDescriptor> itemClass );

	// The steps of Factory_Tick.
	void FillBuffer();
	/** Empties the slots whose items were grabbed, and takes their entries out of the plan. */
	void SettleGrabbedItems();
	void FillDistributionTable( float deltaTime );
	void RecordConveyorSpace();

	FOutputList FindAllowedOutputs( const FInventoryItem& item, float deltaTime ) const;
	/** Returns the output that takes the item in this attempt of a pass, or INDEX_NONE. */
	int32 ChooseOutput( const FInventoryItem& item, int32 attempt, const FOutputList& outputsWithRoom, float deltaTime ) const;

	UPROPERTY( EditAnywhere, SaveGame, ReplicatedUsing=OnRep_SortRules, Category = "Sort" )
	TArray<FSplitterSortRule> mSortRules;

	UPROPERTY( EditDefaultsOnly, Category = "Sort" )
	int32 mMaxNumSortRules = 64;

	/** Part of the saved form. The routing does not use it. */
	UPROPERTY( SaveGame )
	FInventoryItem mLastItem;

	/** For each class that several rules name, the output that last received such an item. */
	UPROPERTY( SaveGame )
	TMap<TSubclassOf<UKRItemDescriptor>, uint8> mItemToLastOutputMap;

	/** The output that is tried first for all other classes. */
	UPROPERTY( SaveGame )
	int32 mCurrentOutputIndex = INDEX_NONE;

	/** The output that received the last planned item. */
	UPROPERTY( SaveGame )
	int32 mLastOutputIndex = 0;

	bool mSuppressSortRulesChanged = false;

	/** The slot at which the plan starts to scan the buffer. */
	UPROPERTY( SaveGame )
	int32 mCurrentInventoryIndex = 0;

	/** The plan of the last tick. */
	TArray<FConnectionItemStruct, TInlineAllocator<3>> mDistributionTable;

	TMap<UKRFactoryConnectionComponent*, FConveyorSpaceData> mConveyorSpaceData;

	/** Receives what an input offers. It is empty between ticks, and keeps its memory so that the tick does not allocate. */
	TArray<FInventoryItem> mOfferedItems;
};
