#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "WorldPartition/DataLayer/DataLayerInstance.h"
#include "DataLayerSubsystem.generated.h"

class UDataLayerManager;

/** Changes the states of a world's data layers. */
UCLASS()
class ENGINE_API UDataLayerSubsystem : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	virtual void Initialize(FSubsystemCollectionBase& Collection) override;

	/** Works like AWorldDataLayers::SetDataLayerRuntimeState, and ignores a null instance. */
	void SetDataLayerRuntimeState(const UDataLayerInstance* InDataLayerInstance, EDataLayerRuntimeState InState, bool bInIsRecursive = false);

private:
	friend class UDataLayerManager;

	UPROPERTY(Transient)
	TObjectPtr<UDataLayerManager> Manager;
};
