/*
 * Starts real servers on one shared folder, one after the other or side by side, and judges them
 * by their output, their exit codes and the files they leave. A typical test waits for Ready,
 * types console commands, waits for the line that confirms them, ends the server and looks at what
 * the next one picks up. WaitFor moves forward through the output, so a row of waits also checks
 * the order of the lines. GetOutput().find searches all that has been read so far, which suits
 * lines that must be absent or may come earlier. SIGKILL stands for an end at which the server can
 * save nothing.
 */
#include "Misc/DateTime.h"
#include "SavesOfServers.h"
#include "SeedOf.h"

#include <chrono>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

// Saves of the real server: on request, at its end, and when it has none.

TEST_F(FSavesOfServers, AStoppedServerGoesOnWhereItWas)
{
	{
		// The inner scope makes sure that the first server is gone before the next one starts,
		// since a folder in use is treated differently.
		FServerProcess Server(With({ "-SaveOnStop" }));
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type("TriggerWorldSave ByHand");
		EXPECT_TRUE(Server.WaitFor("SaveGames/server/ByHand.sav")) << Server.GetOutput();
		// A name with a slash would lead into another folder. It is refused, and the server has to
		// go on working, as the following lines show.
		Server.Type("TriggerWorldSave a/b");
		EXPECT_TRUE(Server.WaitFor("invalid filename")) << Server.GetOutput();
		Server.Type("TriggerWorldSave Last\nquit"); // it ends with a save under way, and another one to do
		// The exit code may only come when both writes are done: Last.sav, asked for just before
		// the quit, and the _continue save of the stop.
		EXPECT_EQ(Server.Wait(), 0);
		EXPECT_TRUE(std::filesystem::exists(Folder + "/SaveGames/server/Last.sav"));
		EXPECT_NE(Server.GetOutput().find("_continue.sav"), std::string::npos) << Server.GetOutput();
	}
	FServerProcess Server(With());
	EXPECT_TRUE(Server.WaitFor("Going on with the save 'SERVER-SESSION")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0);
	// The program has ended and all its output is read, so this search covers the whole run.
	EXPECT_EQ(Server.GetOutput().find("cannot be loaded"), std::string::npos);
}

// The first server keeps running while the second starts in its folder. The second has to notice
// that and open its map without the first one's session. After the first is killed, a third start
// has to find 'Mine' again, whatever the second has left there.
TEST_F(FSavesOfServers, ASecondServerLeavesTheFirstItsSession)
{
	FServerProcess First(With());
	ASSERT_TRUE(First.WaitFor(Ready)) << First.GetOutput();
	First.Type("TriggerWorldSave Mine");
	ASSERT_TRUE(First.WaitFor("Mine.sav")) << First.GetOutput();
	{
		FServerProcess Second(With());
		EXPECT_TRUE(Second.WaitFor(Ready)) << Second.GetOutput();
		EXPECT_NE(Second.GetOutput().find("Another server plays"), std::string::npos) << Second.GetOutput();
		EXPECT_EQ(Second.GetOutput().find("Going on with"), std::string::npos) << Second.GetOutput();
	}
	// A process cannot catch SIGKILL, so 'Mine' stays the last save of this server. Wait makes
	// sure that it is gone before the next start, which would otherwise meet a server that still
	// runs.
	First.Send(SIGKILL);
	First.Wait();
	FServerProcess Next(With());
	EXPECT_TRUE(Next.WaitFor("Going on with the save 'Mine'")) << Next.GetOutput();
}

// The first server renames its session to Harbor while it saves. A second one that loads this save
// has to play under a name of its own, or its saves would count as later ones of Harbor.
TEST_F(FSavesOfServers, AServerThatLooksAtASessionLeavesItTheNameThatItWasGivenMeanwhile)
{
	FServerProcess First(With());
	ASSERT_TRUE(First.WaitFor(Ready)) << First.GetOutput();
	First.Type("SaveWithNewSessionName Mine Harbor");
	ASSERT_TRUE(First.WaitFor("Mine.sav")) << First.GetOutput();
	FServerProcess Second(With({ "Start?loadgame=Mine" }));
	EXPECT_TRUE(Second.WaitFor("The session 'SERVER-SESSION")) << "The first one's next start would go on with this copy:\n" << Second.GetOutput();
}

