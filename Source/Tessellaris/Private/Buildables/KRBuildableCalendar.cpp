/*
 * Offers one reward slot per day in an inventory and hands out the unlocks of a day when it is
 * opened. Its state, meaning the stacks, the opened days and the random rewards drawn, is kept in
 * the event subsystem, so a new calendar can carry on where the last one stopped. On the server,
 * BeginPlay restores that state, fills the slots and stores the result; later changes to the
 * inventory or the opened days store it again. Restoring has to come before filling, since only
 * slots without a remembered draw get a new one. Days count from 1, slots and reward indices from
 * 0.
 */
#include "Buildables/KRBuildableCalendar.h"

#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Progression/KRUnlockTypes.h"
#include "World/KRCalendarRewards.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCalendar )

namespace
{
	/** Returns the items that a reward puts into its slot: the first kind that it gives. */
	FInventoryStack GetItemsOfUnlock( const UKRUnlock* unlock )
	{
		// A null reward, one of another class or one whose first item has no class gives an empty
		// stack. Its slot then holds no items, yet OpenSlot can still grant the unlock.
		const UKRUnlockGiveItem* const GiveItem = Cast<UKRUnlockGiveItem>( unlock );
		const TArray<FItemAmount> Items = GiveItem ? GiveItem->GetItemsToGive() : TArray<FItemAmount>();
		return !Items.IsEmpty() && Items[ 0 ].ItemClass ? FInventoryStack( Items[ 0 ].Amount, Items[ 0 ].ItemClass ) : FInventoryStack();
	}
}

AKRBuildableCalendar::AKRBuildableCalendar()
{
	// The actor never goes dormant, so changes to the replicated properties go out without a call
	// to FlushNetDormancy.
	NetDormancy = DORM_Awake;
	mInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "CalendarInventory" ) );
}

void AKRBuildableCalendar::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableCalendar, mReplicatedIndexMapping );
	DOREPLIFETIME( AKRBuildableCalendar, mOpenedSlotsInCalendar );
}

void AKRBuildableCalendar::BeginPlay()
{
	Super::BeginPlay();
	// Runs on clients too, and before the restore, which loops over the size of the inventory.
	mInventory->SetDefaultSize( mNumberOfSlotsInCalendar );
	if( !HasAuthority() )
	{
		return;
	}
	mInventory->SetCanBeRearranged( false ); // Sorting would give the days each other's rewards.
	RestoreFromEventSubsystem();
	PopulateSlots();
	StoreDataToEventSubsystem(); // The next load must not draw other rewards.
	// Unreal does not replicate a TMap, so clients get the pairs as an array. It is filled once,
	// after PopulateSlots has settled the mapping.
	for( const TPair<int32, int32>& Entry : mInventoryIndexToRandomRewardIndexMapping )
	{
		mReplicatedIndexMapping.Add( { Entry.Key, Entry.Value } );
	}
	// Bound only after the slots are filled, or each stack placed above would store a half-filled
	// calendar.
	mInventory->OnItemRemovedDelegate.AddUniqueDynamic( this, &AKRBuildableCalendar::OnInventoryItemRemoved );
	mInventory->OnItemAddedDelegate.AddUniqueDynamic( this, &AKRBuildableCalendar::OnInventoryItemAdded );
}

void AKRBuildableCalendar::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	StoreDataToEventSubsystem();
	Super::EndPlay( endPlayReason );
}

void AKRBuildableCalendar::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// A calendar that comes out of a save is removed again; the lasting state is the data in the
	// event subsystem, not the building.
	Destroy();
}

void AKRBuildableCalendar::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	Super::OnUse_Implementation( byCharacter, state );
	AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	if( Events && !GetIsDismantled() )
	{
		Events->OnPlayerOpenedCalendar( byCharacter, this );
	}
}

void AKRBuildableCalendar::Dismantle_Implementation()
{
	StoreDataToEventSubsystem(); // Dismantling empties the inventory.
	Super::Dismantle_Implementation();
}

// ---------------------------------------------------------------------------------------------------------------------
// The state

void AKRBuildableCalendar::OnInventoryItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory )
{
	// The arguments do not matter, here or in the handler below: the whole state is stored afresh
	// each time.
	StoreDataToEventSubsystem();
}

void AKRBuildableCalendar::OnInventoryItemAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory )
{
	StoreDataToEventSubsystem();
}

