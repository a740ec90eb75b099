/*
 * Lets the base place the hologram first, then pulls it to the guidelines unless it is snapped to
 * a clearance box.
 */
#include "Hologram/KRFactoryHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryHologram )

void AKRFactoryHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	Super::SetHologramLocationAndRotation( hitResult );
	if( mSnapToGuideLines && !mIsSnappedToClearanceBox )
	{
		SnapHologramToGuidelines();
	}
}
