/*
 * Sells resource sink schematics and puts the items they give into the shop's own inventory. A
 * purchase passes from the affordability test through the space test to the subsystem, which
 * carries it out, and only then are the items added. Without a game mode the subsystem stays unset
 * and every purchase fails.
 */
#include "Buildables/KRBuildableResourceSinkShop.h"

#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRUnlockTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableResourceSinkShop )

// Collects the items of all give-item unlocks. A schematic listed twice contributes its items
// twice, and other kinds of unlock contribute none.
static TArray<FInventoryStack> GetItemsOfPurchase( const TArray<TSubclassOf<UKRSchematic>>& schematics )
{
	TArray<FInventoryStack> Stacks;
	for( const TSubclassOf<UKRSchematic> Schematic : schematics )
	{
		for( const UKRUnlockGiveItem* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockGiveItem>( Schematic ) )
		{
			for( const FItemAmount& Item : Unlock->mItemsToGive )
			{
				Stacks.Emplace( Item.Amount, Item.ItemClass );
			}
		}
	}
	return Stacks;
}

AKRBuildableResourceSinkShop::AKRBuildableResourceSinkShop() { mShopInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "ShopInventory" ) ); }

void AKRBuildableResourceSinkShop::BeginPlay()
{
	Super::BeginPlay();

	// Set here rather than in the constructor, which runs before values edited in a derived
	// Blueprint are applied.
	mShopInventory->SetDefaultSize( mShopInventoryDefaultSize );
	// A client has no game mode, but its content may spawn a shop that has authority there, even before the subsystem has arrived.
	if( GetWorld()->GetAuthGameMode() )
	{
		mResourceSinkSubsystem = AKRResourceSinkSubsystem::Get( GetWorld() );
		check( mResourceSinkSubsystem );
	}
}

bool AKRBuildableResourceSinkShop::CanInventoryFitPlannedPurchase( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const
{
	return mShopInventory->HasEnoughSpaceForStacks( GetItemsOfPurchase( schematics ) );
}

bool AKRBuildableResourceSinkShop::PurchaseResourceSinkSchematics( UKRInventoryComponent* playerInventory, const TArray<TSubclassOf<UKRSchematic>>& schematics )
{
	// The order matters, since evaluation stops at the first failure. The purchase itself comes
	// last, so nothing is bought that the player cannot afford or the shop cannot hold.
	const bool IsPurchased = mResourceSinkSubsystem && mResourceSinkSubsystem->CanAffordResourceSinkSchematics( playerInventory, schematics )
		&& CanInventoryFitPlannedPurchase( schematics ) && mResourceSinkSubsystem->PurchaseResourceSinkSchematics( playerInventory, schematics );
	if( IsPurchased )
	{
		// Uses the same list that was tested for space above, so the two must keep coming from the
		// same function.
		mShopInventory->AddStacks( GetItemsOfPurchase( schematics ) );
	}
	return IsPurchased;
}
