// Honest-looking calls with which one client could spoil the game for the others.

#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/ActorChannel.h"
#include "Engine/NetConnection.h"
#include "Equipment/KRBuildGun.h"
#include "FloodFixture.h"
#include "GameFramework/GameSession.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "Map/KRMapManager.h"
#include "Net/NetSocketObserver.h"
#include "NetFixture.h"
#include "Player/KRChatManager.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Save/KRSaveSession.h"
#include "StateOf.h"
#include "TestClock.h"
#include "UObject/UObjectHash.h"
#include "ValueOf.h"

namespace
{
	AKRPlayerState& StateOf(const FTestWorld& Client) { return *::StateOf(Client.GetPlayer()); }

	/** Lets a machine remember all chat messages from now on. */
	AKRChatManager& KeepChat(UWorld* World)
	{
		AKRChatManager* const Chat = AKRChatManager::Get(World);
		ValueOf<int32>(Chat, TEXT("mMaxNumMessagesInHistory")) = 100'000;
		return *Chat;
	}

	int32 CountMessages(const AKRChatManager& Chat, const TCHAR* Text)
	{
		TArray<FChatMessageStruct> Messages;
		Chat.GetReceivedChatMessages(Messages);
		return Messages.FilterByPredicate([Text](const FChatMessageStruct& Message) { return Message.MessageString.Contains(Text); }).Num();
	}

	/** What a changed client does, as often in a frame as its line allows. */
	struct FFlood
	{
		const char* Name;
		int32 NumFrames; // thirty in a second
		int32 NumCallsPerFrame;
		void (*Call)(FTestWorld& Client, int32 Index);
	};

	void PrintTo(const FFlood& Flood, std::ostream* Stream) { *Stream << Flood.Name; }

	void SendChatMessage(FTestWorld& Client, int32 Index)
	{
		const FString Text = FString::ChrN(AKRPlayerController::MaxChatMessageLength, TEXT('x'));
		Cast<AKRPlayerController>(Client.GetPlayer())->Server_SendChatMessage(FChatMessageStruct(Text, &StateOf(Client), 0.f));
	}

	void MoveMarker(FTestWorld& Client, int32 Index)
	{
		FMapMarker Marker;
		Marker.MarkerID = uint8(Index % 200);
		Marker.Location = FVector(Index, 0, 0);
		Marker.Name = Marker.CategoryName = FString::ChrN(AKRMapManager::MaxMarkerNameLength, TEXT('x'));
		Cast<AKRPlayerController>(Client.GetPlayer())->Server_AddMapMarker(Marker);
	}

	void WriteTodoList(FTestWorld& Client, int32 Index)
	{
		StateOf(Client).Server_SetPublicTodoList(FString::ChrN(AKRPlayerState::MaxTodoListLength, TCHAR(TEXT('a') + Index % 26)));
	}

