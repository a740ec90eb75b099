/*
 * Moves cargo between a platform's inventory and that of a docked freight wagon, and predicts
 * beforehand what such a move could achieve. The docking rule set supplies the filter, from which
 * FindAdmittedSlots derives the slots that may move. mIsInLoadMode gives the direction, so it must
 * be set before a prediction is asked for or cargo is moved. TransferInventory hands the amount
 * moved to UpdateItemTransferRate, which smooths it into a rate and broadcasts that.
 */
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Railroad/KRFreightWagon.h"
#include "Resources/KRNoneDescriptor.h"

// --- The rules ---

const FTrainDockingRuleSet& AKRBuildableTrainPlatformCargo::GetRuleSet() const { return mStationDockingMaster->GetDockedTrainRuleSet(); }

const TArray<TSubclassOf<UKRItemDescriptor>>& AKRBuildableTrainPlatformCargo::GetItemFilter() const
{
	return mIsInLoadMode ? GetRuleSet().LoadFilterDescriptors : GetRuleSet().UnloadFilterDescriptors;
}

// An empty filter admits everything, but a filter of nothing but null classes admits nothing,
// since FindAdmittedSlots skips null entries. Thus [] gives false, [null] gives true and [null, X]
// gives false.
bool AKRBuildableTrainPlatformCargo::IsBlockedByNoneFilter() const
{
	const TArray<TSubclassOf<UKRItemDescriptor>>& Filter = GetItemFilter();
	return !Filter.IsEmpty() && !Filter.ContainsByPredicate( []( const TSubclassOf<UKRItemDescriptor>& admitted ) { return admitted.Get() != nullptr; } );
}

TArray<int32> AKRBuildableTrainPlatformCargo::FindAdmittedSlots( const UKRInventoryComponent& inventory ) const
{
	const TArray<TSubclassOf<UKRItemDescriptor>>& Filter = GetItemFilter();
	TArray<int32> Slots;
	for( int32 Slot = 0; Slot < inventory.GetSizeLinear(); ++Slot )
	{
		const FInventoryStack& Stack = inventory.GetStackFromIndex( Slot );
		// IsChildOf lets a filter class admit its subclasses too. ItemClass is dereferenced here,
		// which is why the condition below tests HasItems first.
		const auto Admits = [ &Stack ]( const TSubclassOf<UKRItemDescriptor>& admitted ) { return admitted && Stack.Item.ItemClass->IsChildOf( admitted ); };
		if( Stack.HasItems() && ( Filter.IsEmpty() || Filter.ContainsByPredicate( Admits ) ) )
		{
			Slots.Add( Slot );
		}
	}
	return Slots;
}

// --- What a transfer could do ---

/** Returns the stacks in these slots. */
static TArray<FInventoryStack> CopyStacks( const UKRInventoryComponent& inventory, const TArray<int32>& slots )
{
	TArray<FInventoryStack> Stacks;
	for( const int32 Slot : slots )
	{
		Stacks.Add( inventory.GetStackFromIndex( Slot ) );
	}
	return Stacks;
}

bool AKRBuildableTrainPlatformCargo::HasCargoToMove( const AKRFreightWagon& wagon ) const
{
	return !FindAdmittedSlots( mIsInLoadMode ? *mInventory : *wagon.GetFreightInventory() ).IsEmpty();
}

bool AKRBuildableTrainPlatformCargo::IsWagonDone( const AKRFreightWagon& wagon ) const
{
	const UKRInventoryComponent& Cargo = *wagon.GetFreightInventory();
	if( !mIsInLoadMode )
	{
		return Cargo.IsEmpty();
	}
	// A tank is full at the wagon's scaled stack size. Other cargo counts as full once no slot is
	// empty, even if some stacks could still grow.
	return IsForFluids() ? Cargo.GetStackFromIndex( 0 ).NumItems >= wagon.GetScaledFluidStackSize() : Cargo.FindEmptyIndex() == INDEX_NONE;
}

