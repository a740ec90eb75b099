/*
 * Turns a press of primary fire into a decoration spawned by the server. Only the local player's
 * machine sends the request, through Server_PrimaryFire.
 */
#include "Equipment/KREquipmentDecoration.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentDecoration )

AKREquipmentDecoration::AKREquipmentDecoration()
{
	mArmAnimation = EArmEquipment::AE_Generic1Hand;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire );
}

void AKREquipmentDecoration::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	if( action == EDefaultEquipmentAction::PrimaryFire && actionEvent == EDefaultEquipmentActionEvent::Pressed )
	{
		OnPrimaryFirePressed();
	}
}

void AKREquipmentDecoration::OnPrimaryFirePressed()
{
	if( IsLocalInstigator() )
	{
		Server_PrimaryFire();
	}
}

bool AKREquipmentDecoration::Server_PrimaryFire_Validate() { return true; }

void AKREquipmentDecoration::Server_PrimaryFire_Implementation()
{
	// The request can arrive after the equipment was put away; without an instigator nothing is
	// spawned.
	if( GetInstigatorCharacter() )
	{
		SpawnDecoration();
	}
}
