// The host process of a dedicated server: it gives the engine its time, its log and its console.

#include "ConsoleInput.h"
#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "Engine/GameEngine.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/WorldSettings.h"
#include "GameMapsSettings.h"
#include "HAL/ExitStatus.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformTime.h"
#include "LaunchEngineLoop.h"
#include "LauncherInfo.h"
#include "Logging/LogSuppressionInterface.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"
#include "Misc/OutputDeviceFile.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"
#include "ServerConsole.h"
#include "StopSignals.h"
#include "Switches.h"
#include "Terminal.h"
#include "UObject/ContentFiles.h"

#include <cstdio>
#include <pwd.h>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

DEFINE_LOG_CATEGORY(LogServer);

namespace
{
	enum EExitCode
	{
		Exit_Success = 0,
		Exit_StartFailed = 1, // an unknown map, a library that does not load
		Exit_WrongUsage = 2,
		Exit_BrokenContent = 3,
		// The module that opens the session asks for 4 when the last save fails.
	};

	constexpr int32 MaxOldLogs = 10;

	void DeleteOldLogs(const FString& Filename)
	{
		TArray<FString> Names; // the time in their names sorts them
		IFileManager::Get().FindFiles(Names, *(FPaths::GetBaseFilename(Filename, false) + TEXT("-backup-*")), true, false);
		Names.Sort();
		for (int32 Index = 0; Index < Names.Num() - MaxOldLogs; ++Index)
		{
			IFileManager::Get().Delete(*(FPaths::GetPath(Filename) / Names[Index]));
		}
	}

	/** Says whose the folder is if the log cannot be written, and what to do. */
	void TellMissingLog(const FString& Filename)
	{
		struct stat Info = {};
		FString Folder = FPaths::GetPath(Filename);
		while (stat(TCHAR_TO_UTF8(*Folder), &Info) != 0 && Folder != TEXT("/"))
		{
			const FString Parent = FPaths::GetPath(Folder);
			Folder = Parent.IsEmpty() ? FString(TEXT("/")) : Parent;
		}
		const passwd* Owner = getpwuid(Info.st_uid);
		const FString OwnerName = Owner ? FString(UTF8_TO_TCHAR(Owner->pw_name)) : FString::FromInt(int32(Info.st_uid));
		const FString SavedDir = FPaths::ProjectSavedDir();
		const bool bIsForeign = Info.st_uid != geteuid();
		UE_CLOG(bIsForeign, LogServer, Warning, TEXT("There is no log, because %s belongs to %s. As root, type: mkdir -p '%s'; chown -R %u '%s'"), *Folder,
			*OwnerName, *SavedDir, geteuid(), *SavedDir);
		UE_CLOG(!bIsForeign, LogServer, Warning, TEXT("The log file %s cannot be written"), *Filename);
	}

	UWorld* GetWorld() { return Cast<UGameEngine>(GEngine)->GetGameWorld(); }

	void TellOpenMap(UWorld* World)
	{
		UE_CLOG(World->GetNetDriver(), LogServer, Display, TEXT("%s is open, players connect at port %d"), *World->URL.Map, World->URL.Port);
	}

	void TellJoin(AGameModeBase* GameMode, APlayerController* Player)
	{
		UE_CLOG(Player->PlayerState, LogServer, Display, TEXT("%s has joined"), *Player->PlayerState->GetPlayerName());
	}

	void TellLeave(AGameModeBase* GameMode, AController* Player)
	{
		UE_CLOG(Player->PlayerState, LogServer, Display, TEXT("%s has left"), *Player->PlayerState->GetPlayerName());
	}

	/** Returns whether the text is a value of the variable's type, and the one that it has. */
	bool HasValue(const IConsoleVariable& Variable, const FString& Text)
	{
		if (Variable.IsVariableString())
		{
			return Variable.GetString() == Text;
		}
		if (Text == TEXT("true") || Text == TEXT("false"))
		{
			return Variable.GetBool() == Text.ToBool();
		}
		return Text.IsNumeric() && FMath::IsNearlyEqual(Variable.GetFloat(), FCString::Atof(*Text));
	}

