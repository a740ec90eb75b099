/*
 * Answers questions about the slots and splits stacks. The searches walk the slots from the front
 * and give INDEX_NONE when nothing is found. Only SplitStackAtIdx changes anything, and it does so
 * through RemoveFromIndex and AddStackToIndex, whose checks and hooks therefore apply.
 */
#include "Inventory/KRInventoryComponent.h"

#include "Algo/StableSort.h"
#include "KRLogCategories.h"

bool UKRInventoryComponent::GetStackFromIndex( int32 idx, FInventoryStack& out_stack ) const
{
	const bool IsValid = IsValidIndex( idx );
	// An invalid index resets the output, so the caller does not go on with an older stack.
	out_stack = IsValid ? mInventoryStacks[ idx ] : FInventoryStack();
	return IsValid;
}

void UKRInventoryComponent::GetInventoryStacks( TArray<FInventoryStack>& out_stacks, bool getEmptyStacks ) const
{
	for( const FInventoryStack& Stack : mInventoryStacks )
	{
		if( getEmptyStacks || Stack.HasItems() )
		{
			// Stacks are appended, and what the array already holds stays.
			out_stacks.Add( Stack );
		}
	}
}

bool UKRInventoryComponent::IsIndexEmpty( int32 idx ) const
{
	if( !IsValidIndex( idx ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "IsIndexEmpty failed cause invalid index (%i) passed, component '%s'" ), idx, *GetName() );
		// False here does not mean that the slot is filled.
		return false;
	}
	return !mInventoryStacks[ idx ].HasItems();
}

bool UKRInventoryComponent::IsEmpty() const { return GetFirstIndexWithItem( 0 ) == INDEX_NONE; }

int32 UKRInventoryComponent::FindEmptyIndex() const
{
	return mInventoryStacks.IndexOfByPredicate( []( const FInventoryStack& stack ) { return !stack.HasItems(); } );
}

int32 UKRInventoryComponent::GetFirstIndexWithItem( int32 startIndex ) const
{
	// A start index outside the array, negative ones included, ends the search at once.
	for( int32 Index = startIndex; mInventoryStacks.IsValidIndex( Index ); ++Index )
	{
		if( mInventoryStacks[ Index ].HasItems() )
		{
			return Index;
		}
	}
	return INDEX_NONE;
}

int32 UKRInventoryComponent::FindFirstIndexWithItemType( TSubclassOf<UKRItemDescriptor> itemClass, int32 startIndex ) const
{
	const UClass* const Class = itemClass;
	for( int32 Index = startIndex; mInventoryStacks.IsValidIndex( Index ); ++Index )
	{
		// Compares the exact class, so subclasses are not found, and the count plays no part. A
		// null class finds the first slot without one.
		if( mInventoryStacks[ Index ].Item.ItemClass.Get() == Class )
		{
			return Index;
		}
	}
	return INDEX_NONE;
}

int32 UKRInventoryComponent::GetFullestStackIndex() const
{
	int32 Fullest = INDEX_NONE;
	float HighestFill = 0.f;
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		const FInventoryStack& Stack = mInventoryStacks[ Index ];
		if( !Stack.HasItems() )
		{
			continue;
		}
		const int32 SlotSize = GetSlotSizeForItem( Index, nullptr, &Stack.Item );
		// A size of 0 counts as full, which also avoids dividing by it. Otherwise 30 of 100 gives
		// 0.3 and loses to 10 of 20 with 0.5.
		const float Fill = SlotSize > 0 ? float( Stack.NumItems ) / float( SlotSize ) : 1.f;
		if( Fill >= 1.f )
		{
			// Nothing can beat a full stack, so the first one ends the search.
			return Index;
		}
		if( Fill > HighestFill )
		{
			HighestFill = Fill;
			Fullest = Index;
		}
	}
	return Fullest;
}