/** Changes the date inside a save, as if the clock had been half a year ahead when it was written. */
static void PostponeSave(const std::string& Path)
{
	std::string Bytes = FProgramProcess::ReadFile(Path);
	// The layout of the save is not parsed. Any eight bytes that read as a time within an hour of
	// now are taken for the date, so the save must be fresh. The window is two hours, or
	// 72,000,000,000 ticks of 100 ns, which other bytes hardly ever hit among all 64-bit values.
	const int64 Now = FDateTime::UtcNow().GetTicks();
	// The sum stands on the left because Bytes.size() - 8 would wrap around for a file of less
	// than eight bytes. The search goes byte by byte, as the date need not be aligned.
	for (size_t At = 0; At + sizeof(int64) <= Bytes.size(); ++At)
	{
		int64 Ticks;
		// Copying is the defined way to read a number at an address that may not be aligned for
		// it.
		std::memcpy(&Ticks, &Bytes[At], sizeof(Ticks));
		if (Ticks > Now - ETimespan::TicksPerHour && Ticks < Now + ETimespan::TicksPerHour)
		{
			Ticks += 180 * ETimespan::TicksPerDay;
			std::memcpy(&Bytes[At], &Ticks, sizeof(Ticks));
			// The length is unchanged, so all that follows the date keeps its place. The temporary
			// stream closes at the end of the statement, and the next server reads a complete
			// file.
			std::ofstream(Path, std::ios::binary) << Bytes;
			return;
		}
	}
	// Without this the caller would go on with an unchanged date and fail later for a reason that
	// is hard to see.
	ADD_FAILURE() << Path << " has no date";
}

TEST_F(FSavesOfServers, AStartTellsThatItsSaveComesFromTheFuture)
{
	// The order matters: by the real dates Harbor is the newer session, so only the changed date
	// can bring Late to the front.
	for (const char* Session : { "Late", "Harbor" })
	{
		FServerProcess Server(With({ std::string("Start?skiponboarding?sessionName=") + Session }));
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type("quit");
		ASSERT_EQ(Server.Wait(), 0);
	}
	PostponeSave(GetSavePath("Late_continue"));
	// The first round finds Late with its date ahead and expects the warning. Its save is then
	// removed, so the second round has to take Harbor and say nothing of Late.
	for (const bool bIsFuture : { true, false })
	{
		FServerProcess Server(With());
		ASSERT_TRUE(Server.WaitFor(bIsFuture ? "save 'Late_continue'" : "save 'Harbor_continue'")) << Server.GetOutput();
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		EXPECT_EQ(Server.GetOutput().find("move the saves of 'Late'") != std::string::npos, bIsFuture) << Server.GetOutput();
		// In the second round the file is already gone. That is no error here: remove then just
		// returns false.
		std::filesystem::remove(GetSavePath("Late_continue"));
	}
}

// The configuration names the session for each server of the folder, but only one can play it at a
// time. Guests that come while the first one runs must mention that setting, and must not draw the
// next start away from the first one's save.
TEST_F(FSavesOfServers, AServerWithANamedSessionGoesOnWithItAfterAnotherOneHasPlayedHere)
{
	NameSession();
	FServerProcess First(With());
	ASSERT_TRUE(First.WaitFor(Ready)) << First.GetOutput();
	First.Type("TriggerWorldSave Mine");
	ASSERT_TRUE(First.WaitFor("Mine.sav")) << First.GetOutput();
	// The first item spells out its type, from which the compiler deduces that of the list; the
	// others can then be plain braces.
	for (const std::vector<std::string>& Arguments : { std::vector<std::string>(), { "Start" }, { "Start?loadgame=Mine" } })
	{
		FServerProcess Second(With(Arguments));
		ASSERT_TRUE(Second.WaitFor(Ready)) << Second.GetOutput();
		EXPECT_NE(Second.GetOutput().find("mSessionName"), std::string::npos) << Second.GetOutput();
		// A guest ends in the regular way, so anything that it saves on stopping is newer than
		// 'Mine'. The last start must therefore not simply take the newest file.
		Second.Type("quit");
		EXPECT_EQ(Second.Wait(), 0) << Second.GetOutput();
	}
	First.Send(SIGKILL);
	First.Wait();
	FServerProcess Next(With());
	EXPECT_TRUE(Next.WaitFor("Going on with the save 'Mine'")) << Next.GetOutput();
}

