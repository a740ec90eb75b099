#pragma once

#include "GenericPlatform/GenericPlatformFile.h"

class FArchive;

enum EFileWrite
{
	FILEWRITE_None = 0x00,
	FILEWRITE_NoFail = 0x01,
	FILEWRITE_NoReplaceExisting = 0x02,
	FILEWRITE_EvenIfReadOnly = 0x04,
	FILEWRITE_Append = 0x08,
	FILEWRITE_AllowRead = 0x10,
	FILEWRITE_Silent = 0x20
};

enum EFileRead
{
	FILEREAD_None = 0x00,
	FILEREAD_NoFail = 0x01,
	FILEREAD_Silent = 0x02,
	FILEREAD_AllowWrite = 0x04
};

enum ECopyResult
{
	COPY_OK = 0x00,
	COPY_Fail = 0x01,
	COPY_Canceled = 0x02
};

/** Is told how much of a file has been copied, from 0 to 1. Returns false to cancel the copy. */
struct FCopyProgress
{
	virtual ~FCopyProgress() = default;
	virtual bool Poll(float Fraction) = 0;
};

/**
 * Opens files as archives, and copies, moves, finds and deletes them. Each function returns whether it succeeded, and logs the
 * reason if not, unless it is told to be quiet.
 */
class CORE_API IFileManager
{
public:
	static IFileManager& Get();

	/** Returns null if the file cannot be opened. The caller deletes the archive. */
	FArchive* CreateFileReader(const TCHAR* Filename, uint32 ReadFlags = 0);
	/** Creates missing folders. The data is safe on disk only after Close has returned true. */
	FArchive* CreateFileWriter(const TCHAR* Filename, uint32 WriteFlags = 0);

	bool FileExists(const TCHAR* Filename);
	bool DirectoryExists(const TCHAR* InDirectory);
	bool IsReadOnly(const TCHAR* Filename);
	int64 FileSize(const TCHAR* Filename);
	FFileStatData GetStatData(const TCHAR* FilenameOrDirectory);

	bool Delete(const TCHAR* Filename, bool RequireExists = false, bool EvenReadOnly = false, bool Quiet = false);
	uint32 Copy(
		const TCHAR* Dest, const TCHAR* Src, bool Replace = true, bool EvenIfReadOnly = false, bool Attributes = false, FCopyProgress* Progress = nullptr);
	/** Moves a file. Without Replace, fails if the destination exists. */
	bool Move(const TCHAR* Dest, const TCHAR* Src, bool Replace = true, bool EvenIfReadOnly = false, bool Attributes = false, bool bDoNotRetryOrError = false);
	bool MakeDirectory(const TCHAR* Path, bool Tree = false);
	bool DeleteDirectory(const TCHAR* Path, bool RequireExists = false, bool Tree = false);

	/** Finds names without their folder. The first form takes a pattern such as "Saves/A*.sav". */
	void FindFiles(TArray<FString>& FileNames, const TCHAR* Filename, bool Files, bool Directories);
	void FindFiles(TArray<FString>& FoundFiles, const TCHAR* Directory, const TCHAR* FileExtension = nullptr);
	/** Finds names with their folder, in all subfolders too. */
	void FindFilesRecursive(
		TArray<FString>& FileNames, const TCHAR* StartDirectory, const TCHAR* Filename, bool Files, bool Directories, bool bClearFileNames = true);

	bool IterateDirectory(const TCHAR* Directory, IPlatformFile::FDirectoryVisitor& Visitor);
	bool IterateDirectory(const TCHAR* Directory, IPlatformFile::FDirectoryVisitorFunc Visitor);
	bool IterateDirectoryRecursively(const TCHAR* Directory, IPlatformFile::FDirectoryVisitor& Visitor);
	bool IterateDirectoryRecursively(const TCHAR* Directory, IPlatformFile::FDirectoryVisitorFunc Visitor);

	/** Returns the universal time of the last change, or FDateTime::MinValue if there is no such file. */
	FDateTime GetTimeStamp(const TCHAR* Filename);
	bool SetTimeStamp(const TCHAR* Filename, FDateTime Timestamp);
	FDateTime GetAccessTimeStamp(const TCHAR* Filename);

private:
	IFileManager() = default;
};
