/*
 * Gives the sign its look-at text, in which the name of the character's use key is filled into a
 * localised pattern, and outlines the sign as usable when a character starts looking at it.
 */
#include "Buildables/KRBuildableSpeedSign.h"

#include "Character/KRUseKey.h"
#include "Internationalization/StringTableRegistry.h"
#include "Rendering/KROutlineColor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpeedSign )

FText AKRBuildableSpeedSign::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return FText::Format( LOCTABLE( "Buildables_UI", "Signs/SpeedSign/LookAtDescription/ChangeLimit/Pattern" ), KRUseKey::GetName( byCharacter ) );
}

void AKRBuildableSpeedSign::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	ShowOutlineFor( byCharacter, EOutlineColor::OC_USABLE );
}
