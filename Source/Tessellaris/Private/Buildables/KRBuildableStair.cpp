#include "Buildables/KRBuildableStair.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableStair )

AKRBuildableStair::AKRBuildableStair( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	// TODO(Hologram): default mHologramClass to AKRStairHologram.
	mManagedByLightweightBuildableSubsystem = true;
}
