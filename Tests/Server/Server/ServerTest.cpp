/*
 * Runs the server as its operator would, with players beside it, and checks what the terminal, the
 * log file and the exit code tell. The tests cover the console, settings, joining and leaving, the
 * daily restart, signals and starts that are refused. A server has a saved folder of its own
 * unless its test names one; a folder or project copy that must outlive a process is made first
 * and removed last. Where timing matters, a test first waits for a line that shows what the server
 * is doing, and only then acts.
 */
#include "SavesOfServers.h"

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <thread>

namespace
{
	void Pause(int Milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(Milliseconds)); }

	/** Waits until a server with a low tick rate has begun to sleep between two frames, which is when it answers its console. */
	bool WaitUntilItSleeps(FServerProcess& Server)
	{
		// The result is kept so that the question is typed in any case. At a tick rate of 0.2 a
		// frame takes five seconds, so after the answer there is ample time to send signals into
		// the sleep.
		const bool bIsReady = Server.WaitFor(Ready);
		Server.Type("t.TickRate");
		return bIsReady && Server.WaitFor("t.TickRate = ");
	}

	/** Sets the daily restart to a few seconds from now. A busy machine may miss that time, and then a later one is tried. */
	bool ScheduleRestartSoon(FServerProcess& Server)
	{
		// The lead doubles from 2 to 4, 8 and 16 seconds, which makes four tries at most.
		for (int LeadSeconds = 2; LeadSeconds <= 16; LeadSeconds *= 2)
		{
			const std::time_t Due = std::time(nullptr) + LeadSeconds;
			std::tm Local;
			localtime_r(&Due, &Local);
			// The slot counts minutes since local midnight, with the seconds as a fraction:
			// 14:30:15 gives 14 * 60 + 30 + 15 / 60.0 = 870.25. A time past midnight starts again
			// near zero.
			Server.Type("KR.ServerRestartTimeSlot " + std::to_string(Local.tm_hour * 60 + Local.tm_min + Local.tm_sec / 60.0));
			// The confirmation has to come before the time is reached, or the restart might wait
			// for the next day. It is a verbose line, so the caller must start the server with
			// -log and LogUserSetting Verbose.
			if (Server.WaitFor("(KR.ServerRestartTimeSlot) updated") && std::time(nullptr) < Due)
			{
				return true;
			}
		}
		return false;
	}

	/** Returns the options of the map's address that the sources ask for, by a literal or by a constant. */
	std::set<std::string> FindOptionsInSources()
	{
		// Matches a definition such as Key = TEXT("loadgame="); and yields Key and loadgame,
		// without the equals sign.
		const std::regex Constant(R"re((\w+) = TEXT\( ?"(\w+)=?" ?\);)re");
		// The first group is an option given as a literal, as in HasOption(TEXT("game")). The
		// second is a name, as in ParseOption(Options, Keys::Key), which yields Key.
		const std::regex Call(R"re(\b(?:Parse|Has|Get|GetInt|ReadFloat)Option\( ?(?:\w+, )?\*?(?:\w+::)?(?:TEXT\( ?"(\w+)=?"|(\w+)))re");
		// Names are resolved only after all files are read, since a constant may be defined in a
		// file that comes after its use.
		std::map<std::string, std::string> Constants;
		std::set<std::string> Options, Names;
		for (const char* Folder : { "Source", "Engine" })
		{
			// The folders are relative, so the tests have to run in the project's root. A folder
			// that is missing throws.
			for (const auto& Entry : std::filesystem::recursive_directory_iterator(Folder))
			{
				std::ifstream File(Entry.path()); // A folder has no lines.
				for (std::string Line; std::getline(File, Line);)
				{
					std::smatch Match;
					// The plain search comes first because a regular expression on each line of
					// the sources would be slow.
					if (Line.find("= TEXT(") != std::string::npos && std::regex_search(Line, Match, Constant))
					{
						Constants[Match[1]] = Match[2];
					}
					if (Line.find("Option(") != std::string::npos && std::regex_search(Line, Match, Call))
					{
						(Match[1].matched ? Options : Names).insert(Match[Match[1].matched ? 1 : 2]);
					}
				}
			}
		}
		for (const std::string& Name : Names)
		{
			if (const auto Found = Constants.find(Name); Found != Constants.end()) // Others are parameters.
			{
				Options.insert(Found->second);
			}
		}
		return Options;
	}
}

