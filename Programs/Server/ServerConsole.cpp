/*
 * Takes a line that the operator typed and looks for someone to carry it out: first the console's
 * own words, then the game, then the engine. Run logs the line and gives Exec an output device
 * inside one call to the terminal. Exec answers help, players, kick and admin itself, and hands
 * other lines to a player controller that belongs to the console. Help searches the objects of the
 * same controller, so both get it from GetController, which keeps one for the present world.
 */
#include "ServerConsole.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "HAL/IConsoleManager.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/Parse.h"
#include "Terminal.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

namespace
{
	constexpr const TCHAR* LaunchSection = TEXT("/Script/Engine.Launch");

	/** Sends the answers to console commands to the terminal and to the log. */
	class FConsoleAnswer final : public FOutputDevice
	{
	public:
		// The caller's verbosity and category are dropped: what a command answers as a warning is
		// logged as Display, too, under LogConsoleResponse.
		void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override { UE_LOG(LogConsoleResponse, Display, TEXT("%s"), V); }
	};

	/** Returns the player with this number, or all players with this name: each chooses his own, so several may have the same. */
	TArray<APlayerController*> FindPlayers(const UWorld& World, const FString& NameOrNumber)
	{
		TArray<APlayerController*> Namesakes;
		for (FConstPlayerControllerIterator It = World.GetPlayerControllerIterator(); It; ++It)
		{
			// Controllers without a player state are passed over, so ManagePlayer can read the
			// state of each player it gets without a test.
			const APlayerState* const State = It->IsValid() ? (*It)->PlayerState.Get() : nullptr;
			// A number wins over names, even over one found earlier: if player 257 is in the game
			// and another calls himself "257", the text 257 finds only the first.
			if (State && FString::FromInt(State->GetPlayerId()) == NameOrNumber)
			{
				return { It->Get() };
			}
			// The operator's text comes trimmed, so the name is trimmed as well; otherwise nobody
			// could type a name with a blank at its end. The comparison ignores case.
			if (State && State->GetPlayerName().TrimStartAndEnd() == NameOrNumber)
			{
				Namesakes.Add(It->Get());
			}
		}
		return Namesakes;
	}

	void ListPlayers(const UWorld& World, FOutputDevice& Answer)
	{
		for (FConstPlayerControllerIterator It = World.GetPlayerControllerIterator(); It; ++It)
		{
			if (It->IsValid() && (*It)->PlayerState)
			{
				const APlayerState& State = *(*It)->PlayerState;
				Answer.Logf(TEXT("  %d: %s from %s"), State.GetPlayerId(), *State.GetPlayerName(), *(*It)->GetPlayerNetworkAddress());
			}
		}
		// The game mode counts by its own rules, so the number can differ from the rows above.
		Answer.Logf(TEXT("Players: %d"), World.GetAuthGameMode()->GetNumPlayers());
	}

	/** Kicks a player, or makes him an administrator. */
	void ManagePlayer(const UWorld& World, const FString& Name, bool bKick, FOutputDevice& Answer)
	{
		AGameSession* const Session = World.GetAuthGameMode()->GameSession;
		const TArray<APlayerController*> Players = FindPlayers(World, Name);
		// Tested before the matches count, because an empty text would match a player whose name
		// is only blanks.
		if (Name.IsEmpty())
		{
			Answer.Logf(TEXT("%s needs the name or the number of a player; 'players' lists all"), bKick ? TEXT("kick") : TEXT("admin"));
		}
		else if (!Session || Players.IsEmpty())
		{
			Answer.Logf(TEXT("Nobody in the game is named '%s'; 'players' lists all"), *Name);
		}
		else if (Players.Num() > 1)
		{
			Answer.Logf(TEXT("%d players are named '%s'; type the number that 'players' shows instead"), Players.Num(), *Name);
		}
		else if (const FString PlayerName = Players[0]->PlayerState->GetPlayerName(); bKick)
		{
			// PlayerName is a copy made before the kick, which can destroy the controller and its
			// state while the answer still needs the name.
			const bool bIsKicked = Session->KickPlayer(Players[0], NSLOCTEXT("ServerConsole", "Kicked", "The operator of the server has kicked you."));
			Answer.Logf(bIsKicked ? TEXT("%s is kicked") : TEXT("%s cannot be kicked"), *PlayerName);
		}
		else
		{
			Session->AddAdmin(Players[0]);
			Answer.Logf(TEXT("%s is an administrator until he leaves or a map is opened"), *PlayerName);
		}
	}

	/** Lists the operator's commands whose usage or help contains the text: who looks for "load" needs servertravel. Returns whether there is any. */
	bool ListOperatorCommands(const FString& Part, FOutputDevice& Answer)
	{
		bool bHasAny = false;
		TArray<FString> Entries;
		GConfig->GetArray(LaunchSection, TEXT("OperatorCommands"), Entries, GEngineIni);
		for (const FString& Entry : Entries)
		{
			FString Usage, Help;
			// In an entry such as Usage="servertravel MAP",Help="loads a map", the quotes are
			// needed: FParse::Value ends a bare value at the first blank or comma.
			FParse::Value(*Entry, TEXT("Usage="), Usage);
			FParse::Value(*Entry, TEXT("Help="), Help);
			if (Part.IsEmpty() || Usage.Contains(Part) || Help.Contains(Part))
			{
				Answer.Logf(TEXT("  %s %s"), *Usage.RightPad(24), *Help);
				bHasAny = true;
			}
		}
		return bHasAny;
	}