// Travelling without a name begins a new world in the session that the configuration names, so an
// old and a new world share one name. Later starts have to follow the new one, even before it has
// been saved by hand.
TEST_F(FSavesOfServers, AServerWithANamedSessionGoesOnWithTheNewWorldThatHasBegunInIt)
{
	NameSession();
	for (const char* Save : { "First", "Second" })
	{
		// The second round starts in the folder as the first has left it. The save 'Second' then
		// has to win against 'First' and against the older worlds.
		FServerProcess Server(With());
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type("servertravel Start?startloc=Meadow");
		ASSERT_TRUE(Server.WaitFor("is opened as a new world")) << Server.GetOutput();
		{
			FServerProcess Other(With());
			EXPECT_TRUE(Other.WaitFor("is opened as a new world")) << "It goes on with the old world, which has the same name:\n" << Other.GetOutput();
			Other.Type("quit");
			EXPECT_EQ(Other.Wait(), 0);
		}
		Server.Type(std::string("TriggerWorldSave ") + Save);
		ASSERT_TRUE(Server.WaitFor(std::string(Save) + ".sav")) << Server.GetOutput();
		// The session is called 'Harbor #2', but its save is asked for as 'Harbor 2_left': in a
		// URL a # would begin the fragment.
		FServerProcess Guest(With({ "Start?loadgame=Harbor 2_left" }));
		EXPECT_TRUE(Guest.WaitFor("The session 'SERVER-SESSION")) << "Two servers play sessions of one name:\n" << Guest.GetOutput();
		Server.Send(SIGKILL);
		Server.Wait();
		FServerProcess Next(With());
		EXPECT_TRUE(Next.WaitFor(std::string("Going on with the save '") + Save + "'")) << Next.GetOutput();
	}
}

// The way leads from the old world to a new one, to a trial and back to the old one, at which
// another server has looked in between. The save 'Old' is made after the return, so finding it
// shows that the session has come back with the server.
TEST_F(FSavesOfServers, AServerWithANamedSessionStaysInItsOldWorldAtWhichAnotherOneHasLooked)
{
	NameSession();
	FServerProcess Server(With());
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("servertravel Start?startloc=Meadow");
	ASSERT_TRUE(Server.WaitFor("is opened as a new world")) << Server.GetOutput();
	FServerProcess Other(With({ "Start?loadgame=Harbor 2_left" }));
	ASSERT_TRUE(Other.WaitFor(Ready)) << Other.GetOutput();
	Server.Type("servertravel Start?sessionName=Trial");
	ASSERT_TRUE(Server.WaitFor("The session 'Trial' is opened")) << Server.GetOutput();
	Server.Type("servertravel Start?loadgame=Harbor 2_left");
	ASSERT_TRUE(Server.WaitFor("is opened from its save")) << Server.GetOutput();
	Server.Type("TriggerWorldSave Old");
	ASSERT_TRUE(Server.WaitFor("Old.sav")) << Server.GetOutput();
	Server.Send(SIGKILL);
	Server.Wait();
	FServerProcess Next(With());
	EXPECT_TRUE(Next.WaitFor("Going on with the save 'Old'")) << Next.GetOutput();
}

