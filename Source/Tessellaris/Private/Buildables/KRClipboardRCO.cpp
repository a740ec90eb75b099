/*
 * Finds the character that the owning player controls, or null if there is no controller or its
 * pawn is not an AKRCharacterPlayer.
 */
#include "Buildables/KRClipboardRCO.h"

#include "Character/KRCharacterPlayer.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRClipboardRCO )

AKRCharacterPlayer* UKRClipboardRCO::GetPastingPlayer() const
{
	const AKRPlayerController* const Controller = GetOwnerPlayerController();
	return Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
}
