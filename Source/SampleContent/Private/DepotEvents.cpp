/*
 * Moves items between a building's factory connections and its inventory, changing them only with
 * authority. BindPortsToInventory has to run before the pulling functions, which reach the
 * inventory through each port. Discarding is a pull followed by emptying the whole inventory, so
 * there is room again for the next call.
 */
#include "DepotEvents.h"

#include "Buildables/KRBuildable.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( DepotEvents )

void UDepotEvents::BindPortsToInventory( AKRBuildable* building )
{
	if( !building->HasAuthority() )
	{
		return;
	}
	UKRInventoryComponent* const Inventory = building->FindComponentByClass<UKRInventoryComponent>();
	for( UKRFactoryConnectionComponent* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( building ) )
	{
		Port->SetInventory( Inventory );
	}
}

void UDepotEvents::PullFromInputs( AKRBuildable* building, float deltaTime )
{
	if( !building->HasAuthority() )
	{
		return;
	}
	for( UKRFactoryConnectionComponent* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( building ) )
	{
		TArray<FInventoryItem> Offered;
		FInventoryItem Item;
		float OffsetBeyond = 0.f;
		// Each input port takes at most one item per call. Space is checked before the grab,
		// because a grabbed item has already left its source, and the grab asks for the same class
		// that was checked.
		if( Port->GetDirection() == EFactoryConnectionDirection::FCD_INPUT && Port->Factory_PeekOutput( Offered )
			&& Port->GetInventory()->HasEnoughSpaceForItem( Offered[ 0 ] ) && Port->Factory_GrabOutput( Item, OffsetBeyond, Offered[ 0 ].ItemClass ) )
		{
			Port->GetInventory()->AddStack( FInventoryStack( Item ) );
		}
	}
}

void UDepotEvents::DiscardFromInputs( AKRBuildable* building, float deltaTime )
{
	if( building->HasAuthority() )
	{
		PullFromInputs( building, deltaTime );
		building->FindComponentByClass<UKRInventoryComponent>()->Empty();
	}
}

void UDepotEvents::RefillFirstSlot( AKRBuildable* building, float deltaTime )
{
	constexpr int32 Stock = 10;
	UKRInventoryComponent* const Inventory = building->FindComponentByClass<UKRInventoryComponent>();
	const FInventoryStack& Stack = Inventory->GetStackFromIndex( 0 );
	if( building->HasAuthority() && Stack.HasItems() && Stack.NumItems < Stock )
	{
		// Tops the slot up to the stock: with 7 items it adds 3. An empty slot stays empty, as it
		// has no item class to copy.
		Inventory->AddStackToIndex( 0, FInventoryStack( Stock - Stack.NumItems, Stack.Item.ItemClass ), true );
	}
}
