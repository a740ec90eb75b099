/*
 * Sets the stair's defaults: its hologram class, and that the lightweight buildable subsystem
 * manages it.
 */
#include "Buildables/KRBuildableStair.h"

#include "Hologram/KRStairHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableStair )

AKRBuildableStair::AKRBuildableStair( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRStairHologram::StaticClass();
	mManagedByLightweightBuildableSubsystem = true;
}
