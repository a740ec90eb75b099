// The library's functions on items, stacks and amounts that are in no inventory.

#include "Inventory/KRInventoryLibrary.h"

#include "Buildables/KRBuildableFactory.h"
#include "KRLogCategories.h"
#include "Resources/KRFluidForm.h"

void UKRInventoryLibrary::BreakInventoryItem( const FInventoryItem& item, TSubclassOf<UKRItemDescriptor>& out_itemClass, FKRDynamicStruct& out_itemState )
{
	out_itemClass = item.ItemClass;
	out_itemState = item.ItemState;
}

// The item and the count must agree: a valid item needs a positive count, and a missing item must
// not have one. Five of nothing or zero of a valid item gives a warning and an empty stack, while
// zero of nothing passes silently.
FInventoryStack UKRInventoryLibrary::MakeInventoryStack( int32 numItems, FInventoryItem item )
{
	if( item.IsValid() != ( numItems > 0 ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "MakeInventoryStack failed, you cannot create a stack with %i %s. Returning an empty stack." ), numItems,
			item.IsValid() ? TEXT( "items" ) : TEXT( "nullptrs" ) );
		return FInventoryStack();
	}
	FInventoryStack Stack( item );
	Stack.NumItems = numItems;
	return Stack;
}

void UKRInventoryLibrary::BreakInventoryStack( const FInventoryStack& stack, int32& out_numItems, FInventoryItem& out_item )
{
	out_numItems = stack.NumItems;
	out_item = stack.Item;
}

// ---------------------------------------------------------------------------------------------------------------------
// Amounts as players see them

float UKRInventoryLibrary::GetConversionScalarByForm( EResourceForm form ) { return IsFluidForm( form ) ? 0.001f : 1.f; }

// Fluids are rounded down to two decimals, so the display does not promise more than there is:
// 1239 becomes 123 hundredths and is shown as 1.23. Other forms keep their count.
float UKRInventoryLibrary::GetAmountConvertedByForm( int32 amount, EResourceForm form )
{
	// A hundredth of the unit is ten of the thousandths that are counted.
	return IsFluidForm( form ) ? float( FMath::FloorToDouble( amount / 10.0 ) / 100.0 ) : float( amount );
}

void UKRInventoryLibrary::GetAmountConvertedFromItemAmount( const FItemAmount& itemAmount, TSubclassOf<UKRItemDescriptor>& itemClass, float& amountConverted )
{
	// The output is set first because the next line reads it, both to look up the form and to give
	// 0 when there is no class.
	itemClass = itemAmount.ItemClass.Get();
	amountConverted = itemClass ? GetAmountConvertedByForm( itemAmount.Amount, UKRItemDescriptor::GetForm( itemClass ) ) : 0.f;
}

FText UKRInventoryLibrary::GetProductionSuffixFromFormType( EResourceForm form )
{
	if( IsFluidForm( form ) )
	{
		return FText::FromStringTable( TEXT( "Units_UI" ), TEXT( "CubicMeter" ) );
	}
	return form == EResourceForm::RF_SOLID ? FText::FromStringTable( TEXT( "Units_UI" ), TEXT( "Parts" ) ) : FText::FromString( TEXT( "UNDEF" ) );
}

void UKRInventoryLibrary::GetUIDataPartialForInventoryStack( const FInventoryStack& inventoryStack, TSubclassOf<AKRBuildableFactory> buildableFactory,
	TSubclassOf<UKRItemDescriptor>& itemClass, float& numItemsConverted, float& maxItemsConverted )
{
	GetAmountConvertedFromItemAmount( FItemAmount( inventoryStack.Item.ItemClass, inventoryStack.NumItems ), itemClass, numItemsConverted );
	maxItemsConverted = itemClass ? float( UKRItemDescriptor::GetStackSize( itemClass ) ) : 0.f;
	// Only forms other than solid are scaled by the factory. The factor comes from the class
	// defaults, so no placed factory is needed.
	if( itemClass && buildableFactory && UKRItemDescriptor::GetForm( itemClass ) != EResourceForm::RF_SOLID )
	{
		maxItemsConverted *= buildableFactory.GetDefaultObject()->GetFluidInventoryStackSizeScalar();
	}
}

void UKRInventoryLibrary::GetUIDataFullForInventoryStack( const FInventoryStack& inventoryStack, TSubclassOf<AKRBuildableFactory> buildableFactory,
	TSubclassOf<UKRItemDescriptor>& itemClass, float& numItemsConverted, float& maxItemsConverted, FText& suffix, EResourceForm& form )
{
	// This has to run first, because it writes the itemClass that the form, and through it the
	// suffix, depends on.
	GetUIDataPartialForInventoryStack( inventoryStack, buildableFactory, itemClass, numItemsConverted, maxItemsConverted );
	form = itemClass ? UKRItemDescriptor::GetForm( itemClass ) : EResourceForm::RF_INVALID;
	suffix = GetProductionSuffixFromFormType( form );
}

