/*
 * Adds items to an inventory, removes them and tells whether a set of stacks would fit. AddStack
 * and both HasEnoughSpace methods share FItemDealer::HandOutItems, so that a forecast follows the
 * same two rounds as the real addition; they differ in the callbacks that measure room and place
 * items. AddStackToIndex checks one given slot and leaves the change to AddStackToIndex_Unsafe.
 * Slots are changed before OnItemsAdded or OnItemsRemoved runs, and those hooks may change slots
 * in turn, so loops read the array anew and removed items are kept in locals.
 */
#include "Inventory/KRInventoryComponent.h"

#include "KRLogCategories.h"

// ---------------------------------------------------------------------------------------------------------------------
// Room

/** Deals items out to the slots of an inventory in two rounds: first to the stacks of the same item, then to empty slots. */
class FItemDealer
{
public:
	enum class ERound : uint8
	{
		// Open only to items without a state, on both sides.
		SameItem,
		EmptySlots,
	};

	/** A slot as it would be after some stacks were added. */
	struct FPlannedSlot
	{
		const UClass* ItemClass; // null when it is empty
		int32 Room; // for more of the same; none beside an item with a state
	};

	explicit FItemDealer( const UKRInventoryComponent& inventory )
		: Inventory( inventory )
	{}

	/** Returns how many of these items the slot takes in the round. */
	int32 GetRoomInRound( int32 idx, const FInventoryItem& item, ERound round ) const;
	/**
	 * Hands out items to the slots in both rounds. getRoom( idx, round ) returns how many a slot takes, and add( idx, num ) puts them there.
	 * Returns how many items are left over.
	 */
	template<class GetRoomType, class AddType> int32 HandOutItems( int32 num, GetRoomType getRoom, AddType add ) const;
	/** Simulates AddStack on the planned slots. Returns whether all items would fit. */
	bool PlanToAdd( const FInventoryStack& stack, TArrayView<FPlannedSlot> slots ) const;
	bool IsEverySlotFull() const;

private:
	// A reference and not a copy, so changes made by hooks during HandOutItems are seen at once.
	// The dealer must not outlive the inventory.
	const UKRInventoryComponent& Inventory;
};

int32 UKRInventoryComponent::GetRoom( int32 idx ) const
{
	// The index must be valid, as it is not checked here.
	const FInventoryStack& Stack = mInventoryStacks[ idx ];
	// A slot may hold more than its size allows: 120 items with a size of 100 give a room of 0,
	// not -20.
	return FMath::Max( GetSlotSizeForItem( idx, nullptr, &Stack.Item ) - Stack.NumItems, 0 );
}

bool UKRInventoryComponent::CanMerge( int32 idx, const FInventoryItem& item ) const
{
	// The count is checked because the first round also accepts a slot that has the class but no
	// items. Such a slot has nothing to merge with.
	return mInventoryStacks[ idx ].NumItems > 0 && FItemDealer( *this ).GetRoomInRound( idx, item, FItemDealer::ERound::SameItem ) > 0;
}

int32 FItemDealer::GetRoomInRound( int32 idx, const FInventoryItem& item, ERound round ) const
{
	// A slot that has the class and a count of 0 belongs to the first round.
	const FInventoryStack& Stack = Inventory.mInventoryStacks[ idx ];
	// A state on either side rules out a match, even when the classes are equal.
	const bool HasSameItem = !item.HasState() && Stack.Item.IsOf( item.ItemClass.DebugAccessRawClassPtr() ) && !Stack.Item.HasState();
	if( round == ERound::SameItem )
	{
		// The filter is not asked here, since the class already lies in the slot.
		return HasSameItem ? Inventory.GetRoom( idx ) : 0;
	}
	// Slots that matched in the first round are left out, so no slot offers its room in both. Here
	// the item is new to the slot and has to pass its filter.
	return !HasSameItem && !Stack.HasItems() && Inventory.IsItemAllowed( item.ItemClass, idx ) ? Inventory.GetRoomWhenEmpty( idx, item ) : 0;
}