// Goes through a whole session at the console: an unknown command, good and bad values, a map that
// does not exist, a change of map and the end. Each wait begins behind the line found before, so a
// repeated answer has to be a new one.
TEST(Server, OpensItsMapAnswersTheConsoleAndEndsOnQuit)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready + std::string(", players connect at port ") + Server.GetPort())) << Server.GetOutput();

	Server.Type("nonsense 1 2 3");
	EXPECT_TRUE(Server.WaitFor("Unknown command: nonsense 1 2 3"));
	// At this rate a frame would last 10,000 seconds. The next command is still answered within
	// the half minute that WaitFor allows, so the console cannot depend on the next frame.
	Server.Type("t.TickRate 0.0001");
	EXPECT_TRUE(Server.WaitFor("t.TickRate = \"0.0001\""));
	Server.Type("t.TickRate 50");
	EXPECT_TRUE(Server.WaitFor("t.TickRate = \"50.0\"")) << "it listens between frames, however rare they are";
	Server.Type("t.TickRate fast");
	EXPECT_TRUE(Server.WaitFor("'fast' is no number"));
	Server.Type("t.TickRate");
	EXPECT_TRUE(Server.WaitFor("t.TickRate = \"50.0\"")) << "a bad value changes nothing";

	Server.Type("servertravel Nowhere");
	EXPECT_TRUE(Server.WaitFor("There is no map 'Nowhere'"));
	Server.Type("servertravel Start?sessionName=Second");
	// The first Ready has been passed already, so this one comes from the second opening of the
	// map.
	EXPECT_TRUE(Server.WaitFor(Ready));

	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
	EXPECT_NE(Server.GetLogFile().find("Console: nonsense 1 2 3"), std::string::npos) << "the file tells what was typed";
	EXPECT_NE(Server.GetLogFile().find("The server has ended"), std::string::npos);
}

// The answers fill the pipe, and a server that waited for room in it would stand still. The test
// must not call WaitFor meanwhile, as that would empty the pipe, so it follows the progress in the
// log file.
TEST(Server, PlaysOnWhileNobodyReadsItsOutput)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	for (int Count = 0; Count < 100; ++Count)
	{
		Server.Type("help *"); // Each answer is longer than what a pipe holds.
	}
	Server.Type("TheLastLine");
	const auto HasReadAll = [&] { return Server.GetLogFile().find("Console: TheLastLine") != std::string::npos; };
	// This allows 300 pauses of 100 ms, or half a minute.
	for (int Tries = 0; Tries < 300 && !HasReadAll(); ++Tries)
	{
		Pause(100);
	}
	EXPECT_TRUE(HasReadAll());
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0);
}

/** Lets the settings file of a folder name two settings. What is typed replaces them. */
static void WriteSettings(const std::string& SavedDir)
{
	std::filesystem::create_directories(SavedDir + "/Config/LinuxServer");
	std::ofstream(SavedDir + "/Config/LinuxServer/GameUserSettings.ini")
		<< "[/Script/Tessellaris.KRGameUserSettings]\n"
		   "mIntValues=((\"KR.SendGameplayData\", 1))\nmFloatValues=((\"KR.AutosaveInterval\", 120))\n";
}

/** Expects the next server of the folder to know the interval of 34 seconds that was typed. */
static void ExpectSavedInterval(const std::string& SavedDir)
{
	// This is a new process, so it can know the interval only from the file that the former server
	// wrote.
	FServerProcess Next({ "-saveddir=" + SavedDir });
	ASSERT_TRUE(Next.WaitFor(Ready)) << Next.GetOutput();
	Next.Type("KR.AutosaveInterval");
	EXPECT_TRUE(Next.WaitFor("KR.AutosaveInterval = \"34.0\"")) << Next.GetOutput();
	Next.Type("quit");
	EXPECT_EQ(Next.Wait(), 0);
}

