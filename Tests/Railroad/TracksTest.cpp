/*
 * Lays a line with a bend and checks, after one tick, that its tracks have joined into a single
 * graph and that each of them has a third rail.
 */
#include "Buildings.h"
#include "Tracks.h"

namespace
{
	struct FTracks : FBuildingFixture
	{
		FTestWorld& World = Open();
		AKRRailroadSubsystem* Railroad = AKRRailroadSubsystem::Get(World.Get());
	};

	TEST_F(FTracks, TracksOfALineShareOneGraphAndOneThirdRail)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 500, 0 }, { 9000, 500, 0 } });
		Tick();
		ASSERT_EQ(Railroad->GetTrackGraphs().Num(), 1);
		for (const AKRBuildableRailroadTrack* const Track : Line)
		{
			EXPECT_EQ(Track->GetTrackGraphID(), Line[0]->GetTrackGraphID());
			EXPECT_TRUE(Track->GetThirdRail());
		}
	}
}