// A session name in the address is a trial beside the configured session. Neither the trial nor
// the world after it may become what the next plain start goes on with, though both were played
// later.
TEST_F(FSavesOfServers, AWorldWithANameOfItsOwnIsOnlyTriedAndLeavesTheNamedSession)
{
	NameSession();
	FServerProcess Server(With());
	ASSERT_TRUE(Server.WaitFor("The session 'Harbor #2' is opened")) << Server.GetOutput();
	Server.Type("servertravel Start?sessionName=Trial");
	EXPECT_TRUE(Server.WaitFor("The session 'Trial' is opened")) << Server.GetOutput();
	Server.Type("servertravel Start?-sessionName");
	EXPECT_TRUE(Server.WaitFor("The session 'SERVER-SESSION")) << "A world that follows a trial is one, too:\n" << Server.GetOutput();
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0);
	FServerProcess Next(With());
	EXPECT_TRUE(Next.WaitFor("The session 'Harbor #2' is opened from its save")) << Next.GetOutput();
}

// A map can name a bundled save with which its sessions begin. The test makes such a save, enters
// it in a copy of the map and starts several sessions from it, each of which must write a file of
// its own.
TEST_F(FSavesOfServers, EachSessionThatBeginsWithTheSaveOfItsMapKeepsItsOwnSaves)
{
	const std::string Project = FServerProcess::CopyProject();
	const std::vector<std::string> Arguments = With({ "/Game/Maps/Start", "-SaveOnStop", "-project=" + Project });
	const auto Play = [&Arguments](const std::string& Command)
	{
		FServerProcess Server(Arguments);
		// EXPECT is used since ASSERT returns without a value, which a function that returns a
		// string does not allow.
		EXPECT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type(Command + "\nquit");
		EXPECT_EQ(Server.Wait(), 0);
		return Server.GetOutput();
	};
	Play("TriggerBundledWorldSave Begin");
	ASSERT_TRUE(std::filesystem::exists(Project + "/BundledSaves/Begin.sav"));
	// The bundled save lies in the project and stays. Without the server's own saves the count
	// below starts at zero.
	std::filesystem::remove_all(Folder + "/SaveGames");

	std::ifstream Old(Project + "/Content/Maps/Start.txt");
	std::string Map((std::istreambuf_iterator<char>(Old)), {});
	const size_t World = Map.find("[World");
	ASSERT_NE(World, std::string::npos);
	// The setting goes directly behind the line of [World, and so into that section: "[World X]\n"
	// becomes "[World X]\nmDefaultLoadSave=Begin\n".
	Map.insert(Map.find('\n', World) + 1, "mDefaultLoadSave=Begin\n");
	std::ofstream(Project + "/Content/Maps/Start.txt") << Map;

	for (const int NumSaves : { 1, 2, 3 })
	{
		const std::string Output = Play("");
		// Each run ends with a save, so the folder holds one file more each time. A lower number
		// would mean that a session has written over an earlier one. The empty braces are the end
		// iterator.
		EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Folder + "/SaveGames/server"), {}), NumSaves) << Output;
	}
	NameSession();
	FServerProcess Named(With({ "-project=" + Project }));
	EXPECT_TRUE(Named.WaitFor("The session 'Harbor #2' is opened")) << "The next start would begin anew:\n" << Named.GetOutput();
	std::filesystem::remove_all(Project);
}

