/*
 * Checks an A* search against an exhaustive calculation on random graphs, then checks what it
 * reports when there is no path. One struct serves the search as graph and as filter and keeps the
 * last path. Paths leave out the start node.
 */
#include "GraphAStar.h"
#include "Math/RandomStream.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

namespace
{
	/** Numbered nodes on a line, as graph and as filter. A step costs at least the difference of the numbers. */
	struct FNumberGraph
	{
		using FNodeRef = int32;

		bool IsValidRef(int32 Node) const { return Neighbours.IsValidIndex(Node); }
		int32 GetNeighbourCount(int32 Node) const { return Neighbours[Node].Num(); }
		int32 GetNeighbour(int32 Node, int32 Index) const { return Neighbours[Node][Index]; }

		float GetHeuristicScale() const { return 1.f; }
		float GetHeuristicCost(int32 Node, int32 Goal) const { return static_cast<float>(FMath::Abs(Goal - Node)); }
		// The remainder adds 0 to 39, so the heuristic never exceeds the true cost, which A* needs
		// to find the cheapest path. From 2 to 5 the cost is 3 + 79 % 40 = 42. Such whole numbers
		// add up exactly in floats, so the test can compare sums with ==.
		float GetTraversalCost(int32 From, int32 To) const { return GetHeuristicCost(From, To) + static_cast<float>((From * 7 + To * 13) % 40); }
		bool IsTraversalAllowed(int32 From, int32 To) const { return true; }
		bool WantsPartialSolution() const { return bPartial; }

		EGraphAStarResult Search(int32 Start, int32 Goal) { return FGraphAStar<FNumberGraph>(*this).FindPath(Start, Goal, *this, Path); }

		TArray<TArray<int32>> Neighbours;
		bool bPartial = false;
		TArray<int32> Path;
	};

	/** Returns the cost from node 0 to each node, found by trying every step again and again. */
	TArray<float> RelaxAllSteps(const FNumberGraph& Graph)
	{
		TArray<float> Costs;
		Costs.Init(UE_BIG_NUMBER, Graph.Neighbours.Num());
		Costs[0] = 0.f;
		// Costs.Num() turns visit each node once. A cheapest path has fewer steps than there are
		// nodes, so that many rounds settle all costs.
		for (int32 Turn = 0; Turn < Costs.Num() * Costs.Num(); ++Turn)
		{
			const int32 From = Turn % Costs.Num();
			for (const int32 To : Graph.Neighbours[From])
			{
				if (Graph.IsValidRef(To))
				{
					// A step added to UE_BIG_NUMBER is lost in rounding, so unreachable nodes keep
					// that mark.
					Costs[To] = FMath::Min(Costs[To], Costs[From] + Graph.GetTraversalCost(From, To));
				}
			}
		}
		return Costs;
	}
}

TEST(GraphSearch, FindsTheCheapestPathInRandomGraphs)
{
	constexpr int32 NumNodes = 40;
	FRandomStream Random(SeedOf(8));
	for (int32 Round = 0; Round < 50; ++Round)
	{
		FNumberGraph Graph;
		for (int32 Node = 0; Node < NumNodes; ++Node)
		{
			// The third neighbour can be 40 to 49, which is no valid node.
			Graph.Neighbours.Add({ Random.RandHelper(NumNodes), Random.RandHelper(NumNodes), Random.RandHelper(NumNodes + 10) });
		}
		const TArray<float> Cheapest = RelaxAllSteps(Graph);
		for (int32 Goal = 0; Goal < NumNodes; ++Goal)
		{
			const bool bReachable = Cheapest[Goal] < UE_BIG_NUMBER;
			ASSERT_EQ(Graph.Search(0, Goal), bReachable ? SearchSuccess : GoalUnreachable);
			float Cost = 0.f;
			int32 At = 0;
			for (const int32 Next : Graph.Path)
			{
				ASSERT_TRUE(Graph.Neighbours[At].Contains(Next));
				Cost += Graph.GetTraversalCost(std::exchange(At, Next), Next);
			}
			// An unreachable goal must give an empty path, which leaves the walk at node 0 with
			// cost 0.
			ASSERT_EQ(std::pair(At, Cost), bReachable ? std::pair(Goal, Cheapest[Goal]) : std::pair(0, 0.f));
		}
	}
}

TEST(GraphSearch, TellsWhyThereIsNoPath)
{
	FNumberGraph Chain;
	// The last node is FatalPathLength steps from node 0.
	for (int32 Node = 0; Node < FGraphAStarDefaultPolicy::FatalPathLength + 1; ++Node)
	{
		Chain.Neighbours.Add({ Node + 1 });
	}
	EXPECT_EQ(Chain.Search(0, INDEX_NONE), SearchFail);
	EXPECT_EQ(Chain.Search(0, Chain.Neighbours.Num() - 1), InfiniteLoop);
	EXPECT_TRUE(Chain.Path.IsEmpty());

	// Cuts the chain behind node 2, the closest to 5 that a partial path can reach.
	Chain.Neighbours[2].Reset();
	Chain.bPartial = true;
	EXPECT_EQ(Chain.Search(0, 5), GoalUnreachable);
	EXPECT_EQ(Chain.Path, (TArray<int32>{ 1, 2 }));
}
