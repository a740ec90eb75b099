/*
 * Lets a player look at the item nearest to the aimed spot on a conveyor and take it. The look
 * step finds the item on the chain, outlines it and stores a copy with its index in the use state,
 * which the description and the use step read later. With authority the use step takes the item
 * directly. Otherwise it sends a request, and the item is looked up afresh by offset and class,
 * because an index seen elsewhere may be out of date by then. Items are given to the inventory
 * first and removed from the conveyor second.
 */
#include "Buildables/KRBuildableConveyorBase.h"

#include "AkGameplayStatics.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/StaticMeshComponent.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Conveyors/KRConveyorUse.h"
#include "Engine/Engine.h"
#include "Internationalization/StringTableRegistry.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KROutlineComponent.h"
#include "Resources/KRResourceSettings.h"

// False for an empty item or a player without an inventory. The outline colour, the predicted
// feedback and the real pickup all ask this one function, so they follow the same rule.
static bool HasRoomForConveyorItem( const AKRCharacterPlayer& player, const FInventoryItem& item )
{
	return item.IsValid() && player.GetInventory() && player.GetInventory()->HasEnoughSpaceForItem( item );
}

/** Puts the item into the player's inventory. Returns false, and changes nothing, if it does not fit. */
static bool GiveConveyorItem( AKRCharacterPlayer& player, const FInventoryItem& item )
{
	// The check for room runs before AddStack, so a full inventory is never touched.
	return HasRoomForConveyorItem( player, item ) && player.GetInventory()->AddStack( FInventoryStack( item ) ) > 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Looking at an item

/** Makes an outline proxy stand where the chain's item of this index is. The proxy may be null. */
static void PlaceConveyorItemProxy( UStaticMeshComponent* proxy, const AKRConveyorChainActor& chain, const FConveyorBeltItem& item, int32 index )
{
	if( proxy )
	{
		FVector Location = FVector::ZeroVector;
		FRotator Rotation = FRotator::ZeroRotator;
		chain.GetLocationAndRotationOfItem( index, Location, Rotation );
		proxy->SetStaticMesh( UKRItemDescriptor::GetItemMesh( item.Item.ItemClass ) );
		proxy->SetWorldLocationAndRotation( Location, Rotation );
	}
}

// Runs the search once and derives both the outline and the use state from its result, so what the
// player sees and what a use would do refer to the same item.
void AKRBuildableConveyorBase::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	int32 Index = INDEX_NONE;
	const FConveyorBeltItem* const Item = mConveyorChainActor ? mConveyorChainActor->FindItemClosestToLocation( atLocation, true, Index ) : nullptr;
	// The outline is for the player who is looking, so only a locally controlled character gets
	// one. Without a mesh the proxy would have nothing to show.
	const bool IsShown = Item && byCharacter && byCharacter->IsLocallyControlled() && UKRItemDescriptor::GetItemMesh( Item->Item.ItemClass );
	// True only if IsShown is, so the item and the character are known to exist wherever CanPickUp
	// holds.
	const bool CanPickUp = IsShown && HasRoomForConveyorItem( *byCharacter, Item->Item );

	if( UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr )
	{
		if( IsShown )
		{
			Outline->ShowOutline( this, CanPickUp ? EOutlineColor::OC_USABLE : EOutlineColor::OC_RED, false, false );
			PlaceConveyorItemProxy( Outline->FindOrAddOutlineProxy( this, TEXT( "ConveyorItem" ) ), *mConveyorChainActor, *Item, Index );
		}
		else
		{
			// Needed when the view moves from an item to a bare stretch, or the old outline would
			// stay.
			Outline->HideOutline( this );
		}
	}

	if( !Item )
	{
		out_useState.SetUseState( UKRUseState_ConveyorBeltEmpty::StaticClass() );
	}
	else if( CanPickUp )
	{
		// The class must be set before the cast, which expects AdditionalData to be of exactly
		// this kind.
		out_useState.SetUseState( UKRUseState_ConveyorBeltValid::StaticClass() );
		UKRUseState_ConveyorBeltValid* const State = CastChecked<UKRUseState_ConveyorBeltValid>( out_useState.AdditionalData );
		// The state keeps a copy, not the pointer, because the chain's items go on changing after
		// this call.
		State->mItem = *Item;
		State->mItemIndex = Index;
	}
	else
	{
		out_useState.SetUseState( UKRUseState_ConveyorBeltFullInventory::StaticClass() );
		CastChecked<UKRUseState_ConveyorBeltFullInventory>( out_useState.AdditionalData )->mItem = *Item;
	}
}

// Turns the state left by UpdateUseState into text. A cast of missing or different data gives
// null, so an empty belt ends at the empty text.
FText AKRBuildableConveyorBase::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	if( const auto* const Full = Cast<UKRUseState_ConveyorBeltFullInventory>( state.AdditionalData ); Full && Full->mItem.Item.IsValid() )
	{
		return FText::Format(
			LOCTABLE( "Buildables_UI", "ConveyorBelts/NotEnoughSpace/Pattern" ), UKRItemDescriptor::GetItemName( Full->mItem.Item.ItemClass ), mDisplayName );
	}
	if( const auto* const Valid = Cast<UKRUseState_ConveyorBeltValid>( state.AdditionalData ); Valid && Valid->mItem.Item.IsValid() )
	{
		const FText KeyName = KRUseKey::GetName( byCharacter );
		return FText::Format( LOCTABLE( "Buildables_UI", "ConveyorBelts/LookAtDescription/PickUp/Pattern" ), KeyName,
			UKRItemDescriptor::GetItemName( Valid->mItem.Item.ItemClass ), mDisplayName );
	}
	return FText::GetEmpty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Picking it up

