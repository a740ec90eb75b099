/*
 * Follows messages from events on the server to the players who hear them. Tests of triggers and
 * order call the server's subsystems directly and read what the story has recorded; tests of
 * sharing, silence and restarts also look at player states and the game UIs of clients. Being
 * recorded, being marked as heard for a player and reaching that player's UI are separate results
 * here, and several tests depend on the difference.
 */
#include "Buildables/KRBuildableSpaceElevator.h"
#include "Buildables/KRRestroom.h"
#include "Engine/GameInstance.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameplayTags.h"
#include "LocalPlayer.h"
#include "MessageFixture.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "StateOf.h"
#include "UObject/StrongObjectPtr.h"
#include "World/KREventSubsystem.h"

class FStory : public FMessageFixture
{
public:
	/** Without sound, each message finishes as soon as it has started. */
	FStory() { FAkAudioDevice::SetDevice(nullptr); }

	static AKRStorySubsystem& StoryOf(UWorld* World) { return *AKRStorySubsystem::Get(World); }
	static UKRMessage* Message(const TCHAR* Name) { return LoadObject<UKRMessage>(nullptr, *(FString(TEXT("/NarrativeTests/Messages.")) + Name)); }

	/** Returns the sorted names of the test's messages that the world has recorded since the last call. */
	static FString TakePlayed(UWorld* World)
	{
		TArray<FString> Names;
		for (const UKRMessage* const Played : StoryOf(World).mAllPlayedMessages)
		{
			// The same events may also set off messages from the game's own content, which these
			// tests leave out.
			if (Played->GetPathName().StartsWith(TEXT("/NarrativeTests/")))
			{
				Names.Add(Played->GetName());
			}
		}
		StoryOf(World).mAllPlayedMessages.Reset();
		Names.Sort();
		return FString::Join(Names, TEXT(" "));
	}
};

