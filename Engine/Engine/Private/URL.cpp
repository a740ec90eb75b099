#include "Engine/EngineBaseTypes.h"

#include "CoreGlobals.h"
#include "Misc/ConfigCacheIni.h"

FURL::FUrlConfig FURL::UrlConfig;

// The results are string literals, so a caller may keep the pointer without copying the text.
const TCHAR* ETravelFailure::ToString(ETravelFailure::Type FailureType)
{
	switch (FailureType)
	{
	case NoLevel: return TEXT("NoLevel");
	case LoadMapFailure: return TEXT("LoadMapFailure");
	case InvalidURL: return TEXT("InvalidURL");
	case PackageMissing: return TEXT("PackageMissing");
	case PackageVersion: return TEXT("PackageVersion");
	case NoDownload: return TEXT("NoDownload");
	case TravelFailure: return TEXT("TravelFailure");
	case CheatCommands: return TEXT("CheatCommands");
	case PendingNetGameCreateFailure: return TEXT("PendingNetGameCreateFailure");
	case CloudSaveFailure: return TEXT("CloudSaveFailure");
	case ServerTravelFailure: return TEXT("ServerTravelFailure");
	case ClientTravelFailure: return TEXT("ClientTravelFailure");
	}
	return TEXT("Unknown ETravelFailure error occurred.");
}

const TCHAR* ENetworkFailure::ToString(ENetworkFailure::Type FailureType)
{
	switch (FailureType)
	{
	case NetDriverAlreadyExists: return TEXT("NetDriverAlreadyExists");
	case NetDriverCreateFailure: return TEXT("NetDriverCreateFailure");
	case NetDriverListenFailure: return TEXT("NetDriverListenFailure");
	case ConnectionLost: return TEXT("ConnectionLost");
	case ConnectionTimeout: return TEXT("ConnectionTimeout");
	case FailureReceived: return TEXT("FailureReceived");
	case OutdatedClient: return TEXT("OutdatedClient");
	case OutdatedServer: return TEXT("OutdatedServer");
	case PendingConnectionFailure: return TEXT("PendingConnectionFailure");
	case NetGuidMismatch: return TEXT("NetGuidMismatch");
	case NetChecksumMismatch: return TEXT("NetChecksumMismatch");
	}
	return TEXT("Unknown ENetworkFailure error occurred.");
}

void FURL::FUrlConfig::Init()
{
	// The built-in values are set first, so a key that is missing from the config, or a missing
	// GConfig, leaves a usable default.
	DefaultProtocol = TEXT("unreal");
	DefaultName = TEXT("Player");
	DefaultHost.Empty();
	DefaultPortal.Empty();
	DefaultPort = 7777;
	if (GConfig)
	{
		GConfig->GetString(TEXT("URL"), TEXT("Protocol"), DefaultProtocol, GEngineIni);
		GConfig->GetString(TEXT("URL"), TEXT("Name"), DefaultName, GEngineIni);
		GConfig->GetString(TEXT("URL"), TEXT("Host"), DefaultHost, GEngineIni);
		GConfig->GetString(TEXT("URL"), TEXT("Portal"), DefaultPortal, GEngineIni);
		GConfig->GetInt(TEXT("URL"), TEXT("Port"), DefaultPort, GEngineIni);
	}
}

void FURL::StaticInit() { UrlConfig.Init(); }

// A null name counts as empty text. With no base and absolute travel, whatever the text omits
// comes from UrlConfig.
FURL::FURL(const TCHAR* Filename)
	: FURL(nullptr, Filename ? Filename : TEXT(""), TRAVEL_Absolute)
{}

namespace
{
	/** Returns whether the text before the map must be the name or the address of a machine. */
	bool IsHost(const FString& Text)
	{
		return Text.Contains(TEXT(":")) || Text.Contains(TEXT(".")) || Text.Equals(TEXT("localhost"), ESearchCase::IgnoreCase) || Text.StartsWith(TEXT("["));
	}

