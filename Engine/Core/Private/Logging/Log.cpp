/*
 * Keeps the verbosity of log categories and carries messages to GLog. A category registers when it
 * is constructed and unregisters when it is destroyed. One registry behind one lock holds both the
 * live categories and the verbosities asked for by name, so a setting may arrive before its
 * category does. FMsg::Log first asks FClientLogScope::Admit, which limits how much a client may
 * cause to be logged on the current thread. FMsg::Fatal goes past that limit and ends the process.
 */
#include "Logging/LogMacros.h"

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "HAL/PlatformTime.h"
#include "Logging/ClientLogScope.h"
#include "Logging/LogSuppressionInterface.h"
#include "Math/UnrealMathUtility.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/OutputDeviceHelper.h"
#include "Misc/Parse.h"
#include "Misc/ScopeLock.h"

#include <cstdio>
#include <cstdlib>
#include <utility>

namespace
{
	constexpr const TCHAR* VerbosityNames[] = { TEXT("NoLogging"), TEXT("Fatal"), TEXT("Error"), TEXT("Warning"), TEXT("Display"), TEXT("Log"), TEXT("Verbose"),
		TEXT("VeryVerbose") };

	// It is never destroyed, because static categories unregister from it until the very end.
	struct FLogCategories
	{
		// ProcessCmdString holds this lock while it calls SetVerbosity, which takes it again, so
		// it must be a lock that one thread can take repeatedly.
		FCriticalSection Lock;
		TArray<FLogCategoryBase*> Loaded;
		// Verbosities set by name, kept even if no such category is loaded, so that
		// AssociateSuppress can apply them to one constructed later.
		TMap<FName, ELogVerbosity::Type> Wanted;

		static FLogCategories& Get()
		{
			// Creation on first use lets static categories register in whatever order their files
			// are initialised.
			static FLogCategories& Categories = *new FLogCategories();
			return Categories;
		}
	};
}

const TCHAR* ToString(ELogVerbosity::Type Verbosity)
{
	// Bits outside the mask are dropped first, and the range check keeps a masked value without a
	// name from reading past the table.
	const uint32 Level = Verbosity & ELogVerbosity::VerbosityMask;
	return Level < ELogVerbosity::NumVerbosity ? VerbosityNames[Level] : TEXT("Unknown");
}

// Accepts the names in VerbosityNames plus the aliases "Off" and "All". Unknown text gives Log
// instead of an error.
ELogVerbosity::Type ParseLogVerbosityFromString(const FString& VerbosityString)
{
	if (VerbosityString == TEXT("Off"))
	{
		return ELogVerbosity::NoLogging;
	}
	if (VerbosityString == TEXT("All"))
	{
		return ELogVerbosity::All;
	}
	for (uint8 Level = 0; Level < ELogVerbosity::NumVerbosity; ++Level)
	{
		if (VerbosityString == VerbosityNames[Level])
		{
			return ELogVerbosity::Type(Level);
		}
	}
	return ELogVerbosity::Log;
}

FLogCategoryBase::FLogCategoryBase(const TCHAR* InCategoryName, ELogVerbosity::Type InDefaultVerbosity, ELogVerbosity::Type InCompileTimeVerbosity)
	: Verbosity(InDefaultVerbosity)
	, DefaultVerbosity(InDefaultVerbosity)
	, MaxVerbosity(InCompileTimeVerbosity)
	, CategoryName(InCategoryName)
{
	// The reset comes before the registration, so that a verbosity already wanted for this name
	// replaces the default and not the other way round.
	ResetFromDefault();
	FLogSuppressionInterface::Get().AssociateSuppress(this);
}

FLogCategoryBase::~FLogCategoryBase() { FLogSuppressionInterface::Get().DisassociateSuppress(this); }

// Limits the level to MaxVerbosity: VeryVerbose asked of a category compiled up to Log gives Log.
// The relaxed atomic store keeps the byte whole for atomic readers on other threads, but orders no
// other memory.
void FLogCategoryBase::SetVerbosity(ELogVerbosity::Type NewVerbosity)
{
	const uint8 Level = NewVerbosity & ELogVerbosity::VerbosityMask;
	__atomic_store_n(&Verbosity, Level < MaxVerbosity ? Level : uint8(MaxVerbosity), __ATOMIC_RELAXED);
}

FLogSuppressionInterface& FLogSuppressionInterface::Get()
{
	static FLogSuppressionInterface Instance;
	return Instance;
}

