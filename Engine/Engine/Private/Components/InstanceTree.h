#pragma once

#include "CoreMinimal.h"

class UStaticMesh;

/** Finds the instances of a mesh near a location without visiting all of them. Holds their bounds in world space, in a tree of boxes. */
class FInstanceTree
{
public:
	FInstanceTree(const UStaticMesh& InMesh, const TArray<FTransform>& Instances, const FTransform& ComponentTransform);

	const UStaticMesh* GetMesh() const { return Mesh; }

	/** Adds the indices of the instances whose bounding spheres touch the sphere, in ascending order. */
	void FindInSphere(const FVector& Center, double Radius, TArray<int32>& OutInstances) const;

	/** Removes an instance. The last instance takes over its index. */
	void RemoveAtSwap(int32 Instance);

private:
	struct FEntry
	{
		FVector Center;
		double Radius;
		int32 Instance; // INDEX_NONE if the instance was removed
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

	const UStaticMesh* Mesh; // for comparisons only; the mesh may have been destroyed
	TArray<FEntry> Entries;
	TArray<int32> EntryOfInstance;
	TArray<FNode> Nodes;
};
