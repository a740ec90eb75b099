#include "Inventory/KRInventoryLibrary.h"

#include "Inventory/KRInventoryComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRInventoryLibrary)

/** Puts a stack where there is room for it. What the slot refuses all the same is forced into the slot that it came from: nothing is lost. */
static void PutStack( UKRInventoryComponent* target, int32 idx, const FInventoryStack& stack, bool allowPartialAdd, UKRInventoryComponent* source,
	UKRInventoryComponent* origin, int32 originIdx )
{
	FInventoryStack Rest = stack;
	Rest.NumItems -= target->AddStackToIndex( idx, stack, allowPartialAdd, source );
	// A slot that held too many takes back only its capacity while it is empty.
	for( int32 Try = 0; Rest.NumItems > 0 && Try < 2; ++Try )
	{
		Rest.NumItems -= origin->AddStackToIndex_Unsafe( originIdx, Rest, false, target );
	}
}

bool UKRInventoryLibrary::MoveInventoryItem(
	UKRInventoryComponent* sourceComponent, int32 sourceIdx, UKRInventoryComponent* destinationComponent, int32 destinationIdx )
{
	UKRInventoryComponent* const Source = sourceComponent;
	UKRInventoryComponent* const Destination = destinationComponent;
	if( !IsValid( Source ) || !IsValid( Destination ) || ( Source == Destination && sourceIdx == destinationIdx ) )
	{
		return false;
	}
	// With one side only, items would appear or vanish.
	if( !Source->HasAuthority() || !Destination->HasAuthority() )
	{
		return false;
	}
	if( ( Source == Destination && !Source->GetCanBeRearranged() ) || !Source->IsValidIndex( sourceIdx ) || !Destination->IsValidIndex( destinationIdx ) )
	{
		return false;
	}

	// Copies: both slots change on the way.
	const FInventoryStack Moved = Source->GetStackFromIndex( sourceIdx );
	const FInventoryStack There = Destination->GetStackFromIndex( destinationIdx );
	if( !Moved.HasItems() || !Destination->IsItemAllowed( Moved.Item.ItemClass, destinationIdx ) )
	{
		return false;
	}

	const int32 Capacity = Destination->GetSlotSize( destinationIdx, Moved.Item.ItemClass );
	const bool AreUnlike = There.Item.ItemClass.Get() != Moved.Item.ItemClass.Get() || There.Item.HasState() || Moved.Item.HasState();
	if( There.HasItems() && AreUnlike )
	{
		if( !Source->IsItemAllowed( There.Item.ItemClass, sourceIdx ) || Capacity < Moved.NumItems
			|| Source->GetSlotSize( sourceIdx, There.Item.ItemClass ) < There.NumItems )
		{
			return false;
		}
		Source->RemoveAllFromIndex( sourceIdx, Destination );
		Destination->RemoveAllFromIndex( destinationIdx, Destination );
		PutStack( Source, sourceIdx, There, false, Source, Destination, destinationIdx );
		PutStack( Destination, destinationIdx, Moved, false, Source, Source, sourceIdx );
		return true;
	}

	FInventoryStack Part = Moved;
	Part.NumItems = FMath::Min( Capacity - There.NumItems, Moved.NumItems );
	if( Part.NumItems > 0 )
	{
		Source->RemoveFromIndex( sourceIdx, Part.NumItems, Destination );
		PutStack( Destination, destinationIdx, Part, true, Source, Source, sourceIdx );
	}
	return true;
}

float UKRInventoryLibrary::GetAmountConvertedByForm( int32 amount, EResourceForm form )
{
	if( form != EResourceForm::RF_LIQUID && form != EResourceForm::RF_GAS )
	{
		return float( amount );
	}
	// Hundredths of a unit are ten thousandths.
	return float( FMath::FloorToDouble( amount / 10.0 ) / 100.0 );
}

static bool CanStacksMerge( const FInventoryStack& a, const FInventoryStack& b )
{
	return a.Item.ItemClass == b.Item.ItemClass && !a.Item.HasState() && !b.Item.HasState();
}

void UKRInventoryLibrary::MergeInventoryItem( TArray<FInventoryStack>& items, const FInventoryStack& item )
{
	if( FInventoryStack* const Match = items.FindByPredicate( [ &item ]( const FInventoryStack& entry ) { return CanStacksMerge( entry, item ); } ) )
	{
		Match->NumItems += item.NumItems;
		return;
	}
	items.Add( item );
}

void UKRInventoryLibrary::ConsolidateInventoryItems( TArray<FInventoryStack>& items )
{
	for( int32 Index = 0; Index < items.Num(); ++Index )
	{
		for( int32 Other = items.Num() - 1; Other > Index; --Other )
		{
			if( CanStacksMerge( items[ Index ], items[ Other ] ) )
			{
				items[ Index ].NumItems += items[ Other ].NumItems;
				items.RemoveAtSwap( Other );
			}
		}
	}
}
