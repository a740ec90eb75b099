#pragma once

#include "Containers/Array.h"
#include "HAL/PlatformMisc.h"
#include "Math/Box.h"

/**
 * A binary tree of bounding boxes for numbered items. A node stores the boxes of both its children, so that a
 * step of a search reads only one cache line. Any number of threads may search while nobody changes the tree.
 */
class FBoundsTree
{
public:
	void Insert(int32 Item, const FBox& Box);
	void Remove(int32 Item);
	bool Contains(int32 Item) const { return Places.IsValidIndex(Item) && Places[Item].Node != INDEX_NONE; }
	/** Returns whether the box that is stored for the item contains this box. */
	bool Holds(int32 Item, const FBox& Box) const;
	SIZE_T GetAllocatedSize() const { return Nodes.GetAllocatedSize() + Places.GetAllocatedSize(); }
	int32 GetDepth() const;

	/** Calls Func(item) for each item whose box overlaps the given one. */
	template<typename FuncType> void Search(const FBox& Box, const FuncType& Func) const;

	/**
	 * Moves a box of the given half size along Delta. Calls Func(item, MaxTime) for the items on its way,
	 * roughly the nearest ones first. Func returns the share of the way up to which the search goes on.
	 */
	template<typename FuncType>
	void SearchAlong(const FVector& Start, const FVector& Delta, const FVector& HalfSize, double MaxTime, const FuncType& Func) const;

private:
	/** A box in single precision, which is rounded outwards. */
	struct FBounds
	{
		float Min[3];
		float Max[3];

		void Set(const FBox& Box);
		void Include(const FBounds& Other);
		float HalfArea() const
		{
			const float X = Max[0] - Min[0], Y = Max[1] - Min[1], Z = Max[2] - Min[2];
			return X * Y + Y * Z + Z * X;
		}
		static FBounds Union(const FBounds& A, const FBounds& B)
		{
			FBounds Result = A;
			Result.Include(B);
			return Result;
		}
		bool operator==(const FBounds& Other) const = default;
		bool Meets(const FBounds& Other) const
		{
			return Min[0] <= Other.Max[0] && Other.Min[0] <= Max[0] && Min[1] <= Other.Max[1] && Other.Min[1] <= Max[1] && Min[2] <= Other.Max[2]
				&& Other.Min[2] <= Max[2];
		}
	};

	static constexpr int32 Empty = MIN_int32; // a child that does not exist, which only the root can have

	/** A child is the index of a node (0 and above), an item (~item) or Empty. */
	struct alignas(64) FNode
	{
		FBounds Bounds[2];
		int32 Child[2];
		int32 Parent;
		int32 ParentSlot;
	};

	struct FPlace
	{
		int32 Node = INDEX_NONE;
		int32 Slot = 0;
	};

	struct FStep
	{
		int32 Node;
		double Time;
	};

	void SetChild(int32 Node, int32 Slot, int32 Child, const FBounds& Bounds);
	/** Corrects the boxes above a node whose own boxes have changed. */
	void RefitUp(int32 Node);
	/** Returns whether it has exchanged anything. */
	bool Rotate(int32 Node);
	int32 NewNode();

	TArray<FNode> Nodes;
	TArray<int32> FreeNodes;
	TArray<FPlace> Places; // by item
};

/** Fits the depth of most trees. A deeper one needs memory from the heap. */
template<typename T> class TSearchStack
{
public:
	void Push(const T& Value)
	{
		if (Count < Inline)
		{
			Values[Count] = Value;
		}
		else
		{
			More.Add(Value);
		}
		++Count;
	}
	T Pop()
	{
		--Count;
		return Count < Inline ? Values[Count] : More.Pop();
	}
	bool IsEmpty() const { return Count == 0; }

private:
	static constexpr int32 Inline = 96;
	T Values[Inline];
	int32 Count = 0;
	TArray<T> More;
};

template<typename FuncType> void FBoundsTree::Search(const FBox& Box, const FuncType& Func) const
{
	if (Nodes.Num() == 0)
	{
		return;
	}
	FBounds Query;
	Query.Set(Box);
	TSearchStack<int32> Stack;
	Stack.Push(0);
	while (!Stack.IsEmpty())
	{
		const FNode& Node = Nodes[Stack.Pop()];
		for (int32 Slot = 0; Slot < 2; ++Slot)
		{
			const int32 Child = Node.Child[Slot];
			if (Child != Empty && Node.Bounds[Slot].Meets(Query))
			{
				if (Child >= 0)
				{
					Stack.Push(Child);
				}
				else
				{
					Func(~Child);
				}
			}
		}
	}
}

template<typename FuncType>
void FBoundsTree::SearchAlong(const FVector& Start, const FVector& Delta, const FVector& HalfSize, double MaxTime, const FuncType& Func) const
{
	if (Nodes.Num() == 0)
	{
		return;
	}
	// A component that is 0 is replaced by a very small one, so that only the position decides.
	const FVector Inverse(1.0 / (std::fabs(Delta.X) > 1.e-290 ? Delta.X : 1.e-290), 1.0 / (std::fabs(Delta.Y) > 1.e-290 ? Delta.Y : 1.e-290),
		1.0 / (std::fabs(Delta.Z) > 1.e-290 ? Delta.Z : 1.e-290));
	const auto Enter = [&](const FBounds& Bounds, double& OutTime)
	{
		double Low = 0, High = MaxTime;
		for (int32 Axis = 0; Axis < 3; ++Axis)
		{
			const double A = (Bounds.Min[Axis] - HalfSize[Axis] - Start[Axis]) * Inverse[Axis];
			const double B = (Bounds.Max[Axis] + HalfSize[Axis] - Start[Axis]) * Inverse[Axis];
			Low = FMath::Max(Low, FMath::Min(A, B));
			High = FMath::Min(High, FMath::Max(A, B));
		}
		OutTime = Low;
		return Low <= High;
	};

	TSearchStack<FStep> Stack;
	Stack.Push({ 0, 0 });
	while (!Stack.IsEmpty())
	{
		const FStep Step = Stack.Pop();
		if (Step.Time > MaxTime)
		{
			continue;
		}
		if (Step.Node < 0)
		{
			MaxTime = Func(~Step.Node, MaxTime);
			continue;
		}
		const FNode& Node = Nodes[Step.Node];
		for (const int32 Child : Node.Child) // a search through a large tree mostly waits for memory, so the children are fetched early
		{
			if (Child >= 0)
			{
				FPlatformMisc::Prefetch(&Nodes[Child]);
			}
		}
		double Times[2];
		bool bMeets[2];
		for (int32 Slot = 0; Slot < 2; ++Slot)
		{
			bMeets[Slot] = Node.Child[Slot] != Empty && Enter(Node.Bounds[Slot], Times[Slot]);
		}
		const int32 Far = bMeets[0] && bMeets[1] && Times[0] > Times[1] ? 0 : 1;
		for (const int32 Slot : { Far, 1 - Far }) // the nearer child is pushed last, so it is searched first
		{
			if (bMeets[Slot])
			{
				Stack.Push({ Node.Child[Slot], Times[Slot] });
			}
		}
	}
}
