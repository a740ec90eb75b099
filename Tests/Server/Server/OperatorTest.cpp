/*
 * Plays through an operator's mistakes and mishaps with real servers: wrong names, damaged saves,
 * maps that vanish, folders that cannot be written. The servers of a test mostly share the
 * fixture's folder, so what one of them leaves on the disk is what the next one finds. The checks
 * join three views: the console output, the exit code and the bytes of the files. Where a file
 * must stay as it is, its bytes are read beforehand and compared at the end.
 */
#include "SavesOfServers.h"

#include <chrono>
#include <csignal>
#include <fstream>
#include <regex>
#include <thread>
#include <unistd.h>

// What an operator types wrongly, or does not know, costs no player his world.

namespace
{
	// Reads saves and the log straight from the disk, so a test can compare them without asking a
	// server.
	class FOperator : public FSavesOfServers
	{
	public:
		/** Cuts the end off a save, whose header can still be read. */
		void Damage(const std::string& Name) const { std::filesystem::resize_file(GetSavePath(Name), std::filesystem::file_size(GetSavePath(Name)) - 20); }

		std::string ReadSave(const std::string& Name) const { return FServerProcess::ReadFile(GetSavePath(Name)); }
		std::string ReadLog() const { return FServerProcess::ReadFile(Folder + "/Logs/Tessellaris.log"); }
	};

	int CountOf(const std::string& Text, const std::string& Part)
	{
		int Number = 0;
		// Moves on by one character after a match, so overlapping ones count too: 'aaa' holds 'aa'
		// twice.
		for (size_t Found = Text.find(Part); Found != std::string::npos; Found = Text.find(Part, Found + 1))
		{
			++Number;
		}
		return Number;
	}
}

TEST_F(FOperator, ATravelToASaveThatDoesNotLoadIsRefusedAndTheGameGoesOn)
{
	FServerProcess Server(With());
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Ada(Server, "?Name=Ada");
	ASSERT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();
	Server.Type("TriggerWorldSave Friend");
	ASSERT_TRUE(Server.WaitFor("Friend.sav")) << Server.GetOutput();
	Server.Type("TriggerWorldSave Torn");
	ASSERT_TRUE(Server.WaitFor("Torn.sav")) << Server.GetOutput();
	Damage("Torn");
	// Read after the damage, for the comparison at the end that shows nobody has written over it.
	const std::string Torn = ReadSave("Torn");

	// One name in the wrong case, one with the file's extension and one with two letters swapped.
	// Each answer has to name the real save.
	for (const char* Typo : { "friend", "Friend.sav", "Freind" })
	{
		Server.Type(std::string("servertravel Start?loadgame=") + Typo);
		EXPECT_TRUE(Server.WaitFor(std::string("There is no save '") + Typo + "'")) << Server.GetOutput();
		EXPECT_TRUE(Server.WaitFor("'Friend'")) << "the name that was meant is told\n" << Server.GetOutput();
	}
	Server.Type("open Start?loadgame=Torn");
	EXPECT_TRUE(Server.WaitFor("Torn.sav cannot be read")) << Server.GetOutput();
	Server.Type("admin Ada");
	ASSERT_TRUE(Server.WaitFor("Ada is an administrator")) << Server.GetOutput();
	// Looks through all output and asks again up to 100 times, since the promotion reaches the
	// client at a time of its own.
	for (int NumTries = 0; NumTries < 100 && Ada.GetOutput().find("Ada, an administrator") == std::string::npos; ++NumTries)
	{
		Ada.Type("wait 0.1\nplayers"); // On a busy machine, her client hears of her right much later than the operator.
		// Uses up one list for each request, so the next pass waits for a new one.
		ASSERT_TRUE(Ada.WaitFor(": Ada")) << Ada.GetOutput();
	}
	// The loop also ends when its tries run out, so the result is checked once more.
	ASSERT_NE(Ada.GetOutput().find("Ada, an administrator"), std::string::npos) << Ada.GetOutput();
	// A wrong save, a misspelled option and a game mode that does not exist. Each is tried by the
	// operator and by Ada, so both get the reason on their own console.
	for (const auto& [Options, Reason] : { std::pair("?loadgame=frend", "There is no save 'frend'"), std::pair("?loadgmae=Friend", "unknown option"),
			 std::pair("?game=/Game/Player/GameMoed", "There is no game mode") })
	{
		Server.Type(std::string("servertravel Start") + Options);
		EXPECT_TRUE(Server.WaitFor(Reason)) << Server.GetOutput();
		Ada.Type(std::string("Admin servertravel Start") + Options);
		EXPECT_TRUE(Ada.WaitFor(Reason)) << Ada.GetOutput();
	}

	Server.Type("TriggerWorldSave Torn");
	// The answer shows that the server still takes commands after the attempt to save, and that
	// Ada is still in the game.
	Server.Type("players");
	EXPECT_TRUE(Server.WaitFor("Players: 1")) << Server.GetOutput();
	EXPECT_EQ(Server.GetOutput().find("Ada has left"), std::string::npos) << Server.GetOutput();
	// A travel that is carried out prints Ready again, so a single one means that the world was
	// never changed.
	EXPECT_EQ(CountOf(Server.GetOutput(), Ready), 1) << Server.GetOutput();
	// Compared inside EXPECT_TRUE, because EXPECT_EQ would print the bytes of both saves when they
	// differ.
	EXPECT_TRUE(ReadSave("Torn") == Torn) << "it may still be repaired";
}

