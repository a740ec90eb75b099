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

/** One class or asset of a content file, as its heading describes it. */
struct FContentEntry
{
	FName PackageName;
	FName ObjectName; // For a class, with its suffix: "Desc_Iron_C".
	FString ClassPath; // The object's class or, for a class, its parent class.
	bool bIsClass = false;
	TMap<FName, FString> Tags; // The other Name=Value pairs of the heading.
};

/**
 * Loads classes and assets from text files. Content/Items/Desc_Iron.txt is the package /Game/Items/Desc_Iron:
 *
 *     ; The class Desc_Iron_C.
 *     [Class /Script/Tessellaris.KRItemDescriptor]
 *     mDisplayName=NSLOCTEXT("Items", "Iron", "Iron Ore")
 *     +mTags=Ore
 *
 *     ; A component of its objects, attached to another one. Without Class=, the values go to an inherited component.
 *     [Component Mesh Class=/Script/Engine.StaticMeshComponent Parent=Root]
 *     RelativeLocation=(X=0,Y=0,Z=50)
 *
 *     ; An event that the class implements with a static native function.
 *     [Event CanProduce Function=/Script/SampleContent.SmelterEvents:CanProduce]
 *
 *     ; An asset. One file may hold several.
 *     [Object Curve_Power Class=/Script/Engine.CurveFloat]
 *
 * Lines follow the syntax of configuration files: Key=Value sets, +Key= adds an element unless it is already there, .Key= always adds, -Key= removes
 * and !Key empties. A ';' begins a comment line, and a backslash at the end continues a line. Values are property text; an instanced object is
 * written Class(Member=Value,…). "Implements=" in the heading of a class lists interfaces, separated by commas.
 *
 * A package is loaded when something in it is first requested. Files may refer to each other in cycles. An error is reported with the file, the line,
 * the property and what was expected, and does not affect the rest of the file. Game thread only.
 */
class COREUOBJECT_API FContentFiles
{
public:
	static FContentFiles& Get();

	/** Loads a package on behalf of the object system. Returns false if there is no such file. */
	bool LoadPackage(const FString& PackageName);

	/** Loads all packages below a root, including their default objects, and returns the number of errors in them. */
	int32 LoadAll(const FString& Root);

	/** Lists the names of all packages below a root such as "/Game/", sorted. */
	static void FindPackages(const FString& Root, TArray<FString>& OutPackageNames);

	/** Reads the headings of a package without loading it. */
	static void ReadEntries(const FString& PackageName, TArray<FContentEntry>& OutEntries);

	/** Returns the number of errors found since the process started. The same one counts once, however often its file is read. */
	int32 GetNumMistakes() const { return Mistakes.Num(); }

	/**
	 * Handles lines whose key is not a property of the class, such as the rows of a table. It receives the sign before the key ('=' if there is none)
	 * and returns false if it does not know the key. Errors in the value are written to Errors.
	 */
	using FMemberReader = TFunction<bool(UObject* Object, const FString& Key, TCHAR Sign, const TCHAR* Value, FOutputDevice& Errors)>;
	void AddMemberReader(FName ClassPath, FMemberReader Reader) { MemberReaders.Add(ClassPath, Reader); }

	/** Parses a file and reports its errors, for higher modules that interpret it themselves. Returns null if it cannot be read. */
	TSharedPtr<FContentFile> ParseFile(const FString& PackageName, const FString& Filename);
	/** Applies the lines of a section to an object's properties. */
	void ApplyLines(const FContentFile& File, const FContentSection& Section, UObject* Object);
	void Report(const FContentFile& File, int32 Line, const FString& Message);

	/** Sets the class that content classes are instances of, for a higher module that has its own subclass. */
	void SetMetaClass(UClass* (*InMetaClass)()) { MetaClass = InMetaClass; }

private:
	struct FPendingValues
	{
		TSharedPtr<FContentFile> File;
		int32 Section;
		UObject* Object;
		const UObject* Base = nullptr; // The object whose values are copied first.
	};

	void ReadFile(const FString& PackageName, const FString& Filename);
	void MakeClass(const TSharedPtr<FContentFile>& File, int32 Section);
	void MakeObject(const TSharedPtr<FContentFile>& File, int32 Section);
	void ApplyDefaults(const FContentFile& File, int32 Section, UObject* Defaults);
	void FinishPending();
	/** Warns that a file is no content, once. That is no mistake: it may be a note or the copy of a file. */
	void LeaveOut(const FString& Filename, const TCHAR* Reason);

	TMap<FName, FMemberReader> MemberReaders;
	TArray<FPendingValues> PendingValues;
	TArray<UObject*> PendingPostLoads;
	UClass* (*MetaClass)() = nullptr;
	TArray<FName> PackagesInReading; // The packages being loaded, which may request each other in cycles.
	bool bApplyingValues = false;
	TSet<FString> Mistakes; // Each with its file and line.
	TSet<FString> FilesLeftOut;

	friend class FContentErrors;
};
