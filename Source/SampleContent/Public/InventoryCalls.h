#pragma once

#include "Inventory/ItemAmount.h"
#include "KRRemoteCallObject.h"
#include "Templates/SubclassOf.h"
#include "InventoryCalls.generated.h"

class AKRItemPickup;

/**
 * The requests with which a player arranges what he carries. Each acts for the owning player's living character only, on his own inventory. A request
 * that the window would not offer is ignored.
 */
UCLASS( config=Game )
class SAMPLECONTENT_API UInventoryCalls : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Moves some items of a stack to an empty slot. */
	UFUNCTION( Server, Reliable )
	void Server_SplitStack( int32 index, int32 numItems );
	/** Lays a stack on the ground, where any player can pick it up. */
	UFUNCTION( Server, Reliable )
	void Server_DropStack( int32 index );
	/** Plants one item of a stack in front of the character, who must stand on the ground. */
	UFUNCTION( Server, Reliable )
	void Server_PlantItem( int32 index );
	/** Takes items out of the central storage, as far as they are there and fit. */
	UFUNCTION( Server, Reliable )
	void Server_TakeFromCentralStorage( FItemAmount amount );
	/** Puts the entries of the central storage into the order of a sorted inventory, for all players. */
	UFUNCTION( Server, Reliable )
	void Server_SortCentralStorage();

	/** What can be planted, with the pickup that each item grows into. */
	UPROPERTY( config )
	TMap<TSubclassOf<UKRItemDescriptor>, TSubclassOf<AKRItemPickup>> mPlants;

private:
	/** Returns the owning player's character if it is alive, or null. */
	AKRCharacterPlayer* GetLivingCharacter() const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UInventoryCalls = false;
};
