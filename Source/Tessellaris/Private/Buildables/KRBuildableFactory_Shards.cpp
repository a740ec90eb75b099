/*
 * Manages the power shards in a building and the production values they allow. Overclock slots
 * come first in the inventory and a single production boost slot may follow them; the filter, the
 * limits and the filling all rely on that order. A player's request goes from ApplyShardRequests
 * to TryFillPotentialInventory, which plans the reachable value and then exchanges shards with the
 * player's inventory. PreparePotentialInventory has to run before LayOutPotentialInventory, which
 * builds on the slot numbers settled there. From then on, changes in the slots reach the pending
 * values through OnPotentialInventoryItemChanged.
 */
#include "Buildables/KRBuildableFactory.h"

#include "Character/KRCharacterPlayer.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Progression/KRUnlockSubsystem.h"

namespace
{
	/** Returns the type of a shard class; PST_None for null and for any other class. */
	EPowerShardType FindShardType( UClass* itemClass )
	{
		const bool IsShard = itemClass && itemClass->IsChildOf( UKRPowerShardDescriptor::StaticClass() );
		return IsShard ? UKRPowerShardDescriptor::GetPowerShardType( itemClass ) : EPowerShardType::PST_None;
	}

	/** What a building allows for one type of shard. */
	struct FShardLimits
	{
		EPowerShardType Type;
		// Counts over all slots of the type together: one per slot for overclocking, the size of
		// the single slot for the boost.
		int32 MaxNumShards;
		float Lowest; // The lowest value that can be selected.
		float Base; // The highest value without shards.
		float Multiplier;
	};

	/** The answer to a request: the value that can be reached, and the number of shards that it takes. */
	struct FShardPlan
	{
		float Reached;
		int32 NumShards;
	};

	// Limits the wish by the shards at hand and then rounds the number of shards up. With a base
	// of 1, a step of 0.5 and three shards allowed, a wish of 1.75 with two available stays 1.75
	// and takes ceil( 0.75 / 0.5 ) = 2 shards. A wish of 2.5 with the same two is cut to 2.0.
	FShardPlan PlanShards( const FShardLimits& limits, const FKRShardRequest& request, int32 numAvailable )
	{
		const float Wanted = FMath::Max( limits.Lowest, request.Value );
		if( !( Wanted > limits.Base ) || FindShardType( request.ShardClass ) != limits.Type )
		{
			return { Wanted, 0 };
		}
		const float Step = UKRPowerShardDescriptor::GetBoostValue( request.ShardClass ) * limits.Multiplier;
		// Step is a divisor below, so a shard without a positive boost ends here with the base
		// value.
		if( !( Step > 0.f ) )
		{
			return { limits.Base, 0 };
		}
		const int32 NumUsable = FMath::Min( numAvailable, limits.MaxNumShards );
		const float Reached = FMath::Min( Wanted, NumUsable * Step + limits.Base );
		// The outer minimum keeps a rounding error in the division from asking for one shard more
		// than can be used.
		return { Reached, FMath::Min( FMath::CeilToInt( ( Reached - limits.Base ) / Step ), NumUsable ) };
	}