TEST(Server, FollowsTheSettingsOfItsOperator)
{
	const std::string Folder = FServerProcess::MakeFolder();
	WriteSettings(Folder);
	FServerProcess Server({ "-saveddir=" + Folder, "-log", "-logcmds=LogUserSetting Verbose" });
	EXPECT_TRUE(Server.WaitFor("Telemetry, starting service.")) << Server.GetOutput();
	Server.Type("KR.AutosaveInterval 34");
	// The old value in this line, 120.0, stands in the settings file. So the line shows both that
	// the file was read and that the typed value replaced it.
	EXPECT_TRUE(Server.WaitFor("User setting (KR.AutosaveInterval) updated by cvar sink from 120.0 to 34.0")) << Server.GetOutput();
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0);

	ExpectSavedInterval(Folder);
	std::filesystem::remove_all(Folder);
}

TEST(Server, KeepsItsSettingsWhenAClientOfTheSameFolderEnds)
{
	// A player without a saved folder of its own, which FClientProcess does not offer. Its user
	// folder is the parent of the server's Saved, so both programs use the same settings.
	struct FPlayer : FProgramProcess
	{
		FPlayer(const FServerProcess& Server, const std::string& UserDir)
			: FProgramProcess("Client", { "127.0.0.1:" + Server.GetPort() + "?Name=Ada", "-userdir=" + UserDir }, { .bHasSavedDir = false })
		{}
	};
	const std::string Folder = FServerProcess::MakeFolder();
	const std::string SavedDir = "-saveddir=" + Folder + "/Saved";
	WriteSettings(Folder + "/Saved");
	FServerProcess Server({ SavedDir });
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FPlayer Ada(Server, Folder);
	ASSERT_TRUE(Ada.WaitFor("In /Game/Maps/Start")) << Ada.GetOutput();
	Server.Type("KR.AutosaveInterval 34");
	Server.Type("quit"); // Both lines may be read before the next frame.
	EXPECT_EQ(Server.Wait(), 0);
	// The player ends after its server. The file said 120 when it started, and writing that back
	// now would undo the 34 that was typed.
	Ada.Wait();

	ExpectSavedInterval(Folder + "/Saved");
	std::filesystem::remove_all(Folder);
}

// Each misspelled name has a correct one of its kind beside it. The server has to name the wrong
// ones, and must not complain about t.TickRate or LogSave, which are right.
TEST(Server, NamesSettingsThatHaveNoEffectAndPlayThatIsNotSaved)
{
	const std::string Folder = FServerProcess::MakeFolder();
	std::filesystem::create_directories(Folder + "/Config/LinuxServer");
	std::ofstream(Folder + "/Config/LinuxServer/Game.ini") << "[/Script/DedicatedServer.DedicatedServerSettings]\nmSaveOnStop=False\nmSesionName=Mine\n"
															  "[/Script/Engine.GameSession]\nMaxPlayer=32\n[/Script/Engine.GameSesion]\nMaxPlayers=32\n";
	std::ofstream(Folder + "/Config/LinuxServer/GameUserSettings.ini")
		<< "[/Script/Tessellaris.KRGameUserSettings]\nmFloatValue=((\"KR.AutosaveInterval\", 120))\nmIntValues=((\"KR.NetworkQuality\", high))\n";

	FServerProcess Server({ "-saveddir=" + Folder, "-dpcvars=t.ParallelTickGroupSize=many,t.TickRate=20", "-logcmds=LogSave Verbose,LogSaev Verbose" });
	EXPECT_TRUE(Server.WaitFor("has no setting 'mSesionName'")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor("has no setting 'mFloatValue'")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor("not many")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor("There is no log category 'LogSaev'")) << Server.GetOutput();
	// These lines may come before those awaited above, where WaitFor would no longer find them, so
	// all the output is searched.
	for (const char* Line : { "has no setting 'MaxPlayer'", "There are no settings [/Script/Engine.GameSesion]" })
	{
		EXPECT_NE(Server.GetOutput().find(Line), std::string::npos) << Line << " is missing in\n" << Server.GetOutput();
	}
	Server.Type("KR.NetworkQuality 9");
	EXPECT_TRUE(Server.WaitFor("There is no KR.NetworkQuality 9")) << Server.GetOutput();
	Server.Type("quit");
	// The settings file turns off the save at the stop, so the server has to say how much play is
	// lost.
	EXPECT_TRUE(Server.WaitFor("seconds of play are not saved")) << Server.GetOutput();
	EXPECT_EQ(Server.Wait(), 0);
	EXPECT_EQ(Server.GetOutput().find("t.TickRate"), std::string::npos) << Server.GetOutput();
	EXPECT_EQ(Server.GetOutput().find("'LogSave'"), std::string::npos) << Server.GetOutput();
	const size_t WrongValue = Server.GetOutput().find("found 'high'");
	EXPECT_NE(WrongValue, std::string::npos) << Server.GetOutput();
	// The search starts behind the first hit and so finds only a repetition.
	EXPECT_EQ(Server.GetOutput().find("found 'high'", WrongValue + 1), std::string::npos) << "said twice:\n" << Server.GetOutput();
	std::filesystem::remove_all(Folder);
}

