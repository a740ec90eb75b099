/*
 * Tells a player who looks at a decoration whether it fits into the inventory. HasRoomFor decides
 * both the use state and the colour of the outline, so the two follow the same rule. The look-at
 * text is then chosen from the use state. The descriptor is replicated because clients need it for
 * the test and for the name.
 */
#include "World/KRDecorationActor.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KROutlineComponent.h"
#include "Resources/KRDecorationDescriptor.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDecorationActor )

void AKRDecorationActor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDecorationActor, mDecorationDescriptor );
}

bool AKRDecorationActor::HasRoomFor( const AKRCharacterPlayer* character ) const
{
	const UKRInventoryComponent* const Inventory = character ? character->GetInventory() : nullptr;
	// Asks for room for a single item. A missing character, inventory or descriptor also gives
	// false, and so shows up as a full inventory.
	return Inventory && mDecorationDescriptor && Inventory->HasEnoughSpaceForStack( FInventoryStack( 1, mDecorationDescriptor ) );
}

void AKRDecorationActor::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	out_useState.SetUseState( HasRoomFor( byCharacter ) ? UKRUseState_Valid::StaticClass() : UKRUseState_FullInventory::StaticClass() );
}

FText AKRDecorationActor::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	if( !mDecorationDescriptor )
	{
		return FText::GetEmpty();
	}
	const FText ItemName = UKRItemDescriptor::GetItemName( mDecorationDescriptor );
	// The classes are compared exactly, so any other state, even one derived from these two, gets
	// the empty text at the end.
	if( state.State == UKRUseState_Valid::StaticClass() )
	{
		return FText::Format( LOCTABLE( "General_UI", "World/DecorationActor/LookAtDescription/Pattern" ), KRUseKey::GetName( byCharacter ), ItemName );
	}
	if( state.State == UKRUseState_FullInventory::StaticClass() )
	{
		return FText::Format( LOCTABLE( "General_UI", "World/DecorationActor/NotEnoughSpaceForDecoration/Pattern" ), ItemName );
	}
	return FText::GetEmpty();
}

void AKRDecorationActor::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr;
	if( Outline && !AKRHUD::IsInTavriMode( *byCharacter ) )
	{
		Outline->ShowOutline( this, HasRoomFor( byCharacter ) ? EOutlineColor::OC_USABLE : EOutlineColor::OC_RED, true, false );
	}
}

void AKRDecorationActor::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// The HUD mode is not asked here, so an outline shown before the mode began is still hidden.
	if( UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr )
	{
		Outline->HideOutline( this );
	}
}