TEST_F(FOperator, AStartWithASaveThatDoesNotLoadEndsUnlessItSaysWhatToBegin)
{
	{
		FServerProcess Server(With());
		// Typed without waiting for Ready: the pipe keeps the lines until the server reads them.
		Server.Type("TriggerWorldSave Friend\nTriggerWorldSave Torn\nquit");
		ASSERT_EQ(Server.Wait(), 0) << Server.GetOutput();
	}
	// The server has ended by now, so it cannot write the save anew after the cut.
	Damage("Torn");
	for (const auto& [Name, Line] : { std::pair("friend", "'Friend'"), std::pair("Torn", "Torn.sav cannot be read") })
	{
		const std::string Address = std::string("Start?loadgame=") + Name;
		FServerProcess Server(With({ Address }));
		// The start has to fail with code 1 and must not fall back to a new world, which would
		// look to the operator like a lost one.
		EXPECT_EQ(Server.Wait(), 1) << Server.GetOutput();
		EXPECT_NE(Server.GetOutput().find(Line), std::string::npos) << Server.GetOutput();
		EXPECT_EQ(Server.GetOutput().find("new world"), std::string::npos) << Server.GetOutput();

		// The same address is accepted once it names a session, because that says what to begin.
		FServerProcess Other(With({ Address + "?sessionName=Other" }));
		EXPECT_TRUE(Other.WaitFor(Ready)) << Other.GetOutput();
	}
}

TEST_F(FOperator, ATravelSavesTheWorldThatItLeavesAndNobodyWritesOverThatSave)
{
	{
		FServerProcess Server(With({ "Start?sessionName=Harbor?skiponboarding" }));
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type("TriggerWorldSave Morning");
		ASSERT_TRUE(Server.WaitFor("Morning.sav")) << Server.GetOutput();
		const std::string Morning = ReadSave("Morning");
		std::string Left;
		// Both travels leave a world of the session 'Harbor'. The first save takes the plain name,
		// so the second has to add '-2'.
		for (const char* Name : { "Harbor_left", "Harbor_left-2" })
		{
			Server.Type("servertravel Start?loadgame=Morning");
			ASSERT_TRUE(Server.WaitFor(std::string("The world is saved in ") + GetSavePath(Name))) << Server.GetOutput();
			ASSERT_TRUE(Server.WaitFor("is opened from its save")) << Server.GetOutput();
			// Keeps the bytes of the first pass: Left is empty just then, and the second pass
			// leaves it alone.
			Left = Left.empty() ? ReadSave(Name) : Left;
		}
		Server.Type("quit");
		EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
		// The second travel and the quit have both saved since, and neither may have touched these
		// two files.
		EXPECT_TRUE(ReadSave("Harbor_left") == Left);
		EXPECT_TRUE(ReadSave("Morning") == Morning);
	}
	// Started without an address, the server has to choose the save from the quit, not one of
	// those from the travels.
	FServerProcess Next(With());
	EXPECT_TRUE(Next.WaitFor("Going on with the save 'Harbor_continue'")) << Next.GetOutput();
}