TEST_F(FSavesOfServers, ASaveWhoseMapIsGoneIsToldBrieflyAndKept)
{
	const std::string Project = FServerProcess::CopyProject();
	const std::string Map = Project + "/Content/Maps/Orchard.txt";
	// This map exists only for this test: world settings and one actor. The save of the first
	// server depends on it, and it can be deleted without harm to the usual maps.
	std::ofstream(Map) << "[World /Script/Tessellaris.KRWorldSettings]\n[Actor Ground Class=/Script/Landscape.Landscape]\n";
	FServerProcess First(With({ "Orchard?sessionName=Mine?skiponboarding", "-SaveOnStop", "-project=" + Project }));
	ASSERT_TRUE(First.WaitFor("Orchard is open")) << First.GetOutput();
	First.Type("quit");
	EXPECT_EQ(First.Wait(), 0);
	// The whole content is kept for the comparison at the end. The second server saves on stopping
	// as well, and must not do so over this file.
	const std::string Saved = FProgramProcess::ReadFile(GetSavePath("Mine_continue"));

	std::filesystem::remove(Map);
	FServerProcess Next(With({ "-SaveOnStop", "-project=" + Project }));
	ASSERT_TRUE(Next.WaitFor(Ready)) << Next.GetOutput();
	Next.Type("quit");
	EXPECT_EQ(Next.Wait(), 0);
	EXPECT_NE(Next.GetOutput().find("Start lacks a level of the save"), std::string::npos) << Next.GetOutput();
	EXPECT_NE(Next.GetOutput().find("saved objects are missing"), std::string::npos) << Next.GetOutput();
	// These lines would come once for each saved object. A summary has to do, as a large save
	// would flood the terminal.
	for (const char* Listing : { "Failed to load item", "Unknown Objects" })
	{
		EXPECT_EQ(Next.GetOutput().find(Listing), std::string::npos) << "a line for each object:\n" << Next.GetOutput();
	}
	EXPECT_EQ(FProgramProcess::ReadFile(GetSavePath("Mine_continue")), Saved);
	std::filesystem::remove_all(Project);
}

// Kills the server at a random moment while it writes the same file again and again. The next
// round must be able to load that file, whichever step of the writing was cut short.
TEST_F(FSavesOfServers, AKilledServerLeavesAWholeSave)
{
	std::mt19937 Random(SeedOf(1));
	bool bHasSave = false;
	for (int Round = 0; Round < 12; ++Round)
	{
		SCOPED_TRACE(Round);
		FServerProcess Server(With());
		if (bHasSave)
		{
			ASSERT_TRUE(Server.WaitFor("Going on with the save 'Same'")) << Server.GetOutput();
		}
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		ASSERT_EQ(Server.GetOutput().find("cannot be loaded"), std::string::npos) << Server.GetOutput();
		// The first of these saves is awaited below; the rest keep the server writing when the
		// signal comes.
		for (int Index = 0; Index < 100; ++Index)
		{
			Server.Type("TriggerWorldSave Same");
		}
		// One finished save is needed before the kill, or the next round would have nothing to go
		// on with.
		ASSERT_TRUE(Server.WaitFor("Same.sav")) << Server.GetOutput();
		bHasSave = true;
		// The pause lasts from 0 to 29,999 microseconds, so the rounds hit different moments of a
		// write.
		std::this_thread::sleep_for(std::chrono::microseconds(Random() % 30000));
		Server.Send(SIGKILL);
		EXPECT_EQ(Server.Wait(), -SIGKILL);
	}
}

