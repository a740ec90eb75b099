#pragma once

#include "Character/KRCharacterBase.h"
#include "KRCreature.generated.h"

/** An animal of the world. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCreature : public AKRCharacterBase
{
	GENERATED_BODY()

	// TODO(Creature): movement, behaviour and loot, and counting the death with Stat_CreatureKilled.
};
