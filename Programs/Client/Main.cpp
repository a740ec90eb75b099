// A player without a screen: joins a server, reports the factory, and plays what is typed or what a command file says. For trying and testing.

#include "ConsoleInput.h"
#include "CommonSessionSubsystem.h"
#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "Engine/AddressOptions.h"
#include "Engine/GameEngine.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "FactoryReport.h"
#include "HAL/PlatformMisc.h"
#include "HAL/PlatformTime.h"
#include "KRGameInstance.h"
#include "Kismet/GameplayStatics.h"
#include "LaunchEngineLoop.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"
#include "Misc/CoreDelegates.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"
#include "Misc/SecureHash.h"
#include "Online/KRClientIdentity.h"
#include "News.h"
#include "OnlineIntegrationSubsystem.h"
#include "Pilot.h"
#include "Player/KRPlayerController.h"
#include "StopSignals.h"
#include "Terminal.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>
#include <strings.h>
#include <unistd.h>
#include <utility>

namespace
{
	constexpr const char* Usage = "Client HOST[:PORT][?Name=NAME] [-SWITCH...]\n\n"
								  "Joins a server and reports the factory that it sees there. Ends with 0 if the server let it in.\n"
								  "The server remembers the player by this user of this machine and by NAME.\n"
								  "Commands are read from standard input; 'help' lists them, and 'quit' leaves.\n\n"
								  "  -seconds=NUMBER    stays so long, and otherwise until a signal comes or the connection ends\n"
								  "  -exec=COMMAND      a command to give once it is in\n"
								  "  -play=FILE         plays its lines of a command file and leaves; ends with 1 if a line fails\n"
								  "  -saveddir=FOLDER   where its settings and blueprints are\n"
								  "  -log               shows the whole log\n\n"
								  "-project, -userdir, -customconfig, -dpcvars and -logcmds work as for the server.\n";

	/** Refuses words behind the address that are no switches of the client. */
	bool CheckSwitches(int ArgC, char* ArgV[], FString& OutError)
	{
		constexpr const char* Switches[] = { "-seconds", "-exec", "-play", "-saveddir", "-log", "-project", "-userdir", "-customconfig", "-dpcvars",
			"-logcmds" };
		for (int Index = 2; Index < ArgC; ++Index)
		{
			const FString Word = UTF8_TO_TCHAR(ArgV[Index]);
			const std::string Name(ArgV[Index], std::strcspn(ArgV[Index], "="));
			if (std::none_of(std::begin(Switches), std::end(Switches), [&Name](const char* Switch) { return strcasecmp(Name.c_str(), Switch) == 0; }))
			{
				OutError = FString::Printf(TEXT("unknown switch '%s'"), *Word);
				return false;
			}
			if (!FLaunchWord::CheckHome(Word, OutError))
			{
				return false;
			}
		}
		return true;
	}

	/** The world arrives over many frames, so the first report waits this long after joining. */
	constexpr double SecondsBeforeFirstReport = 2.0;

	/** A server usually lets a player in within this time, and he stands in its world after as long again. If not, he is told what he waits for. */
	constexpr double SecondsBeforePatience = 4.0;
	constexpr const TCHAR* NoAnswerYet = TEXT(
		"Still connecting. Either no server answers there, or it waits until the connection of the player's last client is certainly dead.");

	/** Returns the options of the address that the command line begins with. */
	FString GetAddressOptions()
	{
		const TCHAR* CommandLine = FCommandLine::Get();
		const FString Address = FParse::Token(CommandLine, false);
		const int32 OptionsStart = Address.Find(TEXT("?"));
		return OptionsStart == INDEX_NONE ? FString() : Address.Mid(OptionsStart);
	}

	/** Gives the player a login id of his own. All processes of a user have the same one, so his name becomes a part of it. */
	void SetLoginId()
	{
		const FString Name = UGameplayStatics::ParseOption(GetAddressOptions(), TEXT("Name"));
		const FString LoginId = FMD5::HashAnsiString(*FPlatformMisc::GetLoginId()) + TEXT("-") + Name;
		FCommandLine::Append(*FString::Printf(TEXT(" -LoginId=\"%s\""), *LoginId));
	}

