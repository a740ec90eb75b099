/*
 * Answers a player's query with the plain valid state, whatever the location or component hit, and
 * turns a use into a call of OnInteract, which requires a character.
 */
#include "Character/KRInteractActor.h"

#include "Character/KRCharacterPlayer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInteractActor )

void AKRInteractActor::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	out_useState.SetUseState( UKRUseState_Valid::StaticClass() );
}

void AKRInteractActor::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	check( byCharacter );
	OnInteract( byCharacter );
}