template<class GetRoomType, class AddType> int32 FItemDealer::HandOutItems( int32 num, GetRoomType getRoom, AddType add ) const
{
	// The order keeps stacks together. With a slot size of 100, slot 0 empty and slot 1 holding 70
	// of the item, adding 50 first puts 30 into slot 1 and then 20 into slot 0.
	for( const ERound Round : { ERound::SameItem, ERound::EmptySlots } )
	{
		// A num of 0 or less skips the slots and is returned as it came, so callers refuse
		// negative numbers beforehand.
		for( int32 Index = 0; num > 0 && Index < Inventory.mInventoryStacks.Num(); ++Index )
		{
			// An override of OnItemsAdded may change any slot, so each one is looked at anew.
			if( const int32 NumTaken = FMath::Min( getRoom( Index, Round ), num ); NumTaken > 0 )
			{
				num -= NumTaken;
				add( Index, NumTaken );
			}
		}
	}
	return num;
}

bool FItemDealer::IsEverySlotFull() const
{
	// One empty slot or one partial stack is enough for false. An inventory without slots counts
	// as full.
	for( int32 Index = 0; Index < Inventory.mInventoryStacks.Num(); ++Index )
	{
		if( !Inventory.mInventoryStacks[ Index ].HasItems() || Inventory.GetRoom( Index ) > 0 )
		{
			return false;
		}
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Adding

int32 UKRInventoryComponent::AddStack( const FInventoryStack& stack, bool allowPartialAdd )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Add failed cause %s doesn't have authority" ), *GetName() );
		return 0;
	}
	const TSubclassOf<UKRItemDescriptor> ItemClass = stack.Item.ItemClass.Get();
	if( !ItemClass )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Add failed cause InventoryItemClass was null, num %i, component '%s'" ), stack.NumItems, *GetName() );
		return 0;
	}
	// INDEX_NONE asks without naming a slot. Each empty slot's own filter is asked later, in
	// GetRoomInRound.
	if( !IsItemAllowed( ItemClass, INDEX_NONE ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Add failed cause item '%s' is not allowed, component '%s'" ), *ItemClass->GetName(), *GetName() );
		return 0;
	}
	// A count of 0 passes and ends with 0 items added.
	if( stack.NumItems < 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Add failed cause NumItems was '%i' for item '%s', component '%s'" ), stack.NumItems, *ItemClass->GetName(),
			*GetName() );
		return 0;
	}

	// The caller's stack may lie in a slot that changes now.
	const int32 NumToAdd = stack.NumItems;
	const FInventoryItem Item = stack.Item;
	const FItemDealer Dealer( *this );
	const int32 NumLeft = Dealer.HandOutItems(
		NumToAdd, [ & ]( int32 idx, FItemDealer::ERound round ) { return Dealer.GetRoomInRound( idx, Item, round ); },
		[ & ]( int32 idx, int32 num )
		{
			FInventoryStack& Slot = mInventoryStacks[ idx ];
			// Whatever class or state an empty slot still has is overwritten, and the count starts
			// from 0 before the items are added. A slot with items keeps its own item, which
			// GetRoomInRound has found to match.
			if( !Slot.HasItems() )
			{
				Slot.Item = Item;
				Slot.NumItems = 0;
			}
			Slot.NumItems += num;
			// Runs once for each slot that took items, so one call may notify several times. Slot
			// is not used after this, as an override may have changed the array.
			OnItemsAdded( idx, num, nullptr );
			CallWaitingInputs();
		} );

	// The flag decides only about the warning. What fits has been placed either way: 50 items with
	// room for 30 leave 30 in the slots and return 30.
	UE_CLOG( NumLeft > 0 && !allowPartialAdd, LogInventory, Warning,
		TEXT( "Add failed cause there whas not enough space for %ix %s in component '%s'. There are %i left over items." ), NumToAdd, *ItemClass->GetName(),
		*GetName(), NumLeft );
	return NumToAdd - NumLeft;
}

void UKRInventoryComponent::AddStacks( const TArray<FInventoryStack>& stacks )
{
	for( const FInventoryStack& Stack : stacks )
	{
		// The number added is not passed on. A stack that does not fit whole is logged, and the
		// next ones are still tried.
		AddStack( Stack, false );
	}
}

