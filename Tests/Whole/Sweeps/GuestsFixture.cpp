/*
 * Drives two players through a fixed script on a copied save, then saves, closes all worlds and
 * loads the result. Both players get each line at the same moment and wait for each other before
 * the next. A line that achieves nothing is no failure, but a number that is not finite is one,
 * before the save and after the load.
 */
#include "GuestsFixture.h"

#include "HAL/FileManager.h"
#include "Misc/Paths.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"

void FGuestsFixture::PlayForSomeSeconds(const TFunction<void()>& WhenAllAreIn)
{
	static const TCHAR* const Lines[] = { TEXT("inventory"), TEXT("objective"), TEXT("map"), TEXT("look"), TEXT("press Tab"), TEXT("press Tab"),
		TEXT("choose Smelter"), TEXT("press LeftMouseButton"), TEXT("choose Slab"), TEXT("press LeftMouseButton"), TEXT("press B"), TEXT("walk to Smelter"),
		TEXT("open"), TEXT("offers"), TEXT("contents"), TEXT("take all"), TEXT("close"), TEXT("press SpaceBar"), TEXT("press G"), TEXT("mark 500 500 Camp") };
	const FLogLines Quiet;
	const FString Save = UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/Factory.sav");
	EXPECT_EQ(IFileManager::Get().Copy(*Save, *(FPaths::ProjectDir() + TEXT("Tests/Whole/Sample/Factory.sav"))), COPY_OK);
	Server = &Open(TEXT("?loadgame=Factory?advancedGameSettings=KR.GameRules.StartingTier=DgAAAAQAAAAFAAAA,KR.PlayerRules.NoBuildCost=AgAAAAQAAAABAAAA,"));
	if (!Server->Get())
	{
		return; // The log says why the map cannot be opened.
	}
	Tick();
	Join(TEXT("Ada"));
	Join(TEXT("Bob"));
	if (WhenAllAreIn)
	{
		WhenAllAreIn();
	}
	// Twenty lines of at most about 2 seconds each bound this part to some 40 seconds of game
	// time.
	for (const TCHAR* const Line : Lines)
	{
		Try(Line);
	}
	ExpectFiniteNumbers();

	UKRSaveSession* const Session = UKRSaveSession::Get(Server->Get());
	// A save that fails is tolerated and merely skips the reload at the end.
	const bool bIsSaved = Session && Session->SaveAndWait(TEXT("Guests"));
	while (!Players.empty())
	{
		// The entry leaves the list before its world closes, so Players is empty after the reload
		// and the last check covers the server alone.
		FTestWorld& World = Players.back().World;
		Players.pop_back();
		CloseWorld(World);
	}
	CloseWorld(*Server);
	if (bIsSaved)
	{
		Server = &Open(TEXT("?loadgame=Guests"));
		Advance(1.0);
		ExpectFiniteNumbers();
	}
}

void FGuestsFixture::Try(const TCHAR* Line)
{
	constexpr double MaxSeconds = 2.0;
	for (FPilotedPlayer& Player : Players)
	{
		Player.Pilot.Type(Line);
	}
	// Starts as true so that the pilots get at least one tick to take up the line.
	bool bIsBusy = true;
	for (double Passed = 0.0; Passed < MaxSeconds && bIsBusy; Passed += DefaultStep)
	{
		Tick();
		bIsBusy = false;
		for (FPilotedPlayer& Player : Players)
		{
			Player.Pilot.Tick(DefaultStep);
			bIsBusy = bIsBusy || !Player.Pilot.IsIdle();
		}
	}
	for (FPilotedPlayer& Player : Players)
	{
		// Idle pilots get this as well. It keeps a line that ran out of time from reaching into
		// the next.
		Player.Pilot.Type(FPilot::StopLine);
	}
}

void FGuestsFixture::ExpectFiniteNumbers()
{
	if (Server->Get())
	{
		EXPECT_EQ(FindInfiniteNumbers(*Server), FString());
	}
	for (const FPilotedPlayer& Player : Players)
	{
		if (Player.World.Get())
		{
			EXPECT_EQ(FindInfiniteNumbers(Player.World), FString()) << "as " << TCHAR_TO_UTF8(*Player.Name) << " sees it";
		}
	}
}
