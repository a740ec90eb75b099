/*
 * Implements the platform file on POSIX calls, together with generic operations built on them and
 * the manager that chooses the active platform file. The copy, folder tree and recursive functions
 * of IPlatformFile use its other methods, so they also work for another platform file that
 * supplies those. FPlatformFileManager hands out the one physical instance until SetPlatformFile
 * names another. Nothing is logged here: callers learn of failures from return values such as
 * false, null or -1.
 */
#include "GenericPlatform/GenericPlatformFile.h"

#include "Containers/StringConv.h"
#include "HAL/PlatformFileManager.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
	constexpr mode_t NewFileMode = 0666; // the system removes the permissions that the umask of the process forbids
	constexpr mode_t NewDirectoryMode = 0777;

	// A tick is 100 nanoseconds, so 123456789 ns become 1234567 ticks.
	FDateTime ToDateTime(const timespec& Time) { return FDateTime::FromUnixTimestamp(Time.tv_sec) + FTimespan(Time.tv_nsec / 100); }

	class FUnixFileHandle final : public IFileHandle
	{
	public:
		explicit FUnixFileHandle(int InFile)
			: File(InFile)
		{}
		~FUnixFileHandle() override { close(File); }

		int64 Tell() override { return lseek(File, 0, SEEK_CUR); }
		bool Seek(int64 NewPosition) override { return NewPosition >= 0 && lseek(File, NewPosition, SEEK_SET) != -1; }
		bool SeekFromEnd(int64 NewPositionRelativeToEnd) override { return lseek(File, NewPositionRelativeToEnd, SEEK_END) != -1; }

		bool Read(uint8* Destination, int64 BytesToRead) override
		{
			return Transfer(BytesToRead, [&](int64 Done) { return read(File, Destination + Done, SIZE_T(BytesToRead - Done)); });
		}

		bool Write(const uint8* Source, int64 BytesToWrite) override
		{
			return Transfer(BytesToWrite, [&](int64 Done) { return write(File, Source + Done, SIZE_T(BytesToWrite - Done)); });
		}

		// Without bFullFlush there is nothing to do, as this class holds back no data of its own;
		// the full form waits until the system has passed the data to the disk.
		bool Flush(bool bFullFlush) override { return !bFullFlush || fdatasync(File) == 0; }
		bool Truncate(int64 NewSize) override { return ftruncate(File, NewSize) == 0; }

		int64 Size() override
		{
			struct stat Info = {};
			return fstat(File, &Info) == 0 ? int64(Info.st_size) : -1;
		}

	private:
		// Repeats a read or write until all bytes are moved, because the system may move fewer
		// than asked: if 100 are wanted and the first step moves 60, the next starts at offset 60
		// and asks for 40. A call interrupted by a signal is repeated, while the end of the file
		// counts as a failure.
		template<typename FunctionType> static bool Transfer(int64 Wanted, FunctionType Step)
		{
			for (int64 Done = 0; Done < Wanted;)
			{
				const ssize_t Moved = Step(Done);
				if (Moved > 0)
				{
					Done += Moved;
				}
				else if (Moved == 0 || errno != EINTR)
				{
					return false;
				}
			}
			return true;
		}

		const int File;
	};

	class FUnixPlatformFile final : public IPlatformFile
	{
	public:
		using IPlatformFile::IterateDirectory;

		bool FileExists(const TCHAR* Filename) override
		{
			struct stat Info = {};
			return Stat(Filename, Info) && !S_ISDIR(Info.st_mode);
		}

		int64 FileSize(const TCHAR* Filename) override
		{
			struct stat Info = {};
			return Stat(Filename, Info) && !S_ISDIR(Info.st_mode) ? int64(Info.st_size) : -1;
		}

		bool DeleteFile(const TCHAR* Filename) override { return unlink(FTCHARToUTF8(Filename).Get()) == 0; }

		// Looks only at the write permission of the owner, which need not tell whether this
		// process may write. A missing file does not count as read-only.
		bool IsReadOnly(const TCHAR* Filename) override
		{
			struct stat Info = {};
			return Stat(Filename, Info) && !(Info.st_mode & S_IWUSR);
		}

		bool SetReadOnly(const TCHAR* Filename, bool bNewReadOnlyValue) override
		{
			struct stat Info = {};
			if (!Stat(Filename, Info))
			{
				return false;
			}
			// Locking takes the write permission from everybody, unlocking returns it only to the
			// owner: 0664 becomes 0444 and then 0644.
			const mode_t Mode = bNewReadOnlyValue ? Info.st_mode & ~mode_t(S_IWUSR | S_IWGRP | S_IWOTH) : Info.st_mode | S_IWUSR;
			return chmod(FTCHARToUTF8(Filename).Get(), Mode & 07777) == 0;
		}

		bool MoveFile(const TCHAR* To, const TCHAR* From) override
		{
			if (std::rename(FTCHARToUTF8(From).Get(), FTCHARToUTF8(To).Get()) == 0)
			{
				return true;
			}
			if (errno != EXDEV)
			{
				return false;
			}
			// The destination is on another disk. The file gets its final name only when the copy is complete.
			const FString Partial = FString(To) + TEXT(".moving");
			if (CopyFile(*Partial, From) && std::rename(FTCHARToUTF8(*Partial).Get(), FTCHARToUTF8(To).Get()) == 0)
			{
				// If the source cannot be deleted, the result is false although the destination is
				// complete.
				return DeleteFile(From);
			}
			DeleteFile(*Partial);
			return false;
		}

		FDateTime GetTimeStamp(const TCHAR* Filename) override
		{
			struct stat Info = {};
			return Stat(Filename, Info) ? ToDateTime(Info.st_mtim) : FDateTime::MinValue();
		}

		void SetTimeStamp(const TCHAR* Filename, FDateTime DateTime) override
		{
			timespec Times[2] = {};
			Times[0].tv_nsec = UTIME_OMIT;
			Times[1].tv_sec = DateTime.ToUnixTimestamp();
			// The part below a full second, converted from ticks to nanoseconds: 1234567 ticks
			// give 123456700 ns.
			Times[1].tv_nsec = DateTime.GetTicks() % ETimespan::TicksPerSecond * 100;
			utimensat(AT_FDCWD, FTCHARToUTF8(Filename).Get(), Times, 0);
		}

		FDateTime GetAccessTimeStamp(const TCHAR* Filename) override
		{
			struct stat Info = {};
			return Stat(Filename, Info) ? ToDateTime(Info.st_atim) : FDateTime::MinValue();
		}

		FFileStatData GetStatData(const TCHAR* FilenameOrDirectory) override
		{
			FFileStatData Data;
			struct stat Info = {};
			if (Stat(FilenameOrDirectory, Info))
			{
				Data.CreationTime = ToDateTime(Info.st_ctim);
				Data.AccessTime = ToDateTime(Info.st_atim);
				Data.ModificationTime = ToDateTime(Info.st_mtim);
				Data.bIsDirectory = S_ISDIR(Info.st_mode);
				Data.FileSize = Data.bIsDirectory ? -1 : int64(Info.st_size);
				Data.bIsReadOnly = !(Info.st_mode & S_IWUSR);
				Data.bIsValid = true;
			}
			return Data;
		}

		IFileHandle* OpenRead(const TCHAR* Filename, bool bAllowWrite) override
		{
			// The system also opens folders, which cannot be read as files, and pipes, for which it waits until somebody writes to them.
			struct stat Info = {};
			return Stat(Filename, Info) && S_ISREG(Info.st_mode) ? Open(Filename, O_RDONLY) : nullptr;
		}

		IFileHandle* OpenWrite(const TCHAR* Filename, bool bAppend, bool bAllowRead) override
		{
			// Without bAppend an existing file loses its content at once, so checks must come
			// before this call. O_APPEND puts each write at the end, whatever the position.
			return Open(Filename, (bAllowRead ? O_RDWR : O_WRONLY) | O_CREAT | (bAppend ? O_APPEND : O_TRUNC));
		}

		bool DirectoryExists(const TCHAR* Directory) override
		{
			struct stat Info = {};
			return Stat(Directory, Info) && S_ISDIR(Info.st_mode);
		}

		bool CreateDirectory(const TCHAR* Directory) override
		{
			// A folder that exists already, perhaps made by another process a moment ago, counts
			// as success, but a file of that name does not.
			return mkdir(FTCHARToUTF8(Directory).Get(), NewDirectoryMode) == 0 || (errno == EEXIST && DirectoryExists(Directory));
		}

		bool DeleteDirectory(const TCHAR* Directory) override { return rmdir(FTCHARToUTF8(Directory).Get()) == 0; }

		// Visits the direct children in sorted order, since readdir promises no order. The result
		// is false if the folder cannot be opened or the visitor stops the walk.
		bool IterateDirectory(const TCHAR* Directory, FDirectoryVisitor& Visitor) override
		{
			// All names are read before the first visit, because the visitor may change the folder.
			TArray<FString> Names;
			{
				// The inner block closes the folder before the visits, so nested walks do not hold
				// one descriptor per level.
				const FTCHARToUTF8 Path(*Directory ? Directory : TEXT("."));
				const std::unique_ptr<DIR, int (*)(DIR*)> Open(opendir(Path.Get()), &closedir);
				if (!Open)
				{
					return false;
				}
				while (const dirent* Entry = readdir(Open.get()))
				{
					const FString Name = FUTF8ToTCHAR(Entry->d_name).Get();
					if (!Name.Equals(TEXT(".")) && !Name.Equals(TEXT("..")))
					{
						Names.Add(Name);
					}
				}
			}
			std::sort(Names.GetData(), Names.GetData() + Names.Num(), [](const FString& A, const FString& B) { return A.Compare(B) < 0; });

			// For an empty Directory the current folder is read, but Prefix stays empty, so the
			// visitor gets "a.txt" and not "./a.txt".
			FString Prefix = Directory;
			if (!Prefix.IsEmpty() && !Prefix.EndsWith(TEXT("/")))
			{
				Prefix += TEXT("/");
			}
			for (const FString& Name : Names)
			{
				const FString Path = Prefix + Name;
				if (!Visitor.Visit(*Path, DirectoryExists(*Path)))
				{
					return false;
				}
			}
			return true;
		}

	private:
		static bool Stat(const TCHAR* Path, struct stat& Info) { return stat(FTCHARToUTF8(Path).Get(), &Info) == 0; }

		static IFileHandle* Open(const TCHAR* Filename, int Flags)
		{
			const int File = open(FTCHARToUTF8(Filename).Get(), Flags | O_CLOEXEC, NewFileMode);
			return File >= 0 ? new FUnixFileHandle(File) : nullptr;
		}
	};

	class FVisitorAdapter final : public IPlatformFile::FDirectoryVisitor
	{
	public:
		explicit FVisitorAdapter(IPlatformFile::FDirectoryVisitorFunc InFunction)
			: Function(InFunction)
		{}
		bool Visit(const TCHAR* Path, bool bIsDirectory) override { return Function(Path, bIsDirectory); }

	private:
		IPlatformFile::FDirectoryVisitorFunc Function;
	};

	bool HasExtension(const TCHAR* Path, const TCHAR* Extension)
	{
		if (!Extension || !*Extension)
		{
			return true;
		}
		// The dot prevents false matches: "ini" becomes ".ini", which fits "a.ini" but not
		// "bikini".
		const FString Wanted = *Extension == u'.' ? FString(Extension) : TEXT(".") + FString(Extension);
		return FStringView(Path).EndsWith(Wanted, ESearchCase::IgnoreCase);
	}
}