	/** Splits "host:port". The host may be an IPv6 address in brackets, such as "[::1]:7777". @return false if the port is invalid */
	bool SplitHost(const FString& Text, FString& OutHost, int32& OutPort)
	{
		int32 Colon = INDEX_NONE;
		if (Text.StartsWith(TEXT("[")))
		{
			int32 End = INDEX_NONE;
			if (!Text.FindChar(TEXT(']'), End))
			{
				return false;
			}
			// For "[::1]:7777", End is 4, so the host is the three characters "::1" without
			// brackets, and Colon becomes 5.
			OutHost = Text.Mid(1, End - 1);
			if (End + 1 == Text.Len())
			{
				return true;
			}
			Colon = End + 1;
		}
		else
		{
			Text.FindChar(TEXT(':'), Colon);
			OutHost = Colon == INDEX_NONE ? Text : Text.Left(Colon);
			if (Colon == INDEX_NONE)
			{
				// OutPort is left untouched when the text names no port, so the default or
				// inherited port stays in force.
				return true;
			}
		}
		const FString Port = Text.Mid(Colon + 1);
		OutPort = FCString::Atoi(*Port);
		// After a bracket, the next character may be anything, so it is checked to be a colon.
		// Ports 0 and 65536 are both out of range.
		return Text[Colon] == TEXT(':') && Port.IsNumeric() && OutPort > 0 && OutPort < 65536;
	}
}

FURL::FURL(const FURL* Base, const TCHAR* TextURL, ETravelType Type)
	: Protocol(UrlConfig.DefaultProtocol)
	, Host(UrlConfig.DefaultHost)
	, Port(UrlConfig.DefaultPort)
	, Portal(UrlConfig.DefaultPortal)
{
	// Absolute travel ignores the base. Relative travel keeps everything of it; any other type
	// keeps the server (protocol, host and port) but drops map, options and portal.
	if (Base && Type != TRAVEL_Absolute)
	{
		Protocol = Base->Protocol;
		Host = Base->Host;
		Port = Base->Port;
		if (Type == TRAVEL_Relative)
		{
			Map = Base->Map;
			Op = Base->Op;
			Portal = Base->Portal;
		}
	}

	FString Text = FString(TextURL).TrimStartAndEnd();
	int32 Index = INDEX_NONE;

	// The options are removed first, because their values may contain anything, even text that looks like a portal or a host.
	FString Options;
	if (Text.FindChar(TEXT('?'), Index))
	{
		Options = Text.Mid(Index + 1);
		Text.LeftInline(Index);
		int32 Hash = INDEX_NONE;
		if (Options.FindLastChar(TEXT('#'), Hash))
		{
			Portal = Options.Mid(Hash + 1);
			Options.LeftInline(Hash);
		}
	}
	else if (Text.FindLastChar(TEXT('#'), Index))
	{
		Portal = Text.Mid(Index + 1);
		Text.LeftInline(Index);
	}

	Index = Text.Find(TEXT("://"));
	if (Index > 0)
	{
		Protocol = Text.Left(Index);
		Text.RightChopInline(Index + 3);
		Host.Empty();
	}

	if (!Text.IsEmpty() && !Text.StartsWith(TEXT("/")))
	{
		// First begins as the whole text because Split changes nothing when there is no slash; a
		// lone "localhost" is then still recognised as a host.
		FString First = Text, Rest;
		Text.Split(TEXT("/"), &First, &Rest);
		if (IsHost(First))
		{
			Valid = SplitHost(First, Host, Port) ? 1 : 0;
			// Split drops the slash, so it is put back: "localhost/Game/Maps/Start" gives the map
			// "/Game/Maps/Start". A host without a path clears an inherited map.
			Map = Rest.IsEmpty() ? FString() : TEXT("/") + Rest;
			Text.Empty();
		}
	}
	// Empty text keeps the current map, so a relative "?listen" only adds an option to the map of
	// the base.
	if (!Text.IsEmpty())
	{
		Map = Text;
	}

	TArray<FString> NewOptions;
	Options.ParseIntoArray(NewOptions, TEXT("?"), true);
	for (const FString& Option : NewOptions)
	{
		// Options apply from left to right, on top of inherited ones: "?-game" removes the
		// inherited "game", and the + 1 skips the dash.
		if (Option.StartsWith(TEXT("-")))
		{
			RemoveOption(*Option + 1);
		}
		else
		{
			AddOption(*Option);
		}
	}
}

