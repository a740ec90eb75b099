#include "ActionTypes.h"
#include "EngineUtils.h"
#include "Math/RandomStream.h"
#include "SetValue.h"
#include "WorldFixture.h"
#include "SeedOf.h"

class Actions : public FWorldFixture
{
public:
	/** Spawns a beast whose actions have neither cooldown nor recovery time, and no time limit. */
	AActingBeast* SpawnBeast(UWorld* World, bool bWithPre = false, bool bWithPost = false)
	{
		const FTransform Place(FVector(bWithPre ? 500 : 0, bWithPost ? 500 : 0, 200));
		AActingBeast* const Beast = World->SpawnActorDeferred<AActingBeast>(AActingBeast::StaticClass(), Place);
		SetValue<TObjectPtr<UKRAction>>(Beast->Main, TEXT("mPreAction"), bWithPre ? Beast->Pre.Get() : nullptr);
		SetValue<TObjectPtr<UKRAction>>(Beast->Main, TEXT("mPostAction"), bWithPost ? Beast->Post.Get() : nullptr);
		Beast->FinishSpawning(Place);
		for (URecordingAction* Action : { Beast->Main, Beast->Pre, Beast->Post })
		{
			SetTimes(Action, 0.f, 0.f, 0.f, 0.f);
			Action->OnActionFinished.AddDynamic(Action, &URecordingAction::OnFinished);
		}
		return Beast;
	}

	/** Returns a client's copy of a beast. */
	static AActingBeast* FindCopy(UWorld* Client, const AActingBeast* Beast)
	{
		TActorIterator<AActingBeast> Copy(Client);
		while (Copy && Copy->GetDistanceTo(Beast) > 100.f)
		{
			++Copy;
		}
		return Copy ? *Copy : nullptr;
	}

	static void SetTimes(UKRAction* Action, float Limit, float StartDelay, float Recovery, float Cooldown)
	{
		SetValue(Action, TEXT("mActionDuration"), FFloatInterval(Limit, Limit));
		SetValue(Action, TEXT("mActionStartDelay"), FFloatInterval(StartDelay, StartDelay));
		SetValue(Action, TEXT("mActionRecoveryTime"), Recovery);
		SetValue(Action, TEXT("mActionCooldown"), Cooldown);
	}

	/** Runs the action until OnActionFinished, and returns what happened meanwhile. */
	FString Run(URecordingAction* Action)
	{
		Action->Calls.Reset();
		const int32 NumBefore = Action->NumFinished;
		EXPECT_TRUE(Action->SetupAction());
		EXPECT_TRUE(Action->ExecuteAction());
		EXPECT_TRUE(AdvanceUntil([&] { return Action->NumFinished > NumBefore; }, 20.0));
		return Action->Calls.TrimEnd();
	}
};

