/*
 * Plays messages through a player's game UI and compares what is shown, and when, with timelines
 * worked out by hand. Most of the messages are built in memory from small tables of dialogues and
 * lines, handed to PlayAudioMessage and then followed while the world is stepped. The later tests
 * look at what surrounds playback: the audio component, listeners that start messages themselves,
 * vehicles, messages that cannot start, and an onboarding that waits for a message to end.
 */
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Components/TextBlock.h"
#include "Engine/GameInstance.h"
#include "KRGameplayTags.h"
#include "Keys.h"
#include "LocalPlayer.h"
#include "MessageFixture.h"
#include "Progression/KRTutorialIntroManager.h"
#include "UI/KRUISettings.h"
#include "WheeledVehicles/KRDriveablePawn.h"

class FPlayback : public FMessageFixture
{
public:
	// Returns only when the game UI exists and has its character, because UIOf needs the first and
	// the audio component belongs to the second.
	FTestWorld& OpenWithPlayer()
	{
		FTestWorld& World = Open(FString(), { NM_Standalone });
		AddLocalPlayer(World);
		EXPECT_TRUE(AdvanceUntil([&] { return UKRGameUI::GetOfLocalPlayer(World) && UIOf(World).GetKRCharacter(); }));
		return World;
	}
};

struct FLine
{
	const TCHAR* Text;
	// Seconds from the start of its own dialogue, not of the message.
	float TimeStamp;
};

struct FDialogue
{
	/** Seconds; 0 for no audio. */
	float AudioLength;
	// Seconds by which the next dialogue starts before this audio ends. With 10 seconds of audio
	// and 0.5 of overlap it starts at 9.5; an overlap longer than the audio starts it at once.
	float Overlap;
	TArray<FLine> Lines;
};

struct FShown
{
	/** A line with its index, or "end". */
	const TCHAR* Text;
	// Seconds since the message was started.
	float Time;
};

// Builds a message that nothing else refers to, so a caller that lets frames pass must hand it
// over or keep it in a property first.
static UKRMessage* MakeMessage(const TArray<FDialogue>& Dialogues)
{
	UKRMessage* const Message = NewObject<UKRMessage>();
	Message->mIsLegacyMessage = true;
	for (const FDialogue& Dialogue : Dialogues)
	{
		// This reference holds only until the array grows again, so it is not used beyond its own
		// turn of the loop.
		FMessageDialogue& Data = Message->mDialogueData.AddDefaulted_GetRef();
		Data.OverlapWithNextDialogue = Dialogue.Overlap;
		// Without an event the dialogue has no audio length, and its end has to come from the last
		// line's text.
		if (Dialogue.AudioLength > 0.f)
		{
			Data.AudioEvent = NewObject<UAkAudioEvent>(Message);
			Data.AudioEvent->MaximumDuration = Dialogue.AudioLength;
		}
		for (const FLine& Line : Dialogue.Lines)
		{
			FMessageSubtitle& Subtitle = Data.MessageSubtitles.AddDefaulted_GetRef();
			Subtitle.Subtitle = FText::FromString(Line.Text);
			Subtitle.TimeStamp = Line.TimeStamp;
		}
	}
	return Message;
}

