/*
 * Checks the archives that turn values into bytes or bits and back: memory readers and writers,
 * proxies around them, compressed streams and bit streams. Most tests write with one archive, read
 * the result with its counterpart and compare; others feed a reader short, false or damaged bytes.
 * A recurring rule is that an error sticks to the archive and that a failed read yields zeros.
 * Random input comes from generators seeded through SeedOf.
 */
#include "CoreMinimal.h"

#include "CoreGlobals.h"
#include "Misc/Compression.h"
#include "Misc/Guid.h"
#include "Serialization/ArchiveLoadCompressedProxy.h"
#include "Serialization/ArchiveProxy.h"
#include "Serialization/ArchiveSaveCompressedProxy.h"
#include "Serialization/BitReader.h"
#include "Serialization/BitWriter.h"
#include "Serialization/BufferArchive.h"
#include "Serialization/CustomVersion.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/NameAsStringProxyArchive.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

#include <random>

namespace
{
	const FGuid BridgeKind(1, 2, 3, 4);
	// Registered before the tests run; 46 is what an archive reports for this kind until it is
	// given versions of its own.
	const FCustomVersionRegistration BridgeVersion(BridgeKind, 46, TEXT("Bridges"));

	TArray<uint8> MakeBytes(int32 Num, uint32 Seed = 1)
	{
		// Half noise, half repetition, so that compression has something to do.
		std::mt19937 Random(SeedOf(Seed));
		TArray<uint8> Bytes;
		for (int32 Index = 0; Index < Num; ++Index)
		{
			// Indices 0 to 31 of each block of 64 are noise, 32 to 63 are all 7.
			Bytes.Add(Index % 64 < 32 ? uint8(Random()) : uint8(7));
		}
		return Bytes;
	}
}

TEST(Archive, ReadsWhatItWroteInTheExpectedForm)
{
	FBufferArchive Writer;
	bool Flag = true;
	int32 Number = -5;
	double Real = 0.25;
	uint32 Small = 127;
	uint32 Large = 0xffffffff;
	Writer << Flag << Number << Real;
	// 4 bytes for the boolean, 4 for the integer and 8 for the double.
	EXPECT_EQ(Writer.Num(), 16) << "a boolean takes 32 bits";
	// Packed integers carry 7 bits in each byte, beside one bit that tells whether more follow.
	// 127 just fits into one byte, while the 32 bits of Large need five, from 17 to 22.
	Writer.SerializeIntPacked(Small);
	EXPECT_EQ(Writer.Num(), 17);
	Writer.SerializeIntPacked(Large);
	EXPECT_EQ(Writer.Num(), 22);

	FMemoryReader Reader(Writer);
	bool ReadFlag = false;
	int32 ReadNumber = 0;
	double ReadReal = 0;
	uint32 ReadSmall = 0;
	uint32 ReadLarge = 0;
	Reader << ReadFlag << ReadNumber << ReadReal;
	Reader.SerializeIntPacked(ReadSmall);
	Reader.SerializeIntPacked(ReadLarge);
	EXPECT_TRUE(ReadFlag);
	EXPECT_EQ(ReadNumber, Number);
	EXPECT_EQ(ReadReal, Real);
	EXPECT_EQ(ReadSmall, Small);
	EXPECT_EQ(ReadLarge, Large);
	EXPECT_TRUE(Reader.AtEnd());
	EXPECT_FALSE(Reader.IsError());
}

