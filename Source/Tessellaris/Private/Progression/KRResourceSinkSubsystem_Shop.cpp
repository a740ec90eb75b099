/*
 * Sells schematics for coupons that the player carries in the inventory, not for the sink's own
 * balance of coupons. PurchaseResourceSinkSchematics asks the schematic manager whether the whole
 * order would be granted, checks the price, removes the coupons, grants the schematics and then
 * reports each one. Nothing is taken or granted until the checks have passed.
 */
#include "Progression/KRResourceSinkSubsystem.h"

#include "Character/KRCharacterPlayer.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameplayEventTags.h"
#include "KRTelemetryEvent.h"
#include "Logging/MessageLog.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"

// Adds up in 64 bits and caps the result at MAX_int32, so a large order cannot wrap into a
// negative price. A schematic listed twice is counted twice. Costs in other items only give a
// warning and do not enter the price.
int32 AKRResourceSinkSubsystem::GetCostOfSchematics( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const
{
	const UClass* const Coupon = UKRResourceSinkSettings::GetCouponClass(); // mCouponClass is null on clients.
	int64 NumCoupons = 0;
	for( const TSubclassOf<UKRSchematic> Schematic : schematics )
	{
		for( const FItemAmount& Cost : UKRSchematic::GetCost( Schematic ) )
		{
			if( Coupon && Cost.ItemClass && Cost.ItemClass->IsChildOf( Coupon ) )
			{
				NumCoupons += Cost.Amount;
				continue;
			}
			const FString Message = FString::Printf( TEXT( "Unsupported cost found (%s) for schematic %s" ),
				*UKRItemDescriptor::GetItemDescription( Cost.ItemClass ).ToString(), *UKRSchematic::GetSchematicDisplayName( Schematic ).ToString() );
			FMessageLog( TEXT( "Resource sink subsystem" ) ).Warning( FText::FromString( Message ) );
		}
	}
	return int32( FMath::Min<int64>( NumCoupons, MAX_int32 ) );
}

bool AKRResourceSinkSubsystem::CanAffordResourceSinkSchematics(
	UKRInventoryComponent* playerInventory, const TArray<TSubclassOf<UKRSchematic>>& schematics ) const
{
	const TSubclassOf<UKRItemDescriptor> Coupon = UKRResourceSinkSettings::GetCouponClass();
	return playerInventory && Coupon && playerInventory->HasItems( Coupon, GetCostOfSchematics( schematics ) );
}

bool AKRResourceSinkSubsystem::PurchaseResourceSinkSchematics( UKRInventoryComponent* playerInventory, const TArray<TSubclassOf<UKRSchematic>>& schematics )
{
	AKRCharacterPlayer* const Buyer = playerInventory ? Cast<AKRCharacterPlayer>( playerInventory->GetOwner() ) : nullptr;
	AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() );
	// The manager's answer covers the order as a whole, so a buyer does not pay for schematics of
	// which some would then be refused.
	if( !HasAuthority() || !Buyer || !Manager || !Manager->WouldGrantWholeOrder( schematics, *Buyer )
		|| !CanAffordResourceSinkSchematics( playerInventory, schematics ) )
	{
		return false;
	}
	// The price is 0 when GetCost returns nothing, as it does while the game rule for free unlocks
	// is on.
	if( const int32 Price = GetCostOfSchematics( schematics ); Price > 0 )
	{
		playerInventory->Remove( UKRResourceSinkSettings::GetCouponClass(), Price );
	}
	Manager->GiveAccessToSchematics( schematics, Buyer );
	for( const TSubclassOf<UKRSchematic> Schematic : schematics )
	{
		ReportPurchase( Schematic, *Buyer );
	}
	return true;
}

void AKRResourceSinkSubsystem::ReportPurchase( TSubclassOf<UKRSchematic> schematic, const AKRCharacterPlayer& buyer ) const
{
	if( const FGameplayTag Tag = UKRSchematic::GetSchematicUnlockTag( schematic ); Tag.IsValid() )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), Tag, buyer.GetKRPlayerController(), 1 );
	}
	// Sent once for a schematic, however many tapes it unlocks.
	if( !UKRSchematic::GetUnlocksOfClass<UKRUnlockTape>( schematic ).IsEmpty() )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::PickedUpBoomboxTape, buyer.GetKRPlayerController(), 1 );
	}
	if( UKRSchematic::GetType( schematic ) == ESchematicType::EST_ResourceSink )
	{
		SubmitTelemetryEvent( GetWorld(), TEXT( "in_game_purchase" ),
			[ & ]( UDJSONObject& event )
			{
				event.AddStringField( TEXT( "store_type" ), TEXT( "vorpexshop" ) );
				event.AddStringField( TEXT( "item_purchased" ), schematic->GetName() );
				event.AddStringField( TEXT( "currency" ), TEXT( "coupons" ) );
				// Prices this schematic alone, so the amounts of an order can be added up.
				event.AddIntegerField( TEXT( "amount" ), GetCostOfSchematics( { schematic } ) );
				AddPlayDurationField( event, GetWorld() );
			} );
	}
}
