/*
 * Provides buffered archives for reading and writing files, plus copying, moving, deleting and
 * searching. File operations go to the platform file that Files() looks up anew for each call, so
 * a replacement set in FPlatformFileManager takes effect at the next call. The reader and the
 * writer instead keep the handle they were opened with. On top of the platform file this layer
 * adds read-only checks, parent folders and warnings in the log.
 */
#include "HAL/FileManager.h"

#include "CoreGlobals.h"
#include "HAL/PlatformFileManager.h"
#include "Misc/Paths.h"
#include "Serialization/Archive.h"

#include <cstring>
#include <memory>

namespace
{
	constexpr int32 BufferSize = 64 * 1024;

	IPlatformFile& Files() { return FPlatformFileManager::Get().GetPlatformFile(); }

	/** Reads a file through a buffer. */
	class FFileReader final : public FArchive
	{
	public:
		// Size is taken from the member Handle, because InHandle is already empty by then; Handle
		// must therefore stay declared before Size.
		FFileReader(std::unique_ptr<IFileHandle> InHandle, const TCHAR* InFilename)
			: Handle(std::move(InHandle))
			, Filename(InFilename)
			, Size(Handle->Size())
		{
			SetIsLoading(true);
			SetIsPersistent(true);
		}

		FString GetArchiveName() const override { return Filename; }
		int64 Tell() override { return Position; }
		int64 TotalSize() override { return Size; }

		// Moves only Position and keeps the buffer, so a jump within the buffered range needs no
		// file access. Position may equal Size, but reading even one byte there fails.
		void Seek(int64 NewPosition) override
		{
			if (NewPosition < 0 || NewPosition > Size)
			{
				SetError();
				return;
			}
			Position = NewPosition;
		}

		// Takes bytes from the buffer first, then reads a large remainder straight into the
		// destination or refills the buffer and loops. With 6 bytes buffered and 10 wanted, the
		// first pass copies 6, the second fills the buffer and the third copies the last 4.
		void Serialize(void* V, int64 Length) override
		{
			uint8* Destination = static_cast<uint8*>(V);
			while (Length > 0)
			{
				// A request that passes the end is refused before a byte is copied, and Position
				// stays where it was. Fill relies on this check: at least one byte is left to
				// read, so the loop makes progress.
				if (IsError() || Length > Size - Position)
				{
					return Fail(Destination, Length);
				}
				const int64 Buffered = BufferStart + Buffer.Num() - Position;
				if (Position >= BufferStart && Buffered > 0)
				{
					const int64 Num = Length < Buffered ? Length : Buffered;
					std::memcpy(Destination, Buffer.GetData() + (Position - BufferStart), SIZE_T(Num));
					Destination += Num;
					Position += Num;
					Length -= Num;
				}
				else if (Length >= BufferSize)
				{
					if (!Handle->Seek(Position) || !Handle->Read(Destination, Length))
					{
						return Fail(Destination, Length);
					}
					Position += Length;
					Length = 0;
				}
				else if (!Fill())
				{
					return Fail(Destination, Length);
				}
			}
		}

	private:
		// Loads up to BufferSize bytes starting at Position; near the end it asks only for what is
		// left, because a read that cannot deliver the full number fails.
		bool Fill()
		{
			const int64 Left = Size - Position;
			Buffer.SetNumUninitialized(int32(Left < BufferSize ? Left : BufferSize));
			BufferStart = Position;
			if (Handle->Seek(Position) && Handle->Read(Buffer.GetData(), Buffer.Num()))
			{
				return true;
			}
			Buffer.Reset();
			return false;
		}

		// Zeroes the part of the destination that was not read, so that the caller does not see
		// undefined values; bytes already copied stay.
		void Fail(uint8* Destination, int64 Length)
		{
			SetError();
			std::memset(Destination, 0, SIZE_T(Length));
		}

		const std::unique_ptr<IFileHandle> Handle;
		const FString Filename;
		const int64 Size;
		int64 Position = 0;
		int64 BufferStart = 0;
		TArray<uint8> Buffer;
	};

