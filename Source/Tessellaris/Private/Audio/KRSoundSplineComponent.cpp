#include "Audio/KRSoundSplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSoundSplineComponent )

void UKRSoundSplineComponent::SetEmitterInterval( float newEmitterInterval )
{
	if( !IsActive() )
	{
		mEmitterInterval = newEmitterInterval;
	}
}