void AKRBuildableConveyorBase::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// Only the valid state leads to a pickup. An empty belt, a full inventory or missing data all
	// give null here and end the use.
	const UKRUseState_ConveyorBeltValid* const Valid = Cast<UKRUseState_ConveyorBeltValid>( state.AdditionalData );
	if( !Valid || !byCharacter )
	{
		return;
	}
	if( !HasAuthority() )
	{
		RequestPickUp( *byCharacter, Valid->mItem, Valid->mItemIndex );
	}
	else if( mConveyorChainActor )
	{
		PickUpFromChain( *byCharacter, Valid->mItemIndex );
	}
	else
	{
		PickUpFromOwnList( *byCharacter, Valid->mItemIndex );
	}
}

// Sends the offset and the class of the item instead of its index, since the server's items may
// have shifted in the meantime. Nothing is added to the inventory here.
void AKRBuildableConveyorBase::RequestPickUp( AKRCharacterPlayer& player, const FConveyorBeltItem& item, int32 index )
{
	const AKRConveyorChainSubsystem* const Subsystem = AKRConveyorChainSubsystem::Get( GetWorld() );
	const AKRPlayerController* const Controller = Cast<AKRPlayerController>( player.GetController() );
	UKRConveyorRemoteCallObject* const RemoteCalls = Controller ? Controller->GetRemoteCallObjectOfClass<UKRConveyorRemoteCallObject>() : nullptr;
	if( !Subsystem || !RemoteCalls || !player.IsLocallyControlled() || index == INDEX_NONE || !item.Item.IsValid() )
	{
		return;
	}
	RemoteCalls->Server_OnUse( this, &player, item.Offset, static_cast<uint16>( Subsystem->GetItemDescriptorIndex( item.Item.ItemClass ) ) );

	// The player gets the feedback at once. The item itself moves when the server has answered.
	const FConveyorBeltItem* const Predicted = mConveyorChainActor ? mConveyorChainActor->GetItemForIndex( index ) : nullptr;
	// The item is looked up again by index. If it has gone or no longer fits, the request is still
	// sent, but the player gets no feedback in advance.
	if( Predicted && HasRoomForConveyorItem( player, Predicted->Item ) )
	{
		PlayPickupFX( index );
		player.OnPickUpItem();
	}
}

// Finds the requested item again from the offset and class the client saw. If there is no match
// within the tolerance, nothing happens.
void AKRBuildableConveyorBase::OnUseServerRepInput( AKRCharacterPlayer* byCharacter, float itemOffset, TSubclassOf<UKRItemDescriptor> itemClass )
{
	// The item has moved on while the request was on its way.
	constexpr float AllowedDelay = 0.25f;
	constexpr float LeastTolerance = 300.f;
	// At a speed of 780 the delay accounts for 195, so the minimum of 300 applies. At 2000 the
	// tolerance is 500. The two are equal at 1200.
	const float Tolerance = FMath::Max( mSpeed * AllowedDelay, LeastTolerance );

	int32 Index = INDEX_NONE;
	if( byCharacter && mConveyorChainActor && mConveyorChainActor->FindItemClosestToOffset( itemOffset, Tolerance, true, Index, itemClass ) )
	{
		PickUpFromChain( *byCharacter, Index );
	}
}

// The caller must have checked that there is a chain. An index that no longer leads to an item, or
// an item that does not fit, leaves both chain and inventory as they were.
void AKRBuildableConveyorBase::PickUpFromChain( AKRCharacterPlayer& player, int32 index )
{
	const FConveyorBeltItem* const Item = mConveyorChainActor->GetItemForIndex( index );
	if( !Item || !GiveConveyorItem( player, Item->Item ) )
	{
		return;
	}
	// A remote player has already had the sound from RequestPickUp on their own machine.
	if( player.IsLocallyControlled() )
	{
		PlayPickupFX( index );
	}
	// Must come after the sound, which looks up its position by this index, and after the item has
	// been given. The Item pointer should not be used beyond this call.
	mConveyorChainActor->Factory_RemoveItemAt( index, Item->Item.ItemClass );
	player.OnPickUpItem();
}

// Counterpart of PickUpFromChain for a conveyor without a chain, whose items are in mItems.
void AKRBuildableConveyorBase::PickUpFromOwnList( AKRCharacterPlayer& player, int32 index )
{
	// The index was stored when the player looked, so the list may have become shorter since then.
	if( !mItems.Items.IsValidIndex( index ) || !mItems.Items[ index ].Item.IsValid() )
	{
		return;
	}
	if( !GiveConveyorItem( player, mItems.Items[ index ].Item ) )
	{
		GEngine->AddOnScreenDebugMessage( INDEX_NONE, 5.f, FColor::Green, TEXT( "Your inventory is full!!!!!!!!!!!!" ) );
		return;
	}
	Factory_RemoveItemAt( index );
	player.OnPickUpItem();
}

// Reads the sound from the default object of the drop class, so no pickup has to be spawned. The
// item must still be on the chain, because its index gives the position. Without a chain or a
// sound nothing is played.
void AKRBuildableConveyorBase::PlayPickupFX( int32 itemIndex ) const
{
	const TSubclassOf<AKRItemPickup_Spawnable> DropClass = GetDefault<UKRResourceSettings>()->mItemDropClass.LoadSynchronous();
	UAkAudioEvent* const Sound = DropClass ? DropClass.GetDefaultObject()->GetPickupSound() : nullptr;
	if( !Sound || !mConveyorChainActor )
	{
		return;
	}
	FVector Location = GetActorLocation();
	FRotator Rotation = FRotator::ZeroRotator;
	mConveyorChainActor->GetLocationAndRotationOfItem( itemIndex, Location, Rotation );
	UAkGameplayStatics::PostEventAtLocation( Sound, Location, Rotation, mConveyorChainActor );
}
