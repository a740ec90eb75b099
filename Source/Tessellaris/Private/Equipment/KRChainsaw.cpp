#include "Equipment/KRChainsaw.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRChainsawableInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRChainsaw )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRChainsawableInterface )

bool AKRChainsaw::DoesPlayerHaveChainsawEquipped( const AKRCharacterPlayer* character )
{
	return character && IsValid( Cast<AKRChainsaw>( character->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) ) );
}
