/*
 * Carries out a stop action for this event on each sound component of an actor, and does nothing
 * for other actions or without an actor.
 */
#include "AkAudioEvent.h"

#include "AkComponent.h"
#include "GameFramework/Actor.h"

void UAkAudioEvent::ExecuteAction(AkActionOnEventType ActionType, const AActor* Actor, int32 PlayingID, int32 TransitionDuration)
{
	if (Actor && ActionType == AkActionOnEventType::Stop)
	{
		for (UAkComponent* const Component : TInlineComponentArray<UAkComponent*>(Actor))
		{
			Component->StopActiveEvent(this, PlayingID);
		}
	}
}
