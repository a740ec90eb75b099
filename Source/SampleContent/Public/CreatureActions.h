#pragma once

#include "AI/KRActionScorer.h"
#include "Creature/KRCreatureInterruptTest.h"
#include "CreatureActions.generated.h"

/** Prefers an action when its target is close, and forbids it when the target is too close or out of reach. */
UCLASS()
class SAMPLECONTENT_API UTargetDistanceScorer : public UKRActionScorer
{
	GENERATED_BODY()

public:
	bool GetScore_Implementation( float& out_score ) const override;

private:
	const AActor* FindTarget() const;

	UPROPERTY( EditAnywhere, Category = "Scorer" )
	float mReach = 200.f;

	UPROPERTY( EditAnywhere, Category = "Scorer" )
	float mMinDistance = 0.f;
};

/** Is true for a creature that has lost much of its health. */
UCLASS()
class SAMPLECONTENT_API UWoundedTest : public UKRCreatureInterruptTest
{
	GENERATED_BODY()

public:
	bool ExecuteCheck_Implementation() const override;

private:
	/** The share of its health below which a creature counts as wounded. */
	UPROPERTY( EditAnywhere, Category = "Test" )
	float mHealthShare = 0.5f;
};
