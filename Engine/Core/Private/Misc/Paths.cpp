/*
 * Finds the folders the program works with, and splits, joins, cleans and checks paths. The
 * project, user and saved folders share one record behind a lock; they come from a setter or the
 * command line, and the saved folder falls back to the user folder, which falls back to the
 * project folder. Relative paths count from the folder the program was launched in. Folders are
 * passed around with a slash at the end, so that a name can be appended directly, but GetPath
 * returns them without it.
 */
#include "Misc/Paths.h"

#include "Containers/StringConv.h"
#include "HAL/FileManager.h"
#include "HAL/PlatformProcess.h"
#include "Internationalization/Text.h"
#include "Misc/CommandLine.h"
#include "Misc/Guid.h"
#include "Misc/Parse.h"
#include "Misc/ScopeLock.h"

#include <unistd.h>

namespace
{
	// An empty string means that the folder has not been set or found yet. The lock must allow the
	// same thread to enter again, because ProjectSavedDir calls ProjectUserDir, and that calls
	// ProjectDir, while they hold it.
	struct FFolders
	{
		FCriticalSection Lock;
		FString Project;
		FString User;
		FString Saved;

		static FFolders& Get()
		{
			// It is not destroyed at exit, so static objects can still ask for folders in their
			// destructors.
			static FFolders& Folders = *new FFolders();
			return Folders;
		}
	};

	FString AsDirectory(FString Directory)
	{
		FPaths::NormalizeFilename(Directory);
		// An empty path stays empty, because a slash would turn it into the root.
		if (!Directory.IsEmpty() && !Directory.EndsWith(TEXT("/")))
		{
			Directory += TEXT("/");
		}
		return Directory;
	}

	FString GetFromCommandLine(const TCHAR* Key)
	{
		FString Directory;
		FParse::Value(FCommandLine::Get(), Key, Directory, false); // the name of a folder may contain a comma
		return Directory.IsEmpty() ? FString() : AsDirectory(FPaths::ConvertRelativePathToFull(Directory));
	}

	bool IsProject(const FString& Directory)
	{
		return FPaths::DirectoryExists(Directory + TEXT("Config")) && FPaths::DirectoryExists(Directory + TEXT("Content"));
	}

	FString FindProject()
	{
		// This result ends with a slash even if the switch names a file, so the slash is cut off
		// before the file is looked up.
		const FString Given = GetFromCommandLine(TEXT("project="));
		if (!Given.IsEmpty())
		{
			// The switch may also name the project's file instead of its folder.
			return FPaths::FileExists(Given.LeftChop(1)) ? AsDirectory(FPaths::GetPath(Given.LeftChop(1))) : Given;
		}
		// The launch folder and its parents are searched first, so a project there wins over one
		// around the program's own folder.
		for (const FString& Start : { FPaths::LaunchDir(), FString(FPlatformProcess::BaseDir()) })
		{
			// Each step goes up one folder: "/a/b/" becomes "/a/" and then an empty string, which
			// ends the loop. The root itself is not tested.
			for (FString Directory = Start; Directory.Len() > 1; Directory = AsDirectory(FPaths::GetPath(Directory.LeftChop(1))))
			{
				if (IsProject(Directory))
				{
					return Directory;
				}
			}
		}
		return FPaths::LaunchDir();
	}

	// Accepts both kinds of slashes, since callers may pass paths that were not normalized. The
	// result is -1 if there is none, so the position plus one is where the file name begins in
	// either case.
	int32 FindLastSeparator(const FString& Path)
	{
		return Path.FindLastCharByPredicate([](TCHAR Char) { return Char == u'/' || Char == u'\\'; });
	}

	/** Returns the position of the dot before the extension, or -1. */
	int32 FindExtension(const FString& Path)
	{
		int32 Dot = INDEX_NONE;
		// A dot before the last separator belongs to a folder: "v1.2/readme" has no extension.
		return Path.FindLastChar(u'.', Dot) && Dot > FindLastSeparator(Path) ? Dot : INDEX_NONE;
	}
}