TEST(Server, LetsPlayersInAndTakesThemAlong)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Player(Server, "?Name=Ada");
	EXPECT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();
	Player.Type("wait 4\ninventory");
	EXPECT_TRUE(Player.WaitFor("Arms: ")) << Player.GetOutput();
	// While the player joins, the advice about connecting may rightly appear. Only what is written
	// from here on, during the change of map, must be without it.
	const size_t LengthBefore = Player.GetOutput().size();
	Server.Type("servertravel Start");
	// The player leaves the old world and joins the new one without typing anything. The order of
	// these two waits tells the second joining from the first.
	EXPECT_TRUE(Server.WaitFor("Ada has left"));
	EXPECT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
	EXPECT_EQ(Player.Wait(), 0) << "it ends with its server";
	EXPECT_EQ(Player.GetOutput().find("Still connecting", LengthBefore), std::string::npos) << "that advice is for somebody who joins\n" << Player.GetOutput();
}

TEST_F(FSavesOfServers, ARestartOnScheduleGoesOnWithTheNamedSessionAndTakesItsPlayersAlong)
{
	NameSession();
	// With the minimum uptime at 0 a server that has just started may restart already. The verbose
	// category gives the line for which ScheduleRestartSoon waits.
	FServerProcess Server(With({ "-log", "-logcmds=LogUserSetting Verbose", "-dpcvars=KRGameMode.MinimumDedicatedServerUptimeBeforeRestart=0" }));
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Ada(Server, "?Name=Ada");
	ASSERT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();

	ASSERT_TRUE(ScheduleRestartSoon(Server)) << Server.GetOutput();
	// The restart saves first, then opens the session from that save, and then the player comes
	// back. The waits follow this order.
	EXPECT_TRUE(Server.WaitFor("_continue.sav")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor("The session 'Harbor #2' is opened from its save")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor("Ada has joined")) << Server.GetOutput();
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
	EXPECT_EQ(Ada.Wait(), 0);
}

// A daily restart into content that has changed under the running server could fail with nobody
// there to see it. So it has to be left out with a reason, while a change of map that somebody
// types goes ahead after the same warning.
TEST(Server, LeavesOutTheRestartAfterAnUpdateOfTheContent)
{
	const std::string Project = FServerProcess::CopyProject();
	FServerProcess Server(
		{ "-project=" + Project, "-log", "-logcmds=LogUserSetting Verbose", "-dpcvars=KRGameMode.MinimumDedicatedServerUptimeBeforeRestart=0" });
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	// Renaming acts like an update: a file that was there at the start is gone, and an unknown one
	// has come.
	std::filesystem::rename(Project + "/Content/Machines/Build_Smelter.txt", Project + "/Content/Machines/Build_Oven.txt");
	// The second round shows that the schedule still works after a restart was left out, and that
	// the reason is told again.
	for (int Day = 0; Day < 2; ++Day)
	{
		ASSERT_TRUE(ScheduleRestartSoon(Server)) << Server.GetOutput();
		EXPECT_TRUE(Server.WaitFor("Build_Smelter.txt has changed or gone")) << Server.GetOutput();
		EXPECT_TRUE(Server.WaitFor("The daily restart is left out")) << Server.GetOutput();
	}

	Server.Type("servertravel Start");
	EXPECT_TRUE(Server.WaitFor("Build_Smelter.txt has changed or gone")) << Server.GetOutput();
	EXPECT_TRUE(Server.WaitFor(Ready)) << "who types it knows what he does\n" << Server.GetOutput();
	std::filesystem::remove_all(Project);
}