TEST(Archive, KeepsItsFirstErrorAndReadsNothingAfterIt)
{
	// The first four bytes are a boolean of value 2. The two nines would read as a number other
	// than 0, so the 0 in Rest shows that nothing was read after the error.
	const TArray<uint8> Bytes = { 2, 0, 0, 0, 9, 9 };
	FMemoryReader Reader(Bytes);
	bool Flag = false;
	Reader << Flag;
	EXPECT_TRUE(Flag) << "what is no 0 reads as true";
	EXPECT_TRUE(Reader.IsError()) << "and is an error";
	uint16 Rest = 1;
	Reader << Rest;
	EXPECT_EQ(Rest, 0);

	// Six bytes are too few for eight. The target must become 0, neither keeping its 1 nor holding
	// half a value.
	FMemoryReader Short(Bytes);
	uint64 TooLong = 1;
	Short << TooLong;
	EXPECT_TRUE(Short.IsError());
	EXPECT_EQ(TooLong, 0u);

	FMemoryReader Counts(Bytes);
	// Three elements of 2 bytes fill the six bytes exactly, which is still allowed.
	EXPECT_TRUE(Counts.CheckCount(3, 2));
	EXPECT_FALSE(Counts.CheckCount(int64(1) << 40));
	EXPECT_TRUE(Counts.IsError());

	// Each byte claims that another follows. A uint32 ends after five at the latest, so the reader
	// has to give up instead of running on.
	const TArray<uint8> Endless = { 255, 255, 255, 255, 255, 255, 255 };
	FMemoryReader Packed(Endless);
	uint32 Value = 1;
	Packed.SerializeIntPacked(Value);
	EXPECT_TRUE(Packed.IsError());
	EXPECT_EQ(Value, 0u);
}

TEST(Archive, WriterFillsTheGapItSoughtAcross)
{
	TArray64<uint8> Bytes;
	FMemoryWriter64 Writer(Bytes);
	uint8 One = 1;
	// Position 3 lies beyond the end of the empty array. The write there must fill 0 to 2 with
	// zeros, and the later write at 0 must not cut off what follows.
	Writer.Seek(3);
	Writer << One;
	Writer.Seek(0);
	Writer << One;
	EXPECT_EQ(Bytes, (TArray64<uint8>{ 1, 0, 0, 1 }));
}

TEST(Archive, ProxiesShareErrorsAndTheEngineVersionWithWhatTheyWrap)
{
	const TArray<uint8> Bytes = { 1, 2 };
	FMemoryReader Inner(Bytes);
	// Set before the proxies are made, and asked for through two of them.
	Inner.ArIsSaveGame = true;
	FArchiveProxy Outer(Inner);
	FNameAsStringProxyArchive Outermost(Outer);
	EXPECT_TRUE(Outermost.IsLoading());
	EXPECT_TRUE(Outermost.IsSaveGame());

	// Set on the innermost archive after the wrapping, so a version copied when the proxies were
	// built would be out of date.
	Inner.SetUEVer(FPackageFileVersion(522, EUnrealEngineObjectUE5Version::INITIAL_VERSION));
	EXPECT_EQ(Outermost.UEVer().FileVersionUE5, 1000);
	{
		// A second proxy on the same archive comes and goes. Its end must not cut the link between
		// Outer and Outermost, which the checks below still need.
		FNameAsStringProxyArchive Passing(Outer);
	}
	Outermost.SetError();
	EXPECT_TRUE(Inner.IsError());
	EXPECT_TRUE(Outer.IsError());
}

TEST(Archive, TellsTheVersionOfEachKindOfData)
{
	const FGuid Unknown(9, 9, 9, 9);
	const TArray<uint8> Bytes;
	FMemoryReader Reader(Bytes);
	EXPECT_EQ(Reader.CustomVer(BridgeKind), 46) << "an archive without a value has the registered one";
	EXPECT_EQ(Reader.CustomVer(Unknown), INDEX_NONE);
	Reader.SetCustomVersion(BridgeKind, 30, TEXT("Bridges"));
	EXPECT_EQ(Reader.CustomVer(BridgeKind), 30);
	EXPECT_EQ(FArchiveProxy(Reader).CustomVer(BridgeKind), 30);

	// An empty set of versions is not the same as none: it says that the data knows no kind at
	// all, so the registered 46 no longer stands in.
	Reader.SetCustomVersions(FCustomVersionContainer());
	EXPECT_EQ(Reader.CustomVer(BridgeKind), INDEX_NONE) << "the data is older than the kind";

	FBufferArchive Writer;
	// Notes the registered version in the writer; only kinds noted this way are meant to travel
	// with the data.
	Writer.UsingCustomVersion(BridgeKind);
	FCustomVersionContainer Written = Writer.GetCustomVersions();
	Writer << Written;
	FMemoryReader Stored(Writer);
	FCustomVersionContainer Read;
	Stored << Read;
	ASSERT_TRUE(Read.GetVersion(BridgeKind));
	EXPECT_EQ(Read.GetVersion(BridgeKind)->Version, 46);
	EXPECT_EQ(Read.GetFriendlyName(BridgeKind), FName(TEXT("Bridges")));
}

