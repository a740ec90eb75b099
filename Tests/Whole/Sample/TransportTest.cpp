/*
 * Plays a factory with rush-hour traffic in random stretches, and after each one restarts it or
 * lets a visitor act or go. The ledger opened at the start must balance at the end.
 */
#include "SampleTraffic.h"

TEST_F(SampleTraffic, LosesNothingAndNeverStopsWhateverTheRestartsAndTheVisitorDo)
{
	// With a seed, the test plays a whole hour.
	const double Duration = Seed == 0 ? 600.0 : 3600.0;
	const FLogLines Log;
	TickOnOneThread();
	World = &OpenFactory();
	AddRushHour();
	Ledger.Open(*World);

	while (Played < Duration && !HasFatalFailure())
	{
		Watch(Random.RandRange(5, 90));
		if (Visitor)
		{
			CheckVisitorsView();
		}
		SCOPED_TRACE(Played);
		switch (Random.RandRange(0, 4))
		{
		case 0: SaveAndRestart(); break;
		case 1: LetVisitorGo(); break;
		default: LetVisitorAct();
		}
	}

	Tick(); // Pipes that were loaded last know their fluids again.
	EXPECT_TRUE(Ledger.Balances(*World));
	// Each 400 megajoules delivered take one off the burnt lignite; the rest must stay below 0.2 a
	// second, or 120 after 600 seconds.
	const double NumBurntByVehicles = double(Ledger.GetAccounts().Burnt.FindRef(TEXT("Lignite"))) - MegajoulesDelivered / 400.0;
	EXPECT_GT(NumBurntByVehicles, 0.0);
	EXPECT_LT(NumBurntByVehicles, 0.2 * Played);

	EXPECT_EQ(NumChanges.size(), 10u);
	for (const auto& [Name, Num] : NumChanges)
	{
		// In 600 seconds each name needs more than 6 changes, in 3600 more than 36.
		EXPECT_GT(Num, Duration / 100.0) << Name;
	}

	EXPECT_EQ(GetWarnings(Log), FString());
}
