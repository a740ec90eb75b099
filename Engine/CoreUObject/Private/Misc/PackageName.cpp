/*
 * Translates between package names and file paths through mount points, each of which pairs a root
 * with a folder. Both directions walk a snapshot of the list and take the first match, so
 * registered points take precedence over the project's own "/Game/", which is appended last.
 * Validation and the existence check build on the same translation.
 */
#include "Misc/PackageName.h"

#include "HAL/CriticalSection.h"
#include "HAL/FileManager.h"
#include "Misc/Paths.h"
#include "Misc/ScopeLock.h"
#include "UObject/Package.h"

namespace
{
	struct FMountPoint
	{
		FString Root; // such as "/Game/"
		FString Folder; // the folder with the files, such as "…/Content/"
	};

	// Points may be touched only while Lock is held.
	struct FMountPoints
	{
		FCriticalSection Lock;
		TArray<FMountPoint> Points;
	};

	FMountPoints& GetMountPoints()
	{
		// Created on first use, so it is ready even for callers that run during static
		// initialization.
		static FMountPoints MountPoints;
		return MountPoints;
	}

	/** The folder of the project's own content is computed each time, because a test may change the project folder. */
	TArray<FMountPoint> CopyMountPoints()
	{
		FMountPoints& MountPoints = GetMountPoints();
		FScopeLock Lock(&MountPoints.Lock);
		// A copy lets callers iterate without the lock while other threads register or remove
		// points.
		TArray<FMountPoint> Result = MountPoints.Points;
		Result.Add({ TEXT("/Game/"), FPaths::ProjectContentDir() });
		return Result;
	}

	// The closing slash keeps a prefix test from matching half a folder name: "/Foo/" does not
	// match "/FooBar/X".
	FString WithSlash(const FString& Path) { return Path.EndsWith(TEXT("/")) ? Path : Path + TEXT("/"); }
}

const FString& FPackageName::GetAssetPackageExtension()
{
	static const FString Extension = TEXT(".txt");
	return Extension;
}

FString FPackageName::GetShortName(const FString& LongName)
{
	int32 Slash;
	return LongName.FindLastChar('/', Slash) ? LongName.Mid(Slash + 1) : LongName;
}

FString FPackageName::GetShortName(const UPackage* Package) { return Package ? GetShortName(Package->GetName()) : FString(); }

FString FPackageName::GetLongPackagePath(const FString& LongPackageName)
{
	int32 Slash;
	return LongPackageName.FindLastChar('/', Slash) ? LongPackageName.Left(Slash) : FString();
}

FString FPackageName::ExportTextPathToObjectPath(const FString& ExportTextPath)
{
	int32 Quote;
	// For "Texture2D'/Game/A.A'" Quote is 9 and the length 20, so 9 characters from index 10
	// remain: "/Game/A.A". The last condition rejects a text whose only quote is its final
	// character, which would give a length of -1.
	if (ExportTextPath.FindChar('\'', Quote) && ExportTextPath.EndsWith(TEXT("'")) && Quote < ExportTextPath.Len() - 1)
	{
		return ExportTextPath.Mid(Quote + 1, ExportTextPath.Len() - Quote - 2);
	}
	return ExportTextPath;
}

bool FPackageName::IsValidLongPackageName(const FString& LongPackageName, bool bIncludeReadOnlyRoots)
{
	if (LongPackageName.Contains(TEXT("//")) || LongPackageName.EndsWith(TEXT("/"))
		|| !FName::IsValidXName(FStringView(*LongPackageName, LongPackageName.Len()), INVALID_LONGPACKAGE_CHARACTERS))
	{
		return false;
	}
	// Script packages are accepted before the lookup, so they need no mount point.
	if (bIncludeReadOnlyRoots && IsScriptPackage(LongPackageName))
	{
		return true;
	}
	FString Filename;
	// Only the result matters here: it tells whether the name lies under a mounted root.
	return TryConvertLongPackageNameToFilename(LongPackageName, Filename);
}

void FPackageName::RegisterMountPoint(const FString& RootPath, const FString& ContentPath)
{
	{
		FMountPoints& MountPoints = GetMountPoints();
		FScopeLock Lock(&MountPoints.Lock);
		MountPoints.Points.Add({ WithSlash(RootPath), WithSlash(ContentPath) });
	}
	// Called after the inner scope has released the lock, so it does not run with the mount points
	// locked.
	ForgetMissingObjects(); // objects that were missing before may exist now
}

void FPackageName::UnRegisterMountPoint(const FString& RootPath, const FString& ContentPath)
{
	FMountPoints& MountPoints = GetMountPoints();
	FScopeLock Lock(&MountPoints.Lock);
	// Root and folder must both match, and a pair that was registered twice is removed completely.
	MountPoints.Points.RemoveAll([&](const FMountPoint& Point) { return Point.Root == WithSlash(RootPath) && Point.Folder == WithSlash(ContentPath); });
}

void FPackageName::QueryRootContentPaths(TArray<FString>& OutRootContentPaths)
{
	for (const FMountPoint& Point : CopyMountPoints())
	{
		// Several folders may share one root, which is then reported once.
		OutRootContentPaths.AddUnique(Point.Root);
	}
}

bool FPackageName::TryConvertLongPackageNameToFilename(const FString& LongPackageName, FString& OutFilename, const FString& Extension)
{
	for (const FMountPoint& Point : CopyMountPoints())
	{
		if (LongPackageName.StartsWith(Point.Root))
		{
			// "/Game/Maps/Town" under "/Game/" becomes the folder, then "Maps/Town", then the
			// extension.
			OutFilename = Point.Folder + LongPackageName.Mid(Point.Root.Len()) + Extension;
			return true;
		}
	}
	return false;
}

FString FPackageName::LongPackageNameToFilename(const FString& LongPackageName, const FString& Extension)
{
	// Stays empty if no root matches.
	FString Filename;
	TryConvertLongPackageNameToFilename(LongPackageName, Filename, Extension);
	return Filename;
}

bool FPackageName::TryConvertFilenameToLongPackageName(const FString& Filename, FString& OutPackageName)
{
	for (const FMountPoint& Point : CopyMountPoints())
	{
		if (Filename.StartsWith(Point.Folder, ESearchCase::CaseSensitive))
		{
			// Passing false keeps the subfolders and drops only the extension: "Maps/Town.txt"
			// becomes "Maps/Town".
			OutPackageName = Point.Root + FPaths::GetBaseFilename(Filename.Mid(Point.Folder.Len()), false);
			return true;
		}
	}
	return false;
}

bool FPackageName::DoesPackageExist(const FString& LongPackageName, FString* OutFilename)
{
	FString Filename;
	// An invalid name, such as one with "..", could lead out of the content folder.
	if (!IsValidLongPackageName(LongPackageName) || !TryConvertLongPackageNameToFilename(LongPackageName, Filename, GetAssetPackageExtension())
		|| !IFileManager::Get().FileExists(*Filename))
	{
		return false;
	}
	if (OutFilename)
	{
		*OutFilename = Filename;
	}
	return true;
}
