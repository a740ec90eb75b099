/*
 * Sets the class defaults of foundations, and offers a lightweight variant that has no mesh
 * component.
 */
#include "Buildables/KRBuildableFoundation.h"

#include "Factory/KRSwatchGroup.h"
#include "Hologram/KRFoundationHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableFoundation )

AKRBuildableFoundation::AKRBuildableFoundation( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRFoundationHologram::StaticClass();
	mColorSlot = 16;
	mSwatchGroup = UKRSwatchGroup_KorvalFoundation::StaticClass();
	mAffectsOcclusion = true;
	mOcclusionShape = EKRRainOcclusionShape::ROCS_Box;
	mIsConsideredForBaseWeightValue = 0.1f;
	mManagedByLightweightBuildableSubsystem = true;
}

AKRBuildableFoundationLightweight::AKRBuildableFoundationLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{}
