/*
 * Plays a server with a client named Ada who types administrator commands, and checks both the
 * answer she reads and what it did to the server. Commands go through Play, whose result tells
 * whether they succeeded, and the printed answer is taken from the end of the transcript. The
 * right to command is given on the server by Promote and is lost when a map opens, so the order of
 * promotion, travel and command matters in each test. Saves are real files, and some tests block
 * their paths to provoke failures.
 */
#include "BusyWorkers.h"
#include "CoreGlobals.h"
#include "DedicatedServerSubsystem.h"
#include "Engine/GameInstance.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "HAL/FileManager.h"
#include "KRGameMode.h"
#include "LogLines.h"
#include "PlayFixture.h"
#include "Player/KRPlayerState.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"

#include <gmock/gmock.h>

// What an administrator does with players and saves.

namespace
{
	using testing::HasSubstr;

	class Administrator : public FPlayFixture
	{
	public:
		Administrator()
		{
			Server = &Open(TEXT("?startloc=Meadow"));
			Join(TEXT("Ada"));
		}

		// Removes the whole folder with its contents, including the directories that tests put in
		// the way of saves. A folder that was never made is no error.
		virtual ~Administrator() override { IFileManager::Get().DeleteDirectory(*UKRSaveSystem::GetSaveDirectoryPath(), false, true); }

		// Ada joins first, so the server's first player controller is hers. The second that passes
		// lets the change take effect before she types.
		void Promote()
		{
			(*Server)->GetAuthGameMode()->GameSession->AddAdmin((*Server)->GetFirstPlayerController());
			Advance(1.0);
		}

		// Sees the last answer only, so where several commands are played at once the one to be
		// checked comes last.
		std::string LastPrinted() const { return TCHAR_TO_UTF8(*Transcript.Last()); }
	};
}

