/*
 * Checks containers, functions, shared pointers and delegates in everyday use, then reaches into a
 * map through its untyped form. The second test writes through one view and reads through the
 * other, so it holds only while TMap and FScriptMap agree on memory layout and hashing.
 */
#include "Containers/Map.h"
#include "Delegates/Delegate.h"
#include "Templates/Function.h"

#include <gtest/gtest.h>

TEST(Containers, Smoke)
{
	TArray<int32> Array = { 3, 1, 2 };
	Array.Sort();
	EXPECT_EQ(Array, (TArray<int32>{ 1, 2, 3 }));
	TMap<int32, TArray<int32>> Map;
	Map.FindOrAdd(4).Add(5);
	Map.Add(1, Array);
	for (auto& [Key, Value] : Map) Value.Add(Key);
	EXPECT_EQ(Map[4].Last(), 4);
	TSet<int32> Set(Array);
	EXPECT_TRUE(Set.Contains(3));
	// Map[1] is a copy, so the key appended to it left Array at three elements, and 1 + 3 gives 4.
	TFunction<int32(int32)> Function = [&](int32 A) { return A + Array.Num(); };
	EXPECT_EQ(Function(1), 4);
	TSharedPtr<int32> Shared = MakeShared<int32>(4);
	TWeakPtr<int32> Weak = Shared;
	EXPECT_EQ(*Weak.Pin(), 4);
	Shared.Reset();
	EXPECT_FALSE(Weak.IsValid());
	FSimpleMulticastDelegate Delegate;
	int32 Calls = 0;
	Delegate.AddLambda([&] { ++Calls; });
	Delegate.Broadcast();
	EXPECT_EQ(Calls, 1);
}

TEST(Containers, ErasedMemory)
{
	TMap<int32, int64> Map;
	FScriptMap& Script = reinterpret_cast<FScriptMap&>(Map);
	// The arguments are size and alignment of the int32 key, then of the int64 value.
	constexpr FScriptMapLayout Layout = FScriptMap::GetScriptLayout(4, 4, 8, 8);
	for (int32 Key = 0; Key < 100; ++Key) Map.Add(Key, Key * 2);
	Map.Remove(50);
	EXPECT_EQ(Script.Num(), 99);
	// Keys 0 to 99 went into an empty map in order, so key 50 had index 50, and its removal leaves
	// a hole there.
	EXPECT_FALSE(Script.IsValidIndex(50));
	auto Hash = [](const void* Key) { return GetTypeHash(*static_cast<const int32*>(Key)); };
	auto Equal = [](const void* A, const void* B) { return *static_cast<const int32*>(A) == *static_cast<const int32*>(B); };
	int32 Key = 70;
	EXPECT_EQ(*reinterpret_cast<int64*>(Script.FindValue(&Key, Layout, Hash, Equal)), 140);
	const int32 New = Script.AddUninitialized(Layout);
	*static_cast<int32*>(Script.GetData(New, Layout)) = 1000;
	*reinterpret_cast<int64*>(static_cast<uint8*>(Script.GetData(New, Layout)) + Layout.ValueOffset) = 7;
	// AddUninitialized does not link the new pair into the hash, so key 1000 can be found only
	// after this.
	Script.Rehash(Layout, Hash);
	EXPECT_EQ(Map[1000], 7);
	EXPECT_EQ(Map[99], 198);
}
