/*
 * Runs the file, path, command line and config code against a real disk. A fixture gives its tests
 * a fresh project folder, points the config system at it and undoes both afterwards; the tests
 * write files there and then ask the managers what they see. Failing disks are imitated by a
 * platform file layer that writes half and reports failure, and by a process limit on file size.
 * Command line, project folder, platform file and limits belong to the whole process, so a test
 * that changes them has to put them back.
 */
#include "CoreMinimal.h"

#include "Containers/StringConv.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformFileManager.h"
#include "HAL/PlatformProcess.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/FileHelper.h"
#include "Misc/OutputDeviceFile.h"
#include "Misc/Paths.h"
#include "Serialization/Archive.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <memory>
#include <pwd.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
	/** A project folder of its own, which goes with the test. */
	class Files : public testing::Test
	{
	protected:
		// Root has a member initialiser, so its name exists before this body runs. The project
		// folder is set before the config system starts, so that the system looks for its files
		// there.
		Files()
		{
			FPaths::SetProjectDir(Root);
			IFileManager::Get().MakeDirectory(*Root, true);
			FConfigCacheIni::InitializeConfigSystem();
		}
		// The config system is started again so that nothing a test set in memory reaches the next
		// one.
		~Files() override
		{
			FPaths::SetProjectDir(FString());
			FConfigCacheIni::InitializeConfigSystem();
			IFileManager::Get().DeleteDirectory(*Root, false, true);
		}

		// On failure ASSERT_TRUE leaves only this function; the test that called it goes on.
		void Save(const TCHAR* Name, const TCHAR* Text) { ASSERT_TRUE(FFileHelper::SaveStringToFile(Text, *(Root + Name))); }
		FString Load(const FString& Path)
		{
			FString Text;
			FFileHelper::LoadFileToString(Text, *Path, FFileHelper::EHashOptions::None, FILEREAD_Silent);
			return Text;
		}

		const FString Root = FPaths::CreateTempFilename(FPlatformProcess::UserTempDir(), TEXT("CoreTest"), TEXT("/"));
		IFileManager& Manager = IFileManager::Get();
	};
	using Config = Files;

	/** A disk that is full after some bytes. */
	class FFullDisk final : public IPlatformFile
	{
	public:
		class FHandle final : public IFileHandle
		{
		public:
			explicit FHandle(IFileHandle* InInner)
				: Inner(InInner)
			{}
			int64 Tell() override { return Inner->Tell(); }
			bool Seek(int64 Position) override { return Inner->Seek(Position); }
			bool SeekFromEnd(int64 Position) override { return Inner->SeekFromEnd(Position); }
			bool Read(uint8* Destination, int64 Num) override { return Inner->Read(Destination, Num); }
			bool Write(const uint8* Source, int64 Num) override
			{
				// Half the bytes do reach the file, as on a disk that fills up during a write, so
				// a caller that ignored the false would leave a truncated file behind.
				Inner->Write(Source, Num / 2);
				return false;
			}
			bool Flush(bool) override { return true; }
			bool Truncate(int64 Size) override { return Inner->Truncate(Size); }
			int64 Size() override { return Inner->Size(); }

		private:
			std::unique_ptr<IFileHandle> Inner;
		};

		// Inner is bound to the physical layer before this body installs the object for the whole
		// process. The destructor puts that layer back, so the object's scope sets how long the
		// disk is full.
		FFullDisk() { FPlatformFileManager::Get().SetPlatformFile(*this); }
		~FFullDisk() override { FPlatformFileManager::Get().SetPlatformFile(Inner); }

		bool FileExists(const TCHAR* Name) override { return Inner.FileExists(Name); }
		int64 FileSize(const TCHAR* Name) override { return Inner.FileSize(Name); }
		bool DeleteFile(const TCHAR* Name) override { return Inner.DeleteFile(Name); }
		bool IsReadOnly(const TCHAR* Name) override { return Inner.IsReadOnly(Name); }
		bool SetReadOnly(const TCHAR* Name, bool bValue) override { return Inner.SetReadOnly(Name, bValue); }
		bool MoveFile(const TCHAR* To, const TCHAR* From) override { return Inner.MoveFile(To, From); }
		FDateTime GetTimeStamp(const TCHAR* Name) override { return Inner.GetTimeStamp(Name); }
		void SetTimeStamp(const TCHAR* Name, FDateTime Time) override { Inner.SetTimeStamp(Name, Time); }
		FDateTime GetAccessTimeStamp(const TCHAR* Name) override { return Inner.GetAccessTimeStamp(Name); }
		FFileStatData GetStatData(const TCHAR* Name) override { return Inner.GetStatData(Name); }
		IFileHandle* OpenRead(const TCHAR* Name, bool bAllowWrite) override { return Inner.OpenRead(Name, bAllowWrite); }
		IFileHandle* OpenWrite(const TCHAR* Name, bool bAppend, bool bAllowRead) override { return new FHandle(Inner.OpenWrite(Name, bAppend, bAllowRead)); }
		bool DirectoryExists(const TCHAR* Name) override { return Inner.DirectoryExists(Name); }
		bool CreateDirectory(const TCHAR* Name) override { return Inner.CreateDirectory(Name); }
		bool DeleteDirectory(const TCHAR* Name) override { return Inner.DeleteDirectory(Name); }
		using IPlatformFile::IterateDirectory;
		bool IterateDirectory(const TCHAR* Name, FDirectoryVisitor& Visitor) override { return Inner.IterateDirectory(Name, Visitor); }

	private:
		IPlatformFile& Inner = IPlatformFile::GetPlatformPhysical();
	};
}