TEST_F(FOperator, AStartWithAnOlderSaveKeepsWhatWasPlayedAfterIt)
{
	{
		FServerProcess Server(With({ "Start?sessionName=Harbor?skiponboarding" }));
		Server.Type("TriggerWorldSave Morning\nquit");
		ASSERT_EQ(Server.Wait(), 0) << Server.GetOutput();
	}
	// What the quit has saved, newer than 'Morning'. It is read before a start with the older save
	// can move it.
	const std::string Evening = ReadSave("Harbor_continue");
	// Each start goes back to 'Morning' while a newer save lies beside it. The first one keeps
	// that as 'Harbor_left', and the second finds the name taken.
	for (const char* Kept : { "'Harbor_left'", "'Harbor_left-2'" })
	{
		FServerProcess Server(With({ "Start?loadgame=Morning" }));
		Server.Type("quit");
		ASSERT_EQ(Server.Wait(), 0) << Server.GetOutput();
		EXPECT_NE(Server.GetOutput().find(std::string("is kept as ") + Kept), std::string::npos) << Server.GetOutput();
	}
	// The kept file has to be the very save from the first quit, byte for byte.
	EXPECT_TRUE(ReadSave("Harbor_left") == Evening);

	// The counterpart: this start opens the newest save itself, so there is nothing to keep.
	FServerProcess Next(With({ "Start?loadgame=Harbor_continue" }));
	ASSERT_TRUE(Next.WaitFor(Ready)) << Next.GetOutput();
	EXPECT_EQ(Next.GetOutput().find("is kept as"), std::string::npos) << "nothing is newer\n" << Next.GetOutput();
}

TEST_F(FOperator, ATravelToASaveThatDoesNotFitTheMapEndsWhereItBegan)
{
	FServerProcess Server(With({ "Reedmarsh?sessionName=Marsh?skiponboarding" }));
	ASSERT_TRUE(Server.WaitFor("/Game/Maps/Reedmarsh is open")) << Server.GetOutput();
	Server.Type("TriggerWorldSave Marsh");
	ASSERT_TRUE(Server.WaitFor("Marsh.sav")) << Server.GetOutput();
	// The save was made on Reedmarsh and is opened on Start. The name exists and the file is
	// whole, so the trouble shows during the travel, and the server needs the save that it made on
	// leaving to get back.
	Server.Type("servertravel Start?loadgame=Marsh");
	EXPECT_TRUE(Server.WaitFor("the server goes back to the save 'Marsh_left'")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor("The session 'Marsh' is opened from its save")) << Server.GetOutput();
}

TEST_F(FOperator, AMapThatBreaksAfterTheTravelHasBegunLeavesThePlayersInTheirGame)
{
	// A copy, because the test deletes one of the maps.
	const std::string Project = FServerProcess::CopyProject();
	FServerProcess Server(With({ "-project=" + Project }));
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Ada(Server, "?Name=Ada");
	ASSERT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();

	Ada.Send(SIGSTOP); // The server waits some seconds for a client that does not answer.
	Server.Type("servertravel Reedmarsh");
	// This line shows that the travel has begun. The map has to be there until then, or the test
	// would not reach the case that it is about.
	ASSERT_TRUE(Server.WaitFor("The world is saved in")) << Server.GetOutput();
	std::filesystem::remove(Project + "/Content/Maps/Reedmarsh.txt");
	EXPECT_TRUE(Server.WaitFor("The game goes on")) << Server.GetOutput();
	// Without this, the stopped client could not answer and join again.
	Ada.Send(SIGCONT);
	// The first 'has joined' is used up, so this one is her return.
	ASSERT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();
	Ada.Type("wait 1\ninventory");
	EXPECT_TRUE(Ada.WaitFor("Arms: ")) << "she has her body again\n" << Ada.GetOutput();
	std::filesystem::remove_all(Project);
}

