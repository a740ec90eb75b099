/*
 * Checks how a world spends its frames: tick groups, prerequisites, intervals, pauses, timers,
 * sequences and latent actions. Each test gets a new standalone world from the fixture, puts
 * recording actors or call targets into it, moves time on with Tick or Advance, and compares call
 * counts or the shared event list. Tests that read FRecord::Events empty it just before the frame
 * they measure. Advance without a step length runs thirty frames a second, which some expected
 * counts rely on.
 */
#include "Recorders.h"

#include "CoreGlobals.h"
#include "DelayAction.h"
#include "Engine/GameInstance.h"
#include "GameFramework/PlayerController.h"
#include "LevelSequence.h"
#include "LevelSequenceActor.h"
#include "TimerManager.h"
#include "WorldFixture.h"

namespace
{
	class WorldTime : public FWorldFixture
	{
	protected:
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Empty"), { NM_Standalone, UGameInstance::StaticClass() });

		ARecorder* Spawn(const TCHAR* Name, ETickingGroup Group = TG_PrePhysics)
		{
			FActorSpawnParameters Params;
			Params.Name = Name;
			Params.bDeferConstruction = true;
			ARecorder* Actor = World->SpawnActor<ARecorder>(Params);
			// The group and the recording flag are set before FinishSpawning, because finishing
			// the spawn leads to begin play, where the actor's tick function is registered.
			Actor->PrimaryActorTick.TickGroup = Group;
			Actor->bRecordTicks = true;
			Actor->FinishSpawning(FTransform::Identity);
			return Actor;
		}
	};

	TEST_F(WorldTime, RunsTheGroupsOfAFrameInTheirOrderThenTheTimers)
	{
		// The spawn order differs from the group order, so the expected list can only come from
		// the groups. Other's component ticks during physics, apart from its actor, and the timer
		// falls between the post-physics and the post-update groups.
		Spawn(TEXT("Late"), TG_PostUpdateWork);
		Spawn(TEXT("Factory"), TG_DuringPhysics);
		Spawn(TEXT("Post"), TG_PostPhysics);
		Spawn(TEXT("Early"));
		ARecorder* Other = Spawn(TEXT("Other"));
		Other->Part->SetComponentTickEnabled(true);
		FTimerHandle Handle;
		World->GetTimerManager().SetTimer(Handle, [] { FRecord::Events.Add(TEXT("timer")); }, 0.01f);

		FRecord::Events.Reset();
		Tick();
		EXPECT_EQ(FRecord::Events,
			(TArray<FString>{ TEXT("Early ticks"), TEXT("Other ticks"), TEXT("Factory ticks"), TEXT("Other component ticks"), TEXT("Post ticks"), TEXT("timer"),
				TEXT("Late ticks") }));
	}

	TEST_F(WorldTime, PutsPrerequisitesFirst)
	{
		ARecorder* A = Spawn(TEXT("A"));
		ARecorder* B = Spawn(TEXT("B"));
		ARecorder* C = Spawn(TEXT("C"), TG_PostPhysics);
		A->AddTickPrerequisiteActor(B);
		FRecord::Events.Reset();
		Tick();
		EXPECT_EQ(FRecord::Events, (TArray<FString>{ TEXT("B ticks"), TEXT("A ticks"), TEXT("C ticks") }));

		B->AddTickPrerequisiteActor(C); // takes both along into its group
		FRecord::Events.Reset();
		Tick();
		EXPECT_EQ(FRecord::Events, (TArray<FString>{ TEXT("C ticks"), TEXT("B ticks"), TEXT("A ticks") }));

		C->AddTickPrerequisiteActor(A); // a circle still ticks everybody once
		B->Destroy();
		FRecord::Events.Reset();
		Tick();
		EXPECT_EQ(FRecord::Events.Num(), 2);
	}

	TEST_F(WorldTime, KeepsIntervalsWithTheTimeBetween)
	{
		ARecorder* Actor = Spawn(TEXT("Slow"));
		Actor->SetActorTickInterval(1.f);
		Tick();
		const int32 First = Actor->NumTicks;
		Advance(10.0, 0.1f);
		EXPECT_EQ(Actor->NumTicks - First, 10);
		EXPECT_NEAR(Actor->LastDelta, 1.f, 0.001f);

		// A pause is no time that passed.
		APlayerController* Player = World.Join();
		ASSERT_TRUE(Player->SetPause(true));
		Advance(60.0, 0.1f);
		EXPECT_EQ(Actor->NumTicks - First, 10);
		ASSERT_TRUE(Player->SetPause(false));
		// One second after the pause brings the eleventh tick, and its delta is 1 s again. If the
		// 60 paused seconds counted, it would be about 61 s.
		Advance(1.0, 0.1f);
		EXPECT_EQ(Actor->NumTicks - First, 11);
		EXPECT_NEAR(Actor->LastDelta, 1.f, 0.001f);

		Actor->SetActorTickEnabled(false);
		Advance(2.0);
		EXPECT_EQ(Actor->NumTicks - First, 11);
	}