bool AKRBuildableTrainPlatformCargo::CanCompleteTransfer( const AKRFreightWagon& wagon ) const
{
	const UKRInventoryComponent& Cargo = *wagon.GetFreightInventory();
	if( IsForFluids() )
	{
		const FInventoryStack& Held = mInventory->GetStackFromIndex( 0 );
		const FInventoryStack& Carried = Cargo.GetStackFromIndex( 0 );
		// The sum of two int32 amounts can exceed the int32 range, so one is widened before the
		// addition.
		const int64 Total = int64( Held.NumItems ) + Carried.NumItems;
		const bool CanMix = !Held.HasItems() || !Carried.HasItems() || Held.Item.ItemClass == Carried.Item.ItemClass;
		if( mIsInLoadMode )
		{
			return CanMix && Total >= wagon.GetScaledFluidStackSize();
		}
		return !Held.HasItems() || ( CanMix && Total <= GetScaledFluidStackSize() ); // An empty platform will never have more room.
	}
	if( mIsInLoadMode )
	{
		// The load fills the wagon if there is no slot left behind it for an item that joins no other stack.
		TArray<FInventoryStack> Load = CopyStacks( *mInventory, FindAdmittedSlots( *mInventory ) );
		// If nothing is admitted, the load is this item alone, so a wagon with room for it counts
		// as not filled.
		Load.Emplace( 1, UKRNoneDescriptor::StaticClass() );
		return !Cargo.HasEnoughSpaceForStacks( Load );
	}
	const TArray<FInventoryStack> Leaving = CopyStacks( Cargo, FindAdmittedSlots( Cargo ) );
	return Leaving.IsEmpty() || mInventory->HasEnoughSpaceForStacks( Leaving );
}

/** Returns whether a tank takes at least some of the fluid of another one. */
static bool CanPour( const FInventoryStack& from, const FInventoryStack& to, int32 capacity )
{
	return to.NumItems < capacity && ( !to.HasItems() || to.Item.ItemClass == from.Item.ItemClass );
}

// The flags steer the visuals: mIsFullLoad makes PlayLoading show and swap the container, and a
// stale mIsFullUnload would keep ShowEndOfTransfer from matching the wagon's mesh, so it is
// cleared here too.
void AKRBuildableTrainPlatformCargo::UpdateLoadSettings( const AKRFreightWagon& wagon )
{
	const UKRInventoryComponent& Cargo = *wagon.GetFreightInventory();
	mCanLoadAny = mIsFullLoad = mIsFullUnload = false;
	if( !HasCargoToMove( wagon ) )
	{
		return;
	}
	if( Cargo.IsEmpty() )
	{
		mCanLoadAny = mIsFullLoad = true;
	}
	else if( IsForFluids() )
	{
		mCanLoadAny = CanPour( mInventory->GetStackFromIndex( 0 ), Cargo.GetStackFromIndex( 0 ), wagon.GetScaledFluidStackSize() );
	}
	else
	{
		mCanLoadAny = Cargo.FindEmptyIndex() != INDEX_NONE;
	}
}

void AKRBuildableTrainPlatformCargo::UpdateUnloadSettings( const AKRFreightWagon& wagon )
{
	const UKRInventoryComponent& Cargo = *wagon.GetFreightInventory();
	const int32 NumAdmitted = FindAdmittedSlots( Cargo ).Num();
	mCanUnloadAny = mIsFullUnload = false;
	if( NumAdmitted == 0 )
	{
		return;
	}
	TArray<FInventoryStack> Carried;
	Cargo.GetInventoryStacks( Carried );
	// The test is made with the whole cargo, not just the admitted part. If it fits, the unload is
	// full only when the counts agree: with 3 admitted stacks out of 5 carried, mCanUnloadAny is
	// true and mIsFullUnload false.
	if( mInventory->HasEnoughSpaceForStacks( Carried ) )
	{
		mCanUnloadAny = true;
		mIsFullUnload = NumAdmitted == Carried.Num();
	}
	else if( IsForFluids() )
	{
		mCanUnloadAny = CanPour( Cargo.GetStackFromIndex( 0 ), mInventory->GetStackFromIndex( 0 ), GetScaledFluidStackSize() );
	}
	else
	{
		mCanUnloadAny = mInventory->FindEmptyIndex() != INDEX_NONE;
	}
}

// --- The transfer ---

