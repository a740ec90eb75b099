/*
 * Destroys a sound component that was loaded with the river spline, and clears the pointer to it.
 */
#include "World/KRRiverSpline.h"

#include "AkAudioEvent.h"
#include "Audio/KRSoundSplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRiverSpline )

void AKRRiverSpline::PostLoad()
{
	Super::PostLoad();
	if( IsValid( mSoundSplineComponent ) )
	{
		mSoundSplineComponent->DestroyComponent();
		mSoundSplineComponent = nullptr;
	}
}
