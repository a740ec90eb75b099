/*
 * Carries out what equipment, consumables, decorations and emotes do when they are used. Actions
 * started by a button filter for the press of the primary fire and for the local player, so that
 * one press counts once. Decorations move between inventory and world in two steps, and in both
 * directions the source is removed only after the other side has succeeded.
 */
#include "EquipmentEvents.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Animation/AnimMontage.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Engine/World.h"
#include "Equipment/KRConsumableEquipment.h"
#include "Equipment/KRDowsingStick.h"
#include "Equipment/KREquipmentDecoration.h"
#include "Equipment/KRGolfCartDispenser.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Player/KREmote.h"
#include "Resources/KRConsumableDescriptor.h"
#include "Resources/KRDecorationDescriptor.h"
#include "UI/KRGameUI.h"
#include "World/KRDecorationActor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( EquipmentEvents )

void UEquipmentEvents::FireFlare( AKREquipment* equipment, EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	if( action != EDefaultEquipmentAction::PrimaryFire || actionEvent != EDefaultEquipmentActionEvent::Pressed || !equipment->IsLocalInstigator() )
	{
		return;
	}
	// The equipment itself decides whether the shot can be paid for, and gets told of a refusal so
	// that it can respond.
	if( equipment->CanAffordUse() )
	{
		equipment->ChargeForUse();
	}
	else
	{
		equipment->DidNotAffordUse();
	}
}

void UEquipmentEvents::PointToWater( AKRDowsingStick* fork, EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	UKRGameUI* const GameUI = fork->IsLocalInstigator() ? UKRGameUI::GetOfLocalPlayer( fork->GetWorld() ) : nullptr;
	// A water location of zero is taken to mean that there is nothing to point to.
	if( !GameUI || action != EDefaultEquipmentAction::PrimaryFire || actionEvent != EDefaultEquipmentActionEvent::Pressed || fork->GetWaterLocation().IsZero() )
	{
		return;
	}
	// Clockwise from a yaw of 0 degrees, which is east. North is -Y, as on the compass.
	const FText Directions[] = { NSLOCTEXT( "Notifications", "East", "east" ), NSLOCTEXT( "Notifications", "Southeast", "southeast" ),
		NSLOCTEXT( "Notifications", "South", "south" ), NSLOCTEXT( "Notifications", "Southwest", "southwest" ), NSLOCTEXT( "Notifications", "West", "west" ),
		NSLOCTEXT( "Notifications", "Northwest", "northwest" ), NSLOCTEXT( "Notifications", "North", "north" ),
		NSLOCTEXT( "Notifications", "Northeast", "northeast" ) };
	constexpr int32 NumDirections = UE_ARRAY_COUNT( Directions );
	const FVector Way = fork->GetWaterLocation() - fork->GetInstigatorCharacter()->GetActorLocation();
	// Each direction covers 45 degrees. Yaw can be negative, so a full turn of 8 is added before
	// the remainder is taken: north at -90 gives -2 + 8 = 6, and west at 180 gives 4 + 8 = 12,
	// which wraps to 4.
	const int32 Direction = FMath::RoundToInt32( Way.Rotation().Yaw / ( 360.0 / NumDirections ) ) + NumDirections;
	// The distance ignores height and is converted from centimetres, so 1240 units are shown as 12
	// metres.
	GameUI->ShowTextNotification( FText::Format( NSLOCTEXT( "Notifications", "WaterIsNear", "The fork points {0}: water, {1} metres away." ),
		Directions[ Direction % NumDirections ], FText::AsNumber( FMath::RoundToInt32( Way.Size2D() / 100.0 ) ) ) );
}

void UEquipmentEvents::EatOnOwner( AKRConsumableEquipment* equipment, UKRConsumableDescriptor* consumable )
{
	UAkGameplayStatics::PostEvent( consumable->mConsumeEvent, equipment );
	// The sound is posted wherever this runs, but only the local instigator uses up the item.
	if( equipment->IsLocalInstigator() )
	{
		equipment->Consume();
	}
}

