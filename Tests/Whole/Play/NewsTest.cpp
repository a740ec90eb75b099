/*
 * Plays scenes with a server, Ada's client and often a second player, and checks the lines that
 * the news print without being asked. The fixture joins Ada, gives the news her game instance, and
 * collects their lines in Printed. OnFrame and AwaitNews both tick the news, which hand new lines
 * to the lambda that appends them. Printed grows until a test resets it, so the tests either
 * search it for a part of a line or compare and count whole lines.
 */
#include "Buildables/KRBuildablePriorityPowerSwitch.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Equipment/KRGolfCartDispenser.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "News.h"
#include "PlayFixture.h"
#include "Player/KRPlayerController.h"
#include "PowerGrid.h"
#include "Progression/KRSchematicManager.h"

// What a player learns without having asked.

namespace
{
	/** Ada reads her news at the meadow. */
	class NewsOfAPlayer : public FPlayFixture
	{
	public:
		NewsOfAPlayer()
		{
			Server = &Open(TEXT("?startloc=Meadow"));
			Join(TEXT("Ada"));
			// In Unreal, the game instance outlives a change of map while the world does not, so
			// the same news can go on after the server has travelled.
			News = std::make_unique<FNews>(*Players.front().World.GetGameInstance(), [this](const FString& Text) { Printed.Add(Text); });
		}

		/** Returns whether the news have this line within a minute. */
		bool AwaitNews(const TCHAR* Text)
		{
			// The search covers all that was printed since the last reset, so a line that came
			// earlier is found at once. Contains ignores case here.
			return AdvanceUntil(
				[this, Text]
				{
					News->Tick();
					return Printed.ContainsByPredicate([Text](const FString& Each) { return Each.Contains(Text); });
				});
		}

		static void Say(FTestWorld& Speaker, const TCHAR* Text) { CastChecked<AKRPlayerController>(Speaker.GetPlayer())->EnterChatMessage(Text); }
		AKRCharacterPlayer& Body() const { return *CastChecked<AKRCharacterPlayer>((*Server)->GetFirstPlayerController()->GetPawn()); }
		std::string GetPrinted() const { return TCHAR_TO_UTF8(*FString::Join(Printed, TEXT("\n"))); }

		std::unique_ptr<FNews> News;
		TArray<FString> Printed;

	protected:
		void OnFrame() override
		{
			// Frames may pass while the constructor still opens the server and joins Ada, before
			// there are any news to tick.
			if (News)
			{
				News->Tick();
			}
		}
	};
}