int32 UKRInventoryComponent::AddStackToIndex( int32 idx, const FInventoryStack& stack, bool allowPartialAdd, UKRInventoryComponent* sourceInventory )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed cause %s doesn't have authority" ), *GetPathName() );
		return 0;
	}
	if( !IsValidIndex( idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed cause invalid index (%i) passed, component '%s'" ), idx, *GetPathName() );
		return 0;
	}
	const UClass* const ItemClass = stack.Item.ItemClass;
	if( !ItemClass )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed cause InventoryItemClass was null, num %i, component '%s'" ), stack.NumItems, *GetPathName() );
		return 0;
	}
	// Unlike in AddStack, the question is about this very slot.
	if( !IsItemAllowed( stack.Item.ItemClass, idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed cause item '%s' is not allowed, component '%s'" ), *ItemClass->GetPathName(), *GetPathName() );
		return 0;
	}
	if( stack.NumItems < 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed cause NumItems was '%i' for item '%s', component '%s'" ), stack.NumItems,
			*ItemClass->GetPathName(), *GetPathName() );
		return 0;
	}

	const FInventoryStack& Slot = mInventoryStacks[ idx ];
	if( Slot.HasItems() )
	{
		// An item with a state needs a slot of its own, so a state in the slot or on the new item
		// refuses the merge, also for a partial add.
		if( Slot.Item.HasState() )
		{
			UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed cause item (%s) at index %i has a state and cannot stack, component '%s'" ),
				*GetPathNameSafe( Slot.Item.ItemClass ), idx, *GetPathName() );
			return 0;
		}
		if( stack.Item.HasState() )
		{
			UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed to stack item (%s) as it has a state, component '%s'" ), *ItemClass->GetPathName(),
				*GetPathName() );
			return 0;
		}
		if( Slot.Item.ItemClass.Get() != ItemClass )
		{
			UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed cause item (%s) is not the same as (%s), index %i, component '%s'" ),
				*ItemClass->GetPathName(), *GetPathNameSafe( Slot.Item.ItemClass ), idx, *GetPathName() );
			return 0;
		}
		// A partial add to a full slot of the same item passes this check and then adds 0.
		if( !allowPartialAdd && stack.NumItems > GetRoom( idx ) )
		{
			UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed to add (%s) cause not enough space at index %i, component '%s'" ),
				*ItemClass->GetPathName(), idx, *GetPathName() );
			return 0;
		}
	}
	else if( const int32 Room = GetRoomWhenEmpty( idx, stack.Item ); stack.NumItems > Room && ( !allowPartialAdd || Room == 0 ) )
	{
		// With a room of 100, 150 items are refused unless a partial add is allowed, which then
		// places 100. A room of 0 is refused in both cases.
		UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed to add (%s) cause not enough space at EMPTY index %i, component '%s', slotSize %i" ),
			*ItemClass->GetPathName(), idx, *GetPathName(), GetSlotSize( idx, stack.Item.ItemClass ) );
		return 0;
	}
	// Passing true is right for both modes: without a partial add the number has already been
	// found to fit, so the cap changes nothing.
	return UKRInventoryComponent::AddStackToIndex_Unsafe( idx, stack, true, sourceInventory );
}

int32 UKRInventoryComponent::AddStackToIndex_Unsafe( int32 idx, const FInventoryStack& stack, bool allowPartialAdd, UKRInventoryComponent* sourceInventory )
{
	// Authority, index, class and matching item are the caller's to check, as nothing is refused
	// here.
	FInventoryStack& Slot = mInventoryStacks[ idx ];
	int32 Num = stack.NumItems;
	if( Slot.HasItems() )
	{
		// Without a partial add a filled slot takes the whole number, even beyond its room. An
		// empty slot is capped in any case.
		Num = allowPartialAdd ? FMath::Min( GetRoom( idx ), Num ) : Num;
		Slot.NumItems += Num;
	}
	else
	{
		Num = FMath::Min( GetRoomWhenEmpty( idx, stack.Item ), Num );
		Slot.Item = stack.Item;
		Slot.NumItems = Num;
	}
	OnItemsAdded( idx, Num, sourceInventory );
	CallWaitingInputs();
	return Num;
}

void UKRInventoryComponent::SetStateOnIndex( int32 idx, const FKRDynamicStruct& state )
{
	if( !HasAuthority() || !IsValidIndex( idx ) || !mInventoryStacks[ idx ].HasItems() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "SetStateOnIndex failed cause there is no item to change at index %i, component '%s'" ), idx, *GetName() );
		return;
	}
	// Class and count stay as they are, so the contents are marked as changed and neither the add
	// nor the remove hook runs.
	mInventoryStacks[ idx ].Item.ItemState = state;
	MarkInventoryContentsDirty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Removing

