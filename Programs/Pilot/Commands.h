#pragma once

#include "Pilot.h"

/** What a line has in the places that the pattern of its command leaves open. */
struct FArguments
{
	/** Returns the first numbers as a place. Z is 0 if there are only two. */
	FVector GetPlace() const { return FVector(Numbers[0], Numbers[1], Numbers.Num() > 2 ? Numbers[2] : 0.0); }
	int32 GetCount() const { return FMath::RoundToInt32(Numbers[0]); }

	TArray<double> Numbers;
	FString Text;
};

/** One form of a line that the pilot understands. */
struct FCommand
{
	/**
	 * Words in small letters stand for themselves. X, Y, Z, N, SECONDS and DEGREES stand for numbers. Any other word in capitals stands for one word, or
	 * at the end of the pattern for the rest of the line.
	 */
	const TCHAR* Pattern;
	const TCHAR* Help;
	/** The first step of the command. It adds the other steps with FPilot::Then. */
	FObstacle (*Begin)(FPilot& Pilot, const FArguments& Arguments);
	/** For how many seconds the first step is tried. */
	double Patience = FPilot::DefaultPatience;
};

/** The patience of a first step whose obstacles do not go away by waiting. */
inline constexpr double NoPatience = 0.0;

/** Returns the first command whose pattern fits the line. The last command, which passes a line on to the player's console, fits all. */
const FCommand& FindCommand(const FString& Line, FArguments& OutArguments);

/** Moving, looking, keys and the build gun. */
TArray<FCommand> MakeBodyCommands();
/** What the windows of the inventory and of buildings offer. */
TArray<FCommand> MakeWindowCommands();
/** What the windows of single kinds of machines set, and what the inventory window does with a stack. */
TArray<FCommand> MakeMachineCommands();
/** What a player chooses for himself: ammunition, looks, emotes, truck paths and blueprints. */
TArray<FCommand> MakePersonalCommands();
/** Driving, and what the windows of vehicles, stations, portals and signs offer. */
TArray<FCommand> MakeTransportCommands();
/** What the window of the map offers, and waiting for what it shows. */
TArray<FCommand> MakeMapCommands();
/** What an administrator does with the players and the saves of the server. */
TArray<FCommand> MakeAdminCommands();
/** All other forms of "wait". */
TArray<FCommand> MakeWaitCommands();

/** Adds the steps that press a key, hold it for a time and release it. */
void ThenPress(FPilot& Pilot, const FKey& Key, double Seconds = 0.0);
