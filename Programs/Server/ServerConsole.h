#pragma once

#include "CoreMinimal.h"
#include "UObject/WeakObjectPtr.h"

class APlayerController;
class FOutputDevice;
class FTerminal;
class UWorld;

DECLARE_LOG_CATEGORY_EXTERN(LogServer, Log, All);

/** Runs the commands that the operator types, and answers on the terminal and in the log. */
class FServerConsole
{
public:
	explicit FServerConsole(FTerminal& InTerminal)
		: Terminal(InTerminal)
	{}

	void Run(UWorld& World, const FString& Command);

private:
	bool Exec(UWorld& World, const TCHAR* Command, FOutputDevice& Answer);

	/**
	 * Returns the console's own player controller, on which the game's commands hang. It is spawned in each world when it is first needed.
	 * Returns null if the configuration's ConsoleControllerClass is not loaded.
	 */
	APlayerController* GetController(UWorld& World);

	/** Lists what has the text in its name: first the operator's commands, then all others, and the variables. Without a text, lists all commands. */
	void Help(UWorld& World, const FString& Part, FOutputDevice& Answer);

	FTerminal& Terminal;
	TWeakObjectPtr<APlayerController> Controller;
};
