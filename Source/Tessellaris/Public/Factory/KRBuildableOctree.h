#pragma once

#include "CoreMinimal.h"
#include "Math/GenericOctree.h"

class AKRBuildable;

/** Finds buildables by their bounds. */
class TESSELLARIS_API FKRBuildableOctree
{
public:
	FKRBuildableOctree();

	void Add( AKRBuildable* buildable, const FBox& bounds );
	/** Removes the buildable, if it is in the tree. */
	void Remove( AKRBuildable* buildable );
	/** Appends the buildables whose bounds overlap the box. */
	void FindOverlapping( const FBoxCenterAndExtent& box, TArray<AKRBuildable*>& out_buildables ) const;

private:
	struct FElement
	{
		AKRBuildable* Buildable;
		FBoxCenterAndExtent Bounds;
		FKRBuildableOctree* Owner;
	};

	struct FSemantics
	{
		static constexpr int32 MaxElementsPerLeaf = 16;
		static constexpr int32 MinInclusiveElementsPerNode = 7;
		static constexpr int32 MaxNodeDepth = 12;
		using ElementAllocator = FDefaultAllocator;

		static const FBoxCenterAndExtent& GetBoundingBox( const FElement& element ) { return element.Bounds; }
		static bool AreElementsEqual( const FElement& a, const FElement& b ) { return a.Buildable == b.Buildable; }
		static void SetElementId( const FElement& element, FOctreeElementId2 id ) { element.Owner->mBuildableOctreeIds.Add( element.Buildable, id ); }
	};

	TOctree2<FElement, FSemantics> mTree;
	/** Where each buildable sits in the tree. */
	TMap<AKRBuildable*, FOctreeElementId2> mBuildableOctreeIds;
};