TEST_F(FPlayback, LinesFollowTheAudioTheirLengthAndTheSkipKey)
{
	struct FCase
	{
		TArray<FDialogue> Dialogues;
		/** When the skip key goes down, and when it is let go. 0 for never. */
		float Pressed, Released;
		TArray<FShown> Shown;
	};
	// Line indices run on through the whole message: after the three lines of this dialogue, the
	// first line of the next one has index 3.
	const FDialogue Long = { 10.f, 0.f, { { TEXT("a"), 0.f }, { TEXT("b"), 4.f }, { TEXT("c"), 7.f } } };
	const FDialogue Overlapping = { 10.f, 0.5f, Long.Lines };
	const FDialogue Short = { 2.f, 0.f, { { TEXT("z"), 0.f } } };
	const FDialogue Silent = { 0.f, 0.f, { { TEXT("twenty characters..."), 0.f } } };
	// Without overlap a dialogue with audio lasts one second longer than its audio: Long ends at
	// 10 + 1 = 11, and Short after a dialogue of 3 seconds starts at 4 and ends at 4 + 2 + 1 = 7.
	// Silent text stays according to its length, about 1.3 seconds for 20 characters and 0.1 for
	// one. A tap acts on release: within Long, line b comes a quarter of a second after 1.2, and
	// the later lines keep their distances, so c follows at 1.45 + 3 = 4.45. Holding the key for
	// half a second ends the whole message.
	const FCase Cases[] = {
		{ { Long }, 0.f, 0.f, { { TEXT("a0"), 0.f }, { TEXT("b1"), 4.f }, { TEXT("c2"), 7.f }, { TEXT("end"), 11.f } } },
		{ { Overlapping, Short }, 0.f, 0.f, { { TEXT("a0"), 0.f }, { TEXT("b1"), 4.f }, { TEXT("c2"), 7.f }, { TEXT("z3"), 9.5f }, { TEXT("end"), 12.5f } } },
		{ { { 1.f, 3.f, { { TEXT("a"), 0.f } } }, Short }, 0.f, 0.f, { { TEXT("a0"), 0.f }, { TEXT("z1"), 0.f }, { TEXT("end"), 3.f } } },
		{ { Silent }, 0.f, 0.f, { { TEXT("twenty characters...0"), 0.f }, { TEXT("end"), 1.3f } } },
		{ { { 0.f, 0.f, { { TEXT("a"), 0.f }, { TEXT("b"), 2.f } } } }, 0.f, 0.f, { { TEXT("a0"), 0.f }, { TEXT("b1"), 2.f }, { TEXT("end"), 2.1f } } },
		{ { { 3.f, 0.f, {} }, Short }, 0.f, 0.f, { { TEXT("0"), 0.f }, { TEXT("z0"), 4.f }, { TEXT("end"), 7.f } } },
		{ { { 3.f, 0.f, { { TEXT("a"), 0.f }, { TEXT("b"), 0.f } } } }, 0.f, 0.f, { { TEXT("a0"), 0.f }, { TEXT("b1"), 0.f }, { TEXT("end"), 4.f } } },
		{ { Short, Silent }, 0.f, 0.f, { { TEXT("z0"), 0.f }, { TEXT("end"), 3.f } } },
		// Taps
		{ { Long }, 1.f, 1.2f, { { TEXT("a0"), 0.f }, { TEXT("b1"), 1.45f }, { TEXT("c2"), 4.45f }, { TEXT("end"), 8.45f } } },
		{ { Short, Silent }, 1.f, 1.2f, { { TEXT("z0"), 0.f }, { TEXT("twenty characters...1"), 1.2f }, { TEXT("end"), 2.5f } } },
		{ { Short }, 1.f, 1.2f, { { TEXT("z0"), 0.f }, { TEXT("end"), 1.2f } } },
		// Holds
		{ { Long, Short }, 1.f, 3.f, { { TEXT("a0"), 0.f }, { TEXT("end"), 1.5f } } },
	};
	FTestWorld& World = OpenWithPlayer();
	const FTestKeys Keys(*this, World.GetPlayer());
	UMessageTestUI& GameUI = UIOf(World);
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		constexpr float Step = 0.02f;
		GameUI.PlayAudioMessage(MakeMessage(Case.Dialogues), nullptr);
		FString Last;
		int32 NumShown = 0;
		// 700 frames of 0.02 seconds make 14 seconds, more than the longest case needs, so a
		// message that hangs fails the count below instead of blocking the test.
		for (int32 Frame = 0; Frame < 700 && NumShown < Case.Shown.Num(); ++Frame)
		{
			const float Time = Frame * Step;
			const UKRAudioMessage* const Playing = GameUI.GetActiveAudioMessage();
			const FAudioSubtitlePair Line = Playing ? Playing->GetCurrentDialogue() : FAudioSubtitlePair();
			const FString Now = Playing ? FString::Printf(TEXT("%s%d"), *Line.Subtitle.ToString(), Line.SubtitleIndex) : TEXT("end");
			// Only changes count, and the index is part of the text, so two equal lines in a row
			// would still be told apart. The loop condition keeps NumShown within the expected
			// lines.
			if (Now != Last)
			{
				EXPECT_EQ(Now, Case.Shown[NumShown].Text);
				EXPECT_NEAR(Time, Case.Shown[NumShown].Time, 0.1f) << "line " << NumShown;
				Last = Now;
				++NumShown;
			}
			// The tolerance is far smaller than a step, so exactly one frame matches. The key
			// changes after the line was read and before the tick, and so shows its effect in the
			// next frame at the earliest.
			if (Case.Pressed > 0.f && FMath::IsNearlyEqual(Time, Case.Pressed, 0.001f))
			{
				Keys.Press(EKeys::O);
			}
			if (Case.Released > 0.f && FMath::IsNearlyEqual(Time, Case.Released, 0.001f))
			{
				Keys.Release(EKeys::O);
			}
			Tick(Step);
		}
		EXPECT_EQ(NumShown, Case.Shown.Num());
		// The hold case ends near 1.5 seconds, before its release at 3, and would otherwise leave
		// the key down for whatever follows.
		Keys.Release(EKeys::O);
		Advance(2);
	}
}

