/*
 * Drives test worlds from one session into the next and checks what the new world has kept. A test
 * moves the clock or asks for a travel, then lets frames pass until the world has another game
 * mode, which is the sign that a new world has begun. Since a travel replaces the game mode, the
 * checks fetch it anew through ModeOf. Damaged saves are made from good ones by shortening the
 * body, which leaves the header readable, or the raw file. Several tests leave no whole save
 * behind, or put a folder where a save should be written, to see where the game ends up.
 */
#include "SaveWorldFixture.h"

#include "CommonSessionTypes.h"
#include "DedicatedServerSubsystem.h"
#include "Async/TaskGraphInterfaces.h"
#include "Engine/GameInstance.h"
#include "Online/KRNewGameSettings.h"
#include "Online/KRSessionSettings.h"
#include "Server/KRNotificationSettings.h"
#include "UObject/StrongObjectPtr.h"

// The ways from one session to the next: the scheduled restart and the save manager.

class FNextSession : public FSaveWorld
{
public:
	/** Sets the clock to so many seconds before the world's restart; a negative number is after it. */
	void SetClockBeforeRestart(FTestWorld& World, double Seconds) { SetDate(ModeOf(World).GetNextSessionRestartTime() - FTimespan::FromSeconds(Seconds)); }

	/** Returns whether the game has left the world that it is in now, within a few seconds. */
	bool AwaitTravel(FTestWorld& World)
	{
		// Held weakly, since the travel destroys this game mode. Once it is gone, Get() gives
		// null, which still differs from the mode of the new world.
		const TWeakObjectPtr<AKRGameMode> Before = &ModeOf(World);
		return AdvanceUntil([&] { return World->GetAuthGameMode() != Before.Get(); }, 6.0);
	}

	bool AwaitScheduledRestart(FTestWorld& World)
	{
		// The restart time minus minus one second lies one second after it, so the restart is
		// already overdue at the next tick.
		SetClockBeforeRestart(World, -1.0);
		return AwaitTravel(World);
	}

	static FString GetRestartName(FTestWorld& World)
	{
		// Stays empty if the game mode fills in no name.
		FString Name;
		ModeOf(World).GetRestartSessionSaveName(Name);
		return Name;
	}

	static UKRSaveSystem& ManagerOf(FTestWorld& World) { return *UKRSaveSystem::Get(World.Get()); }
};

