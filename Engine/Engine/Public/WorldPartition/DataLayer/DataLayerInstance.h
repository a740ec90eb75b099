#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "DataLayerInstance.generated.h"

class UDataLayerAsset;
class ULevelStreaming;

UENUM(BlueprintType)
enum class EDataLayerRuntimeState : uint8
{
	Unloaded,
	Loaded, // In memory, but not in the world.
	Activated,
};

/** A data layer in one world. Its actors are in streaming levels, which follow its state. */
UCLASS(BlueprintType)
class ENGINE_API UDataLayerInstance : public UObject
{
	GENERATED_BODY()

public:
	const UDataLayerAsset* GetAsset() const { return DataLayerAsset; }
	FName GetDataLayerFName() const { return GetFName(); }
	UFUNCTION(Category="Data Layer|Runtime", BlueprintCallable)
	EDataLayerRuntimeState GetRuntimeState() const { return RuntimeState; }

private:
	friend class AWorldDataLayers;

	void SetRuntimeState(EDataLayerRuntimeState NewState);

	UPROPERTY()
	TObjectPtr<const UDataLayerAsset> DataLayerAsset;

	UPROPERTY(Transient)
	TArray<TObjectPtr<ULevelStreaming>> Levels;

	EDataLayerRuntimeState RuntimeState = EDataLayerRuntimeState::Unloaded;
};