// ---------------------------------------------------------------------------------------------------------------------
// Lists

/** Adds a count to another one. Returns false, and changes nothing, when the sum does not fit. */
static bool TryAddCount( int32& count, int32 countToAdd )
{
	// The sum is made in 64 bits and compared with its 32-bit cast. For 2,000,000,000 plus
	// 500,000,000 the two differ, so the count stays as it was.
	const int64 Sum = int64( count ) + countToAdd;
	if( Sum != int32( Sum ) )
	{
		return false;
	}
	count = int32( Sum );
	return true;
}

// True means that the target now holds the items of both, so the caller must drop the source.
// Items with a state are kept apart, since one entry has room for one state only. The count is
// tried last, when all else matches.
static bool TryMergeEntry( FInventoryStack& target, const FInventoryStack& source )
{
	return !target.Item.HasState() && !source.Item.HasState() && target.Item.ItemClass.Get() == source.Item.ItemClass.Get()
		&& TryAddCount( target.NumItems, source.NumItems );
}

static bool TryMergeEntry( FItemAmount& target, const FItemAmount& source )
{
	return target.ItemClass.Get() == source.ItemClass.Get() && TryAddCount( target.Amount, source.Amount );
}

// Overloads of TryMergeEntry() pick the rule for the entry type. The list [A 5, B 1, A 3] becomes
// [A 8, B 1]. Entries whose sum would overflow stay separate, so a class can still occur twice.
template<class EntryType> static void ConsolidateEntries( TArray<EntryType>& entries )
{
	for( int32 Target = 0; Target < entries.Num(); ++Target )
	{
		// Running from the back makes RemoveAtSwap() fit: the entry that it moves into the gap was
		// already compared with this target. The order of the list may change.
		for( int32 Source = entries.Num() - 1; Source > Target; --Source )
		{
			if( TryMergeEntry( entries[ Target ], entries[ Source ] ) )
			{
				entries.RemoveAtSwap( Source );
			}
		}
	}
}

void UKRInventoryLibrary::ConsolidateInventoryItems( TArray<FInventoryStack>& items ) { ConsolidateEntries( items ); }

void UKRInventoryLibrary::ConsolidateItemsAmount( TArray<FItemAmount>& items ) { ConsolidateEntries( items ); }

void UKRInventoryLibrary::MergeInventoryItem( TArray<FInventoryStack>& items, const FInventoryStack& item )
{
	if( !item.Item.IsValid() )
	{
		UE_LOG( LogGame, Warning, TEXT( "MergeInventoryItem failed, the stack has no valid item." ) );
		return;
	}
	if( !item.HasItems() )
	{
		return;
	}
	for( FInventoryStack& Entry : items )
	{
		if( TryMergeEntry( Entry, item ) )
		{
			return;
		}
	}
	// Reached when no entry matches, and also when the only match would overflow.
	items.Add( FInventoryStack( item ) ); // The stack may be an entry of the list that grows here.
}

void UKRInventoryLibrary::RemoveAllItemsNotOfResourceForm( TArray<FInventoryStack>& items, EResourceForm validForm )
{
	// Validity is tested first, so GetForm() is asked only about stacks that have an item. Stacks
	// without one are dropped for each form.
	items.RemoveAll(
		[ validForm ]( const FInventoryStack& stack ) { return !stack.Item.IsValid() || UKRItemDescriptor::GetForm( stack.Item.ItemClass ) != validForm; } );
}

// Rounds up for each stack on its own: 250 items with a stack size of 100 give ( 250 + 99 ) / 100
// = 3 slots. Two stacks of 50 of the same item count as two slots, so the list should be
// consolidated first if the minimum matters.
int32 UKRInventoryLibrary::GetMinNumSlotsForItems( const TArray<FInventoryStack>& items )
{
	int64 NumSlots = 0;
	for( const FInventoryStack& Stack : items )
	{
		if( Stack.HasItems() )
		{
			// The lower limit of 1 prevents a division by zero.
			const int64 StackSize = FMath::Max( UKRItemDescriptor::GetStackSize( Stack.Item.ItemClass ), 1 );
			NumSlots += ( Stack.NumItems + StackSize - 1 ) / StackSize;
		}
	}
	return int32( FMath::Min<int64>( NumSlots, MAX_int32 ) );
}