TEST_F(FOperator, AQuitAtATerminalWaitsForASecondOneIfTheSaveFails)
{
	std::filesystem::create_directories(Folder + "/SaveGames");
	// No file can be made in /proc/self, not even by root, so each save fails as long as the link
	// stands here.
	std::filesystem::create_directory_symlink("/proc/self", Folder + "/SaveGames/server");
	FServerProcess Server(With(), FServerProcess::FindPort(), { .bHasTerminal = true });
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	for (const char* Command : { "servertravel", "quit" })
	{
		// Gives 'servertravel Start' and 'quit', while the answer names the bare command.
		Server.Type(std::string(Command) + (Command == std::string("quit") ? "" : " Start"));
		EXPECT_TRUE(Server.WaitFor(std::string("type '") + Command + "' again")) << Server.GetOutput();
	}
	// The escape ends before 'p', which is no hexadecimal digit, so this is Ctrl-D and then the
	// command. On an empty line, Ctrl-D makes a read return nothing, which a program can take for
	// the end of its input.
	Server.Type("\x04players");
	EXPECT_TRUE(Server.WaitFor("Players: 0")) << "Ctrl-D does not take the terminal away from him\n" << Server.GetOutput();

	// A save that succeeds makes the next 'quit' the first one again.
	std::filesystem::remove(Folder + "/SaveGames/server");
	Server.Type("TriggerWorldSave Rescued");
	ASSERT_TRUE(Server.WaitFor("Rescued.sav")) << Server.GetOutput();
	// A real folder with a save in it stands here now, so it has to go before the link can come
	// back.
	std::filesystem::remove_all(Folder + "/SaveGames/server");
	std::filesystem::create_directory_symlink("/proc/self", Folder + "/SaveGames/server");
	Server.Send(SIGINT);
	EXPECT_TRUE(Server.WaitFor("type 'quit' again")) << "Ctrl-C does the same\n" << Server.GetOutput();
	Server.Type("players");
	EXPECT_TRUE(Server.WaitFor("Players: 0")) << Server.GetOutput();
	std::this_thread::sleep_for(std::chrono::milliseconds(600)); // Until then, it would be an echo of the first.
	Server.Send(SIGINT);
	// Code 4 tells an end without a save from the 0 of a normal quit.
	EXPECT_EQ(Server.Wait(), 4) << Server.GetOutput();
}

TEST_F(FOperator, TwoNewServersOnOneFolderKeepTheirLogsAndSavesApart)
{
	FServerProcess First(With());
	ASSERT_TRUE(First.WaitFor(Ready)) << First.GetOutput();
	FServerProcess Second(With());
	// Sought before Ready, since the notice has to come while the second server starts.
	ASSERT_TRUE(Second.WaitFor("Another server")) << Second.GetOutput();
	ASSERT_TRUE(Second.WaitFor(Ready)) << Second.GetOutput();

	First.Type("TriggerWorldSave Evening");
	ASSERT_TRUE(First.WaitFor("Evening.sav")) << First.GetOutput();
	// Read before the second server tries the same name, to show later that it changed nothing.
	const std::string Evening = ReadSave("Evening");
	Second.Type("TriggerWorldSave Evening");
	ASSERT_TRUE(Second.WaitFor("Another server plays the session")) << Second.GetOutput();
	Second.Type("quit");
	EXPECT_EQ(Second.Wait(), 0) << Second.GetOutput();
	EXPECT_TRUE(ReadSave("Evening") == Evening);

	First.Type("quit");
	EXPECT_EQ(First.Wait(), 0) << First.GetOutput();
	const std::string Log = ReadLog();
	// Both servers have ended, yet their common folder's log has one such line, so the second
	// wrote its own elsewhere.
	EXPECT_EQ(CountOf(Log, "The server has ended"), 1) << Log;
	EXPECT_NE(Log.find("Console: TriggerWorldSave Evening"), std::string::npos) << "the log is the first server's own";
}