void FLogSuppressionInterface::AssociateSuppress(FLogCategoryBase* Category)
{
	FLogCategories& Categories = FLogCategories::Get();
	FScopeLock Guard(&Categories.Lock);
	Categories.Loaded.Add(Category);
	if (const ELogVerbosity::Type* Wanted = Categories.Wanted.Find(Category->GetCategoryName()))
	{
		Category->SetVerbosity(*Wanted);
	}
}

void FLogSuppressionInterface::DisassociateSuppress(FLogCategoryBase* Category)
{
	FLogCategories& Categories = FLogCategories::Get();
	FScopeLock Guard(&Categories.Lock);
	// The loops over Loaded hold the same lock, so none of them can still be using the category
	// once this returns.
	Categories.Loaded.Remove(Category);
}

void FLogSuppressionInterface::SetVerbosity(const FName& Category, ELogVerbosity::Type Verbosity)
{
	FLogCategories& Categories = FLogCategories::Get();
	FScopeLock Guard(&Categories.Lock);
	Categories.Wanted.Add(Category, Verbosity);
	// The loop goes on after a match, because categories defined in separate files can share a
	// name.
	for (FLogCategoryBase* Loaded : Categories.Loaded)
	{
		if (Loaded->GetCategoryName() == Category)
		{
			Loaded->SetVerbosity(Verbosity);
		}
	}
}

bool FLogSuppressionInterface::HasCategory(const FName& Category) const
{
	FLogCategories& Categories = FLogCategories::Get();
	FScopeLock Guard(&Categories.Lock);
	return Categories.Loaded.ContainsByPredicate([&Category](const FLogCategoryBase* Loaded) { return Loaded->GetCategoryName() == Category; });
}

void FLogSuppressionInterface::ProcessConfigAndCommandLine()
{
	// The configuration is applied first, so the command line wins where both name the same
	// category.
	GConfig->ForEachEntry(
		[this](const TCHAR* Key, const TCHAR* Value) { SetVerbosity(FName(Key), ParseLogVerbosityFromString(Value)); }, TEXT("Core.Log"), GEngineIni);
	FString Commands;
	if (FParse::Value(FCommandLine::Get(), TEXT("LogCmds="), Commands, false))
	{
		ProcessCmdString(Commands.TrimQuotes());
	}
}

// Runs comma-separated commands from left to right: "global Warning, LogNet Verbose" sets the
// loaded categories to Warning and then raises LogNet, within its compile-time maximum. Answers go
// to GLog if Output is null.
void FLogSuppressionInterface::ProcessCmdString(const FString& Command, FOutputDevice* Output)
{
	FLogCategories& Categories = FLogCategories::Get();
	FScopeLock Guard(&Categories.Lock);
	FOutputDevice& Answer = Output ? *Output : *GLog;

	TArray<FString> Commands;
	Command.ParseIntoArray(Commands, TEXT(","));
	for (const FString& One : Commands)
	{
		TArray<FString> Words;
		One.ParseIntoArrayWS(Words);
		if (Words.Num() == 0)
		{
			continue;
		}
		if (Words[0] == TEXT("reset"))
		{
			// The wanted values go too, or a category constructed after the reset would still
			// receive an old one.
			Categories.Wanted.Empty();
			for (FLogCategoryBase* Category : Categories.Loaded)
			{
				Category->ResetFromDefault();
			}
		}
		else if (Words[0] == TEXT("list"))
		{
			for (const FLogCategoryBase* Category : Categories.Loaded)
			{
				const FString Name = Category->GetCategoryName().ToString();
				if (Words.Num() < 2 || Name.Contains(Words[1]))
				{
					Answer.Logf(TEXT("%s %s"), *Name, ToString(Category->GetVerbosity()));
				}
			}
		}
		else if (Words.Num() == 2 && Words[0] == TEXT("global"))
		{
			// This reaches the categories loaded now; one constructed later under a new name keeps
			// its default. SetVerbosity changes Wanted but not the array being walked here.
			for (const FLogCategoryBase* Category : Categories.Loaded)
			{
				SetVerbosity(Category->GetCategoryName(), ParseLogVerbosityFromString(Words[1]));
			}
		}
		else if (Words.Num() == 2)
		{
			SetVerbosity(FName(*Words[0]), ParseLogVerbosityFromString(Words[1]));
		}
		else
		{
			Answer.Logf(TEXT("Not understood: \"%s\". Try: list [text] | reset | <category|global> <verbosity>"), *One);
		}
	}
}

