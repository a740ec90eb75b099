#include "AkComponent.h"

#include "AkAudioEvent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkComponent)

int32 UAkComponent::PostAkEvent(UAkAudioEvent* AkEvent)
{
	if (!AkEvent)
	{
		return 0;
	}
	ActiveEvents.Remove(AkEvent);
	ActiveEvents.Add(AkEvent);
	return ++LastPlayingId;
}
