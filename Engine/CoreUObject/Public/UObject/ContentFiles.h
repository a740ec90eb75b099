#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "Templates/Function.h"
#include "Templates/SharedPointer.h"
#include "UObject/NameTypes.h"

class FContentFile;
class FOutputDevice;
class UClass;
class UObject;
struct FContentSection;

/** What a content file holds, as its headings say. */
struct FContentEntry
{
	FName PackageName;
	FName ObjectName; // "Desc_Iron_C" of a class
	FString ClassPath; // of the object; of a class that of its parent
	bool bIsClass = false;
	TMap<FName, FString> Tags; // other words of the heading, as Name=Value
};

/**
 * Classes and assets made from text files. Content/Items/Desc_Iron.txt is the package /Game/Items/Desc_Iron:
 *
 *	; the class Desc_Iron_C
 *	[Class /Script/Tessellaris.KRItemDescriptor]
 *	mDisplayName=NSLOCTEXT("Items", "Iron", "Iron Ore")
 *	+mTags=Ore
 *
 *	; a part that its objects get, on another part. Without Class= the values go to a part that the parent makes or adds.
 *	[Component Mesh Class=/Script/Engine.StaticMeshComponent Parent=Root]
 *	RelativeLocation=(X=0,Y=0,Z=50)
 *
 *	; an event that it answers, with a static native function
 *	[Event CanProduce Function=/Script/SampleContent.SmelterEvents:CanProduce]
 *
 *	; an asset of its own; several may stand in one file
 *	[Object Curve_Power Class=/Script/Engine.CurveFloat]
 *
 * Lines are those of configuration files: Key=Value, +Key= adds what is not there yet, .Key= adds in any case, -Key= takes away,
 * !Key empties; ';' begins a comment line and a backslash at the end continues a line. Values are property text; an object that
 * its owner owns is written Class(Member=Value,…). "Implements=" in the heading of a class names interfaces, separated by commas.
 *
 * A package is read when somebody first asks for something in it. Files may refer to each other in circles. A mistake is reported
 * with file, line, property and what was expected, and leaves the rest as it is. Game thread only.
 */
class COREUOBJECT_API FContentFiles
{
public:
	static FContentFiles& Get();

	/** Called by the object system when a package is wanted. False if there is no such file. */
	bool LoadPackage(const FString& PackageName);

	/** Loads all packages below a root, with their default objects, and answers how many mistakes they have. */
	int32 LoadAll(const FString& Root);

	/** Names of all packages below a root ("/Game/"), sorted. */
	static void FindPackages(const FString& Root, TArray<FString>& OutPackageNames);

	/** What the headings of a package say; nothing is loaded. */
	static void ReadEntries(const FString& PackageName, TArray<FContentEntry>& OutEntries);

	/** Mistakes found since the start. */
	int32 GetNumMistakes() const { return NumMistakes; }

	/**
	 * Takes lines whose key is no property of the class: rows of a table, for example. Gets the sign before the key ('=' if there is
	 * none), and returns false if the key means nothing to it. What is wrong with the value goes to Errors.
	 */
	using FMemberReader = TFunction<bool(UObject* Object, const FString& Key, TCHAR Sign, const TCHAR* Value, FOutputDevice& Errors)>;
	void AddMemberReader(FName ClassPath, FMemberReader Reader) { MemberReaders.Add(ClassPath, Reader); }

	/** Takes a file apart and tells its mistakes, for upper modules that make something of it themselves. Null if it cannot be read. */
	TSharedPtr<FContentFile> ParseFile(const FString& PackageName, const FString& Filename);
	/** Gives an object the values below a heading. */
	void ApplyLines(const FContentFile& File, const FContentSection& Section, UObject* Object);
	void Report(const FContentFile& File, int32 Line, const FString& Message);

	/** The class of content classes, where an upper module has its own. */
	void SetMetaClass(UClass* (*InMetaClass)()) { MetaClass = InMetaClass; }

private:
	struct FPendingValues
	{
		TSharedPtr<FContentFile> File;
		int32 Section;
		UObject* Object;
		const UObject* Base = nullptr; // whose values it has first
	};

	void ReadFile(const FString& PackageName, const FString& Filename);
	void MakeClass(const TSharedPtr<FContentFile>& File, int32 Section);
	void MakeObject(const TSharedPtr<FContentFile>& File, int32 Section);
	void ApplyDefaults(const FContentFile& File, int32 Section, UObject* Defaults);
	void FinishPending();

	TMap<FName, FMemberReader> MemberReaders;
	TArray<FPendingValues> PendingValues;
	TArray<UObject*> PendingPostLoads;
	UClass* (*MetaClass)() = nullptr;
	TArray<FName> PackagesInReading; // a package can ask for others, and they for it
	bool bApplyingValues = false;
	int32 NumMistakes = 0;

	friend class FContentErrors;
};
