/*
 * Lets all players do one thing at the same moment, so that their requests compete on the server.
 * One row is drawn from a table of places and typed lines; everyone stops, puts his things away
 * and is set on a circle around the place. Then the lines follow in three stages: the first player
 * alone, all in preparation, all with the deed. AwaitAll separates the stages, and moves the game
 * and the pilots on together meanwhile.
 */
#include "Character/KRCharacterPlayer.h"
#include "Evening.h"

#include <algorithm>

namespace
{
	/** What all players do with one thing at the same moment. A bar parts several lines. */
	struct FRush
	{
		FVector Place;
		/** How far from the place they stand around it. */
		double Distance;
		/** What the first player does alone, so that the thing is there. */
		const TCHAR* Beginning;
		// Typed by all players, the first included, and finished before the deed if the time
		// allows.
		const TCHAR* Preparation;
		const TCHAR* Deed;
	};
}

bool FEvening::RushToOneThing()
{
	// Several lines below repeat such coordinates as text, as in "place -9000 9000 0", so a place
	// that moves must be changed there too.
	static const FVector Meadow(-9000, 9000, 0), HubFront(-800, -400, 0);
	constexpr double Near = 100.0, AroundMachine = 330.0, AroundYard = 2000.0;
	static const FRush Rushes[] = {
		{ GetVillagePlace(11), AroundMachine, TEXT("look at Granary | open | put 7 Clay | close"), TEXT("look at Granary | open"), TEXT("take all") },
		{ GetVillagePlace(10), AroundMachine, TEXT(""), TEXT("look at Smelter | open"), TEXT("insert Quick Spring") },
		{ GetVillagePlace(10), AroundMachine, TEXT(""), TEXT("look at Smelter | open"), TEXT("extract Quick Spring") },
		{ GetVillagePlace(10), AroundMachine, TEXT(""), TEXT("look at Smelter | open"), TEXT("make Tin Plate | put Tin Ore") },
		{ GetVillagePlace(0), AroundMachine, TEXT(""), TEXT("look at Study Desk | open"), TEXT("research Surveyor's Satchel") },
		{ GetVillagePlace(0), AroundMachine, TEXT(""), TEXT("look at Study Desk | open"), TEXT("read reel") },
		{ GetVillagePlace(2), AroundMachine, TEXT(""), TEXT("look at Kiosk | open"), TEXT("buy Tin Badge | take all") },
		{ GetVillagePlace(3), AroundMachine, TEXT(""), TEXT("look at Sky Hoist | open"), TEXT("send shipment") },
		{ GetVillagePlace(19), AroundMachine, TEXT(""), TEXT("look at Uplink | open | put 9 Clay | close"), TEXT("fetch 9 Clay") },
		{ HubFront, Near, TEXT(""), TEXT("walk to HUB Terminal | open"), TEXT("pay Gas Fields") },
		{ HubFront, Near, TEXT(""), TEXT("walk to HUB Terminal | open"), TEXT("pay Signwriting") },
		{ DraftingYard, AroundYard, TEXT(""), TEXT("walk to Drafting Yard | open"), TEXT("load blueprint Kiln | clear blueprint") },
		{ Meadow, AroundMachine, TEXT("choose Dray Truck | place -9000 9000 0 | wait 1 | press B"), TEXT("look at Dray Truck"),
			TEXT("press E | press W for 1") },
		{ Meadow, AroundMachine, TEXT("choose Dray Truck | place -9000 9000 0 | wait 1 | press B"), TEXT("press X | look at Dray Truck"),
			TEXT("press LeftMouseButton for 0.8") },
		{ Meadow, AroundMachine, TEXT(""), TEXT("choose Granary"), TEXT("place -9000 9000 0") },
		{ Meadow, AroundMachine, TEXT("drop Torch Reed | wait 1"), TEXT("look at Torch Reed"), TEXT("press E") },
		{ Meadow, Near, TEXT("Suicide | wait until dead | wait 2 | press RightMouseButton | wait until alive"), TEXT("look at Lost Belongings | open"),
			TEXT("take all") },
		{ Meadow, AroundMachine, TEXT(""), TEXT(""), TEXT("Suicide | wait until dead | wait 2 | press RightMouseButton | wait until alive") },
		{ Meadow, AroundMachine, TEXT(""), TEXT(""), TEXT("mark 500 900 Camp | highlight Camp | unmark Camp") },
		{ LineStart + FVector(400, 0, 0), Near, TEXT(""), TEXT("equip Wire Trolley | look at -13100 12000 600"), TEXT("press LeftMouseButton for 3") },
		{ TubeStart - FVector(900, 0, 0), Near, TEXT(""), TEXT("look at -14000 9000 150"), TEXT("press W for 3") },
		{ Ladder - FVector(300, 0, 0), Near, TEXT(""), TEXT("look at -14000 7000 160"), TEXT("press W for 3") },
	};
	constexpr double LongestPreparation = 15.0;
	// RandHelper gives 0 up to one less than the number of rows, so a new row takes part without
	// further change.
	const FRush& Rush = Rushes[Random.RandHelper(int32(std::size(Rushes)))];
	const auto Type = [](FPilotedPlayer& Player, const TCHAR* Text)
	{
		// "look at Smelter | open" becomes two lines. An empty text gives none, and its stage is
		// over at once.
		TArray<FString> Each;
		FString(Text).ParseIntoArray(Each, TEXT(" | "));
		for (const FString& Line : Each)
		{
			Player.Pilot.Type(Line);
		}
	};
	const auto AwaitAll = [this]
	{
		const auto IsIdle = [](const FPilotedPlayer& Player) { return Player.Pilot.IsIdle(); };
		// Ends early once all are idle. When the time is up, the rush goes on without those who
		// are still busy, and without a failure.
		for (double Left = LongestPreparation; Left > 0.0 && !std::ranges::all_of(Players, IsIdle); Left -= DefaultStep)
		{
			Tick();
			OnFrame();
			Played += DefaultStep;
			for (FPilotedPlayer& Player : Players)
			{
				// If TickLine returns false, the pilot gets no time in this step, and the others
				// wait for him.
				if (TickLine(Player, DefaultStep))
				{
					Player.Pilot.Tick(DefaultStep);
				}
			}
		}
	};

	Note(TCHAR_TO_UTF8(*(FString(TEXT("All do the same: ")) + Rush.Deed)));
	for (FPilotedPlayer& Player : Players)
	{
		// The stop has to come first, so that it does not cancel the lines that put things away.
		Player.Pilot.Type(FPilot::StopLine);
		Turns[TCHAR_TO_UTF8(*Player.Name)].Deed = nullptr;
		for (const FString& Line : PutAway(Player))
		{
			Player.Pilot.Type(Line);
		}
	}
	AwaitAll();
	double Side = 0.0;
	int32 NumThere = 0;
	for (FPilotedPlayer& Player : Players)
	{
		// Spreads the players evenly: four of them stand at 0, 90, 180 and 270 degrees, the second
		// thus at Place + (0, Distance, 0).
		NumThere += Bring(Player, Rush.Place + FRotator(0.0, Side, 0.0).Vector() * Rush.Distance);
		Side += 360.0 / double(Players.size());
	}
	Advance(1.0);
	// The others must not look at the thing before it is there, so this stage is awaited on its
	// own.
	Type(Players.front(), Rush.Beginning);
	AwaitAll();
	std::ranges::for_each(Players, [&](FPilotedPlayer& Player) { Type(Player, Rush.Preparation); });
	AwaitAll();
	// Nothing advances between the players, so all deeds start from the same frame. They are still
	// under way when the function returns.
	std::ranges::for_each(Players, [&](FPilotedPlayer& Player) { Type(Player, Rush.Deed); });
	// With fewer than two players on the spot, nobody competes.
	return NumThere > 1;
}
