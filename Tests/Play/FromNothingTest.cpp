/*
 * Plays one long cooperative game over a delayed and lossy line, and compares the server with both
 * clients after each act. PlayAct runs a script, balances the ledger, and then reduces each world
 * to a sorted collection of text lines, so that comparing two worlds means comparing their lines.
 * The ledger is fed from OnFrame while the game runs, and its first count has to be taken before
 * the first act. A restart near the end shows that the same facts come back and that smelting goes
 * on.
 */
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Character/KRCharacterPlayer.h"
#include "EngineUtils.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "FindActor.h"
#include "HAL/PlatformMisc.h"
#include "Hologram/KRHologram.h"
#include "Ledger.h"
#include "Net/NetSocket.h"
#include "NetworkAudit.h"
#include "PlayFixture.h"
#include "PlayerReports.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"

#include <gmock/gmock.h>
#include <set>

namespace
{
	/** What all machines of a game must know alike, with a line for each fact. */
	using FFacts = std::multiset<std::string>;

	// Rounds the place to whole units, so that a tiny difference between server and client does
	// not turn one building into two different facts.
	std::string DescribeBuilding(const UClass* Class, const FVector& Place, const FFactoryCustomizationData& Paint)
	{
		return TCHAR_TO_UTF8(*FString::Printf(TEXT("%s at %d %d %d in %s with %s"), *Class->GetName(), FMath::RoundToInt32(Place.X),
			FMath::RoundToInt32(Place.Y), FMath::RoundToInt32(Place.Z), *GetNameSafe(Paint.SwatchDesc), *GetNameSafe(Paint.PatternDesc)));
	}

	FFacts CollectFacts(UWorld* World)
	{
		FFacts Facts;
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			// Actors flagged as lightweight temporaries are skipped because the loop below reads
			// the subsystem's own records. In a multiset, a building listed by both loops would
			// count twice.
			if (!It->GetIsLightweightTemporary())
			{
				const AKRBuildableManufacturer* const Machine = Cast<AKRBuildableManufacturer>(*It);
				// Being hidden and the chosen recipe are part of the line, so a machine that makes
				// something else on one side shows up as a difference.
				const FString State = FString(It->IsHidden() ? TEXT(", hidden") : TEXT(""))
					+ (Machine ? TEXT(", makes ") + GetNameSafe(Machine->GetCurrentRecipe()) : FString());
				Facts.insert(DescribeBuilding(It->GetClass(), It->GetActorLocation(), It->GetCustomizationData_Native()) + TCHAR_TO_UTF8(*State));
			}
		}
		for (const auto& OfClass : AKRLightweightBuildableSubsystem::Get(World)->GetAllRuntimeInstanceData())
		{
			for (const FRuntimeBuildableInstanceData& Record : OfClass.Value)
			{
				if (Record.HasRecipe())
				{
					Facts.insert(DescribeBuilding(OfClass.Key, Record.Transform.GetLocation(), Record.CustomizationData));
				}
			}
		}
		TArray<TSubclassOf<UKRSchematic>> Purchased;
		AKRSchematicManager::Get(World)->GetAllPurchasedSchematics(Purchased);
		for (const TSubclassOf<UKRSchematic>& Schematic : Purchased)
		{
			Facts.insert(TCHAR_TO_UTF8(*Schematic->GetName()));
		}
		return Facts;
	}

	// Relies on both multisets being sorted, as set_difference requires. Duplicates are matched
	// one by one: three equal lines against two leave one, so a missing copy of a building is
	// noticed too.
	FFacts Without(const FFacts& Facts, const FFacts& Others)
	{
		FFacts Rest;
		std::ranges::set_difference(Facts, Others, std::inserter(Rest, Rest.end()));
		return Rest;
	}

	AKRCharacterPlayer* FindBody(UWorld* World, const FString& Name)
	{
		for (TActorIterator<AKRCharacterPlayer> It(World); It; ++It)
		{
			if (GetThingName(*It) == Name)
			{
				return *It;
			}
		}
		return nullptr;
	}

	/** Plays the files of Plays/FromNothing over a bad line. With PLAY_SEED=2 or more in the environment, the line loses other packets. */
	class FromNothing : public FPlayFixture
	{
	public:
		FromNothing()
		{
			EnableOnboarding();
			EnableStartItems();
			// An unset or unreadable PLAY_SEED gives 0, which is raised to 1, so an ordinary run
			// has the same seed as PLAY_SEED=1.
			const int32 Seed = FMath::Max(FCString::Atoi(*FPlatformMisc::GetEnvironmentVariable(TEXT("PLAY_SEED"))), 1);
			NetSockets::SetLocalConditions({ .Delay = 0.15, .Loss = 0.03, .Seed = Seed });
		}
		virtual ~FromNothing() override { NetSockets::SetLocalConditions({}); }

		/** Plays an act, and then checks the server's accounts and what each client knows. */
		void PlayAct(const TCHAR* Act, int32 NumPlatesHammered = 0)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(Act));
			ASSERT_TRUE(Play({ FString::Printf(TEXT("play Plays/FromNothing/%s.txt"), Act), TEXT("wait 8") })); // The last build effect has ended by then.
			// Two plates are booked as one craft, so 102 plates become 51 crafts. The number
			// should be even, because the division drops a remainder. The booking must come before
			// Balances, which compares the totals with what has been converted so far.
			Ledger.BookCrafts(TEXT("Inventory/Recipe_HammeredPlate"), NumPlatesHammered / 2);
			EXPECT_TRUE(Ledger.Balances(*Server));
			EXPECT_TRUE(NetworksMatchConnections(*Server));
			for (const FPilotedPlayer& Player : Players)
			{
				SCOPED_TRACE(TCHAR_TO_UTF8(*Player.Name));
				ExpectSameWorld(Player.World);
				EXPECT_EQ(DescribeBelongings(Player.Pilot.GetCharacter()), DescribeBelongings(*FindBody(*Server, Player.Name)));
			}
		}

		void ExpectSameWorld(UWorld* Client)
		{
			// The difference is taken in both directions, since each one alone would miss what the
			// other side has in excess. A failure then lists just the lines that differ.
			EXPECT_THAT(Without(CollectFacts(*Server), CollectFacts(Client)), testing::IsEmpty()) << "only the server has these";
			EXPECT_THAT(Without(CollectFacts(Client), CollectFacts(*Server)), testing::IsEmpty()) << "only the client has these";
			for (const FPilotedPlayer& Player : Players)
			{
				const AKRCharacterPlayer* const Body = FindBody(Client, Player.Name);
				// A failed ASSERT leaves just the function that it stands in. The test therefore
				// wraps each act in ASSERT_NO_FATAL_FAILURE, which ends the whole test.
				ASSERT_TRUE(Body);
				EXPECT_LT(FVector::Dist(Body->GetActorLocation(), FindBody(*Server, Player.Name)->GetActorLocation()), 5.0);
				EXPECT_EQ(Body->IsAliveAndWell(), FindBody(*Server, Player.Name)->IsAliveAndWell());
			}
			for (TActorIterator<AKRBuildableConveyorBase> It(Client); It; ++It)
			{
				// A client shows a belt as it was a moment ago.
				const AKRBuildableConveyorBase* const OnServer = FindBuildingAt<AKRBuildableConveyorBase>(*Server, It->GetActorLocation());
				// A belt without a counterpart on the server passes here, as the facts compared
				// above cover missing buildings. The message may read OnServer, because it is
				// evaluated only on failure, and a failure needs a belt that was found.
				EXPECT_TRUE(!OnServer || FMath::Abs(OnServer->GetItems().Num() - It->GetItems().Num()) <= 2)
					<< OnServer->GetItems().Num() << " items, not " << It->GetItems().Num() << ", at " << TCHAR_TO_UTF8(*It->GetActorLocation().ToString());
			}
			EXPECT_FALSE(FindActor<AKRHologram>(Client)) << "both have put their guns away";
		}

		void JoinBoth()
		{
			Join(TEXT("Ada"));
			Join(TEXT("Bob"));
		}

		void LeaveBoth()
		{
			for (FPilotedPlayer& Player : Players)
			{
				CloseWorld(Player.World);
			}
			Players.clear();
			// The server has to run on until it has let go of both players, so that the restart
			// which follows begins without them.
			AdvanceUntil([this] { return !(*Server)->GetFirstPlayerController(); }, 120.0);
		}

		FLedger Ledger;

	protected:
		virtual void OnFrame() override { Ledger.Watch(*Server); }
	};
}