	/** Adds the object's commands whose name contains the text, each with what it takes: "TriggerWorldSave saveGameName". */
	void AddCommandsOf(const UObject& Object, const FString& Part, TArray<FString>& Lines)
	{
		// The iterator also walks the parent classes, so inherited commands are found.
		for (TFieldIterator<UFunction> Function(Object.GetClass()); Function; ++Function)
		{
			if (Function->HasAnyFunctionFlags(FUNC_Exec) && Function->GetName().Contains(Part))
			{
				// Line refers into the array, so nothing else may be added to Lines until the
				// arguments are appended.
				FString& Line = Lines.Add_GetRef(Function->GetName());
				for (TFieldIterator<FProperty> Argument(*Function); Argument; ++Argument)
				{
					Line += TEXT(" ") + Argument->GetName();
				}
			}
		}
	}

	/** Adds the console manager's commands whose name contains the text. Variables are many, so they are added only when there is a text. */
	void AddConsoleObjects(const FString& Part, TArray<FString>& Lines)
	{
		// A star becomes an empty pattern, which matches every name, while Part itself is not
		// empty. So "help" gives the commands alone, and "help *" adds the variables with their
		// values.
		IConsoleManager::Get().ForEachConsoleObjectThatContains(
			[&](const TCHAR* Name, IConsoleObject* Object)
			{
				const IConsoleVariable* Variable = Object->AsVariable();
				if (!Variable)
				{
					Lines.Add(Name);
				}
				else if (!Part.IsEmpty())
				{
					Lines.Add(FString(Name) + TEXT(" = ") + Variable->GetString());
				}
			},
			Part == TEXT("*") ? TEXT("") : *Part);
	}
}

void FServerConsole::Run(UWorld& World, const FString& Command)
{
	if (Command.IsEmpty())
	{
		return;
	}
	UE_LOG(LogServer, Log, TEXT("Console: %s"), *Command);
	// The lambda holds World and Command by reference, so it must not be kept beyond this call.
	Terminal.ShowAnswerOf(
		[&]
		{
			FConsoleAnswer Answer;
			if (!Exec(World, *Command, Answer))
			{
				Answer.Logf(TEXT("Unknown command: %s; 'help' lists what there is"), *Command);
			}
		});
}

bool FServerConsole::Exec(UWorld& World, const TCHAR* Command, FOutputDevice& Answer)
{
	// FParse::Command moves the pointer behind a word that matches, and leaves it in place
	// otherwise. So "kick Anna" leaves "Anna" as the argument, and a line that no branch takes
	// reaches the game whole.
	if (FParse::Command(&Command, TEXT("help")))
	{
		Help(World, FString(Command).TrimStartAndEnd(), Answer);
		return true;
	}
	if (FParse::Command(&Command, TEXT("players")))
	{
		ListPlayers(World, Answer);
		return true;
	}
	// After a match, "admin" is not looked for any more: "kick admin" kicks the player named admin
	// instead of swallowing both words.
	const bool bKick = FParse::Command(&Command, TEXT("kick"));
	if (bKick || FParse::Command(&Command, TEXT("admin")))
	{
		ManagePlayer(World, FString(Command).TrimStartAndEnd(), bKick, Answer);
		return true;
	}
	// The game comes first, because it may have to save the world before the engine ends it.
	APlayerController* OwnController = GetController(World);
	return (OwnController && OwnController->ProcessConsoleExec(Command, Answer, nullptr)) || GEngine->Exec(&World, Command, Answer);
}

APlayerController* FServerConsole::GetController(UWorld& World)
{
	// The weak pointer alone is not enough: during a change of maps the old world may still exist,
	// and its controller would run commands there.
	if (Controller.IsValid() && Controller->GetWorld() == &World)
	{
		return Controller.Get();
	}
	FString ClassPath;
	GConfig->GetString(LaunchSection, TEXT("ConsoleControllerClass"), ClassPath, GEngineIni);
	// FindObject loads nothing; it finds the class only if it is in memory already.
	UClass* Class = ClassPath.IsEmpty() ? nullptr : FindObject<UClass>(nullptr, *ClassPath);

	FActorSpawnParameters Parameters;
	Parameters.ObjectFlags = RF_Transient;
	// A missing class, or one that is no player controller, leaves null. That is not remembered as
	// a failure, so the next command tries again.
	Controller = Class && Class->IsChildOf<APlayerController>() ? World.SpawnActor<APlayerController>(Class, Parameters) : nullptr;
	return Controller.Get();
}

void FServerConsole::Help(UWorld& World, const FString& Part, FOutputDevice& Answer)
{
	// The controller hands a line on to objects that it owns.
	TArray<UObject*> Handlers;
	if (const APlayerController* OwnController = GetController(World))
	{
		// The last argument keeps out objects nested more deeply than the controller's direct
		// ones.
		GetObjectsWithOuter(OwnController, Handlers, false);
	}
	if (AGameModeBase* GameMode = World.GetAuthGameMode())
	{
		Handlers.Add(GameMode);
	}
	TArray<FString> Lines;
	for (const UObject* Handler : Handlers)
	{
		AddCommandsOf(*Handler, Part == TEXT("*") ? FString() : Part, Lines);
	}
	// Sorted before the console manager's entries are added, so the game's commands stay together
	// at the top.
	Lines.Sort();
	AddConsoleObjects(Part, Lines);

	// This prints at once, while Lines is still held back, so the operator's commands come first.
	// The result is kept because a match here also counts as something found.
	const bool bHasOperatorCommands = ListOperatorCommands(Part == TEXT("*") ? FString() : Part, Answer);
	if (Part.IsEmpty())
	{
		Answer.Logf(TEXT("All commands of the game:"));
	}
	else if (Lines.IsEmpty() && !bHasOperatorCommands)
	{
		Answer.Logf(TEXT("Nothing has '%s' in its name"), *Part);
	}
	for (const FString& Line : Lines)
	{
		Answer.Logf(TEXT("  %s"), *Line);
	}
}
