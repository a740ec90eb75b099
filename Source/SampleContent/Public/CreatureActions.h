#pragma once

#include "AI/KRActionScorer.h"
#include "Creature/KRCreatureAction.h"
#include "CreatureActions.generated.h"

class UKRDamageType;

/** Prefers an action when the creature's target is close, and forbids it when the target is out of reach. */
UCLASS()
class SAMPLECONTENT_API UTargetDistanceScorer : public UKRActionScorer
{
	GENERATED_BODY()

public:
	bool GetScore_Implementation( float& out_score ) const override;

private:
	UPROPERTY( EditAnywhere, Category = "Scorer" )
	float mReach = 200.f;
};

/** Hurts the creature's target. */
UCLASS()
class SAMPLECONTENT_API UBiteAction : public UKRCreatureAction
{
	GENERATED_BODY()

public:
	void PerformAction_Implementation() override;

private:
	UPROPERTY( EditAnywhere, Category = "Bite" )
	float mDamage = 10.f;

	UPROPERTY( EditAnywhere, Category = "Bite" )
	TSubclassOf<UKRDamageType> mDamageType;
};
