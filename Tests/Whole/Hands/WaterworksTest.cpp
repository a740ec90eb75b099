#include "AuditedPlay.h"

namespace
{
	/** Plays Plays/Waterworks.txt, in a session in which everything is unlocked and building is free. */
	using Waterworks = FAuditedPlay;
}

TEST_F(Waterworks, APlayerLiftsWaterOverAFrameAndMakesSteamOfItWithOil)
{
	const FLogLines Log;
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1") }));
	Ledger.Open(*Server, true);
	ASSERT_NO_FATAL_FAILURE(PlayAct(TEXT("Waterworks")));

	// The ledger does not know what is drained, so this comes after its last count. The valve keeps the water in the second cistern.
	ASSERT_TRUE(Play({ TEXT("walk to -1000 -9800"), TEXT("look at -1400 -9800 200"), TEXT("open"), TEXT("drain part"), TEXT("close"), TEXT("wait 20"),
		TEXT("walk to 800 -10300"), TEXT("look at 800 -10700 200"), TEXT("open"), TEXT("wait until holding 35 Water"), TEXT("close") }));

	const FFacts Built = CollectFacts(*Server);
	LeaveAll();
	Server = &Restart(*Server);
	Join(TEXT("Ada"));
	EXPECT_TRUE(Play({ TEXT("wait until working 1 Lift Pump"), TEXT("wait until working 1 Oil Boiler") }));
	EXPECT_EQ(CollectFacts(*Server), Built);
	ExpectQuiet(Log);
}
