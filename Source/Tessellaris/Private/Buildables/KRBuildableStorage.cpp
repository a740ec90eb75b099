/*
 * Keeps items in one inventory that its input ports fill and its output ports draw on. BeginPlay
 * sizes the inventory on server and clients alike, then sorts the ports on the server: inputs are
 * remembered for Factory_CollectInput, and outputs are given the inventory itself, so no code here
 * pushes items out.
 */
#include "Buildables/KRBuildableStorage.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableStorage )

AKRBuildableStorage::AKRBuildableStorage( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	PrimaryActorTick.bCanEverTick = false;
	PrimaryActorTick.bStartWithTickEnabled = false;
	NetDormancy = DORM_Initial;
	mForceNetUpdateOnRegisterPlayer = true;
	mToggleDormancyOnInteraction = true;
	mStorageInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "StorageInventory" ) );
}

void AKRBuildableStorage::BeginPlay()
{
	Super::BeginPlay();

	// A grid of 6 by 4 gives 24 slots.
	mStorageInventory->SetDefaultSize( mInventorySizeX * mInventorySizeY );
	mStorageInventory->SetReplicationRelevancyOwner( this );
	if( !HasAuthority() )
	{
		return;
	}
	mInputConnections.Reset();
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			mInputConnections.Add( Connection );
		}
		else if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT )
		{
			Connection->SetInventory( mStorageInventory );
		}
	}
}

void AKRBuildableStorage::Factory_CollectInput_Implementation()
{
	// Room is tested per item before it is stored, so a full storage turns items down while a
	// partly filled one can still accept some.
	const auto HasRoom = [ this ]( const FInventoryItem& item ) { return mStorageInventory->HasEnoughSpaceForItem( item ); };
	const auto Store = [ this ]( const FInventoryStack& stack ) { mStorageInventory->AddStack( stack ); };
	for( UKRFactoryConnectionComponent* const Input : mInputConnections )
	{
		Factory_GrabOfferedItems( *Input, nullptr, HasRoom, Store );
	}
}
