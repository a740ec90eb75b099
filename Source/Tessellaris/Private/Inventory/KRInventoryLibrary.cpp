/*
 * Creates inventory components and moves items between slots, whole inventories and central
 * storage, keeping the counts on both sides in step. A move between two chosen slots takes the
 * items out first and forces back what is refused. The bulk and central storage transfers add
 * first and then remove exactly the number that was accepted. CanAffordWithCentralStorage() checks
 * a cost and PayCost() takes it without checking again, so the check has to come first.
 */
#include "Inventory/KRInventoryLibrary.h"

#include "Buildables/KRBuildableFactory.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInventoryLibrary )

UKRInventoryComponent* UKRInventoryLibrary::CreateInventoryComponent( AActor* owner, FName name )
{
	return CreateInventoryComponentOfClass( owner, UKRInventoryComponent::StaticClass(), name );
}

UKRInventoryComponent* UKRInventoryLibrary::CreateInventoryComponentOfClass( AActor* owner, TSubclassOf<UKRInventoryComponent> inClass, FName name )
{
	if( !IsValid( owner ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "CreateInventoryComponentOfClass failed, no owner." ) );
		return nullptr;
	}
	if( !IsValid( inClass.Get() ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "CreateInventoryComponentOfClass failed, no class." ) );
		return nullptr;
	}
	// There is no return here: without a name, NewObject makes up a unique one and the component
	// is still created.
	UE_CLOG( name.IsNone(), LogGame, Warning, TEXT( "CreateInventoryComponentOfClass failed, no name." ) );

	UKRInventoryComponent* const Inventory = NewObject<UKRInventoryComponent>( owner, inClass, name );
	// A component made at run time is not registered by itself, and until it is, it takes no part
	// in the world.
	Inventory->RegisterComponent();
	return Inventory;
}

/** Puts a stack where there is room for it. What the slot refuses all the same is forced into the slot that it came from: nothing is lost. */
static void PutStack( UKRInventoryComponent* target, int32 idx, const FInventoryStack& stack, bool allowPartialAdd, UKRInventoryComponent* source,
	UKRInventoryComponent* origin, int32 originIdx )
{
	// AddStackToIndex() returns how many items the slot took. If it takes 30 of 50, Rest keeps 20,
	// and those go back to the origin slot.
	FInventoryStack Rest = stack;
	Rest.NumItems -= target->AddStackToIndex( idx, stack, allowPartialAdd, source );
	// A slot that held too many takes back only its capacity while it is empty.
	for( int32 Try = 0; Rest.NumItems > 0 && Try < 2; ++Try )
	{
		Rest.NumItems -= origin->AddStackToIndex_Unsafe( originIdx, Rest, false, target );
	}
}

// Swaps unlike items as whole stacks, and otherwise moves as many as fit. False means that nothing
// changed. True does not promise a move: a full slot with the same item also returns true.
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

	// These are copies, because both slots change below.
	const FInventoryStack Moved = Source->GetStackFromIndex( sourceIdx );
	const FInventoryStack There = Destination->GetStackFromIndex( destinationIdx );
	if( !Moved.HasItems() || !Destination->IsItemAllowed( Moved.Item.ItemClass, destinationIdx ) )
	{
		return false;
	}

	const int32 Capacity = Destination->GetSlotSize( destinationIdx, Moved.Item.ItemClass );
	// Items with a state count as unlike even within one class, so they are swapped and not
	// stacked. An empty destination can differ in class too, which is why HasItems() is tested as
	// well.
	const bool AreUnlike = There.Item.ItemClass.Get() != Moved.Item.ItemClass.Get() || There.Item.HasState() || Moved.Item.HasState();
	if( There.HasItems() && AreUnlike )
	{
		// A swap is all or nothing: each slot must allow the other item and have room for its
		// whole stack. With 60 items moving to a slot of capacity 50, both slots stay as they are.
		if( !Source->IsItemAllowed( There.Item.ItemClass, sourceIdx ) || Capacity < Moved.NumItems
			|| Source->GetSlotSize( sourceIdx, There.Item.ItemClass ) < There.NumItems )
		{
			return false;
		}
		// Both slots are emptied before either is filled, so that neither stack meets the other
		// one. In between, the two copies above are the only record of the items.
		Source->RemoveAllFromIndex( sourceIdx, Destination );
		Destination->RemoveAllFromIndex( destinationIdx, Source );
		PutStack( Source, sourceIdx, There, false, Source, Destination, destinationIdx );
		PutStack( Destination, destinationIdx, Moved, false, Source, Source, sourceIdx );
		return true;
	}

	FInventoryStack Part = Moved;
	// With a capacity of 100, 80 items there and 50 to move, 20 go over and 30 stay in the source.
	// A slot filled beyond its capacity gives a negative number, and then nothing moves.
	Part.NumItems = FMath::Min( Capacity - There.NumItems, Moved.NumItems );
	if( Part.NumItems > 0 )
	{
		Source->RemoveFromIndex( sourceIdx, Part.NumItems, Destination );
		PutStack( Destination, destinationIdx, Part, true, Source, Source, sourceIdx );
	}
	return true;
}