TArray<int32> UKRInventoryComponent::GetRelevantStackIndexes(
	const TArray<TSubclassOf<UKRItemDescriptor>>& relevantClasses, int32 stackLimit, bool sortResult ) const
{
	TArray<TArray<int32>> Groups;
	int32 Num = 0;
	for( const TSubclassOf<UKRItemDescriptor>& RelevantClass : relevantClasses )
	{
		TArray<int32>& Group = Groups.AddDefaulted_GetRef();
		for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
		{
			const FInventoryStack& Stack = mInventoryStacks[ Index ];
			// Subclasses count as well, so related classes may put one slot into several groups.
			if( RelevantClass && Stack.HasItems() && Stack.Item.ItemClass->IsChildOf( RelevantClass ) )
			{
				Group.Add( Index );
			}
		}
		if( sortResult )
		{
			// The smallest stacks come first, so the Pop below gives up the largest. Unsorted
			// groups lose their last slot.
			Algo::StableSortBy( Group, [ this ]( int32 index ) { return mInventoryStacks[ index ].NumItems; } );
		}
		Num += Group.Num();
	}

	// Whichever kind has the most stacks gives the next one up.
	for( ; stackLimit >= 0 && Num > stackLimit; --Num )
	{
		// With groups of 5 and 2 and a limit of 4, the first shrinks to 2. This also reorders the
		// groups, and the result follows that order.
		Algo::StableSort( Groups, []( const TArray<int32>& a, const TArray<int32>& b ) { return a.Num() > b.Num(); } );
		Groups[ 0 ].Pop();
	}

	TArray<int32> Result;
	for( const TArray<int32>& Group : Groups )
	{
		for( const int32 Index : Group )
		{
			// A slot found through several classes is listed once, though it counted several times
			// towards the limit.
			Result.AddUnique( Index );
		}
	}
	return Result;
}

// ---------------------------------------------------------------------------------------------------------------------
// Splitting

bool UKRInventoryComponent::CanSplitStackAtIdx( int32 idx ) const
{
	if( !IsValidIndex( idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "CanSplitStackAtIdx failed cause invalid index (%i) passed, component '%s'" ), idx, *GetName() );
		return false;
	}
	const FInventoryStack& Stack = mInventoryStacks[ idx ];
	if( !Stack.HasItems() || Stack.NumItems < 2 )
	{
		return false;
	}
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		// Room for the whole stack is asked for because the number to move is not known yet. Any
		// number SplitStackAtIdx accepts is smaller and fits too.
		if( !mInventoryStacks[ Index ].HasItems() && IsItemAllowed( Stack.Item.ItemClass, Index ) && GetRoomWhenEmpty( Index, Stack.Item ) >= Stack.NumItems )
		{
			return true;
		}
	}
	return false;
}

void UKRInventoryComponent::SplitStackAtIdx( int32 idx, int32 numItemsToMove )
{
	if( !IsValidIndex( idx ) )
	{
		UE_LOG( LogInventory, Warning, TEXT( "SplitStackAtIdx failed cause invalid index (%i) passed, component '%s'" ), idx, *GetName() );
		return;
	}
	if( numItemsToMove < 1 )
	{
		UE_LOG( LogInventory, Warning, TEXT( "SplitStackAtIdx failed cause numItemsToMove was (%i), component '%s'" ), numItemsToMove, *GetName() );
		return;
	}
	const FInventoryStack& Stack = mInventoryStacks[ idx ];
	// At least one item has to stay behind: 10 items allow moves of 1 to 9.
	if( !Stack.HasItems() || Stack.NumItems <= numItemsToMove )
	{
		return;
	}
	// Built before the removal, because Stack refers to the slot that is about to change.
	const FInventoryStack Moved( numItemsToMove, Stack.Item.ItemClass );
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		// A slot that satisfies CanSplitStackAtIdx passes here too: with 10 items and a room of
		// 10, up to 9 can move.
		if( !mInventoryStacks[ Index ].HasItems() && IsItemAllowed( Moved.Item.ItemClass, Index ) && GetRoomWhenEmpty( Index, Stack.Item ) > numItemsToMove )
		{
			// Both calls check authority themselves, so without it neither changes a slot.
			RemoveFromIndex( idx, numItemsToMove, nullptr );
			AddStackToIndex( Index, Moved, false, nullptr );
			return;
		}
	}
}