TEST(Server, HearsWhatItsPlayersType)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Ada(Server, "?Name=Ada"), Bob(Server, "?Name=Bob");
	ASSERT_TRUE(Ada.WaitFor("In /Game/Maps/Start")) << Ada.GetOutput();
	ASSERT_TRUE(Bob.WaitFor("In /Game/Maps/Start")) << Bob.GetOutput();

	// The new name has to reach the server before the player leaves, though quit follows at once.
	// Otherwise it would report that Ada has left.
	Ada.Type("SetName Eve");
	Ada.Type("quit");
	EXPECT_EQ(Ada.Wait(), 0);
	EXPECT_TRUE(Server.WaitFor("Eve has left")) << Server.GetOutput();

	FClientProcess Again(Server, "?Name=Ada");
	EXPECT_TRUE(Again.WaitFor("In /Game/Maps/Start"));
	// A signal has to end a player as properly as quit does: exit code 0, and the server learns of
	// it.
	Bob.Send(SIGTERM);
	EXPECT_EQ(Bob.Wait(), 0);
	EXPECT_TRUE(Server.WaitFor("Bob has left")) << Server.GetOutput();
}

TEST(Server, HearsASignalWhileSlowCommandsWait)
{
	FServerProcess Server;
	ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	std::string Flood; // Small enough to reach the server in one piece.
	// Each line has 19 bytes, so 190 of them make 3,610, and the last command with its line end
	// adds 22. That is 3,632, below the 4,096 bytes that Linux writes to a pipe in one piece.
	for (int Index = 0; Index < 190; ++Index)
	{
		Flood += "TriggerWorldSave A\n";
	}
	Server.Type(Flood + "TriggerWorldSave Last");
	// The first save shows that the server has begun with the commands while most of them still
	// wait. The signal must go ahead of those, so the last one is never carried out.
	ASSERT_TRUE(Server.WaitFor("A.sav")) << Server.GetOutput();
	Server.Send(SIGTERM);
	EXPECT_EQ(Server.Wait(), 0);
	EXPECT_EQ(Server.GetOutput().find("Last.sav"), std::string::npos);
}

TEST(Server, EndsCleanlyOnTheFirstSignalAndAtOnceOnTheSecond)
{
	for (const int Signal : { SIGINT, SIGTERM })
	{
		FServerProcess Server;
		ASSERT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
		// The end of the input must not count as a wish to quit. The pause gives the server time
		// to notice it before the signal comes.
		Server.CloseInput();
		Pause(200); // it runs on without a console
		Server.Send(Signal);
		EXPECT_TRUE(Server.WaitFor("The server has ended")) << Server.GetOutput();
		EXPECT_EQ(Server.Wait(), 0);
	}

	FServerProcess Starting;
	// This line comes early in the start, so the signal arrives before a map is open.
	ASSERT_TRUE(Starting.WaitFor("The log is written to")) << Starting.GetOutput();
	Starting.Send(SIGTERM);
	EXPECT_EQ(Starting.Wait(), 0) << "It has no world yet.\n" << Starting.GetOutput();

	FServerProcess Busy({ "-tickrate=0.2" });
	ASSERT_TRUE(WaitUntilItSleeps(Busy)) << Busy.GetOutput();
	Busy.Send(SIGTERM);
	// The first signal asks for a regular end, but the server still sleeps in its frame of five
	// seconds. Another signal 600 ms later ends it at once, and the exit code is then minus that
	// signal.
	Pause(600);
	Busy.Send(SIGINT);
	EXPECT_EQ(Busy.Wait(), -SIGINT) << Busy.GetOutput();
}

// A signal may arrive twice within milliseconds when a terminal and a parent process both pass it
// on, and a closing terminal adds SIGHUP. None of this may be taken for an impatient second
// signal, which would cost the save.
TEST(Server, SavesWhenItsSignalIsSentTwiceAndWhenAClosedTerminalFollows)
{
	FServerProcess Server({ "-tickrate=0.2" });
	ASSERT_TRUE(WaitUntilItSleeps(Server)) << Server.GetOutput();
	Server.Send(SIGTERM);
	Pause(5);
	Server.Send(SIGTERM);
	Pause(600);
	Server.Send(SIGHUP);
	EXPECT_EQ(Server.Wait(), 0) << Server.GetOutput();
	// This works after the end too, since WaitFor goes on through output that Wait has already
	// read.
	EXPECT_TRUE(Server.WaitFor("The world is saved in")) << Server.GetOutput();
}

