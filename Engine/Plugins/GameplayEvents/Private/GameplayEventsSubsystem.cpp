/*
 * Builds gameplay events and hands each dispatched one to a bounded history and then to the
 * listeners.
 */
#include "GameplayEventsSubsystem.h"

#include "GameFramework/PlayerController.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(GameplayEventsSubsystem)

FGameplayEvent::FGameplayEvent(const FGameplayTag& InTag, APlayerController* Instigator, int32 InValue)
	: Tag(InTag)
	, Value(InValue)
{
	if (Instigator)
	{
		Instigators.Add(Instigator);
	}
}

FGameplayEvent::FGameplayEvent(const FGameplayTag& InTag, const TArray<APlayerController*>& InInstigators, int32 InValue)
	: Tag(InTag)
	, Value(InValue)
{
	Instigators.Append(InInstigators);
}

void UGameplayEventsSubsystem::DispatchGameplayEvent(const FGameplayEvent& Event)
{
	// The 257th event pushes out the first.
	if (Events.Num() == MaxEvents)
	{
		Events.RemoveAt(0);
	}
	// Stored before the broadcast, so a listener that reads GetEvents finds this event at the end.
	Events.Add(Event);
	OnGameplayEvent.Broadcast(Event);
}