bool UKRInventoryLibrary::GrabAllItemsFromInventory(
	UKRInventoryComponent* sourceComponent, UKRInventoryComponent* destinationComponent, TSubclassOf<UKRItemDescriptor> onlyGrabOfDesc )
{
	if( !IsValid( sourceComponent ) || !IsValid( destinationComponent ) || sourceComponent == destinationComponent )
	{
		return false;
	}
	// With authority over the destination alone, the items would arrive there and also stay in the source.
	if( !sourceComponent->HasAuthority() || !destinationComponent->HasAuthority() )
	{
		return false;
	}

	for( int32 Index = 0; Index < sourceComponent->GetSizeLinear(); ++Index )
	{
		const FInventoryStack Stack = sourceComponent->GetStackFromIndex( Index );
		// Without a class in onlyGrabOfDesc, each stack that has items qualifies.
		if( !Stack.HasItems() || ( onlyGrabOfDesc && !Stack.Item.IsOf( onlyGrabOfDesc ) ) )
		{
			continue;
		}
		// Adding comes first because only the result tells how many may leave. If 30 of 50 fit, 30
		// are removed and 20 stay in the source slot.
		const int32 NumAdded = destinationComponent->AddStack( Stack, true );
		if( NumAdded > 0 )
		{
			sourceComponent->RemoveFromIndex( Index, NumAdded, destinationComponent );
		}
	}
	return true;
}

TArray<FInventoryStack> UKRInventoryLibrary::AddStacks( UKRInventoryComponent& inventory, const TArray<FInventoryStack>& stacks )
{
	TArray<FInventoryStack> Rest;
	// The loop variable is a copy, so the caller's list keeps its counts. Only what did not fit is
	// returned, and an empty result means that everything went in.
	for( FInventoryStack Stack : stacks )
	{
		Stack.NumItems -= inventory.AddStack( Stack, true );
		if( Stack.NumItems > 0 )
		{
			Rest.Add( MoveTemp( Stack ) );
		}
	}
	return Rest;
}

// Takes up to the amount from the preferred place and the remainder from the other. For 10 items
// with 4 in the inventory, which goes first, 4 come from there and 6 are asked of central storage.
// A shortage is not reported.
void UKRInventoryLibrary::GrabItemsFromInventoryAndCentralStorage( UKRInventoryComponent* inventory, AKRCentralStorageSubsystem* centralStorage,
	bool takeFromInventoryBeforeCentralStorage, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount )
{
	if( !IsValid( inventory ) || !itemClass || amount < 1 )
	{
		return;
	}

	int32 NumLeft = amount;
	const auto TakeFromCentralStorage = [ & ]()
	{ NumLeft -= IsValid( centralStorage ) ? centralStorage->TryRemoveItemsFromCentralStorage( itemClass, NumLeft ) : 0; };

	if( !takeFromInventoryBeforeCentralStorage )
	{
		TakeFromCentralStorage();
	}
	const int32 NumFromInventory = FMath::Min( NumLeft, inventory->GetNumItems( itemClass ) );
	if( NumFromInventory > 0 )
	{
		inventory->Remove( itemClass, NumFromInventory );
		NumLeft -= NumFromInventory;
	}
	if( takeFromInventoryBeforeCentralStorage )
	{
		TakeFromCentralStorage();
	}
}