FString FPaths::EngineDir()
{
	const FString OfProject = ProjectDir() + TEXT("Engine/");
	if (DirectoryExists(OfProject))
	{
		return OfProject;
	}
	// A project that has no folder Engine uses the one that is installed with the program.
	FString Directory = FPlatformProcess::BaseDir();
	while (Directory.Len() > 1 && !DirectoryExists(Directory + TEXT("Engine")))
	{
		Directory = AsDirectory(GetPath(Directory.LeftChop(1)));
	}
	// If no parent has the folder either, the path inside of the project is returned although it
	// does not exist.
	return Directory.Len() > 1 ? Directory + TEXT("Engine/") : OfProject;
}

FString FPaths::LaunchDir()
{
	// It is read once, so full paths stay the same if the process changes its working directory
	// after the first call.
	static const FString Directory = []
	{
		char Text[4096] = {};
		return AsDirectory(getcwd(Text, sizeof(Text)) ? FString(FUTF8ToTCHAR(Text).Get()) : FString(TEXT("/")));
	}();
	return Directory;
}

FString FPaths::ProjectDir()
{
	FFolders& Folders = FFolders::Get();
	FScopeLock Guard(&Folders.Lock);
	// The search reads the disk, so it runs once and its result is kept until SetProjectDir
	// replaces it.
	if (Folders.Project.IsEmpty())
	{
		Folders.Project = FindProject();
	}
	return Folders.Project;
}

FString FPaths::ProjectUserDir()
{
	FFolders& Folders = FFolders::Get();
	FScopeLock Guard(&Folders.Lock);
	if (Folders.User.IsEmpty())
	{
		Folders.User = GetFromCommandLine(TEXT("userdir="));
	}
	// The fallback is not stored. A later SetProjectDir therefore still moves the user folder, and
	// the saved folder with it.
	return Folders.User.IsEmpty() ? ProjectDir() : Folders.User;
}

FString FPaths::ProjectSavedDir()
{
	FFolders& Folders = FFolders::Get();
	FScopeLock Guard(&Folders.Lock);
	if (Folders.Saved.IsEmpty())
	{
		Folders.Saved = GetFromCommandLine(TEXT("saveddir="));
	}
	return Folders.Saved.IsEmpty() ? ProjectUserDir() + TEXT("Saved/") : Folders.Saved;
}

void FPaths::SetProjectDir(const FString& Directory)
{
	FFolders& Folders = FFolders::Get();
	FScopeLock Guard(&Folders.Lock);
	// An empty directory clears the entry, and the next call of ProjectDir searches again.
	Folders.Project = AsDirectory(Directory);
}

void FPaths::SetProjectSavedDir(const FString& Directory)
{
	FFolders& Folders = FFolders::Get();
	FScopeLock Guard(&Folders.Lock);
	Folders.Saved = AsDirectory(Directory);
}

FString FPaths::GetExtension(const FString& InPath, bool bIncludeDot)
{
	const int32 Dot = FindExtension(InPath);
	return Dot == INDEX_NONE ? FString() : InPath.Mid(bIncludeDot ? Dot : Dot + 1);
}

FString FPaths::GetCleanFilename(const FString& InPath) { return InPath.Mid(FindLastSeparator(InPath) + 1); }

// Only the last extension goes: "a/b.tar.gz" gives "b.tar", or "a/b.tar" if the path is kept.
FString FPaths::GetBaseFilename(const FString& InPath, bool bRemovePath)
{
	const FString Name = bRemovePath ? GetCleanFilename(InPath) : InPath;
	const int32 Dot = FindExtension(Name);
	return Dot == INDEX_NONE ? Name : Name.Left(Dot);
}

// The result has no slash at the end, so both "/file" and "file" give an empty string.
FString FPaths::GetPath(const FString& InPath)
{
	const int32 Separator = FindLastSeparator(InPath);
	return Separator == INDEX_NONE ? FString() : InPath.Left(Separator);
}

bool FPaths::SplitPath(const FString& InPath, FString& PathPart, FString& FilenamePart, FString& ExtensionPart)
{
	const FString Path = InPath; // copied, because it may be one of the parts
	PathPart = GetPath(Path);
	FilenamePart = GetBaseFilename(Path);
	ExtensionPart = GetExtension(Path);
	// It is false for a path that ends with a slash, and also for ".ini", which consists of an
	// extension alone.
	return !FilenamePart.IsEmpty();
}

