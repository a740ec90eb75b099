/*
 * Builds the stored bytes of property tags ahead of time, and writes and reads tagged values with
 * them. FPropertyTag writes each tag once per name format, and FTagWriter then copies these bytes
 * and replaces only the fields that change. Archives for which the bytes do not fit get their tags
 * field by field. FTagReader compares memory directly and moves the archive only in Pause.
 */
#include "PreparedTag.h"

#include "HAL/UnrealMemory.h"
#include "Serialization/ObjectWriter.h"
#include "UObject/UnrealType.h"

namespace
{
	/** An archive that stores names as they are in memory. */
	struct FMemoryNameWriter : public FObjectWriter
	{
		explicit FMemoryNameWriter(TArray<uint8>& Bytes)
			: FObjectWriter(Bytes)
		{}
	};

	// Swapped bytes or forced Unicode would differ from the prepared bytes, so such archives
	// cannot use them.
	ENameBytes GetNameBytes(const FArchive& Ar) { return Ar.IsByteSwapping() || Ar.IsForcingUnicode() ? ENameBytes::Other : Ar.GetNameBytes(); }
}

void FPreparedTag::Prepare()
{
	// Only FPropertyTag knows the format of a tag, so it writes the bytes that are kept here.
	FBytes& Text = Bytes[int32(ENameBytes::Text)];
	FMemoryWriter TextWriter(Text.Tag);
	// Size and index are zero for now. The returned offset of the size field is where the changing
	// fields are copied later.
	Text.ChangingOffset = int32(FPropertyTag::Write(TextWriter, 0, 0));

	FBytes& Memory = Bytes[int32(ENameBytes::Memory)];
	FMemoryNameWriter MemoryWriter(Memory.Tag);
	Memory.ChangingOffset = int32(FPropertyTag::Write(MemoryWriter, 0, 0));
}

FPreparedTag::FPreparedTag() { Prepare(); }

// NumChanging is 8 for the size and the array index, or 9 for a bool, whose value is in the tag.
FPreparedTag::FPreparedTag(const FProperty* Property)
	: FPropertyTag(Property)
	, NumberSize(Property->GetFixedSerializedSize())
	, NumChanging(CastField<FBoolProperty>(Property) ? offsetof(FChanging, BoolVal) + 1 : offsetof(FChanging, BoolVal))
{
	Prepare();
}

const FPreparedTag& FPreparedTag::End()
{
	static const FPreparedTag Tag;
	return Tag;
}

// ---------------------------------------------------------------------------------------------------------------------

FTagWriter::FTagWriter(FArchive& InAr)
	: Ar(InAr)
	, Names(GetNameBytes(InAr))
{}

int32 FTagWriter::WriteThroughArchive(const FPreparedTag& Tag, const FPreparedTag::FChanging& Changing, const void* Number)
{
	const int32 NumberSize = Number ? Tag.NumberSize : 0;
	uint8 Bytes[256];
	// The tag and its number go out in one call if they fit into the local buffer.
	if (Names != ENameBytes::Other && Tag.Bytes[int32(Names)].Tag.Num() + NumberSize <= int32(sizeof(Bytes)))
	{
		Ar.Serialize(Bytes, Copy(Tag, Changing, Number, Bytes));
		return Tag.Bytes[int32(Names)].Tag.Num() - Tag.Bytes[int32(Names)].ChangingOffset;
	}
	const int64 SizeOffset = Tag.FPropertyTag::Write(Ar, Changing.Size, Changing.ArrayIndex, Changing.BoolVal);
	const int64 End = Ar.Tell();
	if (Number)
	{
		Ar.ByteOrderSerialize(const_cast<void*>(Number), Tag.NumberSize);
	}
	// End was taken before the number was written, so the distance covers only the tag.
	return int32(End - SizeOffset);
}

FTagWriter::FValue FTagWriter::BeginValue(const FPreparedTag& Tag, int32 ArrayIndex)
{
	// The size is written as 0 until EndValue. If the value begins at 130 and the distance is 10,
	// the size field is at 120.
	const int32 Distance = Write(Tag, { .ArrayIndex = ArrayIndex });
	const int64 Begin = Ar.Tell();
	return { Begin - Distance, Begin };
}

void FTagWriter::EndValue(const FValue& Value)
{
	const int64 End = Ar.Tell();
	const int64 Size = End - Value.Begin;
	// Adding no bytes only asks for the current end of the memory, from which the size field is
	// reached by going back.
	if (uint8* const Here = Names != ENameBytes::Other && Size <= MAX_int32 ? Ar.AddBytes(0) : nullptr)
	{
		FMemory::Memcpy(Here - (End - Value.SizeOffset), &Size, sizeof(int32));
		return;
	}
	FPropertyTag::WriteSize(Ar, Value.SizeOffset, Value.Begin);
}

// ---------------------------------------------------------------------------------------------------------------------

FTagReader::FTagReader(FArchive& InAr)
	: Ar(InAr)
	, Names(GetNameBytes(InAr))
{
	Resume();
}

void FTagReader::Resume()
{
	int64 Num = 0;
	// Without memory, At equals End, so Read returns false.
	Begin = At = Names != ENameBytes::Other ? Ar.GetBytesAhead(Num) : nullptr;
	End = Begin + Num;
}

int64 FTagReader::Pause()
{
	const int64 Position = Ar.Tell() + (At - Begin);
	if (At != Begin)
	{
		Ar.Seek(Position);
		// Makes a second Pause, such as the one in the destructor, add nothing.
		Begin = At;
	}
	return Position;
}
