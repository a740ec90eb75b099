/*
 * Gives each reason for refusing a conveyor its message, looked up by key in the string table
 * Messages_UI. The holograms add the class, not the text, when they refuse a placement, so a key
 * renamed in the table must be renamed here too.
 */
#include "Hologram/KRConveyorDisqualifiers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorDisqualifiers )

UKRCDBeltMustSnap::UKRCDBeltMustSnap() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/Belts/SnapToConveyorPole" ); }

UKRCDConveyorTooLong::UKRCDConveyorTooLong() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/Belts/TooLong" ); }

UKRCDConveyorTooShort::UKRCDConveyorTooShort() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/Belts/TooShort" ); }

UKRCDConveyorTooSteep::UKRCDConveyorTooSteep() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/Belts/TooSteep" ); }

UKRCDConveyorInvalidShape::UKRCDConveyorInvalidShape() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/Belts/InvalidShape" ); }
