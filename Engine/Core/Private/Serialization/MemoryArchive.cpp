#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/NameAsStringProxyArchive.h"

namespace
{
	/**
	 * Finds the names that a thread has read recently by their bytes. Tagged data repeats
	 * the same few names for every object, and this avoids most searches in the name table.
	 */
	class FRecentNames
	{
	public:
		static FName Find(const ANSICHAR* Text, int32 Length)
		{
			if (Length < MinLength || Length > MaxLength)
			{
				return FName(FAnsiStringView(Text, Length));
			}
			static thread_local FEntry Entries[NumEntries];
			uint32 First, Last;
			std::memcpy(&First, Text, sizeof(First));
			std::memcpy(&Last, Text + Length - sizeof(Last), sizeof(Last));
			FEntry& Entry = Entries[((First * 0x9e3779b1u) ^ (Last * 0x85ebca6bu) ^ uint32(Length)) >> 8 & (NumEntries - 1)];
			if (Entry.Length != Length || std::memcmp(Entry.Text, Text, SIZE_T(Length)) != 0)
			{
				Entry.Name = FName(FAnsiStringView(Text, Length));
				Entry.Length = Length;
				std::memcpy(Entry.Text, Text, SIZE_T(Length));
			}
			return Entry.Name;
		}

	private:
		static constexpr int32 NumEntries = 256;
		static constexpr int32 MinLength = 4;
		static constexpr int32 MaxLength = 48;

		struct FEntry
		{
			ANSICHAR Text[MaxLength];
			int32 Length;
			FName Name;
		};
	};

	/**
	 * Writes or reads a name as an FString does. Tagged data consists
	 * mostly of names, so the usual short ones need no allocation.
	 */
	FArchive& SerializeNameAsText(FArchive& Ar, FName& Name)
	{
		struct
		{
			int32 Count; // includes the terminator; negative if each character has two bytes
			ANSICHAR Text[FName::StringBufferSize];
		} Narrow;

		if (Ar.IsLoading())
		{
			Name = FName();
			Ar << Narrow.Count;
			if (Ar.IsError() || Narrow.Count == 0)
			{
				return Ar;
			}
			const int64 Length = Narrow.Count < 0 ? -int64(Narrow.Count) : Narrow.Count;
			if (Length > FName::StringBufferSize)
			{
				Ar.SetError(); // no name is that long
				return Ar;
			}
			if (Narrow.Count > 0)
			{
				Ar.Serialize(Narrow.Text, Length);
				if (!Ar.IsError() && Narrow.Text[Length - 1] == 0)
				{
					Name = FRecentNames::Find(Narrow.Text, int32(Length) - 1);
					return Ar;
				}
			}
			else
			{
				TCHAR Wide[FName::StringBufferSize];
				for (int64 Index = 0; Index < Length; ++Index)
				{
					Ar << Wide[Index];
				}
				if (!Ar.IsError() && Wide[Length - 1] == 0)
				{
					Name = FName(FStringView(Wide, int32(Length) - 1));
					return Ar;
				}
			}
			Ar.SetError();
			return Ar;
		}

		const FStringView Plain = Name.GetPlainNameView();
		bool bNarrow = Name.GetNumber() == NAME_NO_NUMBER_INTERNAL && !Ar.IsForcingUnicode() && !Ar.IsByteSwapping();
		for (int32 Index = 0; Index < Plain.Len() && bNarrow; ++Index)
		{
			Narrow.Text[Index] = ANSICHAR(Plain[Index]);
			bNarrow = Plain[Index] < 128;
		}
		if (bNarrow)
		{
			Narrow.Text[Plain.Len()] = 0;
			Narrow.Count = Plain.Len() + 1;
			Ar.Serialize(&Narrow, sizeof(Narrow.Count) + Narrow.Count);
			return Ar;
		}
		FString Text = Name.ToString();
		return Ar << Text;
	}
}

FArchive& FMemoryArchive::operator<<(FName& Name) { return SerializeNameAsText(*this, Name); }

FArchive& FNameAsStringProxyArchive::operator<<(FName& Name) { return SerializeNameAsText(*this, Name); }

FMemoryReaderView::FMemoryReaderView(const void* InData, int64 InSize, bool bIsPersistent)
	: Data(static_cast<const uint8*>(InData))
	, Size(InSize > 0 ? InSize : 0)
{
	SetIsLoading(true);
	SetIsPersistent(bIsPersistent);
}

void FMemoryReaderView::Seek(int64 Position)
{
	if (Position < 0 || Position > TotalSize())
	{
		SetError();
		return;
	}
	Offset = Position;
}

const uint8* FMemoryReaderView::GetBytesAhead(int64& OutNum)
{
	OutNum = IsError() ? 0 : FMemoryReaderView::TotalSize() - Offset;
	return Data + Offset;
}

void FMemoryReaderView::Serialize(void* V, int64 Length)
{
	if (Length <= 0)
	{
		return;
	}
	if (IsError() || Length > FMemoryReaderView::TotalSize() - Offset)
	{
		SetError();
		std::memset(V, 0, SIZE_T(Length)); // callers may use the value before they check for errors
		return;
	}
	CopyBytes(V, Data + Offset, Length);
	Offset += Length;
}
