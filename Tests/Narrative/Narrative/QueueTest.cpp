/*
 * Feeds the same random batches, cancellations and time steps to the game UI and to a small model
 * of its queue, and compares what plays and waits after each step. The fixture gives the game the
 * model's limit and cooldown and a widget that does not start by itself, so that only the test and
 * interruptions end a message. The other tests check the switches that silence the story and that
 * a seed alone decides the shuffled order.
 */
#include "Character/KRHealthComponent.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameInstance.h"
#include "KRGameState.h"
#include "LocalPlayer.h"
#include "MessageFixture.h"
#include "Narrative/KRNarrativeSettings.h"
#include "Progression/KRProjectAssembly.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KRLocalSettings.h"
#include "UI/KRUISettings.h"

/** The rules of the message queue in their plainest form. */
struct FQueueModel
{
	struct FWaiting
	{
		UKRMessage* Message;
		float Delay;
	};

	// Takes the messages one by one, so each meets the queue as the earlier ones of its batch have
	// left it. Nothing starts here; that is left to Tick.
	void Offer(const TArray<UKRMessage*>& Batch, bool bSilenced)
	{
		bool bHasNotice = false;
		bool bHasQueued = false;
		for (UKRMessage* const Message : Batch)
		{
			// Strictly less, so messages of equal priority neither remove nor overtake each other.
			const auto IsLess = [Message](const FWaiting& Other) { return Other.Message->mPriority < Message->mPriority; };
			// A silenced message counts as heard and finished without touching the queue, whatever
			// the cooldown.
			if (bSilenced)
			{
				Heard.Add(Message);
				Finished.Add(Message);
				continue;
			}
			// A message dropped here is not marked as heard and may be offered again. One that can
			// neither interrupt nor queue needs an idle player and an empty queue, so a second
			// such message in a batch is lost to the first.
			if ((Message->mBlockedByCooldown && Cooldown > 0.f) || (!Message->mCanInterrupt && !Message->mCanBeQueued && (Playing || !Waiting.IsEmpty())))
			{
				continue;
			}
			if (Message->mCanInterrupt)
			{
				Waiting.RemoveAll(IsLess);
				// The playing priority is rounded down, so fractions do not protect it: a playing
				// 2.9 gives way to 2.5, since 2.5 > 2, while a playing 2 does not give way to
				// another 2.
				if (Playing && Message->mPriority > FMath::FloorToFloat(Playing->mPriority))
				{
					// Clears Playing, so later messages of the same batch find nothing left to
					// interrupt.
					Finish();
					if (Message->mPlayInterruptMessage && !Heard.Contains(Notice))
					{
						Next = Notice;
						bHasNotice = true;
					}
				}
			}
			// Inserts before the first lesser one and cuts the tail. With 5, 3, 2 waiting and a
			// limit of 3, a new 3 gives 5, 3, 3 and drops the 2; a new 1 finds no lesser one and
			// no room, and is lost.
			const int32 FirstLess = Waiting.IndexOfByPredicate(IsLess);
			if (FirstLess != INDEX_NONE || Waiting.Num() < Limit)
			{
				Waiting.Insert({ Message, Message->mTriggerDelay }, FirstLess != INDEX_NONE ? FirstLess : Waiting.Num());
				Waiting.SetNum(FMath::Min(Waiting.Num(), Limit));
				bHasQueued = true;
			}
		}
		// A notice that has not started yet, for instance because the player is dead, is withdrawn
		// when a later batch queues something without raising a notice itself.
		if (bHasQueued && !bHasNotice)
		{
			Next = nullptr;
		}
	}

	void Finish()
	{
		Finished.Add(Playing);
		Playing = nullptr;
	}

