/*
 * Translates the names of moved or renamed objects into their current names, and keeps a record of
 * names that are known to be missing. Paths are split into package, outer and object name, and
 * redirects are matched and applied to these parts one by one. Both kinds of entry live in one
 * table behind a reader-writer lock, which lookups share and changes take alone. GetRedirectedName
 * loads the engine ini before its first search.
 */
#include "UObject/CoreRedirects.h"

#include <shared_mutex>

#include "Containers/Set.h"
#include "Logging/LogMacros.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/Parse.h"
#include "UObject/Object.h"
#include "UObject/Package.h"

DEFINE_LOG_CATEGORY_STATIC(LogCoreRedirects, Log, All);

// Splits at the first dot, and then at the last dot or colon behind it. "/Game/A.B:C.D" gives the
// package "/Game/A", the outer "B:C" and the object "D". A text with neither a dot nor a leading
// slash, such as "Door", is an object name alone.
FCoreRedirectObjectName::FCoreRedirectObjectName(const FString& Path)
{
	int32 Dot = INDEX_NONE;
	if (Path.FindChar(TEXT('.'), Dot))
	{
		PackageName = FName(*Path.Left(Dot));
	}
	else if (Path.StartsWith(TEXT("/")))
	{
		PackageName = FName(*Path);
		return;
	}
	const FString Inner = Path.Mid(Dot + 1);
	int32 Last = INDEX_NONE;
	for (int32 Index = Inner.Len() - 1; Index >= 0 && Last == INDEX_NONE; --Index)
	{
		Last = Inner[Index] == TEXT('.') || Inner[Index] == TEXT(':') ? Index : INDEX_NONE;
	}
	OuterName = Last == INDEX_NONE ? FName() : FName(*Inner.Left(Last));
	ObjectName = FName(*Inner.Mid(Last + 1));
}

FCoreRedirectObjectName::FCoreRedirectObjectName(const UObject* Object)
	: FCoreRedirectObjectName(GetPathNameSafe(Object))
{}

FString FCoreRedirectObjectName::CombineObjectName(FName NewPackageName, FName NewOuterName, FName NewObjectName)
{
	FString Result = NewPackageName.IsNone() ? FString() : NewPackageName.ToString();
	if (!NewObjectName.IsNone())
	{
		Result += Result.IsEmpty() ? TEXT("") : TEXT(".");
		if (!NewOuterName.IsNone())
		{
			// A path has a colon behind the name of the asset, and dots behind all others.
			const FString Outer = NewOuterName.ToString();
			// The outer "B" with the object "C" gives "B:C". The outer "B:C" has its colon
			// already, so the object "D" makes it "B:C.D".
			Result += Outer + (Outer.Contains(TEXT(":")) ? TEXT(".") : TEXT(":"));
		}
		Result += NewObjectName.ToString();
	}
	return Result;
}

namespace
{
	struct FRedirectTable
	{
		std::shared_mutex Lock;
		TArray<FCoreRedirect> Redirects;
		TMap<FCoreRedirectObjectName, ECoreRedirectFlags> Missing;
		bool bInitialized = false;
	};

	FRedirectTable& GetTable()
	{
		// The table is never freed, so code that runs in static destructors at exit can still use
		// it.
		static FRedirectTable& Table = *new FRedirectTable;
		return Table;
	}

	bool IsSameRedirect(const FCoreRedirect& A, const FCoreRedirect& B)
	{
		return A.RedirectFlags == B.RedirectFlags && A.OldName == B.OldName && A.NewName == B.NewName;
	}

	// A part of From that is None fits everything, so the package "/Game/Old" alone fits each
	// object in it. Type is cut down to its type bits, because a shared category bit alone must
	// not count as a match.
	bool Matches(const FCoreRedirect& Redirect, ECoreRedirectFlags Type, const FCoreRedirectObjectName& From, const FCoreRedirectObjectName& Name)
	{
		const auto Fits = [](FName Wanted, FName Given) { return Wanted.IsNone() || Wanted == Given; };
		return EnumHasAnyFlags(Redirect.RedirectFlags, Type & ECoreRedirectFlags::Type_AllMask) && From.IsValid() && Fits(From.ObjectName, Name.ObjectName)
			&& Fits(From.OuterName, Name.OuterName) && Fits(From.PackageName, Name.PackageName);
	}

	// Parts that are None in With are kept from Name: "/Game/A.B" with only the object name "C"
	// becomes "/Game/A.C".
	FCoreRedirectObjectName Replace(const FCoreRedirectObjectName& Name, const FCoreRedirectObjectName& With)
	{
		const auto Pick = [](FName New, FName Old) { return New.IsNone() ? Old : New; };
		return FCoreRedirectObjectName(Pick(With.ObjectName, Name.ObjectName), Pick(With.OuterName, Name.OuterName), Pick(With.PackageName, Name.PackageName));
	}
}

void FCoreRedirects::Initialize()
{
	FRedirectTable& Table = GetTable();
	{
		std::unique_lock Guard(Table.Lock);
		// Without GConfig the flag stays false, so a later call tries again.
		if (Table.bInitialized || !GConfig)
		{
			return;
		}
		// Set under the lock, so that only one thread reads the ini. The guard must end before the
		// reading starts, because the functions that add entries take the same lock, and it is not
		// recursive.
		Table.bInitialized = true;
	}
	ReadRedirectsFromIni(GEngineIni);
}