	/** Adds the stacks to the player's inventory or, if they do not all fit, puts them into a crate in front of the player. */
	void GiveOrDropStacks( TArray<FInventoryStack>& stacks, AKRCharacterPlayer& player )
	{
		if( stacks.IsEmpty() )
		{
			return;
		}
		UKRInventoryLibrary::ConsolidateInventoryItems( stacks );
		// It is all or nothing: if one stack lacks room, the whole lot goes into the crate and the
		// inventory stays as it was.
		if( UKRInventoryComponent* const Inventory = player.GetInventory(); Inventory && Inventory->HasEnoughSpaceForStacks( stacks ) )
		{
			Inventory->AddStacks( stacks );
			return;
		}
		AKRCrate* Crate = nullptr;
		AKRItemPickup_Spawnable::SpawnInventoryCrate( player.GetWorld(), stacks, player.GetInventoryDropLocation(), { &player }, Crate );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Setting up

void AKRBuildableFactory::PreparePotentialInventory()
{
	// A building without potential must not keep the component, and the null pointer is what the
	// other methods test for.
	if( !mHasInventoryPotential )
	{
		if( mInventoryPotential )
		{
			mInventoryPotential->DestroyComponent();
		}
		mInventoryPotential = nullptr;
	}
	if( mInventoryPotential )
	{
		mInventoryPotential->mClassFilter.BindUObject( this, &AKRBuildableFactory::FilterPotentialInventoryClasses );
		mInventoryPotential->SetReplicationRelevancyOwner( this );
	}

	if( const AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		if( !mOverridePotentialShardSlots )
		{
			mPotentialShardSlots = Subsystem->GetDefaultPotentialShardSlots();
		}
		if( !mOverrideProductionShardSlotSize )
		{
			mProductionShardSlotSize = Subsystem->GetDefaultProductionShardSlotSize();
		}
	}
}

void AKRBuildableFactory::LayOutPotentialInventory()
{
	if( !mInventoryPotential )
	{
		return;
	}
	// The old size must be read before the resize, because it is the only hint to where the boost
	// shards were stored.
	const int32 OldSize = mInventoryPotential->GetSizeLinear();
	mInventoryPotential->SetDefaultSize( mPotentialShardSlots + ( mCanChangeProductionBoost ? 1 : 0 ) );
	// The index of a slot decides which type of shard belongs there, so stacks must stay where
	// they are put.
	mInventoryPotential->SetCanBeRearranged( false );
	const int32 NewSize = mInventoryPotential->GetSizeLinear();
	MigratePotentialInventorySlots( mInventoryPotential, OldSize, NewSize );
	for( int32 Slot = 0; Slot < NewSize; ++Slot )
	{
		mInventoryPotential->AddArbitrarySlotSize( Slot, Slot < mPotentialShardSlots ? 1 : mProductionShardSlotSize );
	}

	// Only the server listens, and only from here on: neither a migration nor shards that arrive on a client may change the pending values.
	mInventoryPotential->OnItemAddedNativeDelegate.AddUObject( this, &AKRBuildableFactory::OnPotentialInventoryItemChanged );
	mInventoryPotential->OnItemRemovedNativeDelegate.AddUObject( this, &AKRBuildableFactory::OnPotentialInventoryItemChanged );
}

// Moves boost shards along when the inventory has grown, as the boost slot is the last one. If the
// overclock slots go from 3 to 4, the size goes from 4 to 5 and the stack moves from index 3, now
// an overclock slot, to index 4. If the old last slot holds anything else, nothing moves.
void AKRBuildableFactory::MigratePotentialInventorySlots( UKRInventoryComponent* inventory, int32 oldSize, int32 newSize )
{
	if( oldSize <= 0 || newSize <= oldSize )
	{
		return;
	}
	const FInventoryStack Stack = inventory->GetStackFromIndex( oldSize - 1 );
	if( Stack.HasItems() && FindShardType( Stack.Item.ItemClass ) == EPowerShardType::PST_ProductionBoost )
	{
		// The filter is skipped: the building already owns these shards, whatever is unlocked at this point of the load.
		const int32 NumMoved = inventory->AddStackToIndex_Unsafe( newSize - 1, Stack );
		// Removes just as many as arrived, so a partial move neither loses nor doubles shards.
		inventory->RemoveFromIndex( oldSize - 1, NumMoved );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Slots and limits

void AKRBuildableFactory::GetSlotsForPowerShardType( EPowerShardType type, TArray<int32>& out_slots ) const
{
	if( type == EPowerShardType::PST_Overclock )
	{
		for( int32 Slot = 0; Slot < mPotentialShardSlots; ++Slot )
		{
			out_slots.Add( Slot );
		}
	}
	else if( type == EPowerShardType::PST_ProductionBoost && mCanChangeProductionBoost )
	{
		out_slots.Add( mPotentialShardSlots );
	}
}

EPowerShardType AKRBuildableFactory::GetPowerShardTypeForSlot( int32 slot ) const
{
	if( slot >= 0 && slot < mPotentialShardSlots )
	{
		return EPowerShardType::PST_Overclock;
	}
	return slot == mPotentialShardSlots ? EPowerShardType::PST_ProductionBoost : EPowerShardType::PST_None;
}

bool AKRBuildableFactory::IsPowerShardTypeAllowed( EPowerShardType type ) const
{
	return ( type == EPowerShardType::PST_Overclock && mCanChangePotential ) || ( type == EPowerShardType::PST_ProductionBoost && mCanChangeProductionBoost );
}

// Accepts a shard if the building allows its type, the slot fits and the type is unlocked. An
// index outside the layout, such as -1, has no type of its own and so does not narrow the choice.
// Without the unlock subsystem everything is refused.
bool AKRBuildableFactory::FilterPotentialInventoryClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	const EPowerShardType Type = FindShardType( object );
	const EPowerShardType SlotType = GetPowerShardTypeForSlot( idx );
	if( Type == EPowerShardType::PST_None || !IsPowerShardTypeAllowed( Type ) || ( SlotType != EPowerShardType::PST_None && SlotType != Type ) )
	{
		return false;
	}
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	return Unlocks && ( Type == EPowerShardType::PST_Overclock ? Unlocks->GetIsBuildingOverclockUnlocked() : Unlocks->GetIsBuildingProductionBoostUnlocked() );
}

// Adds up what the shards in the slots are worth, each stack with the boost of its own class. A
// base of 1 and two single shards of 0.5 give 2 at a multiplier of 1. Empty slots and shards of
// another type add nothing, and the result does not fall below minValue.
float AKRBuildableFactory::GetCurrentMaxPotentialForType( EPowerShardType type, float minValue, float base, float multiplier ) const
{
	float Value = base;
	TArray<int32> Slots;
	GetSlotsForPowerShardType( type, Slots );
	for( const int32 Slot : Slots )
	{
		FInventoryStack Stack;
		if( mInventoryPotential && mInventoryPotential->IsValidIndex( Slot ) && mInventoryPotential->GetStackFromIndex( Slot, Stack )
			&& FindShardType( Stack.Item.ItemClass ) == type )
		{
			Value += Stack.NumItems * UKRPowerShardDescriptor::GetBoostValue( Stack.Item.ItemClass.Get() ) * multiplier;
		}
	}
	return FMath::Max( Value, minValue );
}

TSubclassOf<UKRPowerShardDescriptor> AKRBuildableFactory::GetShardClassInFirstSlot( EPowerShardType type ) const
{
	TArray<int32> Slots;
	GetSlotsForPowerShardType( type, Slots );
	if( Slots.IsEmpty() || !mInventoryPotential || !mInventoryPotential->IsValidIndex( Slots[ 0 ] ) )
	{
		return nullptr;
	}
	const FInventoryStack& Stack = mInventoryPotential->GetStackFromIndex( Slots[ 0 ] );
	return Stack.HasItems() ? Stack.Item.ItemClass.Get() : nullptr;
}

// Sends the overclock value through its setter again unchanged, so new overclock shards do not
// raise it by themselves. Boost shards differ: adding or removing them selects the highest boost
// that the slot now gives.
void AKRBuildableFactory::OnPotentialInventoryItemChanged( TSubclassOf<UKRItemDescriptor> itemClass, int32 num, UKRInventoryComponent* otherInventory )
{
	SetPendingPotential( mPendingPotential );
	const bool IsBoostShard = FindShardType( itemClass ) == EPowerShardType::PST_ProductionBoost;
	SetPendingProductionBoost( IsBoostShard ? GetCurrentMaxProductionBoost() : mPendingProductionBoost );
}

// ---------------------------------------------------------------------------------------------------------------------
// Moving items between the building and a player

bool AKRBuildableFactory::TryFillPotentialInventory(
	AKRCharacterPlayer* player, const FKRShardRequests& requests, TMap<EPowerShardType, float>& out_reached, bool onlyCompute )
{
	if( !mInventoryPotential )
	{
		return false;
	}
	UKRInventoryComponent* const PlayerInventory = player ? player->GetInventory() : nullptr;
	const FShardLimits LimitsOfTypes[] = {
		{ EPowerShardType::PST_Overclock, mPotentialShardSlots, GetCurrentMinPotential(), mMaxPotential, 1.f },
		{ EPowerShardType::PST_ProductionBoost, mProductionShardSlotSize, mBaseProductionBoost, mBaseProductionBoost, mProductionShardBoostMultiplier },
	};

	TArray<FInventoryStack> Returned;
	for( const FShardLimits& Limits : LimitsOfTypes )
	{
		const FKRShardRequest* const Request = requests.Find( Limits.Type );
		if( !Request )
		{
			continue;
		}
		UClass* const ShardClass = Request->ShardClass;
		// Shards already in the building count as well, since filling can reuse them.
		const int32 NumAvailable = mInventoryPotential->GetNumItems( ShardClass ) + ( PlayerInventory ? PlayerInventory->GetNumItems( ShardClass ) : 0 );
		FShardPlan Plan = PlanShards( Limits, *Request, NumAvailable );
		if( !onlyCompute && PlayerInventory )
		{
			FillPotentialSlotsInternal( PlayerInventory, Limits.Type, ShardClass, Plan.NumShards, Returned );
		}
		out_reached.Add( Limits.Type, Plan.Reached );
	}
	// Both types are finished by now, so their returned shards travel together and can use room
	// that was freed when shards left the player's inventory.
	if( player )
	{
		GiveOrDropStacks( Returned, *player );
	}
	return true;
}

// Brings the slots to numShards shards of one class in two passes and leaves in numShards what
// could not be placed. If one shard is wanted and the slots hold none, one and one, the first pass
// takes out both as spares, and the second puts one into the first slot and returns the other.
// With numShards at 0 all slots are emptied.
void AKRBuildableFactory::FillPotentialSlotsInternal( UKRInventoryComponent* playerInventory, EPowerShardType type,
	TSubclassOf<UKRPowerShardDescriptor> shardClass, int32& numShards, TArray<FInventoryStack>& out_returned )
{
	UClass* const ShardClass = shardClass;
	TArray<int32> Slots;
	GetSlotsForPowerShardType( type, Slots );
	Slots.RemoveAll( [ this ]( int32 slot ) { return !mInventoryPotential->IsValidIndex( slot ); } );

	// First every slot gives up what it should not hold. Spare shards of the wanted class are kept at hand for the other slots.
	TArray<int32> NumMissing;
	int32 NumSpare = 0;
	for( const int32 Slot : Slots )
	{
		const FInventoryStack Stack = mInventoryPotential->GetStackFromIndex( Slot );
		const bool IsWantedClass = Stack.HasItems() && Stack.Item.IsOf( ShardClass );
		const int32 NumWanted = numShards > 0 ? FMath::Min( numShards, mInventoryPotential->GetSlotSize( Slot, ShardClass ) ) : 0;
		const int32 NumKept = IsWantedClass ? FMath::Min( Stack.NumItems, NumWanted ) : 0;
		if( Stack.HasItems() && Stack.NumItems > NumKept )
		{
			mInventoryPotential->RemoveFromIndex( Slot, Stack.NumItems - NumKept );
			if( IsWantedClass )
			{
				NumSpare += Stack.NumItems - NumKept;
			}
			else
			{
				// NumKept is 0 for a foreign class, so the whole stack was removed and can be
				// returned as it is.
				out_returned.Add( Stack );
			}
		}
		NumMissing.Add( NumWanted - NumKept );
		numShards -= NumWanted;
	}

	for( int32 Index = 0; Index < Slots.Num(); ++Index )
	{
		const int32 NumToAdd = FMath::Min( NumMissing[ Index ], NumSpare + playerInventory->GetNumItems( ShardClass ) );
		const bool CanAdd = NumToAdd > 0 && mInventoryPotential->IsItemAllowed( ShardClass, Slots[ Index ] );
		const int32 NumAdded = CanAdd ? mInventoryPotential->AddStackToIndex( Slots[ Index ], FInventoryStack( NumToAdd, ShardClass ), true ) : 0;
		// Spares are used up before the player pays, and the player loses only what was really
		// added. Anything the filter refuses therefore stays with its owner.
		const int32 NumFromSpare = FMath::Min( NumAdded, NumSpare );
		if( NumAdded > NumFromSpare )
		{
			playerInventory->Remove( ShardClass, NumAdded - NumFromSpare );
		}
		NumSpare -= NumFromSpare;
		numShards += NumMissing[ Index ] - NumAdded;
	}
	if( NumSpare > 0 )
	{
		out_returned.Emplace( NumSpare, ShardClass );
	}
}

void AKRBuildableFactory::ApplyShardRequests( AKRCharacterPlayer* player, const FKRShardRequests& requests )
{
	TMap<EPowerShardType, float> Reached;
	if( !TryFillPotentialInventory( player, requests, Reached, false ) )
	{
		return;
	}
	// The pending values are set after the transfer, because moving boost shards can trigger
	// OnPotentialInventoryItemChanged, which would replace a lower requested boost with the
	// maximum.
	if( const float* const Boost = Reached.Find( EPowerShardType::PST_ProductionBoost ) )
	{
		SetPendingProductionBoost( *Boost );
	}
	if( const float* const Potential = Reached.Find( EPowerShardType::PST_Overclock ) )
	{
		SetPendingPotential( *Potential );
	}
}

void AKRBuildableFactory::MoveOrDropInventory( UKRInventoryComponent* inventory, AKRCharacterPlayer* player )
{
	if( !inventory || !player || !inventory->HasAuthority() )
	{
		return;
	}
	TArray<FInventoryStack> Stacks;
	inventory->GetInventoryStacks( Stacks );
	// Only solid items can be handed over. The others drop out of this list and are then deleted
	// by Empty.
	UKRInventoryLibrary::RemoveAllItemsNotOfResourceForm( Stacks, EResourceForm::RF_SOLID );
	GiveOrDropStacks( Stacks, *player );
	inventory->Empty();
}
