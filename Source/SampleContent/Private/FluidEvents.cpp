/*
 * Makes a building an endless source or sink of fluid through the first pipe connection found on
 * it. The source takes the kind of fluid from the first inventory slot.
 */
#include "FluidEvents.h"

#include "Buildables/KRBuildable.h"
#include "Inventory/KRInventoryComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( FluidEvents )

void UFluidEvents::PushWithoutEnd( AKRBuildable* building, float deltaTime )
{
	const FInventoryStack& Sample = building->FindComponentByClass<UKRInventoryComponent>()->GetStackFromIndex( 0 );
	if( building->HasAuthority() && Sample.HasItems() )
	{
		// The slot is only a sample: its amount is not reduced, and the largest integer is offered
		// each time.
		building->FindComponentByClass<UKRPipeConnectionComponent>()->Factory_PushPipeOutput( deltaTime, FInventoryStack( MAX_int32, Sample.Item.ItemClass ) );
	}
}

void UFluidEvents::PullAndDiscard( AKRBuildable* building, float deltaTime )
{
	FInventoryStack Discarded;
	// The pulled stack is a local variable, so its content is lost on return.
	building->FindComponentByClass<UKRPipeConnectionComponent>()->Factory_PullPipeInput( deltaTime, Discarded, nullptr, MAX_int32 );
}
