#pragma once

#include "Inventory/InventoryStack.h"
#include "UObject/Object.h"
#include "KRFoliageLibrary.generated.h"

class AKRCharacterPlayer;
class UHierarchicalInstancedStaticMeshComponent;
class UKRFoliageResourceUserData;

/**
 * Works out what foliage yields to a player. The seed of an instance is the hash of its location, so a client and the server draw the same items.
 * The component must not be null, and must have a mesh.
 */
UCLASS()
class TESSELLARIS_API UKRFoliageLibrary : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the items of one instance. */
	static TArray<FInventoryStack> GetValidInventoryStacks( const UKRFoliageResourceUserData& userData, uint32 seed );

	/** Returns whether the player has room for all items of the instances together, which out_stacks receives in any case. */
	static bool CheckInventorySpaceAndGetStacks( const AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component,
		TConstArrayView<uint32> seeds, TArray<FInventoryStack>& out_stacks );
	static bool HasPlayerInventorySpaceFor( const AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed );

	/** Gives the player the items of an instance, unless they do not all fit. Server only. */
	static bool TryAddToPlayerInventory( AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed );
	/** Adds items that have room, and counts them for the player's statistics. */
	static void AddPickedUpStacks( AKRCharacterPlayer& player, const TArray<FInventoryStack>& stacks );
};