TEST_F(Files, MovesCopiesAndDeletesOnlyWhatItMay)
{
	Save(TEXT("a.sav"), TEXT("old"));
	Save(TEXT("Deep/er/b.sav"), TEXT("new"));
	const FString A = Root + TEXT("a.sav");
	const FString B = Root + TEXT("Deep/er/b.sav");

	// The target comes first, the source second. Replacing is refused here because A exists, while
	// the defaults in the next call allow it.
	EXPECT_FALSE(Manager.Move(*A, *B, false, false, false, true));
	EXPECT_TRUE(Manager.Move(*A, *B));
	EXPECT_EQ(Load(A), TEXT("new"));
	EXPECT_FALSE(Manager.FileExists(*B));
	EXPECT_FALSE(Manager.Move(*A, *B, true, false, false, true)) << "a missing file does not move";

	EXPECT_EQ(Manager.Copy(*B, *A), uint32(COPY_OK));
	EXPECT_EQ(Manager.FileSize(*B), 3);
	FPlatformFileManager::Get().GetPlatformFile().SetReadOnly(*B, true);
	EXPECT_FALSE(Manager.Delete(*B, true, false, true));
	EXPECT_FALSE(Manager.Move(*B, *A, true, false, false, true));
	EXPECT_TRUE(Manager.Move(*B, *A, true, true));
	// A has just been moved away. Its absence is a failure only when the second argument demands
	// that the file exists.
	EXPECT_FALSE(Manager.Delete(*A, true, false, true));
	EXPECT_TRUE(Manager.Delete(*A));
}

TEST_F(Files, FindsFilesInAFixedOrder)
{
	for (const TCHAR* Name : { TEXT("c.sav"), TEXT("a.SAV"), TEXT("b.txt"), TEXT("Sub/d.sav") })
	{
		Save(Name, TEXT("x"));
	}
	TArray<FString> Found;
	Manager.FindFiles(Found, *Root, TEXT(".sav"));
	EXPECT_EQ(Found, (TArray<FString>{ TEXT("a.SAV"), TEXT("c.sav") }));
	Found.Reset();
	Manager.FindFiles(Found, *(Root + TEXT("*")), false, true);
	EXPECT_EQ(Found, TArray<FString>{ TEXT("Sub") });
	// Found still holds Sub, so a count of 3 shows that the search empties the array first. The
	// file in the subfolder comes before those directly in Root.
	Manager.FindFilesRecursive(Found, *Root, TEXT("*.sav"), true, false);
	EXPECT_EQ(Found.Num(), 3);
	EXPECT_EQ(Found[0], Root + TEXT("Sub/d.sav"));

	const FDateTime Moment(2001, 2, 3, 4, 5, 6);
	Manager.SetTimeStamp(*Found[0], Moment);
	EXPECT_EQ(Manager.GetTimeStamp(*Found[0]).GetTicks(), Moment.GetTicks());
	EXPECT_EQ(Manager.GetTimeStamp(TEXT("/nowhere")).GetTicks(), FDateTime::MinValue().GetTicks());
}

