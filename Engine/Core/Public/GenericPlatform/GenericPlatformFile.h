#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "Misc/DateTime.h"
#include "Templates/Function.h"

/** What the file system knows about a file or folder. */
struct FFileStatData
{
	FDateTime CreationTime = FDateTime::MinValue();
	FDateTime AccessTime = FDateTime::MinValue();
	FDateTime ModificationTime = FDateTime::MinValue();
	int64 FileSize = -1; // -1 for folders
	bool bIsDirectory = false;
	bool bIsReadOnly = false;
	bool bIsValid = false;
};

/** An open file. */
class IFileHandle
{
public:
	virtual ~IFileHandle() = default;

	virtual int64 Tell() = 0;
	virtual bool Seek(int64 NewPosition) = 0;
	virtual bool SeekFromEnd(int64 NewPositionRelativeToEnd = 0) = 0;
	/** Reads all the bytes. Returns false if that fails. */
	virtual bool Read(uint8* Destination, int64 BytesToRead) = 0;
	virtual bool Write(const uint8* Source, int64 BytesToWrite) = 0;
	/** Writes out what is buffered. With bFullFlush, returns only after the bytes have reached the disk. */
	virtual bool Flush(bool bFullFlush = false) = 0;
	virtual bool Truncate(int64 NewSize) = 0;
	virtual int64 Size() = 0;
};

/** The file system. Another one can be put in front of it, for example to make it fail in a test. All times are universal time. */
class CORE_API IPlatformFile
{
public:
	/** Is called for each entry of a folder. Returns false to end the iteration. */
	class FDirectoryVisitor
	{
	public:
		virtual ~FDirectoryVisitor() = default;
		virtual bool Visit(const TCHAR* FilenameOrDirectory, bool bIsDirectory) = 0;
	};
	using FDirectoryVisitorFunc = TFunctionRef<bool(const TCHAR*, bool)>;

	static IPlatformFile& GetPlatformPhysical();

	virtual ~IPlatformFile() = default;

	virtual bool FileExists(const TCHAR* Filename) = 0;
	virtual int64 FileSize(const TCHAR* Filename) = 0;
	virtual bool DeleteFile(const TCHAR* Filename) = 0;
	virtual bool IsReadOnly(const TCHAR* Filename) = 0;
	virtual bool SetReadOnly(const TCHAR* Filename, bool bNewReadOnlyValue) = 0;
	/** Replaces an existing file in one step, so that at any moment either the old or the new file exists. */
	virtual bool MoveFile(const TCHAR* To, const TCHAR* From) = 0;
	virtual bool CopyFile(const TCHAR* To, const TCHAR* From);
	virtual FDateTime GetTimeStamp(const TCHAR* Filename) = 0;
	virtual void SetTimeStamp(const TCHAR* Filename, FDateTime DateTime) = 0;
	virtual FDateTime GetAccessTimeStamp(const TCHAR* Filename) = 0;
	virtual FFileStatData GetStatData(const TCHAR* FilenameOrDirectory) = 0;

	/** Returns null if the file cannot be opened. The caller deletes the handle. */
	virtual IFileHandle* OpenRead(const TCHAR* Filename, bool bAllowWrite = false) = 0;
	virtual IFileHandle* OpenWrite(const TCHAR* Filename, bool bAppend = false, bool bAllowRead = false) = 0;

	virtual bool DirectoryExists(const TCHAR* Directory) = 0;
	virtual bool CreateDirectory(const TCHAR* Directory) = 0;
	/** Deletes a folder. Fails if the folder is not empty. */
	virtual bool DeleteDirectory(const TCHAR* Directory) = 0;
	virtual bool CreateDirectoryTree(const TCHAR* Directory);
	virtual bool DeleteDirectoryRecursively(const TCHAR* Directory);

	/** Visits the entries in alphabetical order. Their names include the folder. */
	virtual bool IterateDirectory(const TCHAR* Directory, FDirectoryVisitor& Visitor) = 0;
	virtual bool IterateDirectoryRecursively(const TCHAR* Directory, FDirectoryVisitor& Visitor);
	bool IterateDirectory(const TCHAR* Directory, FDirectoryVisitorFunc Visitor);
	bool IterateDirectoryRecursively(const TCHAR* Directory, FDirectoryVisitorFunc Visitor);

	/** Finds the files of a folder, with their paths. The extension may start with a dot; an empty one finds all files. */
	void FindFiles(TArray<FString>& FoundFiles, const TCHAR* Directory, const TCHAR* FileExtension);
};
