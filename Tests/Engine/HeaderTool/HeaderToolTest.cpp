/*
 * Runs the header tool as a separate process over small headers written to a temporary folder, and
 * judges it by its exit code, its printed errors and the files it leaves in the folder "out".
 * Write puts a header in place, Run starts the tool on the named headers and sources, and Read
 * fetches a generated file. The tests cover errors and their lines, output kept when a run fails
 * or nothing changes, the placing of tables, types from other modules, and conditions. Runs within
 * one test share the folder, so a later run meets the files of an earlier one.
 */
#include <gtest/gtest.h>

#include <sys/wait.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace
{
	struct FRun
	{
		// Stays at -1 until the tool has ended; an exit code lies between 0 and 255, so the two
		// cannot be confused.
		int ExitCode = -1;
		std::string Output;
	};

	/** A folder with headers, and the tool that reads them. */
	class HeaderTool : public testing::Test
	{
	protected:
		// The process id keeps test programs that run side by side apart. Tests within one process
		// get the same path, so TearDown has to remove the folder before the next one starts.
		const fs::path Folder = fs::temp_directory_path() / ("HeaderTool." + std::to_string(getpid()));

		void SetUp() override { fs::create_directories(Folder / "Module/Public"); }
		void TearDown() override { fs::remove_all(Folder); }

		// The temporary stream closes at the end of the statement, so the text is written out
		// before a later Run starts the tool. A file of the same name is replaced.
		void Write(const std::string& Name, const std::string& Text) const { std::ofstream(Folder / "Module/Public" / Name) << Text; }

		std::string Read(const std::string& Name) const
		{
			// A file that cannot be opened reads as an empty string, so a missing file and an
			// empty one look alike to the caller.
			std::ifstream File(Folder / "out" / Name);
			return std::string(std::istreambuf_iterator<char>(File), {});
		}

		// Headers and Sources are names inside Module/Public. More goes into the command as it
		// stands, so it must begin with a space.
		FRun Run(const std::vector<std::string>& Headers, const std::vector<std::string>& Sources = {}, const std::string& More = "") const
		{
			// Writes one full path per line and returns the path of the list. The stream closes
			// when the lambda returns, so both lists are complete before popen starts the command.
			const auto List = [&](const char* Name, const std::vector<std::string>& Files)
			{
				std::ofstream Stream(Folder / Name);
				for (const std::string& File : Files)
				{
					Stream << (Folder / "Module/Public" / File).string() << "\n";
				}
				return (Folder / Name).string();
			};
			// The link leads to the running test program, so the tool must lie in the same folder
			// as the tests, whatever the current directory is.
			const fs::path Tool = fs::read_symlink("/proc/self/exe").parent_path() / "HeaderTool";
			// popen hands over standard output alone; 2>&1 adds the error stream to it, so Output
			// holds both.
			const std::string Command = "\"" + Tool.string() + "\" --module Module --out " + (Folder / "out").string() + " --root "
				+ (Folder / "Module").string() + " --units 2 --headers " + List("headers", Headers) + " --sources " + List("sources", Sources) + More + " 2>&1";
			FRun Result;
			FILE* Pipe = popen(Command.c_str(), "r");
			std::array<char, 4096> Buffer;
			// fread returns 0 at the end of the stream, which ends the loop. The pipe is drained
			// before pclose, since closing it early could cut off a tool that is still writing.
			while (const size_t Count = fread(Buffer.data(), 1, Buffer.size(), Pipe))
			{
				Result.Output.append(Buffer.data(), Count);
			}
			// pclose waits for the command and returns a wait status, from which WEXITSTATUS takes
			// the exit code.
			Result.ExitCode = WEXITSTATUS(pclose(Pipe));
			return Result;
		}
	};

	// Has to stay above Begin and BeginStruct: globals of one source file are initialized in
	// order, and both copy this text.
	const std::string Include = "#include \"X.generated.h\"\n";
	const std::string Begin = Include + "UCLASS()\nclass UX : public UObject {\nGENERATED_BODY()\n"; // the next line is line 5
	const std::string BeginStruct = Include + "USTRUCT()\nstruct FX {\nGENERATED_BODY()\n";
}

