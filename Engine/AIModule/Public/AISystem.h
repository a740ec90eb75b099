#pragma once

#include "AITypes.h"
#include "UObject/Object.h"
#include "AISystem.generated.h"

class UAIPerceptionSystem;
class UEnvQueryManager;

/** Holds what all AI controllers of a world share. The engine's setting AISystemClassName names its class. Server only. */
UCLASS(config=Engine, defaultconfig)
class AIMODULE_API UAISystem : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the world's AI system, or null. */
	static UAISystem* GetCurrent(const UWorld& World);

	virtual UWorld* GetWorld() const override;
	UAIPerceptionSystem* GetPerceptionSystem() const { return PerceptionSystem; }
	UEnvQueryManager* GetEnvironmentQueryManager() const { return EnvironmentQueryManager; }

	virtual void PostInitProperties() override;
	virtual void Tick(float DeltaSeconds);

protected:
	UPROPERTY(Transient)
	TObjectPtr<UAIPerceptionSystem> PerceptionSystem;

	UPROPERTY(Transient)
	TObjectPtr<UEnvQueryManager> EnvironmentQueryManager;
};
