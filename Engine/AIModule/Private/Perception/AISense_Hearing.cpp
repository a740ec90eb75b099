/*
 * Lets listeners hear noises that were reported since the last update. A report is queued in the
 * world's hearing sense and also broadcast at once through a static delegate, which serves all
 * worlds. The update then tests each queued noise against each listener that can hear.
 */
#include "Perception/AISense_Hearing.h"

#include "GameFramework/Actor.h"
#include "Perception/AIPerceptionComponent.h"
#include "Perception/AIPerceptionSystem.h"
#include "Perception/AISenseConfig_Hearing.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AISense_Hearing)

FOnNoiseReported UAISense_Hearing::OnNoiseReported;

void UAISense_Hearing::ReportNoiseEvent(UObject* WorldContextObject, FVector NoiseLocation, float Loudness, AActor* Instigator, float MaxRange, FName Tag)
{
	// A loudness of zero or less is dropped here, which also keeps the squared range below from
	// turning a negative value into a positive one.
	if (UAIPerceptionSystem* const System = UAIPerceptionSystem::GetCurrent(WorldContextObject); System && Loudness > 0.f)
	{
		const FAINoiseEvent Event = { NoiseLocation, Loudness, MaxRange, Instigator, Tag };
		System->GetSense<UAISense_Hearing>()->NoiseEvents.Add(Event);
		OnNoiseReported.Broadcast(Event);
	}
}

void UAISense_Hearing::Update(UAIPerceptionSystem& System, float DeltaSeconds)
{
	const TArray<FAINoiseEvent> Events = MoveTemp(NoiseEvents);
	NoiseEvents.Reset();
	if (Events.Num() == 0)
	{
		return;
	}
	for (UAIPerceptionComponent* const Listener : System.GetListeners(GetSenseID()))
	{
		const UAISenseConfig_Hearing* const Config = Listener->GetSenseConfig<UAISenseConfig_Hearing>();
		// The neutrals flag decides for the listener as a whole: without it, no noise is heard,
		// whoever made it.
		if (!Config || !Config->DetectionByAffiliation.bDetectNeutrals)
		{
			continue;
		}
		const FVector Ears = Listener->GetBodyActor()->GetActorLocation();
		for (const FAINoiseEvent& Event : Events)
		{
			// A positive MaxRange can only shorten the hearing range, and the loudness then scales
			// the result: a HearingRange of 3000, a MaxRange of 1000 and a loudness of 0.5 let the
			// noise carry 500.
			const float Range = Event.MaxRange > 0.f ? FMath::Min(Event.MaxRange, Config->HearingRange) : Config->HearingRange;
			if (FVector::DistSquared(Event.NoiseLocation, Ears) <= FMath::Square(double(Range) * Event.Loudness))
			{
				Listener->RegisterStimulus(
					Event.Instigator.Get(), FAIStimulus(*this, Event.Loudness, Event.NoiseLocation, Ears, FAIStimulus::SensingSucceeded, Event.Tag));
			}
		}
	}
}
