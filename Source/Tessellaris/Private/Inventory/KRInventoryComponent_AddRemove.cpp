#include "Inventory/KRInventoryComponent.h"

#include "KRLogCategories.h"

// ---------------------------------------------------------------------------------------------------------------------
// Room

int32 UKRInventoryComponent::GetRoom( int32 idx ) const
{
	const FInventoryStack& Stack = mInventoryStacks[ idx ];
	return FMath::Max( GetSlotSizeForItem( idx, nullptr, &Stack.Item ) - Stack.NumItems, 0 );
}

bool UKRInventoryComponent::CanMerge( int32 idx, const FInventoryItem& item ) const
{
	const FInventoryStack& Stack = mInventoryStacks[ idx ];
	return Stack.NumItems > 0 && Stack.Item.IsOf( item.ItemClass.DebugAccessRawClassPtr() ) && !Stack.Item.HasState() && GetRoom( idx ) > 0;
}

bool UKRInventoryComponent::IsEverySlotFull() const
{
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		if( !mInventoryStacks[ Index ].HasItems() || GetRoom( Index ) > 0 )
		{
			return false;
		}
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Adding. An override of OnItemsAdded may change any slot: the loops look at each one anew.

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
	if( !IsItemAllowed( ItemClass, INDEX_NONE ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Add failed cause item '%s' is not allowed, component '%s'" ), *ItemClass->GetName(), *GetName() );
		return 0;
	}
	if( stack.NumItems < 0 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "Add failed cause NumItems was '%i' for item '%s', component '%s'" ), stack.NumItems, *ItemClass->GetName(),
			*GetName() );
		return 0;
	}

	// The caller's stack may lie in a slot that changes now.
	const int32 NumToAdd = stack.NumItems;
	const FInventoryItem Item = stack.Item;
	int32 NumLeft = NumToAdd;
	if( !Item.HasState() )
	{
		for( int32 Index = 0; NumLeft > 0 && Index < mInventoryStacks.Num(); ++Index )
		{
			// A slot that has the class and a count of 0 is filled in this pass too.
			const FInventoryItem& SlotItem = mInventoryStacks[ Index ].Item;
			if( SlotItem.IsOf( ItemClass ) && !SlotItem.HasState() && GetRoom( Index ) > 0 )
			{
				const int32 Num = FMath::Min( GetRoom( Index ), NumLeft );
				NumLeft -= Num;
				mInventoryStacks[ Index ].NumItems += Num;
				OnItemsAdded( Index, Num, nullptr );
			}
		}
	}
	for( int32 Index = 0; NumLeft > 0 && Index < mInventoryStacks.Num(); ++Index )
	{
		if( mInventoryStacks[ Index ].HasItems() || !IsItemAllowed( ItemClass, Index ) )
		{
			continue;
		}
		const int32 Num = FMath::Min( GetRoomWhenEmpty( Index, Item ), NumLeft );
		if( Num > 0 )
		{
			NumLeft -= Num;
			mInventoryStacks[ Index ].NumItems = Num;
			mInventoryStacks[ Index ].Item = Item;
			OnItemsAdded( Index, Num, nullptr );
		}
	}

	UE_CLOG( NumLeft > 0 && !allowPartialAdd, LogInventory, Warning,
		TEXT( "Add failed cause there whas not enough space for %ix %s in component '%s'. There are %i left over items." ), NumToAdd, *ItemClass->GetName(),
		*GetName(), NumLeft );
	return NumToAdd - NumLeft;
}

void UKRInventoryComponent::AddStacks( const TArray<FInventoryStack>& stacks )
{
	for( const FInventoryStack& Stack : stacks )
	{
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
		if( !allowPartialAdd && stack.NumItems > GetRoom( idx ) )
		{
			UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed to add (%s) cause not enough space at index %i, component '%s'" ),
				*ItemClass->GetPathName(), idx, *GetPathName() );
			return 0;
		}
	}
	else if( const int32 Room = GetRoomWhenEmpty( idx, stack.Item ); stack.NumItems > Room && ( !allowPartialAdd || Room == 0 ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "AddToIndex failed to add (%s) cause not enough space at EMPTY index %i, component '%s', slotSize %i" ),
			*ItemClass->GetPathName(), idx, *GetPathName(), GetSlotSize( idx, stack.Item.ItemClass ) );
		return 0;
	}
	return UKRInventoryComponent::AddStackToIndex_Unsafe( idx, stack, true, sourceInventory );
}