TEST_F(Administrator, KicksAndPromotesPlayersButNoOtherAdministrator)
{
	OpenClient(*Server, TEXT("?Name=Bob"));
	OpenClient(*Server, TEXT("?Name=Cleo"));
	EXPECT_FALSE(Play({ TEXT("kick Bob") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Only an administrator can do that."));

	Promote();
	ASSERT_TRUE(Play({ TEXT("promote Bob"), TEXT("kick Cleo"), TEXT("players") }));
	// The pattern has to match the whole text, so it also proves that Cleo is no longer listed.
	EXPECT_THAT(LastPrinted(), testing::MatchesRegex("Ada: [0-9]+: Ada, an administrator\n[0-9]+: Bob, an administrator"));
	EXPECT_EQ((*Server)->GetAuthGameMode()->GetNumPlayers(), 2);
	EXPECT_FALSE(Play({ TEXT("kick Bob") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("An administrator can be neither kicked nor promoted."));
	EXPECT_FALSE(Play({ TEXT("kick Cleo") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Nobody in the game has this name"));
}

TEST_F(Administrator, ListsLoadsAndDeletesTheSavesOfTheServer)
{
	Promote();
	ASSERT_TRUE((*Server)->GetAuthGameMode<AKRGameMode>()->GetSaveSession()->SaveAndWait(TEXT("Harbor")));
	ASSERT_TRUE(Play({ TEXT("list saves") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Harbor, of the session '"));
	EXPECT_FALSE(Play({ TEXT("load save Castle") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The server has no such save"));

	ASSERT_TRUE(Play({ TEXT("load save Harbor"), TEXT("players") })) << "The list of players may arrive after her body.";
	EXPECT_TRUE((*Server)->GetAuthGameMode<AKRGameMode>()->ShouldLoadSave());
	EXPECT_FALSE(Play({ TEXT("delete save Harbor") })) << "Opening a map has ended her right.";

	Promote();
	ASSERT_TRUE(Play({ TEXT("delete save Harbor"), TEXT("list saves") }));
	// The comma ends the name of a save in the list, so only a save whose name ends in Harbor
	// would be found.
	EXPECT_THAT(LastPrinted(), testing::Not(HasSubstr("Harbor,")));
	EXPECT_THAT(LastPrinted(), HasSubstr("_left,")) << "The server saves the world that it leaves.";

	const FString Loaded = (*Server)->GetAuthGameMode<AKRGameMode>()->GetSaveSessionName();
	Server->Exec(TEXT("servertravel Start?startloc=Meadow"));
	// Travel replaces the world and its game mode, so the mode is asked for anew at every step and
	// not kept in a variable.
	ASSERT_TRUE(AdvanceUntil([this] { return !(*Server)->GetAuthGameMode<AKRGameMode>()->ShouldLoadSave(); }, 10.0));
	EXPECT_NE((*Server)->GetAuthGameMode<AKRGameMode>()->GetSaveSessionName(), Loaded);
}

TEST_F(Administrator, SavesTheWorldAndReadsWhyItCouldNotBeSaved)
{
	EXPECT_FALSE(Play({ TEXT("save world Harbor") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Only an administrator can do that."));

	Promote();
	const auto GetPath = [this](const TCHAR* Name) { return UKRSaveSystem::CreateAbsolutePath(*Server, Name, false); };
	ASSERT_TRUE(Play({ TEXT("save world Old Harbor") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The world is saved as 'Old Harbor'."));
	EXPECT_TRUE(IFileManager::Get().FileExists(*GetPath(TEXT("Old Harbor"))));

	// Notes a load of this save that did not succeed. From then on it must not be overwritten,
	// although an ordinary save by that name worked a moment ago.
	FKRSavePlatform::NoteLoad(GetPath(TEXT("Old Harbor")), false);
	// A directory that bears the file's name, and is not empty, cannot be replaced by a save.
	ASSERT_TRUE(IFileManager::Get().MakeDirectory(*(GetPath(TEXT("Blocked")) + TEXT("/InTheWay")), true));
	for (const auto& [Name, Reason] : { std::pair(TEXT("../Harbor"), "invalid filename"), std::pair(TEXT("Old Harbor"), "may still be repaired"),
			 std::pair(TEXT("Blocked"), "Blocked.sav: Is a directory") })
	{
		EXPECT_FALSE(Play({ FString(TEXT("save world ")) + Name }));
		EXPECT_THAT(LastPrinted(), HasSubstr(Reason));
	}
	// With no worker free the save named Slow cannot finish, so the one that Ada asks for is
	// certain to meet it under way.
	WhileAllWorkersAreBusy(
		[this]
		{
			(*Server)->GetAuthGameMode<AKRGameMode>()->GetSaveSession()->SaveGame(TEXT("Slow"), FOnSaveWorldComplete(), nullptr);
			FPilot& Pilot = Players.front().Pilot;
			// Pilot and worlds are stepped by hand in turn until she has her answer, all while the
			// workers are held.
			for (Pilot.Type(TEXT("save world Quick")); !Pilot.IsIdle(); Pilot.Tick(DefaultStep))
			{
				Tick();
			}
			EXPECT_THAT(LastPrinted(), HasSubstr("another save is under way"));
		});

	Server->Exec(TEXT("servertravel Start"));
	EXPECT_FALSE(Play({ TEXT("save world Late") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The server has not answered."));
	// The clock of a world begins at zero when its map opens, so a small value shows that she gave
	// up soon after the travel.
	EXPECT_LT((*Server)->GetTimeSeconds(), 10.0) << "She does not wait for an answer that cannot come.";
}

TEST_F(Administrator, EndsNoWorldThatCannotBeSavedWithoutBeingTold)
{
	Promote();
	// This reference is used to the end of the test, which holds only because no travel goes
	// through before then.
	AKRGameMode& GameMode = *(*Server)->GetAuthGameMode<AKRGameMode>();
	ASSERT_TRUE(GameMode.GetSaveSession()->SaveAndWait(TEXT("Harbor")));
	// Blocks both names under which the server would save the world it leaves, so each attempt to
	// end it fails at the save.
	for (const TCHAR* const Suffix : { TEXT("_left"), TEXT("_continue") })
	{
		const FString Path = UKRSaveSystem::CreateAbsolutePath(*Server, GameMode.GetSaveSessionName() + Suffix, false);
		ASSERT_TRUE(IFileManager::Get().MakeDirectory(*(Path + TEXT("/InTheWay")), true));
	}
	Advance(1.0); // Only what has been played since the last save can be lost.

	FLogLines Told(TEXT("LogConsoleResponse"));
	Server->Exec(TEXT("servertravel Start"));
	// The count runs on from the start of the log: 1 after the first try, 2 after the second.
	// Asking again does not make this command go ahead without a save.
	for (int32 NumTries = 1; NumTries <= 2; ++NumTries)
	{
		EXPECT_FALSE(Play({ TEXT("load save Harbor") }));
		EXPECT_EQ(Told.Count(TEXT("could not be saved")), NumTries);
	}
	EXPECT_TRUE(Play({ TEXT("Admin servertravel Start"), TEXT("wait 1") }));
	EXPECT_EQ(Told.Count(TEXT("type 'Admin servertravel' again")), 1);

	EXPECT_FALSE((*Server)->GetGameInstance()->GetSubsystem<UDedicatedServerSubsystem>()->SaveBeforeQuitting());
	EXPECT_TRUE(Play({ TEXT("Admin quit"), TEXT("wait 1") }));
	EXPECT_EQ(Told.Count(TEXT("type 'Admin quit' again")), 1);
	OpenClient(*Server, TEXT("?Name=Bob"));
	// Bob has joined last, so he is the last in the array of players.
	APlayerController* const Bob = CastChecked<APlayerController>((*Server)->GetGameState()->PlayerArray.Last()->GetOwningController());
	(*Server)->GetAuthGameMode()->GameSession->AddAdmin(Bob);
	Bob->ConsoleCommand(TEXT("Admin quit"));
	Advance(1.0);
	EXPECT_EQ(Told.Count(TEXT("type 'Admin quit' again")), 2) << "Bob has not seen what Ada was told.";
	EXPECT_FALSE(IsEngineExitRequested());
	// Travel would have made a new game mode, so the same address shows that the world was never
	// left.
	EXPECT_EQ((*Server)->GetAuthGameMode(), &GameMode);

	// The same command was given at the beginning, and its repetition now counts as consent to
	// lose what was not saved.
	Server->Exec(TEXT("servertravel Start"));
	EXPECT_FALSE((*Server)->NextURL.IsEmpty()) << "The operator was told at the beginning.";
}
