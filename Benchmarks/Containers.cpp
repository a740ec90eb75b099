/*
 * Times arrays, sorts, hash maps and stored functions of the engine next to their standard
 * counterparts, in pairs that do the same steps on the same 100,000 keys. What stands above the
 * loop over State is preparation and is not timed; what stands inside it is, including the
 * building and freeing of local containers. Each result goes to DoNotOptimize, as the compiler
 * could otherwise drop the work. A change to one half of a pair has to be made in the other too,
 * or the two figures no longer compare.
 */
#include "CoreMinimal.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <functional>
#include <random>
#include <unordered_map>
#include <vector>

// Each case beside what the standard library needs for the same work.

namespace
{
	constexpr int32 NumElements = 100000;

	// The keys are drawn once, on the first call, and then shared by reference. The fixed seed
	// yields the same keys in each run, so figures from different runs can be compared.
	const std::vector<uint64>& RandomKeys()
	{
		static const std::vector<uint64> Keys = []
		{
			std::mt19937_64 Random(1);
			std::vector<uint64> Result(NumElements);
			for (uint64& Key : Result)
				Key = Random();
			return Result;
		}();
		return Keys;
	}

	// Three plain fields, 24 bytes on a 64-bit platform, so that growing an array has to move more
	// than a bare key.
	struct FItem
	{
		uint64 Key;
		double Amount;
		void* Owner;
	};
}

static void ArrayAdd_TArray(benchmark::State& State)
{
	for (auto _ : State)
	{
		// Nothing is reserved, here or in the vector's case, so the repeated growth is part of the
		// figure.
		TArray<FItem> Array;
		for (uint64 Key : RandomKeys())
			Array.Add({ Key, 1.0, nullptr });
		benchmark::DoNotOptimize(Array.GetData());
	}
}
static void ArrayAdd_Vector(benchmark::State& State)
{
	for (auto _ : State)
	{
		std::vector<FItem> Array;
		for (uint64 Key : RandomKeys())
			Array.push_back({ Key, 1.0, nullptr });
		benchmark::DoNotOptimize(Array.data());
	}
}
BENCHMARK(ArrayAdd_TArray);
BENCHMARK(ArrayAdd_Vector);

static void ArrayRead_TArray(benchmark::State& State)
{
	// Copied before the timing starts, so only the reads count. The loop goes by index rather than
	// by iterator because the index operator is what is being compared.
	const TArray<uint64> Array(RandomKeys().data(), NumElements);
	for (auto _ : State)
	{
		uint64 Sum = 0;
		for (int32 Index = 0; Index < Array.Num(); ++Index)
			Sum += Array[Index]; // with its range check
		benchmark::DoNotOptimize(Sum);
	}
}
static void ArrayRead_Vector(benchmark::State& State)
{
	const std::vector<uint64>& Array = RandomKeys();
	for (auto _ : State)
	{
		uint64 Sum = 0;
		for (std::size_t Index = 0; Index < Array.size(); ++Index)
			Sum += Array[Index];
		benchmark::DoNotOptimize(Sum);
	}
}
BENCHMARK(ArrayRead_TArray);
BENCHMARK(ArrayRead_Vector);

static void Sort_TArray(benchmark::State& State)
{
	for (auto _ : State)
	{
		// Each iteration needs a fresh unsorted copy, as sorting the same array again would
		// measure sorted input. Both halves of the pair pay for the copy.
		TArray<uint64> Array(RandomKeys().data(), NumElements);
		Array.Sort();
		benchmark::DoNotOptimize(Array.GetData());
	}
}
static void Sort_Vector(benchmark::State& State)
{
	for (auto _ : State)
	{
		std::vector<uint64> Array = RandomKeys();
		std::sort(Array.begin(), Array.end());
		benchmark::DoNotOptimize(Array.data());
	}
}
// Equal integers cannot be told apart, so the outcome is the same as that of Sort_TArray; only the
// cost of the stable algorithm differs.
static void StableSort_TArray(benchmark::State& State)
{
	for (auto _ : State)
	{
		TArray<uint64> Array(RandomKeys().data(), NumElements);
		Array.StableSort();
		benchmark::DoNotOptimize(Array.GetData());
	}
}
static void StableSort_Vector(benchmark::State& State)
{
	for (auto _ : State)
	{
		std::vector<uint64> Array = RandomKeys();
		std::stable_sort(Array.begin(), Array.end());
		benchmark::DoNotOptimize(Array.data());
	}
}
BENCHMARK(Sort_TArray)->Unit(benchmark::kMicrosecond);
BENCHMARK(Sort_Vector)->Unit(benchmark::kMicrosecond);
BENCHMARK(StableSort_TArray)->Unit(benchmark::kMicrosecond);
BENCHMARK(StableSort_Vector)->Unit(benchmark::kMicrosecond);

static void MapAdd_TMap(benchmark::State& State)
{
	for (auto _ : State)
	{
		// Starts empty and without a reserve, so rehashing on the way to 100,000 entries is timed
		// as well.
		TMap<uint64, int32> Map;
		for (uint64 Key : RandomKeys())
			Map.Add(Key, 1);
		benchmark::DoNotOptimize(Map.Num());
	}
}
static void MapAdd_UnorderedMap(benchmark::State& State)
{
	for (auto _ : State)
	{
		std::unordered_map<uint64, int32> Map;
		for (uint64 Key : RandomKeys())
			Map[Key] = 1;
		benchmark::DoNotOptimize(Map.size());
	}
}
BENCHMARK(MapAdd_TMap)->Unit(benchmark::kMicrosecond);
BENCHMARK(MapAdd_UnorderedMap)->Unit(benchmark::kMicrosecond);

