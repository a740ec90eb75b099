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

TEST_F(Waterworks, APlayerRebuildsTheWaterLiftOfTheSampleFactory)
{
	Server = &Open(FString(TEXT("?SampleFactory")) + FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to -600 -1400"), TEXT("walk to -3600 -4600"), TEXT("walk to -3600 -5400"), TEXT("press X"),
		TEXT("look at Water Lift"), TEXT("wait until looking at Water Lift"), TEXT("press LeftMouseButton for 1"), TEXT("wait until standing 0 Water Lift"),
		TEXT("choose Water Lift"), TEXT("place -1400 -6200 115"), TEXT("wait until standing 1 Water Lift"), TEXT("choose Tin Wire"),
		TEXT("place -3200 -8000 400"), TEXT("place -1400 -6200 265"), TEXT("wait until standing 41 Tin Wire") }));
	// Its pipe still ends where the old lift stood, so it is laid anew.
	ASSERT_TRUE(Play({ TEXT("press B"), TEXT("walk to -3600 -4600"), TEXT("walk to 600 -4600"), TEXT("walk to 600 -6000"), TEXT("press X"),
		TEXT("look at -164 -6474 166"), TEXT("wait until looking at Clay Pipeline"), TEXT("press LeftMouseButton for 1"),
		TEXT("wait until standing 2 Clay Pipeline"), TEXT("walk to 800 -6200"), TEXT("choose Clay Pipeline"), TEXT("place -1200 -6200 315"),
		TEXT("place 1600 -7400 100"), TEXT("wait until standing 3 Clay Pipeline") }));
	EXPECT_TRUE(Play({ TEXT("wait until working 1 Water Lift"), TEXT("wait until working 1 Washery") }));
}

TEST_F(Waterworks, APlayerWhomAnOldSavePutsBeneathTheDykeOfTheSampleFactoryWalksAway)
{
	Server = &Open(FString(TEXT("?SampleFactory")) + FreeBuilding);
	Join(TEXT("Ada"));
	for (const FVector& Place : { FVector(-900, -6100, 98), FVector(-1900, -5700, 98) })
	{
		FindBody(*Server, TEXT("Ada"))->SetActorLocation(Place);
		EXPECT_TRUE(Play({ TEXT("wait 2"), TEXT("walk to -1400 -4600") }));
	}
}
