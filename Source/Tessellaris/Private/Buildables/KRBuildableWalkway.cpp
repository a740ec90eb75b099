#include "Buildables/KRBuildableWalkway.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableWalkway )

AKRBuildableWalkway::AKRBuildableWalkway( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	// TODO(Hologram): default mHologramClass to AKRWalkwayHologram.
	mDisableSnapOn.Top = true;
	mDisableSnapOn.Bottom = true;
	mManagedByLightweightBuildableSubsystem = true;
}

AKRBuildableWalkwayLightweight::AKRBuildableWalkwayLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{}
