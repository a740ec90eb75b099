#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "Engine/AddressOptions.h"

/** The switches of the command line: the host's own, and those that the configuration lists for the game in [/Script/Engine.Launch] as Switches. */
class FServerSwitches
{
public:
	FServerSwitches();

	/** False, and why, when the words make no sense together. */
	bool Check(const TArray<FString>& Words, FString& OutError) const;
	FString GetUsage() const;

private:
	bool CheckSwitch(const FString& Word, FString& OutError) const;

	TArray<FLaunchWord> Switches;
	FAddressOptions Options;
};
