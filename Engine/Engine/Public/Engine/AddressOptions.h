#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"

/** A switch of the command line, or an option of a map's address, as in "Start?MaxPlayers=8". */
struct FLaunchWord
{
	FString Name;
	FString Value; // what stands behind the '=', or nothing: "FOLDER", "NUMBER"
	FString Help; // empty for an option that -help leaves out, because operators have no use for it

	/** Appends what a key of the configuration's section [/Script/Engine.Launch] lists, as +Switches=(Name="NoAutoSave",Value="",Help="..."). */
	static ENGINE_API void AppendFromConfig(const TCHAR* Key, TArray<FLaunchWord>& Words);
	/** Refuses a switch such as "-saveddir=~/Server". No shell replaces that '~' with the home folder, and a folder with this name would be made. */
	static ENGINE_API bool CheckHome(const FString& Switch, FString& OutError);
};

/** The options that the address of a map may have: the engine's own, and those that the configuration lists for the game as Options. */
class ENGINE_API FAddressOptions
{
public:
	FAddressOptions();

	const TArray<FLaunchWord>& GetAll() const { return Options; }
	/** Refuses an address with an option that nobody knows. A mistyped one would begin a new session where somebody wants to load a save. */
	bool Check(const FString& Address, FString& OutError) const;

	/** Returns an address as the log may show it. Servers recognise a player by the options of his address, so a client's log has none. */
	static FString StripForLog(const FString& Address);

private:
	TArray<FLaunchWord> Options;
};
