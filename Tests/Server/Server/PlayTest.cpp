/*
 * Lets two clients play the same command file against one server, each with its own part, and
 * checks that both finish without a warning from the server. A third client then finds no part for
 * itself and has to fail.
 */
#include "ProgramProcess.h"

#include <gtest/gtest.h>

TEST(Server, LetsTwoClientsPlayTheLandingFromACommandFile)
{
	const std::string Landing = "Plays/FromNothing/1-Landing.txt";
	FServerProcess Server({ "Start?startloc=Meadow" });
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Ada(Server, "?Name=Ada", Landing);
	ASSERT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();
	// Started after Ada has joined, so the two always come in the same order.
	FClientProcess Bob(Server, "?Name=Bob", Landing);

	ASSERT_TRUE(Ada.WaitFor("> wait until objective A Place to Trade")) << Ada.GetOutput();
	ASSERT_TRUE(Ada.WaitFor("75 Tin Ore, 7 Tin Plate. Arms: 1 Mallet.")) << Ada.GetOutput();
	EXPECT_EQ(Ada.Wait(), 0) << Ada.GetOutput();
	ASSERT_TRUE(Bob.WaitFor("The player has left the game")) << Bob.GetOutput();
	EXPECT_EQ(Bob.Wait(), 0) << Bob.GetOutput();
	EXPECT_EQ(Server.GetOutput().find("Warning"), std::string::npos) << Server.GetOutput();

	// He leaves while the map is on its way to him, which the server logs as a warning.
	EXPECT_EQ(FClientProcess(Server, "?Name=Cy", Landing).Wait(), 1) << "the file has no part for him";
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0);
}
