#include "PlayersFixture.h"

#include "Atmosphere/KRSkySphere.h"
#include "Builders.h"
#include "Census.h"
#include "Progression/KRRecipeManager.h"
#include "Rounds.h"
#include "ValueOf.h"
#include "World/KRWorldEventSubsystem.h"

// What a server keeps of players who come and go. Each visit is a round.

namespace
{
	/** A server on which one player stays all the time. */
	class Turnover : public FPlayersFixture
	{
	public:
		Turnover()
		{
			AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(TEXT("Machines/Recipe_Smelter")));
			AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(TEXT("Conveyors/Recipe_BeltCanvas")));
			SetConsoleVariable(TEXT("KR.AutosaveInterval"), TEXT("0"));
			// The weather and world events bring actors of their own at random times.
			FindActor<AKRSkySphere>(Server)->SetWeatherLocked(true);
			AKRWorldEventSubsystem::Get(Server.Get())->SetAutomaticWorldEventsEnabled(false);
			OpenClient(Server, TEXT("?Name=Resident"));
		}

		/** Joins over a connection and leaves again: by turns with empty hands, with a hologram out, in the middle of a belt, and about to dismantle. */
		void Visit(const FString& Name, int32 Turn)
		{
			FTestWorld& Client = OpenClient(Server, TEXT("?Name=") + Name);
			const FVector Feet(3000, 0, 0);
			const FTestBuilder Player(*this, Server, Client, Feet);
			if (Turn % 4 != 0)
			{
				Player.Choose(Turn % 4 == 2 ? TEXT("Conveyors/Recipe_BeltCanvas") : TEXT("Machines/Recipe_Smelter"));
				Player.LookAt(Feet + FVector(800, 0, 0));
				ASSERT_TRUE(Player.ServerHologram());
			}
			if (Turn % 4 == 2)
			{
				Player.Click();
			}
			if (Turn % 4 == 3)
			{
				Player.Keys.Tap(EKeys::X);
				ASSERT_TRUE(AdvanceUntil([&] { return Player.ServerGun().IsInState(EBuildGunState::BGS_DISMANTLE); }, 5));
			}

			// The bodies stay beyond the resident's range, so that his client has no copies of them.
			FWalkerFixture::Place(Player.ServerCharacter, FVector(-45000 + Turn % 32 * 100, 38000 + Turn / 32 * 100, 0));
			CloseWorld(Client);
			ASSERT_TRUE(AdvanceUntil([this] { return Server->GetNumPlayerControllers() == 1; }, 10));
		}

		FCensus VisitAndCount(int32 Num, bool bUnderFreshNames)
		{
			for (; Num > 0 && !HasFailure(); --Num, ++NumVisitsMade)
			{
				Visit(bUnderFreshNames ? FString::Printf(TEXT("Guest%d"), NumVisitsMade) : FString(TEXT("Ada")), NumVisitsMade);
			}
			Advance(70, 0.25f); // The net driver takes a minute to forget destroyed objects.
			return FCensus();
		}

		static int32 GetNumVisits(int32 ShortForm) { return FMath::Max(FRounds(ShortForm).Num, ShortForm); }

		/** All players begin at one place: the first one at another place would bring the cells of the replication grid around it. */
		FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
		int32 NumVisitsMade = 0;
	};
}

TEST_F(Turnover, APlayerWhoKeepsComingBackLeavesNothingMoreBehind)
{
	// The first visits fill the chat's history. The tables of objects still grow to hold a minute's garbage, however many visits follow.
	constexpr int64 MaxTableGrowth = 500'000;
	const FCensus Before = VisitAndCount(60, false);
	const FCensus After = VisitAndCount(GetNumVisits(40), false);

	EXPECT_EQ(GetGrowth(Before.Objects, After.Objects), FCountsByClass());
	EXPECT_EQ(GetGrowth(Before.Subobjects, After.Subobjects), FCountsByClass());
	RecordProperty("Bytes", int32(After.HeapBytes - Before.HeapBytes));
	EXPECT_LT(After.HeapBytes - Before.HeapBytes, MaxTableGrowth);
}

TEST_F(Turnover, EachStrangerLeavesHisBodyWithItsToolsAndHisStateUpToTheLimit)
{
	constexpr int32 NumFirstVisits = 4;
	const int32 Num = GetNumVisits(12);
	ModeOf(Server).MaxInactivePlayers = Num;
	ValueOf<int32>(&ModeOf(Server), TEXT("mMaxStrangersPerAddress")) = NumFirstVisits + Num + 1; // The resident was one, too.
	const FCensus Before = VisitAndCount(NumFirstVisits, true);
	const FCensus After = VisitAndCount(Num, true);

	const int32 NumKept = Num - NumFirstVisits;
	const FCountsByClass Kept = { { TEXT("Char_Player_C"), NumKept }, { TEXT("Equip_BuildGun_C"), NumKept }, { TEXT("Equip_OreWhistle_C"), NumKept },
		{ TEXT("Equip_Pickaxe_C"), NumKept }, { TEXT("KRFoliagePickup"), NumKept }, { TEXT("PlayerState_C"), NumKept } };
	EXPECT_EQ(GetGrowth(Before.Objects, After.Objects), Kept);

	// Only the mark of the body on the map lies inside another actor. The server has one, and the resident has one with its picture on the compass.
	FCountsByClass InOtherActors = GetGrowth(Before.Subobjects, After.Subobjects);
	std::erase_if(InOtherActors, [&Kept](const auto& Entry) { return Kept.contains(Entry.first); });
	EXPECT_EQ(InOtherActors, FCountsByClass({ { TEXT("KRActorRepresentationManager"), 3 * NumKept } }));
	RecordProperty("BytesForEach", int32((After.HeapBytes - Before.HeapBytes) / NumKept));
}
