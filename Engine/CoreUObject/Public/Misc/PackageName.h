#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

/** Names of packages, and the files that hold them: "/Game/Items/Ore" is Content/Items/Ore.txt. */
class COREUOBJECT_API FPackageName
{
public:
	/** The part behind the last slash. */
	static FString GetShortName(const FString& LongName);
	static FString GetShortName(const FName& LongName) { return GetShortName(LongName.ToString()); }
	static FString GetShortName(const class UPackage* Package);
	static FName GetShortFName(const FName& LongName) { return FName(*GetShortName(LongName)); }
	static FName GetShortFName(const FString& LongName) { return FName(*GetShortName(LongName)); }
	/** The part up to the last slash, without it. */
	static FString GetLongPackagePath(const FString& LongPackageName);

	/** "/Game/Items/Ore" of "/Game/Items/Ore.Ore_C". */
	static FString ObjectPathToPackageName(const FString& ObjectPath);
	static FString ObjectPathToObjectName(const FString& ObjectPath);
	/** The path in "Class'/Game/Items/Ore.Ore'", or the text itself. */
	static FString ExportTextPathToObjectPath(const FString& ExportTextPath);

	static bool IsShortPackageName(const FString& PossiblyLongName) { return !PossiblyLongName.Contains(TEXT("/")); }
	/** Starts with a known root and holds no letter that a package may not have. */
	static bool IsValidLongPackageName(const FString& LongPackageName, bool bIncludeReadOnlyRoots = false);
	static bool IsScriptPackage(const FString& LongPackageName) { return LongPackageName.StartsWith(TEXT("/Script/")); }

	/** Packages below RootPath ("/Game/") lie in files below ContentPath. */
	static void RegisterMountPoint(const FString& RootPath, const FString& ContentPath);
	static void UnRegisterMountPoint(const FString& RootPath, const FString& ContentPath);
	static void QueryRootContentPaths(TArray<FString>& OutRootContentPaths);

	static bool TryConvertLongPackageNameToFilename(const FString& LongPackageName, FString& OutFilename, const FString& Extension = FString());
	static FString LongPackageNameToFilename(const FString& LongPackageName, const FString& Extension = FString());
	static bool TryConvertFilenameToLongPackageName(const FString& Filename, FString& OutPackageName);
	/** Whether a content file of this name exists. */
	static bool DoesPackageExist(const FString& LongPackageName, FString* OutFilename = nullptr);

	/** Content files are text. */
	static const FString& GetAssetPackageExtension();
};