TEST(Server, TellsInOneLineWhyItDoesNotStart)
{
	const std::string Project = FServerProcess::CopyProject();
	// Two maps that cannot be opened: one begins with an object where the world should stand, the
	// other has an actor of a class that does not exist.
	std::ofstream(Project + "/Content/Maps/NoMap.txt") << "[Object Curve Class=/Script/Engine.CurveFloat]\n";
	std::ofstream(Project + "/Content/Maps/Broken.txt") << "[World /Script/Engine.WorldSettings]\n\n[Actor Thing_1 Class=/Script/Engine.NoSuchClass]\n";

	// The game would read this file only when a player needs it.
	const std::string Unread = FServerProcess::CopyProject();
	// The value is none of its enumeration and stands in the second line of the file, which is why
	// the message expected below says Desc_Slag.txt(2).
	std::ofstream(Unread + "/Content/Items/Desc_Slag.txt") << "[Class /Script/Tessellaris.KRItemDescriptor]\nmStackSize=SS_ENORMOUS\n";

	// In these cases 2 goes with arguments that cannot be used as written, 1 with a map, game mode
	// or folder that cannot be opened, and 3 with errors inside the content. A shell does not
	// expand the ~ in -saveddir=~/server2, so it arrives as typed and the answer suggests $HOME.
	const struct
	{
		std::vector<std::string> Arguments;
		int ExitCode;
		const char* Line;
	} Cases[] = {
		{ { "-NoSuchSwitch" }, 2, "unknown switch '-NoSuchSwitch'" },
		{ { "-port=many" }, 2, "'many' is no number for -port" },
		{ { "-port=0.5" }, 2, "there is no port 0.5" },
		{ { "-tickrate" }, 2, "'-tickrate' needs a value" },
		{ { "One", "Two" }, 2, "'Two' stands behind 'One'" },
		{ { "-tickrate=20", "-TickRate=30" }, 2, "'-TickRate' is given twice" },
		{ { "-dpcvars=t.TickRate" }, 2, "'t.TickRate' is no NAME=VALUE" },
		{ { "-logcmds=LogSave Verbos" }, 2, "'LogSave Verbos' is no CATEGORY LEVEL" },
		{ { "Start?loadgmae=Harbor" }, 2, "unknown option '?loadgmae=Harbor'" },
		{ { "Start?sessionName=The \"big\" harbor" }, 2, "'Start?sessionName=The \"big\" harbor' has a quote inside" },
		{ { "-customconfig=Nothing" }, 2, "there is no folder Config/Custom/Nothing" },
		{ { "-saveddir=~/server2" }, 2, "write -saveddir=$HOME/server2;" },
		{ { "-KRBlueprintDir=/proc/none" }, 1, "Failed to create Blueprint Directory: /proc/none" },
		{ { "-NoAutoSave", "-project=/nowhere" }, 2, "there is no project in '/nowhere/'" },
		{ { "/Game/Maps/Nowhere" }, 1, "There is no map '/Game/Maps/Nowhere', only these: Reedmarsh, Start" },
		{ { "/Game/Maps/Start?game=/Script/Tessellaris.Nothing" }, 1, "There is no game mode" },
		{ { "NoMap", "-project=" + Project }, 1, "NoMap.txt does not begin with [World ...]" },
		{ { "Broken", "-project=" + Project }, 3, "Broken.txt" },
		{ { "Start", "-project=" + Unread }, 3, "Desc_Slag.txt(2): mStackSize: expected a value of EStackSize" },
	};
	for (const auto& Case : Cases)
	{
		FServerProcess Server(Case.Arguments);
		EXPECT_EQ(Server.Wait(), Case.ExitCode) << Server.GetOutput();
		const size_t Found = Server.GetOutput().find(Case.Line);
		// The test must stop here if the line is missing: Found + 1 would wrap to 0, and the next
		// search would start from the beginning.
		ASSERT_NE(Found, std::string::npos) << Case.Line << " is missing in\n" << Server.GetOutput();
		EXPECT_EQ(Server.GetOutput().find(Case.Line, Found + 1), std::string::npos) << "said twice:\n" << Server.GetOutput();
	}

	// The same map that ended with 3 above opens when broken content is allowed.
	FServerProcess Tolerant({ "Broken", "-allowbrokencontent", "-project=" + Project });
	EXPECT_TRUE(Tolerant.WaitFor("Broken is open")) << Tolerant.GetOutput();
	EXPECT_EQ(Tolerant.GetOutput().find("collision profile"), std::string::npos) << "the project's folder has no engine\n" << Tolerant.GetOutput();
	std::filesystem::remove_all(Project);
	std::filesystem::remove_all(Unread);
}

