#pragma once

#include "Character/KRCharacterAnimInstance.h"
#include "KRCreatureAnimInstance.generated.h"

class AKRCreature;

/** The animation instance of a creature. It tells the animation graph whether the creature feels threatened. */
UCLASS()
class TESSELLARIS_API UKRCreatureAnimInstance : public UKRCharacterAnimInstance
{
	GENERATED_BODY()

public:
	void NativeUpdateAnimation( float deltaSeconds ) override;

protected:
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Creature" )
	TObjectPtr<AKRCreature> mCachedCreature;

	/** Whether the creature is alert or fights. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Creature" )
	bool mIsThreatened = false;
};
