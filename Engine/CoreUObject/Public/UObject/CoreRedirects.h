#pragma once

#include "Containers/ArrayView.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "Misc/EnumClassFlags.h"
#include "UObject/NameTypes.h"

class UObject;

/** The kind of name that a redirect applies to. */
enum class ECoreRedirectFlags : uint32
{
	None = 0,
	Type_Object = 0x00000001,
	Type_Class = 0x00000002,
	Type_Struct = 0x00000004,
	Type_Enum = 0x00000008,
	Type_Function = 0x00000010,
	Type_Property = 0x00000020,
	Type_Package = 0x00000040,
	Type_Asset = 0x00000080,
	Type_AllMask = 0x0000ffff,
	Category_InstanceOnly = 0x00010000,
	Category_Removed = 0x00020000,
	Option_MatchSubstring = 0x01000000,
};
ENUM_CLASS_FLAGS(ECoreRedirectFlags)

/** An object path split into package, outer and object name. A part that is None matches anything. */
struct COREUOBJECT_API FCoreRedirectObjectName
{
	FName ObjectName;
	FName OuterName; // "Map:PersistentLevel" of "/Game/Map.Map:PersistentLevel.Actor"
	FName PackageName;

	FCoreRedirectObjectName() = default;
	FCoreRedirectObjectName(FName InObjectName, FName InOuterName, FName InPackageName)
		: ObjectName(InObjectName)
		, OuterName(InOuterName)
		, PackageName(InPackageName)
	{}
	/** Parses a path. A bare name is an object name; a path that starts with "/" and has no "." is a package. */
	explicit FCoreRedirectObjectName(const FString& Path);
	explicit FCoreRedirectObjectName(const UObject* Object);

	FString ToString() const { return CombineObjectName(PackageName, OuterName, ObjectName); }
	static FString CombineObjectName(FName NewPackageName, FName NewOuterName, FName NewObjectName);
	bool IsValid() const { return !ObjectName.IsNone() || !PackageName.IsNone(); }

	bool operator==(const FCoreRedirectObjectName& Other) const = default;
	friend uint32 GetTypeHash(const FCoreRedirectObjectName& Name)
	{
		return GetTypeHash(Name.ObjectName) ^ (GetTypeHash(Name.OuterName) * 31) ^ (GetTypeHash(Name.PackageName) * 961);
	}
};

/** One redirect from an old name to a new one. */
struct COREUOBJECT_API FCoreRedirect
{
	ECoreRedirectFlags RedirectFlags = ECoreRedirectFlags::None;
	FCoreRedirectObjectName OldName;
	FCoreRedirectObjectName NewName;

	FCoreRedirect() = default;
	FCoreRedirect(ECoreRedirectFlags InFlags, const FString& InOldName, const FString& InNewName)
		: RedirectFlags(InFlags)
		, OldName(InOldName)
		, NewName(InNewName)
	{}
	FCoreRedirect(ECoreRedirectFlags InFlags, const FCoreRedirectObjectName& InOldName, const FCoreRedirectObjectName& InNewName)
		: RedirectFlags(InFlags)
		, OldName(InOldName)
		, NewName(InNewName)
	{}
};

/**
 * Redirects old names of classes, objects and packages that saved data may still use, and lists names that are known to be missing.
 *
 * They are read from the section [CoreRedirects] of the engine's configuration:
 * +ClassRedirects=(OldName="/Script/A.B",NewName="/Script/A.C")
 * +ClassRedirects=(OldName="/Script/A.D",Removed=True)
 */
struct COREUOBJECT_API FCoreRedirects
{
	static void Initialize();
	/** Adds the redirects and the removed names of a configuration file. Returns whether it has any new redirect. */
	static bool ReadRedirectsFromIni(const FString& IniName);

	/** Returns the current name, following chains of redirects. A name without a redirect is returned unchanged. */
	static FCoreRedirectObjectName GetRedirectedName(ECoreRedirectFlags Type, const FCoreRedirectObjectName& OldObjectName);

	static bool AddRedirectList(TArrayView<const FCoreRedirect> Redirects, const FString& SourceString);
	static bool RemoveRedirectList(TArrayView<const FCoreRedirect> Redirects, const FString& SourceString);

	/** Returns whether an object is missing that is of any of these types. With Category_Removed, returns whether the configuration lists it as removed. */
	static bool IsKnownMissing(ECoreRedirectFlags Type, const FCoreRedirectObjectName& ObjectName);
	static bool AddKnownMissing(ECoreRedirectFlags Type, const FCoreRedirectObjectName& ObjectName);
	static void ClearKnownMissing(ECoreRedirectFlags Type);
};
