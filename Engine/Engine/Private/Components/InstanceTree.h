#pragma once

#include "CoreMinimal.h"

class UStaticMesh;

/** Finds the instances of a mesh near a place without looking at all of them. It holds their bounds in world space, in a tree of boxes. */
class FInstanceTree
{
public:
	FInstanceTree(const UStaticMesh& InMesh, const TArray<FTransform>& Instances, const FTransform& ComponentTransform);

	const UStaticMesh* GetMesh() const { return Mesh; }

	/** Adds the indices of the instances whose bounding spheres touch the sphere, in ascending order. */
	void FindInSphere(const FVector& Center, double Radius, TArray<int32>& OutInstances) const;

	/** Follows the removal of an instance whose index the last one takes. */
	void RemoveAtSwap(int32 Instance);

private:
	struct FEntry
	{
		FVector Center;
		double Radius;
		int32 Instance; // INDEX_NONE once it is removed
	};

	/** A node holds the entries from First to Last. Its first child follows it in the list; a leaf has no second one. */
	struct FNode
	{
		FBox Box = FBox(ForceInit);
		int32 First = 0;
		int32 Last = 0;
		int32 SecondChild = INDEX_NONE;
	};

	void Build(int32 First, int32 Last);

	const UStaticMesh* Mesh; // only compared
	TArray<FEntry> Entries;
	TArray<int32> EntryOfInstance;
	TArray<FNode> Nodes;
};
