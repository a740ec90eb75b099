// What gdb shows of names, texts, containers and object pointers: see Engine/CoreUObject/Printers.py.

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <regex>

#include "Containers/EnumAsByte.h"
#include "Containers/Map.h"
#include "Containers/Set.h"
#include "Internationalization/Text.h"
#include "Logging/LogVerbosity.h"
#include "ObjectKinds.h"
#include "Templates/SubclassOf.h"
#include "UObject/Package.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/StrongObjectPtr.h"
#include "UObject/UObjectArray.h"
#include "UObject/WeakObjectPtr.h"

namespace
{
	struct FShown
	{
		std::string Expression; // for gdb
		std::string Text; // what gdb prints, with 0x for each address
	};

	// Each expression is evaluated in the frame of LookAt, so it must start from its parameter
	// Values and use the member names of FValues.
	const FShown ShownValues[] = {
		{ "Values.EmptyString", R"("")" },
		{ "Values.String", R"(u"Zähler \"7\"")" },
		{ "Values.Name", R"("Light_12")" },
		{ "Values.NoName", R"("None")" },
		{ "Values.EmptyText", R"("")" },
		{ "Values.PlainText", R"(u"plain")" },
		{ "Values.LocalizedText", R"(u"Tin Plate")" },
		{ "Values.NumberText", R"(u"1,234")" },
		{ "Values.UnreadText", "<a text that nothing has read yet>" },
		{ "Values.Verbosity", "ELogVerbosity::Warning" },
		{ "Values.Numbers", "TArray of 3 = {3, 1, 2}" },
		{ "Values.InlineNumbers", "TArray of 2 = {5, 6}" },
		{ "Values.SpilledNumbers", "TArray of 3 = {5, 6, 7}" },
		{ "Values.FixedNumbers", "TArray of 1 = {8}" },
		{ "Values.Names", R"(TSet of 2 = {"A", "C"})" },
		{ "Values.Map", R"(TMap of 2 = {["Tin"] = 4, ["Clay"] = 5})" },
		{ "Values.Object", "0x TestNode /Game/Shown.Node" },
		{ "Values.Strong", "0x TestNode /Game/Shown.Node:Inner" },
		{ "Values.Weak", "0x TestNode /Game/Shown.Node:Inner" },
		{ "Values.Lost", "<destroyed>" },
		{ "Values.Class", "0x Class /Script/TestCoreUObject.TestNode" },
		{ "Values.Soft", R"("/Game/Shown.Node:Inner")" },
		{ "Values.Null", "nullptr" },
		// A debugger also shows variables whose constructor has not run yet.
		{ "*(FString*)Values.NotBuilt", "<not a valid FString>" },
		{ "*(FName*)Values.NotBuilt", "<not a valid FName>" },
		{ "*(FText*)Values.NotBuilt", "<not a valid FText>" },
		{ "*(UObject**)Values.NotBuilt", "0x <not a valid object>" },
	};

	// Members are initialized in the order of declaration: Object must precede Strong, whose outer
	// it is, and Strong must precede Weak and Soft.
	struct FValues
	{
		FString EmptyString;
		FString String = TEXT("Zähler \"7\"");
		FName Name = TEXT("Light_12");
		FName NoName;
		FText EmptyText;
		FText PlainText = FText::FromString(TEXT("plain"));
		FText LocalizedText = NSLOCTEXT("Printers", "Plate", "Tin Plate");
		FText NumberText = FText::AsNumber(1234);
		// The same number as NumberText, but left unread, so that its string has not been built
		// when the debugger looks.
		FText UnreadText = FText::AsNumber(1234);
		TEnumAsByte<ELogVerbosity::Type> Verbosity = ELogVerbosity::Warning;
		TArray<int32> Numbers = { 3, 1, 2 };
		TArray<int32, TInlineAllocator<2>> InlineNumbers = { 5, 6 };
		// One element more than the inline room holds, so the elements move to the heap.
		TArray<int32, TInlineAllocator<2>> SpilledNumbers = { 5, 6, 7 };
		TArray<int32, TFixedAllocator<2>> FixedNumbers = { 8 };
		TSet<FName> Names = { TEXT("A"), TEXT("B"), TEXT("C") };
		TMap<FName, int32> Map = { { TEXT("Tin"), 4 }, { TEXT("Clay"), 5 } };
		UObject* Object = NewObject<UTestNode>(CreatePackage(TEXT("/Game/Shown")), TEXT("Node"));
		TObjectPtr<UTestNode> Strong = NewObject<UTestNode>(Object, TEXT("Inner"));
		TWeakObjectPtr<UTestNode> Weak = Strong;
		// Nothing else refers to this node, so the collection in the test destroys it.
		TWeakObjectPtr<UTestNode> Lost = NewObject<UTestNode>();
		TSubclassOf<UObject> Class = UTestNode::StaticClass();
		TSoftObjectPtr<UTestNode> Soft = Strong.Get();
		UTestNode* Null = nullptr;
		uint64 NotBuilt[2] = { 0xcdcdcdcdcdcdcdcd, 0xcdcdcdcdcdcdcdcd };
	};

