#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"

class FText;

/** Where the process keeps its files, and what can be done to a path's text. Folders end with a slash. */
class CORE_API FPaths
{
public:
	static FString EngineDir();
	static FString LaunchDir();
	/** The folder with Config and Content: given by -project=, else the nearest one above the working directory or the program. */
	static FString ProjectDir();
	static FString ProjectConfigDir() { return ProjectDir() + TEXT("Config/"); }
	static FString ProjectContentDir() { return ProjectDir() + TEXT("Content/"); }
	static FString ProjectPluginsDir() { return ProjectDir() + TEXT("Plugins/"); }
	/** What belongs to the machine's user: given by -userdir=, else the project's folder. */
	static FString ProjectUserDir();
	/** What the game writes: given by -saveddir=, else Saved in the user folder. */
	static FString ProjectSavedDir();
	static FString ProjectIntermediateDir() { return ProjectUserDir() + TEXT("Intermediate/"); }
	static FString ProjectLogDir() { return ProjectSavedDir() + TEXT("Logs/"); }
	static FString ProfilingDir() { return ProjectSavedDir() + TEXT("Profiling/"); }
	static FString GeneratedConfigDir() { return ProjectSavedDir() + TEXT("Config/"); }
	static FString EngineContentDir() { return EngineDir() + TEXT("Content/"); }
	static FString EngineConfigDir() { return EngineDir() + TEXT("Config/"); }

	/** Moves a folder for this process; an empty text brings the default back. */
	static void SetProjectDir(const FString& Directory);
	static void SetProjectSavedDir(const FString& Directory);

	static FString GetExtension(const FString& InPath, bool bIncludeDot = false);
	static FString GetCleanFilename(const FString& InPath);
	static FString GetBaseFilename(const FString& InPath, bool bRemovePath = true);
	static FString GetPath(const FString& InPath);
	static bool SplitPath(const FString& InPath, FString& PathPart, FString& FilenamePart, FString& ExtensionPart);
	static void Split(const FString& InPath, FString& PathPart, FString& FilenamePart, FString& ExtensionPart)
	{
		SplitPath(InPath, PathPart, FilenamePart, ExtensionPart);
	}

	static bool FileExists(const FString& InPath);
	static bool DirectoryExists(const FString& InPath);
	static bool IsRelative(const FString& InPath);
	static bool IsUnderDirectory(const FString& InPath, const FString& InDirectory);

	static void NormalizeFilename(FString& InPath);
	static void RemoveDuplicateSlashes(FString& InPath);
	static void MakeStandardFilename(FString& InPath);
	/** Resolves "." and "..". False, and the path unchanged, when it would leave its own beginning. */
	static bool CollapseRelativeDirectories(FString& InPath);
	static bool MakePathRelativeTo(FString& InPath, const TCHAR* InRelativeTo);
	static FString ConvertRelativePathToFull(const FString& InPath);
	static FString ConvertRelativePathToFull(const FString& BasePath, const FString& InPath);
	static FString CreateTempFilename(const TCHAR* Path, const TCHAR* Prefix = TEXT(""), const TCHAR* Extension = TEXT(".tmp"));

	/** Characters that no file name may hold. */
	static FString GetInvalidFileSystemChars();
	/** Replaces what a file name may not hold; without a replacement it is left out. */
	static FString MakeValidFileName(const FString& InString, TCHAR InReplacementChar = 0);
	static bool ValidatePath(const FString& InPath, FText* OutReason = nullptr);

	template<typename... PathTypes> static FString Combine(const PathTypes&... InPaths)
	{
		FString Result;
		(AppendPath(Result, FString(InPaths)), ...);
		return Result;
	}

private:
	static void AppendPath(FString& Result, const FString& Part);
};
