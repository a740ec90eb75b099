#pragma once

#include "Creature/KRCreatureActionAnimatedBase.h"
#include "KRCreatureActionAnimated.generated.h"

/** Plays one montage, and ends with it. The action fails if another montage interrupts it. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionAnimated : public UKRCreatureActionAnimatedBase
{
	GENERATED_BODY()

public:
	/** Finishes the action at once if it has no montage. */
	void PerformAction_Implementation() override;

protected:
	void OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted ) override;

	UPROPERTY( EditAnywhere, Category = "Animation" )
	TObjectPtr<UAnimMontage> mActionMontage;

	/** Whether the montage starts with the main phase. Otherwise something else must start it. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	bool mAutoStartAnimation = true;
};
