/*
 * Finds objects by outer, by class, by name and by path, and loads their packages when a path is
 * not in memory. Searches with a known outer walk the hash chains of the global object array under
 * its lock, while searches by class or by name alone scan the whole array. Path searches split the
 * path into names and look up each one inside the object found before it, and a failed full path
 * is tried again under its redirected name. StaticLoadObject builds on this: it searches, loads
 * the package, searches again, and records a path that stays missing so that the next request
 * fails at once.
 */
#include <mutex>

#include "Logging/LogMacros.h"
#include "Misc/AssertionMacros.h"
#include "ObjectFactory.h"
#include "TypeRegistry.h"
#include "UObject/ContentFiles.h"
#include "UObject/CoreRedirects.h"
#include "UObject/Package.h"
#include "UObject/UObjectArray.h"
#include "UObject/UObjectHash.h"

DEFINE_LOG_CATEGORY_STATIC(LogObjectLookup, Log, All);

/** Reads the chains of the object array. The caller must hold its lock. */
class FObjectLookup
{
public:
	// Follows one hash chain and returns the first object that passes all tests. A null Outer
	// finds objects without an outer, such as packages, and a null Class accepts every class.
	static UObject* Find(const UClass* Class, const UObject* Outer, FName Name, bool bExactClass, EObjectFlags ExcludedFlags)
	{
		std::lock_guard Guard(GUObjectArray.Lock);
		// Without buckets there is no chain to read, and NumBuckets - 1 would not be a usable
		// mask.
		if (GUObjectArray.NumBuckets == 0)
		{
			return nullptr;
		}
		// The mask replaces a division, so NumBuckets must be a power of two. With 1024 buckets,
		// the hash 0x12345 falls into bucket 0x345.
		const uint32 Hash = FUObjectArray::HashName(Outer, Name);
		for (int32 Index = GUObjectArray.Buckets[Hash & (GUObjectArray.NumBuckets - 1)]; Index >= 0;)
		{
			const FUObjectArray::FLinks& Links = GUObjectArray.Links(Index);
			// Different hashes share a bucket, so the full hash is compared first, which avoids
			// touching most objects that cannot match. Equal hashes still prove nothing, therefore
			// outer and name are compared as well.
			if (Links.Hash == Hash)
			{
				UObject* Object = static_cast<UObject*>(GUObjectArray.Item(Index).Object);
				if (Object->GetOuter() == Outer && Object->GetFName() == Name && !Object->HasAnyFlags(ExcludedFlags)
					&& (!Class || (bExactClass ? Object->GetClass() == Class : Object->IsA(Class))))
				{
					return Object;
				}
			}
			Index = Links.HashNext;
		}
		return nullptr;
	}

	/** Returns a copy of the list, because the caller may create and destroy objects. */
	template<typename ArrayType> static void GetChildren(const UObject* Outer, ArrayType& Out)
	{
		// The lock is held only while the list is copied, not while the caller works on it.
		std::lock_guard Guard(GUObjectArray.Lock);
		for (int32 Index = GUObjectArray.Links(int32(Outer->GetUniqueID())).FirstChild; Index >= 0; Index = GUObjectArray.Links(Index).NextSibling)
		{
			Out.Add(static_cast<UObject*>(GUObjectArray.Item(Index).Object));
		}
	}
};

// ---------------------------------------------------------------------------------------------------------------------
// By outer and by class

void ForEachObjectWithOuter(const UObject* Outer, TFunctionRef<void(UObject*)> Operation, bool bIncludeNestedObjects, EObjectFlags ExclusionFlags,
	EInternalObjectFlags ExclusionInternalFlags)
{
	// Up to 32 children need no heap allocation. Each level of the recursion has a list of its
	// own.
	TArray<UObject*, TInlineAllocator<32>> Children;
	// A null outer has no children here, so this does not enumerate the packages.
	if (Outer)
	{
		FObjectLookup::GetChildren(Outer, Children);
	}
	for (UObject* Child : Children)
	{
		if (!Child->HasAnyFlags(ExclusionFlags) && !Child->HasAnyInternalFlags(ExclusionInternalFlags))
		{
			Operation(Child);
		}
		// The flags exclude only the child itself. Its nested objects are still visited, and a
		// parent always comes before them.
		if (bIncludeNestedObjects)
		{
			ForEachObjectWithOuter(Child, Operation, true, ExclusionFlags, ExclusionInternalFlags);
		}
	}
}

