// The scripts of the folder cmake: what they refuse, what the compiler cache keeps, and whose sources are built.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>
#include <string>

namespace fs = std::filesystem;

namespace
{
	// Gives each test an empty folder and hands its path and that of the scripts to the shell as
	// FOLDER and SCRIPTS. The tests must start in the root of the checkout, because cmake, test
	// and CMakePresets.json are looked for in the current folder.
	class BuildScripts : public testing::Test
	{
	protected:
		// The process number keeps tests that run at the same time apart. The space in the name
		// puts the quoting in the scripts to the test.
		const fs::path Folder = fs::temp_directory_path() / ("Build Scripts." + std::to_string(getpid()));

		void SetUp() override
		{
			fs::create_directories(Folder / "Code");
			setenv("FOLDER", Folder.c_str(), true);
			setenv("SCRIPTS", (fs::current_path() / "cmake").c_str(), true);
		}
		void TearDown() override { fs::remove_all(Folder); }

		// The stream is a temporary, so the file is written and closed at the end of the
		// statement, before any command can read it.
		void Write(const char* Name, const std::string& Text) const { std::ofstream(Folder / Name) << Text; }
		std::string Read(const char* Name) const
		{
			// A file that does not exist is read as an empty string, without an error.
			std::ifstream File(Folder / Name);
			return std::string(std::istreambuf_iterator<char>(File), {});
		}

		/** Runs a shell command in the folder, and returns its exit status. The scripts are in $SCRIPTS. */
		static int Run(const std::string& Command) { return std::system(("cd \"$FOLDER\" && " + Command).c_str()); }

		/** Starts the compiler as a build does in a checkout with a space in its name, with a compiler cache of the test's own. */
		static int Compile(const std::string& Command)
		{
			// With -n an existing link is replaced, not followed into the folder of the scripts.
			// The cache lies in the test's folder, so it starts empty.
			return Run("ln -sfn \"$SCRIPTS\" cmake && TMPDIR=$PWD CCACHE_DIR=$PWD/Cache \"$PWD/cmake/compile\" " + Command);
		}

		/** Runs a command in the folder, and returns the numbers of the lines for which it reports an error. */
		std::set<int> FindErrors(const std::string& Command) const
		{
			// The exit status is left aside; what counts is the text of the errors.
			Run(Command + " 2>Errors");
			const std::string Errors = Read("Errors");
			// From "Code.cpp:4: error: " this takes the 4. The file is not compared, and several
			// errors for one line count once.
			const std::regex Place(":(\\d+): error: ");
			std::set<int> Lines;
			for (std::sregex_iterator It(Errors.begin(), Errors.end(), Place); It != std::sregex_iterator(); ++It)
			{
				Lines.insert(std::stoi((*It)[1]));
			}
			return Lines;
		}
	};

	/** Returns the numbers of the lines that contain the mark. */
	std::set<int> FindLines(const std::string& Text, const std::string& Mark)
	{
		std::set<int> Lines;
		for (size_t At = Text.find(Mark); At != std::string::npos; At = Text.find(Mark, At + 1))
		{
			Lines.insert(1 + int(std::count(Text.begin(), Text.begin() + At, '\n')));
		}
		return Lines;
	}
}

TEST_F(BuildScripts, FindEachStaticVariableThatCanChange)
{
	// The text carries its own expectation: each line marked as shared must be reported, and no
	// other. The unmarked ones are the near misses, such as pointers that are constant themselves,
	// constants and declarations of functions.
	const std::string Code = R"(
		namespace
		{
			int32 Anonymous = 0; // shared
			const int32* PointerToConstant = nullptr; // shared
			int32* const ConstantPointer = &Anonymous; // shared
			const int32* const ConstantInAll = &Anonymous;
			const TUniquePtr<FThing> ConstantOwner = MakeUnique<FThing>(); // shared
			const FName Name( "Name" );
			void ( *Callback )( int32 ) = nullptr; // shared
			void ( *const ConstantCallback )( int32 ) = &Call;
			FThing Built( 3 ); // shared
			FThing MakeThing( int32 number );
			struct FState
			{
				int32 Number;
			} State; // shared
			const struct
			{
				int32 Number;
			} Table[] = { { 1 }, { 2 } };
		}
		template<class T> struct TCounter
		{
			static inline TArray<T> Counted; // shared
			static constexpr int32 Limit = 3;
			mutable int32 Number = 0;
		};
		template<class T> int32 PerType = 0; // shared
		static thread_local int32 PerThread; // shared

		int32 FThing::Count( int32 number )
		{
			static int32 Calls = 0; // shared
			static FThing& Kept = *new FThing; // shared
			int32* const Local = &Calls;
			const auto Add = [] { static int32 Sum = 0; return ++Sum; }; // shared
			return ++*Local + Add();
		}
	)";
	Write("Code/Code.cpp", Code);
	// An empty list excuses nothing.
	Write("List", "");
	EXPECT_EQ(FindErrors("\"$SCRIPTS/refuse-static-variables\" List Code"), FindLines(Code, "// shared"));

	Write("Code/Code.cpp", "static int32 Listed = 0;\n");
	// Now the errors are lines of the list itself. The first entry excuses a variable that exists,
	// the second names one that does not, and the third gives no reason.
	Write("List", "Listed: There is one.\nGone: There was one.\nWithoutReason:\n");
	EXPECT_EQ(FindErrors("\"$SCRIPTS/refuse-static-variables\" List Code"), std::set<int>({ 2, 3 }));
}