TEST_F(FNextSession, TheServerWarnsSavesAndGoesOnFromThatSaveWithItsPlayers)
{
	// The timings ascend here, while the warnings have to come as 300, 60 and 10.
	ChangeDefaults<UKRNotificationSettings>()->mServerRestartNotificationTimings = { 10.f, 60.f, 300.f };
	FTestWorld& Server = Open(TEXT("?sessionName=Harbor?Tide=High"));
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	// The client's game state arrives by replication, and it is used below without a check.
	Advance(1.0);
	// A dynamic delegate holds its object only weakly, so without these strong pointers the
	// garbage collector could take the listeners.
	const TStrongObjectPtr<UAutosaveListener> AtServer(NewObject<UAutosaveListener>()), AtClient(NewObject<UAutosaveListener>());
	Server->GetGameState<AKRGameState>()->mOnRestartTimeNotification.AddDynamic(AtServer.Get(), &UAutosaveListener::OnWarning);
	Client->GetGameState<AKRGameState>()->mOnRestartTimeNotification.AddDynamic(AtClient.Get(), &UAutosaveListener::OnWarning);

	// Each row sets the clock and gives the number of warnings heard so far. The step from 301 to
	// 40 seconds passes both 300 and 60, but a tick gives only one warning; the second follows at
	// the next tick, and a third tick at 40 adds nothing. At 9 seconds the warning for 10 comes,
	// and at 5 there is none left.
	const struct
	{
		double SecondsLeft;
		int32 NumWarnings;
	} Ticks[] = { { 301, 0 }, { 40, 1 }, { 40, 2 }, { 40, 2 }, { 9, 3 }, { 5, 3 } };
	for (const auto& Each : Ticks)
	{
		SetClockBeforeRestart(Server, Each.SecondsLeft);
		Tick();
		EXPECT_EQ(AtServer->Heard.Num(), Each.NumWarnings) << Each.SecondsLeft;
	}
	// The client hears of the warnings over the network, so its list may lag behind that of the
	// server.
	Advance(0.5);
	EXPECT_TRUE(AtServer->Heard[0].Contains(TEXT("300")) && AtServer->Heard[1].Contains(TEXT("60")));
	EXPECT_EQ(AtClient->Heard, AtServer->Heard);

	// The second round restarts a world that itself came out of a restart, so names and options
	// that grow with each restart would show.
	for (int32 Day = 1; Day <= 2; ++Day)
	{
		// Has to be read before the travel, as the new game mode already aims at the following
		// day.
		const FDateTime Due = ModeOf(Server).GetNextSessionRestartTime();
		// The test itself never saves this number, so it can only come back through the save that
		// the restart makes.
		Find(Server, TEXT("Kept"))->Number = Day;
		ASSERT_TRUE(AwaitScheduledRestart(Server));
		EXPECT_EQ(Find(Server, TEXT("Kept"))->Number, Day);
		// The session name is no longer among the options, and skiponboarding is there once, also
		// after the second restart.
		EXPECT_EQ(ModeOf(Server).GetMapOptions(), TEXT("?Tide=High?skiponboarding"));
		// Counted from the time that was due and not from the actual restart, which came a second
		// later; otherwise the time of day would drift.
		EXPECT_EQ(ModeOf(Server).GetNextSessionRestartTime(), Due + FTimespan::FromDays(1));
		EXPECT_EQ(GetRestartName(Server), TEXT("Harbor_continue"));
		// Exactly one player: neither has the client been lost nor has it left a second player
		// state behind.
		EXPECT_TRUE(AdvanceUntil([&] { return Server->GetGameState()->PlayerArray.Num() == 1 && Client.GetPlayer(); }, 10.0));
	}
}

TEST_F(FNextSession, AFailedRestartSaveMeansNoTravelAndNoSecondTry)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"));
	Save(World, TEXT("Harbor_continue"));
	IFileManager::Get().Delete(*GetPath(TEXT("Harbor_continue")));
	// The folder has the full name of the save file and is not empty, so no file can take its
	// place.
	IFileManager::Get().MakeDirectory(*(GetPath(TEXT("Harbor_continue")) + TEXT("/InTheWay")), true);

	FLogLines Log(TEXT("LogGame"));
	EXPECT_FALSE(AwaitScheduledRestart(World));
	// The clock stays past the restart time while AwaitTravel runs, so a timer that fired again
	// would be counted more than once.
	EXPECT_EQ(Log.Count(TEXT("Session Restart Timer elapsed")), 1);
	EXPECT_EQ(Log.Count(TEXT("Failed to auto save the game to reboot the session")), 1);
}

TEST_F(FNextSession, WhoeverWasToldLongAgoThatTheWorldCannotBeSavedIsToldAgain)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"));
	UKRSaveSession& Session = SessionOf(World);
	Advance(1.0);
	// The first request is refused, and only its repetition is let through.
	EXPECT_FALSE(Session.MayLeaveUnsaved(TEXT("quit")));
	EXPECT_TRUE(Session.MayLeaveUnsaved(TEXT("quit")));
	// Within these 310 seconds the earlier consent lapses, so the next request is refused once
	// more before one is let through.
	Advance(310.0);
	EXPECT_FALSE(Session.MayLeaveUnsaved(TEXT("quit"))) << "What was played since would be lost, too.";
	EXPECT_TRUE(Session.MayLeaveUnsaved(TEXT("quit")));
}