TEST_F(FSavesOfServers, ADamagedSaveIsNamedAndAnOlderOneIsTaken)
{
	{
		FServerProcess Server(With());
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		// The order of the commands makes the order of the dates. The last name is the one to wait
		// for, as the saves are made in turn.
		Server.Type("TriggerWorldSave Oldest\nTriggerWorldSave Middle\nTriggerWorldSave Swollen\nTriggerWorldSave Newest");
		ASSERT_TRUE(Server.WaitFor("Newest.sav")) << Server.GetOutput();
		Server.Send(SIGKILL);
		Server.Wait();
	}
	const auto Cut = [this](const std::string& Name, bool bKeepsHeader)
	{
		const std::string Path = Folder + "/SaveGames/server/" + Name + ".sav";
		// With the header kept, only the last 20 bytes are lost, and the damage shows when the
		// save is loaded. Six bytes are too few even to list it.
		std::filesystem::resize_file(Path, bKeepsHeader ? std::filesystem::file_size(Path) - 20 : 6);
	};
	Cut("Newest", false);
	// This is 1 TiB, nearly all of it a hole that takes no room on file systems with sparse files.
	// The server has to refuse it by its size before it tries to hold it in memory.
	std::filesystem::resize_file(GetSavePath("Swollen"), 1ull << 40);
	std::ofstream(GetSavePath("Swollen") + ".new"); // An interrupted write has left it.
	Cut("Middle", true);
	{
		FServerProcess Server(With());
		// The lines are awaited from the newest save to the oldest, as the server turns down one
		// after the other until it finds a whole one.
		for (const char* Line :
			{ "Newest.sav cannot be read", "Swollen.sav is too large", "The save 'Middle' cannot be loaded", "Going on with the save 'Oldest'", Ready })
		{
			EXPECT_TRUE(Server.WaitFor(Line)) << Line << " is missing in\n" << Server.GetOutput();
		}
		EXPECT_EQ(Server.GetOutput().find(" new "), std::string::npos) << "no new session or world is announced in\n" << Server.GetOutput();
		// A regular end would add a good save, and the last start below could then succeed.
		Server.Send(SIGKILL);
		Server.Wait();
	}
	// Now no save is whole. The server has to end instead of starting a new world, whose save
	// would be newer than all those that might still be repaired.
	Cut("Oldest", true);
	FServerProcess Server(With());
	EXPECT_EQ(Server.Wait(), 1);
	EXPECT_NE(Server.GetOutput().find("To begin a new session on purpose"), std::string::npos) << Server.GetOutput();
	EXPECT_EQ(Server.GetOutput().find("The world is saved"), std::string::npos) << Server.GetOutput();
}

// A damaged save gets a mark beside it, and while the mark is there the file is not written over,
// even on request. Loading a good copy under the same name lifts that protection.
TEST_F(FSavesOfServers, ADamagedSaveIsKeptUntilAGoodCopyOfItHasLoaded)
{
	const std::string Save = Folder + "/SaveGames/server/Harbor_continue.sav";
	const std::string Mark = Save + ".damaged";
	const auto Play = [this](std::vector<std::string> Arguments, const std::string& Command)
	{
		FServerProcess Server(With(std::move(Arguments)));
		EXPECT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type(Command + "\nquit");
		EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
		return Server.GetOutput();
	};
	Play({ "Start?sessionName=Harbor?skiponboarding" }, "TriggerWorldSave Older");
	// The copy lies outside the folder of saves, so no server takes it for one.
	std::filesystem::copy_file(Save, Folder + "/Good");
	std::filesystem::resize_file(Save, std::filesystem::file_size(Save) - 20);
	const uintmax_t DamagedSize = std::filesystem::file_size(Save);

	// The server goes on with the older save, and later sessions leave the damaged one alone too.
	EXPECT_NE(Play({}, "").find("Harbor_continue-2.sav"), std::string::npos);
	// This names the damaged file itself. The answer has to tell which mark to delete, and the
	// file must keep its size.
	const std::string Output = Play({}, "TriggerWorldSave Harbor_continue");
	EXPECT_NE(Output.find("delete " + Mark), std::string::npos) << Output;
	EXPECT_EQ(std::filesystem::file_size(Save), DamagedSize);
	EXPECT_TRUE(std::filesystem::exists(Mark));

	std::filesystem::copy_file(Folder + "/Good", Save, std::filesystem::copy_options::overwrite_existing);
	// The copy is whole, so its session may save under the plain name again at the stop, and the
	// mark goes.
	EXPECT_NE(Play({ "Start?loadgame=Harbor_continue" }, "").find("The world is saved in " + Save), std::string::npos);
	EXPECT_FALSE(std::filesystem::exists(Mark));
}

