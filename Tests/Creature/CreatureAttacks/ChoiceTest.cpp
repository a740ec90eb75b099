/*
 * Tests how a creature's actions choose and keep targets, follow their montages, get cancelled and
 * are picked by the creature's own logic. All tests but the last silence that logic through
 * SpawnBull and start actions by hand, either bare ones from MakeAction or the bull's attacks
 * through Prepare and Attack. Where a target matters, aggro is set first, SetupAction chooses from
 * it, and ExecuteAction starts the run. Time passes only through Tick and Advance, so the checks
 * between them see exact moments of a run.
 */
#include "Animation/AnimInstance.h"
#include "AttackFixture.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreatureActionAnimated.h"
#include "LogLines.h"
#include "Perception/AISense_Hearing.h"

class AttackChoices : public FAttackFixture
{
public:
	// The result cannot run yet: link its phases with SetPhases first, then call InitializeAction
	// on the outermost action, which is enough for the phases too.
	static UKRCreatureAction* MakeAction(AKRCreature* Creature, bool bInheritsTarget)
	{
		UKRCreatureAction* const Action = NewObject<UKRCreatureAction>(Creature);
		SetValue(Action, TEXT("mShouldInheritTarget"), bInheritsTarget);
		SetValue(Action, TEXT("mActionRecoveryTime"), 0.f);
		return Action;
	}
	// Overwrites both phases, so null removes one that was set before.
	static void SetPhases(UKRAction* Action, UKRAction* PreAction, UKRAction* PostAction)
	{
		SetValue(Action, TEXT("mPreAction"), TObjectPtr<UKRAction>(PreAction));
		SetValue(Action, TEXT("mPostAction"), TObjectPtr<UKRAction>(PostAction));
	}
};

TEST_F(AttackChoices, OfATargetCountForTheWholeRunAndForAllPhasesThatInheritIt)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(800, 0, 0));
	AKRCharacterPlayer* const Bert = Enter(World, Here + FVector(0, 800, 0), TEXT("Bert"));
	AKRCreature* const Creature = SpawnBull(World);
	AKRCreatureController* const Mind = Creature->GetCreatureController();
	UKRCreatureAction* const Main = MakeAction(Creature, true);
	UKRCreatureAction* const Pre = MakeAction(Creature, true);
	UKRCreatureAction* const PostOfPre = MakeAction(Creature, true);
	UKRCreatureAction* const Post = MakeAction(Creature, false);
	// It would inherit a target, but its parent Post does not, so the chain breaks there and both
	// stay without one. PostOfPre gets Ada through Pre, two levels below Main.
	UKRCreatureAction* const PreOfPost = MakeAction(Creature, true);
	SetPhases(Main, Pre, Post);
	SetPhases(Pre, nullptr, PostOfPre);
	SetPhases(Post, PreOfPost, nullptr);
	FCreatureActionTargetParams Requirements;
	Requirements.TargetType = ECreatureActionTargetSelectionType::HighestAggro;
	SetValue(Main, TEXT("mTargetRequirements"), Requirements);
	ASSERT_TRUE(Main->InitializeAction(Mind, Creature));

	Mind->SetAggroForTarget(Ada, 90.f, true);
	ASSERT_TRUE(Main->SetupAction());
	for (const UKRCreatureAction* const Action : { Main, Pre, PostOfPre })
	{
		EXPECT_EQ(Action->GetCurrentTarget(), Ada);
	}
	EXPECT_EQ(Post->GetCurrentTarget(), nullptr);
	EXPECT_EQ(PreOfPost->GetCurrentTarget(), nullptr);

	Mind->NullifyAllAggro(false);
	ASSERT_TRUE(Main->SetupAction());
	EXPECT_EQ(Main->GetCurrentTarget(), Ada) << "without a candidate, the old target stays";

	Mind->SetAggroForTarget(Ada, 90.f, true);
	ASSERT_TRUE(Main->ExecuteAction());
	EXPECT_EQ(Main->GetActionState(), EKRActionState::EAS_RunningPreAction);
	// Bert now outranks Ada with 100 against 90, so a new choice would fall on him. The refusal
	// shows that a running action keeps its target.
	Mind->SetAggroForTarget(Bert, 100.f, true);
	EXPECT_FALSE(Main->SetupAction());
	EXPECT_EQ(Main->GetCurrentTarget(), Ada);

	// A target that vanishes ends the run, and no run starts without one.
	Ada->Destroy();
	// The run reacts to the lost target during a tick, not inside Destroy.
	Tick();
	EXPECT_FALSE(Main->IsActionExecuting());
	EXPECT_FALSE(Pre->IsActionExecuting());
	EXPECT_FALSE(Main->CanPerformAction());
}

TEST_F(AttackChoices, EndWithTheLatestStartOfTheirMontage)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(800, 0, 0));
	AKRCreature* const Creature = SpawnBull(World);
	UAnimMontage* const Spit = LoadObject<UAnimMontage>(nullptr, TEXT("/Game/Creature/Animations.Montage_Spit"));
	UKRCreatureActionAnimated* const Action = Cast<UKRCreatureActionAnimated>(Attack(Creature, TEXT("Spit"), Ada)); // It takes 1.2 seconds.
	Advance(0.9);
	// The second playback starts at 0.9 seconds and so ends at 2.1. The check at 1.9 lies past the
	// first end at 1.2, and the one at 2.2 past the second.
	EXPECT_TRUE(Action->StartActionAnimation(Spit, false, true));
	Advance(1.0);
	EXPECT_TRUE(Action->IsActionExecuting()) << "the end of the first playback does not count";
	Advance(0.3);
	EXPECT_EQ(Action->GetActionState(), EKRActionState::EAS_Finished);

	// Attack looks the action up by its description and gets the same object, so Action can still
	// be used for the checks below.
	Attack(Creature, TEXT("Spit"), Ada);
	Advance(0.3);
	Creature->GetMesh()->GetAnimInstance()->Montage_Play(LoadObject<UAnimMontage>(nullptr, TEXT("/Game/Creature/Animations.Montage_Roar")));
	// This makes 0.8 seconds since the start, less than the 1.2 that Spit takes, so the end can
	// only come from the interruption.
	Advance(0.5);
	EXPECT_EQ(Action->GetActionState(), EKRActionState::EAS_Failed) << "another montage has interrupted it";
}