	TEST_F(WorldTime, TicksWhatArrivesDuringTheFrame)
	{
		ARecorder* Parent = Spawn(TEXT("Parent"));
		ARecorder* Child = nullptr;
		Parent->InTick = [&] { Child = Child ? Child : Spawn(TEXT("Child")); };
		Tick();
		EXPECT_EQ(Child->NumTicks, 1);
		Tick();
		EXPECT_EQ(Child->NumTicks, 2);
	}

	TEST_F(WorldTime, TicksWhatATimerSpawnsOnceInAFrame)
	{
		ARecorder* Killer = Spawn(TEXT("Killer"));
		ARecorder* Child = nullptr;
		ARecorder* Victim = nullptr;
		World->GetTimerManager().SetTimerForNextTick(
			[&]
			{
				// Timers run after the pre-physics group, to which both new actors belong, yet
				// each must tick once in this frame.
				Child = Spawn(TEXT("Child"));
				Victim = Spawn(TEXT("Victim"));
			});
		Tick();
		ASSERT_TRUE(Child && Victim);
		EXPECT_EQ(Child->NumTicks, 1);
		// Killer was spawned earlier and ticks ahead of Victim, which is thus destroyed with its
		// tick still due and stays at 1.
		Killer->InTick = [&] { Victim->Destroy(); };
		Tick();
		EXPECT_EQ(Child->NumTicks, 2);
		EXPECT_EQ(Victim->NumTicks, 1);
	}

	TEST_F(WorldTime, StandsStillWhileTheGameIsPaused)
	{
		APlayerController* Player = World.Join();
		ARecorder* Actor = Spawn(TEXT("Still"));
		ARecorder* Awake = Spawn(TEXT("Awake"));
		Awake->SetTickableWhenPaused(true);
		int32 NumCalls = 0;
		FTimerHandle Handle;
		World->GetTimerManager().SetTimer(Handle, [&NumCalls] { ++NumCalls; }, 0.1f, true);

		// No frame runs between the spawns and the pause, so the counts start at zero. The paused
		// second gives Awake 30 ticks and Actor none; the next one gives Actor 30 ticks and the
		// 0.1 s timer 10 calls.
		ASSERT_TRUE(Player->SetPause(true));
		const double Before = World->GetTimeSeconds();
		Advance(1.0);
		EXPECT_EQ(World->GetTimeSeconds(), Before);
		EXPECT_EQ(Actor->NumTicks, 0);
		EXPECT_EQ(Awake->NumTicks, 30);
		EXPECT_EQ(NumCalls, 0);
		ASSERT_TRUE(Player->SetPause(false));
		Advance(1.0);
		EXPECT_EQ(Actor->NumTicks, 30);
		EXPECT_EQ(NumCalls, 10);
	}

	TEST_F(WorldTime, LetsTenMinutesPassQuickly)
	{
		Advance(600.0, 0.1f);
		EXPECT_NEAR(World->GetTimeSeconds(), 600.0, 1e-3);
		URecorderSubsystem* Subsystem = World->GetSubsystem<URecorderSubsystem>();
		ASSERT_TRUE(Subsystem);
		EXPECT_TRUE(Subsystem->bBegunPlay);
		// 600 s in steps of 0.1 s make 6000 frames. This is a total, so a tick before Advance
		// would break it too.
		EXPECT_EQ(Subsystem->NumTicks, 6000);
	}

	// -----------------------------------------------------------------------------------------------------------------

	class Timers : public WorldTime
	{
	protected:
		FTimerManager& Manager = World->GetTimerManager();
		UCallTarget* Target = NewObject<UCallTarget>(World.Get());
		FTimerHandle Handle;
	};