TEST_F(FSavesOfServers, AnOlderServerDoesNotGoOnBehindASaveOfANewerOne)
{
	const auto Play = [this](std::vector<std::string> Arguments, int ExpectedStatus)
	{
		FServerProcess Server(With(std::move(Arguments)));
		// A server that refuses to start ends by itself, so there is nothing to wait for or to
		// type.
		if (ExpectedStatus == 0)
		{
			EXPECT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
			Server.Type("quit");
		}
		EXPECT_EQ(Server.Wait(), ExpectedStatus) << Server.GetOutput();
		return Server.GetOutput();
	};
	{
		FServerProcess Server(With({ "Start?sessionName=Harbor?skiponboarding" }));
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type("TriggerWorldSave Older\nquit");
		ASSERT_EQ(Server.Wait(), 0);
	}
	const std::string Newest = GetSavePath("Harbor_continue");
	std::filesystem::copy_file(Newest, Folder + "/Original");
	for (const int VersionOffset : { 0, 4 }) // Of the header and of the body.
	{
		SCOPED_TRACE(VersionOffset);
		{
			// Opened for reading and writing, the file keeps its content and only one byte is
			// replaced. The scope closes it before a server reads it.
			std::fstream File(Newest, std::ios::in | std::ios::out | std::ios::binary);
			File.seekp(VersionOffset);
			File.put(100);
		}
		const std::string Output = Play({}, 1);
		EXPECT_NE(Output.find("The save 'Harbor_continue' comes from a newer version of the game: start that version"), std::string::npos) << Output;
		// The two files are Older and Harbor_continue. A third would be a new save or a mark, and
		// neither may come from a start that is refused.
		EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Folder + "/SaveGames/server"), {}), 2) << "Nothing is saved or marked.";
		std::filesystem::copy_file(Folder + "/Original", Newest, std::filesystem::copy_options::overwrite_existing);
	}

	// Who wants to go back says so once.
	{
		std::fstream File(Newest, std::ios::in | std::ios::out | std::ios::binary);
		// Without a seek the byte goes to the start of the file, which is offset 0 of the loop
		// above.
		File.put(100);
	}
	// Harbor_continue belongs to the newer version and stays as it is, so the stop writes
	// Harbor_continue-2. The plain start after it takes that one and is no longer refused.
	EXPECT_NE(Play({ "Start?loadgame=Older" }, 0).find("Harbor_continue-2.sav"), std::string::npos);
	EXPECT_NE(Play({}, 0).find("Going on with the save 'Harbor_continue-2'"), std::string::npos);
}

// An unfinished write and a backup can be the last good copy of a save. They may go only if the
// save beside them is whole, so 'Cut' has to keep both and 'Whole' neither.
TEST_F(FSavesOfServers, AStartRemovesTheLeftoversOfWholeSavesOnly)
{
	{
		FServerProcess Server(With());
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		Server.Type("TriggerWorldSave Whole\nTriggerWorldSave Cut\nquit");
		ASSERT_EQ(Server.Wait(), 0);
	}
	const std::string Saves = Folder + "/SaveGames/server/";
	for (const std::string Name : { "Whole", "Cut" })
	{
		std::filesystem::copy_file(Saves + Name + ".sav", Saves + Name + ".sav.new");
		std::filesystem::copy_file(Saves + Name + ".sav", Saves + Name + "_BACK002.sav");
	}
	std::filesystem::resize_file(Saves + "Cut.sav", std::filesystem::file_size(Saves + "Cut.sav") - 20);

	FServerProcess Server(With()); // It goes on with the save that the stop wrote.
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	for (const char* Suffix : { ".sav.new", "_BACK002.sav" })
	{
		EXPECT_FALSE(std::filesystem::exists(Saves + "Whole" + Suffix)) << Suffix;
		EXPECT_TRUE(std::filesystem::exists(Saves + "Cut" + Suffix)) << Suffix;
	}
}