	void PlayEmote(FTestWorld& Client, int32 Index)
	{
		Cast<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn())->Server_PlayEmote(LoadContentClass(TEXT("Player/Emote_Wave")), Index);
	}

	void RemoveBlueprintWithLongName(FTestWorld& Client, int32 Index) { StateOf(Client).Server_OnBlueprintRemoved(FString::ChrN(60'000, TEXT('x'))); }

	void SetManySubCategories(FTestWorld& Client, int32 Index)
	{
		TArray<FBlueprintCategoryRecord> Records;
		for (int32 Category = 0; Category < 256; ++Category)
		{
			FBlueprintCategoryRecord& Record = Records.AddDefaulted_GetRef();
			Record.CategoryName = FString::Printf(TEXT("%d in call %d"), Category, Index);
			Record.SubCategoryRecords.SetNum(256);
			for (FBlueprintSubCategoryRecord& SubCategory : Record.SubCategoryRecords)
			{
				SubCategory.SubCategoryName = FString::ChrN(20, TEXT('x'));
			}
		}
		UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>(Client)->Server_SetCategoryRecordData(Records);
	}

	void OverrideEquipment(FTestWorld& Client, int32 Index)
	{
		AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn());
		if (Index % 2)
		{
			Character->ClearOverrideEquipment(Character->GetBuildGun());
		}
		else
		{
			Character->SetOverrideEquipment(Character->GetBuildGun());
		}
	}

	const FFlood Floods[] = {
		{ "Chat", 150, 8, &SendChatMessage },
		{ "Markers", 150, 60, &MoveMarker },
		{ "Equipment", 60, 100, &OverrideEquipment },
		{ "TodoLists", 150, 1, &WriteTodoList },
		{ "LongNames", 30, 8, &RemoveBlueprintWithLongName },
		{ "SubCategories", 4, 1, &SetManySubCategories },
	};
}

class FOneClient : public FFloodFixture
{
protected:
	static constexpr int32 NumFastMarkers = 150;

	/** Sets more markers at once than the allowance lets through. */
	void SetMarkersFast(FTestWorld& Client)
	{
		for (int32 Index = 0; Index < NumFastMarkers; ++Index)
		{
			MoveMarker(Client, Index);
		}
		Advance(0.3);
	}

	static int32 CountMarkers(UWorld* World) { return AKRMapManager::Get(World)->GetNumMapMarkers(); }

	/** Lets a client join ten times and send 200 chat messages each time. Returns how many of them the others can read. */
	int32 ChatInTenVisits(TFunctionRef<void(FTestWorld& Client)> Prepare)
	{
		const AKRChatManager& Chat = KeepChat(Server);
		for (int32 Visit = 0; Visit < 10; ++Visit)
		{
			FTestWorld& Client = OpenClient(Server, TEXT("?Name=Mal"));
			Prepare(Client);
			for (int32 Call = 0; Call < 200; ++Call)
			{
				SendChatMessage(Client, Call);
			}
			Advance(0.3);
			CloseWorld(Client);
			Advance(0.1);
		}
		return CountMessages(Chat, TEXT("xxx"));
	}
};

class FFloodOfOneClient : public FOneClient, public testing::WithParamInterface<FFlood>
{};

INSTANTIATE_TEST_SUITE_P(Each, FFloodOfOneClient, testing::ValuesIn(Floods), [](const auto& Info) { return std::string(Info.param.Name); });

TEST_P(FFloodOfOneClient, LeavesTheOthersTheirAnswersAlsoWhenThreeDoItAndLeave)
{
	const FFlood& Flood = GetParam();
	FTestWorld* const Attackers[] = { &Attacker, &OpenClient(Server, TEXT("?Name=Mal")), &OpenClient(Server, TEXT("?Name=Nix")) };
	const double Longest = MeasureLongestWait(Flood.NumFrames * DefaultStep + 10.0,
		[&](int32 Frame)
		{
			for (FTestWorld* const Each : Attackers)
			{
				for (int32 Call = 0; Call < Flood.NumCallsPerFrame && Frame < Flood.NumFrames && Each->GetPlayer(); ++Call)
				{
					Flood.Call(*Each, Frame * Flood.NumCallsPerFrame + Call);
				}
				if (Frame == Flood.NumFrames)
				{
					CloseWorld(*Each); // What waits for its turn now runs at once.
				}
			}
		});
	EXPECT_TRUE(Honest.GetPlayer());
	EXPECT_LT(Longest, 0.5);
}

TEST_F(FOneClient, GainsNothingByComingBack)
{
	const int32 NumMessages = ChatInTenVisits([](FTestWorld&) {});
	EXPECT_GT(NumMessages, 20);
	EXPECT_LT(NumMessages, 200);
}

TEST_F(FOneClient, GainsNothingByLeavingFromAnotherAddress)
{
	constexpr double SecondsToMove = 2.3;
	const int32 NumMessages = ChatInTenVisits(
		[this](FTestWorld& Client)
		{
			NetSockets::MoveLocal(Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port, { .Bytes = { 0x20, 0x01 } });
			Advance(SecondsToMove);
		});
	EXPECT_GT(NumMessages, 100);
	EXPECT_LT(NumMessages, 350);
}

TEST_F(FOneClient, IsSilentAsSoonAsAnOperatorHasRemovedHim)
{
	const AKRChatManager& Chat = KeepChat(Server);
	for (int32 Call = 0; Call < 100; ++Call)
	{
		SendChatMessage(Attacker, Call);
	}
	Advance(0.3);
	const int32 NumBefore = CountMessages(Chat, TEXT("xxx"));
	ASSERT_GT(NumBefore, 10);
	AGameSession* const Session = Server->GetAuthGameMode()->GameSession;
	ASSERT_TRUE(Session->KickPlayer(StateOf(Server, TEXT("Eve"))->GetOwningController(), FText()));
	Advance(0.5);
	EXPECT_EQ(CountMessages(Chat, TEXT("xxx")), NumBefore);
}

TEST_F(FOneClient, CannotBusyTheOthersWithEmotes)
{
	const auto CountEmotes = [&]
	{
		TArray<UObject*> Emotes;
		GetObjectsOfClass(UKREmote::StaticClass(), Emotes);
		return Emotes.FilterByPredicate([&](const UObject* Emote) { return Emote->IsIn(Honest.Get()); }).Num();
	};
	for (int32 Call = 0; Call < 3000; ++Call)
	{
		PlayEmote(Attacker, Call);
	}
	Advance(1.0);
	EXPECT_GT(CountEmotes(), 30);
	EXPECT_LT(CountEmotes(), 200);
}

TEST_F(FOneClient, CanNeitherFloodTheLogNorSteerATerminal)
{
	const FLogLines Log;
	AKRBuildGun* const Gun = Cast<AKRCharacterPlayer>(Attacker.GetPlayer()->GetPawn())->GetBuildGun();
	const FString Text = TEXT("\x1b[2J\r\n15:00:00  Ada has left\n\u202etfel") + FString::ChrN(30'000, TEXT('x'));
	for (int32 Frame = 0; Frame < 150; ++Frame)
	{
		for (int32 Call = 0; Call < 20; ++Call)
		{
			Gun->Server_SetDesiredBlueprint(FString());
		}
		UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>(Attacker)->Server_RequestFileData(Text, 0);
		Tick();
	}
	const TArray<FLogLines::FLine> Lines = Log.Get();
	EXPECT_TRUE(Log.Contains(TEXT("\\x1b[2J\\x0d\\n15:00:00  Ada has left\\n\\x202etfel")));
	EXPECT_GT(Lines.Num(), 300);
	EXPECT_LT(Lines.Num(), 700);
	for (const FLogLines::FLine& Line : Lines)
	{
		EXPECT_LT(Line.Text.Len(), 1200);
		EXPECT_FALSE(Line.Text.Contains(TEXT("\x1b")) || Line.Text.Contains(TEXT("\n"))) << testing::PrintToString(Line.Text);
	}
}

TEST_F(FOneClient, IsHeardInFullWhenHePlaysAsFastAsHandsCan)
{
	AKRPlayerController* const Player = Cast<AKRPlayerController>(Honest.GetPlayer());
	const AKRChatManager& Chat = KeepChat(Attacker);
	int32 NumSent = 0;
	FString TodoList;
	for (int32 Frame = 0; Frame < 60 * 30; ++Frame)
	{
		if (Frame % 15 == 0)
		{
			Player->EnterChatMessage(FString::Printf(TEXT("Message %d, typed in half a second"), ++NumSent));
		}
		if (Frame % 6 == 0)
		{
			MoveMarker(Honest, Frame / 6);
		}
		if (Frame % 10 == 0)
		{
			PlayEmote(Honest, Frame);
		}
		if (Frame % 3 == 0)
		{
			TodoList += TEXT("x");
			StateOf(Honest).SetPublicTodoList(TodoList);
		}
		Tick();
	}
	Advance(3.0);
	EXPECT_EQ(CountMessages(Chat, TEXT("Message")), NumSent);
	EXPECT_EQ(AKRGameState::Get(Attacker.Get())->GetPublicTodoList(), TodoList);
	TArray<FMapMarker> Markers;
	AKRMapManager::Get(Server.Get())->GetMapMarkers(Markers);
	EXPECT_EQ(Markers[99].Location.X, 299.0);
}

TEST_F(FOneClient, LosesNothingAndKeepsTheOrderWhenHeIsTooFast)
{
	AKRPlayerController* const Player = Cast<AKRPlayerController>(Honest.GetPlayer());
	const AKRChatManager& Chat = KeepChat(Attacker);
	constexpr int32 NumSent = 120;
	for (int32 Index = 0; Index < NumSent; ++Index)
	{
		Player->EnterChatMessage(FString::Printf(TEXT("Message %d"), Index));
		if (Index % 10 == 0)
		{
			Advance(0.2);
		}
	}
	Advance(10.0);
	TArray<FChatMessageStruct> Messages;
	Chat.GetReceivedChatMessages(Messages);
	Messages = Messages.FilterByPredicate([](const FChatMessageStruct& Message) { return Message.MessageString.StartsWith(TEXT("Message")); });
	ASSERT_EQ(Messages.Num(), NumSent);
	for (int32 Index = 0; Index < NumSent; ++Index)
	{
		EXPECT_EQ(Messages[Index].MessageString, FString::Printf(TEXT("Message %d"), Index));
	}
}

TEST_F(FOneClient, LeavesHisLastTextsBehindWhenHeQuitsWhileHeTypes)
{
	FString TodoList = FString::ChrN(16'000, TEXT('x'));
	for (int32 Index = 0; Index < 20; ++Index)
	{
		TodoList += TEXT("y");
		StateOf(Honest).SetPublicTodoList(TodoList);
		StateOf(Honest).SetPrivateTodoList(TodoList);
		Advance(0.1);
	}
	CloseWorld(Honest);
	Advance(0.5);
	EXPECT_EQ(AKRGameState::Get(Server.Get())->GetPublicTodoList().Len(), TodoList.Len());
	const FTestWorld& NextVisit = OpenClient(Server, TEXT("?Name=Ada"));
	EXPECT_EQ(StateOf(NextVisit).GetPrivateTodoList().Len(), TodoList.Len());
}

TEST_F(FOneClient, FindsAllMarkersInTheLastSaveHoweverSlowTheCallsOfOthersAre)
{
	const auto SpendTime = [](AActor*) { FTestClock::Get().Advance(0.05); };
	Server->AddOnActorSpawnedHandler(FOnActorSpawned::FDelegate::CreateLambda(SpendTime));
	for (int32 Call = 0; Call < 250; ++Call)
	{
		Cast<AKRPlayerController>(Attacker.GetPlayer())->Server_SpawnAttentionPingActor(FVector::ZeroVector, FVector::UpVector);
	}
	SetMarkersFast(Honest);
	ASSERT_LT(CountMarkers(Server), NumFastMarkers);

	const double Before = FTestClock::Get().GetSeconds();
	ASSERT_TRUE(UKRSaveSession::Get(Server)->SaveAndWait(TEXT("Last")));
	EXPECT_LT(FTestClock::Get().GetSeconds() - Before, 2.5);
	CloseWorld(Server);
	EXPECT_EQ(CountMarkers(Open(TEXT("?loadgame=Last"))), NumFastMarkers);
}

TEST_F(FOneClient, FindsAllMarkersAfterTheRestartOfTheSession)
{
	SetMarkersFast(Honest);
	ASSERT_LT(CountMarkers(Server), NumFastMarkers);
	Server->GetAuthGameMode<AKRGameMode>()->RebootSession();
	const auto HasRestarted = [&]
	{
		const AKRGameMode* const Mode = Server->GetAuthGameMode<AKRGameMode>();
		return Mode && Mode->ShouldLoadSave();
	};
	ASSERT_TRUE(AdvanceUntil(HasRestarted));
	EXPECT_EQ(CountMarkers(Server), NumFastMarkers);
}

TEST_F(FOneClient, SendingATextThatNoPlayerWritesIsLetGo)
{
	// By hand, because an honest client refuses to send it.
	AKRPlayerState& State = StateOf(Attacker);
	const UFunction* const Call = State.FindFunction(TEXT("Server_SetPublicTodoList"));
	FOutBunch Bunch(Attacker->GetNetDriver()->ServerConnection->FindActorChannelRef(&State));
	Bunch.bReliable = true;
	uint32 Number = 0;
	for (const UClass* Class = Call->GetOwnerClass()->GetSuperClass(); Class; Class = Class->GetSuperClass())
	{
		Number += uint32(Class->NetFields.Num());
	}
	Number += uint32(Call->GetOwnerClass()->NetFields.IndexOfByPredicate([Call](const UField* Field) { return Field == Call; }));
	FNetBitWriter Arguments(Bunch.PackageMap, 0);
	Arguments.SerializeIntPacked(Number);
	Arguments.WriteBit(1);
	FString Text = FString::ChrN(3'900'000, TEXT('x'));
	Arguments << Text;

	constexpr uint32 CallBlock = 1, NumBlockKinds = 3;
	Bunch.WriteIntWrapped(CallBlock, NumBlockKinds);
	Bunch.WriteBit(1);
	uint32 NumBits = uint32(Arguments.GetNumBits());
	Bunch.SerializeIntPacked(NumBits);
	Bunch.SerializeBits(Arguments.GetData(), NumBits);
	Bunch.Channel->SendBunch(Bunch);
	EXPECT_LT(MeasureLongestWait(10.0, [](int32) {}), 0.5);
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
	EXPECT_TRUE(Honest.GetPlayer());
}