TEST_F(Actions, EndEachRunOnceAndLeaveClientsInTheSameState)
{
	FTestWorld& Server = OpenWorld();
	FTestWorld& Client = OpenClient(Server);
	AActingBeast* const Beasts[] = { SpawnBeast(Server), SpawnBeast(Server, true), SpawnBeast(Server, false, true), SpawnBeast(Server, true, true) };
	Advance(1.0);

	FRandomStream Random(SeedOf(7));
	const auto Draw = [&](int32 Num) { return Random.RandRange(0, Num - 1); };
	for (int32 Round = 0; Round < 300; ++Round)
	{
		AActingBeast* const Beast = Beasts[Round % 4];
		URecordingAction* const All[] = { Beast->Main, Beast->Pre, Beast->Post };
		FString Plan = FString::Printf(TEXT("round %d"), Round);
		for (URecordingAction* Action : All)
		{
			const float Times[] = { 0.f, 0.05f, 0.3f, 1.f };
			const int32 Choices[] = { Draw(4), Draw(4), Draw(4), Draw(6) };
			SetTimes(Action, FMath::Max(Times[Choices[0]], 0.001f), Times[Choices[1]], Times[Choices[2]], 0.f);
			Action->AtOnce = Choices[3] < 4 ? URecordingAction::EAtOnce(Choices[3]) : URecordingAction::EAtOnce::Nothing;
			Action->Calls.Reset();
			Plan += FString::Printf(TEXT(", limit %g, delay %g, recovery %g, at once %d"), Times[Choices[0]], Times[Choices[1]], Times[Choices[2]], Choices[3]);
		}

		const int32 NumBefore = Beast->Main->NumFinished;
		Draw(5) && Beast->Main->SetupAction();
		ASSERT_TRUE(Beast->Main->ExecuteAction()) << testing::PrintToString(Plan);
		for (int32 Event = Draw(5); Event > 0; --Event)
		{
			Advance(Draw(10) * 0.05);
			ASSERT_TRUE(Beast->Main->NumFinished > NumBefore || !Beast->Main->CanPerformAction()) << testing::PrintToString(Plan);
			URecordingAction* const Action = All[Draw(3)];
			const int32 Kind = Draw(3);
			Plan += FString::Printf(TEXT(", then %s %d"), *Action->GetName(), Kind);
			Kind == 0 ? Action->CancelAction() : Action->FinishAction(Kind == 1);
		}
		ASSERT_TRUE(AdvanceUntil([&] { return Beast->Main->NumFinished > NumBefore; }, 10.0)) << testing::PrintToString(Plan);
		ASSERT_FALSE(Beast->Pre->IsActionExecuting() || Beast->Post->IsActionExecuting()) << testing::PrintToString(Plan);
		Advance(1.5);
		ASSERT_EQ(Beast->Main->NumFinished, NumBefore + 1) << testing::PrintToString(Plan);
		ASSERT_FALSE(Beast->Main->IsActionExecuting()) << testing::PrintToString(Plan);

		AActingBeast* const Copy = FindCopy(Client, Beast);
		ASSERT_TRUE(Copy);
		URecordingAction* const Copies[] = { Copy->Main, Copy->Pre, Copy->Post };
		for (int32 Index = 0; Index < 3; ++Index)
		{
			ASSERT_EQ(All[Index]->Calls.Find(TEXT("LATE")), INDEX_NONE) << testing::PrintToString(Plan);
			if (All[Index]->IsActionExecuting() || All[Index]->GetActionState() > EKRActionState::EAS_RunningPostAction)
			{
				ASSERT_EQ(Copies[Index]->GetActionState(), All[Index]->GetActionState()) << testing::PrintToString(Plan) << ", action " << Index;
			}
		}
	}
}

TEST_F(Actions, GoThroughTheirPhasesWithPausesForRecovery)
{
	AActingBeast* const Beast = SpawnBeast(OpenWorld(), true, true);
	SetTimes(Beast->Main, 1.f, 0.5f, 2.f, 3.f);
	SetTimes(Beast->Pre, 1.f, 0.f, 0.f, 0.f);
	SetTimes(Beast->Post, 1.f, 0.f, 0.f, 0.f);
	ASSERT_TRUE(Beast->Main->SetupAction());
	ASSERT_TRUE(Beast->Main->ExecuteAction());

	const struct
	{
		double Until;
		EKRActionState State;
		const TCHAR* Calls;
	} Steps[] = {
		{ 0.9, EKRActionState::EAS_RunningPreAction, TEXT("") },
		{ 1.4, EKRActionState::EAS_RunningMainAction, TEXT("") },
		{ 1.9, EKRActionState::EAS_RunningMainAction, TEXT("perform ") },
		{ 3.9, EKRActionState::EAS_RunningMainAction, TEXT("perform clean ") },
		{ 4.9, EKRActionState::EAS_RunningPostAction, TEXT("perform clean ") },
		{ 6.9, EKRActionState::EAS_Finished, TEXT("perform clean ") },
		{ 7.3, EKRActionState::EAS_Finished, TEXT("perform clean success ") },
	};
	double Time = 0.0;
	for (const auto& Step : Steps)
	{
		Advance(Step.Until - Time);
		Time = Step.Until;
		EXPECT_EQ(Beast->Main->GetActionState(), Step.State) << Time;
		EXPECT_EQ(Beast->Main->Calls, Step.Calls) << Time;
		EXPECT_FALSE(Beast->Main->CanPerformAction()) << Time;
	}
	Advance(2.9);
	EXPECT_TRUE(Beast->Main->CanPerformAction()) << "the cooldown begins with the end of the run";
}