TEST_F(FromNothing, TwoPlayersBuildAFactoryThatRunsOnAfterARestartAndNoItemIsLostOrMade)
{
	// Created before the world opens, so that the check at the end of the test also covers the
	// opening.
	const FLogLines Log;
	Server = &Open(TEXT("?startloc=Meadow"));
	Ledger.LimitNodes(*Server);
	JoinBoth();
	// What the players receive before this objective belongs to the first count and needs no
	// booking.
	ASSERT_TRUE(Play({ TEXT("wait until objective A Tool in Hand") }));
	Ledger.Open(*Server);

	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("1-Landing")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("2-Hub"), 36 + 20 + 46));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("3-Factory")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("4-Changes")));
	// Kept until the end: neither the deaths of act 5, nor the restart, nor act 6 may change a
	// building, its paint, a recipe or a purchased schematic.
	const FFacts Changed = CollectFacts(*Server);
	EXPECT_THAT(Changed, testing::Contains(testing::ContainsRegex("LigniteFurnace.* in Swatch_Slot3")));
	EXPECT_THAT(Changed, testing::Contains(testing::ContainsRegex("Slab.* with Pattern_Chevrons")));

	const FString BobsBelongings = DescribeBelongings(*FindBody(*Server, TEXT("Bob")));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("5-Deaths")));
	EXPECT_EQ(DescribeBelongings(*FindBody(*Server, TEXT("Bob"))), BobsBelongings);

	LeaveBoth();
	Server = &Restart(*Server);
	// The restarted world is new to the ledger, so its nodes and machines are registered again.
	// The number of smelted items is read before anybody joins, and the later comparison then
	// proves that the furnaces run in the reopened game.
	Ledger.LimitNodes(*Server);
	Ledger.Watch(*Server);
	const int32 NumSmelted = Ledger.GetNumSmelted();
	JoinBoth();
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("6-Return")));
	EXPECT_EQ(CollectFacts(*Server), Changed);
	EXPECT_GT(Ledger.GetNumSmelted(), NumSmelted);
	for (const FLogLines::FLine& Line : Log.Get())
	{
		// The paint state reports the rotation of each pattern as a warning in LogTemp.
		EXPECT_TRUE(Line.Verbosity > ELogVerbosity::Warning || Line.Category == TEXT("LogTemp")) << TCHAR_TO_UTF8(*Line.Text);
	}
}
