#include "AkComponent.h"

#include "AkAudioEvent.h"
#include "Engine/World.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkComponent)

int32 UAkComponent::PostAkEvent(UAkAudioEvent* AkEvent, int32 CallbackMask)
{
	if (!AkEvent)
	{
		return 0;
	}
	ActiveEvents.Remove(AkEvent);
	ActiveEvents.Add(AkEvent);
	if (bAutoDestroy && GetWorld())
	{
		GetWorld()->GetTimerManager().SetTimer(
			AutoDestroyTimer, FTimerDelegate::CreateWeakLambda(this, [this] { DestroyComponent(); }), FMath::Max(AkEvent->MaximumDuration, 0.01f), false);
	}
	return ++LastPlayingId;
}