void UEquipmentEvents::HealByBerries( const UKRConsumableDescriptor* consumable, AKRCharacterPlayer* player )
{
	// The amount is fixed and does not depend on the consumable passed in.
	constexpr float HealthPerHandful = 10.f;
	player->GetHealthComponent()->Heal( HealthPerHandful );
}

void UEquipmentEvents::TellFailedPlacement( AKRGolfCartDispenser* dispenser, EGolfCartPlacementError reason )
{
	// Any reason other than clearance gets the general message.
	if( UKRGameUI* const GameUI = UKRGameUI::GetOfLocalPlayer( dispenser->GetWorld() ) )
	{
		GameUI->ShowTextNotification( reason == EGolfCartPlacementError::ERROR_Clearance
				? NSLOCTEXT( "Notifications", "VehicleInTheWay", "Another vehicle is in the way." )
				: NSLOCTEXT( "Notifications", "NoPlaceForVehicle", "There is no place for it here." ) );
	}
}

void UEquipmentEvents::LayDownDecoration( AKREquipmentDecoration* equipment )
{
	const AKRCharacterPlayer* const Character = equipment->GetInstigatorCharacter();
	UKRInventoryComponentEquipment* const Hands = Character->GetEquipmentSlot( EEquipmentSlot::ES_ARMS );
	// The slot is needed twice: to learn which item is held, and later to take one from it.
	const int32 Index = Hands->FindSlotForSlottedInEquipment( equipment );

	const FVector Start = Character->GetPawnViewLocation();
	const FVector End = Start + Character->GetViewRotation().Vector() * equipment->mPlaceDistanceMax;
	// Ignores the character, whose own body could otherwise stop a trace that starts at the eyes.
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( LayDownDecoration ), false, Character );
	FHitResult Hit;
	if( Index == INDEX_NONE || !equipment->GetWorld()->LineTraceSingleByChannel( Hit, Start, End, ECC_Visibility, Params ) )
	{
		return;
	}
	const TSubclassOf<AActor> DecorationClass = UKRDecorationDescriptor::GetDecorationActorClass( Hands->GetStackFromIndex( Index ).Item.ItemClass );
	FActorSpawnParameters Parameters;
	// The actor appears right on the surface that was hit, where a collision check could refuse
	// the spawn.
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	if( DecorationClass && equipment->GetWorld()->SpawnActor<AActor>( DecorationClass, Hit.ImpactPoint, FRotator::ZeroRotator, Parameters ) )
	{
		// Reached only after a successful spawn, so a failed placement costs no item.
		Hands->RemoveFromIndex( Index, 1 );
	}
}

void UEquipmentEvents::PickUpDecoration( AKRDecorationActor* decoration, AKRCharacterPlayer* player )
{
	// The decoration goes only if exactly one item went into the inventory, so a full inventory
	// leaves it in place. One that is already being destroyed is refused, or it could be picked up
	// twice.
	if( decoration->HasAuthority() && IsValid( decoration )
		&& player->GetInventory()->AddStack( FInventoryStack( 1, decoration->GetDecorationDescriptor() ), true ) == 1 )
	{
		decoration->Destroy();
	}
}

/** Plays a montage of the sample game on whichever of the character's two meshes is animated. */
static void PlayGesture( UKREmote& emote, const TCHAR* montagePath )
{
	UAnimMontage* const Montage = LoadObject<UAnimMontage>( nullptr, montagePath );
	emote.PlayEmoteMontage_1P( Montage );
	emote.PlayEmoteMontage_3P( Montage );
}

void UEquipmentEvents::Wave( UKREmote* emote )
{
	PlayGesture( *emote, TEXT( "/Game/Player/Gestures.Montage_Wave" ) );
	emote->PlayEmoteSFX( LoadObject<UAkAudioEvent>( nullptr, TEXT( "/Game/Player/Gestures.Sound_Halloo" ) ) );
}

void UEquipmentEvents::Bow( UKREmote* emote )
{
	// An even number gives the nod and an odd one the deep bow.
	PlayGesture(
		*emote, emote->GetRandomIntegerForEmote() % 2 == 0 ? TEXT( "/Game/Player/Gestures.Montage_Nod" ) : TEXT( "/Game/Player/Gestures.Montage_DeepBow" ) );
}
