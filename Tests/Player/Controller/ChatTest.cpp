/*
 * Tests chat from the typed line to the histories of the server and its clients, and the assistant
 * who answers in it. The network tests connect clients to Home, call StartTalking once all have
 * joined, and compare what HistoryOf returns for each world. The assistant's tests skip the
 * network and call Answer directly on fresh assistants, since an assistant remembers its
 * conversation.
 */
#include "ControllerFixture.h"
#include "Engine/NetConnection.h"
#include "Narrative/KRAssistantPuns.h"
#include "Narrative/KRChatAssistant.h"
#include "SetValue.h"

namespace
{
	class Chat : public FControllerFixture
	{
	public:
		/** Lets the messages about who has joined grow old, so that HistoryOf leaves them out. */
		void StartTalking()
		{
			Advance(2);
			StartTime = Home->GetTimeSeconds();
			Advance(2);
		}

		/** Returns a line of "name: text" for each message. */
		std::vector<FString> HistoryOf(UWorld* World) const
		{
			TArray<FChatMessageStruct> Messages;
			AKRChatManager::Get(World)->GetReceivedChatMessages(Messages);
			std::vector<FString> Lines;
			for (const FChatMessageStruct& Message : Messages)
			{
				// A stamp of NaN or minus infinity fails this comparison, so a message that kept
				// such a stamp would be missing from the result.
				if (Message.ServerTimeStamp >= StartTime)
				{
					Lines.push_back(AKRChatManager::GetChatMessageName(Message) + TEXT(": ") + Message.MessageString);
				}
			}
			return Lines;
		}

		UKRChatAssistant& NewAssistant() { return *NewObject<UKRChatAssistant>(Home.GetGameInstance()); }

		/** Asks an assistant who has greeted the player the same question many times, and counts each answer. */
		TMap<FString, int32> CountAnswers(const FString& Question, int32 NumTimes)
		{
			TMap<FString, int32> Counts;
			for (int32 Time = 0; Time < NumTimes; ++Time)
			{
				// A new assistant each time keeps one round from influencing the next. The
				// greeting opens the conversation, and its own answer is not counted.
				UKRChatAssistant& Assistant = NewAssistant();
				Assistant.Answer(TEXT("hi ilo"), TEXT("Ada"));
				++Counts.FindOrAdd(Assistant.Answer(Question, TEXT("Ada")));
			}
			return Counts;
		}

		FTestWorld& Home = Open();
		// Stays 0 in a test that does not call StartTalking, so that HistoryOf returns messages
		// with small stamps made by hand.
		double StartTime = 0.0;
	};
}

TEST_F(Chat, HistoriesEndUpEqualOverLinesOfDifferentDelayWhileAThirdPlayerForges)
{
	FTestWorld& Ada = Connect(Home, TEXT("Ada"));
	FTestWorld& Bo = Connect(Home, TEXT("Bo"));
	FTestWorld& Cy = Connect(Home, TEXT("Cy"));
	StartTalking();
	// The port picks out the server's connection to Ada, so her line alone is slowed and Bo's
	// message can overtake hers.
	NetSockets::SetLocalConditions({ .Delay = 0.8, .Port = StateOf(Home, TEXT("Ada"))->GetNetConnection()->GetRemoteAddress().Port });

	PlayerOf(Ada).EnterChatMessage(TEXT("slow"));
	EXPECT_EQ(HistoryOf(Ada), std::vector<FString>{ TEXT("Ada: slow") });
	Advance(0.3);
	PlayerOf(Bo).EnterChatMessage(TEXT("fast"));
	Advance(0.3);
	// At this moment "slow" has been under way for 0.6 seconds of its 0.8, so the server knows
	// just the later message. The final order still has "slow" first, which shows that histories
	// do not simply follow arrival.
	ASSERT_EQ(HistoryOf(Home), std::vector<FString>{ TEXT("Bo: fast") });
	Advance(2);
	NetSockets::SetLocalConditions({});

	// Cy names Ada as the sender here, and then sends a message with neither text nor sender.
	// Neither may appear in a history.
	PlayerOf(Cy).Server_SendChatMessage(FChatMessageStruct(TEXT("forged"), StateOf(Cy, TEXT("Ada")), StartTime + 1));
	PlayerOf(Cy).Server_SendChatMessage(FChatMessageStruct());
	// These stamps would put a message far in the future, make it incomparable, or put it before
	// everything else. All three are expected between "fast" and "last", so the server cannot have
	// kept them as they were sent.
	for (const float Stamp : { 1e30f, NotANumber, -Infinity })
	{
		PlayerOf(Cy).Server_SendChatMessage(FChatMessageStruct(TEXT("pinned"), StateOf(Cy, TEXT("Cy")), Stamp));
	}
	Advance(3);
	PlayerOf(Bo).EnterChatMessage(TEXT("last"));
	Advance(1);

	const std::vector<FString> Expected = { TEXT("Ada: slow"), TEXT("Bo: fast"), TEXT("Cy: pinned"), TEXT("Cy: pinned"), TEXT("Cy: pinned"), TEXT("Bo: last") };
	// Cy is left out because his messages went straight to the server call and not through
	// EnterChatMessage, which is what shows a line to its own author.
	for (FTestWorld* World : { &Home, &Ada, &Bo })
	{
		EXPECT_EQ(HistoryOf(*World), Expected);
	}
}

