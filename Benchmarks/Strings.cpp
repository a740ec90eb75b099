// Strings and names against what the standard library does in the same run.

#include "CoreMinimal.h"

#include <benchmark/benchmark.h>

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

namespace
{
	// Runs the same work on the engine's strings and on standard ones: appending, map look-up,
	// sorting and formatting. Finding a name in an array is set beside finding an integer, and
	// MakeName stands alone. Texts and StandardTexts are built at their first call and then
	// shared. The second is converted from the first, so both sides work on equal characters in
	// equal order.
	constexpr int32 NumTexts = 10000;

	// All texts share their first 37 characters, so a comparison has to pass these before it finds
	// a difference. The largest number, 9999 * 7919 = 79,182,081, still fits into an int32.
	FString MakeText(int32 Index) { return FString::Printf(TEXT("/Game/Buildables/Factory/Constructor_%d"), Index * 7919); }

	std::u16string ToStandard(const FString& Text) { return std::u16string(*Text, Text.Len()); }

	const TArray<FString>& Texts()
	{
		static const TArray<FString> List = []
		{
			TArray<FString> Result;
			for (int32 Index = 0; Index < NumTexts; ++Index)
			{
				Result.Add(MakeText(Index));
			}
			return Result;
		}();
		return List;
	}

	const std::vector<std::u16string>& StandardTexts()
	{
		static const std::vector<std::u16string> List = []
		{
			std::vector<std::u16string> Result;
			for (const FString& Text : Texts())
			{
				Result.push_back(ToStandard(Text));
			}
			return Result;
		}();
		return List;
	}
}

static void Append_FString(benchmark::State& State)
{
	for (auto _ : State)
	{
		// Starts empty in each iteration, so the growth of the buffer up to 5,000 characters is
		// part of the cost.
		FString Text;
		for (int32 Index = 0; Index < 1000; ++Index)
		{
			Text += TEXT("word ");
		}
		benchmark::DoNotOptimize(Text);
	}
}
BENCHMARK(Append_FString);

static void Append_Standard(benchmark::State& State)
{
	for (auto _ : State)
	{
		std::u16string Text;
		for (int32 Index = 0; Index < 1000; ++Index)
		{
			Text += u"word ";
		}
		benchmark::DoNotOptimize(Text);
	}
}
BENCHMARK(Append_Standard);

static void MapLookUp_FString(benchmark::State& State)
{
	TMap<FString, int32> Map;
	for (const FString& Text : Texts())
	{
		// The size before the insertion is the value, so the texts get 0, 1, 2 and so on. No two
		// texts are equal, so no entry is overwritten.
		Map.Add(Text, Map.Num());
	}
	for (auto _ : State)
	{
		int64 Sum = 0;
		for (const FString& Text : Texts())
		{
			// Each text was added above, so Find does not return null here.
			Sum += *Map.Find(Text);
		}
		benchmark::DoNotOptimize(Sum);
	}
	State.SetItemsProcessed(State.iterations() * NumTexts);
}
BENCHMARK(MapLookUp_FString);

static void MapLookUp_Standard(benchmark::State& State)
{
	std::unordered_map<std::u16string, int32> Map;
	for (const std::u16string& Text : StandardTexts())
	{
		Map.emplace(Text, static_cast<int32>(Map.size()));
	}
	for (auto _ : State)
	{
		int64 Sum = 0;
		for (const std::u16string& Text : StandardTexts())
		{
			Sum += Map.find(Text)->second;
		}
		benchmark::DoNotOptimize(Sum);
	}
	State.SetItemsProcessed(State.iterations() * NumTexts);
}
BENCHMARK(MapLookUp_Standard);

static void Sort_FString(benchmark::State& State)
{
	for (auto _ : State)
	{
		// Sorting works in place. A fresh copy is needed each time, or all iterations after the
		// first would sort a sorted list; the copy is timed as well.
		TArray<FString> List = Texts();
		List.Sort();
		benchmark::DoNotOptimize(List);
	}
}
BENCHMARK(Sort_FString);

static void Sort_Standard(benchmark::State& State)
{
	for (auto _ : State)
	{
		// Copied inside the timing, as in Sort_FString, to keep the two comparable.
		std::vector<std::u16string> List = StandardTexts();
		std::sort(List.begin(), List.end());
		benchmark::DoNotOptimize(List);
	}
}
BENCHMARK(Sort_Standard);

static void Format_Printf(benchmark::State& State)
{
	for (auto _ : State)
	{
		benchmark::DoNotOptimize(FString::Printf(TEXT("%s has %d items, %.2f%% full"), TEXT("Container"), 48, 66.67));
	}
}
BENCHMARK(Format_Printf);

static void Format_Standard(benchmark::State& State)
{
	for (auto _ : State)
	{
		char Buffer[128];
		// Returns the length without the terminator, here 35, well within the buffer. The text is
		// made of 8-bit characters.
		const int Length = std::snprintf(Buffer, sizeof(Buffer), "%s has %d items, %.2f%% full", "Container", 48, 66.67);
		benchmark::DoNotOptimize(std::string(Buffer, Length));
	}
}
BENCHMARK(Format_Standard);

/** Each name exists already: the usual case, with all threads reading. */
static void MakeName(benchmark::State& State)
{
	const TArray<FString>& List = Texts();
	for (auto _ : State)
	{
		uint32 Sum = 0;
		for (const FString& Text : List)
		{
			// Adding up the hashes uses each name, so the compiler cannot drop its construction.
			// The sum may wrap around, which is harmless for an unsigned type.
			Sum += GetTypeHash(FName(Text));
		}
		benchmark::DoNotOptimize(Sum);
	}
	State.SetItemsProcessed(State.iterations() * NumTexts);
}
BENCHMARK(MakeName)->Threads(1)->Threads(8)->UseRealTime();

static void CompareNames(benchmark::State& State)
{
	TArray<FName> Names;
	for (const FString& Text : Texts())
	{
		Names.Add(FName(Text));
	}
	// The last name is the worst case: the search has to pass all 10,000 entries, which is why
	// that many items are reported.
	const FName Wanted = Names.Last();
	for (auto _ : State)
	{
		benchmark::DoNotOptimize(Names.Find(Wanted));
	}
	State.SetItemsProcessed(State.iterations() * NumTexts);
}
BENCHMARK(CompareNames);

static void CompareIntegers_Standard(benchmark::State& State)
{
	std::vector<uint64> Numbers(NumTexts);
	// The other numbers are zero, so this search also runs to the very end.
	Numbers.back() = 1;
	for (auto _ : State)
	{
		benchmark::DoNotOptimize(std::find(Numbers.begin(), Numbers.end(), uint64(1)));
	}
	State.SetItemsProcessed(State.iterations() * NumTexts);
}
BENCHMARK(CompareIntegers_Standard);
