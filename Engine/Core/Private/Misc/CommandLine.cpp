#include "Misc/CommandLine.h"

#include "Containers/StringConv.h"
#include "Misc/Parse.h"

namespace
{
	struct FCommandLineState
	{
		bool bIsInitialized = false;
		FString Current;
		FString Original;
		FString ForLogging;
	};

	// It is never destroyed, because static objects of other libraries may read it at any time.
	FCommandLineState& State()
	{
		static FCommandLineState& Instance = *new FCommandLineState();
		return Instance;
	}

	/** Returns whether the value of a key must not appear in a log. */
	bool IsSecret(const FString& Key)
	{
		for (const TCHAR* Word : { TEXT("password"), TEXT("token"), TEXT("secret"), TEXT("auth"), TEXT("apikey"), TEXT("encryptionkey") })
		{
			if (Key.Contains(Word))
			{
				return true;
			}
		}
		return false;
	}

	FString HideSecrets(const TCHAR* CommandLine)
	{
		FString Result;
		const TCHAR* At = CommandLine;
		FString Word;
		while (*At)
		{
			// A word ends at white space outside of quotes. A URL separates its options by '?'.
			const TCHAR* Start = At;
			bool bInQuotes = false;
			while (*At && (bInQuotes || (!FChar::IsWhitespace(*At) && (*At != u'?' || At == Start))))
			{
				bInQuotes ^= *At == u'"';
				++At;
			}
			Word = FString(int32(At - Start), Start);
			int32 Equals = 0;
			if (Word.FindChar(u'=', Equals) && IsSecret(Word.Left(Equals)))
			{
				Word = Word.Left(Equals + 1) + TEXT("***");
			}
			Result += Word;
			while (*At && FChar::IsWhitespace(*At))
			{
				Result += *At++;
			}
		}
		return Result;
	}
}

const TCHAR* FCommandLine::Get() { return *State().Current; }

const TCHAR* FCommandLine::GetForLogging() { return *State().ForLogging; }

bool FCommandLine::IsInitialized() { return State().bIsInitialized; }

bool FCommandLine::Set(const TCHAR* NewCommandLine)
{
	FCommandLineState& Now = State();
	if (!Now.bIsInitialized)
	{
		Now.Original = NewCommandLine;
		Now.bIsInitialized = true;
	}
	Now.Current = NewCommandLine;
	Now.ForLogging = HideSecrets(*Now.Current);
	return true;
}

void FCommandLine::Append(const TCHAR* AppendString) { Set(*(State().Current + AppendString)); }

void FCommandLine::Reset() { State() = FCommandLineState(); }

FString FCommandLine::BuildFromArgV(const TCHAR* Prefix, int32 ArgC, char* ArgV[], const TCHAR* Suffix)
{
	FString Result = Prefix ? Prefix : TEXT("");
	for (int32 Index = 1; Index < ArgC; ++Index)
	{
		FString Argument = FUTF8ToTCHAR(ArgV[Index]).Get();
		// The shell has removed the quotes. An argument with spaces gets new ones, and a switch gets them behind its '='.
		const bool bHasBlanks = Argument.Contains(TEXT(" ")) && !Argument.Contains(TEXT("\""));
		int32 Equals = 0;
		if (bHasBlanks && Argument.StartsWith(TEXT("-")) && Argument.FindChar(u'=', Equals))
		{
			Argument = Argument.Left(Equals + 1) + TEXT("\"") + Argument.Mid(Equals + 1) + TEXT("\"");
		}
		else if (bHasBlanks)
		{
			Argument = TEXT("\"") + Argument + TEXT("\"");
		}
		if (!Result.IsEmpty())
		{
			Result += TEXT(" ");
		}
		Result += Argument;
	}
	if (Suffix && *Suffix)
	{
		Result += TEXT(" ");
		Result += Suffix;
	}
	return Result;
}

void FCommandLine::Parse(const TCHAR* CommandLine, TArray<FString>& Tokens, TArray<FString>& Switches)
{
	FString Token;
	while (FParse::Token(CommandLine, Token, false))
	{
		if (Token.StartsWith(TEXT("-")))
		{
			Switches.Add(Token.Mid(1));
		}
		Tokens.Add(Token);
	}
}