	TEST_F(Timers, CallOnceOrAgainAndAgain)
	{
		struct FCase
		{
			float Rate;
			bool bLoop;
			float FirstDelay;
			int32 CallsAfterOneSecond;
			int32 CallsAfterThree;
		};
		// A negative first delay means waiting for Rate. Looping at 0.5 s gives 2 calls in one
		// second and 6 in three; a first delay of 0 adds one at the start, for 3 and 7. After a
		// first call at 2.5 s the next would come at 3.5 s, too late to count. A rate of 0 sets no
		// timer.
		for (const FCase& Case : { FCase{ 0.5f, false, -1.f, 1, 1 }, FCase{ 0.5f, true, -1.f, 2, 6 }, FCase{ 0.5f, true, 0.f, 3, 7 },
				 FCase{ 1.f, true, 2.5f, 0, 1 }, FCase{ 0.f, true, -1.f, 0, 0 } })
		{
			Target->NumCalls = 0;
			Manager.SetTimer(Handle, Target, &UCallTarget::Call, Case.Rate, Case.bLoop, Case.FirstDelay);
			Advance(1.0, 0.1f);
			EXPECT_EQ(Target->NumCalls, Case.CallsAfterOneSecond) << "rate " << Case.Rate << ", first " << Case.FirstDelay;
			Advance(2.0, 0.1f);
			EXPECT_EQ(Target->NumCalls, Case.CallsAfterThree) << "rate " << Case.Rate << ", first " << Case.FirstDelay;
			Manager.ClearTimer(Handle);
			EXPECT_FALSE(Handle.IsValid());
		}
	}

	TEST_F(Timers, ExistWhileTheyCall)
	{
		bool bExisted = false, bActive = false;
		Manager.SetTimer(
			Handle,
			[&]
			{
				bExisted = Manager.TimerExists(Handle);
				bActive = Manager.IsTimerPending(Handle);
			},
			0.1f);
		Advance(0.2);
		EXPECT_TRUE(bExisted && bActive);
		EXPECT_FALSE(Manager.TimerExists(Handle));
	}

	TEST_F(Timers, MaySetAndClearThemselvesWithinTheirCall)
	{
		int32 NumCalls = 0;
		TFunction<void()> Again = [&]
		{
			if (++NumCalls < 3)
			{
				// Passes a copy, because moving Again into the manager would leave nothing for the
				// next round. Calls come at about 0.1, 0.2 and 0.3 s, then the chain stops.
				Manager.SetTimer(Handle, TFunction<void()>(Again), 0.1f);
			}
		};
		Manager.SetTimer(Handle, TFunction<void()>(Again), 0.1f);
		Advance(1.0);
		EXPECT_EQ(NumCalls, 3);

		Manager.SetTimer(
			Handle,
			[&]
			{
				++NumCalls;
				Manager.ClearTimer(Handle);
			},
			0.1f, true);
		Advance(1.0);
		EXPECT_EQ(NumCalls, 4);
	}

	TEST_F(Timers, ReplaceWhatTheirHandleNamed)
	{
		Manager.SetTimer(Handle, Target, &UCallTarget::Call, 0.1f, true);
		Manager.SetTimer(Handle, Target, &UCallTarget::Call, 0.5f);
		Advance(1.0);
		EXPECT_EQ(Target->NumCalls, 1);
	}

	TEST_F(Timers, PauseWithTheirTimeLeft)
	{
		Manager.SetTimer(Handle, Target, &UCallTarget::Call, 1.f);
		Advance(0.4, 0.1f);
		EXPECT_NEAR(Manager.GetTimerRemaining(Handle), 0.6f, 0.001f);
		Manager.PauseTimer(Handle);
		Advance(5.0);
		EXPECT_TRUE(Manager.IsTimerPaused(Handle) && !Manager.IsTimerPending(Handle));
		Manager.UnPauseTimer(Handle);
		// 0.6 s were left at the pause, so 0.5 s more bring no call, and the 0.2 s after that do.
		Advance(0.5, 0.1f);
		EXPECT_EQ(Target->NumCalls, 0);
		Advance(0.2, 0.1f);
		EXPECT_EQ(Target->NumCalls, 1);
	}

	TEST_F(Timers, ForTheNextTickNeverFireInTheSame)
	{
		for (FTimerManager* Each : { &Manager, &World->GetGameInstance()->GetTimerManager() })
		{
			uint64 SetIn = 0, FiredIn = 0;
			ARecorder* Actor = Spawn(TEXT("Setter"));
			Actor->InTick = [&]
			{
				if (SetIn == 0)
				{
					// Actors of this group tick before the timers of the same frame run, so the
					// manager has to hold the new timer back for a frame.
					SetIn = GFrameCounter;
					Each->SetTimerForNextTick([&] { FiredIn = GFrameCounter; });
				}
			};
			Tick();
			EXPECT_EQ(FiredIn, 0u);
			Tick();
			EXPECT_EQ(FiredIn, SetIn + 1);
			// InTick refers to locals of this pass, so the actor must stop ticking before they go
			// out of scope.
			Actor->Destroy();
		}
	}

