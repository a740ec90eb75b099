#pragma once

#include "Equipment/KREquipment.h"
#include "KRChainsaw.generated.h"

/** Hand equipment that fells foliage. */
// TODO(Equipment): fuel and sawing.
UCLASS()
class TESSELLARIS_API AKRChainsaw : public AKREquipment
{
	GENERATED_BODY()

public:
	/** Returns whether the character's hands show a chainsaw. */
	static bool DoesPlayerHaveChainsawEquipped( const AKRCharacterPlayer* character );
};