	/** Adds a port to the name of a host that stands alone, such as "mill". The engine would take it for a map. */
	FString NameHost(const FString& Address)
	{
		const FURL URL(*Address);
		if (!URL.Host.IsEmpty())
		{
			return Address;
		}
		const FString Options = GetAddressOptions();
		return FString::Printf(TEXT("%s:%d%s"), *Address.LeftChop(Options.Len()), URL.Port, *Options);
	}

	/** Lets the local player add his identity to the address, as before every travel. */
	void AddTravelOptions(UGameInstance& Game)
	{
		// No online service tells the game who sits here.
		ULocalUserInfo* User = Game.GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState()->AddUser();
		if (!UGameplayStatics::HasOption(GetAddressOptions(), FClientIdentityInfo::LoginOption))
		{
			const TCHAR* Rest = FCommandLine::Get();
			const FString Address = UCommonSessionSubsystem::AddTravelOptions(User, NameHost(FParse::Token(Rest, false)));
			FCommandLine::Set(*FString::Printf(TEXT("\"%s\" %s"), *Address, Rest));
		}
	}

	/** The folder Saved, which a server on this machine may use too. */
	FString SavedDir;

	/** Keeps the settings in a folder of their own, so that the client does not write over those of the server. */
	void ChooseSavedDir()
	{
		SavedDir = FPaths::ProjectSavedDir();
		FString Given;
		FParse::Value(FCommandLine::Get(), TEXT("saveddir="), Given);
		if (Given.IsEmpty())
		{
			FPaths::SetProjectSavedDir(SavedDir / TEXT("Client"));
		}
	}

	/** Returns the player's own folder for blueprints. The server and other players may run on this machine too. */
	FString GetBlueprintDirectory()
	{
		const FString Name = UGameplayStatics::ParseOption(GetAddressOptions(), TEXT("Name"));
		return SavedDir / TEXT("Blueprints") / FPaths::MakeValidFileName(Name);
	}

	/** Between the engine's initialisation and its start: the player is there before the server is asked. */
	void AddPlayer()
	{
		UGameInstance* Game = Cast<UGameEngine>(GEngine)->GameInstance;
		FString Error;
		Game->CreateLocalPlayer(0, Error, false);
		AddTravelOptions(*Game);

		CastChecked<UKRGameInstance>(Game)->SetBlueprintDirectory(GetBlueprintDirectory());
	}

	/** False once the server has refused the player or is gone: a world without a server takes the place of its own. */
	bool IsConnected(const FWorldContext& Context) { return Context.PendingNetGame || (Context.World() && Context.World()->GetNetMode() == NM_Client); }

	/** Returns whether the player has a controller, and his first respawn is over. */
	bool HasArrived(const UGameInstance& Game)
	{
		const AKRPlayerController* Player = Cast<AKRPlayerController>(Game.GetFirstLocalPlayerController(Game.GetWorld()));
		return Player && !Player->IsRespawning();
	}

	/** Gives the pilot the lines that the command line asks for. Returns whether one of them plays a command file. */
	bool TypeFirstLines(FPilot& Pilot)
	{
		FString Command, File;
		FParse::Value(FCommandLine::Get(), TEXT("-exec="), Command);
		Pilot.Type(Command);
		const bool bPlaysFile = FParse::Value(FCommandLine::Get(), TEXT("-play="), File);
		if (bPlaysFile)
		{
			Pilot.Type(TEXT("play ") + File);
			Pilot.Type(TEXT("quit"));
		}
		return bPlaysFile;
	}

