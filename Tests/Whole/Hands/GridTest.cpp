/*
 * Plays the grid script, restarts the server, and expects the machines to work again and the facts
 * to match those from before.
 */
#include "AuditedPlay.h"
#include "Buildables/KRBuildableFloodlight.h"

namespace
{
	/** Plays Plays/Grid.txt, in a session in which everything is unlocked and building is free. */
	using Grid = FAuditedPlay;
}

TEST_F(Grid, APlayerLeadsThePowerOfAGeyserToAGasFieldAMineAndAHouse)
{
	const FLogLines Log;
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("play Plays/Grid.txt"), TEXT("wait 8") }));
	ExpectAgreement();
	for (const AKRBuildableFloodlight* const Light : TActorRange<AKRBuildableFloodlight>(Players.front().World))
	{
		// The class default object holds the angle of an untouched light, so a greater one shows
		// the tilt in the client's world.
		EXPECT_GT(Light->GetFixtureAngle(), Light->GetClass()->GetDefaultObject<AKRBuildableFloodlight>()->GetFixtureAngle()) << "She has tilted both.";
	}
	const FFacts Built = CollectFacts(*Server);

	LeaveAll();
	Server = &Restart(*Server);
	Join(TEXT("Ada"));
	EXPECT_TRUE(Play({ TEXT("wait until working 1 Pressure Head"), TEXT("wait until working 1 Yard Lamp") }));
	EXPECT_EQ(CollectFacts(*Server), Built);
	ExpectQuiet(Log);
}