// Appends to Results and keeps what is already there.
void GetObjectsWithOuter(
	const UObject* Outer, TArray<UObject*>& Results, bool bIncludeNestedObjects, EObjectFlags ExclusionFlags, EInternalObjectFlags ExclusionInternalFlags)
{
	ForEachObjectWithOuter(Outer, [&Results](UObject* Object) { Results.Add(Object); }, bIncludeNestedObjects, ExclusionFlags, ExclusionInternalFlags);
}

void ForEachObjectOfClass(const UClass* ClassToLookFor, TFunctionRef<void(UObject*)> Operation, bool bIncludeDerivedClasses, EObjectFlags ExcludeFlags,
	EInternalObjectFlags ExclusionInternalFlags)
{
	FTypeRegistry::BuildAnnounced();
	// Objects that are being destroyed are left out whatever the caller passes.
	const EObjectFlags Excluded = EObjectFlags(ExcludeFlags | RF_Unreachable | RF_BeginDestroyed);
	// No lock is held during the calls, so Operation may look up objects itself. The count is read
	// again on each pass, so objects that Operation adds at the end of the array are visited too.
	for (int32 Index = 0; Index < GUObjectArray.GetObjectArrayNum(); ++Index)
	{
		UObject* Object = static_cast<UObject*>(GUObjectArray.Item(Index).Object);
		// Free slots of the array are null. The internal flags are read from the array item, not
		// from the object.
		if (Object && !Object->HasAnyFlags(Excluded) && (bIncludeDerivedClasses ? Object->IsA(ClassToLookFor) : Object->GetClass() == ClassToLookFor)
			&& !GUObjectArray.Item(Index).HasAnyFlags(ExclusionInternalFlags))
		{
			Operation(Object);
		}
	}
}

void GetObjectsOfClass(const UClass* ClassToLookFor, TArray<UObject*>& Results, bool bIncludeDerivedClasses, EObjectFlags ExcludeFlags,
	EInternalObjectFlags ExclusionInternalFlags)
{
	ForEachObjectOfClass(ClassToLookFor, [&Results](UObject* Object) { Results.Add(Object); }, bIncludeDerivedClasses, ExcludeFlags, ExclusionInternalFlags);
}