	/** Plays until the time is over, the connection ends or the player leaves. Returns whether he got in, and played his command file to its end. */
	bool Play(FTerminal& Terminal)
	{
		constexpr double Never = TNumericLimits<double>::Max();
		double Seconds = 0.0;
		FParse::Value(FCommandLine::Get(), TEXT("-seconds="), Seconds);
		const double End = Seconds > 0.0 ? FPlatformTime::Seconds() + Seconds : Never;

		UGameInstance& Game = *Cast<UGameEngine>(GEngine)->GameInstance;
		FPilot Pilot(Game, &FTerminal::Print);
		FNews News(Game, &FTerminal::Print);
		const bool bPlaysFile = TypeFirstLines(Pilot);
		FConsoleInput Console;
		const bool bIsAtTerminal = isatty(STDIN_FILENO);
		FTerminal::Print(TEXT("Connecting to the server..."));
		bool bIsAsking = false; // whether the server has yet to let him in
		double PatienceTime = Never;
		bool bWasLetIn = false; // whether the server has given him a controller
		bool bWasIn = false;
		double FirstReportTime = Never;
		const auto HasFileFailed = [&] { return bPlaysFile && !Pilot.GetFailure().IsEmpty(); };
		while (!StopSignals::GetReceived() && !IsEngineExitRequested() && FPlatformTime::Seconds() < End && IsConnected(*Game.GetWorldContext())
			&& !HasFileFailed())
		{
			GEngineLoop.Tick();
			const TArray<FString> Typed = Console.ReadLines();
			if (bIsAtTerminal && Typed.Contains(FPilot::QuitLine))
			{
				break; // Whoever sits there does not want to wait for his other lines, or for the server.
			}
			for (const FString& Line : Typed)
			{
				Pilot.Type(Line);
			}
			if (!IsConnected(*Game.GetWorldContext()))
			{
				break; // The player of the world that has taken the place of the server's is nobody who has joined.
			}
			if (const bool bWasAsking = std::exchange(bIsAsking, Game.GetWorldContext()->PendingNetGame != nullptr); bWasAsking != bIsAsking)
			{
				PatienceTime = FPlatformTime::Seconds() + SecondsBeforePatience;
			}
			if (!bWasIn && FPlatformTime::Seconds() >= PatienceTime)
			{
				PatienceTime = Never;
				FTerminal::Print(bIsAsking ? NoAnswerYet : TEXT("The server has let the player in. His world is still on its way."));
			}
			bWasLetIn |= Game.GetWorld() && Game.GetWorld()->GetNetMode() == NM_Client && Game.GetFirstLocalPlayerController(Game.GetWorld());
			if (!bWasIn && HasArrived(Game))
			{
				bWasIn = true;
				FirstReportTime = bPlaysFile ? Never : FPlatformTime::Seconds() + SecondsBeforeFirstReport;
				FTerminal::Print(FString::Printf(TEXT("In %s; 'help' lists the commands, 'quit' leaves"), *Game.GetWorld()->URL.Map));
			}
			if (!bWasIn || !Game.GetFirstLocalPlayerController(Game.GetWorld()))
			{
				continue; // The player is on the way to the server, or from one map to the next.
			}
			if (FPlatformTime::Seconds() >= FirstReportTime)
			{
				FirstReportTime = Never;
				FTerminal::Print(DescribeFactory(*Game.GetWorld()));
			}
			News.Tick();
			Terminal.ShowAnswerOf([&] { Pilot.Tick(FApp::GetDeltaTime()); });
		}
		FTerminal::Print(bWasLetIn ? TEXT("The player has left the game")
								   : TEXT("The player did not get in: no server has answered, it has refused, or his world has not arrived"));
		const bool bHasLinesLeft = bPlaysFile && !HasFileFailed() && !Pilot.IsIdle();
		if (bWasLetIn && bHasLinesLeft)
		{
			FTerminal::Print(TEXT("The command file was not played to its end"));
		}
		return bWasLetIn && !bHasLinesLeft && !HasFileFailed();
	}
}

int main(int ArgC, char* ArgV[])
{
	if (ArgC < 2 || ArgV[1][0] == '-')
	{
		const std::string_view Word = ArgC < 2 ? "" : ArgV[1];
		const bool bIsAskedFor = Word == "-help" || Word == "--help" || Word == "-h";
		std::fputs(Usage, bIsAskedFor ? stdout : stderr);
		return bIsAskedFor ? 0 : 2;
	}
	if (FString Error; !CheckSwitches(ArgC, ArgV, Error))
	{
		std::fprintf(stderr, "Client: %s; -help lists what there is\n", TCHAR_TO_UTF8(*Error));
		return 2;
	}
	StopSignals::Catch();
	GIsServer = false;
	GIsClient = true;
	FCommandLine::Set(*FCommandLine::BuildFromArgV(nullptr, ArgC, ArgV, nullptr));
	SetLoginId();
	ChooseSavedDir();

	FTerminal Terminal(ELogVerbosity::Warning);
	FCoreDelegates::OnPostEngineInit.AddStatic(&AddPlayer);
	const bool bHasSucceeded = GEngineLoop.PreInit(FCommandLine::Get()) == 0 && GEngineLoop.Init() == 0 && Play(Terminal);
	GEngineLoop.Exit();
	return bHasSucceeded ? 0 : 1;
}
