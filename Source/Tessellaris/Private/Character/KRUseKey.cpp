/*
 * Looks up the key text for the use action through the character's controller, or gives "N/A"
 * without either.
 */
#include "Character/KRUseKey.h"

#include "Character/KRCharacterPlayer.h"
#include "Player/KRPlayerController.h"

FText KRUseKey::GetName( const AKRCharacterPlayer* character )
{
	AKRPlayerController* const Controller = character ? character->GetKRPlayerController() : nullptr;
	return Controller ? Controller->GetKeyNameForUseAction() : FText::FromString( TEXT( "N/A" ) );
}
