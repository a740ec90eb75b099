#pragma once

#include "Containers/Array.h"
#include "HAL/UnrealMemory.h"
#include "Serialization/Archive.h"
#include "UObject/PropertyTag.h"

/**
 * The tag of a property as bytes. Tags are the greater part of tagged data, and most archives always store a name alike: then a writer
 * copies these bytes, and a reader compares them before it parses anything.
 */
class FPreparedTag : public FPropertyTag
{
public:
	explicit FPreparedTag(const FProperty* Property);

	/** The none name behind the last member. */
	static const FPreparedTag& End();

	/** What differs from value to value, side by side as in the data. */
	struct FChanging
	{
		int32 Size = 0;
		int32 ArrayIndex = 0;
		uint8 BoolVal = 0;
	};

	/** Bytes of a number, which is stored as it is in memory; 0 for all other values. */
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

	/** Most numbers have one of these sizes, and need no call. */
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

/** Writes tags, with the numbers behind them: straight to their place if the archive has one, else part by part. */
class FTagWriter
{
public:
	explicit FTagWriter(FArchive& InAr);

	/** The number belongs to the value of the tag's property. Returns how far before the end of the tag its size stands. */
	int32 Write(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing = {}, const void* Number = nullptr);

	/** Around a value that writes itself: its size is filled in when it is known. */
	struct FValue
	{
		int64 SizeOffset;
		int64 Begin;
	};
	FValue BeginValue(const FPreparedTag& Tag, int32 ArrayIndex = 0);
	void EndValue(const FValue& Value);

private:
	/** Copies the prepared bytes with what changes. Returns their number. */
	int32 Copy(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing, const void* Number, uint8* Out) const;
	/** For an archive that has no place in memory. It gets the tag in one call, if it stores names alike. */
	int32 WriteThroughArchive(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing, const void* Number);

	FArchive& Ar;
	const ENameBytes Names;
};

/**
 * Reads the tags that are expected, straight from memory. Where the archive has none, or something else follows, it reads nothing: then
 * the tag is to be read by FPropertyTag. The archive stands at the right place after Pause, and when the reader is gone.
 */
class FTagReader
{
public:
	explicit FTagReader(FArchive& InAr);
	~FTagReader() { Pause(); }
	FTagReader(const FTagReader&) = delete;
	FTagReader& operator=(const FTagReader&) = delete;

	/** Whether the data goes on with this tag and a value that is there as a whole. If not, nothing is read. */
	bool Read(const FPreparedTag& Tag, FPreparedTag::FChanging& Changing);

	bool ReadEnd()
	{
		FPreparedTag::FChanging None;
		return Read(FPreparedTag::End(), None);
	}

	/** The value behind the tag, and the way past it. */
	const uint8* GetValue() const { return At; }
	void Skip(int32 Size) { At += Size; }

	/** Around a value that reads itself from the archive. Pause returns where it begins. */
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
