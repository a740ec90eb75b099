/*
 * Sets the class defaults of walls and works out the snap direction along a wall that may lean.
 */
#include "Buildables/KRBuildableWall.h"

#include "Hologram/KRWallHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableWall )

AKRBuildableWall::AKRBuildableWall( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRWallHologram::StaticClass();
	mAffectsOcclusion = true;
	mOcclusionShape = EKRRainOcclusionShape::ROCS_Box;
	mManagedByLightweightBuildableSubsystem = true;
}

void AKRBuildableWall::CalculateLocalSnapOffset( FVector& out_offset, float& out_length ) const
{
	// The vector runs along the slope: a depth of 300 and a height of 400 give a length of 500 and
	// the direction (0.6, 0, 0.8). If both are zero, so are the results.
	const FVector ToTop( mAngularDepth, 0., mHeight );
	out_offset = ToTop.GetSafeNormal();
	out_length = float( ToTop.Size() );
}

AKRBuildableWallLightweight::AKRBuildableWallLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{}
