/*
 * Puts inventory stacks into a fixed order: filled slots before empty ones, then by category,
 * equipment first, name and class path, with larger stacks first within one class. The index
 * version builds a key for each stack, sorts the keys and writes the indexes back. The other
 * version runs it over all positions and then moves the stacks to match.
 */
#include "Inventory/KRStackOrder.h"

#include "Algo/StableSort.h"
#include "Resources/KRCategory.h"
#include "Resources/KREquipmentDescriptor.h"

namespace
{
	/** What the order looks at, worked out once for each stack. */
	struct FSortKey
	{
		explicit FSortKey( const FInventoryStack& stack )
			: NumItems( stack.NumItems )
			, ItemClass( stack.HasItems() ? stack.Item.ItemClass.Get() : nullptr )
		{
			// The texts of an empty slot stay blank, as ComesBefore decides such cases without
			// them.
			if( !ItemClass )
			{
				return;
			}
			const TSubclassOf<UKRCategory> CategoryClass = UKRItemDescriptor::GetCategory( stack.Item.ItemClass );
			Category = CategoryClass ? UKRCategory::GetCategoryName( CategoryClass ).ToString() : FString();
			Name = UKRItemDescriptor::GetItemName( stack.Item.ItemClass ).ToString();
			IsEquipment = ItemClass->IsChildOf( UKREquipmentDescriptor::StaticClass() );
		}

		int32 NumItems;
		const UClass* ItemClass; // null for an empty slot
		FString Category;
		FString Name;
		bool IsEquipment = false;
	};

	/** By lower-cased code units; what differs only in case by its exact text. */
	int32 CompareTexts( const FString& a, const FString& b )
	{
		// "iron" and "Iron" tie here and are told apart by the exact text, so 0 means identical
		// texts.
		const int32 Order = a.ToLower().Compare( b.ToLower(), ESearchCase::CaseSensitive );
		return Order != 0 ? Order : a.Compare( b, ESearchCase::CaseSensitive );
	}

	bool ComesBefore( const FSortKey& a, const FSortKey& b )
	{
		// Two empty slots yield false both ways, which makes them equal.
		if( !a.ItemClass || !b.ItemClass )
		{
			return a.ItemClass && !b.ItemClass;
		}
		if( a.ItemClass == b.ItemClass )
		{
			// Equal amounts are a tie, which the stable sort leaves in the given order.
			return a.NumItems > b.NumItems;
		}
		if( const int32 Order = CompareTexts( a.Category, b.Category ) )
		{
			return Order < 0;
		}
		if( a.IsEquipment != b.IsEquipment )
		{
			return a.IsEquipment;
		}
		if( const int32 Order = CompareTexts( a.Name, b.Name ) )
		{
			return Order < 0;
		}
		// Two kinds of the same name stay apart.
		return a.ItemClass->GetPathName().Compare( b.ItemClass->GetPathName(), ESearchCase::CaseSensitive ) < 0;
	}
}

void FKRStackOrder::Sort( TArray<int32>& indexes, TFunctionRef<const FInventoryStack&( int32 )> getStack )
{
	struct FEntry
	{
		FSortKey Key;
		int32 Index;
	};
	TArray<FEntry> Entries;
	Entries.Reserve( indexes.Num() );
	for( const int32 Index : indexes )
	{
		Entries.Add( { FSortKey( getStack( Index ) ), Index } );
	}
	Algo::StableSort( Entries, []( const FEntry& a, const FEntry& b ) { return ComesBefore( a.Key, b.Key ); } );
	for( int32 Place = 0; Place < Entries.Num(); ++Place )
	{
		// Overwriting is harmless now, because every index has been read into an entry.
		indexes[ Place ] = Entries[ Place ].Index;
	}
}

void FKRStackOrder::Sort( TArray<FInventoryStack>& stacks )
{
	TArray<int32> Order;
	for( int32 Index = 0; Index < stacks.Num(); ++Index )
	{
		Order.Add( Index );
	}
	Sort( Order, [ &stacks ]( int32 index ) -> const FInventoryStack& { return stacks[ index ]; } );
	TArray<FInventoryStack> Sorted;
	Sorted.Reserve( stacks.Num() );
	for( const int32 Index : Order )
	{
		// Each index occurs once in Order, so no stack is moved twice.
		Sorted.Add( MoveTemp( stacks[ Index ] ) );
	}
	stacks = MoveTemp( Sorted );
}