TEST_F(FPlayback, TheAudioFollowsATapAndStopsWithTheMessage)
{
	FTestWorld& World = OpenWithPlayer();
	UMessageTestUI& GameUI = UIOf(World);
	GameUI.PlayAudioMessage(MakeMessage({ { 10.f, 0.f, { { TEXT("a"), 0.f }, { TEXT("b"), 4.5f } } } }), nullptr);
	// A weak pointer, so that the test can see the component go without keeping it.
	const TWeakObjectPtr<const UAkComponent> Audio = GameUI.GetActiveAudioMessage()->GetAudioComponent();
	ASSERT_TRUE(Audio.IsValid());
	EXPECT_EQ(Audio->GetOwner(), GameUI.GetKRCharacter());
	EXPECT_TRUE(Audio->HasActiveEvents());
	GameUI.GetActiveAudioMessage()->SkipToNextSubtitle();
	// The jump follows the skip after about a quarter of a second; 0.4 leaves room for it. Line b
	// starts at 4.5 seconds, hence the 4500 milliseconds.
	Advance(0.4);
	EXPECT_EQ(Audio->GetLastSeekPositionMs(), 4500);

	// Another message takes the place of the one that plays, which counts as heard.
	UKRMessage* const First = GameUI.GetActiveAudioMessage()->GetMessage();
	GameUI.PlayAudioMessage(MakeMessage({ { 1.f, 0.f, {} } }), nullptr);
	// No frame has passed since the new message was started, so the old component must go within
	// that call.
	EXPECT_FALSE(Audio.IsValid());
	EXPECT_TRUE(GameUI.GetPlayedMessages().Contains(First));
	EXPECT_NE(GameUI.GetActiveAudioMessage()->GetMessage(), First);
}

TEST_F(FPlayback, AListenerMayAnswerEachMessageWithAnotherOneThatAlsoMakesWay)
{
	FTestWorld& World = OpenWithPlayer();
	UMessageTestUI& GameUI = UIOf(World);
	// The UI has to be the outer, because the listener looks for it there when it plays its
	// answer.
	UMessageListener* const Listener = NewObject<UMessageListener>(&GameUI);
	GameUI.mOnMessageFinishedDelegate.AddDynamic(Listener, &UMessageListener::OnFinished);
	Listener->Answer = MakeMessage({ { 2.f, 0.f, { { TEXT("answer"), 0.f } } } });

	GameUI.PlayAudioMessage(MakeMessage({ { 9.f, 0.f, { { TEXT("first"), 0.f } } } }), nullptr);
	// This ends the first message, and the listener then plays the answer while this call is still
	// running. The second message must nevertheless be the one that remains.
	GameUI.PlayAudioMessage(MakeMessage({ { 6.f, 0.f, { { TEXT("second"), 0.f } } } }), nullptr);
	const auto GetLine = [&] { return GameUI.GetActiveAudioMessage()->GetCurrentSubtitle().Subtitle.ToString(); };
	EXPECT_EQ(GetLine(), TEXT("second"));
	// The answer would last 2 + 1 = 3 seconds. If its end were still pending, it would come due
	// within these 5 and cut off the second message.
	Advance(5);
	EXPECT_EQ(GetLine(), TEXT("second")) << "the end of the answer has ended another message";
	// The second message ends at 6 + 1 = 7 seconds. At 8 the listener's reply to it is playing.
	Advance(3);
	EXPECT_EQ(GetLine(), TEXT("answer"));
}

TEST_F(FPlayback, ADriverHearsMessagesInTheVehicle)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	AKRCharacterPlayer* const Driver = CastChecked<AKRCharacterPlayer>(StateOnServer(Server).GetPawn());
	AKRDriveablePawn* const Truck = Server->SpawnActor<AKRDriveablePawn>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(Driver->GetActorLocation() + FVector(800, 0, 300)));
	ASSERT_TRUE(Truck->DriverEnter(Driver));
	// Looks the pawn up on each call, because entering the vehicle changes which pawn the client's
	// player has.
	const auto GetVehicle = [&] { return Cast<AKRDriveablePawn>(Client.GetPlayer()->GetPawn()); };
	// The pawn and its driver are both replicated and need not arrive together, so the test waits
	// for both.
	ASSERT_TRUE(AdvanceUntil([&] { return GetVehicle() && GetVehicle()->GetDriver(); }));

	UMessageTestUI& GameUI = UIOf(Client);
	GameUI.AddPendingMessages({ LoadObject<UKRMessage>(nullptr, TEXT("/NarrativeTests/Pool.Pool0")) });
	ASSERT_TRUE(AdvanceUntil([&] { return GameUI.GetActiveAudioMessage() != nullptr; }, 2));
	EXPECT_EQ(GameUI.GetActiveAudioMessage()->GetAudioComponent()->GetOwner(), GetVehicle());
	EXPECT_TRUE(AdvanceUntil([&] { return !GameUI.GetActiveAudioMessage(); }, 5));
}