TEST_F(FStory, EachEventOffersTheMessagesWhoseTriggerFits)
{
	FTestWorld& World = Open();
	AKRPlayerController* const AdaPlayer = CastChecked<AKRPlayerController>(World.Join(TEXT("?Name=Ada")));
	AKRPlayerState* const Ada = AdaPlayer->GetPlayerState<AKRPlayerState>();
	AKRPlayerState* const Bo = World.Join(TEXT("?Name=Bo"))->GetPlayerState<AKRPlayerState>();
	AKRStatisticsSubsystem& Count = *AKRStatisticsSubsystem::Get(World.Get());
	AKRResourceSinkSubsystem& Sink = *AKRResourceSinkSubsystem::Get(World.Get());
	AKREventSubsystem& Events = *AKREventSubsystem::Get(World.Get());
	UClass* const Ore = LoadContentClass(TEXT("Items/Desc_TinOre"));
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	UClass* const Smelter = LoadContentClass(TEXT("Machines/Build_Smelter"));
	AKRRestroom* const Toilet = SpawnBuilding<AKRRestroom>(World, TEXT("Buildables/Build_Outhouse"), FVector(3000, 0, 0));
	auto* const Hoist = SpawnBuilding<AKRBuildableSpaceElevator>(World, TEXT("Progression/Build_SkyHoist"), FVector(6000, 0, 0));
	const auto Flush = [&] { StoryOf(World).OnToiletFlushed(AdaPlayer->GetPawn<AKRCharacterPlayer>(), Toilet); };
	// Gives access to a schematic directly, so that no cost has to be paid.
	const auto Buy = [&](const TCHAR* Package) { AKRSchematicManager::Get(World.Get())->GiveAccessToSchematic(LoadContentClass(Package), nullptr); };

	// Counts carry over from row to row: the second pickup makes 6 + 6 = 12 ore and so passes ten.
	// Of the smelters, Ada builds one, Bo dismantles one, Bo builds one and Ada builds another.
	// Bo's is the second built by all players together; Ada's last is the second of her own, and
	// leaves 3 - 1 = 2 standing. The order of the rows is therefore part of the test.
	const TPair<TFunction<void()>, const TCHAR*> Cases[] = {
		{ [&] { Count.Stat_ItemsPickedUp(Ore, Ada, 6); }, TEXT("") },
		{ [&] { Count.Stat_ItemsPickedUp(Ore, Ada, 6); }, TEXT("PickedUpTenOre") },
		{ [&] { Count.Stat_ItemsManuallyCrafted(Clay, Ada, 3); }, TEXT("") }, // The key of all items comes first, and asks for 10.
		{ [&] { Count.Stat_ItemsManuallyCrafted(Ore, Ada, 10); }, TEXT("CraftedTen") },
		{ [&] { Count.Stat_ItemsManuallyCrafted(Ore, Bo, 11); }, TEXT("") },
		{ [&] { Count.Stat_ActorBuilt(Smelter, Ada); }, TEXT("") },
		{ [&] { Count.Stat_ActorDismantled(Smelter, Bo); }, TEXT("DismantledOne") },
		{ [&] { Count.Stat_ActorBuilt(Smelter, Bo); }, TEXT("BuiltTwo") },
		{ [&] { Count.Stat_ActorBuilt(Smelter, Ada); }, TEXT("BuiltTwo BuiltTwoAlone TwoStanding") },
		{ [&] { Buy(TEXT("Progression/Milestone_Haulage")); }, TEXT("BoughtMilestone") },
		{ [&] { Buy(TEXT("Progression/Milestone_Homestead")); }, TEXT("BoughtBoth BoughtMilestone BoughtTwoAtOnce") },
		{ [&] { Sink.mOnItemFailedToSinkDelegate.Broadcast(Clay); }, TEXT("") },
		{ [&] { Sink.mOnItemFailedToSinkDelegate.Broadcast(Ore); }, TEXT("OreRefused") },
		{ [&] { Sink.mOnItemsSunkDelegate.Broadcast({ Ore, Clay }); }, TEXT("ClaySunk") },
		{ Flush, TEXT("Flushed") },
		{ [&] { Toilet->GetStorageInventory()->AddStack(FInventoryStack(1, Clay)), Flush(); }, TEXT("Flushed FlushedClay") },
		{ [&] { Events.mOnCalendarOpenedByPlayer.Broadcast(nullptr, nullptr, false); }, TEXT("") },
		{ [&] { Events.mOnCalendarOpenedByPlayer.Broadcast(nullptr, nullptr, true); }, TEXT("CalendarFirstOpened") },
		{ [&] { Hoist->SetSpaceElevatorState(ESpaceElevatorState::ESES_Seal, nullptr); }, TEXT("") },
		{ [&] { Hoist->SetSpaceElevatorState(ESpaceElevatorState::ESES_Seal, AdaPlayer); }, TEXT("Sealed") },
		{ [&] { AKRGamePhaseManager::Get(World.Get())->SetGamePhaseFromGamePhaseIndex(1); }, TEXT("MidGame") },
		{ [&] { AKRGamePhaseManager::Get(World.Get())->SetGamePhaseFromGamePhaseIndex(2); }, TEXT("") },
		{ [&] { AKRGamePhaseManager::Get(World.Get())->SetGameIsCompleted(); }, TEXT("GameCompleted") },
	};
	for (const auto& Case : Cases)
	{
		Case.Key();
		// Taking the names also clears the record, so each row is compared with its own messages
		// only.
		EXPECT_EQ(TakePlayed(World), Case.Value) << "row " << &Case - Cases;
	}
}