// Needs GConfig. The result tells whether a redirect was new to the table; lines with Removed=True
// do not affect it.
bool FCoreRedirects::ReadRedirectsFromIni(const FString& IniName)
{
	const struct
	{
		const TCHAR* Key;
		ECoreRedirectFlags Type;
	} Kinds[] = { { TEXT("ObjectRedirects"), ECoreRedirectFlags::Type_Object }, { TEXT("ClassRedirects"), ECoreRedirectFlags::Type_Class },
		{ TEXT("StructRedirects"), ECoreRedirectFlags::Type_Struct }, { TEXT("EnumRedirects"), ECoreRedirectFlags::Type_Enum },
		{ TEXT("FunctionRedirects"), ECoreRedirectFlags::Type_Function }, { TEXT("PropertyRedirects"), ECoreRedirectFlags::Type_Property },
		{ TEXT("PackageRedirects"), ECoreRedirectFlags::Type_Package } };
	TArray<FCoreRedirect> Found;
	for (const auto& Kind : Kinds)
	{
		TArray<FString> Lines;
		GConfig->GetArray(TEXT("CoreRedirects"), Kind.Key, Lines, IniName);
		for (const FString& Line : Lines)
		{
			FString OldName, NewName;
			const bool bHasOldName = FParse::Value(*Line, TEXT("OldName="), OldName);
			if (bHasOldName && FParse::Value(*Line, TEXT("NewName="), NewName))
			{
				Found.Emplace(Kind.Type, OldName, NewName);
			}
			else if (bHasOldName && Line.Contains(TEXT("Removed=True")))
			{
				AddKnownMissing(Kind.Type | ECoreRedirectFlags::Category_Removed, FCoreRedirectObjectName(OldName));
			}
			else
			{
				UE_LOG(LogCoreRedirects, Warning, TEXT("[CoreRedirects] %s=%s needs OldName, and either NewName or Removed=True"), Kind.Key, *Line);
			}
		}
	}
	return AddRedirectList(Found, IniName);
}

// Follows chains: with redirects from A to B and from B to C, A yields C. In each step the first
// fitting entry in table order wins, and a name that nothing fits comes back unchanged.
FCoreRedirectObjectName FCoreRedirects::GetRedirectedName(ECoreRedirectFlags Type, const FCoreRedirectObjectName& OldObjectName)
{
	Initialize();
	FRedirectTable& Table = GetTable();
	std::shared_lock Guard(Table.Lock);
	FCoreRedirectObjectName Name = OldObjectName;
	for (int32 Step = 0; Step < 16; ++Step) // the limit ends a circle of redirects
	{
		const FCoreRedirect* Next = Table.Redirects.FindByPredicate(
			[&](const FCoreRedirect& Redirect) { return Matches(Redirect, Type, Redirect.OldName, Name); });
		// An entry that leaves the name as it is ends the search, since the next step would only
		// find it again.
		if (!Next || Replace(Name, Next->NewName) == Name)
		{
			break;
		}
		Name = Replace(Name, Next->NewName);
	}
	return Name;
}

bool FCoreRedirects::AddRedirectList(TArrayView<const FCoreRedirect> Redirects, const FString& SourceString)
{
	FRedirectTable& Table = GetTable();
	std::unique_lock Guard(Table.Lock);
	bool bAdded = false;
	for (const FCoreRedirect& Redirect : Redirects)
	{
		// Each redirect is compared with the growing table, so duplicates within the list are
		// dropped too.
		if (!Table.Redirects.ContainsByPredicate([&](const FCoreRedirect& Known) { return IsSameRedirect(Known, Redirect); }))
		{
			Table.Redirects.Add(Redirect);
			bAdded = true;
		}
	}
	return bAdded;
}

bool FCoreRedirects::RemoveRedirectList(TArrayView<const FCoreRedirect> Redirects, const FString& SourceString)
{
	FRedirectTable& Table = GetTable();
	std::unique_lock Guard(Table.Lock);
	int32 Removed = 0;
	for (const FCoreRedirect& Redirect : Redirects)
	{
		Removed += Table.Redirects.RemoveAll([&](const FCoreRedirect& Known) { return IsSameRedirect(Known, Redirect); });
	}
	return Removed > 0;
}

bool FCoreRedirects::IsKnownMissing(ECoreRedirectFlags Type, const FCoreRedirectObjectName& ObjectName)
{
	FRedirectTable& Table = GetTable();
	std::shared_lock Guard(Table.Lock);
	const ECoreRedirectFlags* Types = Table.Missing.Find(ObjectName);
	return Types && EnumHasAnyFlags(*Types, Type);
}

bool FCoreRedirects::AddKnownMissing(ECoreRedirectFlags Type, const FCoreRedirectObjectName& ObjectName)
{
	FRedirectTable& Table = GetTable();
	std::unique_lock Guard(Table.Lock);
	ECoreRedirectFlags& Types = Table.Missing.FindOrAdd(ObjectName, ECoreRedirectFlags::None);
	// Must be worked out before the bits are merged. It is true if at least one bit of Type is new
	// for this name, whereas IsKnownMissing is content with one shared bit.
	const bool bNew = !EnumHasAllFlags(Types, Type);
	Types |= Type;
	return bNew;
}

void FCoreRedirects::ClearKnownMissing(ECoreRedirectFlags Type)
{
	FRedirectTable& Table = GetTable();
	std::unique_lock Guard(Table.Lock);
	for (TPair<FCoreRedirectObjectName, ECoreRedirectFlags>& Known : Table.Missing)
	{
		// The entry stays in the map. Once it has no bits left, IsKnownMissing returns false for
		// it.
		Known.Value &= ~Type;
	}
}