TEST_F(Actions, DependOnWhatTheirSubActionsCanDo)
{
	AActingBeast* const Beast = SpawnBeast(OpenWorld(), true, true);
	using EAtOnce = URecordingAction::EAtOnce;
	const struct
	{
		const char* Name;
		EAtOnce Pre, Main, Post;
		bool bPreCools, bPostCools;
		const TCHAR* Calls;
	} Cases[] = {
		{ "all succeed", EAtOnce::Succeed, EAtOnce::Succeed, EAtOnce::Succeed, false, false, TEXT("perform clean success") },
		{ "the main phase fails, and the post-action decides", EAtOnce::Succeed, EAtOnce::Fail, EAtOnce::Succeed, false, false,
			TEXT("perform abandon success") },
		{ "a pre-action that cannot run is left out", EAtOnce::Succeed, EAtOnce::Succeed, EAtOnce::Succeed, true, false, TEXT("perform clean success") },
		{ "a post-action that cannot run cancels the run", EAtOnce::Succeed, EAtOnce::Succeed, EAtOnce::Succeed, false, true,
			TEXT("perform clean abandon failure") },
	};
	for (const auto& Case : Cases)
	{
		Beast->Pre->AtOnce = Case.Pre;
		Beast->Main->AtOnce = Case.Main;
		Beast->Post->AtOnce = Case.Post;
		SetTimes(Beast->Pre, 0.f, 0.f, 0.f, Case.bPreCools ? 60.f : 0.f);
		SetTimes(Beast->Post, 0.f, 0.f, 0.f, Case.bPostCools ? 60.f : 0.f);
		const float Now = float(Beast->GetWorld()->GetTimeSeconds());
		Beast->Pre->SetActionLastFinishTime(Now);
		Beast->Post->SetActionLastFinishTime(Now);
		EXPECT_EQ(Run(Beast->Main), Case.Calls) << Case.Name;
	}

	// A pre-action that fails while it runs cancels the whole.
	SetTimes(Beast->Pre, 0.5f, 0.f, 0.f, 0.f);
	Beast->Pre->SetActionLastFinishTime(-1.f);
	Beast->Pre->AtOnce = EAtOnce::Nothing;
	SetValue(Beast->Pre, TEXT("mActionDurationFinishResult"), false);
	EXPECT_EQ(Run(Beast->Main), TEXT("abandon failure"));
}

TEST_F(Actions, AreInterruptedByTestsAndChosenByScores)
{
	AActingBeast* const Beast = SpawnBeast(OpenWorld());
	USwitchedTest* const Interrupt = NewObject<USwitchedTest>(Beast->Main);
	SetValue(Beast->Main, TEXT("mActionInterrupts"), TArray<TObjectPtr<UKRActionTest>>{ nullptr, Interrupt });
	ASSERT_TRUE(Beast->Main->ExecuteAction());
	Advance(0.5);
	EXPECT_TRUE(Beast->Main->IsActionExecuting());
	Interrupt->bIsOn = true;
	Advance(0.1);
	EXPECT_EQ(Beast->Main->GetActionState(), EKRActionState::EAS_Cancelled);

	UFixedScorer* const Two = NewObject<UFixedScorer>(Beast->Main);
	UFixedScorer* const Failing = NewObject<UFixedScorer>(Beast->Main);
	UKRActionScorerCompound* const Either = NewObject<UKRActionScorerCompound>(Beast->Main);
	Two->Score = 2.f;
	Failing->bFails = true;
	SetValue(Either, TEXT("mActionScorers"), TArray<TObjectPtr<UKRActionScorer>>{ Failing, nullptr, Two });
	const struct
	{
		const char* Name;
		TArray<TObjectPtr<UKRActionScorer>> Scorers;
		bool bIsPossible;
		float Score;
	} Cases[] = {
		{ "no scorer", {}, true, 0.f },
		{ "a sum", { Two, nullptr, Two }, true, 4.f },
		{ "one that fails", { Two, Failing }, false, 2.f },
		{ "a plain scorer", { NewObject<UKRActionScorer>(Beast->Main) }, false, 0.f },
		{ "one of several", { Either, Two }, true, 4.f },
	};
	for (const auto& Case : Cases)
	{
		SetValue(Beast->Main, TEXT("mActionScorers"), Case.Scorers);
		float Score = -1.f;
		EXPECT_EQ(Beast->Main->ScoreAction(Score), Case.bIsPossible) << Case.Name;
		EXPECT_EQ(Score, Case.Score) << Case.Name;
	}
}