TEST(CompressedArchive, KeepsEveryLengthAroundTheChunkSize)
{
	// Nothing, a single byte, exactly one chunk, one byte into a second chunk, and three chunks of
	// which the last is 7 bytes short.
	for (const int32 Length : { 0, 1, GSavingCompressionChunkSize, GSavingCompressionChunkSize + 1, 3 * GSavingCompressionChunkSize - 7 })
	{
		TArray<uint8> Plain = MakeBytes(Length);
		TArray<uint8> Compressed;
		{
			// The block ends the writer before Compressed is looked at, because the last, partly
			// filled chunk is written out only when it is flushed or destroyed.
			FArchiveSaveCompressedProxy Writer(Compressed, NAME_Zlib);
			Writer.Serialize(Plain.GetData(), Length);
			EXPECT_EQ(Writer.Tell(), Length);
		}
		EXPECT_EQ(Compressed.Num() == 0, Length == 0);
		// Half of the input repeats, so three quarters leave room for the noise. The 100 covers
		// the headers, which outweigh the data at length 1.
		EXPECT_LE(Compressed.Num(), Length * 3 / 4 + 100);

		FArchiveLoadCompressedProxy Reader(Compressed, NAME_Zlib);
		TArray<uint8> Read;
		Read.SetNumZeroed(Length);
		// Two reads make the reader stop and go on in the middle of the data. For length 1 the
		// first of them is empty.
		const int32 Half = Length / 2;
		Reader.Serialize(Read.GetData(), Half);
		Reader.Serialize(Read.GetData() + Half, Length - Half);
		EXPECT_FALSE(Reader.IsError());
		EXPECT_TRUE(Read == Plain) << Length;
		uint8 Beyond = 1;
		Reader << Beyond;
		EXPECT_TRUE(Reader.IsError());
	}
}

TEST(CompressedArchive, SurvivesAnyDamage)
{
	TArray<uint8> Plain = MakeBytes(5000);
	TArray<uint8> Compressed;
	{
		FArchiveSaveCompressedProxy Writer(Compressed, NAME_Zlib);
		Writer.Serialize(Plain.GetData(), Plain.Num());
	}
	// Thousands of expected errors would flood the log. The verbosity is global, so it is put back
	// at the end.
	UE_SET_LOG_VERBOSITY(LogSerialization, NoLogging);
	std::mt19937 Random(SeedOf(3));
	const int32 HeaderSize = 60;
	for (int32 Round = 0; Round < 3000; ++Round)
	{
		TArray<uint8> Damaged = Compressed;
		// Odd rounds hit one of the first 60 bytes, even rounds any byte.
		Damaged[int32(Random() % (Round % 2 ? HeaderSize : Damaged.Num()))] = uint8(Random());
		if (Round % 3 == 0)
		{
			// Every third round also cuts the data short, possibly to nothing.
			Damaged.SetNum(int32(Random() % Damaged.Num()));
		}
		FArchiveLoadCompressedProxy Reader(Damaged, NAME_Zlib);
		TArray<uint8> Read;
		Read.SetNumZeroed(Plain.Num());
		Reader.Serialize(Read.GetData(), Read.Num());
		// The new byte may equal the old one, so a correct result is fine too. What must not
		// happen is wrong data without an error.
		EXPECT_TRUE(Reader.IsError() || Read == Plain);
	}
	LogSerialization.ResetFromDefault();
}