TEST_F(FPlayback, AMessageThatCannotStartFinishesOnceInTheNextFrameAndLetsTheNextOnePlay)
{
	FTestWorld& World = OpenWithPlayer();
	UMessageTestUI& GameUI = UIOf(World);
	UMessageListener* const Listener = NewObject<UMessageListener>(&GameUI);
	GameUI.mOnMessageFinishedDelegate.AddDynamic(Listener, &UMessageListener::OnFinished);
	UNamedSlot* const Place = GameUI.Place;
	UStubbornSlot* const FullPlace = NewObject<UStubbornSlot>(&GameUI);
	// A named slot holds one child and this one refuses to be cleared, so the message's widget
	// finds no room.
	FullPlace->AddChild(NewObject<UTextBlock>(&GameUI));
	// Kept before the cases set the device to null, so that it can be put back after each of them.
	FAkAudioDevice* const Device = FAkAudioDevice::Get();

	struct FCase
	{
		const char* Name;
		FAkAudioDevice* Device;
		UNamedSlot* Place;
		TArray<FDialogue> Dialogues;
	};
	const TArray<FDialogue> Words = { { 5.f, 0.f, { { TEXT("a"), 0.f } } } };
	const FCase Cases[] = {
		{ "no audio device", nullptr, Place, Words },
		{ "no dialogue", Device, Place, {} },
		{ "no place", Device, nullptr, Words },
		{ "a place that is full", Device, FullPlace, Words },
	};
	for (const FCase& Case : Cases)
	{
		// Each failure is tried untouched and with a cancellation before the next frame, which
		// must not add a second finish.
		for (const bool bIsCancelled : { false, true })
		{
			SCOPED_TRACE(Case.Name);
			FAkAudioDevice::SetDevice(Case.Device);
			GameUI.Place = Case.Place;
			Listener->Finished.Reset();
			UKRMessage* const Message = MakeMessage(Case.Dialogues);
			GameUI.PlayAudioMessage(Message, nullptr);
			ASSERT_TRUE(GameUI.GetActiveAudioMessage());
			// The failed message stays active for now and reports nothing yet, so listeners are
			// not called from within PlayAudioMessage.
			EXPECT_EQ(Listener->Finished, TEXT(""));
			if (bIsCancelled)
			{
				GameUI.GetActiveAudioMessage()->CancelPlayback();
			}
			// Device and place are whole again before a frame passes, so the message has to finish
			// because its start failed, not because something is still lacking.
			FAkAudioDevice::SetDevice(Device);
			GameUI.Place = Place;
			Advance(0.2);
			// The listener appends a name for each finish, so equality with a single name also
			// rules out a second one.
			EXPECT_EQ(Listener->Finished, Message->GetName() + TEXT(" "));
			EXPECT_FALSE(GameUI.GetActiveAudioMessage());
		}
	}
}

TEST_F(FPlayback, TheOnboardingGoesOnWithoutAWidgetForTheLandingMessage)
{
	EnableOnboarding();
	// Must precede the opening of the worlds. With no widget to play the landing message, its end
	// has to be reported in some other way, or the onboarding would wait for ever.
	ChangeDefaults<UKRUISettings>()->mDefaultAudioMessageWidget = nullptr;
	FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
	OpenClient(Server, TEXT("?Name=Ada"));
	AKRTutorialIntroManager& Tutorial = *AKRTutorialIntroManager::Get(Server.Get());
	Tutorial.SetCurrentOnboardingStep(FKRGameplayTags::OnboardingStep.Landed);
	ASSERT_TRUE(Tutorial.GetAwaitedMessage());
	EXPECT_TRUE(AdvanceUntil([&] { return !Tutorial.GetAwaitedMessage(); }));
}

TEST_F(FPlayback, TheOnboardingGoesOnWhenTheLandingMessageHasBeenHeard)
{
	EnableOnboarding();
	FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	AKRTutorialIntroManager& Tutorial = *AKRTutorialIntroManager::Get(Server.Get());
	Tutorial.SetCurrentOnboardingStep(FKRGameplayTags::OnboardingStep.Landed);
	UKRMessage* const Landing = Tutorial.GetAwaitedMessage();
	ASSERT_TRUE(AdvanceUntil([&] { return UIOf(Client).GetActiveAudioMessage() != nullptr; }));
	EXPECT_EQ(UIOf(Client).GetActiveAudioMessage()->GetMessage(), Landing);
	// Heard and finished are two things: after a second the server already counts the message as
	// played, yet the onboarding still waits for its end.
	Advance(1);
	EXPECT_TRUE(StateOnServer(Server).HasMessageBeenPlayed(Landing));
	EXPECT_EQ(Tutorial.GetAwaitedMessage(), Landing);
	Advance(10);
	EXPECT_EQ(Tutorial.GetAwaitedMessage(), nullptr);
}