TEST_F(AttackChoices, AreCancelledByAChangeOfStateAlsoInTheirLastPhase)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreature* const Creature = SpawnBull(World);
	UKRCreatureAction* const Main = MakeAction(Creature, true);
	UKRCreatureAction* const Post = MakeAction(Creature, true);
	SetPhases(Main, nullptr, Post);
	ASSERT_TRUE(Main->InitializeAction(Creature->GetController(), Creature));
	ASSERT_TRUE(Main->SetupAction() && Main->ExecuteAction());
	// Success does not end the run while there is a post action: Main moves on to Post and still
	// counts as running, which is the phase that the change of state has to reach.
	Main->FinishAction(true);
	ASSERT_EQ(Main->GetActionState(), EKRActionState::EAS_RunningPostAction);
	Creature->GetCreatureController()->SetCurrentCreatureState(ECreatureState::CS_Flee);
	EXPECT_EQ(Main->GetActionState(), EKRActionState::EAS_Cancelled);
	EXPECT_EQ(Post->GetActionState(), EKRActionState::EAS_Cancelled);
}

TEST_F(AttackChoices, AreRefusedForAMontageOfAnotherSkeleton)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(800, 0, 0));
	AKRCreature* const Creature = SpawnBull(World);
	UKRCreatureAction* const Action = Prepare(Creature, TEXT("Leap"), Ada);
	UAnimMontage* const Montage = NewObject<UAnimMontage>(Creature);
	Montage->SequenceLength = 1.f;
	// A new skeleton is not the one that the bull's mesh uses, which is what makes the montage
	// incompatible.
	Montage->Skeleton = NewObject<USkeleton>(Creature);
	SetValue(Action, TEXT("mLeapStartMontage"), TObjectPtr<UAnimMontage>(Montage));
	// Must exist before the action runs, so that it catches the line logged on the way.
	FLogLines Log(TEXT("LogAction"));
	ASSERT_TRUE(Action->ExecuteAction());
	EXPECT_TRUE(Log.Contains(TEXT("Action is trying to play an incompatible montage \"")));
	EXPECT_TRUE(Creature->GetCharacterMovement()->IsFalling()) << "the leap starts without it";
}

TEST_F(AttackChoices, OfTheTreeUseEveryAttackAndTheInterrupt)
{
	// The creature decides for itself here, so a fixed seed keeps its random choices the same from
	// run to run.
	SetSeed(3);
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(1000, 0, 0));
	const float Health = Toughen(Ada);
	AKRCreature* const Creature = SpawnCreature(World, Bull, Here);
	int32 NumRoars = 0;
	// The lambda refers to the local NumRoars, so it has to be removed before the test returns.
	const FDelegateHandle Handle = UAISense_Hearing::OnNoiseReported.AddLambda(
		[&](const FAINoiseEvent& Noise) { NumRoars += Noise.Tag.ToString().Contains(TEXT("Noise_Roar")); });

	TSet<FString> Used;
	// Looks at the current action every 0.1 seconds and notes its description; being a set, Used
	// counts repeated attacks once.
	const auto Fight = [&](double Seconds)
	{
		for (double Time = 0.0; Time < Seconds; Time += 0.1)
		{
			Advance(0.1);
			ASSERT_TRUE(IsValid(Creature) && Creature->IsAliveAndWell());
			if (const UKRCreatureAction* const Action = Creature->GetCreatureController()->GetCurrentAction())
			{
				Used.Add(Action->GetActionDescription());
			}
		}
	};
	const auto IsHurt = [&] { return HealthOf(Ada) < Health - 100.f; };
	// Stops once eight different attacks were seen and Ada has lost more than 100 health, or after
	// 60 rounds of 8 seconds.
	for (int32 Round = 0; Round < 60 && (Used.Num() < 8 || !IsHurt()); ++Round)
	{
		const FVector Place = Creature->GetActorLocation();
		// Sweeps from close to far, as attacks differ in reach: round 0 gives 300, round 19 gives
		// 3150, and round 20 starts again at 300.
		const double Distance = 300.0 + 150.0 * (Round % 20);
		// With the bull at Y 9000, Ada goes to a higher Y, and with it at 11000 to a lower one,
		// which draws the fight back towards Here.
		Stand(Ada, FVector(Place.X, Place.Y + (Place.Y < Here.Y ? Distance : -Distance), 0)); // They stay on the plain.
		Fight(8.0);
	}
	FString List;
	for (const FString& Name : Used)
	{
		List += Name + TEXT(" ");
	}
	EXPECT_EQ(Used.Num(), 8) << testing::PrintToString(List);
	EXPECT_TRUE(IsHurt());
	EXPECT_EQ(NumRoars, 0);

	// Low health sets off the interrupt. The check for no roars has to come before this, since the
	// count is not reset.
	SetValue(Creature->GetHealthComponent(), TEXT("mCurrentHealth"), 100.f);
	Fight(10.0);
	EXPECT_TRUE(Used.Contains(TEXT("Roar")));
	EXPECT_GE(NumRoars, 4) << "one at the start, and one every half second";
	EXPECT_LE(NumRoars, 5);
	UAISense_Hearing::OnNoiseReported.Remove(Handle);
}
