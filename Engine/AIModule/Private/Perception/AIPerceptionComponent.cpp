/*
 * Remembers for each actor the last stimulus of each sense. Reports arrive through
 * RegisterStimulus and wait in StimuliToProcess until ProcessStimuli merges them into
 * PerceptualData and informs the listeners. AgeStimuli lets old stimuli expire and removes actors
 * that no longer exist. The component is a listener of the perception system from OnRegister to
 * OnUnregister.
 */
#include "Perception/AIPerceptionComponent.h"

#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "Perception/AIPerceptionSystem.h"
#include "Perception/AISense_Sight.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AIPerceptionComponent)

void UAIPerceptionComponent::OnRegister()
{
	Super::OnRegister();
	// The loop runs over a copy, because ConfigureSense adds to and removes from SensesConfig.
	const TArray<TObjectPtr<UAISenseConfig>> Configured = SensesConfig; // A second configuration of a sense replaces the first one.
	for (UAISenseConfig* const Config : Configured)
	{
		if (Config)
		{
			ConfigureSense(*Config);
		}
	}
	if (UAIPerceptionSystem* const System = UAIPerceptionSystem::GetCurrent(this))
	{
		System->RegisterListener(*this);
	}
}

void UAIPerceptionComponent::OnUnregister()
{
	if (UAIPerceptionSystem* const System = UAIPerceptionSystem::GetCurrent(this))
	{
		System->UnregisterListener(*this);
	}
	Super::OnUnregister();
}

// ---------------------------------------------------------------------------------------------------------------------
// Senses

void UAIPerceptionComponent::ConfigureSense(UAISenseConfig& SenseConfig)
{
	const FAISenseID Sense = SenseConfig.GetSenseID();
	if (!Sense.IsValid())
	{
		return;
	}
	// At most one configuration for each sense may remain, as GetSenseConfig returns the first
	// match. The given one is spared, so configuring it again is harmless.
	SensesConfig.RemoveAll([&](const UAISenseConfig* Config) { return Config && Config != &SenseConfig && Config->GetSenseID() == Sense; });
	SensesConfig.AddUnique(&SenseConfig);
	UpdatePerceptionAllowList(Sense, SenseConfig.bStartsEnabled);
	if (UAIPerceptionSystem* const System = UAIPerceptionSystem::GetCurrent(this))
	{
		System->GetSense(SenseConfig.GetSenseImplementation());
	}
}

UAISenseConfig* UAIPerceptionComponent::GetSenseConfig(const FAISenseID& SenseID)
{
	const TObjectPtr<UAISenseConfig>* const Found = SensesConfig.FindByPredicate(
		[&](const UAISenseConfig* Config) { return Config && Config->GetSenseID() == SenseID; });
	return Found ? Found->Get() : nullptr;
}

const UAISenseConfig* UAIPerceptionComponent::GetSenseConfig(const FAISenseID& SenseID) const
{
	// The other overload only searches, so nothing is changed through the cast.
	return const_cast<UAIPerceptionComponent*>(this)->GetSenseConfig(SenseID);
}

void UAIPerceptionComponent::UpdatePerceptionAllowList(const FAISenseID Channel, const bool bNewValue)
{
	if (Channel.IsValid())
	{
		// Each sense owns the bit of its ID. With senses 0 and 2 allowed the value is 5, and
		// switching off sense 2 leaves 1.
		AllowedSenses = bNewValue ? AllowedSenses | 1u << Channel : AllowedSenses & ~(1u << Channel);
	}
}

AActor* UAIPerceptionComponent::GetMutableBodyActor() const
{
	const AController* const Controller = Cast<AController>(GetOwner());
	// For a controller without a pawn this is null, not the controller.
	return Controller ? Controller->GetPawn() : GetOwner();
}