	/** Any library may bring variables, so a wrong name on the command line shows only when all are there. */
	void TellUnknownVariables()
	{
		FString Assignments;
		FParse::Value(FCommandLine::Get(), TEXT("-dpcvars="), Assignments, false);
		TArray<FString> Each;
		Assignments.TrimQuotes().ParseIntoArray(Each, TEXT(","));
		for (const FString& Assignment : Each)
		{
			FString Name, Value;
			Assignment.Split(TEXT("="), &Name, &Value);
			Name.TrimStartAndEndInline();
			Value.TrimStartAndEndInline();
			const IConsoleVariable* Variable = IConsoleManager::Get().FindConsoleVariable(*Name);
			UE_CLOG(!Variable, LogServer, Warning, TEXT("There is no console variable '%s' to set"), *Name);
			UE_CLOG(Variable && !HasValue(*Variable, Value), LogServer, Warning,
				TEXT("'%s' is %s, not %s: the value does not fit the variable, or a saved setting holds"), *Name, *Variable->GetString(), *Value);
		}
	}

	/** A mistyped log category, too, shows only when all libraries are there. */
	void TellUnknownCategories()
	{
		FString Value;
		FParse::Value(FCommandLine::Get(), TEXT("-logcmds="), Value, false);
		TArray<FString> Commands, Words;
		Value.TrimQuotes().ParseIntoArray(Commands, TEXT(","));
		for (const FString& Command : Commands)
		{
			Command.ParseIntoArrayWS(Words);
			const bool bNamesCategory = Words.Num() == 2 && Words[0] != TEXT("list") && Words[0] != TEXT("global");
			UE_CLOG(bNamesCategory && !FLogSuppressionInterface::Get().HasCategory(FName(*Words[0])), LogServer, Warning,
				TEXT("There is no log category '%s' to set"), *Words[0]);
		}
	}

	/** Returns false if the URL or the configuration names a game mode class that does not exist. The engine plays on with another one. */
	bool HasWantedGameMode(const UWorld& World)
	{
		const FString Paths[] = { UGameMapsSettings::GetGameModeForName(World.URL.GetOption(TEXT("game"), TEXT(""))),
			UGameMapsSettings::GetGameModeForMapName(World.GetMapName()), UGameMapsSettings::GetGlobalDefaultGameMode() };
		for (const FString& Path : Paths)
		{
			if (!Path.IsEmpty())
			{
				return StaticLoadClass(AGameModeBase::StaticClass(), nullptr, *Path) != nullptr;
			}
			if (World.GetWorldSettings()->DefaultGameMode)
			{
				break; // Only the URL comes before the map's own choice.
			}
		}
		return true;
	}

	/** Runs the commands that wait, as many as leave time for the next frame. The others stay in the list. */
	void RunCommands(FServerConsole& Console, TArray<FString>& Commands)
	{
		constexpr double MaxSecondsPerFrame = 0.02;
		const double EndTime = FPlatformTime::Seconds() + MaxSecondsPerFrame;
		int32 NumRun = 0;
		while (NumRun < Commands.Num() && !IsEngineExitRequested() && FPlatformTime::Seconds() < EndTime)
		{
			Console.Run(*GetWorld(), Commands[NumRun++]);
		}
		Commands.RemoveAt(0, NumRun);
	}

	/** Runs frames until somebody wants the server to end. */
	void Run(FTerminal& Terminal)
	{
		FConsoleInput Input;
		FServerConsole Console(Terminal);
		TArray<FString> Commands;
		double LastFlush = FPlatformTime::Seconds();
		while (!IsEngineExitRequested())
		{
			GEngineLoop.Tick();
			if (const char* Signal = StopSignals::GetReceived())
			{
				UE_LOG(LogServer, Display, TEXT("%s: finishing what is under way; once more ends at once"), ANSI_TO_TCHAR(Signal));
				if (std::string_view(Signal) == "SIGINT")
				{
					Console.Run(*GetWorld(), TEXT("quit")); // Ctrl-C at a terminal: the game may stay for what it cannot save.
				}
				else
				{
					RequestEngineExit(TEXT("Signal"));
				}
				if (IsEngineExitRequested())
				{
					break;
				}
				StopSignals::Catch();
			}
			if (Commands.IsEmpty())
			{
				Commands = Input.ReadLines(); // Until then, further input waits in its pipe and takes no memory here.
			}
			RunCommands(Console, Commands);
			if (FPlatformTime::Seconds() - LastFlush > 1.0)
			{
				GLog->Flush(); // somebody may follow the file
				LastFlush = FPlatformTime::Seconds();
			}
		}
	}

	/** Returns whether the server may start with the mistakes that were found in the content, and logs their number if not. */
	bool AcceptsContent()
	{
		const int32 NumMistakes = FContentFiles::Get().GetNumMistakes();
		const bool bIsAccepted = NumMistakes == 0 || FParse::Param(FCommandLine::Get(), TEXT("allowbrokencontent"));
		UE_CLOG(
			!bIsAccepted, LogServer, Error, TEXT("The content has %d mistakes, told above; -allowbrokencontent starts without what they spoil"), NumMistakes);
		return bIsAccepted;
	}