void AKRBuildableCalendar::StoreDataToEventSubsystem()
{
	AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	// A dismantled calendar is empty, and may have been replaced already.
	if( Events && HasAuthority() && !GetIsDismantled() )
	{
		FCalendarData Data;
		// The list has to include empty slots, because RestoreFromEventSubsystem takes the
		// position in the list as the slot index.
		mInventory->GetInventoryStacks( Data.InventoryStacks, true );
		Data.OpenedSlotsInCalendar = mOpenedSlotsInCalendar;
		Data.InventoryIndexToRandomRewardIndexMapping = mInventoryIndexToRandomRewardIndexMapping;
		Events->StoreCurrentCalendarData( Data );
	}
}

void AKRBuildableCalendar::RestoreFromEventSubsystem()
{
	const AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	const FCalendarData* const Data = Events ? Events->GetStoredCurrentCalendarData() : nullptr;
	// With nothing stored the calendar starts fresh, and PopulateSlots draws all the random
	// rewards.
	if( !Data )
	{
		return;
	}
	mPopulatedInitialInventory = true;
	mOpenedSlotsInCalendar = Data->OpenedSlotsInCalendar;
	mInventoryIndexToRandomRewardIndexMapping = Data->InventoryIndexToRandomRewardIndexMapping;
	// The number of slots may have changed since the data was stored. With 24 stacks and 31 slots,
	// slots 24 to 30 are left to PopulateSlots; with 31 stacks and 24 slots, the last 7 stacks are
	// ignored.
	for( int32 Index = 0; Index < FMath::Min( mInventory->GetSizeLinear(), Data->InventoryStacks.Num() ); ++Index )
	{
		EmptySlot( Index );
		if( Data->InventoryStacks[ Index ].HasItems() )
		{
			mInventory->AddStackToIndex( Index, Data->InventoryStacks[ Index ] );
		}
	}
}

void AKRBuildableCalendar::EmptySlot( int32 slotIndex )
{
	if( mInventory->IsSomethingOnIndex( slotIndex ) )
	{
		mInventory->RemoveAllFromIndex( slotIndex );
	}
}

void AKRBuildableCalendar::FillSlot( int32 slotIndex, const UKRUnlock* unlock )
{
	// Emptied first so that the reward replaces the old stack instead of adding to it. A reward
	// without items leaves the slot empty.
	EmptySlot( slotIndex );
	if( const FInventoryStack Items = GetItemsOfUnlock( unlock ); Items.HasItems() )
	{
		mInventory->AddStackToIndex( slotIndex, Items );
	}
}

// Lists the indices of the random rewards that no slot holds, searching the mapping by value. With
// 4 rewards and a mapping of slot 2 to reward 0 and slot 5 to reward 3, the result is 1 and 2.
TArray<int32> AKRBuildableCalendar::TakeFreeRandomRewards( int32 numRandomRewards )
{
	TArray<int32> FreeRewards;
	for( int32 Reward = 0; Reward < numRandomRewards; ++Reward )
	{
		const int32* const Slot = mInventoryIndexToRandomRewardIndexMapping.FindKey( Reward );
		if( !Slot )
		{
			FreeRewards.Add( Reward );
		}
		else if( *Slot >= mNumberOfSlotsInCalendar )
		{
			// The key is copied because Slot points into the very map entry that Remove destroys.
			mInventoryIndexToRandomRewardIndexMapping.Remove( int32( *Slot ) );
		}
	}
	return FreeRewards;
}