void UAIPerceptionComponent::GetLocationAndDirection(FVector& Location, FVector& Direction) const
{
	// Without a body both outputs keep what the caller put in them.
	if (const AActor* const Body = GetBodyActor())
	{
		FRotator Rotation;
		Body->GetActorEyesViewPoint(Location, Rotation);
		Direction = Rotation.Vector();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Memory

const FActorPerceptionInfo* UAIPerceptionComponent::GetActorInfo(const AActor& Actor) const { return PerceptualData.Find(&Actor); }

void UAIPerceptionComponent::GetKnownPerceivedActors(TSubclassOf<UAISense> SenseToUse, TArray<AActor*>& OutActors) const
{
	const FAISenseID Sense = UAISense::GetSenseID(SenseToUse);
	for (const auto& [Key, Info] : PerceptualData)
	{
		// IsSenseRegistered has to come first, because the array of an actor may be too short for
		// this sense.
		const bool bIsKnown = SenseToUse ? Info.IsSenseRegistered(Sense) && !Info.LastSensedStimuli[Sense].IsExpired() : Info.HasAnyKnownStimulus();
		if (Info.Target.IsValid() && bIsKnown)
		{
			// Actors are appended, and what the caller already had in the array stays.
			OutActors.Add(Info.Target.Get());
		}
	}
}

bool UAIPerceptionComponent::HasActiveStimulus(const AActor& Source, FAISenseID Sense) const
{
	const FActorPerceptionInfo* const Info = GetActorInfo(Source);
	return Info && Info->IsSenseActive(Sense);
}

FVector UAIPerceptionComponent::GetActorLocation(const AActor& Actor) const
{
	const FActorPerceptionInfo* const Info = GetActorInfo(Actor);
	return Info ? Info->GetLastStimulusLocation() : FAISystem::InvalidLocation;
}

const FActorPerceptionInfo* UAIPerceptionComponent::GetFreshestTrace(const FAISenseID Sense) const
{
	const FActorPerceptionInfo* Freshest = nullptr;
	// The comparison is strict, so a stimulus that never happened cannot win.
	float BestAge = FAIStimulus::NeverHappenedAge;
	for (const auto& [Key, Info] : PerceptualData)
	{
		if (Info.IsSenseRegistered(Sense) && Info.LastSensedStimuli[Sense].GetAge() < BestAge)
		{
			BestAge = Info.LastSensedStimuli[Sense].GetAge();
			Freshest = &Info;
		}
	}
	// Points into PerceptualData, so it must not be kept after the map changes.
	return Freshest;
}

void UAIPerceptionComponent::ForgetAll()
{
	PerceptualData.Empty();
	// Waiting reports go too, or the next ProcessStimuli would bring the actors back.
	StimuliToProcess.Empty();
}

void UAIPerceptionComponent::RegisterStimulus(AActor* Source, const FAIStimulus& Stimulus)
{
	if (Source)
	{
		StimuliToProcess.Add({ Source, Stimulus });
	}
}

void UAIPerceptionComponent::ProcessStimuli()
{
	if (StimuliToProcess.Num() == 0)
	{
		return;
	}
	const FAISenseID SightID = UAISense::GetSenseID<UAISense_Sight>();
	TArray<AActor*> UpdatedActors;
	// Taken out of the member first, because a delegate may register new stimuli during the loop.
	// Those wait for the next call.
	const TArray<FStimulusToProcess> Stimuli = MoveTemp(StimuliToProcess);
	StimuliToProcess.Reset();
	for (const FStimulusToProcess& New : Stimuli)
	{
		AActor* const Source = New.Source.Get();
		if (!Source || (!New.Stimulus.WasSuccessfullySensed() && !PerceptualData.Contains(Source)))
		{
			continue; // The actor was destroyed, or a delegate has made the component forget it.
		}
		FActorPerceptionInfo& Info = PerceptualData.FindOrAdd(Source);
		Info.Target = Source;
		const FAISenseID Sense = New.Stimulus.Type;
		// The array is indexed by sense ID. A first report from sense 3 makes it 4 entries long,
		// and the ones between are filled with defaults.
		if (Info.LastSensedStimuli.Num() <= Sense)
		{
			Info.LastSensedStimuli.SetNum(Sense + 1);
		}
		FAIStimulus& Known = Info.LastSensedStimuli[Sense];
		// Both states are read before Known changes, as the comparison below needs them. If an
		// actor is seen, seen again and then lost, sight reports the first and the last event; any
		// other sense would report the first two.
		const bool bWasSensed = Known.IsActive();
		const bool bIsSensed = New.Stimulus.WasSuccessfullySensed();
		if (bIsSensed)
		{
			const UAISenseConfig* const Config = GetSenseConfig(Sense);
			Known = New.Stimulus;
			Known.SetExpirationAge(Config ? Config->GetMaxAge() : 0.f);
		}
		else if (bWasSensed)
		{
			// The failed report is not copied over the known stimulus. Its age restarts, so the
			// time until it expires counts from the moment of loss.
			Known.MarkNoLongerSensed();
			Known.SetStimulusAge(0.f);
		}

		// Sight only reports when an actor is seen or lost. The other senses report each event.
		if (Sense != SightID ? bIsSensed : bIsSensed != bWasSensed)
		{
			UpdatedActors.AddUnique(Source);
			const FAIStimulus Current = Known; // copied, because a delegate may make the component forget the actor
			OnTargetPerceptionUpdated.Broadcast(Source, Current);
		}
	}
	if (UpdatedActors.Num() > 0)
	{
		// Sent once after all single updates, with each actor listed once even if several senses
		// reported it.
		OnPerceptionUpdated.Broadcast(UpdatedActors);
	}
}

void UAIPerceptionComponent::AgeStimuli(const float ConstPerceptionAgingRate)
{
	TArray<TObjectKey<AActor>> Gone;
	for (auto& [Key, Info] : PerceptualData)
	{
		if (!Info.Target.IsValid())
		{
			// Collected and removed after the loop, because the map must not change while it is
			// iterated. The key still works when the actor is gone.
			Gone.Add(Key);
			continue;
		}
		for (FAIStimulus& Stimulus : Info.LastSensedStimuli)
		{
			if (Stimulus.IsValid() && !Stimulus.AgeStimulus(ConstPerceptionAgingRate))
			{
				// An expired stimulus stays in the array and is only marked, so the record of the
				// actor remains until the actor is gone or ForgetAll is called.
				HandleExpiredStimulus(Stimulus);
			}
		}
	}
	for (const TObjectKey<AActor>& Key : Gone)
	{
		PerceptualData.Remove(Key);
	}
}

void UAIPerceptionComponent::HandleExpiredStimulus(FAIStimulus& StimulusStore) { StimulusStore.MarkExpired(); }
