#pragma once

#include "Perception/AISense.h"
#include "AIPerceptionSystem.generated.h"

class UAIPerceptionComponent;

/** Runs the senses of all listeners in a world. Server only. */
UCLASS(ClassGroup=AI, config=Game, defaultconfig)
class AIMODULE_API UAIPerceptionSystem : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the world's system, or null. */
	static UAIPerceptionSystem* GetCurrent(UObject* WorldContextObject);
	static UAIPerceptionSystem* GetCurrent(const UWorld& World);

	/** The seconds between two rounds of ageing. */
	UPROPERTY(config)
	float PerceptionAgingRate = 0.3f;

	virtual UWorld* GetWorld() const override;

	void RegisterListener(UAIPerceptionComponent& Listener);
	void UnregisterListener(UAIPerceptionComponent& Listener);
	/** Returns the listeners whose sense is on and who have a body, in the order of their registration. */
	TArray<UAIPerceptionComponent*> GetListeners(FAISenseID Sense) const;

	/** Returns the world's object of a sense, and creates it on first use. */
	UAISense* GetSense(TSubclassOf<UAISense> SenseClass);
	template<class TSense> TSense* GetSense() { return Cast<TSense>(GetSense(TSense::StaticClass())); }

	void Tick(float DeltaSeconds);

private:
	UPROPERTY(Transient)
	TArray<TObjectPtr<UAISense>> Senses;

	TArray<TWeakObjectPtr<UAIPerceptionComponent>> Listeners;
	float TimeToAge = 0.f;
};
