/*
 * Loads and saves whole files as bytes or text. Both array loaders share Load, and the savers end
 * in Save, which replaces a file by writing a new one beside it and moving that into place.
 * Strings pass through bytes: SaveStringToFile picks an encoding and may write a byte order mark,
 * by which BufferToString chooses how to decode.
 */
#include "Misc/FileHelper.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "HAL/PlatformFileManager.h"
#include "HAL/PlatformProcess.h"
#include "Misc/Paths.h"
#include "Serialization/Archive.h"

#include <atomic>
#include <cstring>
#include <memory>

namespace
{
	template<typename ArrayType> bool Load(ArrayType& Result, const TCHAR* Filename, uint32 Flags)
	{
		using SizeType = typename ArrayType::SizeType;
		// Emptied first, so that no old content is left in Result when the file cannot be read.
		Result.Reset();
		const std::unique_ptr<FArchive> Reader(IFileManager::Get().CreateFileReader(Filename, Flags));
		if (!Reader)
		{
			if (!(Flags & FILEREAD_Silent))
			{
				UE_LOG(LogFileManager, Warning, TEXT("%s cannot be read"), Filename);
			}
			return false;
		}
		const int64 Size = Reader->TotalSize();
		// Casting to the array's size type and back shows whether the size fits. With 32-bit sizes
		// a file of 3 GB fails here instead of getting a wrong length.
		if (Size < 0 || int64(SizeType(Size)) != Size)
		{
			UE_LOG(LogFileManager, Error, TEXT("%s is too large to be read in one piece"), Filename);
			return false;
		}
		Result.SetNumUninitialized(SizeType(Size));
		Reader->Serialize(Result.GetData(), Size);
		// Errors while reading show up in Close, so the bytes count as loaded only after it
		// succeeds.
		if (Reader->Close())
		{
			return true;
		}
		Result.Reset();
		return false;
	}

	bool WriteAll(const void* Bytes, int64 Size, const TCHAR* Filename, uint32 WriteFlags)
	{
		const std::unique_ptr<FArchive> Writer(IFileManager::Get().CreateFileWriter(Filename, WriteFlags));
		if (!Writer)
		{
			return false;
		}
		// Serialize takes a mutable pointer because it serves both directions; a writer just reads
		// from it.
		Writer->Serialize(const_cast<void*>(Bytes), Size);
		return Writer->Close();
	}

	bool Save(const void* Bytes, int64 Size, const TCHAR* Filename, uint32 WriteFlags)
	{
		IFileManager& Files = IFileManager::Get();
		const bool bExists = Files.FileExists(Filename);
		// Appending has to work on the file itself, as moving a new file into place would drop the
		// old content.
		if (WriteFlags & FILEWRITE_Append)
		{
			return WriteAll(Bytes, Size, Filename, WriteFlags);
		}
		if (bExists && (WriteFlags & FILEWRITE_NoReplaceExisting))
		{
			return false;
		}

		// The data first goes into a file beside the old one, under a name that no other writer uses.
		static std::atomic<uint32> Counter = 0;
		// The process id keeps processes apart and the atomic counter keeps threads apart, as in
		// "Save.txt.1234-7.tmp".
		const FString Partial = FString::Printf(TEXT("%s.%u-%u.tmp"), Filename, FPlatformProcess::GetCurrentProcessId(), ++Counter);
		// The move happens only after a complete write, so a write that fails half way leaves the
		// old file untouched.
		if (WriteAll(Bytes, Size, *Partial, WriteFlags) && Files.Move(Filename, *Partial, true, (WriteFlags & FILEWRITE_EvenIfReadOnly) != 0))
		{
			return true;
		}
		Files.Delete(*Partial, false, true, true);
		return false;
	}
}

bool FFileHelper::LoadFileToArray(TArray<uint8>& Result, const TCHAR* Filename, uint32 Flags) { return Load(Result, Filename, Flags); }

bool FFileHelper::LoadFileToArray(TArray64<uint8>& Result, const TCHAR* Filename, uint32 Flags) { return Load(Result, Filename, Flags); }