IPlatformFile& IPlatformFile::GetPlatformPhysical()
{
	// Never deleted, so that it can still be used while static objects are destroyed at exit.
	static FUnixPlatformFile& Physical = *new FUnixPlatformFile();
	return Physical;
}

// Copies in pieces of at most 1 MiB and removes the incomplete destination if a piece fails. To
// and From must be different files, because opening To empties it before the first read. To is
// opened only after From, so a missing source leaves it untouched.
bool IPlatformFile::CopyFile(const TCHAR* To, const TCHAR* From)
{
	const std::unique_ptr<IFileHandle> Source(OpenRead(From));
	const std::unique_ptr<IFileHandle> Destination(Source ? OpenWrite(To) : nullptr);
	if (!Destination)
	{
		return false;
	}
	TArray<uint8> Buffer;
	Buffer.SetNumUninitialized(1024 * 1024);
	for (int64 Left = Source->Size(); Left > 0;)
	{
		const int64 Num = Left < Buffer.Num() ? Left : Buffer.Num();
		if (!Source->Read(Buffer.GetData(), Num) || !Destination->Write(Buffer.GetData(), Num))
		{
			DeleteFile(To);
			return false;
		}
		Left -= Num;
	}
	return true;
}

// Creates missing parents first by calling itself. For "a/b/c" with only "a" present, the inner
// call for "a/b" finds "a" and creates "a/b", then this call creates "a/b/c".
bool IPlatformFile::CreateDirectoryTree(const TCHAR* Directory)
{
	FString Path = Directory;
	Path.ReplaceCharInline(u'\\', u'/');
	while (Path.Len() > 1 && Path.EndsWith(TEXT("/")))
	{
		Path.LeftChopInline(1);
	}
	if (Path.IsEmpty() || DirectoryExists(*Path))
	{
		return true;
	}
	int32 Slash = INDEX_NONE;
	// A slash at index 0 is the root, which needs no creation.
	if (Path.FindLastChar(u'/', Slash) && Slash > 0 && !CreateDirectoryTree(*Path.Left(Slash)))
	{
		return false;
	}
	return CreateDirectory(*Path);
}

