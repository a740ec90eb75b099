/*
 * Keeps one table of switches, from which the check of the command line and the usage text are
 * both made. Check looks for the project's and the engine's folders, then goes through the words:
 * CheckSwitch compares each switch with the table, and the one word without a dash is the map's
 * address, which Options judges last. The first mistake ends the check, with its reason in
 * OutError.
 */
#include "Switches.h"

#include "Containers/Set.h"
#include "HAL/FileManager.h"
#include "Logging/LogVerbosity.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"

// The second text is the form of the value. An empty one means that the switch takes none, and
// CheckSwitch tests the value itself for NUMBER; the other forms are only shown to the reader.
FServerSwitches::FServerSwitches()
	: Switches{
		{ TEXT("help"), TEXT(""), TEXT("shows this text") },
		{ TEXT("port"), TEXT("NUMBER"), TEXT("the UDP port where players connect; 7777 without it") },
		{ TEXT("tickrate"), TEXT("NUMBER"), TEXT("frames in a second; 't.TickRate' changes it later") },
		{ TEXT("project"), TEXT("FOLDER"), TEXT("where Config and Content are") },
		{ TEXT("userdir"), TEXT("FOLDER"), TEXT("where the folder Saved is, for saves, settings and logs") },
		{ TEXT("saveddir"), TEXT("FOLDER"), TEXT("the folder Saved itself") },
		{ TEXT("customconfig"), TEXT("NAME"), TEXT("lays Config/Custom/NAME over the configuration") },
		{ TEXT("dpcvars"), TEXT("NAME=VALUE,..."), TEXT("sets console variables") },
		{ TEXT("logcmds"), TEXT("\"CATEGORY LEVEL,...\""), TEXT("sets how much each category logs") },
		{ TEXT("log"), TEXT(""), TEXT("shows the whole log on the terminal, not only what matters to an operator") },
		{ TEXT("launcherid"), TEXT("NAME"), TEXT("the store that starts the server") },
		{ TEXT("launcherartifact"), TEXT("NAME"), TEXT("the release channel that it starts") },
		{ TEXT("allowbrokencontent"), TEXT(""), TEXT("starts although content files have mistakes") },
	}
{
	FLaunchWord::AppendFromConfig(TEXT("Switches"), Switches);
}

bool FServerSwitches::Check(const TArray<FString>& Words, FString& OutError) const
{
	// First of all: the project also says which switches there are.
	if (!IFileManager::Get().DirectoryExists(*FPaths::ProjectConfigDir()))
	{
		OutError = FString::Printf(TEXT("there is no project in '%s'"), *FPaths::ProjectDir());
		return false;
	}
	if (!IFileManager::Get().DirectoryExists(*FPaths::EngineConfigDir()))
	{
		OutError = FString::Printf(TEXT("the folder '%s' is missing"), *FPaths::EngineConfigDir());
		return false;
	}

	FString URL;
	TSet<FString> Names;
	for (const FString& Word : Words)
	{
		if (Word.StartsWith(TEXT("-")))
		{
			if (!CheckSwitch(Word, OutError) || !FLaunchWord::CheckHome(Word, OutError))
			{
				return false;
			}
			// Split leaves Name alone if there is no "=", so it starts as the whole word.
			// "-port=7777" and "-port=7778" both give "-port", and the second is refused. The set
			// ignores case, so "-Port" counts as the same.
			FString Name = Word, Value;
			Word.Split(TEXT("="), &Name, &Value);
			if (Names.Contains(Name))
			{
				OutError = FString::Printf(TEXT("'%s' is given twice"), *Name);
				return false;
			}
			Names.Add(Name);
		}
		else if (URL.IsEmpty())
		{
			URL = Word;
		}
		else
		{
			OutError = FString::Printf(TEXT("one map is enough: '%s' stands behind '%s'"), *Word, *URL);
			return false;
		}
	}
	// A lone quote both starts and ends the text, so the length is tested, too; the next check
	// then refuses it.
	if (URL.Len() > 1 && URL.StartsWith(TEXT("\"")) && URL.EndsWith(TEXT("\"")))
	{
		URL.MidInline(1, URL.Len() - 2);
	}
	if (URL.Contains(TEXT("\"")))
	{
		// The engine would read the address only to the next blank, or take the switches behind it for a part of it.
		OutError = FString::Printf(TEXT("'%s' has a quote inside"), *URL);
		return false;
	}
	return Options.Check(URL, OutError);
}