/** Whatever the tool cannot read it names, with the line and the reason. */
TEST_F(HeaderTool, NamesWhatItCannotRead)
{
	struct FCase
	{
		std::string Text;
		int Line;
		std::string Reason;
	};
	const FCase Cases[] = {
		{ Begin + "UPROPERTY()\nFUnknown Thing;\n};", 6, "unknown type 'FUnknown'" },
		{ Begin + "UPROPERTY()\nTObjectPtr<UUnknown> Thing;\n};", 6, "unknown class 'UUnknown'" },
		{ Begin + "UPROPERTY()\nTScriptInterface<IUnknown> Thing;\n};", 6, "unknown interface 'IUnknown'" },
		{ Begin + "UPROPERTY()\nint32* Thing;\n};", 6, "unknown class 'int32'" },
		{ Begin + "UPROPERTY()\nTSharedPtr<int32> Thing;\n};", 6, "'TSharedPtr' cannot be described" },
		{ Begin + "UPROPERTY()\nTLazyObjectPtr<UObject> Thing;\n};", 6, "'TLazyObjectPtr' cannot be described" },
		{ Begin + "UPROPERTY()\nUObject Thing;\n};", 6, "held by pointer" },
		{ Begin + "UPROPERTY()\nint32 A, B;\n};", 6, "declaration of its own" },
		{ Begin + "UPROPERTY()\nint32 A\n};", 7, "expected ';' after the member A" },
		{ Begin + "UPROPERTY()\nuint8 A : 3;\n};", 6, "one bit" },
		{ Begin + "UPROPERTY()\nint32 A[2][3];\n};", 6, "one dimension" },
		{ Begin + "UPROPERTY()\nvoid A();\n};", 6, "UPROPERTY in front of a function" },
		{ Begin + "UPROPERTY(SafeGame)\nint32 A;\n};", 5, "unknown specifier 'SafeGame'" },
		{ Begin + "UPROPERTY(ReplicatedUsing = OnRep_A)\nint32 A;\n};", 6, "OnRep_A of A is no UFUNCTION" },
		{ Begin + "UPROPERTY(NotReplicated)\nint32 A;\n};", 5, "belongs to members of structures" },
		{ Begin + "UPROPERTY(BlueprintAssignable)\nint32 A;\n};", 6, "only multicast delegates" },
		{ Begin + "UFUNCTION(Server)\nvoid A();\n};", 5, "must say 'Reliable' or 'Unreliable'" },
		{ Begin + "UFUNCTION(Server, Reliable)\nbool A();\n};", 6, "A: a remote call returns nothing" },
		{ Begin + "UFUNCTION(Client, Reliable)\nvoid A(int32& Out);\n};", 6, "A: a remote call cannot give values back" },
		{ Begin + "UFUNCTION(Server, Client, Reliable)\nvoid A();\n};", 5, "only one of" },
		{ Begin + "UFUNCTION(Reliable)\nvoid A();\n};", 5, "belong to remote calls" },
		{ Begin + "UFUNCTION(BlueprintNativeEvent)\nvoid A() {}\n};", 6, "the body of A is generated; write A_Implementation" },
		{ Begin + "UFUNCTION(BlueprintNativeEvent)\nvirtual void A();\n};", 6, "cannot be virtual" },
		{ Begin + "UFUNCTION()\nvoid A(int32);\n};", 6, "expected the name of a parameter, found ')'" },
		{ Begin + "UFUNCTION()\nvoid A();\nUFUNCTION()\nvoid A(int32 B);\n};", 8, "cannot be overloaded" },
		{ Begin + "struct FInner { UPROPERTY() int32 A; };\n};", 5, "UPROPERTY inside something that is not marked itself" },
		{ Begin + "#if SOMETHING_ELSE\nUPROPERTY()\nint32 A;\n#endif\n};", 6, "UPROPERTY depends on a condition that cannot be decided here (line 5)" },
		{ Begin + "#if SOMETHING_ELSE\n#else\nUPROPERTY()\nint32 A;\n#endif\n};", 7, "UPROPERTY depends on a condition" },
		{ Begin + "UX(int32 Number);\n};", 2, "needs a constructor" },
		{ Begin + "int32 A;\n", 3, "the body of UX does not end" },
		{ BeginStruct + "UPROPERTY(Replicated)\nint32 A;\n};", 5, "replicated with their owner" },
		{ BeginStruct + "UFUNCTION()\nvoid A();\n};", 5, "structures have no described functions" },
		{ Include + "UCLASS()\nclass UX : public UObject { };", 2, "UX has no GENERATED_BODY()" },
		{ Include + "UCLASS()\nclass UX : public FOther { GENERATED_BODY() };", 2, "'FOther' is none" },
		{ Include + "UCLASS()\nclass FX : public UObject { GENERATED_BODY() };", 2, "must begin with U or A" },
		{ Include + "UCLASS(Within = Nobody)\nclass UX : public UObject { GENERATED_BODY() };", 2, "unknown class 'Nobody'" },
		{ Include + "UINTERFACE()\nclass UX : public UInterface { GENERATED_BODY() };", 2, "needs a class IX" },
		{ Include + "UENUM()\nenum class EX { A, = 5 };", 3, "expected the name of an enumerator" },
		{ Include + "namespace N {\nUSTRUCT()\nstruct FX { GENERATED_BODY() };\n}", 3, "inside a namespace" },
		{ Include + "DECLARE_DYNAMIC_DELEGATE_TenParams(FX, int32, A);", 2, "unknown kind of delegate" },
		{ Include + "DECLARE_DYNAMIC_DELEGATE_TwoParams(FX, int32, A);", 2, "expected ',' before a parameter" },
		{ Include + "USTRUCT()\nstruct FX { GENERATED_BODY() };\nUSTRUCT()\nstruct FX { GENERATED_BODY() };", 4, "already a type named FX" },
		{ Include + "#include \"Other.h\"\nUSTRUCT()\nstruct FX { GENERATED_BODY() };", 2, "must be the last include" },
		{ "USTRUCT()\nstruct FX { GENERATED_BODY() };", 1, "must include \"X.generated.h\"" },
		{ Include + "/* open", 2, "this comment does not end" },
		{ Include + "#if 1\n", 2, "this #if has no #endif" },
	};
	for (const FCase& Case : Cases)
	{
		Write("X.h", Case.Text);
		const FRun Result = Run({ "X.h" });
		const std::string Place = (Folder / "Module/Public/X.h").string() + ":" + std::to_string(Case.Line) + ": error: ";
		EXPECT_EQ(Result.ExitCode, 1) << Case.Text;
		// The place must open the output, so a message about any other line printed before it
		// fails the case. The reason may stand anywhere after it.
		EXPECT_TRUE(Result.Output.starts_with(Place)) << Case.Text << "\n" << Result.Output;
		EXPECT_NE(Result.Output.find(Case.Reason), std::string::npos) << Case.Text << "\n" << Result.Output;
	}
}