TEST_F(NewsOfAPlayer, TellWhatAppearsOnTheScreenByItself)
{
	FTestWorld& Bob = OpenClient(*Server, TEXT("?Name=Bob"));
	Say(Bob, TEXT("Good morning."));
	AKRSchematicManager::Get(Server->Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Progression/Milestone_Haulage")), nullptr, false, true);
	(*Server)->GetGameState<AKRGameState>()->BroadcastServerRestartTimeNotification(300.f);
	EXPECT_TRUE(AwaitNews(TEXT("Good morning.")) && AwaitNews(TEXT("Belts carry")) && AwaitNews(TEXT("anew"))) << GetPrinted();
	// The lines come from several sources, in no fixed order. Sorted and joined, they must equal
	// one text, in which a line told twice or an unexpected one would show.
	Printed.Sort();
	const TCHAR* const EachOnce = TEXT("Ada: joined the session.\nBob: Good morning.\nBob: joined the session.\nHaulage: Belts carry more than backs do.\n")
		TEXT("Objective: On Your Own. Choose a milestone at the terminal of your HUB. If you have none, build one. ")
			TEXT("When it offers none, build a Sky Hoist and load it: each shipment brings new ones.\n")
				TEXT("The server loads the session anew within 5:00 minutes. You stay in the game.");
	EXPECT_EQ(FString::Join(Printed, TEXT("\n")), EachOnce);
}

TEST_F(NewsOfAPlayer, GoOnInTheNextWorldWhoseClockBeginsAnew)
{
	FTestWorld& Bob = OpenClient(*Server, TEXT("?Name=Bob"));
	Advance(60.0);
	Say(Bob, TEXT("Good night."));
	ASSERT_TRUE(AwaitNews(TEXT("Good night.")));

	const TWeakObjectPtr<UWorld> Before(Bob.Get()); // The next world may get the memory of this one.
	Server->Exec(TEXT("servertravel Start"));
	// Right after the command, the old world still meets the other conditions, so Bob has only
	// arrived once that world is gone too.
	ASSERT_TRUE(AdvanceUntil([&] { return !Before.IsValid() && Bob->GetNetMode() == NM_Client && Bob.GetPlayer() && Bob.GetPlayer()->GetPawn(); }));
	Advance(2.0);
	Say(Bob, TEXT("Good morning."));
	EXPECT_TRUE(AwaitNews(TEXT("Good morning."))) << GetPrinted();
	EXPECT_EQ(Printed.FilterByPredicate([](const FString& Each) { return Each == TEXT("Bob: Good night."); }).Num(), 1);
}

TEST_F(NewsOfAPlayer, TellWhoHasAWorkbenchAndThatAFuseHasBlown)
{
	SpawnBuilding(*Server, TEXT("Tutorial/Build_HubBench"), FVector(1000, 0, 0));
	FTestWorld& Bob = OpenClient(*Server, TEXT("?Name=Bob"));
	FPilotedPlayer Friend(Bob, TEXT("Bob"), Transcript);
	for (const TCHAR* const Line : { TEXT("walk to 1000 1500"), TEXT("walk to HUB Bench"), TEXT("open") })
	{
		Friend.Pilot.Type(Line);
	}
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			Friend.Pilot.Tick(DefaultStep);
			return Friend.Pilot.IsIdle();
		}));

	EXPECT_FALSE(Play({ TEXT("walk to HUB Bench"), TEXT("open") }));
	EXPECT_TRUE(Transcript.Last().Contains(TEXT("Bob is using it."))) << TCHAR_TO_UTF8(*Transcript.Last());
	// The key takes the game's own way, whose refusal appears on the screen and thus in the news,
	// while 'open' reports to the transcript.
	ASSERT_TRUE(Play({ TEXT("press E") }));
	EXPECT_TRUE(AwaitNews(TEXT("Bob is using this."))) << GetPrinted();
	EXPECT_FALSE(Play({ TEXT("walk to 0 0") }));
	EXPECT_TRUE(Transcript.Last().Contains(TEXT("'close' closes it."))) << TCHAR_TO_UTF8(*Transcript.Last());
	EXPECT_TRUE(Play({ TEXT("close"), TEXT("walk to 0 0") }));

	// The load draws 50 from a source of 10, which blows the fuse.
	AKRBuildablePowerPole* const Source = SpawnPowerSource(*Server, FVector(0, 3000, 0), 10);
	Wire(Source, SpawnPowerLoad(*Server, FVector(0, 4000, 0), 50));
	EXPECT_TRUE(AwaitNews(TEXT("A fuse has blown"))) << GetPrinted();
}

TEST_F(NewsOfAPlayer, TellOnceThatAnOverloadHasTurnedALoadShedderOff)
{
	AKRBuildablePowerPole* const Source = SpawnPowerSource(*Server, FVector(0, 3000, 0), 10);
	auto* const Shedder = SpawnBuilding<AKRBuildablePriorityPowerSwitch>(*Server, TEXT("Power/Build_LoadShedder"), FVector(0, 4000, 0));
	Wire(GetSocket(Source), Shedder->GetConnection0());
	Wire(Shedder->GetConnection1(), GetSocket(SpawnPowerLoad(*Server, FVector(0, 5000, 0), 8)));
	IKRBuildingTagInterface::Execute_SetHasBuildingTag(Shedder, true);
	IKRBuildingTagInterface::Execute_SetBuildingTag(Shedder, TEXT("Kilns"));
	Shedder->SetPriority(1);
	Shedder->SetSwitchOn(true);
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	ASSERT_TRUE(Shedder->IsSwitchOn());

	// This load hangs before the shedder and raises the demand from 8 to 16, above the 10 of the
	// source. Once the shedder has cut off its own load, 8 remain.
	Wire(Source, SpawnPowerLoad(*Server, FVector(0, 2000, 0), 8));
	ASSERT_TRUE(Play({ TEXT("wait 2") }));
	const TCHAR* const Told = TEXT("Load shedders have gone off: Kilns. They stay off until a player turns them on.");
	EXPECT_EQ(Printed.FilterByPredicate([Told](const FString& Each) { return Each == Told; }).Num(), 1) << GetPrinted();
}