void FMsg::Log(const ANSICHAR* File, int32 Line, const FLogCategoryBase& Category, ELogVerbosity::Type Verbosity, const FString& Message)
{
	Log(File, Line, Category.GetCategoryName(), Verbosity, Message);
}

void FMsg::Log(const ANSICHAR* File, int32 Line, const FName& Category, ELogVerbosity::Type Verbosity, const FString& Message)
{
	// A copy, because Admit may shorten and rewrite the text.
	FString Text = Message;
	int32 NumLeftOut = 0;
	if (!FClientLogScope::Admit(Verbosity, Text, NumLeftOut))
	{
		return;
	}
	if (NumLeftOut > 0)
	{
		// The notice goes out ahead of the admitted line, which marks the place of the gap.
		GLog->Serialize(*FString::Printf(TEXT("%d lines that a client has caused were left out"), NumLeftOut), ELogVerbosity::Warning, Category);
	}
	GLog->Serialize(*Text, Verbosity, Category);
}

namespace
{
	// One pointer per thread, so a scope affects the messages of the thread that opened it. Null
	// means no limit.
	thread_local FClientLogAllowance* CurrentClientAllowance = nullptr;
}

// Scopes nest: the previous allowance is kept in Outer and put back by the destructor, so they
// must end in reverse order on the same thread. A null Allowance lifts the limit for the inner
// scope.
FClientLogScope::FClientLogScope(FClientLogAllowance* Allowance)
	: Outer(std::exchange(CurrentClientAllowance, Allowance))
{}

FClientLogScope::~FClientLogScope() { CurrentClientAllowance = Outer; }

// NumSpent rises by 1 with each counted line and drains by LinesPerSecond, never below 0. With 500
// spent and 2.5 seconds gone it is 497.5, so three lines pass at once, and the next is refused at
// 500.5.
bool FClientLogScope::Admit(ELogVerbosity::Type Verbosity, FString& Line, int32& OutNumLeftOut)
{
	constexpr double MaxLines = 500.0; // the number of lines that a client may log at once
	constexpr double LinesPerSecond = 1.0;
	constexpr int32 MaxLength = 1000;
	FClientLogAllowance* const Allowance = CurrentClientAllowance;
	if (!Allowance)
	{
		return true;
	}
	// Cutting comes first, which bounds the text that MakePrintable has to work through.
	if (Line.Len() > MaxLength)
	{
		Line.LeftInline(MaxLength);
		Line += TEXT("...");
	}
	Line = FOutputDeviceHelper::MakePrintable(*Line, TEXT("\\n"));
	// Lines more detailed than Log are cut and made printable, but neither use up the allowance
	// nor collect the count of lines left out.
	if (Verbosity > ELogVerbosity::Log)
	{
		return true;
	}
	const double Now = FPlatformTime::Seconds();
	Allowance->NumSpent = FMath::Max(Allowance->NumSpent - (Now - Allowance->Time) * LinesPerSecond, 0.0);
	Allowance->Time = Now;
	if (Allowance->NumSpent >= MaxLines)
	{
		++Allowance->NumLeftOut;
		return false;
	}
	Allowance->NumSpent += 1.0;
	// The exchange sets the count back to 0, so a refused line is reported once.
	OutNumLeftOut = std::exchange(Allowance->NumLeftOut, 0);
	return true;
}

void FMsg::Fatal(const ANSICHAR* File, int32 Line, const FName& Category, const FString& Message)
{
	// The message goes to the log's devices first, and always to the standard error too, because the system keeps that of a process that has crashed.
	static thread_local bool bIsDying = false;
	// If a device fails fatally while it handles this message, the nested call skips GLog and goes
	// straight to the standard error, instead of recursing without end.
	if (!bIsDying)
	{
		bIsDying = true;
		GLog->Serialize(*Message, ELogVerbosity::Fatal, Category);
		GLog->Flush();
	}
	const FTCHARToUTF8 Text(*FOutputDeviceHelper::FormatLogLine(ELogVerbosity::Fatal, Category, *Message));
	std::fprintf(stderr, "%s [%s:%d]\n", Text.Get(), File, Line);
	// abort need not flush the stream's buffers, so this must come before it.
	std::fflush(stderr);
	std::abort();
}