// Goes on after a failure to delete as much as possible, but returns true only if everything is
// gone.
bool IPlatformFile::DeleteDirectoryRecursively(const TCHAR* Directory)
{
	bool bAllGone = true;
	IterateDirectory(Directory,
		[this, &bAllGone](const TCHAR* Path, bool bIsDirectory)
		{
			// A link to a folder is deleted, but the folder that it leads to is not.
			const bool bGone = DeleteFile(Path) || (bIsDirectory && DeleteDirectoryRecursively(Path));
			bAllGone &= bGone;
			return true;
		});
	return DeleteDirectory(Directory) && bAllGone;
}

// Visits a folder before its content. A visitor that returns false, a folder that cannot be opened
// or the depth limit ends the whole walk, not just one branch.
bool IPlatformFile::IterateDirectoryRecursively(const TCHAR* Directory, FDirectoryVisitor& Visitor)
{
	constexpr int32 MaxDepth = 128; // links may form a circle
	// Counts the nested calls of this thread alone, so walks in other threads do not use up the
	// limit; the increment below must stay paired with its decrement.
	static thread_local int32 Depth = 0;
	if (Depth >= MaxDepth)
	{
		return false;
	}
	++Depth;
	const bool bFinished = IterateDirectory(Directory, [this, &Visitor](const TCHAR* Path, bool bIsDirectory)
		{ return Visitor.Visit(Path, bIsDirectory) && (!bIsDirectory || IterateDirectoryRecursively(Path, Visitor)); });
	--Depth;
	return bFinished;
}