TEST_F(FStory, TheWayOfSharingDecidesWhoHearsAMessage)
{
	FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
	const TCHAR* const Names[] = { TEXT("Ada"), TEXT("Bo"), TEXT("Cy") };
	TArray<FTestWorld*> Clients;
	for (const TCHAR* const Name : Names)
	{
		Clients.Add(&OpenClient(Server, FString(TEXT("?Name=")) + Name));
	}
	struct FCase
	{
		// The message is offered in the name of Ada or of nobody. Being recorded by the server
		// does not mean that somebody heard it, so the two are expected separately.
		const TCHAR* Message;
		bool bByAda;
		const TCHAR* Hearers;
		bool bIsRecorded;
	};
	// The rows build on each other. Private needs a player, and reaches Ada once; the repeat is
	// still recorded but has no hearer. AfterNearby then goes to the two who heard Nearby just
	// before, although no player is named.
	const FCase Cases[] = {
		{ TEXT("Private"), false, TEXT(""), false },
		{ TEXT("Private"), true, TEXT("Ada"), true },
		{ TEXT("Private"), true, TEXT(""), true }, // She has heard it.
		{ TEXT("Nearby"), true, TEXT("AdaBo"), true }, // Cy stands at exactly the sharing distance.
		{ TEXT("AfterNearby"), false, TEXT("AdaBo"), true },
		{ TEXT("Nearby"), false, TEXT("AdaBoCy"), true }, // It can be repeated.
		{ TEXT("Everybody"), true, TEXT("AdaBoCy"), true },
		{ TEXT("Impossible"), true, TEXT(""), false },
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const double Distances[] = { 0.0, 999.0, 1000.0 };
		for (int32 Index = 0; Index < 3; ++Index)
		{
			// Set anew for each case, since the pawns may have moved while time passed. Only
			// distances below 1000 count as near, so Bo at 999 hears what Ada shares and Cy at
			// 1000 does not.
			StateOf(Server, Names[Index])->GetPawn()->SetActorLocation(FVector(Distances[Index], 0, 100));
		}
		// A UI keeps the messages of earlier cases, so only a time from this moment on proves that
		// a message was heard in this case. Each client has its own clock.
		TArray<double> Now;
		for (const FTestWorld* const Client : Clients)
		{
			Now.Add(Client->Get()->GetTimeSeconds());
		}
		// The null entry must be passed over without keeping the message behind it from being
		// played.
		StoryOf(Server).TryPlayMessages({ nullptr, Message(Case.Message) }, Case.bByAda ? StateOf(Server, TEXT("Ada")) : nullptr);
		EXPECT_EQ(TakePlayed(Server), Case.bIsRecorded ? Case.Message : TEXT(""));
		Advance(0.5);

		FString Hearers;
		for (int32 Index = 0; Index < 3; ++Index)
		{
			// A message that the UI does not know yields zero, which lies before the time noted
			// above.
			if (UKRGameUI::GetOfLocalPlayer(*Clients[Index])->GetPlayedMessages().FindRef(Message(Case.Message)) >= Now[Index])
			{
				Hearers += Names[Index];
				// Whoever hears a message must also be known to the server as having heard it,
				// since later offers depend on that.
				EXPECT_TRUE(StateOf(Server, Names[Index])->HasMessageBeenPlayed(Message(Case.Message)));
			}
		}
		EXPECT_EQ(Hearers, Case.Hearers);
	}
}

TEST_F(FStory, WhatIsGrantedInSilenceIsPastForThePlayersOfADedicatedServer)
{
	FTestWorld& Server = Open();
	const FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	// The listener has no owner, and a dynamic delegate does not keep its objects alive, so
	// without this pointer it could be collected while time passes.
	TStrongObjectPtr<UMessageListener> Listener(NewObject<UMessageListener>());
	StoryOf(Server).mOnMessageFinishedForPlayerDelegate.AddDynamic(Listener.Get(), &UMessageListener::OnFinishedForPlayer);
	AKRSchematicManager::Get(Server.Get())->UnlockAllSchematicsOfType(ESchematicType::EST_Milestone, false);
	Advance(1.0);
	const UKRMessage* const Bought = Message(TEXT("BoughtMilestone"));
	// The server marks the message as heard and reports its end by itself, while the client's UI
	// never gets it.
	EXPECT_TRUE(StateOnServer(Server).HasMessageBeenPlayed(Bought));
	EXPECT_TRUE(Listener->Finished.Contains(Bought->GetName())) << "The tutorial may wait for it.";
	EXPECT_FALSE(UKRGameUI::GetOfLocalPlayer(Client)->GetPlayedMessages().Contains(Bought));
}

TEST_F(FStory, AMessageThatNobodyHearsStillRewardsAndIsPastForALaterPlayer)
{
	FTestWorld* World = &Open();
	// Taken first, so that the test does not depend on how many slots a new world has. The three
	// offers below, one of them a repeat, must add two.
	const int32 NumSlots = AKRUnlockSubsystem::Get(World->Get())->GetNumTotalInventorySlots();
	StoryOf(*World).TryPlayMessages({ Message(TEXT("Everybody")) }, nullptr);
	StoryOf(*World).TryPlayMessages({ Message(TEXT("Nearby")), Message(TEXT("Everybody")) }, nullptr);
	EXPECT_EQ(AKRUnlockSubsystem::Get(World->Get())->GetNumTotalInventorySlots(), NumSlots + 2);

	// Ada joins only after the restart, so what she counts as heard must come from what the world
	// has kept. Everybody is past for her, while Nearby can still reach her.
	World = &Restart(*World);
	const AKRPlayerState* const Ada = World->Join(TEXT("?Name=Ada"))->GetPlayerState<AKRPlayerState>();
	EXPECT_TRUE(Ada->HasMessageBeenPlayed(Message(TEXT("Everybody"))));
	EXPECT_FALSE(Ada->HasMessageBeenPlayed(Message(TEXT("Nearby"))));
}

