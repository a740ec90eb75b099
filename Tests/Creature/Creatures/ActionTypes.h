#pragma once

#include "AI/KRAction.h"
#include "AI/KRActionScorer.h"
#include "AI/KRActionTest.h"
#include "Creature/KRCreature.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "ActionTypes.generated.h"

/** An action that can end as soon as it is performed, and writes down what happens to it. */
UCLASS()
class URecordingAction : public UKRAction
{
	GENERATED_BODY()

public:
	enum class EAtOnce
	{
		Nothing,
		Succeed,
		Fail,
		Cancel,
	};

	virtual void PerformAction_Implementation() override
	{
		Calls += IsActionExecuting() ? TEXT("perform ") : TEXT("LATE ");
		switch (AtOnce)
		{
		case EAtOnce::Nothing: break;
		case EAtOnce::Succeed: FinishAction(true); break;
		case EAtOnce::Fail: FinishAction(false); break;
		case EAtOnce::Cancel: CancelAction(); break;
		}
	}
	virtual void CleanupAction_Implementation(bool bSuccess) override { Calls += bSuccess ? TEXT("clean ") : TEXT("abandon "); }

	UFUNCTION()
	void OnFinished(bool bSuccess)
	{
		++NumFinished;
		Calls += bSuccess ? TEXT("success ") : TEXT("failure ");
	}

	EAtOnce AtOnce = EAtOnce::Nothing;
	int32 NumFinished = 0;
	FString Calls;
};

/** A test that is true when it is told so. */
UCLASS()
class USwitchedTest : public UKRActionTest
{
	GENERATED_BODY()

public:
	virtual bool ExecuteCheck_Implementation() const override { return bIsOn; }

	bool bIsOn = false;
};

/** A scorer with a given score. */
UCLASS()
class UFixedScorer : public UKRActionScorer
{
	GENERATED_BODY()

public:
	virtual bool GetScore_Implementation(float& OutScore) const override
	{
		OutScore = bFails ? OutScore : Score;
		return !bFails;
	}

	float Score = 1.f;
	bool bFails = false;
};

/** A creature with one action, which can have a pre-action and a post-action. */
UCLASS()
class AActingBeast : public AKRCreature
{
	GENERATED_BODY()

public:
	AActingBeast()
	{
		bAlwaysRelevant = true;
		GetCharacterMovement()->GravityScale = 0.f; // It hangs in the air where there is no ground.
		Main = CreateDefaultSubobject<URecordingAction>(TEXT("MainAction"));
		Pre = CreateDefaultSubobject<URecordingAction>(TEXT("PreAction"));
		Post = CreateDefaultSubobject<URecordingAction>(TEXT("PostAction"));
		FCreatureAction& Entry = mCreatureActionsSetup.AddDefaulted_GetRef();
		Entry.RequiredStates = uint8(ECreatureState::CS_Fight);
		Entry.Action = Main;
	}

	UPROPERTY()
	TObjectPtr<URecordingAction> Main;

	UPROPERTY()
	TObjectPtr<URecordingAction> Pre;

	UPROPERTY()
	TObjectPtr<URecordingAction> Post;
};