bool UKRInventoryLibrary::CanAffordWithCentralStorage( const UKRInventoryComponent& inventory, TArray<FItemAmount> cost )
{
	const AKRCentralStorageSubsystem* const CentralStorage = AKRCentralStorageSubsystem::Get( inventory.GetWorld() );
	const auto IsShort = [ &inventory, CentralStorage ]( const FItemAmount& item )
	{
		// The 64-bit type keeps the sum below from overflowing when both counts are large.
		const int64 NumStored = CentralStorage ? CentralStorage->GetNumItemsFromCentralStorage( item.ItemClass ) : 0;
		return item.Amount > 0 && inventory.GetNumItems( item.ItemClass ) + NumStored < item.Amount;
	};
	// Entries of the same class must be added up first. With 40 items at hand, two entries of 30
	// would each pass alone, although 60 are needed. The list is passed by value because this
	// changes it.
	ConsolidateItemsAmount( cost );
	return inventory.GetNoBuildCost() || !cost.ContainsByPredicate( IsShort );
}

void UKRInventoryLibrary::PayCost( UKRInventoryComponent& inventory, const TArray<FItemAmount>& cost )
{
	if( inventory.GetNoBuildCost() )
	{
		return;
	}
	const AKRPlayerState* const PlayerState = inventory.GetOwningPlayerState();
	// Without a player state, central storage is used first.
	const bool InventoryFirst = PlayerState && PlayerState->GetTakeFromInventoryBeforeCentralStorage();
	AKRCentralStorageSubsystem* const CentralStorage = AKRCentralStorageSubsystem::Get( inventory.GetWorld() );
	for( const FItemAmount& Item : cost )
	{
		// Repeated classes need no merging here, since each entry takes its own amount.
		GrabItemsFromInventoryAndCentralStorage( &inventory, CentralStorage, InventoryFirst, Item.ItemClass, Item.Amount );
	}
}

/** Offers the stored items to addStack, which returns how many it took, and removes that many from central storage. */
static int32 WithdrawFromCentralStorage( UWorld* world, const FItemAmount& wanted, TFunctionRef<int32( const FInventoryStack& )> addStack )
{
	AKRCentralStorageSubsystem* const CentralStorage = AKRCentralStorageSubsystem::Get( world );
	if( !CentralStorage )
	{
		return 0;
	}
	// The offer is capped by what is stored, so addStack can never accept more than central
	// storage can give.
	const FInventoryStack Stack( FMath::Min( wanted.Amount, CentralStorage->GetNumItemsFromCentralStorage( wanted.ItemClass ) ), wanted.ItemClass );
	const int32 NumAdded = Stack.HasItems() ? addStack( Stack ) : 0;
	// Only what was accepted leaves the storage. For 100 wanted, 60 stored and room for 40, 60 are
	// offered, and 40 are removed and returned.
	CentralStorage->TryRemoveItemsFromCentralStorage( Stack.Item.ItemClass, NumAdded );
	return NumAdded;
}

int32 UKRInventoryLibrary::GrabItemFromCentralStorage( const FItemAmount& itemAmount, UKRInventoryComponent* destinationComponent, int32 destinationIdx )
{
	if( !IsValid( destinationComponent ) || !destinationComponent->IsValidIndex( destinationIdx ) )
	{
		return 0;
	}
	return WithdrawFromCentralStorage( destinationComponent->GetWorld(), itemAmount,
		[ & ]( const FInventoryStack& stack ) { return destinationComponent->AddStackToIndex( destinationIdx, stack, true ); } );
}

int32 UKRInventoryLibrary::MoveItemFromCentralStorage( const FItemAmount& itemAmount, UKRInventoryComponent* destinationComponent )
{
	if( !IsValid( destinationComponent ) )
	{
		return 0;
	}
	return WithdrawFromCentralStorage(
		destinationComponent->GetWorld(), itemAmount, [ & ]( const FInventoryStack& stack ) { return destinationComponent->AddStack( stack, true ); } );
}
