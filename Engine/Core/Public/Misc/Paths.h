#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"

class FText;

/** The folders of the process, and functions that change the text of paths. The names of folders end with a slash. */
class CORE_API FPaths
{
public:
	static FString EngineDir();
	static FString LaunchDir();
	/**
	 * Returns the folder that contains Config and Content. The switch -project= sets it. Otherwise it is the nearest such folder
	 * above the working directory or the program.
	 */
	static FString ProjectDir();
	static FString ProjectConfigDir() { return ProjectDir() + TEXT("Config/"); }
	static FString ProjectContentDir() { return ProjectDir() + TEXT("Content/"); }
	static FString ProjectPluginsDir() { return ProjectDir() + TEXT("Plugins/"); }
	/** Returns the folder for the files of the machine's user. The switch -userdir= sets it. Otherwise it is the folder of the project. */
	static FString ProjectUserDir();
	/** Returns the folder to which the game writes. The switch -saveddir= sets it. Otherwise it is Saved in the user folder. */
	static FString ProjectSavedDir();
	static FString ProjectIntermediateDir() { return ProjectUserDir() + TEXT("Intermediate/"); }
	static FString ProjectLogDir() { return ProjectSavedDir() + TEXT("Logs/"); }
	static FString ProfilingDir() { return ProjectSavedDir() + TEXT("Profiling/"); }
	static FString GeneratedConfigDir() { return ProjectSavedDir() + TEXT("Config/"); }
	static FString EngineContentDir() { return EngineDir() + TEXT("Content/"); }
	static FString EngineConfigDir() { return EngineDir() + TEXT("Config/"); }

	/** Changes a folder for this process. An empty text restores the default. */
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
	/** Removes "." and ".." from the path. Returns false and leaves the path unchanged if it would lead above its first folder. */
	static bool CollapseRelativeDirectories(FString& InPath);
	static bool MakePathRelativeTo(FString& InPath, const TCHAR* InRelativeTo);
	static FString ConvertRelativePathToFull(const FString& InPath);
	static FString ConvertRelativePathToFull(const FString& BasePath, const FString& InPath);
	static FString CreateTempFilename(const TCHAR* Path, const TCHAR* Prefix = TEXT(""), const TCHAR* Extension = TEXT(".tmp"));

	/** Returns the characters that a file name must not contain. */
	static FString GetInvalidFileSystemChars();
	/** Replaces the characters that a file name must not contain. Without a replacement, removes them. */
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