TEST_F(FNextSession, TheRestartWaitsForARunningSave)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"));
	// Nobody waits for this save, so it is still pending when the clock jumps past the restart
	// time.
	SessionOf(World).Autosave();
	ASSERT_TRUE(AwaitScheduledRestart(World));
	// Tells a world that goes on from a save apart from one that has merely been started anew.
	EXPECT_TRUE(ModeOf(World).ShouldLoadSave());
}

TEST_F(FNextSession, TheRestartOverwritesNoSaveThatIsNotItsOwn)
{
	FTestWorld* World = &Open(TEXT("?sessionName=Harbor"));
	Save(*World, TEXT("Harbor_continue"));
	CloseWorld(*World);
	const TArray64<uint8> OfOtherSession = ReadBytes(TEXT("Harbor_continue"));
	TArray64<uint8> Damaged = OfOtherSession;
	// Half a file is no readable save, but it must survive all the same.
	Damaged.SetNum(Damaged.Num() / 2);
	WriteBytes(TEXT("Wreck_continue"), Damaged);

	// Three ways to meet a save of somebody else under the restart's name: the same session name,
	// a name that differs from it only by characters that file names may not have, and a start
	// from the damaged save itself.
	for (const TCHAR* Options : { TEXT("?sessionName=Harbor"), TEXT("?sessionName=Har/bor:*"), TEXT("?loadgame=Wreck_continue") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Options));
		World = &Open(Options);
		Find(*World, TEXT("Kept"))->Number = 7;
		ASSERT_TRUE(AwaitScheduledRestart(*World));
		// The 7 proves that the restart did save, and the unchanged bytes below prove that it
		// chose another name.
		EXPECT_EQ(Find(*World, TEXT("Kept"))->Number, 7);
		EXPECT_TRUE(ReadBytes(TEXT("Harbor_continue")) == OfOtherSession);
		EXPECT_TRUE(ReadBytes(TEXT("Wreck_continue")) == Damaged);
		CloseWorld(*World);
	}
}

/** Otherwise the next start of the server would go on with an empty world. */
TEST_F(FNextSession, AQuitOnTheWayBackFromARefusedSaveSavesNothing)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"), TEXT("/Game/Maps/Start"));
	Save(World, TEXT("Torn"));
	FSaveFile Torn = ReadFile(TEXT("Torn"));
	// Only the body is cut. The header stays whole, so the save still looks like one of Harbor's
	// until it is loaded.
	Torn.Body.SetNum(Torn.Body.Num() / 2);
	WriteFile(TEXT("Torn"), Torn);

	Advance(1.0); // The travel saves only what has been played since the last save.
	World.Exec(TEXT("servertravel Start?loadgame=Torn"));
	ASSERT_TRUE(AwaitTravel(World));
	// This is the world in between: the save was refused, and the game has not gone back yet.
	EXPECT_FALSE(ModeOf(World).ShouldLoadSave());
	// Quitting counts as prepared although nothing is written, because there is nothing here worth
	// keeping.
	EXPECT_TRUE(World.GetGameInstance()->GetSubsystem<UDedicatedServerSubsystem>()->SaveBeforeQuitting());
	// A save of the world in between would show up here under another session name.
	for (const FSaveHeader& Each : ManagerOf(World).NativeEnumerateSaveGamesSync())
	{
		EXPECT_EQ(Each.SessionName, TEXT("Harbor"));
	}
	// No command asks for this second travel; the game goes back by itself. Torn cannot be loaded,
	// so it arrives at the save that the first travel made.
	ASSERT_TRUE(AwaitTravel(World));
	EXPECT_TRUE(ModeOf(World).ShouldLoadSave());
	EXPECT_EQ(ModeOf(World).GetSaveSessionName(), TEXT("Harbor"));
}

