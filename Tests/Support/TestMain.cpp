// The process around the tests of an area: one engine, the game's module, a clock of its own and a folder for what is saved.

#include "CoreGlobals.h"
#include "HAL/FileManager.h"
#include "HAL/PlatformMisc.h"
#include "HAL/PlatformProcess.h"
#include "LaunchEngineLoop.h"
#include "Misc/CommandLine.h"
#include "Misc/PackageName.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"
#include "Templates/UniquePtr.h"
#include "Terminal.h"
#include "TestClock.h"

#include <gtest/gtest.h>

FTestClock& FTestClock::Get()
{
	static FTestClock Clock;
	return Clock;
}

int main(int argc, char** argv)
{
	testing::InitGoogleTest(&argc, argv);
	FTestClock::Get().SetDate(FDateTime(2025, 6, 2, 12));
	ITimeSource::Set(&FTestClock::Get());
	GIsServer = true;
	GIsClient = false;

	const FString SavedDir = FString::Printf(TEXT("%sTessellaris-%u/"), FPlatformProcess::UserTempDir(), FPlatformProcess::GetCurrentProcessId());
	FPaths::SetProjectSavedDir(SavedDir);
	FPlatformMisc::SetEnvironmentVar(TEXT("XDG_CONFIG_HOME"), *(SavedDir + TEXT("Settings"))); // saves of games lie there
	FPackageName::RegisterMountPoint(TEXT("/Tests/"), FPaths::ProjectDir() + TEXT("Tests/Support/Content/"));

	// What the test framework has left of the arguments, such as "-hours=24", is for the tests.
	int Result = GEngineLoop.PreInit(*(TEXT("Tests ") + FCommandLine::BuildFromArgV(nullptr, argc, argv, nullptr)));
	// "-log" prints the whole log. Otherwise, warnings and errors are printed, unless a test gathers them with FLogLines.
	const TUniquePtr<FTerminal> Terminal(FParse::Param(FCommandLine::Get(), TEXT("log")) ? new FTerminal(ELogVerbosity::Log) : nullptr);
	if (Result == 0 && GEngineLoop.InitEngine())
	{
		Result = RUN_ALL_TESTS();
	}
	GEngineLoop.Exit();
	IFileManager::Get().DeleteDirectory(*SavedDir, false, true);
	ITimeSource::Set(nullptr);
	return Result;
}