/** Returns whether the log understands a command. It would take a mistyped level for "Log". */
static bool IsLogCommand(const FString& Command)
{
	TArray<FString> Words;
	Command.ParseIntoArrayWS(Words);
	if (Words.Num() == 0 || Words[0] == TEXT("list") || Words[0] == TEXT("reset"))
	{
		return true;
	}
	const FString Level = Words.Last();
	// An unknown level is parsed as Log, so a mistyped "Vebose" comes back as "Log" and differs,
	// while "Warning" comes back unchanged. "Off" and "All" do not survive this round trip, so
	// they are named.
	return Words.Num() == 2 && (Level == TEXT("Off") || Level == TEXT("All") || Level == ToString(ParseLogVerbosityFromString(Level)));
}

// OutError must be empty on entry, because the result is read from it at the end.
bool FServerSwitches::CheckSwitch(const FString& Word, FString& OutError) const
{
	FString Name = Word.Mid(1), Value;
	// The first "=" divides, so "-dpcvars=a=1,b=2" has the value "a=1,b=2". bHasValue tells
	// "-log=" from "-log": both have an empty value, but only the second is right.
	const bool bHasValue = Word.Mid(1).Split(TEXT("="), &Name, &Value);
	const FLaunchWord* Switch = Switches.FindByPredicate([&Name](const FLaunchWord& Each) { return Each.Name == Name; });
	if (!Switch)
	{
		OutError = FString::Printf(TEXT("unknown switch '%s'"), *Word);
	}
	else if (!Switch->Value.IsEmpty() && Value.IsEmpty())
	{
		OutError = FString::Printf(TEXT("'-%s' needs a value: -%s=%s"), *Name, *Name, *Switch->Value);
	}
	else if (Switch->Value.IsEmpty() && bHasValue)
	{
		OutError = FString::Printf(TEXT("'-%s' takes no value"), *Name);
	}
	else if (Switch->Value == TEXT("NUMBER") && (!Value.IsNumeric() || FCString::Atod(*Value) <= 0.0))
	{
		// Zero and negative numbers end here as well; a fraction such as 29.97 passes.
		OutError = FString::Printf(TEXT("'%s' is no number for -%s"), *Value, *Name);
	}
	else if (Name == TEXT("port") && (Value.Contains(TEXT(".")) || FCString::Atod(*Value) > 65535.0))
	{
		// The value is known to be a number above zero by now, so only fractions and the upper end
		// are left: 65535 passes, 65536 does not.
		OutError = FString::Printf(TEXT("there is no port %s"), *Value);
	}
	else if (Name == TEXT("customconfig") && !IFileManager::Get().DirectoryExists(*(FPaths::ProjectConfigDir() + TEXT("Custom/") + Value)))
	{
		OutError = FString::Printf(TEXT("there is no folder Config/Custom/%s"), *Value);
	}
	else if (Name == TEXT("dpcvars"))
	{
		TArray<FString> Assignments;
		// Empty pieces are dropped, so a comma at the end does no harm. In "a=1,b" the piece "b"
		// is reported.
		Value.ParseIntoArray(Assignments, TEXT(","));
		const FString* Wrong = Assignments.FindByPredicate([](const FString& Each) { return !Each.Contains(TEXT("=")); });
		OutError = Wrong ? FString::Printf(TEXT("'%s' is no NAME=VALUE for -dpcvars"), **Wrong) : FString();
	}
	else if (Name == TEXT("logcmds"))
	{
		TArray<FString> Commands;
		Value.TrimQuotes().ParseIntoArray(Commands, TEXT(","));
		const FString* Wrong = Commands.FindByPredicate([](const FString& Each) { return !IsLogCommand(Each); });
		OutError = Wrong ? FString::Printf(TEXT("'%s' is no CATEGORY LEVEL for -logcmds"), **Wrong) : FString();
	}
	return OutError.IsEmpty();
}

FString FServerSwitches::GetUsage() const
{
	FString Usage = TEXT("Server [MAP[?OPTION=VALUE...]] [-SWITCH...]\n\n"
						 "Without a map, the server goes on with the newest save, unless the configuration says otherwise.\n"
						 "Console commands are read from standard input; 'quit' ends the server.\n\n");
	const auto AddWord = [&Usage](const TCHAR* Sign, const FLaunchWord& Word)
	{
		// "-port=NUMBER" has 12 characters and gets 18 blanks. The longest of the built-in forms,
		// that of -logcmds, has 29 and still fits; a longer one is not cut, but moves its help to
		// the right.
		const FString Form = Sign + Word.Name + (Word.Value.IsEmpty() ? TEXT("") : TEXT("=")) + Word.Value;
		Usage += TEXT("  ") + Form.RightPad(30) + TEXT(" ") + Word.Help + TEXT("\n");
	};
	for (const FLaunchWord& Switch : Switches)
	{
		AddWord(TEXT("-"), Switch);
	}
	Usage += TEXT("\n");
	for (const FLaunchWord& Option : Options.GetAll())
	{
		if (!Option.Help.IsEmpty())
		{
			AddWord(TEXT("?"), Option);
		}
	}
	return Usage;
}