/** One run names the mistakes of all headers, and leaves the files of the last good run alone. */
TEST_F(HeaderTool, NamesTheMistakesOfAllHeadersAtOnce)
{
	Write("A.h", "#include \"A.generated.h\"\nUSTRUCT()\nstruct FA { GENERATED_BODY() };");
	// A good run comes first, so that there is an A.gen.cpp which the failing run could damage.
	ASSERT_EQ(Run({ "A.h" }).ExitCode, 0);
	const std::string Before = Read("A.gen.cpp");

	Write("A.h", "#include \"A.generated.h\"\nUSTRUCT()\nstruct FA { GENERATED_BODY()\nUPROPERTY() int32 };");
	Write("B.h", "#include \"B.generated.h\"\nUSTRUCT()\nstruct FB { GENERATED_BODY()\nUPROPERTY() };");
	const FRun Result = Run({ "A.h", "B.h" });
	EXPECT_EQ(Result.ExitCode, 1);
	EXPECT_NE(Result.Output.find("A.h:4: error"), std::string::npos) << Result.Output;
	EXPECT_NE(Result.Output.find("B.h:4: error"), std::string::npos) << Result.Output;
	EXPECT_EQ(Read("A.gen.cpp"), Before);
}

/** A file that would not change keeps its time, or everything that includes it is compiled again. */
TEST_F(HeaderTool, RewritesOnlyWhatChanged)
{
	Write("A.h", "#include \"A.generated.h\"\nUSTRUCT()\nstruct FA { GENERATED_BODY() };");
	Write("B.h", "#include \"B.generated.h\"\nUSTRUCT()\nstruct FB { GENERATED_BODY() };");
	Write("Plain.h", "struct FPlain {};");
	ASSERT_EQ(Run({ "A.h", "B.h", "Plain.h" }).ExitCode, 0);

	// Setting the times back by an hour makes a rewrite visible even if the second run follows at
	// once or the file system keeps coarse times.
	const fs::file_time_type Old = fs::file_time_type::clock::now() - std::chrono::hours(1);
	size_t Files = 0;
	for (const fs::directory_entry& File : fs::directory_iterator(Folder / "out"))
	{
		fs::last_write_time(File, Old);
		++Files;
	}
	EXPECT_EQ(Files, 9u); // two for each header, two shared units and the list of types

	Write("B.h", "#include \"B.generated.h\"\nUSTRUCT()\nstruct FB { GENERATED_BODY()\nUPROPERTY() int32 Count; };");
	ASSERT_EQ(Run({ "A.h", "B.h", "Plain.h" }).ExitCode, 0);
	for (const fs::directory_entry& File : fs::directory_iterator(Folder / "out"))
	{
		// Compares two truths, so it fails both when B.gen.cpp keeps its old time and when any
		// other file gets a new one.
		EXPECT_EQ(fs::last_write_time(File) != Old, File.path().filename() == "B.gen.cpp") << File.path();
	}
}

