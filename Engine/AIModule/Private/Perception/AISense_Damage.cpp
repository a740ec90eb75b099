/*
 * Turns reported damage into stimuli for the actor that was hurt. Reports are queued in the
 * world's damage sense and delivered at its next update, so the reporting code does not run any
 * perception logic itself.
 */
#include "Perception/AISense_Damage.h"

#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "Perception/AIPerceptionComponent.h"
#include "Perception/AIPerceptionSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AISense_Damage)

void UAISense_Damage::ReportDamageEvent(
	UObject* WorldContextObject, AActor* DamagedActor, AActor* Instigator, float DamageAmount, FVector EventLocation, FVector HitLocation, FName Tag)
{
	if (UAIPerceptionSystem* const System = UAIPerceptionSystem::GetCurrent(WorldContextObject))
	{
		System->GetSense<UAISense_Damage>()->RegisteredEvents.Add({ DamageAmount, EventLocation, HitLocation, DamagedActor, Instigator, Tag });
	}
}

void UAISense_Damage::Update(UAIPerceptionSystem& System, float DeltaSeconds)
{
	// Takes the queue away before the loop, so that an event reported meanwhile waits for the next
	// update and cannot change the array being walked.
	const TArray<FAIDamageEvent> Events = MoveTemp(RegisteredEvents);
	RegisteredEvents.Reset();
	for (const FAIDamageEvent& Event : Events)
	{
		const AActor* const Damaged = Event.DamagedActor.Get();
		const APawn* const Pawn = Cast<APawn>(Damaged);
		// A possessed pawn is represented by its controller alone: a perception component on the
		// pawn is not looked for then.
		const AActor* const Owner = Pawn && Pawn->GetController() ? Pawn->GetController() : Damaged;
		UAIPerceptionComponent* const Listener = Owner ? Owner->FindComponentByClass<UAIPerceptionComponent>() : nullptr;
		// A listener with no config for damage still receives it. A config matters only when it
		// exists and its sense is disabled.
		if (Listener && (!Listener->GetSenseConfig(GetSenseID()) || Listener->IsSenseEnabled(GetSenseID())))
		{
			Listener->RegisterStimulus(
				Event.Instigator.Get(), FAIStimulus(*this, Event.Amount, Event.Location, Event.HitLocation, FAIStimulus::SensingSucceeded, Event.Tag));
		}
	}
}
