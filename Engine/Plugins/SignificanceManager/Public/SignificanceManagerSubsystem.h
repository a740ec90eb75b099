#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "SignificanceManagerSubsystem.generated.h"

class USignificanceManager;

/** Creates and owns the significance manager of a game world. Other code finds the manager with USignificanceManager::Get. */
UCLASS()
class USignificanceManagerSubsystem : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	virtual void Initialize(FSubsystemCollectionBase& Collection) override;

	UPROPERTY(Transient)
	TObjectPtr<USignificanceManager> Manager;
};
