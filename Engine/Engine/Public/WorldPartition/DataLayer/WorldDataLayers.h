#pragma once

#include "GameFramework/Info.h"
#include "WorldPartition/DataLayer/DataLayerInstance.h"
#include "WorldDataLayers.generated.h"

/** Holds the data layers of a world. The server's states replicate, and each client loads and unloads the actors itself. */
UCLASS(hidecategories=(Actor, HLOD, Cooking, Transform, Advanced, Display, Events, Object, Physics, Attachment, Info, Input, Blueprint, Layers, Tags, Replication), notplaceable)
class ENGINE_API AWorldDataLayers : public AInfo
{
	GENERATED_BODY()

public:
	AWorldDataLayers(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	/** Finds the holder of a world; null if its map has no data layers. */
	static AWorldDataLayers* FindWorldDataLayers(const UWorld* World);
	/** Lets a streaming level of the world follow a data layer. The map file calls this while it makes the world. */
	static void AddLevelToDataLayer(UWorld& World, const UDataLayerAsset* Asset, ULevelStreaming* Level);

	/** Finds the world's instance of a data layer, or null. */
	UDataLayerInstance* GetDataLayerInstance(const UDataLayerAsset* InDataLayerAsset) const;

	/** Sets the state of a runtime data layer. Server only. Data layers have no children here, so bInIsRecursive changes nothing. */
	void SetDataLayerRuntimeState(const UDataLayerInstance* InDataLayerInstance, EDataLayerRuntimeState InState, bool bInIsRecursive = false);

private:
	UFUNCTION()
	void OnRep_DataLayerNames();

	UPROPERTY()
	TArray<TObjectPtr<UDataLayerInstance>> DataLayerInstances;

	UPROPERTY(Transient, ReplicatedUsing=OnRep_DataLayerNames)
	TArray<FName> RepActiveDataLayerNames;

	UPROPERTY(Transient, ReplicatedUsing=OnRep_DataLayerNames)
	TArray<FName> RepLoadedDataLayerNames;
};
