#include "AuditedPlay.h"

namespace
{
	struct FJourney
	{
		/** A command file in Plays, for a session in which everything is unlocked and building is free. */
		const TCHAR* File;
		/** What still goes on after a restart, as a condition that a client can wait for. */
		const TCHAR* Later;
		/** In UTC. */
		FDateTime Date = FDateTime(2025, 6, 2, 12);
	};

	void PrintTo(const FJourney& Journey, std::ostream* Stream) { *Stream << TCHAR_TO_UTF8(Journey.File); }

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
	ASSERT_NO_FATAL_FAILURE(PlayAct(GetParam().File));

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

INSTANTIATE_TEST_SUITE_P(Plays, Journeys,
	testing::Values(FJourney{ TEXT("Tubes"), TEXT("wait until working 1 Tube Booster") }, FJourney{ TEXT("Survey"), TEXT("wait until map shows Torch Reed") },
		FJourney{ TEXT("Railway"), TEXT("wait until at 24000 -6000 Drover Engine") },
		FJourney{ TEXT("Midwinter"), TEXT("wait until standing 1 Snow Cannon"), FDateTime(2025, 12, 10, 12) }));
