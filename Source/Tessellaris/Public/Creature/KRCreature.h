#pragma once

#include "Character/KRCharacterBase.h"
#include "KRCreature.generated.h"

/** An animal of the world. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCreature : public AKRCharacterBase
{
	GENERATED_BODY()

	// TODO(Creature): movement, behaviour and loot, and counting the death with Stat_CreatureKilled.

public:
	/** Returns whether the creature never attacks. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsPassiveCreature() const { return mIsPassiveCreature; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsArachnid() const { return mIsArachnid; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	bool mIsArachnid = false;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	bool mIsPassiveCreature = false;
};