TEST_F(FStory, HigherPrioritiesComeFirstAndEqualOnesInChangingOrder)
{
	FTestWorld& World = Open();
	// The shuffle exchanges only messages whose indices in the object table lie close together, which two given ones need not.
	TArray<UKRMessage*> Messages;
	for (int32 Index = 0; Index < 50; ++Index)
	{
		// Each copy takes its properties from the same template and so has the same priority. Made
		// in one go, the copies are likely to lie close together in the object table.
		Messages.Add(NewObject<UKRMessage>(World.Get(), NAME_None, RF_NoFlags, Message(TEXT("Flushed"))));
	}
	// Added last, so it can come first only through its higher priority.
	Messages.Add(Message(TEXT("Everybody")));

	TArray<decltype(AKRStorySubsystem::mAllPlayedMessages)> Orders;
	for (int32 Round = 0; Round < 40; ++Round)
	{
		// Without this the first entry would still be that of the first round.
		StoryOf(World).mAllPlayedMessages.Reset();
		StoryOf(World).TryPlayMessages(Messages, nullptr);
		EXPECT_EQ(StoryOf(World).mAllPlayedMessages[0], Message(TEXT("Everybody")));
		// Keeps each distinct order once. More than one after 40 rounds shows that equal
		// priorities are shuffled, without asking for a particular order.
		Orders.AddUnique(StoryOf(World).mAllPlayedMessages);
	}
	EXPECT_GT(Orders.Num(), 1);
}

TEST_F(FStory, TheLocalMachineFindsAnUnheardInterruptMessageAndKeepsMessagesOfOneFolderApart)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AddLocalPlayer(World);
	const AKRPlayerState* const State = World.GetPlayer()->GetPlayerState<AKRPlayerState>();
	UKRMessage* const Interrupt = StoryOf(World).GetPlayableInterruptMessage(State);
	ASSERT_EQ(Interrupt, Message(TEXT("Interrupted"))) << "the legacy message does not count";
	EXPECT_TRUE(Interrupt->AreLocalConditionsMet(World));

	// Goes straight to the local UI, without the server's choice of hearers.
	StoryOf(World).ForwardMessagesToGameUI({ Interrupt });
	Advance(0.2);
	// Once heard, the interrupt message is not offered again, which leaves none to play.
	EXPECT_EQ(StoryOf(World).GetPlayableInterruptMessage(State), nullptr);
	// Having been heard only moments ago, the message keeps its own folder closed. The condition
	// is a matter of time and holds again 2.1 seconds later.
	EXPECT_FALSE(Interrupt->AreLocalConditionsMet(World));
	Advance(2.1);
	EXPECT_TRUE(Interrupt->AreLocalConditionsMet(World));
}

TEST_F(FStory, AReportInTheNameOfAnotherPlayerIsIgnored)
{
	EnableOnboarding();
	FTestWorld& World = Open();
	AKRPlayerController* const Ada = CastChecked<AKRPlayerController>(World.Join(TEXT("?Name=Ada")));
	AKRPlayerController* const Bo = CastChecked<AKRPlayerController>(World.Join(TEXT("?Name=Bo")));
	AKRTutorialIntroManager& Tutorial = *AKRTutorialIntroManager::Get(World.Get());
	Tutorial.SetCurrentOnboardingStep(FKRGameplayTags::OnboardingStep.Landed);
	// Setting the step makes the onboarding wait for this message, which gives the reports below
	// something to end.
	UKRMessage* const Landing = Tutorial.GetAwaitedMessage();

	// This object belongs to Bo's controller, so the player named in a report can be compared with
	// the one who sends it.
	auto* const CallsOfBo = Bo->GetRemoteCallObjectOfClass<UKRStorySubsystemRemoteCallObject>();
	CallsOfBo->Server_MessageFinishedForPlayer(Ada, Landing);
	EXPECT_EQ(Tutorial.GetAwaitedMessage(), Landing);
	// The same call in Bo's own name ends the wait, which shows that the first was ignored because
	// of the player and not because of the message.
	CallsOfBo->Server_MessageFinishedForPlayer(Bo, Landing);
	EXPECT_EQ(Tutorial.GetAwaitedMessage(), nullptr);
}
