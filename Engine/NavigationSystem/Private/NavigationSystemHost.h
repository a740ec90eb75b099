#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "NavigationSystemHost.generated.h"

class UNavigationSystemV1;

/** Owns the navigation system of a world, and ticks it. It creates the system on first use, when the world has its game mode. */
UCLASS()
class UNavigationSystemHost : public UTickableWorldSubsystem
{
	GENERATED_BODY()

public:
	/** Returns null on a client. */
	UNavigationSystemV1* GetSystem();

	// A system that is created later finds the actors by itself.
	void AddRelevantActor(AActor& Actor);
	void RemoveRelevantActor(AActor& Actor);
	void UpdateRelevantActor(AActor& Actor);

	virtual void Deinitialize() override;
	virtual void Tick(float DeltaTime) override;
	virtual TStatId GetStatId() const override { return TStatId(); }

private:
	UPROPERTY(Transient)
	TObjectPtr<UNavigationSystemV1> System;
};