	int StartAndRun(FTerminal& Terminal)
	{
		int32 Result = GEngineLoop.PreInit(FCommandLine::Get());
		if (Result == 0 && StopSignals::GetReceived())
		{
			return Exit_Success; // There is no world yet.
		}
		if (Result == 0)
		{
			float TickRate = 0.f;
			if (FParse::Value(FCommandLine::Get(), TEXT("-tickrate="), TickRate))
			{
				IConsoleManager::Get().SetOrRemember(TEXT("t.TickRate"), *FString::SanitizeFloat(TickRate), ECVF_SetByCommandline);
			}
			FGameModeEvents::GameModePostLoginEvent.AddStatic(&TellJoin);
			FGameModeEvents::GameModeLogoutEvent.AddStatic(&TellLeave);
			// Most content is only read when the game needs it, which may be hours later. Its authors want to know now.
			FContentFiles::Get().LoadAll(TEXT("/Game/"));
			if (!AcceptsContent())
			{
				return Exit_BrokenContent;
			}
			Result = GEngineLoop.Init();
		}
		if (Result != 0 || GetRequestedExitStatus() != 0)
		{
			return Exit_StartFailed;
		}
		if (!AcceptsContent()) // now with those of the map
		{
			return Exit_BrokenContent;
		}
		if (!GetWorld()->GetNetDriver())
		{
			UE_LOG(LogServer, Error, TEXT("Nobody could join: the server does not listen. -port=NUMBER chooses another port"));
			return Exit_StartFailed;
		}
		if (!HasWantedGameMode(*GetWorld()))
		{
			return Exit_StartFailed; // The engine has logged the name of the class.
		}
		TellOpenMap(GetWorld());
		FCoreUObjectDelegates::PostLoadMapWithWorld.AddStatic(&TellOpenMap);
		TellUnknownVariables();
		TellUnknownCategories();
		UE_LOG(LogServer, Display, TEXT("Type 'help' for the commands, or 'quit' to stop"));
		Run(Terminal);
		return Exit_Success;
	}
}

int main(int ArgC, char* ArgV[])
{
	StopSignals::Catch();
	GIsServer = true;
	GIsClient = false;
	FCommandLine::Set(*FCommandLine::BuildFromArgV(nullptr, ArgC, ArgV, nullptr));

	TArray<FString> Words;
	for (int Index = 1; Index < ArgC; ++Index)
	{
		Words.Add(UTF8_TO_TCHAR(ArgV[Index]));
	}
	const FServerSwitches Switches;
	if (Words.Contains(TEXT("-help")) || Words.Contains(TEXT("--help")) || Words.Contains(TEXT("-h")))
	{
		std::fputs(TCHAR_TO_UTF8(*Switches.GetUsage()), stdout);
		return Exit_Success;
	}
	FString Error;
	if (!Switches.Check(Words, Error))
	{
		std::fprintf(stderr, "Server: %s; -help lists what there is\n", TCHAR_TO_UTF8(*Error));
		return Exit_WrongUsage;
	}
	FParse::Value(FCommandLine::Get(), TEXT("-launcherid="), GLauncherId);
	FParse::Value(FCommandLine::Get(), TEXT("-launcherartifact="), GLauncherArtifact);

	FTerminal Terminal(ELogVerbosity::Display);
	FOutputDeviceFile LogFile(*(FPaths::ProjectLogDir() + FApp::GetProjectName() + TEXT(".log")));
	DeleteOldLogs(LogFile.GetFilename());
	GLog->AddOutputDevice(&LogFile);
	UE_LOG(LogServer, Display, TEXT("%s %s"), FApp::GetProjectName(), FApp::GetBuildVersion());
	UE_CLOG(LogFile.IsOpened(), LogServer, Display, TEXT("The log is written to %s"), *LogFile.GetFilename());
	if (!LogFile.IsOpened())
	{
		TellMissingLog(LogFile.GetFilename());
	}
	UE_LOG(LogServer, Log, TEXT("Command line: %s"), FCommandLine::GetForLogging());

	const int Result = StartAndRun(Terminal);
	GEngineLoop.Exit();
	UE_LOG(LogServer, Display, TEXT("The server has ended"));
	GLog->Flush();
	return Result != Exit_Success ? Result : GetRequestedExitStatus();
}
