#pragma once

#include "AI/KRAction.h"
#include "Creature/KRCreatureAction.h"
#include "Creature/KRCreatureInterruptTest.h"
#include "MindTypes.generated.h"

/** An action that goes on until it is told to end. */
UCLASS()
class UEndlessAction : public UKRCreatureAction
{
	GENERATED_BODY()

public:
	UEndlessAction()
	{
		mActionDuration = FFloatInterval(0.f, 0.f);
		mActionRecoveryTime = 0.f;
		mActionCooldown = 0.f;
		mCancelsOnStateChange = false;
	}

	/** Whether ExecuteAction refuses, although the action could be performed. */
	bool bRefuses = false;
	virtual bool ExecuteAction() override { return !bRefuses && Super::ExecuteAction(); }
};

/** Is true once for each time that it is armed. */
UCLASS()
class UArmedTest : public UKRCreatureInterruptTest
{
	GENERATED_BODY()

public:
	virtual bool ExecuteCheck_Implementation() const override
	{
		const bool bWasArmed = bIsArmed;
		bIsArmed = false;
		return bWasArmed;
	}

	mutable bool bIsArmed = false;
};
