#include "BoundsTree.h"

void FBoundsTree::FBounds::Set(const FBox& Box)
{
	constexpr double Limit = 1.e18; // the area of a larger box would not be finite, and that of all nodes above it neither
	constexpr double Margin = 1.e-3; // A search that ends at the distance of the nearest hit must still reach the boxes of equal hits.
	for (int32 Axis = 0; Axis < 3; ++Axis)
	{
		Min[Axis] = std::nextafter((float)FMath::Clamp(Box.Min[Axis] - Margin, -Limit, Limit), -std::numeric_limits<float>::infinity());
		Max[Axis] = std::nextafter((float)FMath::Clamp(Box.Max[Axis] + Margin, -Limit, Limit), std::numeric_limits<float>::infinity());
	}
}

void FBoundsTree::FBounds::Include(const FBounds& Other)
{
	for (int32 Axis = 0; Axis < 3; ++Axis)
	{
		Min[Axis] = FMath::Min(Min[Axis], Other.Min[Axis]);
		Max[Axis] = FMath::Max(Max[Axis], Other.Max[Axis]);
	}
}

bool FBoundsTree::Holds(int32 Item, const FBox& Box) const
{
	const FPlace Place = Places[Item];
	const FBounds& Bounds = Nodes[Place.Node].Bounds[Place.Slot];
	for (int32 Axis = 0; Axis < 3; ++Axis)
	{
		if (Box.Min[Axis] < Bounds.Min[Axis] || Box.Max[Axis] > Bounds.Max[Axis])
		{
			return false;
		}
	}
	return true;
}

int32 FBoundsTree::NewNode() { return FreeNodes.Num() > 0 ? FreeNodes.Pop() : Nodes.AddDefaulted(); }

void FBoundsTree::SetChild(int32 Node, int32 Slot, int32 Child, const FBounds& Bounds)
{
	Nodes[Node].Child[Slot] = Child;
	Nodes[Node].Bounds[Slot] = Bounds;
	if (Child >= 0)
	{
		Nodes[Child].Parent = Node;
		Nodes[Child].ParentSlot = Slot;
	}
	else if (Child != Empty)
	{
		Places[~Child] = { Node, Slot };
	}
}

void FBoundsTree::Insert(int32 Item, const FBox& Box)
{
	if (Item >= Places.Num())
	{
		Places.SetNum(FMath::Max(Item + 1, Places.Num() + Places.Num() / 2));
	}
	FBounds New;
	New.Set(Box);
	if (Nodes.Num() == 0)
	{
		const int32 Root = NewNode();
		Nodes[Root].Parent = INDEX_NONE;
		Nodes[Root].ParentSlot = 0;
		Nodes[Root].Child[0] = Nodes[Root].Child[1] = Empty;
	}

	// The search goes down to where the boxes grow least. It ends when a new pair of items would make them grow less than any child does.
	int32 Node = 0, Slot = 0;
	for (;;)
	{
		const FNode& Here = Nodes[Node];
		if (Here.Child[0] == Empty || Here.Child[1] == Empty)
		{
			SetChild(Node, Here.Child[0] == Empty ? 0 : 1, ~Item, New);
			return;
		}
		float Growth[2];
		for (int32 I = 0; I < 2; ++I)
		{
			Growth[I] = FBounds::Union(Here.Bounds[I], New).HalfArea() - (Here.Child[I] >= 0 ? Here.Bounds[I].HalfArea() : 0.f);
		}
		Slot = Growth[1] < Growth[0] ? 1 : 0;
		if (Here.Child[Slot] < 0)
		{
			break;
		}
		// If the new item forms a pair with this child, the new node gets the box around both.
		const FNode& Below = Nodes[Here.Child[Slot]];
		float BestBelow = MAX_flt;
		for (int32 I = 0; I < 2; ++I)
		{
			BestBelow = FMath::Min(BestBelow, FBounds::Union(Below.Bounds[I], New).HalfArea() - (Below.Child[I] >= 0 ? Below.Bounds[I].HalfArea() : 0.f));
		}
		if (FBounds::Union(Here.Bounds[Slot], New).HalfArea() < Growth[Slot] + BestBelow)
		{
			break;
		}
		Node = Here.Child[Slot];
	}

	const int32 Pair = NewNode(); // may move the nodes in memory
	const int32 Sibling = Nodes[Node].Child[Slot];
	const FBounds SiblingBounds = Nodes[Node].Bounds[Slot];
	SetChild(Pair, 0, Sibling, SiblingBounds);
	SetChild(Pair, 1, ~Item, New);
	SetChild(Node, Slot, Pair, FBounds::Union(SiblingBounds, New));
	RefitUp(Node);
}