	TEST_F(Timers, ForgetObjectsThatDied)
	{
		ARecorder* Actor = Spawn(TEXT("Dying"));
		// The timer loops, since one that fires once would be gone after 0.5 s even if the actor's
		// death were ignored.
		Manager.SetTimer(Handle, Actor, &AActor::K2_DestroyActor, 0.1f, true);
		Actor->Destroy();
		Advance(0.5);
		EXPECT_FALSE(Manager.TimerExists(Handle));

		FTimerDynamicDelegate Delegate;
		Delegate.BindUFunction(Target, TEXT("Call"));
		Manager.SetTimer(Handle, Delegate, 0.1f);
		EXPECT_EQ(Manager.FindTimerHandle(Delegate), Handle);
		Advance(0.5);
		EXPECT_EQ(Target->NumCalls, 1);
	}

	TEST_F(WorldTime, PlaysSequencesToTheirEnd)
	{
		UCallTarget* Target = NewObject<UCallTarget>(World.Get());
		ULevelSequence* Sequence = NewObject<ULevelSequence>(World.Get());
		Sequence->Duration = 5.f;
		ALevelSequenceActor* Actor = nullptr;
		ULevelSequencePlayer* Player = ULevelSequencePlayer::CreateLevelSequencePlayer(World.Get(), Sequence, FMovieSceneSequencePlaybackSettings(), Actor);
		ASSERT_TRUE(Player && Actor);
		Player->OnFinished.AddDynamic(Target, &UCallTarget::Call);
		Player->Play();
		Advance(2.0);
		EXPECT_NEAR(Player->GetCurrentTime().AsSeconds(), 2.0, 0.01);
		Player->SetPlaybackPosition(FMovieSceneSequencePlaybackParams(4.f, EUpdatePositionMethod::Jump));
		// Playback goes on from the jump: 0.9 s later it stands at 4.9 of 5 s, unfinished, and
		// another 0.2 s take it past the end.
		Advance(0.9);
		EXPECT_EQ(Target->NumCalls, 0);
		Advance(0.2);
		EXPECT_EQ(Target->NumCalls, 1);
		EXPECT_FALSE(Player->IsPlaying());
	}

	TEST_F(WorldTime, RunsOneLatentActionForEachTargetAndId)
	{
		UCallTarget* Target = NewObject<UCallTarget>(World.Get());
		FLatentActionManager& Latent = World->GetLatentActionManager();
		const auto Delay = [&](int32 Link, int32 UUID, float Seconds)
		{
			const FLatentActionInfo Info(Link, UUID, TEXT("GoOn"), Target);
			Latent.AddNewAction(Target, UUID, new FDelayAction(Seconds, Info));
		};
		Delay(1, 100, 0.5f);
		Delay(2, 100, 0.1f); // the first one is still under way
		Delay(3, 101, 0.2f);
		// Target and UUID form the key, so the second action, which shares 100 with the first, is
		// not taken. The other two end by their delays, link 3 after 0.2 s and link 1 after 0.5 s.
		EXPECT_EQ(Latent.GetNumActionsForObject(Target), 2);
		Advance(1.0, 0.1f);
		EXPECT_EQ(Target->Links, (TArray<int32>{ 3, 1 }));
		EXPECT_EQ(Latent.GetNumActionsForObject(Target), 0);

		Delay(4, 100, 0.5f);
		Target->MarkAsGarbage();
		Advance(1.0);
		EXPECT_EQ(Target->Links.Num(), 2);
	}

	TEST_F(WorldTime, ALatentActionMayEndItsOwnObject)
	{
		struct FEndsItsActor final : public FPendingLatentAction
		{
			FEndsItsActor(AActor* InActor, int32& InNumDeleted)
				: Actor(InActor)
				, NumDeleted(InNumDeleted)
			{}
			~FEndsItsActor() override { ++NumDeleted; }
			void UpdateOperation(FLatentResponse& Response) override
			{
				Actor->Destroy();
				// Destroying the actor must not delete the action whose update is still on the
				// stack. It is deleted once, after DoneIf, within the same frame.
				EXPECT_EQ(NumDeleted, 0);
				Response.DoneIf(true);
			}

			AActor* Actor;
			int32& NumDeleted;
		};
		int32 NumDeleted = 0;
		AActor* Actor = Spawn(TEXT("Short"));
		World->GetLatentActionManager().AddNewAction(Actor, 1, new FEndsItsActor(Actor, NumDeleted));
		Tick();
		EXPECT_EQ(NumDeleted, 1);
	}
}
