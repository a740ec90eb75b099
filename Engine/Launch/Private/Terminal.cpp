#include "Terminal.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "HAL/IConsoleManager.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/DateTime.h"
#include "Misc/OutputDeviceHelper.h"
#include "Misc/OutputDeviceRedirector.h"
#include "Misc/Parse.h"

#include <cstdio>

FTerminal::FTerminal(ELogVerbosity::Type InLeastVerbosity)
	: LeastVerbosity(InLeastVerbosity)
	, bShowsWholeLog(FParse::Param(FCommandLine::Get(), TEXT("log")))
{
	GConfig->GetArray(TEXT("/Script/Engine.Launch"), TEXT("LogOnlyLines"), LogOnlyLines, GEngineIni);
	GLog->AddOutputDevice(this);
}

FTerminal::~FTerminal() { GLog->RemoveOutputDevice(this); }

void FTerminal::ShowAnswerOf(TFunctionRef<void()> Command)
{
	TGuardValue<bool> Running(bIsRunningCommand, true);
	Command();
}

void FTerminal::Print(const FString& Text)
{
	std::fprintf(stdout, Text.EndsWith(TEXT("\n")) ? "%s" : "%s\n", TCHAR_TO_UTF8(*Text));
	std::fflush(stdout);
}

bool FTerminal::IsLogOnly(const TCHAR* Text) const
{
	return LogOnlyLines.ContainsByPredicate([Text](const FString& Part) { return FCString::Strstr(Text, *Part) != nullptr; });
}

void FTerminal::Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category)
{
	const auto PrintWithTime = [](const FString& Text) { Print(FDateTime::Now().ToString(TEXT("%H:%M:%S  ")) + Text); };
	if (Category == LogConsoleResponse.GetCategoryName())
	{
		Print(V);
	}
	else if (bShowsWholeLog)
	{
		Print(FOutputDeviceHelper::FormatLogLine(Verbosity, Category, V, true));
	}
	else if (Verbosity <= ELogVerbosity::Warning)
	{
		PrintWithTime(FOutputDeviceHelper::FormatLogLine(Verbosity, Category, V, false));
	}
	else if (IsInGameThread() && bIsRunningCommand && Verbosity <= ELogVerbosity::Log && !IsLogOnly(V))
	{
		Print(V);
	}
	else if (Verbosity <= LeastVerbosity && !IsLogOnly(V))
	{
		PrintWithTime(V);
	}
}