void FBoundsTree::Remove(int32 Item)
{
	const FPlace Place = Places[Item];
	Places[Item] = FPlace();
	const int32 Node = Place.Node;
	if (Node == 0)
	{
		// The root always exists, so it takes over the children of its only child.
		const int32 Other = Nodes[0].Child[1 - Place.Slot];
		if (Other >= 0)
		{
			const FNode Below = Nodes[Other];
			SetChild(0, 0, Below.Child[0], Below.Bounds[0]);
			SetChild(0, 1, Below.Child[1], Below.Bounds[1]);
			FreeNodes.Add(Other);
		}
		else
		{
			Nodes[0].Child[Place.Slot] = Empty;
		}
		return;
	}
	const int32 Parent = Nodes[Node].Parent, ParentSlot = Nodes[Node].ParentSlot;
	SetChild(Parent, ParentSlot, Nodes[Node].Child[1 - Place.Slot], Nodes[Node].Bounds[1 - Place.Slot]);
	FreeNodes.Add(Node);
	RefitUp(Parent);
}

void FBoundsTree::RefitUp(int32 Node)
{
	bool bHasChanged = true;
	for (;;)
	{
		bHasChanged |= Rotate(Node);
		const FNode& Here = Nodes[Node];
		if (Here.Parent == INDEX_NONE)
		{
			return;
		}
		FBounds& Stored = Nodes[Here.Parent].Bounds[Here.ParentSlot];
		const FBounds Present = FBounds::Union(Here.Bounds[0], Here.Bounds[1]);
		const bool bIsSame = Stored == Present;
		if (bIsSame && !bHasChanged)
		{
			return; // A rotation looks at children and grandchildren, and none of those has changed for any node above.
		}
		bHasChanged = !bIsSame;
		Stored = Present;
		Node = Here.Parent;
	}
}

/**
 * Exchanges a child with a grandchild on the other side if that makes the boxes smaller. This keeps the tree efficient,
 * whatever the order in which items are added.
 */
bool FBoundsTree::Rotate(int32 Node)
{
	const FNode& Here = Nodes[Node];
	float BestGain = 0;
	int32 BestSlot = INDEX_NONE, BestGrandchild = 0;
	for (int32 Slot = 0; Slot < 2; ++Slot)
	{
		const int32 Other = Here.Child[1 - Slot];
		if (Other < 0 || Here.Child[Slot] == Empty)
		{
			continue;
		}
		const FNode& Below = Nodes[Other];
		const float Area = Here.Bounds[1 - Slot].HalfArea();
		for (int32 I = 0; I < 2; ++I)
		{
			const float Gain = Area - FBounds::Union(Here.Bounds[Slot], Below.Bounds[1 - I]).HalfArea();
			if (Gain > BestGain)
			{
				BestGain = Gain;
				BestSlot = Slot;
				BestGrandchild = I;
			}
		}
	}
	if (BestSlot == INDEX_NONE)
	{
		return false;
	}
	const int32 Other = Here.Child[1 - BestSlot];
	const int32 Down = Here.Child[BestSlot], Up = Nodes[Other].Child[BestGrandchild];
	const FBounds DownBounds = Here.Bounds[BestSlot], UpBounds = Nodes[Other].Bounds[BestGrandchild];
	SetChild(Node, BestSlot, Up, UpBounds);
	SetChild(Other, BestGrandchild, Down, DownBounds);
	Nodes[Node].Bounds[1 - BestSlot] = FBounds::Union(Nodes[Other].Bounds[0], Nodes[Other].Bounds[1]);
	return true;
}

int32 FBoundsTree::GetDepth() const
{
	int32 Deepest = 0;
	TArray<FStep> Stack; // the field Time holds the depth of the node
	if (Nodes.Num() > 0)
	{
		Stack.Add({ 0, 1 });
	}
	while (Stack.Num() > 0)
	{
		const FStep Step = Stack.Pop();
		Deepest = FMath::Max(Deepest, (int32)Step.Time);
		for (const int32 Child : Nodes[Step.Node].Child)
		{
			if (Child >= 0)
			{
				Stack.Add({ Child, Step.Time + 1 });
			}
		}
	}
	return Deepest;
}
