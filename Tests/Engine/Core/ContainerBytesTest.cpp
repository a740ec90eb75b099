/*
 * Sends containers through a memory writer and reader and checks what comes back. Whole values
 * must return unchanged and use up exactly the bytes written, while false element counts and
 * random bytes must end in an orderly way. The counts matter most, since a reader that believed
 * them would reserve memory for elements that the data cannot hold.
 */
#include "CoreMinimal.h"
#include "Containers/BitArray.h"
#include "Containers/StaticArray.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

#include <random>

namespace
{
	template<typename T> bool RoundTrip(T& Value, T& OutRead)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes);
		Writer << Value;
		FMemoryReader Reader(Bytes);
		Reader << OutRead;
		// Being at the end shows that reading took as many bytes as writing made.
		return !Reader.IsError() && Reader.AtEnd();
	}
}

TEST(ContainerBytes, ComeBackAsTheyWere)
{
	// The target already holds a 9, which reading must replace and not add to.
	TArray<int32> Numbers = { 1, 2, 3 }, NumbersRead = { 9 };
	EXPECT_TRUE(RoundTrip(Numbers, NumbersRead));
	EXPECT_EQ(Numbers, NumbersRead);

	TMap<FString, TArray<FString>> Map = { { TEXT("b"), { TEXT("1") } }, { TEXT("a"), {} } }, MapRead;
	EXPECT_TRUE(RoundTrip(Map, MapRead));
	EXPECT_TRUE(Map.OrderIndependentCompareEqual(MapRead));
	EXPECT_EQ(MapRead.begin()->Key, TEXT("b")); // in the same order

	TSet<int64> Set = { 5, 4, 3 }, SetRead;
	EXPECT_TRUE(RoundTrip(Set, SetRead));
	EXPECT_TRUE(LegacyCompareEqual(Set, SetRead));

	// 70 bits do not fill their last word.
	TBitArray<> Bits(true, 70), BitsRead;
	EXPECT_TRUE(RoundTrip(Bits, BitsRead));
	EXPECT_TRUE(Bits == BitsRead);

	TOptional<FString> Optional = FString(TEXT("x")), OptionalRead;
	EXPECT_TRUE(RoundTrip(Optional, OptionalRead));
	EXPECT_TRUE(Optional == OptionalRead);

	TStaticArray<uint16, 3> Static(7), StaticRead;
	EXPECT_TRUE(RoundTrip(Static, StaticRead));
	EXPECT_TRUE(Static == StaticRead);
}

TEST(ContainerBytes, FalseCountsAreErrorsAndTakeNoMemory)
{
	for (int32 Count : { -1, 9, 0x7fffffff, int32(0x80000000) })
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes);
		Writer << Count;
		// Eight bytes follow the count, too few for nine elements of at least a byte each.
		Bytes.AddZeroed(8);

		auto Refuses = [&Bytes](auto Value)
		{
			FMemoryReader Reader(Bytes);
			Reader << Value;
			return Reader.IsError();
		};
		EXPECT_TRUE(Refuses(TArray<int64>())) << Count;
		EXPECT_TRUE(Refuses(TArray<FString>())) << Count;
		EXPECT_TRUE(Refuses(TSet<int32>())) << Count;
		EXPECT_TRUE(Refuses(TMap<int32, FString>())) << Count;
		EXPECT_EQ(Refuses(TBitArray<>()), Count != 9) << Count; // nine bits do fit
	}
}

TEST(ContainerBytes, AnyBytesEndWell)
{
	std::mt19937 Random(SeedOf(1));
	for (int32 Round = 0; Round < 2000; ++Round)
	{
		TArray<uint8> Bytes;
		// Three of four bytes are 0 and the others below 8, so many counts are small enough to
		// pass and reading gets deep into the nested containers.
		for (uint32 Length = Random() % 60; Length > 0; --Length)
			Bytes.Add(uint8(Random() % 4 ? 0 : Random() % 8));
		FMemoryReader Reader(Bytes);
		TMap<FString, TArray<TSet<FString>>> Value;
		Reader << Value;
		// Each entry takes up bytes of its own, so there can be no more entries than bytes.
		EXPECT_LE(Value.Num(), Bytes.Num());
	}
}