TEST(Server, KnowsEachOptionThatTheSourcesAskFor)
{
	const std::set<std::string> Options = FindOptionsInSources();
	// These few are known to be in the sources. If the patterns stopped matching, the set would
	// shrink and the check below would pass without testing much.
	for (const char* Known : { "game", "loadgame", "DayLength", "ClientIdentity" })
	{
		EXPECT_TRUE(Options.contains(Known)) << Known;
	}
	// All options go into one address, such as Start?DayLength?game, with an invented one at the
	// end. The server names the first option that it does not know, so if it missed one from the
	// sources, that name would appear instead of the last.
	std::string Address = "Start";
	for (const std::string& Option : Options)
	{
		Address += "?" + Option;
	}
	FServerProcess Server({ Address + "?TheFirstThatNobodyKnows" });
	EXPECT_EQ(Server.Wait(), 2);
	EXPECT_NE(Server.GetOutput().find("unknown option '?TheFirstThatNobodyKnows'"), std::string::npos)
		<< "Engine/Engine/Private/AddressOptions.cpp lists the engine's options, and Config/DefaultEngine.ini those of the game\n"
		<< Server.GetOutput();
}

TEST(Server, EndsWhenItsPortIsTaken)
{
	FServerProcess First;
	ASSERT_TRUE(First.WaitFor(Ready)) << First.GetOutput();
	// Both have saved folders of their own, so the port is all that they compete for.
	FServerProcess Second({}, First.GetPort());
	EXPECT_EQ(Second.Wait(), 1);
	const size_t Reason = Second.GetOutput().find("port " + First.GetPort() + " is taken");
	EXPECT_NE(Reason, std::string::npos) << Second.GetOutput();
	// With a port of five digits "is taken" begins 11 characters behind Reason. Starting 20 behind
	// it skips the first message and finds only a second one.
	EXPECT_EQ(Second.GetOutput().find("is taken", Reason + 20), std::string::npos) << "said twice:\n" << Second.GetOutput();
	// The port has to be checked before a session is opened, or a server that nobody can join
	// would begin one.
	EXPECT_EQ(Second.GetOutput().find("The session"), std::string::npos) << "nobody can play it\n" << Second.GetOutput();
}

// Takes the module out of the configuration of a project copy. The server has to open its map
// without it, and a player whose program still has the module must be able to join.
TEST(Server, StartsLikeTheEngineWithoutTheModuleThatOpensTheSession)
{
	const std::string Project = FServerProcess::CopyProject();
	const std::string Config = Project + "/Config/DefaultEngine.ini";
	std::stringstream Text;
	Text << std::ifstream(Config).rdbuf();
	std::string Changed = Text.str();
	const std::string Line = "+Modules=DedicatedServer\n";
	// The line must be there, since erase throws for a position that was not found, and an
	// unchanged file would test nothing.
	ASSERT_NE(Changed.find(Line), std::string::npos);
	Changed.erase(Changed.find(Line), Line.size());
	// The temporary stream closes at the end of the statement, so the server started next reads
	// the complete file.
	std::ofstream(Config) << Changed;

	FServerProcess Server({ "-project=" + Project });
	EXPECT_TRUE(Server.WaitFor(Ready)) << Server.GetOutput();
	FClientProcess Client(Server, "?Name=Ada"); // has the module, but no message between the two depends on it
	EXPECT_TRUE(Client.WaitFor("In /Game/Maps/Start")) << Client.GetOutput();
	Client.Type("quit");
	EXPECT_EQ(Client.Wait(), 0);
	Server.Type("quit");
	EXPECT_EQ(Server.Wait(), 0);
	std::filesystem::remove_all(Project);
}
