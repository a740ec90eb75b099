/*
 * Times the saving and loading of 100,000 machine objects, once through a function with a fixed
 * field order and once through each object's own Serialize. The write benchmarks hand a lambda to
 * WriteAll, which repeats it into one byte array. The read benchmarks first fill an array with the
 * writer of the same template argument and then load it back into the same shared machines, which
 * already hold those values. Writer and reader must agree on how names are stored and visit the
 * machines in the same order, because the stream is read strictly front to back.
 */
#include "SavedTypes.h"

#include <benchmark/benchmark.h>

#include <vector>

#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"
#include "UObject/StrongObjectPtr.h"
#include "UObject/UnrealType.h"

// Saved data of many machines: by their description, with names as numbers or as text, beside a function written by hand.

namespace
{
	constexpr int32 NumObjects = 100000;

	// Builds the machines on the first call and returns the same vector from then on, so all
	// benchmarks share them. The strong pointers keep the objects from being garbage collected
	// between benchmarks.
	const std::vector<TStrongObjectPtr<UBenchmarkMachineState>>& GetMachines()
	{
		static const std::vector<TStrongObjectPtr<UBenchmarkMachineState>> Machines = []
		{
			std::vector<TStrongObjectPtr<UBenchmarkMachineState>> Result;
			for (int32 Index = 0; Index < NumObjects; ++Index)
			{
				UBenchmarkMachineState* const Machine = NewObject<UBenchmarkMachineState>();
				Machine->Progress = Index * 0.5f;
				Machine->bIsOn = Index % 3 == 0;
				Machine->Recipe = Index + 1;
				Machine->BuildTime = Index + 0.25;
				Machine->Location = FVector(Index, 1, 2);
				Machine->Connection = Machine->GetClass();
				// Two stacks per machine, the second with a varying amount: machine 7 holds 5 and
				// 7.
				Machine->Inventory = { { Machine->GetClass(), 5 }, { Machine->GetClass(), Index } };
				Result.emplace_back(Machine);
			}
			return Result;
		}();
		return Machines;
	}

	// Serves both directions, since the archive decides whether << writes or reads. The order of
	// the fields is the whole format, so a change here applies to saving and loading alike.
	void SerializeByHand(FArchive& Ar, UBenchmarkMachineState& Machine)
	{
		Ar << Machine.Progress << Machine.bIsOn << Machine.Recipe << Machine.BuildTime << Machine.Location << Machine.Connection;
		int32 Num = Machine.Inventory.Num();
		Ar << Num;
		if (Ar.IsLoading())
		{
			// When loading, the array must have its final size before the loop, which fills the
			// stacks in place.
			Machine.Inventory.SetNum(Num);
		}
		for (FBenchmarkStack& Stack : Machine.Inventory)
		{
			Ar << Stack.Item << Stack.Amount;
		}
	}

	/** Objects as they are in memory, so that only the properties are measured; names as numbers or as text. */
	template<bool bNamesAsText> struct TWriter : public FObjectWriter
	{
		explicit TWriter(TArray<uint8>& Bytes)
			: FObjectWriter(Bytes)
		{
			ArIsSaveGame = true;
		}

		using FObjectWriter::operator<<;
		// The qualified call skips the object archive's own handling of names and takes that of
		// its memory base, which stores text. Other types, such as object references, still go
		// through FObjectWriter.
		FArchive& operator<<(FName& Name) override { return bNamesAsText ? FMemoryWriter::operator<<(Name) : FObjectWriter::operator<<(Name); }
		// Has to change together with the operator above, so that the reported form is the one
		// written.
		ENameBytes GetNameBytes() const override { return bNamesAsText ? ENameBytes::Text : ENameBytes::Memory; }
	};
	template<bool bNamesAsText> struct TReader : public FObjectReader
	{
		explicit TReader(const TArray<uint8>& Bytes)
			: FObjectReader(Bytes)
		{
			ArIsSaveGame = true;
		}

		using FObjectReader::operator<<;
		FArchive& operator<<(FName& Name) override { return bNamesAsText ? FMemoryReader::operator<<(Name) : FObjectReader::operator<<(Name); }
		ENameBytes GetNameBytes() const override { return bNamesAsText ? ENameBytes::Text : ENameBytes::Memory; }
	};

	template<class TFunction> void WriteAll(benchmark::State& State, TFunction Write)
	{
		GetMachines();
		TArray<uint8> Bytes;
		Write(Bytes); // a saver keeps its memory, so growing it is not measured
		for (auto _ : State)
		{
			// Reset drops the contents but keeps the allocation, unlike Empty.
			Bytes.Reset();
			Write(Bytes);
		}
		// Average size of one machine: 5,000,000 bytes in total would show as 50.
		State.counters["bytes"] = double(Bytes.Num()) / NumObjects;
	}
}

static void Write_ByHand(benchmark::State& State)
{
	WriteAll(State,
		[](TArray<uint8>& Bytes)
		{
			TWriter<false> Writer(Bytes);
			for (const auto& Machine : GetMachines())
			{
				SerializeByHand(Writer, *Machine);
			}
		});
}
BENCHMARK(Write_ByHand)->Unit(benchmark::kMillisecond);

template<bool bNamesAsText> static void Write_Tagged(benchmark::State& State)
{
	WriteAll(State,
		[](TArray<uint8>& Bytes)
		{
			TWriter<bNamesAsText> Writer(Bytes);
			for (const auto& Machine : GetMachines())
			{
				Machine->Serialize(Writer);
			}
		});
}
BENCHMARK(Write_Tagged<false>)->Unit(benchmark::kMillisecond);
BENCHMARK(Write_Tagged<true>)->Unit(benchmark::kMillisecond);

static void Read_ByHand(benchmark::State& State)
{
	TArray<uint8> Bytes;
	TWriter<false> Writer(Bytes);
	for (const auto& Machine : GetMachines())
	{
		SerializeByHand(Writer, *Machine);
	}
	for (auto _ : State)
	{
		// A new reader for each pass starts again at the first byte.
		TReader<false> Reader(Bytes);
		for (const auto& Machine : GetMachines())
		{
			SerializeByHand(Reader, *Machine);
		}
	}
}
BENCHMARK(Read_ByHand)->Unit(benchmark::kMillisecond);

template<bool bNamesAsText> static void Read_Tagged(benchmark::State& State)
{
	TArray<uint8> Bytes;
	TWriter<bNamesAsText> Writer(Bytes);
	for (const auto& Machine : GetMachines())
	{
		Machine->Serialize(Writer);
	}
	for (auto _ : State)
	{
		TReader<bNamesAsText> Reader(Bytes);
		for (const auto& Machine : GetMachines())
		{
			Machine->Serialize(Reader);
		}
		// An archive notes a failed read in a flag instead of throwing, so one look after the
		// whole pass is enough.
		if (Reader.IsError())
		{
			State.SkipWithError("the data does not read");
		}
	}
}
BENCHMARK(Read_Tagged<false>)->Unit(benchmark::kMillisecond);
BENCHMARK(Read_Tagged<true>)->Unit(benchmark::kMillisecond);