void AKRBuildableTrainPlatformCargo::TransferInventory( AKRFreightWagon& wagon )
{
	UKRInventoryComponent& Cargo = *wagon.GetFreightInventory();
	UKRInventoryComponent& From = mIsInLoadMode ? *mInventory : Cargo;
	UKRInventoryComponent& To = mIsInLoadMode ? Cargo : *mInventory;
	if( From.IsEmpty() )
	{
		UE_LOG( LogRailroad, Log, TEXT( "No Inventory available for transfer." ) );
		return;
	}
	if( mIsInLoadMode )
	{
		wagon.UpdateFreightCargoType( mFreightCargoType );
	}

	// The wagon is told once, when all has moved.
	Cargo.SetSuppressOnItemAddedDelegate( true );
	Cargo.SetSuppressOnItemRemovedDelegate( true );
	int32 NumMoved = 0;
	bool HasRoom = true;
	const TArray<int32> Slots = FindAdmittedSlots( From );
	for( int32 Index = 0; Index < Slots.Num() && HasRoom; ++Index )
	{
		// A copy, because RemoveFromIndex changes the slot while NumItems is still needed for the
		// comparison below.
		const FInventoryStack Stack = From.GetStackFromIndex( Slots[ Index ] );
		// Solid stacks move whole or not at all, while a fluid may move in part. If 300 of 500
		// units are added, 300 leave the source, HasRoom turns false and the loop ends. A solid
		// stack that does not fit ends it too, even if a later one would fit.
		const int32 NumAdded = IsForFluids() || To.HasEnoughSpaceForStack( Stack ) ? To.AddStack( Stack, IsForFluids() ) : 0;
		if( NumAdded > 0 )
		{
			From.RemoveFromIndex( Slots[ Index ], NumAdded, &To );
		}
		NumMoved += NumAdded;
		HasRoom = NumAdded == Stack.NumItems;
	}
	Cargo.SetSuppressOnItemAddedDelegate( false );
	Cargo.SetSuppressOnItemRemovedDelegate( false );
	wagon.UpdateFreightCargoType( EFreightCargoType::FCT_NONE );
	wagon.UpdateFreightPayloadMass();
	UpdateItemTransferRate( NumMoved );

	// Lack of room is tested first, since cargo is left behind in that case as well.
	const TCHAR* const Reason = !HasRoom ? TEXT( "No more space available in TO inventory." )
		: !From.IsEmpty()                ? TEXT( "Rules limited transfer." )
										 : TEXT( "No more inventory in FROM inventory." );
	UE_LOG( LogRailroad, Log, TEXT( "Transfer Inventory --> Completed: %s" ), Reason );
}

// --- The rate ---

void AKRBuildableTrainPlatformCargo::UpdateItemTransferRate( int32 numMoved )
{
	float& Seconds = mIsInLoadMode ? mTimeSinceLastLoadTransferUpdate : mTimeSinceLastUnloadTransferUpdate;
	float& Rate = mIsInLoadMode ? mSmoothedLoadRate : mSmoothedUnloadRate;
	// Guards the division. As Seconds is reset below, a second call before time has accrued leaves
	// the rate alone.
	if( Seconds <= 0.f )
	{
		return;
	}
	// Half of the old rate stays. With an old rate of 10 and 120 moved in 4 seconds, the new one
	// is 5 + 15 = 20. A transfer of nothing halves it.
	Rate = 0.5f * Rate + 0.5f * numMoved / Seconds;
	Seconds = 0.f;
	mPropertyReplicator.MarkPropertyDirty( mIsInLoadMode ? TEXT( "mSmoothedLoadRate" ) : TEXT( "mSmoothedUnloadRate" ) );
	BroadcastTransferRate( Rate );
}

void AKRBuildableTrainPlatformCargo::BroadcastTransferRate( float rate )
{
	const double Scaled = IsForFluids() ? rate * 1000.0 : rate;
	// The cap comes before the cast, since converting a value beyond int32 is undefined. It is
	// applied in double, which holds MAX_int32 exactly where float would round it up.
	mOnTransferRateUpdated.Broadcast( static_cast<int32>( FMath::Min( Scaled, static_cast<double>( MAX_int32 ) ) ) );
}

float AKRBuildableTrainPlatformCargo::GetCurrentItemTransferRate() const
{
	const float Rate = mIsInLoadMode ? mSmoothedLoadRate : mSmoothedUnloadRate;
	return IsForFluids() ? Rate / 1000.f : Rate;
}