TEST(BitArchive, WritesAnyMixtureAndReadsItBack)
{
	// Begins with room for 8 bits and may grow.
	FBitWriter Writer(8, true);
	std::mt19937 Random(SeedOf(5));
	struct FValue
	{
		uint32 Value;
		uint32 Max;
	};
	TArray<FValue> Values;
	for (int32 Index = 0; Index < 2000; ++Index)
	{
		// Every seventh limit is the largest there is; the others lie between 1 and 2^30, as the
		// shift runs from 0 to 30. Values stay below their limit, so a limit of 1 leaves only 0,
		// which takes no bits.
		const uint32 Max = Index % 7 == 0 ? 0xffffffff : 1 + uint32(Random()) % (1u << (Index % 31));
		Values.Add({ uint32(Random()) % Max, Max });
	}
	for (FValue& Entry : Values)
	{
		Writer.SerializeInt(Entry.Value, Entry.Max);
		Writer.WriteBit(Entry.Value & 1);
		uint8 Bytes[3] = { uint8(Entry.Value), 2, 3 };
		// 19 bits are two bytes and the lowest three bits of the third, enough for its value 3.
		// They also push what follows off the byte boundaries.
		Writer.SerializeBits(Bytes, 19);
		Writer.SerializeIntPacked(Entry.Value);
	}
	ASSERT_FALSE(Writer.IsError());

	FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
	for (const FValue& Entry : Values)
	{
		EXPECT_EQ(Reader.ReadInt(Entry.Max), Entry.Value);
		EXPECT_EQ(Reader.ReadBit(), Entry.Value & 1);
		// Preset to ones, so that a 3 in the last byte proves that its five unused bits were
		// cleared.
		uint8 Bytes[3] = { 0xff, 0xff, 0xff };
		Reader.SerializeBits(Bytes, 19);
		EXPECT_EQ(Bytes[0], uint8(Entry.Value));
		EXPECT_EQ(Bytes[2], 3);
		uint32 Packed = 0;
		Reader.SerializeIntPacked(Packed);
		EXPECT_EQ(Packed, Entry.Value);
	}
	EXPECT_TRUE(Reader.AtEnd());
	EXPECT_FALSE(Reader.IsError());
	EXPECT_EQ(Reader.ReadInt(100), 0u) << "beyond the end there are zeros";
	EXPECT_TRUE(Reader.IsOverflowed());
}

TEST(BitArchive, TakesBackPatchesAndAppends)
{
	// This writer has a fixed 40 bits: 1 and 8 are taken first, and another 64 cannot fit.
	FBitWriter Writer(40);
	Writer.WriteBit(1);
	// Remembers bit 1, where the placeholder begins, to fill in the number later.
	const FBitWriterMark Count(Writer);
	uint8 Placeholder = 0;
	Writer.SerializeBits(&Placeholder, 8);
	const FBitWriterMark Body(Writer);
	uint32 TooMuch[2] = { ~0u, ~0u };
	Writer.SetAllowOverflow(true);
	Writer.SerializeBits(TooMuch, 64);
	EXPECT_TRUE(Writer.IsOverflowed());
	EXPECT_EQ(Writer.GetNumBits(), 9) << "what does not fit leaves nothing behind";
	// Goes back to the mark at bit 9 and takes the overflow with it, so that the writer can be
	// used again.
	Body.Pop(Writer);
	EXPECT_FALSE(Writer.IsOverflowed());

	FBitWriter Part(3);
	Part.WriteBit(1);
	Part.WriteBit(0);
	Part.WriteBit(1);
	Writer.Append(Part);
	const uint8 Number = 0xa5;
	// Overwrites bits 1 to 8 in place, across a byte boundary; the three bits appended behind them
	// must stay.
	Count.Patch(Writer, &Number, 8);

	FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
	EXPECT_EQ(Reader.ReadBit(), 1);
	uint8 ReadNumber = 0;
	Reader << ReadNumber;
	EXPECT_EQ(ReadNumber, Number);
	FBitReader Rest;
	// Takes the last 3 of the 12 bits out of Reader. The lowest bit comes first, so 1, 0, 1 reads
	// as 5. Asking for one more bit then fails in both readers.
	Rest.SetData(Reader, 3);
	EXPECT_EQ(Rest.ReadInt(8), 5u);
	Rest.SetData(Reader, 1);
	EXPECT_TRUE(Rest.IsError());
	EXPECT_TRUE(Reader.IsError());
}