TEST_F(BuildScripts, FindEachNameOfADocumentThatTheTreeLacks)
{
	// The names are written with an @, or the tree would have them here, and this test would name classes.
	std::string Page = R"(# The `Head`, and more
		`UKR@WhenGone` stale
		`UKR@WhenReady::CallGone` stale
		`AKR@Buildable::CallReady` stale
		`UKR@WhenReady::CallReady` and `UKR@WhenReady`
		`Source/Tessellaris/Public/KRGone.h` stale
		`KRWhenReady.h`, `Source/Tessellaris/Public/KRWhenReady.h`
		`KR.Autosave@Gone` stale
		`KR.AutosaveInterval`, `OnRep_`, `Build_NAME.txt`
		`./test --g@one` stale
		`./test Charak@ter` stale
		`./test Core/Movement` stale
		`./test --tsan Character Movement Character/Movement`
		[a page](Gone.md) stale
		[a heading](#gone) stale
		[this heading](#the-head-and-more), [the code](Code)
	)";
	// Must come before both the writing and the search for marks, so that the script and FindLines
	// see the same text. No line break is removed, so the numbers hold.
	std::erase(Page, '@');
	Write("Page.md", Page);
	EXPECT_EQ(FindErrors("\"$SCRIPTS/refuse-stale-names\" \"$PWD/Page.md\""), FindLines(Page, " stale"));
}

TEST_F(BuildScripts, KeepNoObjectInTheCacheWhoseSourceWasEditedWhileItWasCompiled)
{
	const auto CompileCode = [this]
	{
		EXPECT_EQ(Compile("\"$PWD/g++\" -MD -MF Code.d -o Code.o -c Code.cpp"), 0);
		return Read("Code.o");
	};
	const std::string Old = "const char* Text = \"old text\";\n";
	Write("Code.cpp", Old);
	// The g++ below puts this text in place of the source in the first call that really compiles,
	// not in one with -E, which only preprocesses. It then removes the file, so that this happens
	// once.
	Write("Edited.cpp", "const char* Text = \"new text\";\n");
	// The cache has read the source when it starts the compiler.
	Write("g++", R"(#!/bin/bash
		if [ -f Edited.cpp ] && [[ " $* " != *" -E "* ]]; then
			cat Edited.cpp >Code.cpp
			rm Edited.cpp
		fi
		exec g++ "$@"
	)");
	// The cache starts this script as its compiler, so it must be executable.
	fs::permissions(Folder / "g++", fs::perms::owner_all);

	// The object holds the new text, although the cache looked at the old one.
	EXPECT_NE(CompileCode().find("new text"), std::string::npos);
	Write("Code.cpp", Old);
	// The source is the old one again, and nothing edits it this time. An object kept from the
	// first run would bring back the new text here.
	EXPECT_NE(CompileCode().find("old text"), std::string::npos);
}

TEST_F(BuildScripts, TellPrecompiledHeadersApartByAllTheirSources)
{
	const auto Precompile = [this](const std::string& Included)
	{
		// Only the included header differs between the two runs; All.h stays the same to the
		// letter.
		Write("Included.h", Included);
		Write("All.h", "#include \"Included.h\"\n");
		EXPECT_EQ(Compile("g++ -x c++-header -MD -MF All.gch.d -o All.gch -c \"$PWD/All.h\""), 0);
		// "Scripts" is part of the name of the test's folder, so finding it would mean that a full
		// path got into the list of dependencies.
		EXPECT_EQ(Read("All.gch.d").find("Scripts"), std::string::npos) << "other checkouts would get the path of this one from the cache";
		return Read("All.gch.sum");
	};
	EXPECT_NE(Precompile("int Old();\n"), Precompile("int New();\n"));
}

TEST_F(BuildScripts, TestAFileThatNoTestNamesThroughTheClassesThatUseIt)
{
	for (const char* Name : { "cmake", "Engine", "Source/Game/Private/Ropes", "Tests/Ropes/Ropes", "Tests/Walks/Crossings" })
	{
		fs::create_directories(Folder / Name);
	}
	// No test names Knot. FBridge::Build uses it and CrossingTest.cpp uses FBridge, so the search
	// has to go from Knot over the bridge to Crossings. Ropes comes in as the test folder that
	// matches the source's own.
	Write("Source/Game/Private/Ropes/Knot.h", "namespace Knot\n{\n}\n");
	Write("Source/Game/Private/Ropes/Knot.cpp", "#include \"Knot.h\"\n");
	Write("Source/Game/Private/Ropes/Bridge.h", "class FBridge\n{\n};\n");
	Write("Source/Game/Private/Ropes/Bridge_Build.cpp", "void FBridge::Build() { Knot::Tie(); }\n");
	Write("Tests/Walks/Crossings/CrossingTest.cpp", "FBridge Bridge;\n");
	fs::copy_file("test", Folder / "test");
	for (const char* Name : { "cmake/configure", "ctest", "ninja" })
	{
		// These replace the real tools, since PATH begins with the folder. Each only writes down
		// its arguments, and a later call overwrites an earlier one.
		Write(Name, "#!/bin/sh\necho \"$*\" >\"$FOLDER/Built\"\n");
		fs::permissions(Folder / Name, fs::perms::owner_all);
	}
	EXPECT_EQ(Run("PATH=$PWD:$PATH ./test --of Source/Game/Private/Ropes/Knot.cpp >Told"), 0);
	EXPECT_NE(Read("Built").find("(Crossings|Ropes)"), std::string::npos) << Read("Told");
}

TEST_F(BuildScripts, RefuseSudoInACheckoutThatBelongsToAUser)
{
	if (getuid() != 0)
	{
		GTEST_SKIP() << "only root can give a folder to a user";
	}
	const auto IsRefused = [this](const std::string& Environment)
	{
		// The script fails here whether or not it refuses sudo, so only its message tells the two
		// apart.
		EXPECT_NE(Run(Environment + " \"$SCRIPTS/configure\" dev 2>Told"), 0) << "there is nothing to build";
		return Read("Told").find("without sudo") != std::string::npos;
	};
	EXPECT_FALSE(IsRefused("SUDO_UID=1000")) << "the checkout is root's own";
	// Gives the folder to the same user that SUDO_UID names.
	ASSERT_EQ(chown(Folder.c_str(), 1000, 1000), 0);
	EXPECT_TRUE(IsRefused("SUDO_UID=1000"));
	EXPECT_FALSE(IsRefused("SUDO_UID=")) << "root himself may build anywhere";
}

TEST_F(BuildScripts, BuildTheSourcesOfTheCheckoutInWhichTheyStandWhenItWasMovedOrCopied)
{
	const auto Configure = [this](const std::string& Checkout) { return Run("cd " + Checkout + " && \"$SCRIPTS/configure\" dev 2>Told"); };
	const auto Build = [this, &Configure](const std::string& Checkout)
	{
		EXPECT_EQ(Configure(Checkout), 0) << Checkout;
		EXPECT_EQ(Run("ninja -C " + Checkout + "/build/dev >/dev/null"), 0) << Checkout;
		// Built is a copy of the file Source, and Edit writes the name of the checkout into that
		// file. So the result tells whose sources were built.
		return Read((Checkout + "/build/dev/Built").c_str());
	};
	const auto Edit = [this](const std::string& Checkout) { Write((Checkout + "/Source").c_str(), Checkout); };
	fs::create_directory(Folder / "Original");
	fs::copy("CMakePresets.json", Folder / "Original");
	// The project uses no language, so CMake looks for no compiler. Built depends on Source and is
	// copied again when that changes.
	Write("Original/CMakeLists.txt", R"(
		cmake_minimum_required(VERSION 3.25)
		project(Small NONE)
		add_custom_command(OUTPUT Built DEPENDS ${CMAKE_SOURCE_DIR}/Source COMMAND cp ${CMAKE_SOURCE_DIR}/Source Built)
		add_custom_target(All ALL DEPENDS Built)
	)");
	Edit("Original");
	EXPECT_EQ(Build("Original"), "Original");

	// The copy takes the build folder along, whose CMake cache still names the folder Original.
	fs::copy(Folder / "Original", Folder / "Copy", fs::copy_options::recursive);
	Edit("Copy");
	// The first attempt in the copy fails on purpose. The next one has to succeed from the state
	// that this leaves behind.
	Write("Copy/CMakeLists.txt", "message(FATAL_ERROR \"a package is missing\")");
	EXPECT_NE(Configure("Copy"), 0);
	fs::copy_file(Folder / "Original/CMakeLists.txt", Folder / "Copy/CMakeLists.txt", fs::copy_options::overwrite_existing);
	EXPECT_EQ(Build("Copy"), "Copy");
	fs::rename(Folder / "Original", Folder / "Moved");
	// The old path is gone now, so a build that still pointed there would fail or show the wrong
	// name.
	Edit("Moved");
	EXPECT_EQ(Build("Moved"), "Moved");

	// A link to a checkout is no other one.
	fs::create_directory_symlink(Folder / "Moved", Folder / "Link");
	// Nothing was edited through the link, so the name in Source is still that of the folder
	// behind it.
	EXPECT_EQ(Build("Link"), "Moved");
	EXPECT_EQ(Read("Link/Told"), "");
}
