/*
 * Works out which items a piece of foliage yields and puts them into a player's inventory. The
 * drops come from the resource data on the static mesh and are rolled with a seed, and the merged
 * stacks are then tested against the free space. HasPlayerInventorySpaceFor only asks, while
 * TryAddToPlayerInventory repeats the test and then adds the stacks and counts them in the
 * statistics.
 */
#include "World/KRFoliageLibrary.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "World/KRFoliageResourceUserData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageLibrary )

// Callers roll once to test the space and again to give the items, so the same seed has to lead to
// the same stacks.
TArray<FInventoryStack> UKRFoliageLibrary::GetValidInventoryStacks( const UKRFoliageResourceUserData& userData, uint32 seed )
{
	TArray<FInventoryStack> Stacks;
	for( const FItemDropWithChance& Item : userData.mPickupItems )
	{
		const int32 NumItems = IsValid( *Item.Drop.ItemClass ) && Item.ShouldDrop( seed ) ? Item.Drop.GetRandomItemAmount( seed ) : 0;
		if( NumItems > 0 )
		{
			Stacks.Emplace( NumItems, Item.Drop.ItemClass );
		}
	}
	return Stacks;
}

bool UKRFoliageLibrary::CheckInventorySpaceAndGetStacks( const AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component,
	TConstArrayView<uint32> seeds, TArray<FInventoryStack>& out_stacks )
{
	check( component && component->GetStaticMesh() );
	out_stacks.Reset();
	const UKRFoliageResourceUserData* const UserData = UKRFoliageResourceUserData::Find( component->GetStaticMesh() );
	if( !UserData )
	{
		return true;
	}
	for( const uint32 Seed : seeds )
	{
		for( const FInventoryStack& Stack : GetValidInventoryStacks( *UserData, Seed ) )
		{
			// Merged before the test, because two yields may each fit alone but not together.
			UKRInventoryLibrary::MergeInventoryItem( out_stacks, Stack );
		}
	}
	const UKRInventoryComponent* const Inventory = player ? player->GetInventory() : nullptr;
	// No inventory counts as enough space here, which is why TryAddToPlayerInventory tests for one
	// first.
	return out_stacks.IsEmpty() || !Inventory || Inventory->HasEnoughSpaceForStacks( out_stacks );
}

bool UKRFoliageLibrary::HasPlayerInventorySpaceFor( const AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed )
{
	TArray<FInventoryStack> Stacks;
	return CheckInventorySpaceAndGetStacks( player, component, MakeArrayView( &seed, 1 ), Stacks );
}

bool UKRFoliageLibrary::TryAddToPlayerInventory( AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed )
{
	check( player );
	if( !player->GetInventory() )
	{
		return false;
	}
	TArray<FInventoryStack> Stacks;
	if( !CheckInventorySpaceAndGetStacks( player, component, MakeArrayView( &seed, 1 ), Stacks ) )
	{
		UE_LOG( LogGame, Warning, TEXT( " Inventory is full " ) );
		return false;
	}
	AddPickedUpStacks( *player, Stacks );
	return true;
}

// The player must have an inventory; it is used here without a test.
void UKRFoliageLibrary::AddPickedUpStacks( AKRCharacterPlayer& player, const TArray<FInventoryStack>& stacks )
{
	player.GetInventory()->AddStacks( stacks );
	if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( player.GetWorld() ) )
	{
		Statistics->Stat_ItemsPickedUp( stacks, player.GetPlayerState<AKRPlayerState>() );
	}
}
