/*
 * Leaves out the base class's mesh component and marks the wall as managed by the lightweight
 * buildable subsystem.
 */
#include "Buildables/KRBuildableCornerWall.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCornerWall )

AKRBuildableCornerWallLightweight::AKRBuildableCornerWallLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{
	mManagedByLightweightBuildableSubsystem = true;
}
