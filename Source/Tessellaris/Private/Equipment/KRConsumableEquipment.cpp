/*
 * Lets the holder use up the consumable in the active arms slot. A press only plays the effects,
 * at once for the holder and by multicast for the others. Consume is the separate step that eats
 * the item: it passes to the server, applies the effect, counts it in the statistics and takes one
 * item away. Both steps look the item up in the slot again instead of remembering it.
 */
#include "Equipment/KRConsumableEquipment.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/SceneComponent.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Resources/KRConsumableDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConsumableEquipment )

AKRConsumableEquipment::AKRConsumableEquipment()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "DefaultSceneRoot" ) );
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mArmAnimation = EArmEquipment::AE_Consumables;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire );
}

void AKRConsumableEquipment::GetConsumeable( TSubclassOf<UKRConsumableDescriptor>& out_consumeable, int32& out_numConsumeable ) const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character )
	{
		// The out parameters are left untouched here, so a caller must set them beforehand, as
		// FindHeldConsumable does.
		return;
	}
	const UKRInventoryComponentEquipment* const Hands = Character->GetEquipmentSlot( EEquipmentSlot::ES_ARMS );
	const FInventoryStack Stack = Hands->IsValidIndex( Hands->GetActiveIndex() ) ? Hands->GetStackFromIndex( Hands->GetActiveIndex() ) : FInventoryStack();
	UClass* const ItemClass = Stack.Item.ItemClass;
	// An item of another kind gives a null class but still its count, so the count alone does not
	// tell that something can be consumed.
	out_consumeable = ItemClass && ItemClass->IsChildOf( UKRConsumableDescriptor::StaticClass() ) ? ItemClass : nullptr;
	out_numConsumeable = Stack.NumItems;
}

TSubclassOf<UKRConsumableDescriptor> AKRConsumableEquipment::FindHeldConsumable() const
{
	TSubclassOf<UKRConsumableDescriptor> Consumable;
	int32 NumItems = 0;
	GetConsumeable( Consumable, NumItems );
	return NumItems > 0 ? Consumable : nullptr;
}

void AKRConsumableEquipment::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	const TSubclassOf<UKRConsumableDescriptor> Consumable = FindHeldConsumable();
	if( action != EDefaultEquipmentAction::PrimaryFire || actionEvent != EDefaultEquipmentActionEvent::Pressed || !Consumable )
	{
		return;
	}
	// The multicast goes first, because on a host the effects may eat the last item, which destroys this actor.
	if( HasAuthority() )
	{
		Multicast_PlayConsumeEffects( Consumable );
	}
	if( IsLocalInstigator() )
	{
		PlayConsumeEffects( Consumable.GetDefaultObject() );
	}
}

void AKRConsumableEquipment::Multicast_PlayConsumeEffects_Implementation( TSubclassOf<UKRConsumableDescriptor> consumable )
{
	// The holder is left out because the input handler plays the effects for him directly;
	// otherwise he would see them twice.
	if( consumable && !IsLocalInstigator() )
	{
		PlayConsumeEffects( consumable.GetDefaultObject() );
	}
}

void AKRConsumableEquipment::PlayConsumeEffects_Implementation( UKRConsumableDescriptor* consumable ) {}

void AKRConsumableEquipment::Consume()
{
	if( !HasAuthority() )
	{
		Server_Consume();
		return;
	}
	// Looked up anew on the server: if two calls arrive for one last item, the second finds
	// nothing and ends here.
	const TSubclassOf<UKRConsumableDescriptor> Consumable = FindHeldConsumable();
	if( !Consumable )
	{
		return;
	}
	// The effect may kill the character and unequip this, so the slot is looked up first.
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	UKRInventoryComponentEquipment* const Hands = Character->GetEquipmentSlot( EEquipmentSlot::ES_ARMS );
	// Kept from before the effect, so that the item is taken from the slot it was eaten from, even
	// if the active index changes meanwhile.
	const int32 Index = Hands->GetActiveIndex();

	Consumable.GetDefaultObject()->ConsumedBy( Character );
	if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
	{
		Statistics->Stat_ConsumableConsumed( Consumable, 1 );
	}
	Hands->RemoveFromIndex( Index, 1 );
}

void AKRConsumableEquipment::Server_Consume_Implementation() { Consume(); }
