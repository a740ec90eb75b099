#pragma once

#include "Containers/Array.h"
#include "Math/BoxSphereBounds.h"
#include "Math/GenericOctreePublic.h"

/** A box, given by its centre and half its size. */
class FBoxCenterAndExtent
{
public:
	FVector4 Center;
	FVector4 Extent;

	FBoxCenterAndExtent() = default;
	FBoxCenterAndExtent(const FVector& InCenter, const FVector& InExtent)
		: Center(InCenter, 0)
		, Extent(InExtent, 0)
	{}
	explicit FBoxCenterAndExtent(const FBox& Box)
		: FBoxCenterAndExtent(Box.GetCenter(), Box.GetExtent())
	{}
	FBoxCenterAndExtent(const FBoxSphereBounds& Bounds)
		: FBoxCenterAndExtent(Bounds.Origin, Bounds.BoxExtent)
	{}
	FBox GetBox() const { return FBox(FVector(Center) - FVector(Extent), FVector(Center) + FVector(Extent)); }
	friend bool Intersect(const FBoxCenterAndExtent& A, const FBoxCenterAndExtent& B)
	{
		return std::fabs(A.Center.X - B.Center.X) <= A.Extent.X + B.Extent.X && std::fabs(A.Center.Y - B.Center.Y) <= A.Extent.Y + B.Extent.Y
			&& std::fabs(A.Center.Z - B.Center.Z) <= A.Extent.Z + B.Extent.Z;
	}
};

/**
 * Sorts elements with bounding boxes into an octree. Neighbouring cells overlap a little, so there is always a cell that holds an element completely.
 *
 * The class OctreeSemantics defines MaxElementsPerLeaf, MinInclusiveElementsPerNode, MaxNodeDepth, ElementAllocator, GetBoundingBox(Element),
 * AreElementsEqual(A, B) and SetElementId([Octree,] Element, Id).
 */
