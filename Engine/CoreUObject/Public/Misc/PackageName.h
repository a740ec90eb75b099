#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

/** Converts between package names and the files that hold them: "/Game/Items/Ore" is Content/Items/Ore.txt. */
class COREUOBJECT_API FPackageName
{
public:
	/** Returns the part of the name after the last slash. */
	static FString GetShortName(const FString& LongName);
	static FString GetShortName(const FName& LongName) { return GetShortName(LongName.ToString()); }
	static FString GetShortName(const class UPackage* Package);
	static FName GetShortFName(const FName& LongName) { return FName(*GetShortName(LongName)); }
	static FName GetShortFName(const FString& LongName) { return FName(*GetShortName(LongName)); }
	/** Returns the part of the name before the last slash. */
	static FString GetLongPackagePath(const FString& LongPackageName);

	/** Extracts the path from "Class'/Game/Items/Ore.Ore'". Any other text is returned unchanged. */
	static FString ExportTextPathToObjectPath(const FString& ExportTextPath);

	static bool IsShortPackageName(const FString& PossiblyLongName) { return !PossiblyLongName.Contains(TEXT("/")); }
	/** Returns whether the name starts with a known root and contains only characters that are allowed in package names. */
	static bool IsValidLongPackageName(const FString& LongPackageName, bool bIncludeReadOnlyRoots = false);
	static bool IsScriptPackage(const FString& LongPackageName) { return LongPackageName.StartsWith(TEXT("/Script/")); }

	/** Maps the packages below RootPath, such as "/Game/", to the files below ContentPath. */
	static void RegisterMountPoint(const FString& RootPath, const FString& ContentPath);
	static void UnRegisterMountPoint(const FString& RootPath, const FString& ContentPath);
	static void QueryRootContentPaths(TArray<FString>& OutRootContentPaths);

	static bool TryConvertLongPackageNameToFilename(const FString& LongPackageName, FString& OutFilename, const FString& Extension = FString());
	static FString LongPackageNameToFilename(const FString& LongPackageName, const FString& Extension = FString());
	static bool TryConvertFilenameToLongPackageName(const FString& Filename, FString& OutPackageName);
	/** Returns whether a content file for this package exists. */
	static bool DoesPackageExist(const FString& LongPackageName, FString* OutFilename = nullptr);

	/** Returns the file extension of content files, which are text files. */
	static const FString& GetAssetPackageExtension();
};
