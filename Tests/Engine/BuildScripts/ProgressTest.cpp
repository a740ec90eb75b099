/*
 * Runs the progress script with a fake ninja placed first in PATH, and checks that output arriving
 * in pieces is put together before it is shown. The script is found by a relative path, so the
 * test must start in the root of the checkout.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>

/** Runs cmake/build-with-progress with a program in place of ninja, and returns what it shows. */
static std::string ShowProgressOf(const std::string& Ninja)
{
	namespace fs = std::filesystem;
	const fs::path Folder = fs::temp_directory_path() / ("BuildProgress." + std::to_string(getpid()));
	fs::create_directories(Folder);
	std::ofstream(Folder / "ninja") << "#!/bin/bash\n" << Ninja;
	fs::permissions(Folder / "ninja", fs::perms::owner_all);

	std::string Output;
	std::array<char, 256> Buffer;
	FILE* const Pipe = popen(("PATH=" + Folder.string() + ":$PATH cmake/build-with-progress Folder Target 2>&1").c_str(), "r");
	// fgets stops at a full buffer as well as at a line end; appending the pieces restores longer
	// lines.
	while (Pipe && fgets(Buffer.data(), Buffer.size(), Pipe))
	{
		Output += Buffer.data();
	}
	pclose(Pipe);
	fs::remove_all(Folder);
	return Output;
}

TEST(BuildProgress, ALineThatArrivesInPartsIsShownWhole)
{
	// The pauses cut the output inside "error" and inside "step", so neither line arrives in one
	// piece.
	const std::string Output = ShowProgressOf("printf 'File.cpp:3: er'; sleep 1.2; printf 'ror: no such name\\ns'; sleep 1.2; printf 'tep 5/10 File.cpp\\n'");
	EXPECT_NE(Output.find("File.cpp:3: error: no such name\n"), std::string::npos) << Output;
	// Step 5 of 10 makes 50%. The step line itself must turn into progress and not appear as text.
	EXPECT_NE(Output.find("Building: 50% (5 of 10 steps"), std::string::npos) << Output;
	EXPECT_EQ(Output.find("tep 5/10"), std::string::npos) << Output;
}
