/*
 * Sets the class defaults of walkways, which have snapping disabled at top and bottom, and of a
 * lightweight variant that is built without the mesh component.
 */
#include "Buildables/KRBuildableWalkway.h"

#include "Hologram/KRWalkwayHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableWalkway )

AKRBuildableWalkway::AKRBuildableWalkway( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRWalkwayHologram::StaticClass();
	mDisableSnapOn.Top = true;
	mDisableSnapOn.Bottom = true;
	mManagedByLightweightBuildableSubsystem = true;
}

AKRBuildableWalkwayLightweight::AKRBuildableWalkwayLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{}
