/*
 * Answers what dismantling asks of a drill standing in the world: what is given back, where it
 * appears, which name is shown and when the outline is drawn. The name and the returned item both
 * come from mItemClass.
 */
#include "HandDrill.h"

#include "Character/KRCharacterPlayer.h"
#include "Rendering/KROutlineComponent.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( HandDrill )

void AHandDrill::GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	out_refund.Append( GetDismantleInventoryReturns() );
	// The drill itself comes back as one item, whatever noBuildCostEnabled says.
	out_refund.Add( FInventoryStack( 1, mItemClass ) );
}

FVector AHandDrill::GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const
{
	// With no radius, the refund appears exactly at the drill, wherever the player aims.
	out_radius = 0.f;
	return GetActorLocation();
}

void AHandDrill::StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	if( byCharacter && byCharacter->GetOutline() )
	{
		byCharacter->GetOutline()->ShowOutline( this, EOutlineColor::OC_DISMANTLE, true, false );
	}
}

void AHandDrill::StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	if( byCharacter && byCharacter->GetOutline() )
	{
		byCharacter->GetOutline()->HideOutline( this );
	}
}

FText AHandDrill::GetDismantleDisplayName_Implementation( AKRCharacterPlayer* byCharacter ) const { return UKRItemDescriptor::GetItemName( mItemClass ); }