namespace
{
	/** Returns the length of an option's key. */
	int32 KeyLength(const TCHAR* Option)
	{
		int32 Length = 0;
		while (Option[Length] && Option[Length] != TEXT('='))
		{
			++Length;
		}
		return Length;
	}

	// Key may carry a value of its own, which is ignored. The lengths must match, so "game" does
	// not find "gamemode=x"; case does not matter.
	bool HasKey(const FString& Option, const TCHAR* Key)
	{
		const int32 Length = KeyLength(Key);
		return KeyLength(*Option) == Length && FCString::Strnicmp(*Option, Key, Length) == 0;
	}
}

void FURL::AddOption(const TCHAR* Str)
{
	for (FString& Option : Op)
	{
		if (HasKey(Option, Str))
		{
			// Replacing in place keeps one entry for a key and its position in the list: adding
			// "game=B" to "game=A" leaves just "game=B".
			Option = Str;
			return;
		}
	}
	Op.Add(Str);
}

void FURL::RemoveOption(const TCHAR* Key, const TCHAR* Section, const FString& Filename)
{
	Op.RemoveAll([Key](const FString& Option) { return HasKey(Option, Key); });
}

const TCHAR* FURL::GetOption(const TCHAR* Match, const TCHAR* Default) const
{
	for (const FString& Option : Op)
	{
		if (HasKey(Option, Match))
		{
			// Value points at the "=" or at the terminator. "game=A" gives "A", and a bare
			// "listen" gives an empty string rather than Default. The pointer refers into Op, so
			// it must not be used after the options change.
			const TCHAR* Value = *Option + KeyLength(*Option);
			return *Value ? Value + 1 : Value;
		}
	}
	return Default;
}

// Null as the default separates an absent option from one that is present without a value.
bool FURL::HasOption(const TCHAR* Test) const { return GetOption(Test, nullptr) != nullptr; }

FString FURL::GetOptionsText() const
{
	FString Result;
	for (const FString& Option : Op)
	{
		Result += TEXT("?");
		Result += Option;
	}
	return Result;
}

bool FURL::IsInternal() const { return Protocol == UrlConfig.DefaultProtocol || Protocol == TEXT("local"); }

bool FURL::IsLocalInternal() const { return IsInternal() && Host.IsEmpty(); }

FString FURL::GetHostPortString() const { return FString::Printf(TEXT("%s:%d"), *Host, Port); }

FString FURL::ToString(bool bFullyQualified) const
{
	FString Result;
	if (Protocol != UrlConfig.DefaultProtocol || bFullyQualified)
	{
		Result += Protocol + TEXT("://");
	}
	if (!Host.IsEmpty() || (bFullyQualified && Port != UrlConfig.DefaultPort))
	{
		// An IPv6 address holds colons itself, so it needs its brackets back for SplitHost to find
		// the port.
		Result += Host.Contains(TEXT(":")) ? TEXT("[") + Host + TEXT("]") : Host;
		if (Port != UrlConfig.DefaultPort)
		{
			Result += FString::Printf(TEXT(":%d"), Port);
		}
		if (!Map.StartsWith(TEXT("/")))
		{
			Result += TEXT("/");
		}
	}
	Result += Map + GetOptionsText();
	if (!Portal.IsEmpty())
	{
		Result += TEXT("#") + Portal;
	}
	return Result;
}

bool FURL::operator==(const FURL& Other) const
{
	// Options are compared in order, so the same options in another sequence make a different URL.
	// Valid takes no part.
	return Protocol == Other.Protocol && Host == Other.Host && Port == Other.Port && Map == Other.Map && Op == Other.Op && Portal == Other.Portal;
}
