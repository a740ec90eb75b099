#pragma once

#include "Equipment/KREquipment.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "EquipmentEvents.generated.h"

class AKRConsumableEquipment;
class AKRDecorationActor;
class AKRDowsingStick;
class AKREquipmentDecoration;
class AKRGolfCartDispenser;
class UKRConsumableDescriptor;
class UKREmote;
enum class EGolfCartPlacementError : uint8;

/** The bodies of the events that the sample game's equipment and emotes answer. */
UCLASS()
class SAMPLECONTENT_API UEquipmentEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Pays for a flare when primary fire is pressed. The action runs on the owner and on the server, and only the owner charges. */
	UFUNCTION()
	static void FireFlare( AKREquipment* equipment, EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent );

	/** Tells the holder in which direction the nearest water lies, and how far, when primary fire is pressed. Tells nothing if there is none. */
	UFUNCTION()
	static void PointToWater( AKRDowsingStick* fork, EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent );

	/** Plays the sound of eating on every machine, and has the owner eat one item. */
	UFUNCTION()
	static void EatOnOwner( AKRConsumableEquipment* equipment, UKRConsumableDescriptor* consumable );
	UFUNCTION()
	static void HealByBerries( const UKRConsumableDescriptor* consumable, AKRCharacterPlayer* player );

	/** Tells the player why a folded vehicle stays in his hands. */
	UFUNCTION()
	static void TellFailedPlacement( AKRGolfCartDispenser* dispenser, EGolfCartPlacementError reason );

	/** Takes one item from the hands, and lays it on the spot that the player looks at. Does nothing if that is out of reach. */
	UFUNCTION()
	static void LayDownDecoration( AKREquipmentDecoration* equipment );
	/** Puts a decoration from the ground into the player's inventory. */
	UFUNCTION()
	static void PickUpDecoration( AKRDecorationActor* decoration, AKRCharacterPlayer* player );

	UFUNCTION()
	static void Wave( UKREmote* emote );
	/** Plays one of two bows, as the emote's random integer says. */
	UFUNCTION()
	static void Bow( UKREmote* emote );
};