/** A full disk has no room for a new folder either. */
TEST_F(Files, ALogGoesOnOnceItsFolderCanBeMade)
{
	// A file with the name of the folder keeps the folder from being made until it is deleted
	// below.
	Save(TEXT("Logs"), TEXT("in the way"));
	FOutputDeviceFile Log(*(Root + TEXT("Logs/Game.log")));
	Log.Serialize(TEXT("lost"), ELogVerbosity::Log, NAME_None);
	Log.Flush();
	EXPECT_FALSE(Log.IsOpened());

	Manager.Delete(*(Root + TEXT("Logs")));
	Log.Flush();
	Log.Serialize(TEXT("kept"), ELogVerbosity::Log, NAME_None);
	Log.Flush();
	EXPECT_TRUE(Load(Log.GetFilename()).Contains(TEXT("kept")));
}

TEST_F(Files, ALogTellsWhereAFullDiskHasTakenLines)
{
	FOutputDeviceFile Log(*(Root + TEXT("Game.log")));
	const auto Write = [&Log](const TCHAR* Line)
	{
		Log.Serialize(Line, ELogVerbosity::Log, NAME_None);
		Log.Flush();
	};
	Write(TEXT("kept"));

	// A limit on the size of files fails a write as a full disk does.
	const auto OldHandler = std::signal(SIGXFSZ, SIG_IGN);
	rlimit Limit;
	getrlimit(RLIMIT_FSIZE, &Limit);
	// The soft limit equals the current size, so one more byte is refused. The hard limit stays as
	// it was, which allows the soft one to be raised again. SIGXFSZ is ignored because by default
	// it would end the process instead of letting the write fail.
	const rlimit Full = { rlim_t(Manager.FileSize(*Log.GetFilename())), Limit.rlim_max };
	setrlimit(RLIMIT_FSIZE, &Full);
	Write(TEXT("lost"));
	Write(TEXT("lost"));
	setrlimit(RLIMIT_FSIZE, &Limit);
	std::signal(SIGXFSZ, OldHandler);

	Write(TEXT("kept too"));
	Write(TEXT("kept last"));
	TArray<FString> Lines;
	Load(Log.GetFilename()).ParseIntoArrayLines(Lines);
	// One line before the gap, a single notice for both lost lines and two lines after it make 4.
	ASSERT_EQ(Lines.Num(), 4);
	EXPECT_TRUE(Lines[1].Contains(TEXT("Lines are missing here")));
	EXPECT_TRUE(Lines[2].Contains(TEXT("kept too")));
}

TEST(Process, FindsTheHomeFolderOfAUserWhoseEnvironmentDoesNotNameIt)
{
	const passwd* const User = getpwuid(geteuid());
	if (!User || access(User->pw_dir, W_OK) != 0)
	{
		GTEST_SKIP() << "the user of this test has no home folder";
	}
	GTEST_FLAG_SET(death_test_style, "threadsafe"); // A new process asks, because a process keeps the first answer.
	// The block runs in the child, so this process keeps its environment. The child reports
	// through its exit code, 0 when the folders match.
	EXPECT_EXIT(
		{
			unsetenv("HOME");
			unsetenv("XDG_CONFIG_HOME");
			std::exit(FString(FPlatformProcess::UserSettingsDir()) == FString(User->pw_dir) + TEXT("/.config/") ? 0 : 1);
		},
		testing::ExitedWithCode(0), "");
}

TEST_F(Files, AFullDiskLeavesTheOldFileWhole)
{
	Save(TEXT("Game.sav"), TEXT("the old save"));
	TArray<FString> Found;
	{
		// Writing straight to Game.sav would leave part of the new text in it, so the save has to
		// go to another file first and remove that one on failure.
		FFullDisk Disk;
		EXPECT_FALSE(FFileHelper::SaveStringToFile(TEXT("a new save that is longer"), *(Root + TEXT("Game.sav"))));
	}
	EXPECT_EQ(Load(Root + TEXT("Game.sav")), TEXT("the old save"));
	Manager.FindFiles(Found, *Root);
	EXPECT_EQ(Found.Num(), 1) << "nothing half-written lies around";
}