void UKRInventoryComponent::RemoveFromIndex( int32 idx, int32 num, UKRInventoryComponent* targetInventory )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "RemoveFromIndex failed cause %s doesn't have authority" ), *GetName() );
		return;
	}
	if( !IsValidIndex( idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "RemoveFromIndex failed cause invalid index (%i) in component '%s'" ), idx, *GetName() );
		return;
	}
	FInventoryStack& Slot = mInventoryStacks[ idx ];
	if( !Slot.HasItems() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "RemoveFromIndex failed, cannot remove %i item(s) from an already empty index (%i), component '%s'" ), num, idx,
			*GetName() );
		return;
	}
	if( num < 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "RemoveFromIndex failed cause num was negative (%i), index %i, component '%s'" ), num, idx, *GetName() );
		return;
	}
	// Nothing is removed in part: asking for 5 from a stack of 3 leaves the 3. A num of 0 passes
	// and is reported to the hook as 0.
	if( num > Slot.NumItems )
	{
		UE_LOG( LogInventory, Warning,
			TEXT( "RemoveFromIndex failed cause trying to remove more items (%i) than available (%i) from index (%i) in component '%s'" ), num, Slot.NumItems,
			idx, *GetName() );
		return;
	}

	// Copied because EmptySlot may clear the slot before the hook is told which item went.
	const FInventoryItem Item = Slot.Item;
	Slot.NumItems -= num;
	if( Slot.NumItems == 0 )
	{
		// Comes before the hook, so that listeners find the slot in its new condition.
		EmptySlot( idx );
	}
	OnItemsRemoved( idx, num, Item, targetInventory );
}

void UKRInventoryComponent::RemoveAllFromIndex( int32 idx, UKRInventoryComponent* targetInventory )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "RemoveAllFromIndex failed cause %s doesn't have authority" ), *GetName() );
		return;
	}
	if( !IsValidIndex( idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "RemoveAllFromIndex failed cause invalid index (%i) in component '%s'" ), idx, *GetName() );
		return;
	}
	if( !mInventoryStacks[ idx ].HasItems() )
	{
		UE_LOG(
			LogInventory, Warning, TEXT( "RemoveAllFromIndex failed, cannot remove all from an already empty index (%i), component '%s'" ), idx, *GetName() );
		return;
	}
	TakeOut( idx, targetInventory );
}

int32 UKRInventoryComponent::TakeOut( int32 idx, UKRInventoryComponent* targetInventory )
{
	// Moved into a local so that item and count outlast EmptySlot and the hook, and the returned
	// number is the one taken here. Authority and index are left to the caller.
	const FInventoryStack Removed = MoveTemp( mInventoryStacks[ idx ] );
	EmptySlot( idx );
	OnItemsRemoved( idx, Removed.NumItems, Removed.Item, targetInventory );
	return Removed.NumItems;
}

void UKRInventoryComponent::Remove( TSubclassOf<UKRItemDescriptor> itemClass, int32 num )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Remove failed cause %s doesn't have authority" ), *GetName() );
		return;
	}
	if( !itemClass )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Remove failed, cannot remove null from %s" ), *GetName() );
		return;
	}
	if( num < 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Remove failed cause num was negative (%i), component '%s'" ), num, *GetName() );
		return;
	}

	const UClass* const ItemClass = itemClass;
	int32 NumLeft = num;
	// Goes from the last slot to the first. With 50 in slot 0 and 30 in slot 2, removing 40
	// empties slot 2 and leaves 40 in slot 0.
	for( int32 Index = mInventoryStacks.Num() - 1; Index >= 0; --Index )
	{
		// The index is checked again on each pass because a hook may have shrunk the array.
		if( !mInventoryStacks.IsValidIndex( Index ) || !mInventoryStacks[ Index ].Item.IsOf( ItemClass ) )
		{
			continue;
		}
		FInventoryStack& Slot = mInventoryStacks[ Index ];
		// A stack of just the number left does not enter here but is taken out whole, so its slot
		// is emptied properly.
		if( NumLeft < Slot.NumItems )
		{
			Slot.NumItems -= NumLeft;
			const FInventoryItem Item = Slot.Item;
			OnItemsRemoved( Index, NumLeft, Item, nullptr );
			return;
		}
		NumLeft -= TakeOut( Index, nullptr );
	}
	// What was found stays removed. With 30 available and 40 asked for, NumLeft is 10 and the
	// message gives 40 and 30.
	UE_CLOG( NumLeft > 0, LogInventory, Warning, TEXT( "Trying to remove more items (%i) than available (%i) from component '%s'. " ), num, num - NumLeft,
		*GetName() );
}