/** The tables stand in the source that asks for them, all others in one of the shared units; never in both. */
TEST_F(HeaderTool, PutsTablesIntoTheirSource)
{
	Write("A.h", "#include \"A.generated.h\"\nUSTRUCT()\nstruct FA { GENERATED_BODY() };");
	Write("B.h", "#include \"B.generated.h\"\nUSTRUCT()\nstruct FB { GENERATED_BODY() };");
	// The mention of B stands in a comment and must not count. If it did, B would be missing from
	// the shared units checked below.
	Write("A.cpp", "#include \"A.h\"\n#include UE_INLINE_GENERATED_CPP_BY_NAME(A)\n// not this one: UE_INLINE_GENERATED_CPP_BY_NAME(B)\n");
	ASSERT_EQ(Run({ "A.h", "B.h" }, { "A.cpp" }).ExitCode, 0);
	// The units are joined, so it does not matter which of the two receives B. The exact
	// comparison also rules out A, a second copy of B and any other text.
	const std::string Units = Read("Module.0.gen.cpp") + Read("Module.1.gen.cpp");
	EXPECT_EQ(Units, "#include \"B.gen.cpp\"\n");
}

/** A module above knows the types, bases and functions of those below it by their lists alone. */
TEST_F(HeaderTool, ReadsTheTypesOfOtherModules)
{
	Write("Low.h",
		"#include \"Low.generated.h\"\nDECLARE_DYNAMIC_DELEGATE(FOnLow);\n"
		"UCLASS()\nclass ULow : public UObject {\nGENERATED_BODY()\npublic:\nDECLARE_DYNAMIC_MULTICAST_DELEGATE(FOnInner);\nUFUNCTION()\nvoid OnRep_Low();\n};");
	ASSERT_EQ(Run({ "Low.h" }).ExitCode, 0);
	const fs::path Types = Folder / "Low.types";
	// Run names the module "Module" each time, so the next run would write its own list to the
	// same place. Moving this one away keeps it intact for --types.
	fs::rename(Folder / "out/Module.types", Types);

	// Needs four things from the list: the base ULow, its function OnRep_Low, the global delegate
	// FOnLow, and FOnInner, which is found through the base because it is declared inside ULow.
	Write("High.h",
		"#include \"High.generated.h\"\nUCLASS()\nclass UHigh : public ULow {\nGENERATED_BODY()\n"
		"UPROPERTY(ReplicatedUsing = OnRep_Low)\nFOnLow Low;\nUPROPERTY()\nFOnInner Inner;\n};");
	const FRun Result = Run({ "High.h" }, {}, " --types " + Types.string());
	EXPECT_EQ(Result.ExitCode, 0) << Result.Output;
	EXPECT_NE(Read("High.gen.cpp").find("&Z_ULow_FOnInner"), std::string::npos);
	// The same header without the list must fail, which shows that the list is what made the names
	// known.
	EXPECT_EQ(Run({ "High.h" }).ExitCode, 1);
}

/** Conditions decide what is described; unknown ones do not matter around code without markup. */
TEST_F(HeaderTool, FollowsConditions)
{
	// FUnknown would stop the run, so the exit code alone proves that the Hidden members are
	// skipped. The first #elif can be decided although SOMETHING is unknown, because WITH_EDITOR
	// is 0 and settles the &&. Both branches around Plain open two braces and only two are closed
	// after them, so a reader that counted both branches would never find the end of UX.
	Write("X.h", "#ifndef X_H\n#define X_H\n" + Begin + R"(
#if WITH_EDITORONLY_DATA
	UPROPERTY() FUnknown Hidden1;
#elif !defined(WITH_SERVER_CODE) || (WITH_EDITOR && SOMETHING)
	UPROPERTY() FUnknown Hidden2;
#else
	UPROPERTY() int32 Shown1;
#endif
#if 0
	#if SOMETHING
	UPROPERTY() FUnknown Hidden3;
	#endif
#elif defined(WITH_SERVER_CODE) && WITH_SERVER_CODE /* the server */ && !CPP
	UPROPERTY() int32 Shown2;
#endif
#ifdef SOMETHING
	void Plain() { if (true) {
#else
	void Plain() { if (false) {
#endif
	} }
	UPROPERTY() int32 Shown3;
};
#endif
)");
	const FRun Result = Run({ "X.h" });
	ASSERT_EQ(Result.ExitCode, 0) << Result.Output;
	const std::string Text = Read("X.gen.cpp");
	for (const char* Shown : { "\"Shown1\"", "\"Shown2\"", "\"Shown3\"" })
	{
		EXPECT_NE(Text.find(Shown), std::string::npos) << Shown;
	}
}
