#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableCalendar.generated.h"

class UKRInventoryComponent;
class UKRUnlock;

/** Which random reward a slot of a calendar holds. */
USTRUCT()
struct TESSELLARIS_API FSlotIndextoRandomRewardMapping
{
	GENERATED_BODY()

	/** The slot, from 0 on. */
	UPROPERTY()
	int32 SlotIndex = 0;

	UPROPERTY()
	int32 RandomRewardIndex = 0;
};

/**
 * The calendar of a seasonal event. Each day can be opened once, which grants its reward and shows the items in its slot. Days count from 1, and slots
 * from 0.
 *
 * The event subsystem keeps the calendar's state. So the building is not saved, and the next one goes on where it stopped.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCalendar : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableCalendar();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildable
	bool ShouldSave_Implementation() const override { return false; }
	/** Removes a calendar that an older save brings back, because the HUB spawns its own. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void Dismantle_Implementation() override;
	/** Adds nothing: the items wait for the next calendar. */
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override {}

	UFUNCTION( BlueprintPure, Category = "Calendar" )
	bool IsSlotOpened( int32 dayNumber ) const { return mOpenedSlotsInCalendar.Contains( dayNumber ); }

	/** Opens a day and grants its rewards, whatever the date is. Ignored on a client, and for a day that does not exist or is open. */
	UFUNCTION( BlueprintCallable, Category = "Calendar" )
	void OpenSlot( int32 dayNumber );

	/** Gets the items of an opened day. Returns false for any other day. */
	UFUNCTION( BlueprintCallable, Category = "Calendar" )
	bool GetContentOnSlot( int32 dayNumber, FInventoryStack& out_slotContent ) const;

	/** Returns the reward of a day, or null. */
	UFUNCTION( BlueprintCallable, Category = "Calendar" )
	UKRUnlock* GetUnlockOnSlot( int32 dayNumber ) const;

	UFUNCTION( BlueprintPure, Category = "Calendar" )
	int32 GetNumberOfSlotsInCalendar() const { return mNumberOfSlotsInCalendar; }
	UFUNCTION( BlueprintPure, Category = "Calendar" )
	UKRInventoryComponent* GetInventory() const { return mInventory; }

	UFUNCTION()
	void OnInventoryItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory );
	UFUNCTION()
	void OnInventoryItemAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory );

	/** Stores the calendar's state in the event subsystem. Server only. */
	void StoreDataToEventSubsystem();

private:
	/** Copies the state that the event subsystem has stored, if there is one. */
	void RestoreFromEventSubsystem();
	/** Fills the slots of unopened days from the rewards class, and grants the secondary rewards of opened ones again. */
	void PopulateSlots();
	/** Returns the random rewards that no day has. Drops those of slots that the calendar no longer has. */
	TArray<int32> TakeFreeRandomRewards( int32 numRandomRewards );
	/** Replaces the contents of a slot with the items of a reward. */
	void FillSlot( int32 slotIndex, const UKRUnlock* unlock );
	void EmptySlot( int32 slotIndex );

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	/** Whether the calendar has copied the state that the event subsystem has stored. */
	UPROPERTY( SaveGame )
	bool mPopulatedInitialInventory = false;

	UPROPERTY( EditDefaultsOnly, Category = "Calendar" )
	int32 mNumberOfSlotsInCalendar = 25;

	/** Maps a slot to the random reward that it holds. Server only. */
	UPROPERTY()
	TMap<int32, int32> mInventoryIndexToRandomRewardIndexMapping;

	/** The same mapping for clients. */
	UPROPERTY( Replicated )
	TArray<FSlotIndextoRandomRewardMapping> mReplicatedIndexMapping;

	/** The numbers of the opened days, in the order in which they were opened. */
	UPROPERTY( Replicated )
	TArray<int32> mOpenedSlotsInCalendar;

	/** Nothing reads this. */
	UPROPERTY( EditDefaultsOnly, Category = "Calendar" )
	TSubclassOf<UKRItemDescriptor> mSlotFillerItemClass;
};