	/** The debugger stops here. */
	[[gnu::noinline]] void LookAt(const FValues& Values) { asm volatile("" : : "r"(&Values)); }

	/** Runs a command of the shell, and returns the lines that it prints as "Key=Text", with 0x for each address. */
	std::map<std::string, std::string> ReadLines(const std::string& Command)
	{
		std::map<std::string, std::string> Lines;
		FILE* const Pipe = popen(Command.c_str(), "r");
		char Buffer[4096];
		while (fgets(Buffer, sizeof(Buffer), Pipe))
		{
			std::smatch Match;
			// Addresses differ from run to run, so they are cut down to 0x before comparing.
			const std::string Line = std::regex_replace(Buffer, std::regex("0x[0-9a-f]+"), "0x");
			// The key ends at the first equals sign, so a text such as ["Tin"] = 4 stays whole.
			// fgets keeps the line break, which the pattern therefore expects.
			if (std::regex_match(Line, Match, std::regex("(.*?)=(.*)\n")))
			{
				Lines[Match[1]] = Match[2];
			}
		}
		pclose(Pipe);
		return Lines;
	}
}

TEST(Printers, ShowValuesInALiveProcessAndInItsCoreFile)
{
	// The debugger runs this test in a second process.
	if (std::getenv("IS_DEBUGGED"))
	{
		FValues Values;
		Values.NumberText.ToString();
		// Leaves a hole between A and C that the printer has to skip.
		Values.Names.Remove(TEXT("B"));
		// Values lies on the stack, where the collector does not look. Holding Inner also keeps
		// Node, its outer.
		const TStrongObjectPtr<UObject> Holder(Values.Strong);
		CollectGarbage(RF_NoFlags);
		LookAt(Values);
		return;
	}
#ifdef WITH_SANITIZER
	GTEST_SKIP() << "A sanitizer reserves more memory than a core file can hold.";
#endif
	// Running a trivial program shows that gdb is present and also allowed to start and trace a
	// process.
	if (std::system("gdb -nx -batch -ex run true 2>&1 | grep -q 'exited normally'") != 0)
	{
		GTEST_SKIP() << "gdb is not installed, or this machine does not let it run programs.";
	}

	const std::string Folder = testing::TempDir() + "Printers-" + std::to_string(getpid());
	std::filesystem::create_directory(Folder);
	std::ofstream Commands(Folder + "/Commands");
	const auto Print = [&Commands](const char* Target)
	{
		for (const FShown& Value : ShownValues)
		{
			// The leading line break makes the key start a line of its own, whatever the program
			// printed before. "output" ends without a line break, so one is echoed after it.
			Commands << "echo \\n" << Target << " " << Value.Expression << "=\noutput " << Value.Expression << "\necho \\n\n";
		}
	};
	Commands << "source Engine/CoreUObject/Printers.py\nbreak LookAt\nrun\n";
	Print("Live");
	// The core file is written while the process still stands in LookAt, so the same expressions
	// work on it afterwards.
	Commands << "generate-core-file " << Folder << "/Core\nkill\ncore-file " << Folder << "/Core\n";
	Print("Core");
	// Writes out what is still buffered, before gdb reads the file.
	Commands.close();

	// Resolved here, because in the shell or in gdb the link would lead to that program instead.
	const std::string Program = std::filesystem::read_symlink("/proc/self/exe").string();
	// The variable passes through gdb to the second process and sends it into the branch above.
	std::map<std::string, std::string> Lines = ReadLines(
		"LC_ALL=C.UTF-8 IS_DEBUGGED=1 gdb -nx -batch -x " + Folder + "/Commands --args \"" + Program + "\" --gtest_filter=Printers.* 2>/dev/null");
	std::filesystem::remove_all(Folder);
	for (const FShown& Value : ShownValues)
	{
		// A key that was not printed yields an empty string, which matches none of the expected
		// texts and so fails.
		EXPECT_EQ(Lines["Live " + Value.Expression], Value.Text) << Value.Expression;
		EXPECT_EQ(Lines["Core " + Value.Expression], Value.Text) << Value.Expression;
	}
}
