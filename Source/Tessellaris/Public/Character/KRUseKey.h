#pragma once

#include "CoreMinimal.h"
#include "Internationalization/Text.h"

class AKRCharacterPlayer;

namespace KRUseKey
{
	/** Returns the name of the key with which the character's player uses objects, for a look-at text. Returns "N/A" without a character or a player. */
	TESSELLARIS_API FText GetName( const AKRCharacterPlayer* character );
}
