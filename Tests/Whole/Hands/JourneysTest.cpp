#include "AuditedPlay.h"
#include "HAL/FileManager.h"
#include "Misc/Paths.h"

namespace
{
	struct FJourney
	{
		/** A command file in Plays, for a session in which everything is unlocked and building is free. */
		FString File;
		/** What still goes on after a restart, as a condition that a client can wait for. */
		const TCHAR* Later = TEXT("wait until alive");
		/** In UTC. */
		FDateTime Date = FDateTime(2025, 6, 2, 12);
	};

	void PrintTo(const FJourney& Journey, std::ostream* Stream) { *Stream << TCHAR_TO_UTF8(*Journey.File); }

	/** Returns all files directly in Plays that have no test of their own, so that a new one is played, too. */
	std::vector<FJourney> CollectJourneys()
	{
		std::vector<FJourney> Journeys = { { TEXT("Tubes"), TEXT("wait until working 1 Tube Booster") },
			{ TEXT("Survey"), TEXT("wait until map shows Torch Reed") }, { TEXT("Railway"), TEXT("wait until at 24000 -6000 Drover Engine") },
			{ TEXT("Midwinter"), TEXT("wait until standing 1 Snow Cannon"), FDateTime(2025, 12, 10, 12) } };
		TSet<FString> Played = { TEXT("Blueprints"), TEXT("FromNothing"), TEXT("Garden"), TEXT("Grid"), TEXT("House"), TEXT("Hunt"), TEXT("Transport"),
			TEXT("Waterworks"), TEXT("Workshop") };
		for (const FJourney& Journey : Journeys)
		{
			Played.Add(Journey.File);
		}
		TArray<FString> Files;
		IFileManager::Get().FindFiles(Files, *(FPaths::ProjectDir() / TEXT("Plays/*.txt")), true, false);
		Files.Sort();
		for (const FString& File : Files)
		{
			if (const FString Name = FPaths::GetBaseFilename(File); !Played.Contains(Name))
			{
				Journeys.push_back({ Name });
			}
		}
		return Journeys;
	}

	class Journeys : public FAuditedPlay, public testing::WithParamInterface<FJourney>
	{};
}

TEST_P(Journeys, LoseAndMakeNothingAndGoOnAfterARestart)
{
	const FLogLines Log;
	SetDate(GetParam().Date);
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	Ledger.Open(*Server, true);
	ASSERT_NO_FATAL_FAILURE(PlayAct(*GetParam().File));

	const FFacts Built = CollectFacts(*Server);
	LeaveAll();
	Server = &Restart(*Server);
	Ledger.Continue(*Server);
	Join(TEXT("Ada"));
	EXPECT_TRUE(Play({ GetParam().Later, TEXT("wait 3") }));
	EXPECT_TRUE(Ledger.Balances(*Server));
	EXPECT_EQ(CollectFacts(*Server), Built);
	ExpectSameWorld(Players.front().World);
	ExpectQuiet(Log);
}

INSTANTIATE_TEST_SUITE_P(Plays, Journeys, testing::ValuesIn(CollectJourneys()));
