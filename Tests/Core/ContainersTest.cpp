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
