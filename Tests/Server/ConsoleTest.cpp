/*
 * Runs the server as a process of its own, types commands at its console and checks what it
 * prints. The tests rely on WaitFor searching on from the end of its last match, so a row of waits
 * also checks the order of the output. One test restarts the server on the same folder, and
 * another lets a client join and report.
 */
#include "ProgramProcess.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

TEST(ServerConsole, HelpBeginsWithWhatAnOperatorNeedsAndCommandsAnswerOnTheTerminal)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("help");
	// Each search goes on where the last one matched, so the texts have to come in this order.
	for (const char* Text : { "TriggerWorldSave NAME", "DumpFactoryStatsToLog", "quit", "All commands", "MaterialLookup itemName" })
	{
		ASSERT_TRUE(Server.WaitFor(Text)) << Text << " is missing or out of order in\n" << Server.GetOutput();
	}
	Server.Type("help tickrate");
	EXPECT_TRUE(Server.WaitFor("  t.TickRate = "));
	Server.Type("MaterialLookup Moonshine");
	EXPECT_TRUE(Server.WaitFor("\nNo item named 'Moonshine' could be found")) << Server.GetOutput();

	Server.Type("servertravel Start");
	// The first Ready is already behind the last match, so this one belongs to the world after the
	// travel.
	ASSERT_TRUE(Server.WaitFor(Ready));
	Server.Type("DumpFactoryStatsToLog");
	EXPECT_TRUE(Server.WaitFor("\nBuildables Built: ")) << "the next world needs a controller of its own\n" << Server.GetOutput();

	Server.Type("CrashTheGame");
	EXPECT_TRUE(Server.WaitFor("Crashing the game from a console command.")) << Server.GetOutput();
	// Wait gives a negative number for a death by signal and the exit code otherwise, so either
	// form of crash passes.
	EXPECT_NE(Server.Wait(), 0);
}

TEST(ServerConsole, AHealthyStartAndRestartPrintOnlyPlainLines)
{
	const std::string Folder = FServerProcess::MakeFolder();
	// Both servers are given the same folder, so the second finds the save of the first.
	FServerProcess First({ "-saveddir=" + Folder });
	ASSERT_TRUE(First.WaitFor("Saves are written to " + Folder + "/SaveGames/server\n")) << First.GetOutput();
	ASSERT_TRUE(First.WaitFor(Ready));
	First.Type("SaveWithNewSessionName Evening Old Quarry");
	EXPECT_TRUE(First.WaitFor("The world is saved in " + Folder + "/SaveGames/server/Evening.sav")) << First.GetOutput();
	First.Type("quit");
	EXPECT_EQ(First.Wait(), 0);

	FServerProcess Second({ "-saveddir=" + Folder });
	EXPECT_TRUE(Second.WaitFor("The session 'Old Quarry' is opened from its save")) << Second.GetOutput();
	Second.Type("quit");
	EXPECT_EQ(Second.Wait(), 0);

	for (const std::string& Output : { First.GetOutput(), Second.GetOutput() })
	{
		for (const char* Noise : { "Warning", "Error", "Display", "=====", "Match State" })
		{
			EXPECT_EQ(Output.find(Noise), std::string::npos) << Output;
		}
	}
	// A process removes just the folder that it made for itself, so the shared one is removed
	// here.
	std::filesystem::remove_all(Folder);
}

TEST(ServerConsole, TheClientReportsTheSampleFactoryAtWork)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("MaterialLookup Tin Plate");
	EXPECT_TRUE(Server.WaitFor(" PRODUCED BY ")) << Server.GetOutput();

	FClientProcess Player(Server, "?Name=Ada");
	ASSERT_TRUE(Player.WaitFor("Power circuits: ")) << "it reports without being asked\n" << Player.GetOutput();

	// The factory runs in real time here, so the player looks again until the first ore is on a belt.
	const auto Sees = [&Player](const char* Text) { return Player.GetOutput().find(Text) != std::string::npos; };
	// Searches all output so far, so the texts may come from different reports.
	const auto SeesAll = [&Sees] { return Sees(" Smelter\n") && Sees(" Clay Slab\n") && Sees(" Tin Ore\n") && Sees(" working\n") && Sees(" 1 with power, "); };
	// Gives up after 100 looks with 200 ms before each, which is 20 seconds besides the time for
	// the answers.
	for (int NumLooks = 0; NumLooks < 100 && !SeesAll(); ++NumLooks)
	{
		std::this_thread::sleep_for(std::chrono::milliseconds(200));
		Player.Type("look");
		ASSERT_TRUE(Player.WaitFor("Power circuits: "));
	}
	EXPECT_TRUE(SeesAll()) << Player.GetOutput();
}