bool IPlatformFile::IterateDirectory(const TCHAR* Directory, FDirectoryVisitorFunc Visitor)
{
	FVisitorAdapter Adapter(Visitor);
	return IterateDirectory(Directory, Adapter);
}

bool IPlatformFile::IterateDirectoryRecursively(const TCHAR* Directory, FDirectoryVisitorFunc Visitor)
{
	FVisitorAdapter Adapter(Visitor);
	return IterateDirectoryRecursively(Directory, Adapter);
}

void IPlatformFile::FindFiles(TArray<FString>& FoundFiles, const TCHAR* Directory, const TCHAR* FileExtension)
{
	IterateDirectory(Directory,
		[&](const TCHAR* Path, bool bIsDirectory)
		{
			if (!bIsDirectory && HasExtension(Path, FileExtension))
			{
				FoundFiles.Add(Path);
			}
			return true;
		});
}

namespace
{
	// constinit sets the pointer before any static constructor runs, so file access during startup
	// already finds a valid null here.
	constinit std::atomic<IPlatformFile*> TopmostFile = nullptr;
}

FPlatformFileManager& FPlatformFileManager::Get()
{
	static FPlatformFileManager Manager;
	return Manager;
}

IPlatformFile& FPlatformFileManager::GetPlatformFile()
{
	// Read once, so that the test and the use see the same pointer even if another thread replaces
	// it.
	IPlatformFile* Topmost = TopmostFile;
	return Topmost ? *Topmost : IPlatformFile::GetPlatformPhysical();
}

// Stores only the address, so the object must live as long as files may be accessed through it.
void FPlatformFileManager::SetPlatformFile(IPlatformFile& NewTopmostPlatformFile) { TopmostFile = &NewTopmostPlatformFile; }
