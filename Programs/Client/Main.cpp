// A player without a screen: joins a server, stays for a while and leaves. For trying and testing.

#include "ConsoleInput.h"
#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "Engine/GameEngine.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/PlayerController.h"
#include "HAL/PlatformTime.h"
#include "LaunchEngineLoop.h"
#include "Misc/CommandLine.h"
#include "Misc/CoreDelegates.h"
#include "Misc/OutputDeviceHelper.h"
#include "Misc/Parse.h"
#include "StopSignals.h"

#include <cstdio>

namespace
{
	constexpr const char* Usage = "Client HOST[:PORT][?Name=NAME] [-SWITCH...]\n\n"
								  "Joins a server and tells what happens. Ends with 0 if the server let it in.\n"
								  "The player's console commands are read from standard input; 'quit' leaves.\n\n"
								  "  -seconds=NUMBER    stays so long, and otherwise until a signal comes or the connection ends\n"
								  "  -exec=COMMAND      a console command to give once it is in\n"
								  "  -log               shows the whole log\n";

	class FTerminal final : public FOutputDevice
	{
	public:
		void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override
		{
			if (Verbosity <= LeastVerbosity)
			{
				std::fprintf(stdout, "%s\n", TCHAR_TO_UTF8(*FOutputDeviceHelper::FormatLogLine(Verbosity, Category, V, true)));
				std::fflush(stdout);
			}
		}

	private:
		const ELogVerbosity::Type LeastVerbosity = FParse::Param(FCommandLine::Get(), TEXT("log")) ? ELogVerbosity::All : ELogVerbosity::Warning;
	};

	/** Between the engine's initialisation and its start: the player is there before the server is asked. */
	void AddPlayer()
	{
		FString Error;
		Cast<UGameEngine>(GEngine)->GameInstance->CreateLocalPlayer(0, Error, false);
	}

	/** False once the server has refused the player or is gone: a world without a server takes the place of its own. */
	bool IsConnected(const FWorldContext& Context) { return Context.PendingNetGame || (Context.World() && Context.World()->GetNetMode() == NM_Client); }

	void Type(APlayerController* Player, const FString& Command)
	{
		if (!Command.IsEmpty())
		{
			std::printf("%s", TCHAR_TO_UTF8(*Player->ConsoleCommand(Command)));
			std::fflush(stdout);
		}
	}

	/** @return whether the server let the player in. */
	bool Play()
	{
		double Seconds = 0.0;
		FParse::Value(FCommandLine::Get(), TEXT("-seconds="), Seconds);
		FString FirstCommand;
		FParse::Value(FCommandLine::Get(), TEXT("-exec="), FirstCommand);

		const double End = Seconds > 0.0 ? FPlatformTime::Seconds() + Seconds : TNumericLimits<double>::Max();
		const UGameInstance* Game = Cast<UGameEngine>(GEngine)->GameInstance;
		FConsoleInput Console;
		std::printf("Connecting to the server...\n");
		std::fflush(stdout);
		bool bWasIn = false;
		while (!StopSignals::GetReceived() && !IsEngineExitRequested() && FPlatformTime::Seconds() < End && IsConnected(*Game->GetWorldContext()))
		{
			GEngineLoop.Tick();
			APlayerController* Player = Game->GetFirstLocalPlayerController(Game->GetWorld());
			if (!Player)
			{
				continue; // on the way there, or from one map to the next
			}
			if (!bWasIn)
			{
				bWasIn = true;
				std::printf("In %s\n", TCHAR_TO_UTF8(*Game->GetWorld()->URL.Map));
				std::fflush(stdout);
				Type(Player, FirstCommand);
			}
			for (const FString& Command : Console.ReadLines())
			{
				Type(Player, Command);
			}
		}
		return bWasIn;
	}
}

int main(int ArgC, char* ArgV[])
{
	if (ArgC < 2 || ArgV[1][0] == '-')
	{
		std::fputs(Usage, stdout);
		return 2;
	}
	StopSignals::Catch();
	GIsServer = false;
	GIsClient = true;
	FCommandLine::Set(*FCommandLine::BuildFromArgV(nullptr, ArgC, ArgV, nullptr));

	FTerminal Terminal;
	GLog->AddOutputDevice(&Terminal);
	FCoreDelegates::OnPostEngineInit.AddStatic(&AddPlayer);
	const bool bWasIn = GEngineLoop.PreInit(FCommandLine::Get()) == 0 && GEngineLoop.Init() == 0 && Play();
	GEngineLoop.Exit();
	GLog->RemoveOutputDevice(&Terminal);
	return bWasIn ? 0 : 1;
}
