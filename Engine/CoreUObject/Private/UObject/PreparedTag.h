#pragma once

#include "Containers/Array.h"
#include "HAL/UnrealMemory.h"
#include "Serialization/Archive.h"
#include "UObject/PropertyTag.h"

/**
 * The tag of a property in its stored form. Tags are the greater part of tagged data, and most archives always store the same
 * name as the same bytes. So a writer can copy the whole tag, and a reader can compare it before it has to parse anything.
 */
class FPreparedTag : public FPropertyTag
{
public:
	explicit FPreparedTag(const FProperty* Property);

	/** Returns the none name that follows the last member. */
	static const FPreparedTag& End();

	/** The fields that differ from value to value, in the order in which they are stored. */
	struct FChanging
	{
		int32 Size = 0;
		int32 ArrayIndex = 0;
		uint8 BoolVal = 0;
	};

	/** The size of a number, which is stored as it is in memory; 0 for all other values. */
	int32 NumberSize = 0;

private:
	friend class FTagWriter;
	friend class FTagReader;

	struct FBytes
	{
		TArray<uint8> Tag;
		int32 ChangingOffset = 0;
	};
	FBytes Bytes[int32(ENameBytes::Other)];
	int32 NumChanging = 0;

	FPreparedTag();
	void Prepare();

	/** Copies a number. Most have one of these sizes, for which no function is called. */
	static void Copy(void* To, const void* From, int32 Num)
	{
		switch (Num)
		{
		case 4: FMemory::Memcpy(To, From, 4); break;
		case 8: FMemory::Memcpy(To, From, 8); break;
		default: FMemory::Memcpy(To, From, Num); break;
		}
	}
};

/** Writes tags, with the numbers behind them. Writes directly into the memory of the archive if it has any, and otherwise field by field. */
class FTagWriter
{
public:
	explicit FTagWriter(FArchive& InAr);

	/** Writes a tag, and the number that is the value of its property. Returns how far before the end of the tag its size field is. */
	int32 Write(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing = {}, const void* Number = nullptr);

	/** A value that writes itself. The size field of its tag is set when the value is complete. */
	struct FValue
	{
		int64 SizeOffset;
		int64 Begin;
	};
	FValue BeginValue(const FPreparedTag& Tag, int32 ArrayIndex = 0);
	void EndValue(const FValue& Value);

private:
	/** Copies the prepared bytes, and sets the changing fields. Returns the number of bytes. */
	int32 Copy(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing, const void* Number, uint8* Out) const;
	/** Writes a tag through an archive that has no memory to write to directly. If the archive always stores names as the same bytes, this takes one call. */
	int32 WriteThroughArchive(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing, const void* Number);

	FArchive& Ar;
	const ENameBytes Names;
};

/**
 * Reads the tags that are expected next, directly from memory. If the archive has no memory, or if something else follows, it reads nothing,
 * and the tag must be read by FPropertyTag. The position of the archive is only correct after Pause, and after the reader was destroyed.
 */
class FTagReader
{
public:
	explicit FTagReader(FArchive& InAr);
	~FTagReader() { Pause(); }
	FTagReader(const FTagReader&) = delete;
	FTagReader& operator=(const FTagReader&) = delete;

	/** Reads this tag if it follows next and its value is complete. Otherwise returns false and reads nothing. */
	bool Read(const FPreparedTag& Tag, FPreparedTag::FChanging& Changing);

	bool ReadEnd()
	{
		FPreparedTag::FChanging None;
		return Read(FPreparedTag::End(), None);
	}

	/** Returns the value behind the tag. Skip moves to its end. */
	const uint8* GetValue() const { return At; }
	void Skip(int32 Size) { At += Size; }

	/** Call Pause before a value that reads itself from the archive, and Resume after it. Pause returns where the value begins. */
	int64 Pause();
	void Resume();

private:
	FArchive& Ar;
	const ENameBytes Names;
	const uint8* Begin = nullptr;
	const uint8* At = nullptr;
	const uint8* End = nullptr;
};

inline int32 FTagWriter::Copy(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing, const void* Number, uint8* Out) const
{
	const FPreparedTag::FBytes& Known = Tag.Bytes[int32(Names)];
	const int32 TagSize = Known.Tag.Num();
	FMemory::Memcpy(Out, Known.Tag.GetData(), TagSize);
	FPreparedTag::Copy(Out + Known.ChangingOffset, &Changing, Tag.NumChanging);
	if (!Number)
	{
		return TagSize;
	}
	FPreparedTag::Copy(Out + TagSize, Number, Tag.NumberSize);
	return TagSize + Tag.NumberSize;
}

inline int32 FTagWriter::Write(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing, const void* Number)
{
	if (Names != ENameBytes::Other)
	{
		const FPreparedTag::FBytes& Known = Tag.Bytes[int32(Names)];
		const int32 TagSize = Known.Tag.Num();
		if (uint8* const Out = Ar.AddBytes(TagSize + (Number ? Tag.NumberSize : 0)))
		{
			Copy(Tag, Changing, Number, Out);
			return TagSize - Known.ChangingOffset;
		}
	}
	return WriteThroughArchive(Tag, Changing, Number);
}

inline bool FTagReader::Read(const FPreparedTag& Tag, FPreparedTag::FChanging& Changing)
{
	if (At == End)
	{
		return false;
	}
	const FPreparedTag::FBytes& Known = Tag.Bytes[int32(Names)];
	const uint8* const Expected = Known.Tag.GetData();
	const int32 TagSize = Known.Tag.Num();
	const int32 Rest = Known.ChangingOffset + Tag.NumChanging;
	if (End - At < TagSize || At[TagSize - 1] != Expected[TagSize - 1] || FMemory::Memcmp(At, Expected, Known.ChangingOffset) != 0
		|| (TagSize - Rest > 1 && FMemory::Memcmp(At + Rest, Expected + Rest, TagSize - Rest) != 0))
	{
		return false;
	}
	FPreparedTag::Copy(&Changing, At + Known.ChangingOffset, Tag.NumChanging);
	if (Changing.Size < Tag.NumberSize || Changing.Size > End - At - TagSize)
	{
		return false;
	}
	At += TagSize;
	return true;
}
