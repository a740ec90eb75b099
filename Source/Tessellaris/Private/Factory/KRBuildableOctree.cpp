/*
 * Wraps an octree of buildables: a box query collects those whose bounds touch the box, and
 * removal goes through the element id stored for each buildable.
 */
#include "Factory/KRBuildableOctree.h"

static constexpr double BuildableOctreeHalfSize = 1048576.0;

FKRBuildableOctree::FKRBuildableOctree()
	: mTree( FVector::ZeroVector, BuildableOctreeHalfSize )
{}

void FKRBuildableOctree::Add( AKRBuildable* buildable, const FBox& bounds ) { mTree.AddElement( { buildable, FBoxCenterAndExtent( bounds ), this } ); }

void FKRBuildableOctree::Remove( AKRBuildable* buildable )
{
	FOctreeElementId2 Id;
	// A buildable without a stored id is skipped, so removing one twice does nothing the second
	// time.
	if( mBuildableOctreeIds.RemoveAndCopyValue( buildable, Id ) )
	{
		mTree.RemoveElement( Id );
	}
}

void FKRBuildableOctree::FindOverlapping( const FBoxCenterAndExtent& box, TArray<AKRBuildable*>& out_buildables ) const
{
	mTree.FindElementsWithBoundsTest( box, [ &out_buildables ]( const FElement& element ) { out_buildables.Add( element.Buildable ); } );
}
