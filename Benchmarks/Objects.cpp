/*
 * Times the creation, garbage collection, marking and lookup of engine objects. Creation and
 * marking have a counterpart that does the same with plain structs, on the same number of nodes,
 * so the two times can be set side by side. For marking, one template links both kinds of nodes
 * into the same graph, which is then traversed again and again. The lookup fetches objects by name
 * from a single crowded outer.
 */
#include "ObjectTypes.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <random>
#include <vector>

#include "UObject/StrongObjectPtr.h"
#include "UObject/UObjectHash.h"

// Each case beside what plain C++ needs for the same work.

namespace
{
	constexpr int32 NumObjects = 1000000;

	struct FPlainNode
	{
		virtual ~FPlainNode() = default;
		FPlainNode* References[5] = {};
		bool bMarked = false;
	};

	/** Links every node to its successor, so that all are reached, and to four others anywhere. */
	template<typename NodeType> void LinkAtRandom(const std::vector<NodeType*>& Nodes)
	{
		// The fixed seed and the same order of draws give both node types an identical graph in
		// every run.
		std::mt19937 Random(1);
		for (size_t Index = 0; Index < Nodes.size(); ++Index)
		{
			// The links form a ring, in which the last node points back to node 0. A random link
			// may repeat another or point to its own node.
			Nodes[Index]->References[0] = Nodes[(Index + 1) % Nodes.size()];
			for (int32 Reference = 1; Reference < 5; ++Reference)
			{
				Nodes[Index]->References[Reference] = Nodes[Random() % Nodes.size()];
			}
		}
	}
}

static void CreateAndCollect_Objects(benchmark::State& State)
{
	for (auto _ : State)
	{
		UObject* Outer = NewObject<UBenchmarkNode>();
		for (int32 Index = 0; Index < NumObjects; ++Index)
		{
			NewObject<UBenchmarkNode>(Outer);
		}
		// Nothing refers to the outer, and no flags are given that would keep objects, so it goes
		// together with its million children. The next iteration starts without them.
		CollectGarbage(RF_NoFlags);
	}
}
BENCHMARK(CreateAndCollect_Objects)->Unit(benchmark::kMillisecond);

static void CreateAndCollect_Plain(benchmark::State& State)
{
	for (auto _ : State)
	{
		std::vector<std::unique_ptr<FPlainNode>> Nodes;
		for (int32 Index = 0; Index < NumObjects; ++Index)
		{
			Nodes.push_back(std::make_unique<FPlainNode>());
		}
		benchmark::DoNotOptimize(Nodes.data());
	}
}
BENCHMARK(CreateAndCollect_Plain)->Unit(benchmark::kMillisecond);

static void Mark_Objects(benchmark::State& State)
{
	std::vector<UBenchmarkNode*> Nodes;
	TStrongObjectPtr<UBenchmarkNode> Root(NewObject<UBenchmarkNode>());
	for (int32 Index = 0; Index < NumObjects; ++Index)
	{
		Nodes.push_back(NewObject<UBenchmarkNode>());
	}
	LinkAtRandom(Nodes);
	// The collector does not see the raw pointers in the vector. This one link keeps the whole
	// ring alive; without it the first collection would destroy the nodes and leave nothing to
	// mark.
	Root->References[0] = Nodes[0];
	for (auto _ : State)
	{
		CollectGarbage(RF_NoFlags);
	}
	// Frees the million nodes, so that they do not burden the collections of later benchmarks.
	Root.Reset();
	CollectGarbage(RF_NoFlags);
}
BENCHMARK(Mark_Objects)->Unit(benchmark::kMillisecond);

static void Mark_Plain(benchmark::State& State)
{
	std::vector<std::unique_ptr<FPlainNode>> Owner;
	std::vector<FPlainNode*> Nodes;
	for (int32 Index = 0; Index < NumObjects; ++Index)
	{
		Owner.push_back(std::make_unique<FPlainNode>());
		Nodes.push_back(Owner.back().get());
	}
	LinkAtRandom(Nodes);
	bool bMark = true;
	for (auto _ : State)
	{
		// An explicit stack replaces recursion, which could go as deep as there are nodes.
		std::vector<FPlainNode*> Open{ Nodes[0] };
		Nodes[0]->bMarked = bMark;
		while (!Open.empty())
		{
			FPlainNode* Node = Open.back();
			Open.pop_back();
			for (FPlainNode* Reference : Node->References)
			{
				// A node is marked when it is pushed, not when it is popped, so it enters the
				// stack at most once per pass.
				if (Reference->bMarked != bMark)
				{
					Reference->bMarked = bMark;
					Open.push_back(Reference);
				}
			}
		}
		// The meaning of the mark flips, which saves clearing it: the first pass sets true, the
		// second false. This works only because every pass reaches every node through the ring.
		bMark = !bMark;
	}
}
BENCHMARK(Mark_Plain)->Unit(benchmark::kMillisecond);

static void FindByName(benchmark::State& State)
{
	UObject* Outer = NewObject<UBenchmarkNode>();
	std::vector<FName> Names;
	for (int32 Index = 0; Index < 100000; ++Index)
	{
		Names.push_back(NewObject<UBenchmarkNode>(Outer)->GetFName());
	}
	size_t Next = 0;
	for (auto _ : State)
	{
		benchmark::DoNotOptimize(StaticFindObjectFast(nullptr, Outer, Names[Next]));
		// 7,919 shares no factor with 100,000, so every name has its turn before one repeats,
		// while successive lookups lie far apart.
		Next = (Next + 7919) % Names.size();
	}
}
BENCHMARK(FindByName);
