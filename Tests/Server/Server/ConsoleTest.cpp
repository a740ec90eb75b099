/*
 * Tests the consoles of server and client as an operator and a player meet them, with real
 * processes that talk through pipes and a local port. A test types a line, waits for the answer
 * and, where a program should end, checks its exit code. WaitFor uses up the output that it
 * matches, while GetOutput gives everything so far, so the tests use the first for order and the
 * second for texts that may stand anywhere.
 */
#include "ProgramProcess.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <regex>
#include <thread>

/** Waits for the report that a client gives without being asked. The factory runs in real time, so the player looks again until all texts have come. */
static bool LooksUntilSees(FClientProcess& Player, const std::vector<std::string>& Texts)
{
	// Each pass uses up one report. The loop also ends when the client closes its output or is
	// silent for too long, because WaitFor then fails.
	for (int NumLooks = 0; NumLooks < 100 && Player.WaitFor("Power circuits: "); ++NumLooks)
	{
		// Looks through the whole output, so a text that was in an earlier report still counts.
		if (std::ranges::all_of(Texts, [&Player](const std::string& Text) { return Player.GetOutput().find(Text) != std::string::npos; }))
		{
			return true;
		}
		std::this_thread::sleep_for(std::chrono::milliseconds(200));
		Player.Type("look");
	}
	return false;
}

TEST(ServerConsole, HelpBeginsWithWhatAnOperatorNeedsAndCommandsAnswerOnTheTerminal)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("help");
	// A text that is printed too early is missed as well, because the search never goes back.
	for (const char* Text : { "TriggerWorldSave NAME", "DumpFactoryStatsToLog", "quit", "All commands", "MaterialLookup itemName" })
	{
		ASSERT_TRUE(Server.WaitFor(Text)) << Text << " is missing or out of order in\n" << Server.GetOutput();
	}
	Server.Type("help stop");
	EXPECT_TRUE(Server.WaitFor("stops the server")) << Server.GetOutput();
	Server.Type("help tickrate");
	EXPECT_TRUE(Server.WaitFor("  t.TickRate = "));
	Server.Type("MaterialLookup Moonshine");
	EXPECT_TRUE(Server.WaitFor("\nNo item named 'Moonshine' could be found")) << Server.GetOutput();

	Server.Type("servertravel Start");
	// Waits for a second Ready, since the one from the start is already used up.
	ASSERT_TRUE(Server.WaitFor(Ready));
	Server.Type("DumpFactoryStatsToLog");
	EXPECT_TRUE(Server.WaitFor("\nBuildables Built: ")) << "the next world needs a controller of its own\n" << Server.GetOutput();

	Server.Type("CrashTheGame");
	EXPECT_TRUE(Server.WaitFor("Crashing the game from a console command.")) << Server.GetOutput();
	EXPECT_NE(Server.Wait(), 0);
}

TEST(ServerConsole, AnOperatorListsPromotesAndKicksPlayers)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Ada(Server, "?Name=Ada");
	ASSERT_TRUE(Ada.WaitFor("In /Game/Maps/Start")) << Ada.GetOutput();
	Server.Type("admin Bob");
	EXPECT_TRUE(Server.WaitFor("Nobody in the game is named 'Bob'")) << Server.GetOutput();
	// Ada asks before she is promoted, so this has to come ahead of the operator's 'admin Ada'.
	Ada.Type("Admin players");
	EXPECT_TRUE(Ada.WaitFor("Only an administrator can do that")) << Ada.GetOutput();
	Server.Type("admin Ada");
	EXPECT_TRUE(Server.WaitFor("Ada is an administrator")) << Server.GetOutput();
	Server.Type("players");
	EXPECT_TRUE(Server.WaitFor("Ada from 127.0.0.1")) << Server.GetOutput();

	// Whoever takes the name of another player does not get his rights.
	FClientProcess Twin(Server, "?Name=Ada");
	ASSERT_TRUE(Twin.WaitFor("In /Game/Maps/Start")) << Twin.GetOutput();
	Server.Type("admin Ada");
	EXPECT_TRUE(Server.WaitFor("2 players are named 'Ada'")) << Server.GetOutput();
	Server.Type("players");
	ASSERT_TRUE(Server.WaitFor("Players: 2")) << Server.GetOutput();
	// The match below points into this string, so it needs a copy with a name that lives as long
	// as the match.
	const std::string Output = Server.GetOutput();
	std::smatch Number;
	// Finds the number of the Ada whose line stands directly before the line with the total. If
	// the list is '1: Ada from ...', '2: Ada from ...', 'Players: 2', the first line does not fit
	// and the match gives 2, which is the twin who joined last.
	ASSERT_TRUE(std::regex_search(Output, Number, std::regex("(\\d+): Ada from [^\n]*\n[^\n]*Players: 2"))) << Output;
	Server.Type("kick " + Number[1].str());
	EXPECT_TRUE(Server.WaitFor("Ada is kicked")) << Server.GetOutput();
	// Shows that the number chose the right one of the two: the twin's client ends, and Ada's can
	// still be kicked below.
	EXPECT_EQ(Twin.Wait(), 0);
	EXPECT_NE(Twin.GetOutput().find("The operator of the server has kicked you"), std::string::npos) << Twin.GetOutput();

	// One Ada is left now, so the name is enough.
	Server.Type("kick Ada");
	EXPECT_TRUE(Server.WaitFor("Ada has left")) << Server.GetOutput();
	EXPECT_EQ(Ada.Wait(), 0);
	Server.Type("players");
	EXPECT_TRUE(Server.WaitFor("Players: 0")) << Server.GetOutput();
}