	// Cooldown and delays run on while a message plays or the player is dead; only the start is
	// held back. They are counted down first, so a delay that reaches zero lets its message start
	// in the same step.
	void Tick(float Seconds, bool bIsAlive)
	{
		Cooldown = FMath::Max(Cooldown - Seconds, 0.f);
		for (FWaiting& Each : Waiting)
		{
			Each.Delay = FMath::Max(Each.Delay - Seconds, 0.f);
		}
		if (Playing || !bIsAlive)
		{
			return;
		}
		// The notice goes ahead of the queue and has no delay.
		if (Next)
		{
			Playing = Next;
			Next = nullptr;
		}
		else if (!Waiting.IsEmpty() && Waiting[0].Delay == 0.f)
		{
			// Only the first in the queue may start. While its delay runs, it also holds back
			// those behind it that are ready.
			Playing = Waiting[0].Message;
			Waiting.RemoveAt(0);
		}
		if (Playing)
		{
			// Heard is set at the start and Finished at the end, so a message that still plays is
			// in the first set only. The cooldown also counts from the start.
			Heard.Add(Playing);
			Cooldown = CooldownSeconds;
		}
	}

	static constexpr int32 Limit = 3;
	static constexpr float CooldownSeconds = 1.5f;

	UKRMessage* Notice = nullptr;
	UKRMessage* Next = nullptr;
	UKRMessage* Playing = nullptr;
	// Sorted by falling priority, with the earlier arrival first among equals, and never longer
	// than Limit between two calls.
	TArray<FWaiting> Waiting;
	float Cooldown = 0.f;
	TSet<UKRMessage*> Heard;
	TSet<UKRMessage*> Finished;
};

class FMessageQueue : public FMessageFixture
{
public:
	FMessageQueue()
	{
		ChangeDefaults<UKRNarrativeSettings>()->mQueueLimit = FQueueModel::Limit;
		ChangeDefaults<UKRNarrativeSettings>()->mMessageCooldown = FQueueModel::CooldownSeconds;
		ChangeDefaults<UKRLocalSettings>();
		// The native widget starts nothing by itself, so each message plays until the test ends it.
		ChangeDefaults<UKRUISettings>()->mDefaultAudioMessageWidget = UKRAudioMessage::StaticClass();
		for (int32 Index = 0; Index < 16; ++Index)
		{
			Pool.Add(LoadObject<UKRMessage>(nullptr, *FString::Printf(TEXT("/NarrativeTests/Pool.Pool%d"), Index)));
			Pool.Last()->AddToRoot(); // Nothing else refers to it between two worlds.
		}
	}

	static void Randomize(UKRMessage& Message)
	{
		// 2, 2.5 and 2.9 share a whole part, which exercises the rounding in the interrupt rule.
		// Zero stands twice among the delays, so half of the messages are ready at once.
		constexpr float Priorities[] = { 1.f, 2.f, 2.5f, 2.9f, 3.f, 5.f };
		constexpr float Delays[] = { 0.f, 0.f, 0.3f, 2.f };
		Message.mPriority = Priorities[FMath::RandRange(0, 5)];
		Message.mTriggerDelay = Delays[FMath::RandRange(0, 3)];
		Message.mCanInterrupt = FMath::RandRange(0, 3) == 0;
		Message.mPlayInterruptMessage = FMath::RandRange(0, 1) == 0;
		Message.mCanBeQueued = FMath::RandRange(0, 3) > 0;
		Message.mBlockedByCooldown = FMath::RandRange(0, 5) == 0;
	}

	// Both overloads give the same form, such as "Pool3: Pool7 Pool1", with "None" when nothing
	// plays, so a mismatch can be read from the failure itself.
	static FString Describe(const FQueueModel& Model)
	{
		FString Text = GetNameSafe(Model.Playing) + TEXT(":");
		for (const FQueueModel::FWaiting& Each : Model.Waiting)
		{
			Text += TEXT(" ") + Each.Message->GetName();
		}
		return Text;
	}
	static FString Describe(const UKRGameUI& GameUI)
	{
		FString Text = GetNameSafe(GameUI.GetActiveAudioMessage() ? GameUI.GetActiveAudioMessage()->GetMessage() : nullptr) + TEXT(":");
		for (const FQueuedMessage& Each : GameUI.GetMessageQueue())
		{
			Text += TEXT(" ") + Each.Message->GetName();
		}
		return Text;
	}