void UKRInventoryComponent::Empty()
{
	// The number of slots is read on each pass, as the hook called by TakeOut may change it.
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		if( mInventoryStacks[ Index ].HasItems() )
		{
			TakeOut( Index, nullptr );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Whether there is enough

int32 UKRInventoryComponent::GetNumItems( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	const UClass* const Class = itemClass;
	int32 Num = 0;
	for( const FInventoryStack& Stack : mInventoryStacks )
	{
		// A null class counts the items of all slots. Items with a state are counted too.
		Num += !Class || Stack.Item.IsOf( Class ) ? Stack.NumItems : 0;
	}
	return Num;
}

bool UKRInventoryComponent::HasEnoughSpaceForStack( const FInventoryStack& stack ) const
{
	const FItemDealer Dealer( *this );
	// A full inventory answers false without walking the rounds, even for a count of 0.
	if( !IsItemAllowed( stack.Item.ItemClass, INDEX_NONE ) || stack.NumItems < 0 || Dealer.IsEverySlotFull() )
	{
		return false;
	}
	const auto GetRoomFor = [ & ]( int32 idx, FItemDealer::ERound round ) { return Dealer.GetRoomInRound( idx, stack.Item, round ); };
	// The add callback can do nothing because each slot offers room in one round at most, and
	// filling one does not change the room of another.
	return Dealer.HandOutItems( stack.NumItems, GetRoomFor, []( int32, int32 ) {} ) == 0;
}

bool FItemDealer::PlanToAdd( const FInventoryStack& stack, TArrayView<FPlannedSlot> slots ) const
{
	// Several stacks compete for the same room, so each one is entered in the plan. With one empty
	// slot of size 100, two stacks of 60 fit singly, but the first leaves a room of 40 and the
	// second fails.
	const bool HasState = stack.Item.HasState();
	const auto GetRoomFor = [ & ]( int32 idx, ERound round )
	{
		const FPlannedSlot& Slot = slots[ idx ];
		if( round == ERound::SameItem )
		{
			// The slot's own state needs no check, as its Room is then 0.
			return !HasState && Slot.ItemClass == stack.Item.ItemClass ? Slot.Room : 0;
		}
		return !Slot.ItemClass && Inventory.IsItemAllowed( stack.Item.ItemClass, idx ) ? Inventory.GetRoomWhenEmpty( idx, stack.Item ) : 0;
	};
	const auto Add = [ & ]( int32 idx, int32 num )
	{
		FPlannedSlot& Slot = slots[ idx ];
		// Read before the slot is overwritten: an empty slot has no planned room yet, so it is
		// asked for here.
		const int32 Room = Slot.ItemClass ? Slot.Room : Inventory.GetRoomWhenEmpty( idx, stack.Item );
		// A room of 0 beside a state keeps later stacks away. Otherwise the rest stays open, such
		// as 100 - 60 = 40.
		Slot = { stack.Item.ItemClass, HasState ? 0 : Room - num };
	};
	// The plan keeps what was placed even when the stack does not fit whole, so it is of no
	// further use after false.
	return HandOutItems( stack.NumItems, GetRoomFor, Add ) == 0;
}

bool UKRInventoryComponent::HasEnoughSpaceForStacks( const TArray<FInventoryStack>& stacks ) const
{
	// A single stack competes with no other, so no plan is needed.
	if( stacks.Num() == 1 )
	{
		return HasEnoughSpaceForStack( stacks[ 0 ] );
	}
	// All stacks are checked first, since PlanToAdd does not refuse negative counts.
	for( const FInventoryStack& Stack : stacks )
	{
		if( !IsItemAllowed( Stack.Item.ItemClass, INDEX_NONE ) || Stack.NumItems < 0 )
		{
			return false;
		}
	}
	const FItemDealer Dealer( *this );
	if( Dealer.IsEverySlotFull() )
	{
		return false;
	}

	TArray<FItemDealer::FPlannedSlot, TInlineAllocator<64>> Slots;
	Slots.Reserve( mInventoryStacks.Num() );
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		const FInventoryStack& Stack = mInventoryStacks[ Index ];
		// A null class marks the slot as open to the second round, where its room is asked for
		// with the item at hand.
		Slots.Add( Stack.HasItems() ? FItemDealer::FPlannedSlot{ Stack.Item.ItemClass, Stack.Item.HasState() ? 0 : GetRoom( Index ) }
									: FItemDealer::FPlannedSlot{ nullptr, 0 } );
	}
	// The stacks are planned in the order given, which is also the order in which AddStacks adds
	// them.
	for( const FInventoryStack& Stack : stacks )
	{
		if( !Dealer.PlanToAdd( Stack, Slots ) )
		{
			return false;
		}
	}
	return true;
}