// Decides each slot in a fixed order: an opened day is left alone, then a fixed reward wins, then
// an earlier draw, and only then a new draw.
void AKRBuildableCalendar::PopulateSlots()
{
	const AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	const TSubclassOf<UKRCalendarRewards> Rewards = Events ? Events->GetCalendarRewardsClass() : nullptr;
	const TArray<UKRUnlock*> SlotUnlocks = UKRCalendarRewards::GetSlotUnlocks( Rewards );
	const TArray<UKRUnlock*> SecondaryUnlocks = UKRCalendarRewards::GetSecondarySlotUnlocks( Rewards );
	const TArray<UKRUnlock*> RandomUnlocks = UKRCalendarRewards::GetRandomUnlocks( Rewards );
	AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() );

	TMap<int32, int32>& Mapping = mInventoryIndexToRandomRewardIndexMapping;
	TArray<int32> FreeRewards = TakeFreeRandomRewards( RandomUnlocks.Num() );
	for( int32 Slot = 0; Slot < mInventory->GetSizeLinear(); ++Slot )
	{
		// An opened slot keeps what the restore put there, so a reward already taken does not come
		// back. Its secondary unlock is applied again at each start and must therefore bear
		// repetition.
		if( IsSlotOpened( Slot + 1 ) )
		{
			if( UnlockSubsystem && SecondaryUnlocks.IsValidIndex( Slot ) && SecondaryUnlocks[ Slot ] )
			{
				SecondaryUnlocks[ Slot ]->Unlock( UnlockSubsystem );
			}
			continue;
		}
		if( SlotUnlocks.IsValidIndex( Slot ) && SlotUnlocks[ Slot ] )
		{
			FillSlot( Slot, SlotUnlocks[ Slot ] );
			// A fixed reward displaces an earlier draw. Were the entry kept, GetUnlockOnSlot would
			// still find the random reward for this day.
			Mapping.Remove( Slot );
			continue;
		}
		if( const int32* const Reward = Mapping.Find( Slot ) )
		{
			// A remembered index may exceed the current rewards, such as 7 when only 6 are left.
			// The entry is then dropped and the slot goes on to a new draw.
			if( RandomUnlocks.IsValidIndex( *Reward ) )
			{
				FillSlot( Slot, RandomUnlocks[ *Reward ] );
				continue;
			}
			Mapping.Remove( Slot );
			EmptySlot( Slot );
		}
		if( !FreeRewards.IsEmpty() )
		{
			const int32 Drawn = FMath::RandHelper( FreeRewards.Num() );
			Mapping.Add( Slot, FreeRewards[ Drawn ] );
			FillSlot( Slot, RandomUnlocks[ FreeRewards[ Drawn ] ] );
			// Taking the reward off the list keeps it from being drawn twice, and the changed
			// order does not matter to a random draw. Once the list is empty, the remaining slots
			// get nothing.
			FreeRewards.RemoveAtSwap( Drawn );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The days

void AKRBuildableCalendar::OpenSlot( int32 dayNumber )
{
	// Valid days run from 1 to mNumberOfSlotsInCalendar, and each opens once; any other call
	// changes nothing.
	if( !HasAuthority() || dayNumber < 1 || dayNumber > mNumberOfSlotsInCalendar || IsSlotOpened( dayNumber ) || GetIsDismantled() )
	{
		return;
	}
	// Marked and stored before anything is granted, so a repeated call made from an unlock or a
	// listener is already refused.
	mOpenedSlotsInCalendar.Add( dayNumber );
	StoreDataToEventSubsystem();

	AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	const TSubclassOf<UKRCalendarRewards> Rewards = Events ? Events->GetCalendarRewardsClass() : nullptr;
	UKRUnlock* const Unlock = GetUnlockOnSlot( dayNumber );
	if( AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		for( UKRUnlock* const Granted : { Unlock, UKRCalendarRewards::GetSecondarySlotUnlock( Rewards, dayNumber - 1 ) } )
		{
			if( Granted )
			{
				Granted->Unlock( UnlockSubsystem );
			}
		}
	}
	if( Events )
	{
		// Listeners hear of the day after the grants. Day 1 is looked up as slot 0, and the unlock
		// passed on may be null.
		Events->mOnCalendarSlotUnlocked.Broadcast( dayNumber, mInventoryIndexToRandomRewardIndexMapping.Contains( dayNumber - 1 ), Unlock );
	}
}

bool AKRBuildableCalendar::GetContentOnSlot( int32 dayNumber, FInventoryStack& out_slotContent ) const
{
	// The day is tested first, so the content of a closed day is not revealed and out_slotContent
	// stays untouched.
	return IsSlotOpened( dayNumber ) && mInventory->GetStackFromIndex( dayNumber - 1, out_slotContent );
}

// Reads the replicated array and not the map, which is filled only on the server, so clients get
// the same answer. A random entry goes before the fixed reward of the slot.
UKRUnlock* AKRBuildableCalendar::GetUnlockOnSlot( int32 dayNumber ) const
{
	const AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	const TSubclassOf<UKRCalendarRewards> Rewards = Events ? Events->GetCalendarRewardsClass() : nullptr;
	const FSlotIndextoRandomRewardMapping* const Random = mReplicatedIndexMapping.FindByPredicate(
		[ dayNumber ]( const FSlotIndextoRandomRewardMapping& entry ) { return entry.SlotIndex == dayNumber - 1; } );
	return Random ? UKRCalendarRewards::GetRandomUnlock( Rewards, Random->RandomRewardIndex ) : UKRCalendarRewards::GetSlotUnlock( Rewards, dayNumber - 1 );
}
