/*
 * Runs a crate that holds items in the world, shows itself as an actor representation and destroys
 * itself when its last item is taken. The server creates the inventory and replicates it. The
 * crate's network dormancy follows the players who have it open, and its type selects icon, text
 * and representation.
 */
#include "Inventory/KRCrate.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/Texture2D.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRLooseItem.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCrate )

void AKRCrate::PostActorCreated()
{
	Super::PostActorCreated();
	if( !HasAuthority() )
	{
		return;
	}
	// Clients get the inventory by replication and may have none at first, which is why other
	// methods check mInventory for null.
	mInventory = UKRInventoryLibrary::CreateInventoryComponent( this, TEXT( "Inventory" ) );
	check( mInventory );
	mInventory->OnItemRemovedDelegate.AddDynamic( this, &AKRCrate::OnInventoryItemRemoved );
	mInventory->mClassFilter.BindUObject( this, &AKRCrate::FilterInventoryClasses );
	mInventory->SetIsReplicated( true );
}

void AKRCrate::BeginPlay()
{
	Super::BeginPlay();
	AddAsRepresentation();
	KRLooseItem::KeepWithinReach( *this );
}

void AKRCrate::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	RemoveAsRepresentation();
	Super::EndPlay( endPlayReason );
}

void AKRCrate::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCrate, mInventory );
	// Sent with the first replication only, so the type must be set before then; later changes do
	// not reach clients that already know the crate.
	DOREPLIFETIME_CONDITION( AKRCrate, mCrateType, COND_InitialOnly );
}

bool AKRCrate::IsUseable_Implementation() const { return mInventory && !mInventory->IsEmpty(); }

void AKRCrate::RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	if( player )
	{
		mInteractingPlayers.Add( player );
		// A dormant actor does not replicate, so the crate has to be awake for players to see its
		// content change.
		SetNetDormancy( DORM_Awake );
		FlushNetDormancy();
	}
}

void AKRCrate::UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	// A character that was destroyed while it had the crate open must not keep the crate awake.
	mInteractingPlayers.RemoveAll( [ player ]( const AKRCharacterPlayer* entry ) { return entry == player || !IsValid( entry ); } );
	// Goes dormant again only after the last player has closed it.
	if( mInteractingPlayers.IsEmpty() )
	{
		SetNetDormancy( DORM_DormantAll );
	}
}

void AKRCrate::OnInventoryItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory )
{
	// Runs on removal, so a crate that has not been filled yet is not destroyed by this.
	DestroyIfEmpty();
}

void AKRCrate::DestroyIfEmpty()
{
	if( mInventory && mInventory->IsEmpty() )
	{
		Destroy();
	}
}

UTexture2D* AKRCrate::GetActorRepresentationTexture()
{
	// The icon, text and type methods switch on the same values. A new crate type needs a case in
	// each, or it appears as an ordinary crate.
	switch( mCrateType )
	{
	case EKRCrateType::CT_DeathCrate: return mDeathCrateIcon;
	case EKRCrateType::CT_DismantleCrate: return mDismantleCrateIcon;
	default: return mCrateIcon;
	}
}

FText AKRCrate::GetActorRepresentationText()
{
	switch( mCrateType )
	{
	case EKRCrateType::CT_DeathCrate: return mDeathCrateText;
	case EKRCrateType::CT_DismantleCrate: return mDismantleCrateText;
	default: return mMapText;
	}
}

ERepresentationType AKRCrate::GetActorRepresentationType()
{
	switch( mCrateType )
	{
	case EKRCrateType::CT_DeathCrate: return ERepresentationType::RT_DeathCrate;
	case EKRCrateType::CT_DismantleCrate: return ERepresentationType::RT_DismantleCrate;
	default: return ERepresentationType::RT_Crate;
	}
}