/** The world has just been saved, so the travel does not save it again. */
TEST_F(FNextSession, TheWayBackFromARefusedSaveLeadsToTheNewestThatLoads)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"), TEXT("/Game/Maps/Start"));
	Save(World, TEXT("Whole"));
	// Both are newer than Whole and have readable headers, so the way back has to pass over them.
	for (const TCHAR* Name : { TEXT("AlsoTorn"), TEXT("Torn") })
	{
		Save(World, Name);
		FSaveFile Torn = ReadFile(Name);
		Torn.Body.SetNum(Torn.Body.Num() / 2);
		WriteFile(Name, Torn);
	}
	// The newest save is cut as a raw file, a different kind of damage from a short body.
	Save(World, TEXT("Cut"));
	TArray64<uint8> Cut = ReadBytes(TEXT("Cut"));
	Cut.SetNum(Cut.Num() / 2);
	WriteBytes(TEXT("Cut"), Cut);

	// The second argument makes the travel absolute, so the options of the present world are not
	// carried along.
	World->ServerTravel(TEXT("/Game/Maps/Start?loadgame=Torn"), true);
	ASSERT_TRUE(AwaitTravel(World));
	// The first arrival may be a world whose save was refused, so this waits for the one that has
	// really loaded.
	EXPECT_TRUE(AdvanceUntil([&] { return ModeOf(World).ShouldLoadSave(); }, 2.0));
	EXPECT_EQ(ModeOf(World).GetSaveSessionName(), TEXT("Harbor"));
}

TEST_F(FNextSession, TheWayBackEndsInANewWorldIfNoSaveLoadsAndTellsEachReasonOnce)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"), TEXT("/Game/Maps/Start"));
	for (const TCHAR* Name : { TEXT("Torn"), TEXT("AlsoTorn"), TEXT("LastTorn") })
	{
		Save(World, Name);
		FSaveFile Torn = ReadFile(Name);
		Torn.Body.SetNum(Torn.Body.Num() / 2);
		WriteFile(Name, Torn);
	}
	TArray64<uint8> Stub = ReadBytes(TEXT("Torn"));
	// Twenty bytes cannot hold a whole save, so this one already fails when it is read for the
	// list and costs no travel.
	Stub.SetNum(20);
	WriteBytes(TEXT("Stub"), Stub);

	FLogLines Log(TEXT("LogDedicatedServer"));
	World->ServerTravel(TEXT("/Game/Maps/Start?loadgame=Torn"), true);
	// One arrival for each save with a cut body: the first was asked for, and the other two are
	// attempts to go back.
	for (int32 Count = 0; Count < 3; ++Count)
	{
		ASSERT_TRUE(AwaitTravel(World));
		EXPECT_FALSE(ModeOf(World).ShouldLoadSave());
	}
	// With no candidate left, the game stays in the third world instead of travelling in circles.
	EXPECT_FALSE(AwaitTravel(World));
	// Under the old name, the saves of this empty world would mix with those of the lost session.
	EXPECT_NE(ModeOf(World).GetSaveSessionName(), TEXT("Harbor"));
	EXPECT_EQ(Log.Count(TEXT("No save can be loaded")), 1);
	EXPECT_EQ(Log.Count(TEXT("Stub.sav cannot be read")), 1);
}

TEST_F(FNextSession, ATravelToASaveThatCannotBeWrittenIsRefused)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"));
	IFileManager::Get().MakeDirectory(*(GetPath(TEXT("Late")) + TEXT("/InTheWay")), true);
	// Only carried out once the frame has ended, so the travel below is requested while this save
	// is still pending and its failure is not yet known.
	SessionOf(World).SaveGame(TEXT("Late"), FOnSaveWorldComplete(), nullptr);
	World.Exec(TEXT("servertravel /Tests/Maps/SaveWorld?loadgame=Late"));
	EXPECT_FALSE(AwaitTravel(World));
}