	/** Writes a file through a buffer. */
	class FFileWriter final : public FArchive
	{
	public:
		FFileWriter(std::unique_ptr<IFileHandle> InHandle, const TCHAR* InFilename)
			: Handle(std::move(InHandle))
			, Filename(InFilename)
			, Position(Handle->Tell())
		{
			SetIsSaving(true);
			SetIsPersistent(true);
		}
		~FFileWriter() override { FFileWriter::Close(); }

		FString GetArchiveName() const override { return Filename; }
		int64 Tell() override { return Position + Buffer.Num(); }
		// Writes the buffer first, because the handle counts only bytes that have reached it.
		int64 TotalSize() override
		{
			WriteBuffer();
			return Handle ? Handle->Size() : INDEX_NONE;
		}

		// The buffered bytes belong to the old position, so they must be written before the handle
		// moves.
		void Seek(int64 NewPosition) override
		{
			WriteBuffer();
			if (Handle && Handle->Seek(NewPosition))
			{
				Position = NewPosition;
			}
			else
			{
				Fail();
			}
		}

		// Collects small pieces and passes large ones straight on. With 65000 bytes buffered, 1000
		// more would make 66000, above the limit of 65536, so the buffer is written first and then
		// holds just the new 1000. After an error further data is dropped.
		void Serialize(void* V, int64 Length) override
		{
			if (Length <= 0 || IsError())
			{
				return;
			}
			if (Buffer.Num() + Length > BufferSize)
			{
				WriteBuffer();
			}
			// The buffer is empty here, since any earlier content plus this length would have
			// exceeded the limit; the bytes therefore reach the handle in order.
			if (Length >= BufferSize)
			{
				Write(static_cast<const uint8*>(V), Length);
			}
			else
			{
				Buffer.Append(static_cast<const uint8*>(V), int32(Length));
			}
		}

		void Flush() override
		{
			WriteBuffer();
			if (Handle && !Handle->Flush())
			{
				Fail();
			}
		}

		// Small writes may fail only now, when the buffer is written, so a caller that must know
		// whether its data was accepted has to check this result.
		bool Close() override
		{
			WriteBuffer();
			Handle.reset();
			return !IsError();
		}

	private:
		void WriteBuffer()
		{
			if (Buffer.Num() > 0)
			{
				Write(Buffer.GetData(), Buffer.Num());
				Buffer.Reset();
			}
		}

		void Write(const uint8* Bytes, int64 Length)
		{
			if (!Handle || !Handle->Write(Bytes, Length))
			{
				Fail();
				return;
			}
			Position += Length;
		}

		void Fail()
		{
			if (!IsError())
			{
				UE_LOG(LogFileManager, Error, TEXT("%s cannot be written; is the disk full?"), *Filename);
				SetError();
			}
		}

		std::unique_ptr<IFileHandle> Handle;
		const FString Filename;
		// The offset in the file that belongs to the first byte of Buffer.
		int64 Position;
		TArray<uint8> Buffer;
	};

	// Returns false in all cases, so that callers can log and fail in one expression.
	bool Report(bool bQuiet, const TCHAR* What, const TCHAR* Filename)
	{
		if (!bQuiet)
		{
			UE_LOG(LogFileManager, Warning, TEXT("%s: %s"), Filename, What);
		}
		return false;
	}
}

IFileManager& IFileManager::Get()
{
	static IFileManager Manager;
	return Manager;
}

FArchive* IFileManager::CreateFileReader(const TCHAR* Filename, uint32 ReadFlags)
{
	std::unique_ptr<IFileHandle> Handle(Files().OpenRead(Filename, (ReadFlags & FILEREAD_AllowWrite) != 0));
	if (!Handle)
	{
		if (ReadFlags & FILEREAD_NoFail)
		{
			UE_LOG(LogFileManager, Fatal, TEXT("%s cannot be read"), Filename);
		}
		return nullptr;
	}
	return new FFileReader(std::move(Handle), Filename);
}