bool FPaths::FileExists(const FString& InPath) { return IFileManager::Get().FileExists(*InPath); }

bool FPaths::DirectoryExists(const FString& InPath) { return IFileManager::Get().DirectoryExists(*InPath); }

bool FPaths::IsRelative(const FString& InPath)
{
	return !(InPath.StartsWith(TEXT("/")) || InPath.StartsWith(TEXT("\\")) || (InPath.Len() >= 2 && InPath[1] == u':'));
}

bool FPaths::IsUnderDirectory(const FString& InPath, const FString& InDirectory)
{
	// A path that leads above the root still contains "..", so its beginning does not tell where it leads.
	FString Path = AsDirectory(ConvertRelativePathToFull(InPath));
	// Both sides end with a slash before they are compared, so "/data/saves2" is not under
	// "/data/saves". A directory counts as being under itself.
	return CollapseRelativeDirectories(Path) && Path.StartsWith(AsDirectory(ConvertRelativePathToFull(InDirectory)), ESearchCase::CaseSensitive);
}

void FPaths::NormalizeFilename(FString& InPath) { InPath.ReplaceCharInline(u'\\', u'/'); }

void FPaths::RemoveDuplicateSlashes(FString& InPath)
{
	// One pass can leave new pairs behind: "////" becomes "//" and then "/".
	while (InPath.ReplaceInline(TEXT("//"), TEXT("/")) > 0)
	{
	}
}

void FPaths::MakeStandardFilename(FString& InPath)
{
	// Backslashes have to be replaced first, because the next two steps look for forward slashes
	// alone.
	NormalizeFilename(InPath);
	RemoveDuplicateSlashes(InPath);
	CollapseRelativeDirectories(InPath);
}

// Works on the text without looking at the disk: "/a/./b/../c/" becomes "/a/c/". If ".." leads
// above the beginning, as in "a/../../b", it returns false and leaves InPath as it was.
bool FPaths::CollapseRelativeDirectories(FString& InPath)
{
	const bool bIsAbsolute = InPath.StartsWith(TEXT("/"));
	const bool bIsDirectory = InPath.EndsWith(TEXT("/"));
	TArray<FString> Parts;
	InPath.ParseIntoArray(Parts, TEXT("/"));
	TArray<FString> Kept;
	for (const FString& Part : Parts)
	{
		if (Part == TEXT("."))
		{
			continue;
		}
		if (Part == TEXT(".."))
		{
			if (Kept.Num() == 0)
			{
				return false;
			}
			Kept.Pop();
			continue;
		}
		Kept.Add(Part);
	}
	InPath = (bIsAbsolute ? TEXT("/") : TEXT("")) + FString::Join(Kept, TEXT("/"));
	// Without the check for kept parts, the root would become "//" and "a/../" would become the
	// absolute path "/".
	if (bIsDirectory && Kept.Num() > 0)
	{
		InPath += TEXT("/");
	}
	return true;
}

bool FPaths::MakePathRelativeTo(FString& InPath, const TCHAR* InRelativeTo)
{
	TArray<FString> Target;
	TArray<FString> Source;
	ConvertRelativePathToFull(InPath).ParseIntoArray(Target, TEXT("/"));
	// The last part of InRelativeTo counts as a file unless a slash follows it. "/a/b/c.txt"
	// relative to "/a/d/" is "../b/c.txt", but relative to "/a/d" it is "b/c.txt".
	GetPath(ConvertRelativePathToFull(InRelativeTo)).ParseIntoArray(Source, TEXT("/"));

	int32 Common = 0;
	while (Common < Target.Num() && Common < Source.Num() && Target[Common].Equals(Source[Common]))
	{
		++Common;
	}
	FString Result;
	for (int32 Index = Common; Index < Source.Num(); ++Index)
	{
		Result += TEXT("../");
	}
	for (int32 Index = Common; Index < Target.Num(); ++Index)
	{
		Result += Target[Index];
		Result += Index + 1 < Target.Num() ? TEXT("/") : TEXT("");
	}
	InPath = Result;
	return true;
}

