/*
 * Builds and searches a tree of boxes over the bounding spheres of instances. The constructor
 * collects the spheres in world space, Build reorders them so that each node covers a continuous
 * range, and EntryOfInstance then records where each instance ended up. Removals change only the
 * entries, never the boxes.
 */
#include "InstanceTree.h"

#include "Engine/StaticMesh.h"
#include <algorithm>

FInstanceTree::FInstanceTree(const UStaticMesh& InMesh, const TArray<FTransform>& Instances, const FTransform& ComponentTransform)
	: Mesh(&InMesh)
{
	const FBoxSphereBounds MeshBounds = InMesh.GetBounds();
	Entries.Reserve(Instances.Num());
	for (int32 Index = 0; Index < Instances.Num(); ++Index)
	{
		const FBoxSphereBounds Bounds = MeshBounds.TransformBy(Instances[Index] * ComponentTransform);
		Entries.Add({ Bounds.Origin, Bounds.SphereRadius, Index });
	}
	if (!Entries.IsEmpty())
	{
		Build(0, Entries.Num());
	}
	EntryOfInstance.SetNumUninitialized(Entries.Num());
	for (int32 Index = 0; Index < Entries.Num(); ++Index)
	{
		EntryOfInstance[Entries[Index].Instance] = Index;
	}
}

void FInstanceTree::Build(int32 First, int32 Last)
{
	constexpr int32 MaxInLeaf = 8;
	// Nodes is accessed by index throughout, because the recursive calls add nodes and may move
	// the array.
	const int32 Node = Nodes.AddDefaulted();
	Nodes[Node].First = First;
	Nodes[Node].Last = Last;
	FBox Centers(ForceInit);
	for (int32 Index = First; Index < Last; ++Index)
	{
		const FVector Radius(Entries[Index].Radius);
		Centers += Entries[Index].Center;
		Nodes[Node].Box += FBox(Entries[Index].Center - Radius, Entries[Index].Center + Radius);
	}
	if (Last - First <= MaxInLeaf)
	{
		return;
	}

	const FVector Size = Centers.GetSize();
	const int32 Axis = Size.X >= Size.Y && Size.X >= Size.Z ? 0 : (Size.Y >= Size.Z ? 1 : 2);
	// Halving by count ends the recursion even if all centers are equal. Nine entries split into
	// four and five.
	const int32 Middle = (First + Last) / 2;
	FEntry* const Data = Entries.GetData();
	std::nth_element(Data + First, Data + Middle, Data + Last, [Axis](const FEntry& A, const FEntry& B) { return A.Center[Axis] < B.Center[Axis]; });
	Build(First, Middle);
	Nodes[Node].SecondChild = Nodes.Num();
	Build(Middle, Last);
}

void FInstanceTree::FindInSphere(const FVector& Center, double Radius, TArray<int32>& OutInstances) const
{
	TArray<int32, TInlineAllocator<64>> Open;
	if (!Nodes.IsEmpty())
	{
		Open.Add(0);
	}
	while (!Open.IsEmpty())
	{
		const int32 Index = Open.Pop(EAllowShrinking::No);
		const FNode& Node = Nodes[Index];
		if (Node.Box.ComputeSquaredDistanceToPoint(Center) > FMath::Square(Radius))
		{
			continue;
		}
		if (Node.SecondChild != INDEX_NONE)
		{
			// The first child directly follows its parent, since Build adds it next.
			Open.Add(Node.SecondChild);
			Open.Add(Index + 1);
			continue;
		}
		for (int32 Entry = Node.First; Entry < Node.Last; ++Entry)
		{
			const FEntry& Each = Entries[Entry];
			// With a radius of 100, an instance of radius 50 is found up to 150 away.
			if (Each.Instance != INDEX_NONE && (Each.Center - Center).SizeSquared() <= FMath::Square(Radius + Each.Radius))
			{
				OutInstances.Add(Each.Instance);
			}
		}
	}
	OutInstances.Sort();
}

void FInstanceTree::RemoveAtSwap(int32 Instance)
{
	Entries[EntryOfInstance[Instance]].Instance = INDEX_NONE;
	const int32 LastEntry = EntryOfInstance.Pop(EAllowShrinking::No);
	// Of five instances, removing 1 makes the entry of 4 belong to 1. Removing 4 itself leaves
	// nothing to reassign.
	if (Instance < EntryOfInstance.Num())
	{
		EntryOfInstance[Instance] = LastEntry;
		Entries[LastEntry].Instance = Instance;
	}
}
