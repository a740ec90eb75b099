/*
 * Decides which '?' options an address may carry and explains a switch whose '~' was left
 * unexpanded. The constructor fills one table of words, first the built-in ones and then those
 * from the engine config, and the address check only reads it. Both checks return true when there
 * is nothing to object to and otherwise fill the error text for the caller to show.
 */
#include "Engine/AddressOptions.h"

#include "CoreGlobals.h"
#include "HAL/FileManager.h"
#include "Kismet/GameplayStatics.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"

void FLaunchWord::AppendFromConfig(const TCHAR* Key, TArray<FLaunchWord>& Words)
{
	TArray<FString> Lines;
	GConfig->GetArray(TEXT("/Script/Engine.Launch"), Key, Lines, GEngineIni);
	for (const FString& Line : Lines)
	{
		// The word is added before it is parsed, so a line that lacks a key still makes an entry,
		// with that field left empty.
		FLaunchWord& Word = Words.AddDefaulted_GetRef();
		FParse::Value(*Line, TEXT("Name="), Word.Name);
		FParse::Value(*Line, TEXT("Value="), Word.Value);
		FParse::Value(*Line, TEXT("Help="), Word.Help);
	}
}

bool FLaunchWord::CheckHome(const FString& Switch, FString& OutError)
{
	FString Name, Value;
	// The added slash lets a bare '~' match as well as '~/x', while '~x' does not. For 'Dir=~/a'
	// the text suggests 'Dir=$HOME/a', since Mid(1) drops only the '~'.
	if (!Switch.Split(TEXT("="), &Name, &Value) || !(Value + TEXT("/")).StartsWith(TEXT("~/")))
	{
		return true;
	}
	OutError = FString::Printf(TEXT("the '~' in '%s' is not your home folder: write %s=$HOME%s"), *Switch, *Name, *Value.Mid(1));
	if (IFileManager::Get().DirectoryExists(*(FPaths::LaunchDir() + Value)))
	{
		OutError += FString::Printf(TEXT(", or %s=./%s for the folder of that name"), *Name, *Value);
	}
	return false;
}

FAddressOptions::FAddressOptions()
	: Options{
		{ TEXT("game"), TEXT("CLASS"), TEXT("plays by another game mode") },
		{ TEXT("MaxPlayers"), TEXT("NUMBER"), TEXT("how many players may be in the game at once") },
		{ TEXT("MaxSpectators"), TEXT("NUMBER"), TEXT("how many may watch it") },
		{ TEXT("listen"), TEXT(""), TEXT("") },
		// These belong to a player who joins. An address that is copied from one may hold them.
		{ TEXT("Name"), TEXT("NAME"), TEXT("") },
		{ TEXT("EncryptionToken"), TEXT("TOKEN"), TEXT("") },
		{ TEXT("SpectatorOnly"), TEXT("NUMBER"), TEXT("") },
		{ TEXT("SplitscreenCount"), TEXT("NUMBER"), TEXT("") },
		{ TEXT("bIsFromInvite"), TEXT(""), TEXT("") },
		// These say why the address before it was left.
		{ TEXT("failed"), TEXT(""), TEXT("") },
		{ TEXT("closed"), TEXT(""), TEXT("") },
		{ TEXT("restart"), TEXT(""), TEXT("") },
	}
{
	// Must follow the built-in list, because the config lines are appended to it.
	FLaunchWord::AppendFromConfig(TEXT("Options"), Options);
}

bool FAddressOptions::Check(const FString& Address, FString& OutError) const
{
	const int32 Start = Address.Find(TEXT("?"));
	FString Rest = Start == INDEX_NONE ? FString() : Address.Mid(Start), Option, Name, Value;
	// GrabOption takes one option off the front of Rest on each pass, which is why Rest has to
	// begin with the '?'.
	while (UGameplayStatics::GrabOption(Rest, Option))
	{
		UGameplayStatics::GetKeyValue(Option, Name, Value);
		Name.RemoveFromStart(TEXT("-")); // This takes an option back.
		if (int32 Portal; Name.FindChar(TEXT('#'), Portal))
		{
			// A portal follows the last option: '?listen#Start' gives the name 'listen#Start',
			// which is cut to 'listen'.
			Name.LeftInline(Portal);
		}
		// An empty name, as from '?#Start', is let through. FString's == ignores case, so
		// '?Listen' matches 'listen'.
		if (!Name.IsEmpty() && !Options.ContainsByPredicate([&Name](const FLaunchWord& Each) { return Each.Name == Name; }))
		{
			OutError = FString::Printf(TEXT("unknown option '?%s'"), *Option);
			return false;
		}
	}
	return true;
}

FString FAddressOptions::StripForLog(const FString& Address)
{
	const int32 Start = IsRunningDedicatedServer() ? INDEX_NONE : Address.Find(TEXT("?"));
	return Start == INDEX_NONE ? Address : Address.Left(Start);
}