template<typename ElementType, typename OctreeSemantics> class TOctree2
{
public:
	using ElementArrayType = TArray<ElementType, typename OctreeSemantics::ElementAllocator>;

	TOctree2()
		: TOctree2(FVector::ZeroVector, 0)
	{}
	TOctree2(const FVector& InOrigin, double InExtent)
		: Root{ InOrigin, InExtent }
	{
		Nodes.AddDefaulted();
		Elements.AddDefaulted();
	}

	void AddElement(const ElementType& Element)
	{
		const FBoxCenterAndExtent Bounds(OctreeSemantics::GetBoundingBox(Element));
		AddToNode(0, Root, 0, Element, Bounds);
	}

	void RemoveElement(FOctreeElementId2 ElementId)
	{
		ElementArrayType& Here = Elements[ElementId.NodeIndex];
		Here.RemoveAtSwap(ElementId.ElementIndex);
		if (ElementId.ElementIndex < Here.Num())
		{
			TellId(Here[ElementId.ElementIndex], ElementId);
		}

		// Find the highest cell with too few elements. It takes over those of its children.
		int32 Collapse = -1;
		for (int32 Node = (int32)ElementId.NodeIndex; Node != INDEX_NONE; Node = Nodes[Node].Parent)
		{
			if (--Nodes[Node].NumInclusive < OctreeSemantics::MinInclusiveElementsPerNode && Nodes[Node].FirstChild != 0)
			{
				Collapse = Node;
			}
		}
		if (Collapse != -1)
		{
			CollapseInto((uint32)Collapse, (uint32)Collapse);
			for (int32 Index = 0; Index < Elements[Collapse].Num(); ++Index)
			{
				TellId(Elements[Collapse][Index], FOctreeElementId2((uint32)Collapse, Index));
			}
		}
	}

	void Destroy()
	{
		Nodes.Empty();
		Elements.Empty();
		FreeBlocks.Empty();
		Nodes.AddDefaulted();
		Elements.AddDefaulted();
	}

	ElementType& GetElementById(FOctreeElementId2 ElementId) { return Elements[ElementId.NodeIndex][ElementId.ElementIndex]; }
	const ElementType& GetElementById(FOctreeElementId2 ElementId) const { return Elements[ElementId.NodeIndex][ElementId.ElementIndex]; }
	bool IsValidElementId(FOctreeElementId2 ElementId) const
	{
		return ElementId.IsValidId() && ElementId.NodeIndex < (uint32)Nodes.Num() && Elements[ElementId.NodeIndex].IsValidIndex(ElementId.ElementIndex);
	}
	int32 GetNumElements() const { return Nodes[0].NumInclusive; }

	/** Calls Func(Element) for each element whose box overlaps the given one. Visits the cells in the same order each time. */
	template<typename FuncType> void FindElementsWithBoundsTest(const FBoxCenterAndExtent& Box, const FuncType& Func) const
	{
		Visit(0, Root, Box,
			[&Func](const ElementType& Element)
			{
				Func(Element);
				return true;
			});
	}

private:
	static constexpr double LoosenessDenominator = 16;

	struct FNode
	{
		int32 Parent = INDEX_NONE;
		uint32 FirstChild = 0; // the index of the first of eight children, or 0 for a leaf
		int32 NumInclusive = 0; // the number of elements in this cell and all cells below it
	};

	struct FCell
	{
		FVector Center;
		double Extent;

		/** Returns half the size of the cell with the border by which it overlaps its neighbours. */
		double LooseExtent() const { return Extent * (1.0 + 1.0 / LoosenessDenominator); }
		FCell Child(int32 Index) const
		{
			const double Half = Extent * 0.5;
			return { Center + FVector(Index & 1 ? Half : -Half, Index & 2 ? Half : -Half, Index & 4 ? Half : -Half), Half };
		}
		/** Returns the child that holds the whole box, or INDEX_NONE if there is none. */
		int32 ChildFor(const FBoxCenterAndExtent& Box) const
		{
			const int32 Index = (Box.Center.X > Center.X ? 1 : 0) | (Box.Center.Y > Center.Y ? 2 : 0) | (Box.Center.Z > Center.Z ? 4 : 0);
			const FCell Cell = Child(Index);
			const double Size = Cell.LooseExtent();
			const bool bInside = std::fabs(Box.Center.X - Cell.Center.X) + Box.Extent.X <= Size
				&& std::fabs(Box.Center.Y - Cell.Center.Y) + Box.Extent.Y <= Size && std::fabs(Box.Center.Z - Cell.Center.Z) + Box.Extent.Z <= Size;
			return bInside ? Index : INDEX_NONE;
		}
		FBoxCenterAndExtent Bounds() const { return FBoxCenterAndExtent(Center, FVector(LooseExtent())); }
	};

	void TellId(const ElementType& Element, FOctreeElementId2 Id)
	{
		if constexpr (requires { OctreeSemantics::SetElementId(*this, Element, Id); })
		{
			OctreeSemantics::SetElementId(*this, Element, Id);
		}
		else
		{
			OctreeSemantics::SetElementId(Element, Id);
		}
	}

	void AddToNode(uint32 Node, FCell Cell, int32 Depth, const ElementType& Element, const FBoxCenterAndExtent& Bounds)
	{
		for (;; ++Depth)
		{
			++Nodes[Node].NumInclusive;
			if (Nodes[Node].FirstChild == 0)
			{
				if (Elements[Node].Num() < OctreeSemantics::MaxElementsPerLeaf || Depth >= OctreeSemantics::MaxNodeDepth)
				{
					break;
				}
				Split(Node, Cell, Depth);
			}
			const int32 Child = Cell.ChildFor(Bounds);
			if (Child == INDEX_NONE)
			{
				break;
			}
			Node = Nodes[Node].FirstChild + (uint32)Child;
			Cell = Cell.Child(Child);
		}
		const int32 Index = Elements[Node].Add(Element);
		TellId(Element, FOctreeElementId2(Node, Index));
	}

	void Split(uint32 Node, const FCell& Cell, int32 Depth)
	{
		uint32 First;
		if (FreeBlocks.Num() > 0)
		{
			First = FreeBlocks.Pop();
		}
		else
		{
			First = (uint32)Nodes.Num();
			Nodes.AddDefaulted(8);
			Elements.AddDefaulted(8);
		}
		for (uint32 I = 0; I < 8; ++I)
		{
			Nodes[First + I] = FNode{ (int32)Node, 0, 0 };
		}
		Nodes[Node].FirstChild = First;

		ElementArrayType Old = MoveTemp(Elements[Node]);
		Elements[Node].Reset();
		for (const ElementType& Element : Old)
		{
			const FBoxCenterAndExtent Bounds(OctreeSemantics::GetBoundingBox(Element));
			const int32 Child = Cell.ChildFor(Bounds);
			if (Child == INDEX_NONE)
			{
				const int32 Index = Elements[Node].Add(Element);
				TellId(Element, FOctreeElementId2(Node, Index));
			}
			else
			{
				AddToNode(First + (uint32)Child, Cell.Child(Child), Depth + 1, Element, Bounds);
			}
		}
	}

	void CollapseInto(uint32 Node, uint32 Target)
	{
		const uint32 First = Nodes[Node].FirstChild;
		if (Node != Target)
		{
			for (ElementType& Element : Elements[Node])
			{
				Elements[Target].Add(MoveTemp(Element));
			}
			Elements[Node].Empty();
		}
		if (First != 0)
		{
			for (uint32 I = 0; I < 8; ++I)
			{
				CollapseInto(First + I, Target);
			}
			FreeBlocks.Add(First);
			Nodes[Node].FirstChild = 0;
		}
	}

	template<typename FuncType> bool Visit(uint32 Node, const FCell& Cell, const FBoxCenterAndExtent& Box, const FuncType& Func) const
	{
		for (const ElementType& Element : Elements[Node])
		{
			if (Intersect(FBoxCenterAndExtent(OctreeSemantics::GetBoundingBox(Element)), Box) && !Func(Element))
			{
				return false;
			}
		}
		if (const uint32 First = Nodes[Node].FirstChild)
		{
			for (int32 I = 0; I < 8; ++I)
			{
				if (Nodes[First + (uint32)I].NumInclusive > 0)
				{
					const FCell Child = Cell.Child(I);
					if (Intersect(Child.Bounds(), Box) && !Visit(First + (uint32)I, Child, Box, Func))
					{
						return false;
					}
				}
			}
		}
		return true;
	}

	FCell Root;
	TArray<FNode> Nodes;
	TArray<ElementArrayType> Elements; // the elements of each node, by the node's index
	TArray<uint32> FreeBlocks; // the indices of the first nodes of unused groups of eight
};
