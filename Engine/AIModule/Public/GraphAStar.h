#pragma once

#include "Algo/Reverse.h"
#include "CoreMinimal.h"

enum EGraphAStarResult
{
	SearchFail, // The start or the goal is not a node of the graph.
	SearchSuccess,
	GoalUnreachable,
	InfiniteLoop, // The path is so long that the graph must be broken.
};

struct FGraphAStarDefaultPolicy
{
	/** The number of nodes that a search has room for at first. */
	static constexpr int32 NodePoolSize = 64;
	/** A path with this many nodes is given up as an infinite loop. */
	static constexpr int32 FatalPathLength = 10000;
};

/**
 * Finds the cheapest path through any graph.
 *
 * The graph has a type FNodeRef, with == and GetTypeHash, and the functions IsValidRef(Node), GetNeighbourCount(Node) and GetNeighbour(Node, Index).
 * The filter has GetHeuristicScale(), GetHeuristicCost(Node, Goal), GetTraversalCost(From, To), IsTraversalAllowed(From, To) and WantsPartialSolution().
 *
 * Each node is expanded once, so the path is the cheapest as long as no step lowers the heuristic by more than the step costs.
 * The same graph always gives the same path.
 */
template<typename TGraph, typename Policy = FGraphAStarDefaultPolicy> class FGraphAStar
{
public:
	using FGraphNodeRef = typename TGraph::FNodeRef;

	/** The graph must outlive the search. */
	explicit FGraphAStar(const TGraph& InGraph)
		: Graph(InGraph)
	{
		Nodes.Reserve(Policy::NodePoolSize);
	}

	/**
	 * Fills OutPath with the nodes after the start, up to and including the goal; it is empty if both are the same. If the goal cannot be reached,
	 * OutPath is empty too, unless the filter wants a partial solution: then it leads to the node with the lowest heuristic cost.
	 */
	template<typename TQueryFilter>
	EGraphAStarResult FindPath(const FGraphNodeRef& Start, const FGraphNodeRef& Goal, const TQueryFilter& Filter, TArray<FGraphNodeRef>& OutPath)
	{
		OutPath.Reset();
		if (!Graph.IsValidRef(Start) || !Graph.IsValidRef(Goal))
		{
			return SearchFail;
		}

		Nodes.Reset();
		NodeIndices.Reset();
		OpenList.Reset();
		int32 Nearest = FindOrAddNode(Start, Goal, Filter);
		Open(Nearest, INDEX_NONE, 0.0);

		while (!OpenList.IsEmpty())
		{
			const int32 Current = OpenList.HeapTop().NodeIndex;
			OpenList.HeapPopDiscard(EAllowShrinking::No);
			if (Nodes[Current].bClosed)
			{
				continue; // A cheaper way to this node was found after this entry was made.
			}
			if (Nodes[Current].Ref == Goal)
			{
				return TracePath(Current, OutPath) ? SearchSuccess : InfiniteLoop;
			}
			Nearest = Nodes[Current].Heuristic < Nodes[Nearest].Heuristic ? Current : Nearest;
			Expand(Current, Goal, Filter);
		}
		return Filter.WantsPartialSolution() && !TracePath(Nearest, OutPath) ? InfiniteLoop : GoalUnreachable;
	}

private:
	struct FSearchNode
	{
		FGraphNodeRef Ref;
		double Heuristic = 0.0;
		double CostFromStart = TNumericLimits<double>::Max();
		int32 Parent = INDEX_NONE;
		bool bClosed = false;
	};

	struct FOpenEntry
	{
		double TotalCost;
		int32 NodeIndex;

		bool operator<(const FOpenEntry& Other) const { return TotalCost != Other.TotalCost ? TotalCost < Other.TotalCost : NodeIndex < Other.NodeIndex; }
	};

	template<typename TQueryFilter> int32 FindOrAddNode(const FGraphNodeRef& Ref, const FGraphNodeRef& Goal, const TQueryFilter& Filter)
	{
		if (const int32* Known = NodeIndices.Find(Ref))
		{
			return *Known;
		}
		const double Heuristic = Ref == Goal ? 0.0 : Filter.GetHeuristicCost(Ref, Goal) * Filter.GetHeuristicScale();
		return NodeIndices.Add(Ref, Nodes.Add(FSearchNode{ Ref, Heuristic }));
	}

	void Open(int32 Index, int32 Parent, double CostFromStart)
	{
		Nodes[Index].Parent = Parent;
		Nodes[Index].CostFromStart = CostFromStart;
		OpenList.HeapPush(FOpenEntry{ CostFromStart + Nodes[Index].Heuristic, Index });
	}

	/** Closes a node, and opens each neighbour to which it is the cheapest way so far. */
	template<typename TQueryFilter> void Expand(int32 Index, const FGraphNodeRef& Goal, const TQueryFilter& Filter)
	{
		Nodes[Index].bClosed = true;
		const FGraphNodeRef From = Nodes[Index].Ref; // A copy, because Nodes grows below.
		const int32 NumNeighbours = Graph.GetNeighbourCount(From);
		for (int32 NeighbourIndex = 0; NeighbourIndex < NumNeighbours; ++NeighbourIndex)
		{
			const FGraphNodeRef To = Graph.GetNeighbour(From, NeighbourIndex);
			if (!Graph.IsValidRef(To) || !Filter.IsTraversalAllowed(From, To))
			{
				continue;
			}
			const int32 Next = FindOrAddNode(To, Goal, Filter);
			const double Cost = Nodes[Index].CostFromStart + Filter.GetTraversalCost(From, To);
			if (!Nodes[Next].bClosed && Cost < Nodes[Next].CostFromStart)
			{
				Open(Next, Index, Cost);
			}
		}
	}

	/** Writes the path to a node. Returns false, and leaves OutPath empty, if it is fatally long. */
	bool TracePath(int32 Last, TArray<FGraphNodeRef>& OutPath) const
	{
		for (int32 Index = Last; Nodes[Index].Parent != INDEX_NONE; Index = Nodes[Index].Parent)
		{
			OutPath.Add(Nodes[Index].Ref);
			if (OutPath.Num() >= Policy::FatalPathLength)
			{
				OutPath.Reset();
				return false;
			}
		}
		Algo::Reverse(OutPath);
		return true;
	}

	const TGraph& Graph;
	TArray<FSearchNode> Nodes;
	TMap<FGraphNodeRef, int32> NodeIndices;
	TArray<FOpenEntry> OpenList; // A heap with the lowest total cost on top.
};