TEST_F(FNextSession, TheManagerSavesListsAndDeletes)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"));
	IKRSaveManagerInterface& Manager = ManagerOf(World);
	const TStrongObjectPtr<USaveManagerListener> Listener(NewObject<USaveManagerListener>());
	// Takes the one result out again, so that the next call waits for a new one. If none comes,
	// the expectation fails here, so a missing answer cannot pass for an expected false.
	const auto AwaitResult = [&]
	{
		EXPECT_TRUE(AdvanceUntil([&] { return Listener->Results.Num() == 1; }, 2.0));
		return !Listener->Results.IsEmpty() && Listener->Results.Pop();
	};

	FOnSaveMgrInterfaceSaveGameComplete OnSaved;
	OnSaved.BindDynamic(Listener.Get(), &USaveManagerListener::OnWritten);
	for (const TCHAR* Name : { TEXT("Older"), TEXT("Newer"), TEXT("Newest") })
	{
		Manager.SaveGame(Name, OnSaved);
		EXPECT_TRUE(AwaitResult());
	}
	// The name would lead out of the save directory. It is refused, but the caller still gets an
	// answer.
	Manager.SaveGame(TEXT("../Outside"), OnSaved);
	EXPECT_FALSE(AwaitResult());

	Advance(0.2);
	// Work on other threads has to end first, and the tick after it lets the game thread take up
	// the results.
	FTaskGraphInterface::Get().WaitUntilWorkersAreIdle();
	Tick();
	FOnSaveManagerEnumerateSessionsComplete OnListed;
	OnListed.BindDynamic(Listener.Get(), &USaveManagerListener::OnListed);
	Manager.EnumerateSessions(OnListed);
	ASSERT_TRUE(AwaitResult());
	ASSERT_EQ(Listener->CurrentSession, 0);
	// A copy, as it is still used after the deletions below.
	const FSessionSaveStruct Session = Listener->Sessions[0];
	ASSERT_EQ(Session.SaveHeaders.Num(), 3);

	FOnSaveManagerTransferCompleted OnTransferred;
	OnTransferred.BindDynamic(Listener.Get(), &USaveManagerListener::OnWritten);
	Manager.UploadSave(Session.SaveHeaders[0], OnTransferred, {});
	EXPECT_FALSE(AwaitResult());
	EXPECT_TRUE(Listener->Error.Contains(TEXT("cannot be uploaded")));

	FOnSaveMgrInterfaceDeleteSaveGameComplete OnDeleted;
	OnDeleted.BindDynamic(Listener.Get(), &USaveManagerListener::OnDeleted);
	// The headers begin with the newest save, so this deletes Newest and leaves Older.
	Manager.DeleteSaveFile(Session.SaveHeaders[0], OnDeleted);
	EXPECT_TRUE(AwaitResult());
	EXPECT_TRUE(ReadBytes(TEXT("Newest")).IsEmpty());
	EXPECT_FALSE(ReadBytes(TEXT("Older")).IsEmpty());
	// The copied session still names Newest, which is already gone.
	Manager.DeleteSaveSession(Session, OnDeleted);
	EXPECT_TRUE(AwaitResult()) << "a save that is already gone is no failure";
	EXPECT_TRUE(ManagerOf(World).NativeEnumerateSaveGamesSync().IsEmpty());
}

