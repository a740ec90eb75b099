/*
 * Sorts an inventory on the authority, where a client's call arrives through the server function.
 * SortInventory first merges partial stacks, then has FindSortedOrder work out which slot's
 * content goes where, and ReorderSlots carries that out. Merging has to come first because the
 * order is worked out from the merged slots. A record of the earlier contents limits the slot
 * updates to slots that differ in the end.
 */
#include "Inventory/KRInventoryComponent.h"

#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRStackOrder.h"
#include "KRLogCategories.h"

bool UKRInventoryComponent::Server_SortInventory_Validate() { return true; }

void UKRInventoryComponent::Server_SortInventory_Implementation() { SortInventory(); }

void UKRInventoryComponent::SortInventory()
{
	if( !HasAuthority() )
	{
		if( GetOwner() )
		{
			// A component reaches the server through its owner, so without one nothing is sent.
			Server_SortInventory();
		}
		return;
	}
	if( !mCanBeRearrange )
	{
		return;
	}
	if( mIsLocked )
	{
		UE_LOG( LogInventory, Warning, TEXT( "SortInventory failed cause IsLocked was true, component '%s'" ), *GetName() );
		return;
	}

	struct FContent
	{
		UClass* ItemClass;
		int32 NumItems;
	};
	const auto GetContent = []( const FInventoryStack& stack ) { return FContent{ stack.Item.ItemClass, stack.NumItems }; };
	// Taken before the slots change in place. Class and count are enough to see what listeners
	// must be told.
	TArray<FContent> Before;
	Before.Reserve( mInventoryStacks.Num() );
	for( const FInventoryStack& Stack : mInventoryStacks )
	{
		Before.Add( GetContent( Stack ) );
	}

	// FindSortedOrder reads both rule arrays by slot index, so they have to match the number of
	// slots.
	ResizeSlotRules();
	MergeStacks();
	ReorderSlots( FindSortedOrder() );

	// The smaller number keeps both arrays in range should a hook have resized the inventory. The
	// delegate is checked on each pass because a listener may unbind.
	for( int32 Index = 0; OnSlotUpdatedDelegate.IsBound() && Index < FMath::Min( Before.Num(), mInventoryStacks.Num() ); ++Index )
	{
		const FContent Now = GetContent( mInventoryStacks[ Index ] );
		if( Now.ItemClass != Before[ Index ].ItemClass || Now.NumItems != Before[ Index ].NumItems )
		{
			OnSlotUpdatedDelegate.Broadcast( Index );
		}
	}
	MarkInventoryContentsDirty();
	CallWaitingInputs();
}

void UKRInventoryComponent::ReorderSlots( const TArray<int32>& sources )
{
	bool HasMoved = false;
	for( int32 Index = 0; Index < sources.Num(); ++Index )
	{
		// Each entry names the slot whose content comes here: { 2, 0, 1 } puts the content of slot
		// 2 into slot 0. An empty list moves nothing.
		HasMoved |= sources[ Index ] != Index;
	}
	if( !HasMoved )
	{
		return;
	}
	TArray<FInventoryStack> OldStacks = MoveTemp( mInventoryStacks );
	TArray<UClass*> OldClasses;
	for( const FInventoryStack& Stack : OldStacks )
	{
		// Noted now, because the stacks are moved out below while the old class of each slot is
		// still needed.
		OldClasses.Add( Stack.Item.ItemClass );
	}
	mInventoryStacks.Reset( sources.Num() );
	for( const int32 Source : sources )
	{
		// Each source may appear only once, as its stack is moved out here.
		mInventoryStacks.Add( MoveTemp( OldStacks[ Source ] ) );
	}
	for( int32 Index = 0; Index < sources.Num(); ++Index )
	{
		if( sources[ Index ] != Index )
		{
			// Runs after all stacks have arrived, so the slot already has its new content when the
			// old class is passed.
			RefreshRadioactivity( Index, OldClasses[ Index ] );
		}
	}
	OnSlotsReordered( sources );
}

void UKRInventoryComponent::MergeStacks()
{
	TMap<UClass*, int32> PartialStacks; // of each kind, the slot that is being filled
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		// Items with a state stay alone.
		if( !mInventoryStacks[ Index ].HasItems() || mInventoryStacks[ Index ].Item.HasState() )
		{
			continue;
		}
		UClass* const ItemClass = mInventoryStacks[ Index ].Item.ItemClass;
		if( const int32* const Partial = PartialStacks.Find( ItemClass ) )
		{
			const int32 Target = *Partial;
			UKRInventoryLibrary::MoveInventoryItem( this, Index, this, Target );
			// A target that takes no more gives up its place, so that another slot of this kind
			// can follow.
			if( !CanMerge( Target, FInventoryItem( ItemClass ) ) )
			{
				PartialStacks.Remove( ItemClass );
			}
		}
		// A rest left by the move makes this slot the next to be filled: 70 and 50 with a size of
		// 100 would become 100 and 20, and the 20 go on collecting. A slot emptied by the move
		// fails CanMerge.
		if( !PartialStacks.Contains( ItemClass ) && CanMerge( Index, FInventoryItem( ItemClass ) ) )
		{
			PartialStacks.Add( ItemClass, Index );
		}
	}
}

TArray<int32> UKRInventoryComponent::FindSortedOrder() const
{
	// What a slot holds goes only to slots with the same rules, or it might not fit there.
	TMap<TPair<int32, UClass*>, TArray<int32>> PlacesByRules;
	for( int32 Index = 0; Index < mInventoryStacks.Num(); ++Index )
	{
		// Slots share a group only when both size and allowed class are equal.
		PlacesByRules.FindOrAdd( { mArbitrarySlotSizes[ Index ], mAllowedItemDescriptors[ Index ].Get() } ).Add( Index );
	}
	TArray<int32> Sources;
	// The zeros are all overwritten, since every slot belongs to exactly one group.
	Sources.SetNumZeroed( mInventoryStacks.Num() );
	for( const TPair<TPair<int32, UClass*>, TArray<int32>>& Pair : PlacesByRules )
	{
		const TArray<int32>& Places = Pair.Value;
		TArray<int32> Sorted = Places;
		FKRStackOrder::Sort( Sorted, [ this ]( int32 index ) -> const FInventoryStack& { return mInventoryStacks[ index ]; } );
		for( int32 Place = 0; Place < Places.Num(); ++Place )
		{
			// The owner's filters may tell slots apart: nothing goes where it may not be.
			const FInventoryStack& Stack = mInventoryStacks[ Sorted[ Place ] ];
			if( Sorted[ Place ] != Places[ Place ] && Stack.HasItems() && !IsItemAllowed( Stack.Item.ItemClass, Places[ Place ] ) )
			{
				// An empty order makes ReorderSlots leave all slots where they are. The merging
				// done before remains.
				return {};
			}
			// With places 1 and 4 sorted as 4 and 1, slot 1 receives from 4 and slot 4 from 1.
			Sources[ Places[ Place ] ] = Sorted[ Place ];
		}
	}
	return Sources;
}
