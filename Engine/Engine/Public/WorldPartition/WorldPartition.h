#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Templates/SubclassOf.h"
#include "WorldPartition.generated.h"

class URuntimeSpatialHashExternalStreamingObject;
class UWorldPartitionRuntimeCell;
class UWorldPartitionRuntimeHash;
struct FWorldPartitionStreamingSource;

/** Splits the actors of a large world into cells that stream in and out around the players. */
UCLASS(AutoExpandCategories=(WorldPartition))
class ENGINE_API UWorldPartition final : public UObject
{
	GENERATED_BODY()

public:
	UWorldPartition(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Finds the cells. The map decides its class. */
	UPROPERTY(EditAnywhere, Category=WorldPartition, NoClear, meta=(NoResetToDefault), Instanced)
	TObjectPtr<UWorldPartitionRuntimeHash> RuntimeHash;

	/** Whether cells are streamed. If not, every cell is always loaded. */
	UPROPERTY(EditAnywhere, Category=WorldPartition)
	uint8 bEnableStreaming : 1;

	/** Whether a server streams cells around its players, instead of keeping the whole world loaded. */
	UPROPERTY(EditAnywhere, Category=WorldPartition)
	uint8 bEnableServerStreaming : 1;

	void Initialize(UWorld* World, const FTransform& InTransform);
	void Uninitialize();
	bool IsInitialized() const { return World != nullptr; }
	virtual UWorld* GetWorld() const override;
	bool IsStreamingEnabled() const { return bEnableStreaming; }

	/** Decides which cells should be loaded now, and updates their streaming levels. */
	void UpdateStreamingState();
	bool IsStreamingCompleted(const TArray<FWorldPartitionStreamingSource>* InStreamingSources = nullptr) const;
	const TArray<FWorldPartitionStreamingSource>& GetStreamingSources() const { return StreamingSources; }
	const UWorldPartitionRuntimeHash* GetRuntimeHash() const { return RuntimeHash; }

private:
	friend class FMapFile;

	void GatherStreamingSources();
	/** Injects the cells of the content bundles that a client asks for, and removes those of the others. */
	void UpdateContentBundles();

	/** The cells that each content bundle has in this map, by the bundle's package. */
	UPROPERTY(Transient)
	TMap<FName, TObjectPtr<URuntimeSpatialHashExternalStreamingObject>> ContentBundleCells;

	TArray<FWorldPartitionStreamingSource> StreamingSources;
	TWeakObjectPtr<UWorld> World;
	FTransform InstanceTransform;
};