TEST_F(FOperator, AUserWithoutAHomeFolderFindsTheSavesBesideTheLog)
{
	const std::string Project = FServerProcess::CopyProject();
	const std::string OldFolder = Folder + "/Tessellaris/Saved/SaveGames/server";
	std::filesystem::create_directories(OldFolder);
	std::ofstream(OldFolder + "/Old.sav") << "a save from when they were written to the folder for temporary files";
	// Without a saved folder on the command line, the server has to find one itself. HOME names
	// something that is no folder, XDG_CONFIG_HOME has no '=' and is therefore removed, and TMPDIR
	// leads to the old save made above.
	const FProgramSurroundings Service{ .bHasSavedDir = false, .Environment = { "HOME=/dev/null", "XDG_CONFIG_HOME", "TMPDIR=" + Folder } };
	{
		FServerProcess Server({ "-project=" + Project }, FServerProcess::FindPort(), Service);
		EXPECT_TRUE(Server.WaitFor("has no home folder")) << Server.GetOutput();
		EXPECT_TRUE(Server.WaitFor(OldFolder)) << Server.GetOutput();
		EXPECT_TRUE(Server.WaitFor("Saves are written to " + Project + "/Saved/SaveGames/server\n")) << Server.GetOutput();
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type("quit");
		EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
	}
	{
		// Has to find the save that the first server's quit left in the copied project.
		FServerProcess Next({ "-project=" + Project }, FServerProcess::FindPort(), Service);
		EXPECT_TRUE(Next.WaitFor("Going on with the save")) << Next.GetOutput();
	}
	std::filesystem::remove_all(Project);
}

TEST_F(FOperator, ALogFolderOfAnotherUserIsToldOnceAndTakesTheLogOnceItMay)
{
	const std::string Logs = Folder + "/Logs";
	std::filesystem::create_directories(Logs);
	std::ofstream(Logs + "/Tessellaris.log") << "the log of another user";
	// The rights go last, because the log could not be made in a folder that is already closed to
	// writing.
	std::filesystem::permissions(Logs, std::filesystem::perms(0555));
	std::filesystem::permissions(Logs + "/Tessellaris.log", std::filesystem::perms(0444));
	// Giving the folder away takes the rights of root. Without them it stays the user's own but
	// cannot be written, and the server gives the other message.
	const bool bIsForeign = chown(Logs.c_str(), 1, 1) == 0;

	// Root would pass over the file modes set above, so the server has to give up that privilege.
	FServerProcess Server(With(), FServerProcess::FindPort(), { .bObeysRights = true });
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	EXPECT_NE(Server.GetOutput().find(bIsForeign ? "chown -R" : "cannot be written"), std::string::npos) << Server.GetOutput();
	std::this_thread::sleep_for(std::chrono::seconds(3)); // It tries again each second.
	Server.Type("players");
	ASSERT_TRUE(Server.WaitFor("Players: 0")) << Server.GetOutput();
	// The path may appear once, although the server has tried several times by now.
	EXPECT_EQ(CountOf(Server.GetOutput(), Logs), 1) << Server.GetOutput();

	// The log itself stays read-only. A folder that can be written is enough to move or remove it
	// and make a new one.
	std::filesystem::permissions(Logs, std::filesystem::perms(0777));
	std::this_thread::sleep_for(std::chrono::seconds(2));
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
	EXPECT_NE(ReadLog().find("The server has ended"), std::string::npos);
}

TEST_F(FOperator, TheTerminalAndTheLogShowTheSameTime)
{
	// In this form of TZ, a minus lies east of Greenwich, so 12:00 UTC is 21:30 here. The half
	// hour shows a difference in the minutes as well.
	FServerProcess Server(With(), FServerProcess::FindPort(), { .Environment = { "TZ=FAR-9:30" } });
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
	const std::string Output = Server.GetOutput();
	std::smatch Time;
	ASSERT_TRUE(std::regex_search(Output, Time, std::regex("(\\d\\d):(\\d\\d):\\d\\d  The server has ended"))) << Output;
	const std::string Log = ReadLog();
	// Builds the log's form from the terminal's hour and minute: '21:30:05' has to be found as
	// '-21.30.' on the line with the same message.
	EXPECT_TRUE(std::regex_search(Log, std::regex("-" + Time[1].str() + "\\." + Time[2].str() + "\\.[^\n]*The server has ended"))) << Log;
}
