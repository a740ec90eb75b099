#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"

/** A switch of the server's command line, or an option of the map's address. */
struct FServerSwitch
{
	FString Name;
	FString Value; // what stands behind the '=', or nothing: "FOLDER", "NUMBER"
	FString Help; // empty for an option that -help leaves out, because operators have no use for it
};

/**
 * The switches of the command line and the options of the map's address: the host's own, and those that the configuration lists for the game in
 * [/Script/Engine.Launch], as +Switches=(Name="NoAutoSave",Value="",Help="...") and +Options=(Name="loadgame",Value="SAVE",Help="...").
 */
class FServerSwitches
{
public:
	FServerSwitches();

	/** False, and why, when the words make no sense together. */
	bool Check(const TArray<FString>& Words, FString& OutError) const;
	/** Refuses an option that nobody knows. A mistyped one would begin a new session where the operator wants to load a save. */
	bool CheckOptions(const FString& URL, FString& OutError) const;
	FString GetUsage() const;

private:
	bool CheckSwitch(const FString& Word, FString& OutError) const;

	TArray<FServerSwitch> Switches;
	TArray<FServerSwitch> Options;
};