	TArray<UKRMessage*> Pool;
};

TEST_F(FMessageQueue, RandomBatchesPlayAsTheModelSaysAndTheServerRemembersWhatWasHeard)
{
	FTestWorld* Server = &Open();
	FTestWorld* Client = &OpenClient(*Server, TEXT("?Name=Ada"));
	UMessageTestUI& GameUI = UIOf(*Client);
	UKRHealthComponent& Health = *CastChecked<AKRCharacterPlayer>(StateOnServer(*Server).GetPawn())->GetHealthComponent();
	FQueueModel Model;
	Model.Notice = LoadObject<UKRMessage>(nullptr, TEXT("/NarrativeTests/Messages.Interrupted"));

	constexpr int32 NumOffered = 12; // The others are for later.
	constexpr int32 NumRounds = 600;
	int32 NumStarted = 0;
	for (int32 Round = 0; Round < NumRounds; ++Round)
	{
		// The player is dead from round 200 until round 300, so the queue must fill and change
		// without starting anything.
		if (Round == NumRounds / 3)
		{
			Health.Kill();
		}
		else if (Round == NumRounds / 2)
		{
			Health.ResetHealthFromDeath();
		}
		if (FMath::RandRange(0, 2) == 0 && Model.Playing)
		{
			GameUI.GetActiveAudioMessage()->CancelPlayback();
			Model.Finish();
		}
		else
		{
			TArray<UKRMessage*> Batch;
			for (int32 Num = FMath::RandRange(1, 4); Num > 0; --Num)
			{
				UKRMessage* const Message = Pool[FMath::RandRange(0, NumOffered - 1)];
				// A message that waits or plays keeps its properties.
				if (Message != Model.Playing && !Batch.Contains(Message)
					&& !Model.Waiting.ContainsByPredicate([=](const FQueueModel::FWaiting& Each) { return Each.Message == Message; }))
				{
					Randomize(*Message);
					Batch.Add(Message);
				}
			}
			const bool bSilenced = FMath::RandRange(0, 19) == 0;
			GetMutableDefault<UKRLocalSettings>()->mNoNarrativeMessages = bSilenced;
			GameUI.AddPendingMessages(Batch);
			Model.Offer(Batch, bSilenced);
		}
		ASSERT_EQ(Describe(GameUI), Describe(Model)) << "round " << Round;
		for (int32 Frames = FMath::RandRange(5, 20); Frames > 0; --Frames)
		{
			const UKRMessage* const Before = Model.Playing;
			Tick();
			// Whether the player is alive is read from the client after its tick, so the model
			// needs no rule for how long a death takes to arrive there.
			Model.Tick(DefaultStep, GameUI.GetKRCharacter()->IsAliveAndWell());
			NumStarted += Model.Playing && !Before;
			ASSERT_EQ(Describe(GameUI), Describe(Model)) << "round " << Round;
		}
		ASSERT_EQ(GameUI.GetPlayedMessages().Num(), Model.Finished.Num());
	}
	// Guards against a run in which both sides agree only because hardly anything was played.
	EXPECT_GT(NumStarted, 50);
	EXPECT_TRUE(Model.Heard.Contains(Model.Notice));

	CloseWorld(*Client);
	Server = &Restart(*Server);
	Client = &OpenClient(*Server, TEXT("?Name=Ada"));
	GetMutableDefault<UKRLocalSettings>()->mNoNarrativeMessages = true; // Whatever arrives counts as finished at once.
	AKRStorySubsystem::Get(Server->Get())->TryPlayMessages(Pool, &StateOnServer(*Server));
	Advance(0.5);
	for (UKRMessage* const Message : Pool)
	{
		// Exactly one must hold: either the message was heard before the restart and is not sent
		// again, or it arrives now. At least the four that were never offered have to arrive.
		// Silence keeps the queue limit of 3 from losing some of the 16.
		EXPECT_NE(UIOf(*Client).GetPlayedMessages().Contains(Message), Model.Heard.Contains(Message)) << Pool.Find(Message);
	}
}

