/*
 * Adds up what a group of buildings gives back when it is dismantled together. A wire can be
 * refunded through each building it is attached to as well as by itself, so GetRefundOfGroup
 * counts how often each wire occurs and takes the surplus out of the merged total.
 */
#include "Buildables/KRDismantleRefund.h"

#include "Buildables/KRBuildableWire.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Power/KRCircuitConnectionComponent.h"

/** Takes the price of a wire out of the stacks. */
static void SubtractWireRefund( TArray<FInventoryStack>& stacks, const AKRBuildableWire& wire, int32 numTimes )
{
	TArray<FInventoryStack> Price;
	IKRDismantleInterface::Execute_GetDismantleRefund( &wire, Price, false );
	for( const FInventoryStack& Part : Price )
	{
		// What one stack cannot cover is taken from the next. With a price of 3 and numTimes 2, 6
		// items are due: stacks of 4 and 10 become 0 and 8. Items with state are left alone.
		int32 Left = Part.NumItems * numTimes;
		for( FInventoryStack& Stack : stacks )
		{
			const int32 Num = Stack.Item.ItemClass == Part.Item.ItemClass && !Stack.Item.HasState() ? FMath::Min( Stack.NumItems, Left ) : 0;
			Stack.NumItems -= Num;
			Left -= Num;
		}
	}
}

bool KRDismantleRefund::CanFallWithGroup( const AKRBuildable& building, const TArray<AKRBuildable*>& group )
{
	AKRBuildable* const Parent = Cast<AKRBuildable>( building.GetParentBuildableActor() );
	// A building that cannot be dismantled by itself still falls if its parent can be and is in
	// the group too.
	return IKRDismantleInterface::Execute_CanDismantle( &building )
		|| ( IsValid( Parent ) && IKRDismantleInterface::Execute_CanDismantle( Parent ) && group.Contains( Parent ) );
}

TArray<FInventoryStack> KRDismantleRefund::GetRefundOfGroup( const TArray<AKRBuildable*>& buildables, bool noBuildCostEnabled )
{
	TArray<FInventoryStack> Refund;
	TMap<const AKRBuildableWire*, int32> TimesCounted;
	const auto CountWire = [ &TimesCounted ]( const AKRBuildableWire* wire )
	{
		if( IsValid( wire ) && !wire->GetIsDismantled() )
		{
			++TimesCounted.FindOrAdd( wire );
		}
	};

	for( const AKRBuildable* const Building : buildables )
	{
		if( !IsValid( Building ) || !CanFallWithGroup( *Building, buildables ) )
		{
			continue;
		}
		TArray<FInventoryStack> Own;
		IKRDismantleInterface::Execute_GetDismantleRefund( Building, Own, noBuildCostEnabled );
		Refund.Append( Own );

		CountWire( Cast<AKRBuildableWire>( Building ) );
		// The set makes a wire count once per building, even if it is attached to several
		// connections of that building.
		TSet<const AKRBuildableWire*> Attached;
		for( const UKRCircuitConnectionComponent* const Connection : TInlineComponentArray<UKRCircuitConnectionComponent*>( Building ) )
		{
			for( const AKRBuildableWire* const Wire : Connection->GetWires() )
			{
				Attached.Add( Wire );
			}
		}
		for( const AKRBuildableWire* const Wire : Attached )
		{
			CountWire( Wire );
		}
	}
	UKRInventoryLibrary::ConsolidateInventoryItems( Refund );

	for( const auto& Pair : TimesCounted )
	{
		// One refund of each wire must remain. A wire chosen together with the buildings at both
		// ends is counted 3 times, so its price is taken out twice.
		if( Pair.Value > 1 && !noBuildCostEnabled )
		{
			SubtractWireRefund( Refund, *Pair.Key, Pair.Value - 1 );
		}
	}
	// The subtraction can leave stacks with no items, so they are removed only after it.
	Refund.RemoveAll( []( const FInventoryStack& stack ) { return !stack.HasItems(); } );
	return Refund;
}
