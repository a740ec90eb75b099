#pragma once

#include "Engine/World.h"
#include "WorldPartition/DataLayer/WorldDataLayers.h"
#include "DataLayerManager.generated.h"

/** Finds the data layers of one world. */
UCLASS(BlueprintType)
class ENGINE_API UDataLayerManager : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the manager of the object's world; null without a world. */
	template<class T> static UDataLayerManager* GetDataLayerManager(const T* InObject) { return FindManager(InObject ? InObject->GetWorld() : nullptr); }

	AWorldDataLayers* GetWorldDataLayers() const { return AWorldDataLayers::FindWorldDataLayers(GetWorld()); }
	UFUNCTION(Category="Data Layers", BlueprintCallable)
	const UDataLayerInstance* GetDataLayerInstanceFromAsset(const UDataLayerAsset* InDataLayerAsset) const;

private:
	static UDataLayerManager* FindManager(const UWorld* World);
};