TEST_F(NewsOfAPlayer, TellWhyAFoldedVehicleStaysInTheHands)
{
	// The first press sets one gig down. He does not turn before the second press, so the other
	// gig would land on it.
	Body().GetInventory()->AddStack(FInventoryStack(2, LoadContentClass(TEXT("Travel/Desc_FoldedGig"))));
	ASSERT_TRUE(Play({ TEXT("wait until carrying 2 Folded Gig"), TEXT("equip Folded Gig"), TEXT("wait 1"), TEXT("look at 300 0 0"),
		TEXT("press LeftMouseButton"), TEXT("wait 1"), TEXT("press LeftMouseButton"), TEXT("inventory") }));
	EXPECT_TRUE(AwaitNews(TEXT("Another vehicle is in the way."))) << TCHAR_TO_UTF8(*Transcript.Last());
}

TEST_F(NewsOfAPlayer, TellEachLostQuarterOfHisHealthAndTheWayBackFromDeath)
{
	const auto TellAfter = [this](const TFunction<void()>& Event)
	{
		Printed.Reset();
		Event();
		Advance(0.5);
		News->Tick();
		return FString::Join(Printed, TEXT("\n"));
	};
	const auto Hurt = [&](float Damage) { return TellAfter([&] { Body().GetHealthComponent()->TakeDamage(&Body(), Damage, nullptr, nullptr, nullptr); }); };
	// Lets the lines of the joining come out now, so that the reset before the first blow removes
	// them.
	TellAfter([] {});
	// From 100, the first three blows lead to 80, 70 and 60. Only 70 passes a quarter mark, that
	// of 75, so only it is told; the next mark is 50.
	EXPECT_EQ(Hurt(20.f), TEXT(""));
	EXPECT_EQ(Hurt(10.f), TEXT("You are hurt: 70 % of your health is left."));
	EXPECT_EQ(Hurt(10.f), TEXT(""));
	const TCHAR* const Death = TEXT("You have died. A friend revives you if he holds E at your body for five seconds. ")
		TEXT("Or 'press Right Mouse Button' to come back by yourself. What you do not keep then stays here, in a crate.");
	EXPECT_EQ(Hurt(60.f), Death);
	EXPECT_EQ(TellAfter([this] { Body().GetHealthComponent()->ResetHealthFromDeath(); }), TEXT("You are alive again, with 31 % of your health."));
	// 31 less 10 leaves about 21, below the mark of 25, so a line must come, with a number that
	// begins with 2.
	EXPECT_TRUE(Hurt(10.f).StartsWith(TEXT("You are hurt: 2")));
	EXPECT_EQ(Hurt(60.f), Death);
	ASSERT_TRUE(Play({ TEXT("wait 2"), TEXT("press Right Mouse Button"), TEXT("wait until alive") }));

	Body().GetInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Items/Desc_Pitchblende"))));
	EXPECT_TRUE(AwaitNews(TEXT(" of your health is left. Something that you carry or that is near you radiates."))) << GetPrinted();
}

TEST_F(NewsOfAPlayer, TellHowAFriendRevivesHim)
{
	FPilotedPlayer& Bob = Join(TEXT("Bob"));
	Body().GetHealthComponent()->TakeDamage(&Body(), 200.f, nullptr, nullptr, nullptr);
	ASSERT_TRUE(AwaitNews(TEXT("if he holds E at your body for five seconds."))) << GetPrinted();
	Bob.Pilot.Type(TEXT("walk to Ada"));
	Bob.Pilot.Type(TEXT("press E for 5"));
	// Ada gets no line of her own here; this runs the two lines that Bob's pilot has been given.
	ASSERT_TRUE(Play({}));
	EXPECT_TRUE(Body().IsAliveAndWell());
}