// Decodes UTF-16 in either byte order if a mark says so, and UTF-8 otherwise. Text ends at the
// first zero character, even if more bytes follow.
void FFileHelper::BufferToString(FString& Result, const uint8* Buffer, int32 Size)
{
	Result.Reset();
	const bool bIsLittleEndian = Size >= 2 && Buffer[0] == 0xff && Buffer[1] == 0xfe;
	const bool bIsBigEndian = Size >= 2 && Buffer[0] == 0xfe && Buffer[1] == 0xff;
	if (bIsLittleEndian || bIsBigEndian)
	{
		Result.Reserve(Size / 2);
		// Starts behind the mark. The condition leaves out an odd last byte, which has no partner.
		for (int32 Index = 2; Index + 1 < Size; Index += 2)
		{
			const TCHAR Char = bIsLittleEndian ? TCHAR(Buffer[Index] | Buffer[Index + 1] << 8) : TCHAR(Buffer[Index + 1] | Buffer[Index] << 8);
			if (Char == 0)
			{
				break;
			}
			Result += Char;
		}
		return;
	}
	const int32 Mark = Size >= 3 && Buffer[0] == 0xef && Buffer[1] == 0xbb && Buffer[2] == 0xbf ? 3 : 0;
	if (Size > Mark)
	{
		const ANSICHAR* Text = reinterpret_cast<const ANSICHAR*>(Buffer + Mark);
		// The buffer need not end with a zero, so the search for one is limited to the bytes that
		// remain.
		const FUTF8ToTCHAR Converted(Text, int32(strnlen(Text, SIZE_T(Size - Mark))));
		Result = FString(Converted.Length(), Converted.Get());
	}
}

bool FFileHelper::LoadFileToString(FString& Result, const TCHAR* Filename, EHashOptions VerifyFlags, uint32 ReadFlags)
{
	TArray<uint8> Bytes;
	// Result keeps its former text on failure, unlike the arrays of LoadFileToArray, which come
	// back empty.
	if (!Load(Bytes, Filename, ReadFlags))
	{
		return false;
	}
	BufferToString(Result, Bytes.GetData(), Bytes.Num());
	return true;
}

bool FFileHelper::SaveArrayToFile(TArrayView<const uint8> Array, const TCHAR* Filename, IFileManager* FileManager, uint32 WriteFlags)
{
	return Save(Array.GetData(), Array.Num(), Filename, WriteFlags);
}

bool FFileHelper::SaveArrayToFile(const TArray<uint8>& Array, const TCHAR* Filename, IFileManager* FileManager, uint32 WriteFlags)
{
	return Save(Array.GetData(), Array.Num(), Filename, WriteFlags);
}

bool FFileHelper::SaveArrayToFile(const TArray64<uint8>& Array, const TCHAR* Filename, IFileManager* FileManager, uint32 WriteFlags)
{
	return Save(Array.GetData(), Array.Num(), Filename, WriteFlags);
}

bool FFileHelper::SaveStringToFile(const FString& String, const TCHAR* Filename, EEncodingOptions EncodingOptions, IFileManager* FileManager, uint32 WriteFlags)
{
	const bool bHasContent = !String.IsEmpty();
	// Automatic detection uses UTF-16 as soon as one character is outside ANSI.
	if (EncodingOptions == EEncodingOptions::ForceUnicode || (EncodingOptions == EEncodingOptions::AutoDetect && !String.IsPureAnsi()))
	{
		// The mark stands for little endian. The characters are copied as they lie in memory, so
		// this depends on the platform having that byte order.
		TArray<uint8> Bytes = { 0xff, 0xfe };
		Bytes.Append(reinterpret_cast<const uint8*>(*String), String.Len() * int32(sizeof(TCHAR)));
		return Save(Bytes.GetData(), Bytes.Num(), Filename, WriteFlags);
	}
	const FTCHARToUTF8 Converted(*String, String.Len());
	TArray<uint8> Bytes;
	if (EncodingOptions == EEncodingOptions::ForceUTF8)
	{
		// The other encodings that reach this point get no mark, and BufferToString then reads
		// them as UTF-8 by default.
		Bytes = { 0xef, 0xbb, 0xbf };
	}
	// An empty string still creates a file, with nothing in it but the mark, if there is one.
	if (bHasContent)
	{
		Bytes.Append(reinterpret_cast<const uint8*>(Converted.Get()), Converted.Length());
	}
	return Save(Bytes.GetData(), Bytes.Num(), Filename, WriteFlags);
}