FArchive* IFileManager::CreateFileWriter(const TCHAR* Filename, uint32 WriteFlags)
{
	const bool bExists = FileExists(Filename);
	if (bExists && (WriteFlags & FILEWRITE_NoReplaceExisting))
	{
		return nullptr;
	}
	if (bExists && IsReadOnly(Filename))
	{
		if (!(WriteFlags & FILEWRITE_EvenIfReadOnly))
		{
			Report((WriteFlags & FILEWRITE_Silent) != 0, TEXT("is read-only"), Filename);
			return nullptr;
		}
		Files().SetReadOnly(Filename, false);
	}
	if (!bExists)
	{
		// The result needs no check, because without the folder the opening below fails as well.
		MakeDirectory(*FPaths::GetPath(Filename), true);
	}
	std::unique_ptr<IFileHandle> Handle(Files().OpenWrite(Filename, (WriteFlags & FILEWRITE_Append) != 0, (WriteFlags & FILEWRITE_AllowRead) != 0));
	if (!Handle)
	{
		if (WriteFlags & FILEWRITE_NoFail)
		{
			UE_LOG(LogFileManager, Fatal, TEXT("%s cannot be written"), Filename);
		}
		Report((WriteFlags & FILEWRITE_Silent) != 0, TEXT("cannot be opened for writing"), Filename);
		return nullptr;
	}
	if (WriteFlags & FILEWRITE_Append)
	{
		// FFileWriter asks the handle for its position, which must be the end of the file for Tell
		// to count the existing content.
		Handle->SeekFromEnd(0);
	}
	return new FFileWriter(std::move(Handle), Filename);
}

bool IFileManager::FileExists(const TCHAR* Filename) { return Files().FileExists(Filename); }
bool IFileManager::DirectoryExists(const TCHAR* InDirectory) { return Files().DirectoryExists(InDirectory); }
bool IFileManager::IsReadOnly(const TCHAR* Filename) { return Files().IsReadOnly(Filename); }
int64 IFileManager::FileSize(const TCHAR* Filename) { return Files().FileSize(Filename); }
FFileStatData IFileManager::GetStatData(const TCHAR* FilenameOrDirectory) { return Files().GetStatData(FilenameOrDirectory); }

bool IFileManager::Delete(const TCHAR* Filename, bool RequireExists, bool EvenReadOnly, bool Quiet)
{
	if (!FileExists(Filename))
	{
		return !RequireExists || Report(Quiet, TEXT("cannot be deleted, it does not exist"), Filename);
	}
	if (!EvenReadOnly && IsReadOnly(Filename))
	{
		return Report(Quiet, TEXT("cannot be deleted, it is read-only"), Filename);
	}
	return Files().DeleteFile(Filename) || Report(Quiet, TEXT("cannot be deleted"), Filename);
}

// Copies to a temporary name and then renames, so Dest keeps its old content if the copy fails.
// Progress can cancel only before the start; the answer to the final poll is ignored because the
// copy is already in place.
uint32 IFileManager::Copy(const TCHAR* Dest, const TCHAR* Src, bool Replace, bool EvenIfReadOnly, bool Attributes, FCopyProgress* Progress)
{
	if (Progress && !Progress->Poll(0.f))
	{
		return COPY_Canceled;
	}
	if (FileExists(Dest) && (!Replace || (!EvenIfReadOnly && IsReadOnly(Dest))))
	{
		return COPY_Fail;
	}
	MakeDirectory(*FPaths::GetPath(Dest), true);

	// The file gets its final name only when the copy is complete, so a file can also be copied onto itself.
	const FString Partial = FString(Dest) + TEXT(".copying");
	if (!Files().CopyFile(*Partial, Src) || !Files().MoveFile(Dest, *Partial))
	{
		Files().DeleteFile(*Partial);
		Report(false, TEXT("cannot be copied"), Src);
		return COPY_Fail;
	}
	if (Attributes)
	{
		Files().SetTimeStamp(Dest, Files().GetTimeStamp(Src));
		Files().SetReadOnly(Dest, IsReadOnly(Src));
	}
	if (Progress)
	{
		Progress->Poll(1.f);
	}
	return COPY_OK;
}