TEST_F(Chat, NoticesAndAnswersReachEverybodyButEachPlayerHasHisOwnConversation)
{
	FTestWorld& Ada = Connect(Home, TEXT("Ada"));
	FTestWorld& Bo = Connect(Home, TEXT("Bo"));
	// The listener claims "secret" alone, and a claimed message must not be sent. It writes false
	// for all other lines, which go their usual way.
	PlayerOf(Ada).mOnChatMessageEntered.AddLambda(
		[](const FChatMessageStruct& Message, bool& bHandled) { bHandled = Message.MessageString == TEXT("secret"); });
	StartTalking();
	for (const TCHAR* Line : { TEXT(""), TEXT("secret"), TEXT("/hi ilo"), TEXT("hi ilo") })
	{
		PlayerOf(Ada).EnterChatMessage(Line);
	}
	Advance(1);
	PlayerOf(Bo).EnterChatMessage(TEXT("tell me a pun"));
	Advance(1);

	const std::vector<FString> Lines = HistoryOf(Bo);
	// The five are Ada's two lines that begin with a slash or a greeting, the notice, the answer
	// to the greeting, and Bo's line. The empty line and "secret" leave no trace, and Bo gets no
	// pun, because the open conversation is Ada's and not his.
	ASSERT_EQ(Lines.size(), 5u);
	EXPECT_TRUE(Lines[1].StartsWith(TEXT("SYSTEM: NOTICE: / commands are not supported.")));
	EXPECT_TRUE(Lines[3].StartsWith(TEXT("I.L.O.: Hello, Ada.")));
	EXPECT_EQ(Lines[4], TEXT("Bo: tell me a pun"));
	EXPECT_EQ(HistoryOf(Ada), Lines);
}

TEST_F(Chat, ALongMessageIsCutTheSameForItsAuthorAndForTheOthers)
{
	FTestWorld& Ada = Connect(Home, TEXT("Ada"));
	FTestWorld& Bo = Connect(Home, TEXT("Bo"));
	StartTalking();
	const FString Long = FString::ChrN(20000, TEXT('x'));
	PlayerOf(Ada).EnterChatMessage(Long);
	// Goes past EnterChatMessage, so that the server has to cut the text itself. Ada does not see
	// this copy, which is why she has one line below and Bo has two.
	PlayerOf(Ada).Server_SendChatMessage(FChatMessageStruct(Long, StateOf(Ada, TEXT("Ada")), StartTime + 1));
	Advance(2);

	const FString Cut = TEXT("Ada: ") + Long.Left(AKRPlayerController::MaxChatMessageLength);
	// Comparing inside EXPECT_TRUE keeps a failure from printing the very long strings.
	EXPECT_TRUE(HistoryOf(Ada) == std::vector<FString>(1, Cut));
	EXPECT_TRUE(HistoryOf(Bo) == std::vector<FString>(2, Cut));
}

TEST_F(Chat, AnAdditionRemovesAtMostTheOldestMessage)
{
	AKRChatManager* const Manager = AKRChatManager::Get(Home.Get());
	const auto Add = [Manager](const TCHAR* Text, float Stamp)
	{
		FChatMessageStruct Message;
		Message.MessageString = Text;
		Message.ServerTimeStamp = Stamp;
		Manager->AddChatMessageToReceived(Message);
	};
	Add(TEXT("b"), 2.f);
	Add(TEXT("c"), 2.f);
	Add(TEXT("a"), 1.f);
	// The limit drops to 1 while three messages are held. Adding "d" removes "a", which came last
	// but has the oldest stamp, and leaves three messages although the limit is lower. The equal
	// stamps of "b" and "c" keep their order of arrival.
	SetValue(Manager, TEXT("mMaxNumMessagesInHistory"), 1);
	Add(TEXT("d"), 3.f);
	EXPECT_EQ(HistoryOf(Home), (std::vector<FString>{ TEXT("NONAME: b"), TEXT("NONAME: c"), TEXT("NONAME: d") }));
}

