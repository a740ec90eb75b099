#pragma once

#include "Components/ActorComponent.h"
#include "Perception/AIPerceptionTypes.h"
#include "Perception/AISenseConfig.h"
#include "UObject/ObjectKey.h"
#include "AIPerceptionComponent.generated.h"

class UAIPerceptionSystem;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FPerceptionUpdatedDelegate, const TArray<AActor*>&, UpdatedActors);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FActorPerceptionUpdatedDelegate, AActor*, Actor, FAIStimulus, Stimulus);

/**
 * Makes its owner a listener, and remembers what the owner has sensed. The owner is a controller, which senses with the body of its pawn, or an
 * actor that senses by itself. Server only.
 */
UCLASS(ClassGroup=AI, HideCategories=(Activation, Collision), meta=(BlueprintSpawnableComponent), config=Game)
class AIMODULE_API UAIPerceptionComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	/** In the order in which the actors were first sensed. */
	using FActorPerceptionContainer = TMap<TObjectKey<AActor>, FActorPerceptionInfo>;

	/** Called once for each update of one actor by one sense: when the actor is sensed, and when sight loses it. */
	UPROPERTY(BlueprintAssignable)
	FActorPerceptionUpdatedDelegate OnTargetPerceptionUpdated;

	/** Called after the updates of a frame. */
	UPROPERTY(BlueprintAssignable)
	FPerceptionUpdatedDelegate OnPerceptionUpdated;

	// --- Senses ---

	/** Adds a sense, or replaces its settings. */
	void ConfigureSense(UAISenseConfig& SenseConfig);
	const UAISenseConfig* GetSenseConfig(const FAISenseID& SenseID) const;
	UAISenseConfig* GetSenseConfig(const FAISenseID& SenseID);
	template<class TConfig> const TConfig* GetSenseConfig() const { return Cast<TConfig>(GetSenseConfig(GetDefault<TConfig>()->GetSenseID())); }
	TArray<TObjectPtr<UAISenseConfig>>::TConstIterator GetSensesConfigIterator() const { return SensesConfig.CreateConstIterator(); }
	/** Switches a sense on or off. What was sensed stays in the memory. */
	void UpdatePerceptionAllowList(const FAISenseID Channel, const bool bNewValue);
	/** Returns whether the sense is configured and on. */
	bool IsSenseEnabled(FAISenseID Sense) const { return Sense.IsValid() && AllowedSenses >> Sense & 1; }

	// --- Memory ---

	const FActorPerceptionInfo* GetActorInfo(const AActor& Actor) const;
	const FActorPerceptionContainer& GetPerceptualData() const { return PerceptualData; }
	/** Returns the actors whose memory has not expired. */
	UFUNCTION(BlueprintCallable, Category="AI|Perception")
	void GetKnownPerceivedActors(TSubclassOf<UAISense> SenseToUse, TArray<AActor*>& OutActors) const;
	/** Returns whether the sense perceives the actor at the moment. */
	bool HasActiveStimulus(const AActor& Source, FAISenseID Sense) const;
	/** Returns where the actor was last sensed, or FAISystem::InvalidLocation. */
	FVector GetActorLocation(const AActor& Actor) const;
	/** Returns the memory of the actor that the sense has noticed last, or null. */
	const FActorPerceptionInfo* GetFreshestTrace(const FAISenseID Sense) const;
	UFUNCTION(BlueprintCallable, Category="AI|Perception")
	void ForgetAll();

	// --- For senses ---

	/** Returns the actor that senses: the pawn of a controller, or else the owner. */
	AActor* GetMutableBodyActor() const;
	const AActor* GetBodyActor() const { return GetMutableBodyActor(); }
	void GetLocationAndDirection(FVector& Location, FVector& Direction) const;
	/** Stores a stimulus until ProcessStimuli. */
	void RegisterStimulus(AActor* Source, const FAIStimulus& Stimulus);
	/** Adds the stored stimuli to the memory, and broadcasts the changes. */
	void ProcessStimuli();
	/** Ages the memory, and marks what has expired. Only destroyed actors are forgotten. */
	void AgeStimuli(const float ConstPerceptionAgingRate);

	virtual void OnRegister() override;
	virtual void OnUnregister() override;

protected:
	/** Called when a stimulus passes its expiration age. */
	virtual void HandleExpiredStimulus(FAIStimulus& StimulusStore);

	/** Damage is felt without a configuration, but then never expires. */
	UPROPERTY(EditDefaultsOnly, Instanced, Category="AI Perception")
	TArray<TObjectPtr<UAISenseConfig>> SensesConfig;

private:
	struct FStimulusToProcess
	{
		TWeakObjectPtr<AActor> Source;
		FAIStimulus Stimulus;
	};

	FActorPerceptionContainer PerceptualData;
	TArray<FStimulusToProcess> StimuliToProcess;
	/** One bit for each sense that is on. */
	uint32 AllowedSenses = 0;
};