TEST_F(Files, ReadersSeekAndStopAtTheEnd)
{
	TArray<uint8> Bytes;
	for (int32 Index = 0; Index < 200'000; ++Index)
	{
		// Index * 7 alone repeats after 256 bytes. The second term shifts each such block by one,
		// so data read from a wrong block shows up: index 3 gives 21, index 259 gives 22.
		Bytes.Add(uint8(Index * 7 + Index / 256));
	}
	const FString Path = Root + TEXT("Data");
	ASSERT_TRUE(FFileHelper::SaveArrayToFile(Bytes, *Path));
	const std::unique_ptr<FArchive> Reader(Manager.CreateFileReader(*Path));
	ASSERT_TRUE(Reader);
	for (const int32 Place : { 0, 70'000, 3, 199'998, 65'535 })
	{
		uint16 Value = 0;
		Reader->Seek(Place);
		*Reader << Value;
		// The low byte comes first: at 3 the bytes 21 and 28 make 21 + 28 * 256 = 7189.
		EXPECT_EQ(Value, Bytes[Place] | Bytes[Place + 1] << 8);
	}
	TArray<uint8> Rest;
	Rest.SetNumZeroed(150'000);
	// 50,000 + 150,000 ends exactly at the size of the file, which is no error; the single byte
	// asked for after that is one.
	Reader->Seek(50'000);
	Reader->Serialize(Rest.GetData(), Rest.Num());
	EXPECT_EQ(Rest.Last(), Bytes.Last());
	EXPECT_FALSE(Reader->IsError());
	Reader->Serialize(Rest.GetData(), 1);
	EXPECT_TRUE(Reader->IsError());
	EXPECT_FALSE(Manager.CreateFileReader(*Root)) << "a folder is no file";
	const FString Pipe = Root + TEXT("/Pipe");
	ASSERT_EQ(mkfifo(TCHAR_TO_UTF8(*Pipe), 0600), 0);
	EXPECT_FALSE(Manager.CreateFileReader(*Pipe)) << "nobody writes to it, so the reader would wait for ever";
}

TEST_F(Files, TextKeepsItsCharactersInEveryEncoding)
{
	// Mixes letters inside and outside Latin-1 with a line break. Without a byte order mark the
	// loader has to recognise UTF-8 by the bytes alone.
	const FString Text = TEXT("Ångström → 東京\nend");
	using EEncoding = FFileHelper::EEncodingOptions;
	for (const EEncoding Encoding : { EEncoding::AutoDetect, EEncoding::ForceUnicode, EEncoding::ForceUTF8, EEncoding::ForceUTF8WithoutBOM })
	{
		ASSERT_TRUE(FFileHelper::SaveStringToFile(Text, *(Root + TEXT("t")), Encoding));
		EXPECT_TRUE(Load(Root + TEXT("t")).Equals(Text));
	}
}

TEST(Paths, TakesPathsApart)
{
	EXPECT_EQ(FPaths::GetExtension(TEXT("a.b/c")), FString());
	EXPECT_EQ(FPaths::GetBaseFilename(TEXT("/x/Save.old.sav")), TEXT("Save.old"));
	EXPECT_EQ(FPaths::Combine(TEXT("a/"), FString(TEXT("/b")), TEXT("c.sav")), TEXT("a/b/c.sav"));
	FString Path = TEXT("/a/./b/../c/");
	// The single dot is dropped and b/.. cancels out. The second path climbs above the root, for
	// which the function returns false.
	EXPECT_TRUE(FPaths::CollapseRelativeDirectories(Path));
	EXPECT_EQ(Path, TEXT("/a/c/"));
	Path = TEXT("/a/../../etc");
	EXPECT_FALSE(FPaths::CollapseRelativeDirectories(Path));
	EXPECT_TRUE(FPaths::IsUnderDirectory(TEXT("/a/b/c"), TEXT("/a/b")));
	// Collapses to /a/bc, which starts with the text /a/b but is a different folder, so comparing
	// leading characters is not enough.
	EXPECT_FALSE(FPaths::IsUnderDirectory(TEXT("/a/b/../bc"), TEXT("/a/b")));
	EXPECT_FALSE(FPaths::IsUnderDirectory(TEXT("/a/b/../../../etc"), TEXT("/a/b")));
}

TEST(Paths, NamesAreValidOnEverySystem)
{
	EXPECT_EQ(FPaths::MakeValidFileName(TEXT("../My <World>: 1?\n")), TEXT("..My World 1"));
	EXPECT_EQ(FPaths::MakeValidFileName(TEXT("a/b"), u'_'), TEXT("a_b"));
	EXPECT_TRUE(FPaths::ValidatePath(TEXT("C:/Saves/My World.sav")));
	// con and LPT3 are device names on Windows, reserved in either case and even with an
	// extension.
	for (const TCHAR* Bad : { TEXT("what?"), TEXT("Saves/con.sav"), TEXT("LPT3"), TEXT("tab\tname") })
	{
		EXPECT_FALSE(FPaths::ValidatePath(Bad));
	}
}

TEST(CommandLine, HidesSecretsFromTheLog)
{
	const FString Before = FCommandLine::Get();
	// A secret among the map options ends at the next question mark and a quoted one at its
	// closing quote, so the blank in the token must not let its second half through. Name and Port
	// stay readable.
	FCommandLine::Set(TEXT("Map?listen?AdminPassword=abc?Name=Bo -AuthToken=\"x y\" -Port=7 -log"));
	EXPECT_TRUE(FString(FCommandLine::GetForLogging()).Equals(TEXT("Map?listen?AdminPassword=***?Name=Bo -AuthToken=*** -Port=7 -log")));
	FCommandLine::Set(*Before);

	// Arguments arrive without the quotes typed in a shell, so quotes are added where there is a
	// blank: around the value after = for a switch, around the whole for the map. The program name
	// is left out.
	char Program[] = "server", Map[] = "Map?Name=My World?listen", Name[] = "-Name=My World", Flag[] = "-log";
	char* Arguments[] = { Program, Map, Name, Flag };
	EXPECT_TRUE(FCommandLine::BuildFromArgV(nullptr, 4, Arguments, nullptr).Equals(TEXT("\"Map?Name=My World?listen\" -Name=\"My World\" -log")));
}

TEST_F(Config, LaysFilesOverEachOther)
{
	// The fixture has already started the config system, so this works only as long as these files
	// are not read before the first query.
	Save(TEXT("Engine/Config/BaseGame.ini"), TEXT("[S]\nKey=Base\nOther=1\n+List=a\n+List=b\n"));
	Save(TEXT("Config/DefaultGame.ini"),
		TEXT(
			"; comment\r\n[S]\r\nKey = Project \r\n+List=b\r\n.List=b\r\n-List=a\r\n+List=(X=1,Y=\"q;r\")\r\n!Gone=ClearArray\r\nQuoted=\" a\\\"b \"\r\nLong=1,\\\r\n  2\r\n"));
	FString Value;
	EXPECT_TRUE(GConfig->GetString(TEXT("S"), TEXT("key"), Value, GGameIni));
	EXPECT_EQ(Value, TEXT("Project"));
	GConfig->GetString(TEXT("S"), TEXT("Quoted"), Value, GGameIni);
	EXPECT_EQ(Value, TEXT(" a\"b "));
	GConfig->GetString(TEXT("S"), TEXT("Long"), Value, GGameIni);
	EXPECT_EQ(Value, TEXT("1,2"));
	int32 Number = 0;
	EXPECT_TRUE(GConfig->GetInt(TEXT("S"), TEXT("Other"), Number, GGameIni));
	EXPECT_EQ(Number, 1);
	TArray<FString> List;
	GConfig->GetArray(TEXT("S"), TEXT("List"), List, GGameIni);
	// The base gives a, b. +List=b adds nothing as b is there, .List=b adds it again, -List=a
	// removes a, and the last + appends the bracketed value, whose semicolon is inside quotes and
	// starts no comment.
	EXPECT_EQ(List, (TArray<FString>{ TEXT("b"), TEXT("b"), TEXT("(X=1,Y=\"q;r\")") }));
	EXPECT_FALSE(GConfig->GetString(TEXT("S"), TEXT("Gone"), Value, GGameIni));
}

TEST_F(Config, SavesOnlyWhatDiffersFromTheDefaults)
{
	Save(TEXT("Config/DefaultGame.ini"), TEXT("[S]\nKept=1\nChanged=1\nRemoved=1\n+List=a\n+List=b\n[T]\nX=1\n"));
	GConfig->SetString(TEXT("S"), TEXT("Changed"), TEXT(" two\nlines "), GGameIni);
	GConfig->SetArray(TEXT("S"), TEXT("List"), { TEXT("c"), TEXT("c") }, GGameIni);
	// Equal to the default, so it must stay out of the saved file, where it would hide a later
	// change of the default.
	GConfig->SetString(TEXT("S"), TEXT("Kept"), TEXT("1"), GGameIni);
	GConfig->RemoveKey(TEXT("S"), TEXT("Removed"), GGameIni);
	GConfig->EmptySection(TEXT("T"), GGameIni);
	const FString SavedPath = FConfigCacheIni::GetDestIniFilename(GGameIni);
	EXPECT_FALSE(Manager.FileExists(*SavedPath)) << "it is in memory only";
	// The first argument drops the cached file, so the checks below read the defaults and the
	// saved file again. The defaults still hold Removed and X, so the saved file has to record
	// that they are gone.
	EXPECT_TRUE(GConfig->Flush(true, GGameIni));
	EXPECT_FALSE(Load(SavedPath).Contains(TEXT("Kept")));

	TArray<FString> Lines;
	GConfig->GetSection(TEXT("S"), Lines, GGameIni);
	EXPECT_EQ(Lines, (TArray<FString>{ TEXT("Kept=1"), TEXT("Changed= two\nlines "), TEXT("List=c"), TEXT("List=c") }));
	FString Value;
	EXPECT_FALSE(GConfig->GetString(TEXT("T"), TEXT("X"), Value, GGameIni));
}

TEST_F(Config, SurvivesAnyText)
{
	FConfigFile File;
	// Holds a key before the first section, a header that is not closed, empty names, a lone +, an
	// unmatched quote and a backslash with nothing to continue. The bad lines must not cost the
	// section S that follows them.
	File.CombineFromBuffer(TEXT("Lost=1\n[Open\nKey=2\n]\n=3\n[]\n=\n+\nNoValue\n[S]\nA=\"open\nB=\\\n"), TEXT("Bad.ini"));
	FString Value;
	EXPECT_TRUE(File.GetString(TEXT("S"), TEXT("A"), Value));
	EXPECT_EQ(Value, TEXT("\"open"));
	EXPECT_FALSE(File.GetString(TEXT("Open"), TEXT("Key"), Value));
}

TEST_F(Config, ConsoleVariablesTakeTheirValuesFromFilesAndCommandLine)
{
	Save(TEXT("Config/DefaultEngine.ini"), TEXT("[ConsoleVariables]\nTest.FromFile=5\nTest.FromBoth=5\n"));
	const FString Before = FCommandLine::Get();
	FCommandLine::Set(TEXT("-dpcvars=\"Test.FromBoth=6,Test.FromLine=7\""));
	FConfigCacheIni::LoadConsoleVariablesFromINI();
	FCommandLine::Set(*Before);

	// The variables are made after the values were loaded and the command line was put back, so
	// the values must have been kept by name until now. FromBoth gets 6 because the command line
	// wins over the 5 in the file.
	TAutoConsoleVariable<int32> FromFile(TEXT("Test.FromFile"), 0, TEXT(""));
	TAutoConsoleVariable<int32> FromBoth(TEXT("Test.FromBoth"), 0, TEXT(""));
	TAutoConsoleVariable<int32> FromLine(TEXT("Test.FromLine"), 0, TEXT(""));
	EXPECT_EQ(FromFile.GetValueOnGameThread(), 5);
	EXPECT_EQ(FromBoth.GetValueOnGameThread(), 6);
	EXPECT_EQ(FromLine.GetValueOnGameThread(), 7);
}