// Appends the subclasses depth first, without the class itself. If A has the subclasses B and C,
// and B has D, the result for A is B, D, C, or only B, C without recursion.
void GetDerivedClasses(const UClass* ClassToLookFor, TArray<UClass*>& Results, bool bRecursive)
{
	FTypeRegistry::BuildAnnounced();
	for (UClass* Subclass : ClassToLookFor->GetSubclasses())
	{
		Results.Add(Subclass);
		if (bRecursive)
		{
			GetDerivedClasses(Subclass, Results, true);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// By name and path

UObject* StaticFindObjectFast(UClass* Class, UObject* InOuter, FName Name, bool ExactClass, EObjectFlags ExclusiveFlags)
{
	// Unreachable objects are never returned, so that a lookup cannot bring back an object that
	// garbage collection has given up.
	return FObjectLookup::Find(Class, InOuter, Name, ExactClass, EObjectFlags(ExclusiveFlags | RF_Unreachable));
}

namespace
{
	bool IsPathDelimiter(TCHAR Char) { return Char == TEXT('.') || Char == TEXT(':'); }

	/** Removes the class from a path such as "Class'/Path.Object'", because the path is enough to find the object. */
	FStringView StripClass(FStringView Path)
	{
		// For "Class'/P.O'" the length is 11 and the first quote is at 5, so Mid(6, 4) gives
		// "/P.O". If the only quote is the last character, the path stays as it is.
		const int32 Quote = Path.Len() > 0 && Path[Path.Len() - 1] == TEXT('\'') ? Path.Find(TEXT("'")) : INDEX_NONE;
		return Quote != INDEX_NONE && Quote < Path.Len() - 1 ? Path.Mid(Quote + 1, Path.Len() - Quote - 2) : Path;
	}

	/** Follows the names of a path, from Outer or from the package with which the path starts. */
	UObject* FindByPath(UClass* Class, UObject* Outer, FStringView Path, bool bExactClass)
	{
		// The path "/Game/Ore.Ore:Part" is looked up as "/Game/Ore", then "Ore" in it, then "Part"
		// in that. Both delimiters mean the same here.
		while (Path.Len() > 0)
		{
			int32 End = 0;
			while (End < Path.Len() && !IsPathDelimiter(Path[End]))
			{
				++End;
			}
			// FNAME_Find does not add the text to the name table, so failed searches leave no
			// names behind.
			const FName Name(Path.Left(End), FNAME_Find);
			if (Name.IsNone())
			{
				return nullptr; // the name does not exist, so no object can have it
			}
			const bool bLast = End >= Path.Len();
			// Only the last name must have the wanted class. The objects on the way to it may be
			// of any class.
			Outer = StaticFindObjectFast(bLast ? Class : nullptr, Outer, Name, bLast && bExactClass);
			if (!Outer || bLast)
			{
				return Outer;
			}
			Path = Path.Mid(End + 1);
		}
		// Reached if the path is empty or ends with a delimiter, because then no last name is left
		// to find.
		return nullptr;
	}

	// The package type is part of each result, because a renamed package changes the path of
	// everything in it. Without a class, the last case also covers classes.
	ECoreRedirectFlags GetRedirectType(const UClass* Class)
	{
		return Class && Class->IsChildOf(UClass::StaticClass())       ? ECoreRedirectFlags::Type_Class | ECoreRedirectFlags::Type_Package
			: Class && Class->IsChildOf(UScriptStruct::StaticClass()) ? ECoreRedirectFlags::Type_Struct | ECoreRedirectFlags::Type_Package
			: Class && Class->IsChildOf(UEnum::StaticClass())
			? ECoreRedirectFlags::Type_Enum | ECoreRedirectFlags::Type_Package
			: ECoreRedirectFlags::Type_Object | ECoreRedirectFlags::Type_Class | ECoreRedirectFlags::Type_Package;
	}

	/** Returns the current path of an object that a redirect renames, or an empty text. */
	FString FindRedirect(const UClass* Class, FStringView Path)
	{
		const FCoreRedirectObjectName Old{ FString(Path) };
		const FCoreRedirectObjectName New = FCoreRedirects::GetRedirectedName(GetRedirectType(Class), Old);
		// An unchanged name means that no redirect applies. The empty text keeps callers from
		// repeating a search that has already failed.
		return New == Old ? FString() : New.ToString();
	}
}

UObject* StaticFindObject(UClass* Class, UObject* InOuter, const TCHAR* Name, bool ExactClass)
{
	FTypeRegistry::BuildAnnounced();
	const FStringView Path = StripClass(FStringView(Name));
	if (Path.Len() == 0)
	{
		return nullptr;
	}
	// A bare name without an outer gives no place to start, so all objects are scanned. The view
	// may end before a closing quote, so it is copied to get a terminated text.
	if (Path[0] != TEXT('/') && !InOuter)
	{
		return StaticFindFirstObject(Class, *FString(Path), ExactClass);
	}
	// A path with a leading slash is complete, so InOuter is ignored for it.
	UObject* Object = FindByPath(Class, Path[0] == TEXT('/') ? nullptr : InOuter, Path, ExactClass);
	// Redirects are tried only after the direct search, so an existing object wins over a redirect
	// of its path.
	if (!Object && Path[0] == TEXT('/'))
	{
		const FString NewPath = FindRedirect(Class, Path);
		Object = NewPath.IsEmpty() ? nullptr : FindByPath(Class, nullptr, NewPath, ExactClass);
	}
	return Object;
}

// Scans the whole array, which costs far more than a search with an outer. If several objects
// share the name, the one with the lowest index is returned.
UObject* StaticFindFirstObject(UClass* Class, const TCHAR* Name, bool ExactClass)
{
	FTypeRegistry::BuildAnnounced();
	const FName Wanted(Name, FNAME_Find);
	for (int32 Index = 0; !Wanted.IsNone() && Index < GUObjectArray.GetObjectArrayNum(); ++Index)
	{
		UObject* Object = static_cast<UObject*>(GUObjectArray.Item(Index).Object);
		if (Object && Object->GetFName() == Wanted && !Object->HasAnyFlags(RF_Unreachable)
			&& (!Class || (ExactClass ? Object->GetClass() == Class : Object->IsA(Class))))
		{
			return Object;
		}
	}
	return nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Packages and loading

UPackage* GetTransientPackage()
{
	// The static is initialized once, on the first call. The package is added to the root because
	// this pointer alone would not keep it from being collected.
	static UPackage* const Package = []
	{
		UPackage* New = CreatePackage(TEXT("/Engine/Transient"));
		New->AddToRoot();
		New->SetFlags(RF_Transient);
		return New;
	}();
	return Package;
}

UPackage* FindPackage(UObject* InOuter, const TCHAR* PackageName)
{
	const FName Name(PackageName, FNAME_Find);
	return Name.IsNone() ? nullptr : static_cast<UPackage*>(StaticFindObjectFast(UPackage::StaticClass(), nullptr, Name));
}

// Returns the existing package if there is one, so repeated calls with a name give the same
// object. A new package has no outer, which is how FindPackage looks for it.
UPackage* CreatePackage(const TCHAR* PackageName)
{
	if (UPackage* Known = FindPackage(nullptr, PackageName))
	{
		return Known;
	}
	return static_cast<UPackage*>(
		FObjectFactory::Construct(UPackage::StaticClass(), nullptr, FName(PackageName), RF_Public, EInternalObjectFlags::None, nullptr, false, nullptr));
}

UPackage* LoadPackage(UPackage* InOuter, const TCHAR* InLongPackageName, uint32 LoadFlags)
{
	FString Name(InLongPackageName);
	int32 Dot;
	// Accepts the path of an object too: "/Game/Ore.Ore" loads "/Game/Ore".
	if (Name.FindChar(TEXT('.'), Dot))
	{
		Name = Name.Left(Dot);
	}
	UPackage* Package = FindPackage(nullptr, *Name);
	if (!Package || !Package->IsFullyLoaded())
	{
		// The delegate is asked first. The content files are used only if it is unbound or returns
		// false.
		const bool bOtherLoader = FCoreUObjectDelegates::LoadPackage.IsBound() && FCoreUObjectDelegates::LoadPackage.Execute(Name);
		if (bOtherLoader || FContentFiles::Get().LoadPackage(Name))
		{
			// The loaders report only success, so the package is looked up again. If both fail, a
			// package that was found incomplete is still returned.
			Package = FindPackage(nullptr, *Name);
		}
	}
	UE_CLOG(!Package && !(LoadFlags & (LOAD_NoWarn | LOAD_Quiet)), LogObjectLookup, Warning, TEXT("The package %s does not exist"), *Name);
	return Package;
}

UObject* StaticLoadObject(UClass* Class, UObject* InOuter, const TCHAR* Name, const TCHAR* Filename, uint32 LoadFlags)
{
	if (!Name || !*Name)
	{
		return nullptr;
	}
	FString Path(StripClass(FStringView(Name)));
	// With the outer "/Game/Ore", the name "Part" becomes "/Game/Ore.Part", so everything below
	// works on full paths.
	if (InOuter && !Path.StartsWith(TEXT("/")))
	{
		Path = InOuter->GetPathName() + TEXT(".") + Path;
	}
	if (UObject* Object = StaticFindObject(Class, nullptr, *Path))
	{
		return Object;
	}

	const FCoreRedirectObjectName MissingName(Path);
	// A path that failed before is refused here without another attempt to load it, until
	// ForgetMissingObjects is called.
	if (!Path.StartsWith(TEXT("/")) || FCoreRedirects::IsKnownMissing(GetRedirectType(Class), MissingName))
	{
		return nullptr;
	}
	const FString NewPath = LoadFlags & LOAD_NoRedirects ? FString() : FindRedirect(Class, Path);
	const FString& Present = NewPath.IsEmpty() ? Path : NewPath;
	// LOAD_Quiet silences the warning about the package, so a failure is reported once, below,
	// with the path that was asked for.
	if (LoadPackage(nullptr, *Present, LoadFlags | LOAD_Quiet))
	{
		// "/Game/Ore" stands for the asset "/Game/Ore.Ore", which has the name of its package.
		int32 Slash, Dot;
		const bool bShort = !Present.FindChar(TEXT('.'), Dot) && Present.FindLastChar(TEXT('/'), Slash);
		// The joined text is a temporary that lives until this call returns, so its characters
		// must not be kept.
		if (UObject* Object = StaticFindObject(Class, nullptr, bShort ? *(Present + TEXT(".") + Present.Mid(Slash + 1)) : *Present))
		{
			return Object;
		}
	}
	// Recorded under the requested path, not the redirected one, because the check above uses that
	// key.
	FCoreRedirects::AddKnownMissing(GetRedirectType(Class), MissingName);
	UE_CLOG(!(LoadFlags & (LOAD_NoWarn | LOAD_Quiet)), LogObjectLookup, Warning, TEXT("The %s %s does not exist"), *GetNameSafe(Class), *Path);
	return nullptr;
}

UClass* StaticLoadClass(UClass* BaseClass, UObject* InOuter, const TCHAR* Name, const TCHAR* Filename, uint32 LoadFlags)
{
	UClass* Class = static_cast<UClass*>(StaticLoadObject(UClass::StaticClass(), InOuter, Name, Filename, LoadFlags));
	// A null BaseClass accepts every class, and an interface that the class implements counts as a
	// base.
	if (Class && BaseClass && !Class->IsChildOf(BaseClass) && !Class->ImplementsInterface(BaseClass))
	{
		UE_CLOG(!(LoadFlags & LOAD_Quiet), LogObjectLookup, Warning, TEXT("%s is not a subclass of %s"), *Class->GetPathName(), *BaseClass->GetName());
		return nullptr;
	}
	return Class;
}

// Needed after new content becomes available, because StaticLoadObject does not retry paths that
// it recorded as missing.
void ForgetMissingObjects() { FCoreRedirects::ClearKnownMissing(ECoreRedirectFlags::Type_AllMask); }

// ---------------------------------------------------------------------------------------------------------------------

FCoreUObjectDelegates::FPreLoadMapDelegate FCoreUObjectDelegates::PreLoadMap;
FCoreUObjectDelegates::FPreLoadMapWithContextDelegate FCoreUObjectDelegates::PreLoadMapWithContext;
FCoreUObjectDelegates::FPostLoadMapDelegate FCoreUObjectDelegates::PostLoadMapWithWorld;
FSimpleMulticastDelegate FCoreUObjectDelegates::PostReachabilityAnalysis;
FSimpleMulticastDelegate FCoreUObjectDelegates::PreGarbageCollectConditionalBeginDestroy;
FSimpleMulticastDelegate FCoreUObjectDelegates::PostGarbageCollectConditionalBeginDestroy;
FCoreUObjectDelegates::FLoadPackageDelegate FCoreUObjectDelegates::LoadPackage;

// A static inside the function is created on first use, so other static initializers can bind to
// it before this file is initialized.
FSimpleMulticastDelegate& FCoreUObjectDelegates::GetPreGarbageCollectDelegate()
{
	static FSimpleMulticastDelegate Delegate;
	return Delegate;
}

FSimpleMulticastDelegate& FCoreUObjectDelegates::GetPostGarbageCollect()
{
	static FSimpleMulticastDelegate Delegate;
	return Delegate;
}

// Returns the class itself if it is native, and null if there is no native class above it.
UClass* GetParentNativeClass(UClass* Class)
{
	while (Class && !Class->HasAnyClassFlags(CLASS_Native))
	{
		Class = Class->GetSuperClass();
	}
	return Class;
}