TEST_F(FNextSession, TheManagerLoadsASaveWithOnlyTheOptionsThatASaveMayHave)
{
	FTestWorld& World = Open(TEXT("?sessionName=Harbor"), TEXT("/Game/Maps/Start"));
	// The map has no such crate, so finding it later proves that the save was loaded.
	Spawn(World, TEXT("Made"), 8);
	Save(World, TEXT("Evening"));
	FSaveHeader Header;
	ASSERT_TRUE(ManagerOf(World).LoadSaveGameHeaderSync(TEXT("Evening"), Header));

	FSaveHeader Missing = Header;
	Missing.SaveName = TEXT("Missing");
	EXPECT_FALSE(ManagerOf(World).LoadSaveFile(Missing, {}, nullptr));
	// A missing save is noticed before a travel is set up, so the player stays where he is.
	EXPECT_TRUE(World->NextURL.IsEmpty());

	// Only a and b may pass. The others would grant rights in any spelling, name another save or
	// switch on the advanced settings.
	Header.MapOptions = TEXT("?a=1?b?ALLOWPOSSESSANY?allowPossess#Any?loadgame=Missing?enableAdvancedGameSettings");
	for (const bool bIsLegacyAndCreative : { false, true })
	{
		FLogLines Log(TEXT("LogGame"));
		// No map is called Bygone, so the second round has to fall back to the default one and
		// still restore the crate.
		Header.MapName = bIsLegacyAndCreative ? TEXT("Bygone") : TEXT("Start");
		FLoadSaveFileParameters Parameters;
		Parameters.bEnableAdvancedGameSettings = bIsLegacyAndCreative;
		ASSERT_TRUE(ManagerOf(World).LoadSaveFile(Header, Parameters, nullptr));
		ASSERT_TRUE(AwaitTravel(World));
		EXPECT_TRUE(Find(World, TEXT("Made")));
		EXPECT_EQ(ModeOf(World).GetMapOptions(), TEXT("?a=1?b"));
		EXPECT_FALSE(ModeOf(World).GetAllowPossessAny());
		// Follows the parameter alone: the header asks for advanced settings in both rounds, but
		// only the second has them.
		EXPECT_EQ(World->GetGameState<AKRGameState>()->IsCreativeModeEnabled(), bIsLegacyAndCreative);
		EXPECT_EQ(Log.Count(TEXT("Falling back to default World")), bIsLegacyAndCreative ? 1 : 0);
	}
}

TEST_F(FNextSession, APlayerStartsANewGameWithTheRulesThatHeHasChosen)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start"), { .NetMode = NM_Standalone });
	FString Error;
	World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
	// This subsystem ends with its world, so the chosen rules have to be carried over into the
	// next one.
	UKRAdvancedGameSettings* const Chosen = World->GetSubsystem<UKRAdvancedGameSettings>();
	Chosen->SetBoolOptionValue(TEXT("KR.GameRules.NoPower"), true);
	FCreateNewGameParameters Parameters;
	Parameters.AdvancedGameSettings = Chosen;
	Parameters.bSkipOnboarding = true;
	Parameters.StartingLocation = TEXT("Meadow");
	// An extra option must not replace the session name that is passed on its own, whatever its
	// spelling.
	Parameters.ExtraOptions.Add(TEXT("SESSIONNAME"), TEXT("Other"));

	EXPECT_TRUE(ManagerOf(World).SupportsOnlineSettings());
	EXPECT_FALSE(ManagerOf(World).CreateNewGame(TEXT("Harbor"), {}, Parameters, nullptr)) << "only a dedicated server needs no player";
	ASSERT_TRUE(ManagerOf(World).CreateNewGame(TEXT("Harbor"), {}, Parameters, World.GetPlayer()));
	ASSERT_TRUE(AwaitTravel(World));
	Tick();
	EXPECT_EQ(ModeOf(World).GetSaveSessionName(), TEXT("Harbor"));
	EXPECT_EQ(ModeOf(World).GetStartingPointTagName(), FName(TEXT("Meadow")));
	EXPECT_TRUE(ModeOf(World).ShouldSkipOnboarding());
	EXPECT_TRUE(World->GetGameState<AKRGameState>()->GetCheatNoPower());

	const FSoftObjectPath TestMap(TEXT("/Tests/Maps/Empty.Empty"));
	ChangeDefaults<UKRNewGameSettings>()->mTestMap = TSoftObjectPtr<UWorld>(TestMap);
	FCreateNewGameParameters OnTestMap;
	// Stands for no place on the map: it selects mTestMap instead of the Start map that is passed
	// below.
	OnTestMap.StartingLocation = TEXT("testmap");
	const FSoftObjectPath Start(TEXT("/Game/Maps/Start.Start"));
	EXPECT_EQ(UKRSessionSettings::MakeSessionCreationSettings(nullptr, TEXT("Harbor"), Start, OnTestMap).MapAssetPath, TestMap.GetAssetPath());
}