TEST_F(FMessageQueue, TheStoryCanBeSilencedInFourWaysAndALaunchSparesItsEnd)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AddLocalPlayer(World);
	AKRProjectAssembly* const Assembly = World->SpawnActor<AKRProjectAssembly>();
	AKRGameState::Get(World.Get())->SetProjectAssembly(Assembly);
	UKRGameUserSettings& Settings = *UKRGameUserSettings::GetKRGameUserSettings();
	UKRMessage* const AtTheEnd = LoadObject<UKRMessage>(nullptr, TEXT("/NarrativeTests/Messages.GameCompleted"));

	// Each pair holds a switch and whether it also silences the message at the end of the game.
	const TPair<TFunction<void(bool)>, bool> Cases[] = {
		{ [](bool bIsOn) { GCheatNoMessages = bIsOn; }, true },
		{ [](bool bIsOn) { GetMutableDefault<UKRLocalSettings>()->mNoNarrativeMessages = bIsOn; }, true },
		{ [&](bool bIsOn) { Settings.ForceSetOptionValue(TEXT("KR.DisableNarrativeMessages"), FVariant(bIsOn), nullptr); }, true },
		{ [=](bool bIsOn) { Assembly->SetIsPlayingLaunchSequence(bIsOn); }, false },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const auto& [Set, bSilencesTheEnd] = Case;
		UKRMessage* const Message = Pool[0];
		Set(true);
		EXPECT_TRUE(UIOf(World).ShouldSuppressMessage(Message));
		EXPECT_EQ(UIOf(World).ShouldSuppressMessage(AtTheEnd), bSilencesTheEnd);
		// Each switch is turned off before the next case, so that one switch alone explains each
		// result.
		Set(false);
		EXPECT_FALSE(UIOf(World).ShouldSuppressMessage(Message));
	}
}

TEST_F(FMessageQueue, OneSeedShufflesTheSameMessagesInTheSameWay)
{
	constexpr int32 NumMessages = 8;
	// The fixture's limit of 3 would cut the queue and hide most of the order.
	GetMutableDefault<UKRNarrativeSettings>()->mQueueLimit = NumMessages;
	TArray<FString> Queues;
	for (const bool bIsReversed : { false, true })
	{
		FTestWorld& World = Open(FString(), { NM_Standalone });
		AddLocalPlayer(World);
		TArray<UKRMessage*> Messages;
		Messages.SetNumZeroed(NumMessages);
		for (int32 Index = 0; Index < NumMessages; ++Index)
		{
			// The array holds News0 to News7 in both runs, but the second creates News7 first. An
			// order that depended on when the objects were made would differ.
			const int32 Place = bIsReversed ? NumMessages - 1 - Index : Index;
			Messages[Place] = NewObject<UKRMessage>(World.Get(), *FString::Printf(TEXT("News%d"), Place));
			Messages[Place]->mCanBeQueued = true;
		}
		// Set after the world has opened, so random numbers drawn until then do not shift the
		// shuffle.
		SetSeed(4);
		AKRStorySubsystem::Get(World.Get())->TryPlayMessages(Messages, nullptr);
		Queues.Add(Describe(UIOf(World)));
		CloseWorld(World);
	}
	// Two empty queues would be equal as well, so this makes sure that the messages got there.
	EXPECT_TRUE(Queues[0].Contains(TEXT("News7")));
	EXPECT_EQ(Queues[0], Queues[1]);
}
