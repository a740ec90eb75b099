/*
 * Runs AI perception for one world: senses gather stimuli for the listener components, which then
 * age and process them. A sense object is created when first asked for and updated in each tick
 * from then on. Listeners are held weakly, so one that is destroyed without unregistering is
 * dropped at the next tick.
 */
#include "Perception/AIPerceptionSystem.h"

#include "AISystem.h"
#include "Engine/World.h"
#include "Perception/AIPerceptionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AIPerceptionSystem)

UAIPerceptionSystem* UAIPerceptionSystem::GetCurrent(UObject* WorldContextObject)
{
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	return World ? GetCurrent(*World) : nullptr;
}

UAIPerceptionSystem* UAIPerceptionSystem::GetCurrent(const UWorld& World)
{
	const UAISystem* const System = UAISystem::GetCurrent(World);
	return System ? System->GetPerceptionSystem() : nullptr;
}

UWorld* UAIPerceptionSystem::GetWorld() const { return HasAnyFlags(RF_ClassDefaultObject) ? nullptr : GetOuter()->GetWorld(); }

void UAIPerceptionSystem::RegisterListener(UAIPerceptionComponent& Listener) { Listeners.AddUnique(&Listener); }

void UAIPerceptionSystem::UnregisterListener(UAIPerceptionComponent& Listener) { Listeners.Remove(&Listener); }

// Listeners without a body actor are left out, so a sense may use GetBodyActor() of a result
// without a null check.
TArray<UAIPerceptionComponent*> UAIPerceptionSystem::GetListeners(FAISenseID Sense) const
{
	TArray<UAIPerceptionComponent*> Result;
	for (const TWeakObjectPtr<UAIPerceptionComponent>& Weak : Listeners)
	{
		UAIPerceptionComponent* const Listener = Weak.Get();
		if (Listener && Listener->IsSenseEnabled(Sense) && Listener->GetBodyActor())
		{
			Result.Add(Listener);
		}
	}
	return Result;
}

UAISense* UAIPerceptionSystem::GetSense(TSubclassOf<UAISense> SenseClass)
{
	if (!SenseClass)
	{
		return nullptr;
	}
	// Compares the exact class, so a subclass of a known sense gets an object of its own.
	const TObjectPtr<UAISense>* const Known = Senses.FindByPredicate([&](const UAISense* Sense) { return Sense->GetClass() == SenseClass; });
	return Known ? Known->Get() : Senses.Add_GetRef(NewObject<UAISense>(this, SenseClass)).Get();
}

void UAIPerceptionSystem::Tick(float DeltaSeconds)
{
	Listeners.RemoveAll([](const TWeakObjectPtr<UAIPerceptionComponent>& Listener) { return !Listener.IsValid(); });
	// The senses go before the listeners, so that new stimuli can be processed in the same tick.
	// The loop uses an index because GetSense() may add to the array meanwhile.
	for (int32 Index = 0; Index < Senses.Num(); ++Index)
	{
		Senses[Index]->Update(*this, DeltaSeconds);
	}

	TimeToAge += DeltaSeconds;
	// Ageing waits until PerceptionAgingRate is reached and then uses up all the gathered time:
	// with a rate of 0.3 and ticks of 0.2, the second tick ages by 0.4 and leaves 0.
	const float Ageing = TimeToAge >= PerceptionAgingRate ? TimeToAge : 0.f;
	TimeToAge -= Ageing;

	// Iterates over a copy, because the code of a listener may add and remove listeners.
	const TArray<TWeakObjectPtr<UAIPerceptionComponent>> Current = Listeners;
	for (const TWeakObjectPtr<UAIPerceptionComponent>& Listener : Current)
	{
		if (Ageing > 0.f && Listener.IsValid())
		{
			Listener->AgeStimuli(Ageing);
		}
		// Asks again, because the listener may have been destroyed while it aged its stimuli.
		if (Listener.IsValid())
		{
			Listener->ProcessStimuli();
		}
	}
}