int32 UKRInventoryComponent::AddStackToIndex_Unsafe( int32 idx, const FInventoryStack& stack, bool allowPartialAdd, UKRInventoryComponent* sourceInventory )
{
	FInventoryStack& Slot = mInventoryStacks[ idx ];
	int32 Num = stack.NumItems;
	if( Slot.HasItems() )
	{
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
	return Num;
}

void UKRInventoryComponent::SetStateOnIndex( int32 idx, const FKRDynamicStruct& state )
{
	if( !HasAuthority() || !IsValidIndex( idx ) || !mInventoryStacks[ idx ].HasItems() )
	{
		UE_LOG( LogInventory, Warning, TEXT( "SetStateOnIndex failed cause there is no item to change at index %i, component '%s'" ), idx, *GetName() );
		return;
	}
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
	if( num > Slot.NumItems )
	{
		UE_LOG( LogInventory, Warning,
			TEXT( "RemoveFromIndex failed cause trying to remove more items (%i) than available (%i) from index (%i) in component '%s'" ), num, Slot.NumItems,
			idx, *GetName() );
		return;
	}

	const FInventoryItem Item = Slot.Item;
	Slot.NumItems -= num;
	if( Slot.NumItems == 0 )
	{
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
	for( int32 Index = mInventoryStacks.Num() - 1; Index >= 0; --Index )
	{
		if( !mInventoryStacks.IsValidIndex( Index ) || !mInventoryStacks[ Index ].Item.IsOf( ItemClass ) )
		{
			continue;
		}
		FInventoryStack& Slot = mInventoryStacks[ Index ];
		if( NumLeft < Slot.NumItems )
		{
			Slot.NumItems -= NumLeft;
			const FInventoryItem Item = Slot.Item;
			OnItemsRemoved( Index, NumLeft, Item, nullptr );
			return;
		}
		NumLeft -= TakeOut( Index, nullptr );
	}
	UE_CLOG( NumLeft > 0, LogInventory, Warning, TEXT( "Trying to remove more items (%i) than available (%i) from component '%s'. " ), num, num - NumLeft,
		*GetName() );
}

void UKRInventoryComponent::Empty()
{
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
		Num += !Class || Stack.Item.IsOf( Class ) ? Stack.NumItems : 0;
	}
	return Num;
}

bool UKRInventoryComponent::HasEnoughSpaceForStack( const FInventoryStack& stack ) const
{
	if( !IsItemAllowed( stack.Item.ItemClass, INDEX_NONE ) || stack.NumItems < 0 || IsEverySlotFull() )
	{
		return false;
	}
	int64 NumLeft = stack.NumItems;
	for( int32 Index = 0; NumLeft > 0 && Index < mInventoryStacks.Num(); ++Index )
	{
		if( !stack.Item.HasState() && CanMerge( Index, stack.Item ) )
		{
			NumLeft -= GetRoom( Index );
		}
		else if( !mInventoryStacks[ Index ].HasItems() && IsItemAllowed( stack.Item.ItemClass, Index ) )
		{
			NumLeft -= GetRoomWhenEmpty( Index, stack.Item );
		}
	}
	return NumLeft <= 0;
}

struct UKRInventoryComponent::FPlannedSlot
{
	const UClass* ItemClass; // null when it is empty
	int32 Room; // for more of the same; none beside an item with a state
};

bool UKRInventoryComponent::PlanToAdd( const FInventoryStack& stack, TArrayView<FPlannedSlot> slots ) const
{
	const bool HasState = stack.Item.HasState();
	int32 NumLeft = stack.NumItems;
	for( int32 Index = 0; !HasState && NumLeft > 0 && Index < slots.Num(); ++Index )
	{
		if( slots[ Index ].ItemClass == stack.Item.ItemClass )
		{
			const int32 Num = FMath::Min( slots[ Index ].Room, NumLeft );
			slots[ Index ].Room -= Num;
			NumLeft -= Num;
		}
	}
	for( int32 Index = 0; NumLeft > 0 && Index < slots.Num(); ++Index )
	{
		if( slots[ Index ].ItemClass || !IsItemAllowed( stack.Item.ItemClass, Index ) )
		{
			continue;
		}
		const int32 Room = GetRoomWhenEmpty( Index, stack.Item );
		const int32 Num = FMath::Min( Room, NumLeft );
		if( Num > 0 )
		{
			slots[ Index ] = { stack.Item.ItemClass, HasState ? 0 : Room - Num };
			NumLeft -= Num;
		}
	}
	return NumLeft <= 0;
}

bool UKRInventoryComponent::HasEnoughSpaceForStacks( const TArray<FInventoryStack>& stacks ) const
{
	if( stacks.Num() == 1 )
	{
		return HasEnoughSpaceForStack( stacks[ 0 ] );
	}
	for( const FInventoryStack& Stack : stacks )
	{
		if( !IsItemAllowed( Stack.Item.ItemClass, INDEX_NONE ) || Stack.NumItems < 0 )
		{
			return false;
		}
	}
	if( IsEverySlotFull() )
	{
		return false;
	}

	TArray<FPlannedSlot, TInlineAllocator<64>> Slots;
	Slots.Reserve( mInventoryStacks.Num() );
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		const FInventoryStack& Stack = mInventoryStacks[ Index ];
		Slots.Add( Stack.HasItems() ? FPlannedSlot{ Stack.Item.ItemClass, Stack.Item.HasState() ? 0 : GetRoom( Index ) } : FPlannedSlot{ nullptr, 0 } );
	}
	for( const FInventoryStack& Stack : stacks )
	{
		if( !PlanToAdd( Stack, Slots ) )
		{
			return false;
		}
	}
	return true;
}
