#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "AISystemHost.generated.h"

class UAISystem;

/** Owns the AI system of a world, and ticks it. It creates the system on first use, when the world has its game mode. */
UCLASS()
class UAISystemHost : public UTickableWorldSubsystem
{
	GENERATED_BODY()

public:
	/** Returns null on a client. */
	UAISystem* GetSystem();

	virtual void Deinitialize() override;
	virtual void Tick(float DeltaTime) override;
	virtual TStatId GetStatId() const override { return TStatId(); }

private:
	UPROPERTY(Transient)
	TObjectPtr<UAISystem> System;
};