TEST_F(FSavesOfServers, ASaveFolderThatCannotBeUsedEndsTheServerWithTheReason)
{
	const std::string Saves = Folder + "/SaveGames/server";
	{
		FServerProcess Server(With());
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		// The folder is replaced while the server runs. A file in its place fails each write below
		// it, even for an administrator, whom missing rights would not stop.
		std::filesystem::remove_all(Saves);
		std::filesystem::create_directories(Folder + "/SaveGames");
		std::ofstream(Saves) << "a file where the folder should be";
		Server.Send(SIGTERM);
		// A regular end whose save fails gives 4, while the start below, which finds no usable
		// folder, gives 1.
		EXPECT_EQ(Server.Wait(), 4) << Server.GetOutput();
		const size_t Reason = Server.GetOutput().find("Not a directory");
		EXPECT_NE(Reason, std::string::npos) << Server.GetOutput();
		EXPECT_EQ(Server.GetOutput().find("Not a directory", Reason + 1), std::string::npos) << "said twice:\n" << Server.GetOutput();
		EXPECT_EQ(Server.GetOutput().find("save failed"), std::string::npos) << "said twice:\n" << Server.GetOutput();
	}
	FServerProcess Server(With());
	EXPECT_EQ(Server.Wait(), 1) << Server.GetOutput();
}

TEST_F(FSavesOfServers, AStartTellsThatTheSaveFolderTakesNoFiles)
{
	std::filesystem::create_directories(Folder + "/SaveGames");
	// /proc/self is a folder that can be listed but takes no new files, whoever asks. So the start
	// succeeds with a warning, and the save at the end fails.
	std::filesystem::create_directory_symlink("/proc/self", Folder + "/SaveGames/server");
	FServerProcess Server(With());
	EXPECT_TRUE(Server.WaitFor("What is played will be lost")) << Server.GetOutput();
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 4);
}

TEST_F(FSavesOfServers, TheTerminalTellsWhetherAWorldIsNewOrComesFromASave)
{
	{
		FServerProcess First(With());
		ASSERT_TRUE(First.WaitFor("as a new world")) << First.GetOutput();
		First.Type("quit");
		ASSERT_EQ(First.Wait(), 0);
	}
	FServerProcess Server(With());
	ASSERT_TRUE(Server.WaitFor("from its save")) << Server.GetOutput();
	// Travelling to a map by its name begins it anew, even from a world that came out of a save.
	Server.Type("servertravel /Game/Maps/Start");
	EXPECT_TRUE(Server.WaitFor("as a new world")) << Server.GetOutput();
}

// Listing the saves fails here for another reason than a folder that does not exist yet. Taking
// that for "no saves" would begin a new world, so the server must end.
TEST_F(FSavesOfServers, ASaveFolderThatCannotBeReachedIsNotTakenForAnEmptyOne)
{
	std::ofstream(Folder + "/SaveGames") << "a file in place of the parent folder";
	FServerProcess Server(With());
	ASSERT_TRUE(Server.WaitFor("cannot be read: Not a directory")) << Server.GetOutput();
	EXPECT_EQ(Server.Wait(), 1);
}

TEST_F(FSavesOfServers, ACopyOfARunningServersFolderCanBePlayedButALinkToItCannot)
{
	FServerProcess First(With());
	// This is typed before the server is ready; the line waits in the pipe until the console is
	// read.
	First.Type("TriggerWorldSave Mine");
	ASSERT_TRUE(First.WaitFor("Mine.sav")) << First.GetOutput();
	std::filesystem::create_directories(Folder + "/Copy");
	std::filesystem::copy(Folder + "/SaveGames", Folder + "/Copy/SaveGames", std::filesystem::copy_options::recursive);
	std::filesystem::create_directories(Folder + "/Link");
	std::filesystem::create_directory_symlink(Folder + "/SaveGames", Folder + "/Link/SaveGames");

	// The copy is a folder of its own with the same saves, so its server may go on with 'Mine'.
	// The link leads to the very folder that the first one uses, and has to be recognized as such.
	for (const auto& [Name, Line] : { std::pair("/Copy", "Going on with the save 'Mine'"), std::pair("/Link", "Another server plays") })
	{
		FServerProcess Second({ "-saveddir=" + Folder + Name });
		EXPECT_TRUE(Second.WaitFor(Ready)) << Second.GetOutput();
		EXPECT_NE(Second.GetOutput().find(Line), std::string::npos) << Second.GetOutput();
	}
}