// Checks its conditions before it changes anything on the disk. Here bDoNotRetryOrError serves to
// silence the warnings.
bool IFileManager::Move(const TCHAR* Dest, const TCHAR* Src, bool Replace, bool EvenIfReadOnly, bool Attributes, bool bDoNotRetryOrError)
{
	if (!FileExists(Src))
	{
		return Report(bDoNotRetryOrError, TEXT("cannot be moved, it does not exist"), Src);
	}
	if (FileExists(Dest))
	{
		if (!Replace)
		{
			return Report(bDoNotRetryOrError, TEXT("exists and may not be replaced"), Dest);
		}
		if (!EvenIfReadOnly && IsReadOnly(Dest))
		{
			return Report(bDoNotRetryOrError, TEXT("is read-only and may not be replaced"), Dest);
		}
	}
	MakeDirectory(*FPaths::GetPath(Dest), true);
	return Files().MoveFile(Dest, Src) || Report(bDoNotRetryOrError, TEXT("cannot be moved"), Src);
}

bool IFileManager::MakeDirectory(const TCHAR* Path, bool Tree) { return Tree ? Files().CreateDirectoryTree(Path) : Files().CreateDirectory(Path); }

bool IFileManager::DeleteDirectory(const TCHAR* Path, bool RequireExists, bool Tree)
{
	if (!DirectoryExists(Path))
	{
		return !RequireExists;
	}
	return Tree ? Files().DeleteDirectoryRecursively(Path) : Files().DeleteDirectory(Path);
}

void IFileManager::FindFiles(TArray<FString>& FileNames, const TCHAR* Filename, bool bFiles, bool Directories)
{
	const FString Directory = FPaths::GetPath(Filename);
	const FString Pattern = FPaths::GetCleanFilename(Filename);
	IterateDirectory(*Directory,
		[&](const TCHAR* Path, bool bIsDirectory)
		{
			const FString Name = FPaths::GetCleanFilename(Path);
			if ((bIsDirectory ? Directories : bFiles) && (Pattern.IsEmpty() || Name.MatchesWildcard(Pattern)))
			{
				FileNames.Add(Name);
			}
			return true;
		});
}

void IFileManager::FindFiles(TArray<FString>& FoundFiles, const TCHAR* Directory, const TCHAR* FileExtension)
{
	TArray<FString> Paths;
	Files().FindFiles(Paths, Directory, FileExtension);
	for (const FString& Path : Paths)
	{
		FoundFiles.Add(FPaths::GetCleanFilename(Path));
	}
}

// Adds whole paths, unlike FindFiles, and compares only the last part of each with the wildcard. A
// folder that does not match is still searched.
void IFileManager::FindFilesRecursive(
	TArray<FString>& FileNames, const TCHAR* StartDirectory, const TCHAR* Filename, bool bFiles, bool Directories, bool bClearFileNames)
{
	if (bClearFileNames)
	{
		FileNames.Reset();
	}
	IterateDirectoryRecursively(StartDirectory,
		[&](const TCHAR* Path, bool bIsDirectory)
		{
			if ((bIsDirectory ? Directories : bFiles) && FPaths::GetCleanFilename(Path).MatchesWildcard(FString(Filename)))
			{
				FileNames.Add(Path);
			}
			return true;
		});
}

bool IFileManager::IterateDirectory(const TCHAR* Directory, IPlatformFile::FDirectoryVisitor& Visitor) { return Files().IterateDirectory(Directory, Visitor); }
bool IFileManager::IterateDirectory(const TCHAR* Directory, IPlatformFile::FDirectoryVisitorFunc Visitor)
{
	return Files().IterateDirectory(Directory, Visitor);
}
bool IFileManager::IterateDirectoryRecursively(const TCHAR* Directory, IPlatformFile::FDirectoryVisitor& Visitor)
{
	return Files().IterateDirectoryRecursively(Directory, Visitor);
}
bool IFileManager::IterateDirectoryRecursively(const TCHAR* Directory, IPlatformFile::FDirectoryVisitorFunc Visitor)
{
	return Files().IterateDirectoryRecursively(Directory, Visitor);
}

FDateTime IFileManager::GetTimeStamp(const TCHAR* Filename) { return Files().GetTimeStamp(Filename); }
FDateTime IFileManager::GetAccessTimeStamp(const TCHAR* Filename) { return Files().GetAccessTimeStamp(Filename); }

bool IFileManager::SetTimeStamp(const TCHAR* Filename, FDateTime Timestamp)
{
	Files().SetTimeStamp(Filename, Timestamp);
	// The result tells only whether the file exists, not whether the new time was accepted.
	return FileExists(Filename);
}