FString FPaths::ConvertRelativePathToFull(const FString& InPath) { return ConvertRelativePathToFull(LaunchDir(), InPath); }

FString FPaths::ConvertRelativePathToFull(const FString& BasePath, const FString& InPath)
{
	// An absolute path ignores the base. The result is only as full as the base, which is not
	// completed here.
	FString Full = IsRelative(InPath) ? AsDirectory(BasePath) + InPath : InPath;
	MakeStandardFilename(Full);
	return Full;
}

FString FPaths::CreateTempFilename(const TCHAR* Path, const TCHAR* Prefix, const TCHAR* Extension)
{
	FString Filename;
	do
	{
		Filename = Combine(Path, Prefix + FGuid::NewGuid().ToString() + Extension);
	} while (FileExists(Filename));
	return Filename;
}

FString FPaths::GetInvalidFileSystemChars()
{
	// These are the characters that any of the operating systems forbids, so that a save can be copied between them.
	return TEXT("/?:&\\*\"<>|%#@^");
}

// Takes a single name, not a path, because slashes are replaced too: "a/b:c" becomes "a_b_c" with
// an underscore, and "abc" if the replacement is 0.
FString FPaths::MakeValidFileName(const FString& InString, TCHAR InReplacementChar)
{
	const FString Invalid = GetInvalidFileSystemChars();
	FString Result;
	Result.Reserve(InString.Len());
	for (const TCHAR Char : InString)
	{
		int32 Index = 0;
		if (Char >= u' ' && !Invalid.FindChar(Char, Index))
		{
			Result += Char;
		}
		else if (InReplacementChar != 0)
		{
			Result += InReplacementChar;
		}
	}
	return Result;
}

bool FPaths::ValidatePath(const FString& InPath, FText* OutReason)
{
	const auto Refuse = [OutReason](const FString& Reason)
	{
		if (OutReason)
		{
			*OutReason = FText::FromString(Reason);
		}
		return false;
	};

	FString Path = InPath;
	MakeStandardFilename(Path);
	TArray<FString> Parts;
	Path.ParseIntoArray(Parts, TEXT("/"));
	for (int32 Index = 0; Index < Parts.Num(); ++Index)
	{
		const FString& Part = Parts[Index];
		// A colon is forbidden in names, so a drive such as "C:" is let through, but only as the
		// first part.
		const bool bIsDrive = Index == 0 && Part.Len() == 2 && Part[1] == u':';
		// A name is valid if cleaning it would change nothing.
		if (!bIsDrive && !MakeValidFileName(Part).Equals(Part))
		{
			return Refuse(FString::Printf(TEXT("\"%s\" may not contain any of these characters: %s"), *Part, *GetInvalidFileSystemChars()));
		}
		// Some operating systems reserve these names for devices, with any extension.
		const FString Base = GetBaseFilename(Part);
		for (const TCHAR* Reserved : { TEXT("CON"), TEXT("PRN"), TEXT("AUX"), TEXT("NUL"), TEXT("CLOCK$"), TEXT("NONE") })
		{
			if (Base == Reserved)
			{
				return Refuse(FString::Printf(TEXT("\"%s\" is a reserved name"), *Part));
			}
		}
		// This covers COM1 to COM9 and LPT1 to LPT9; the length is tested first, so that Base[3]
		// exists.
		const bool bIsPort = Base.Len() == 4 && Base[3] >= u'1' && Base[3] <= u'9' && (Base.StartsWith(TEXT("COM")) || Base.StartsWith(TEXT("LPT")));
		if (bIsPort)
		{
			return Refuse(FString::Printf(TEXT("\"%s\" is a reserved name"), *Part));
		}
	}
	return true;
}

void FPaths::AppendPath(FString& Result, const FString& Part)
{
	if (Part.IsEmpty())
	{
		return;
	}
	if (!Result.IsEmpty() && !Result.EndsWith(TEXT("/")))
	{
		Result += TEXT("/");
	}
	// "a" or "a/" with "/b" gives "a/b". If Result is empty, the slash stays, so that an absolute
	// path remains absolute.
	Result += !Result.IsEmpty() && Part.StartsWith(TEXT("/")) ? Part.Mid(1) : Part;
}