TEST(ServerConsole, AHealthyStartAndRestartPrintOnlyPlainLines)
{
	const std::string Folder = FServerProcess::MakeFolder();
	FServerProcess First({ "-saveddir=" + Folder });
	ASSERT_TRUE(First.WaitFor("Saves are written to " + Folder + "/SaveGames/server\n")) << First.GetOutput();
	ASSERT_TRUE(First.WaitFor(Ready));
	First.Type("SaveWithNewSessionName Evening Old Quarry");
	EXPECT_TRUE(First.WaitFor("The world is saved in " + Folder + "/SaveGames/server/Evening.sav")) << First.GetOutput();
	First.Type("quit");
	EXPECT_EQ(First.Wait(), 0);

	// The same folder again, without a name for the session, so the name has to come from the
	// save.
	FServerProcess Second({ "-saveddir=" + Folder });
	EXPECT_TRUE(Second.WaitFor("The session 'Old Quarry' is opened from its save")) << Second.GetOutput();
	Second.Type("quit");
	EXPECT_EQ(Second.Wait(), 0);

	// Both programs have ended, and Wait has read their output to its end, so nothing can be
	// missing from this search.
	for (const std::string& Output : { First.GetOutput(), Second.GetOutput() })
	{
		for (const char* Noise : { "Warning", "Error", "Display", "=====", "Match State" })
		{
			EXPECT_EQ(Output.find(Noise), std::string::npos) << Output;
		}
	}
	std::filesystem::remove_all(Folder);
}

TEST(ServerConsole, TheClientTakesEveryNameForThatOfAHost)
{
	const std::string Name(70, 'x'); // longer than the name of any machine, so nobody is asked for it
	FClientProcess Player({ Name + "?Name=Ada", "-log" });
	// No server is started for this, because the client has to fail before it reaches one.
	EXPECT_EQ(Player.Wait(), 1);
	EXPECT_NE(Player.GetOutput().find("There is no host '" + Name + "'"), std::string::npos) << Player.GetOutput();
	EXPECT_EQ(Player.GetOutput().find("ClientIdentity"), std::string::npos) << "whoever reads it could play as this player";
}

TEST(ServerConsole, TheClientRefusesASwitchThatItDoesNotKnow)
{
	FClientProcess Player({ "127.0.0.1", "-Seconds=1", "-ply=Plays/FromNothing.txt" });
	// Code 2 tells a refused switch from the 1 for a host that is not found.
	EXPECT_EQ(Player.Wait(), 2);
	EXPECT_NE(Player.GetOutput().find("unknown switch '-ply=Plays/FromNothing.txt'"), std::string::npos) << Player.GetOutput();
}

TEST(ServerConsole, TheClientReportsTheSampleFactoryAtWork)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("MaterialLookup Tin Plate");
	EXPECT_TRUE(Server.WaitFor(" PRODUCED BY ")) << Server.GetOutput();

	FClientProcess Player(Server, "");
	EXPECT_TRUE(LooksUntilSees(Player, { " Smelter\n", " Clay Slab\n", " Tin Ore\n", " working\n", " 1 with power, " })) << Player.GetOutput();
}

TEST(ServerConsole, TheClientSeesTheItemsOnBeltsAgainAfterARestart)
{
	const std::string Folder = FServerProcess::MakeFolder();
	// The first pass begins a new world, and its 'quit' leaves the save that the second pass opens
	// from the same folder.
	for (const char* Opening : { "is opened as a new world", "is opened from its save" })
	{
		FServerProcess Server({ "-saveddir=" + Folder });
		// The order matters: the opening line is sought first, and Ready after it.
		ASSERT_TRUE(Server.WaitFor(Opening) && Server.WaitFor(Ready)) << Server.GetOutput();
		// Still runs when the server quits. Its destructor ends it, before that of the server
		// because it is declared later.
		FClientProcess Player(Server, "?Name=Ada");
		EXPECT_TRUE(LooksUntilSees(Player, { " Tin Ore\n", " Lignite\n" })) << Opening << "\n" << Player.GetOutput();
		Server.Type("quit");
		EXPECT_EQ(Server.Wait(), 0);
	}
	std::filesystem::remove_all(Folder);
}