static void MapFind_TMap(benchmark::State& State)
{
	TMap<uint64, int32> Map;
	for (uint64 Key : RandomKeys())
		Map.Add(Key, 1);
	for (auto _ : State)
	{
		int32 Sum = 0;
		// One hit and one miss for each key. Find may be dereferenced unchecked because every key
		// was added above, while Key + 1 is almost certainly absent among random 64-bit numbers,
		// so the sum comes to about 100,000.
		for (uint64 Key : RandomKeys())
			Sum += *Map.Find(Key) + Map.Contains(Key + 1);
		benchmark::DoNotOptimize(Sum);
	}
}
static void MapFind_UnorderedMap(benchmark::State& State)
{
	std::unordered_map<uint64, int32> Map;
	for (uint64 Key : RandomKeys())
		Map[Key] = 1;
	for (auto _ : State)
	{
		int32 Sum = 0;
		// As in the TMap case, find cannot return end() here, since the map was filled from the
		// same keys.
		for (uint64 Key : RandomKeys())
			Sum += Map.find(Key)->second + Map.contains(Key + 1);
		benchmark::DoNotOptimize(Sum);
	}
}
BENCHMARK(MapFind_TMap)->Unit(benchmark::kMicrosecond);
BENCHMARK(MapFind_UnorderedMap)->Unit(benchmark::kMicrosecond);

// Adds up the values alone, so the order in which a map hands out its entries does not affect the
// sum.
static void MapWalk_TMap(benchmark::State& State)
{
	TMap<uint64, int32> Map;
	for (uint64 Key : RandomKeys())
		Map.Add(Key, 1);
	for (auto _ : State)
	{
		uint64 Sum = 0;
		for (const auto& [Key, Value] : Map)
			Sum += Value;
		benchmark::DoNotOptimize(Sum);
	}
}
static void MapWalk_UnorderedMap(benchmark::State& State)
{
	std::unordered_map<uint64, int32> Map;
	for (uint64 Key : RandomKeys())
		Map[Key] = 1;
	for (auto _ : State)
	{
		uint64 Sum = 0;
		for (const auto& [Key, Value] : Map)
			Sum += Value;
		benchmark::DoNotOptimize(Sum);
	}
}
BENCHMARK(MapWalk_TMap)->Unit(benchmark::kMicrosecond);
BENCHMARK(MapWalk_UnorderedMap)->Unit(benchmark::kMicrosecond);

// Removal empties the map, so it has to be filled again in each iteration, and the figure contains
// that filling. Read it beside MapAdd_TMap to judge the removal itself.
static void MapRemove_TMap(benchmark::State& State)
{
	for (auto _ : State)
	{
		TMap<uint64, int32> Map;
		for (uint64 Key : RandomKeys())
			Map.Add(Key, 1);
		for (uint64 Key : RandomKeys())
			Map.Remove(Key);
		benchmark::DoNotOptimize(Map.Num());
	}
}
static void MapRemove_UnorderedMap(benchmark::State& State)
{
	for (auto _ : State)
	{
		std::unordered_map<uint64, int32> Map;
		for (uint64 Key : RandomKeys())
			Map[Key] = 1;
		// Keys go in the order in which they were added, the same as in the TMap case.
		for (uint64 Key : RandomKeys())
			Map.erase(Key);
		benchmark::DoNotOptimize(Map.size());
	}
}
BENCHMARK(MapRemove_TMap)->Unit(benchmark::kMicrosecond);
BENCHMARK(MapRemove_UnorderedMap)->Unit(benchmark::kMicrosecond);

static void Call_TFunction(benchmark::State& State)
{
	int32 Sum = 0;
	// The lambda holds a reference to Sum, which therefore has to be declared first and outlive
	// the function object.
	const TFunction<void(int32)> Function = [&Sum](int32 Value) { Sum += Value; };
	for (auto _ : State)
		Function(1);
	benchmark::DoNotOptimize(Sum);
}
static void Call_StdFunction(benchmark::State& State)
{
	int32 Sum = 0;
	const std::function<void(int32)> Function = [&Sum](int32 Value) { Sum += Value; };
	for (auto _ : State)
		Function(1);
	benchmark::DoNotOptimize(Sum);
}
// One broadcast runs ten handlers and raises Sum by 10, so divide the time by ten before setting
// it beside a single call. It has no standard counterpart.
static void Call_MulticastOfTen(benchmark::State& State)
{
	int32 Sum = 0;
	TMulticastDelegate<void(int32)> Delegate;
	for (int32 Index = 0; Index < 10; ++Index)
		Delegate.AddLambda([&Sum](int32 Value) { Sum += Value; });
	for (auto _ : State)
		Delegate.Broadcast(1);
	benchmark::DoNotOptimize(Sum);
}
BENCHMARK(Call_TFunction);
BENCHMARK(Call_StdFunction);
BENCHMARK(Call_MulticastOfTen);