TEST_F(Chat, TheAssistantAnswersOnlyWhileItIsAddressedOrTheConversationIsOpen)
{
	// Each line is what the player types, and a part of the answer: null for silence, and empty for any answer.
	using FConversation = TArray<TPair<const TCHAR*, const TCHAR*>>;
	const TCHAR* const Mission = TEXT("Your mission");
	const TCHAR* const Introduction = TEXT("I am I.L.O.");
	const TCHAR* const Any = TEXT("");
	// The rows show when a conversation ends. In the first, a question after the greeting is
	// answered and the next one meets silence. In the third, a plain "help" can be repeated and
	// "say something" still gets its answer, whereas "send help" in the fourth is the last line to
	// be answered.
	const FConversation Conversations[] = {
		{ { TEXT("my mission"), nullptr }, { TEXT("Oh, HELLO ILO"), Introduction }, { TEXT("WHAT SHOULD I DO?"), Mission }, { TEXT("my mission"), nullptr } },
		{ { TEXT("hey i.l.o., my mission"), Introduction }, { TEXT("mud"), Any }, { TEXT("hey i.l.o., my mission"), Mission }, { TEXT("mud"), nullptr } },
		{ { TEXT("hi ilo"), Introduction }, { TEXT("help"), Any }, { TEXT("help"), Any }, { TEXT("say something"), TEXT("Something") },
			{ TEXT("help"), nullptr } },
		{ { TEXT("hi ilo"), Introduction }, { TEXT("send help"), Any }, { TEXT("my mission"), nullptr } },
		{ { TEXT("wazzup ilo"), Introduction }, { TEXT("mud"), Any }, { TEXT("wazzup ilo"), Any }, { TEXT("my mission"), nullptr } },
		{ { TEXT("ilo, are you there"), TEXT("I am here. Hello, Ada") }, { TEXT("mud"), Any }, { TEXT("are you there i.l.o"), Any },
			{ TEXT("my mission"), Mission } },
		{ { TEXT("hi ilo"), Introduction }, { TEXT("mud"), Any }, { TEXT("hi ilo"), Any }, { TEXT("who are you and why am i here"), Mission } },
	};
	for (const FConversation& Conversation : Conversations)
	{
		UKRChatAssistant& Assistant = NewAssistant();
		for (const auto& [Line, Part] : Conversation)
		{
			const FString Answer = Assistant.Answer(Line, TEXT("Ada"));
			// A null Part demands silence, an empty one accepts any answer that has text, and
			// other parts must occur in the answer, where Contains ignores case.
			EXPECT_TRUE(Part ? !Answer.IsEmpty() && (!*Part || Answer.Contains(Part)) : Answer.IsEmpty())
				<< testing::PrintToString(FString(Line)) << " got " << testing::PrintToString(Answer);
		}
	}
}

TEST_F(Chat, TheAnswersComeWithTheirSharesOfTheDraws)
{
	SetSeed(7);
	const TPair<const TCHAR*, TArray<int32>> Cases[] = {
		{ TEXT("how old are you"), { 1, 1, 1, 1, 1 } },
		{ TEXT("give me tin"), { 1, 1, 3, 3 } },
		{ TEXT("build a wall"), { 1, 1, 1, 1, 1, 3 } },
		{ TEXT("can i build a wall"), { 1, 1, 1, 1, 1 } },
		{ TEXT("am i cool"), { 1, 1, 2, 2 } },
		{ TEXT("what's up"), { 1, 1, 1, 1, 2, 2, 2, 2 } },
	};
	// For shares of 1, 1, 3 and 3 there are 8 draws, so the question is asked 3200 times, and an
	// answer with share 3 should come about 1200 times. Dividing by 400 and rounding forgives a
	// deviation of up to about 200.
	constexpr int32 TimesPerDraw = 400;
	for (const auto& [Question, Shares] : Cases)
	{
		int32 NumDraws = 0;
		for (const int32 Share : Shares)
		{
			NumDraws += Share;
		}
		TArray<int32> Found;
		for (const auto& [Answer, Count] : CountAnswers(Question, NumDraws * TimesPerDraw))
		{
			Found.Add(FMath::RoundToInt(float(Count) / TimesPerDraw));
		}
		// The map has no useful order, so the counts are sorted, and the shares in the table must
		// be written in ascending order.
		Found.Sort();
		EXPECT_EQ(Found, Shares) << testing::PrintToString(FString(Question));
	}
	// Asks often enough for each pun to turn up, and expects as many different answers as there
	// are puns.
	EXPECT_EQ(CountAnswers(TEXT("tell me a pun"), 4000).Num(), GetAssistantPuns().Num());
}
