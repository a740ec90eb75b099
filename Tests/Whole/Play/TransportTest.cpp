/*
 * Plays one long session in acts, from supplies over rails, road and air to travel, with a ledger
 * open from the start, and checks that the facts about what was built are the same after a restart
 * and one more act.
 */
#include "AuditedPlay.h"

#include <gmock/gmock.h>

namespace
{
	/** Plays the files of Plays/Transport, in a session in which everything is unlocked and building is free. */
	using Transport = FAuditedPlay;
}

TEST_F(Transport, APlayerCarriesHerOreByRailRoadAndAirAndNoItemIsLostOrMade)
{
	const FLogLines Log;
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	Ledger.Open(*Server, true);
	for (const TCHAR* const Act : { TEXT("Blueprints"), TEXT("Transport/1-Supplies"), TEXT("Transport/2-Rails"), TEXT("Transport/3-Road"),
			 TEXT("Transport/4-Air"), TEXT("Transport/5-Travel") })
	{
		ASSERT_NO_FATAL_FAILURE(PlayAct(Act));
	}
	const FFacts Built = CollectFacts(*Server);
	for (const char* const Fact : { "portal Sunset to Sunrise", "port Near Roost to Far Roost", "truck station South Yard",
			 "train alone to West for 15 s to East for 5 s", "sign Heading: To the Sunrise", ".*Build_Smelter_C at .*" })
	{
		// MatchesRegex wants the whole fact to match, hence the '.*' around the name of the
		// smelter.
		EXPECT_THAT(Built, testing::Contains(testing::MatchesRegex(Fact)));
	}

	LeaveAll();
	Server = &Restart(*Server);
	Ledger.Continue(*Server);
	Join(TEXT("Ada"));
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("Transport/6-Return")));
	EXPECT_EQ(CollectFacts(*Server), Built);
	ExpectQuiet(Log);
}
