/*
 * Builds a temporary project from the working directory, edits its text files, and runs the
 * current test again inside it. Config and Content are copied because tests alter them, while
 * Engine and Tests are just linked. The second process knows its role by an environment variable,
 * and its exit status and output come back as text.
 */
#include "AlteredProject.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

static const char* const PlayedVariable = "PLAYS_ALTERED_PROJECT";

FAlteredProject::FAlteredProject()
{
	static int Number = 0;
	// The process number keeps parallel test processes apart, and the counter keeps apart several
	// projects of one process.
	Folder = fs::temp_directory_path() / ("AlteredProject-" + std::to_string(getpid()) + "-" + std::to_string(++Number));
	fs::create_directories(Folder / "Temporary");
	for (const char* const Part : { "Config", "Content" })
	{
		fs::copy(Part, Folder / Part, fs::copy_options::recursive);
	}
	for (const char* const Part : { "Engine", "Tests" })
	{
		fs::create_directory_symlink(fs::absolute(Part), Folder / Part);
	}
}

FAlteredProject::~FAlteredProject()
{
	std::error_code Ignored;
	// With an error code this does not throw, which a destructor must not do. Links are removed
	// without touching the folders they lead to.
	fs::remove_all(Folder, Ignored);
}

bool FAlteredProject::IsPlayed() { return std::getenv(PlayedVariable) != nullptr; }

std::string FAlteredProject::Read(const fs::path& File)
{
	std::stringstream Text;
	Text << std::ifstream(File, std::ios::binary).rdbuf();
	return Text.str();
}

void FAlteredProject::Write(const fs::path& File, const std::string& Text) { std::ofstream(File, std::ios::binary) << Text; }

void FAlteredProject::AddToClass(const std::string& Package, const std::string& Lines) const
{
	const fs::path File = GetContentFile(Package);
	const std::string Text = Read(File);
	EXPECT_FALSE(Text.empty()) << Package;
	// The new lines go before the next section, so "[Class A]\nx=1\n[Other]" gets them after x=1.
	// Without a later section, or without a class at all, find returns npos and the minimum turns
	// that into the end of the text.
	const size_t End = std::min(Text.find("\n[", Text.find("[Class")), Text.size());
	Write(File, Text.substr(0, End) + "\n" + Lines + "\n" + Text.substr(End));
}

void FAlteredProject::ReplaceEverywhere(const FReplacements& Replacements) const
{
	for (const char* const Part : { "Config", "Content" })
	{
		for (const fs::directory_entry& Entry : fs::recursive_directory_iterator(Folder / Part))
		{
			const std::string OldWhole = Entry.is_regular_file() ? Read(Entry.path()) : std::string();
			std::string Whole = OldWhole;
			for (const auto& [Text, NewText] : Replacements)
			{
				// Goes on behind the inserted text, so replacing "A" by "AA" ends. Later pairs
				// also see what earlier ones have inserted.
				for (size_t At = Whole.find(Text); At != Whole.npos; At = Whole.find(Text, At + NewText.size()))
				{
					Whole.replace(At, Text.size(), NewText);
				}
			}
			if (Whole != OldWhole)
			{
				Write(Entry.path(), Whole);
			}
		}
	}
}

std::string FAlteredProject::Play(int Round) const
{
	constexpr size_t MostShown = 6000;
	const testing::TestInfo& Test = *testing::UnitTest::GetInstance()->current_test_info();
	// The shard variables are removed because they could assign the one filtered test to another
	// shard, which would pass without running it. Starting in the project's folder makes relative
	// paths lead to the altered files.
	const std::string Command = "cd '" + Folder.string() + "' && env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX TMPDIR='" + Folder.string() + "/Temporary' "
		+ PlayedVariable + "=1 TEST_FIRST_ROUND=" + std::to_string(Round) + " timeout -s KILL 300 '" + fs::read_symlink("/proc/self/exe").string()
		+ "' --gtest_filter=" + Test.test_suite_name() + "." + Test.name() + " >Output.txt 2>&1";
	const int Status = std::system(Command.c_str());
	if (Status == 0)
	{
		return std::string();
	}
	const std::string Output = Read(Folder / "Output.txt");
	// Keeps the end, where a failure shows: of 10000 characters, those from 4000 on. The minimum
	// keeps shorter output from wrapping below zero.
	return "It has ended with " + std::to_string(WEXITSTATUS(Status)) + ".\n" + Output.substr(Output.size() - std::min(Output.size(), MostShown));
}
