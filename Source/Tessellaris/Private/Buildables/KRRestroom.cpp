/*
 * Sets up a restroom whose storage has one slot for a single item, and which starts out dormant on
 * the network.
 */
#include "Buildables/KRRestroom.h"

#include "Inventory/KRInventoryComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRestroom )

AKRRestroom::AKRRestroom( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mStorageInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "StorageInventory" ) );
	NetDormancy = DORM_Initial;
	mForceNetUpdateOnRegisterPlayer = true;
	mToggleDormancyOnInteraction = true;
}

void AKRRestroom::BeginPlay()
{
	Super::BeginPlay();
	mStorageInventory->SetDefaultSize( 1 );
	// Slot 0 is the only one that SetDefaultSize has just asked for.
	mStorageInventory->AddArbitrarySlotSize( 0, 1 );
	mStorageInventory->SetReplicationRelevancyOwner( this );
}
