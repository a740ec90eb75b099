#pragma once

#include "Components/InstancedStaticMeshComponent.h"
#include "HierarchicalInstancedStaticMeshComponent.generated.h"

/** Instances in large numbers. Removing one puts the last one in its place. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API UHierarchicalInstancedStaticMeshComponent : public UInstancedStaticMeshComponent
{
	GENERATED_BODY()

public:
	virtual bool RemoveInstance(int32 InstanceIndex) override { return RemoveAtSwap(InstanceIndex); }
	virtual bool RemoveInstances(const TArray<int32>& InstancesToRemove) override;
	bool BuildTreeIfOutdated(bool Async, bool ForceUpdate) { return false; }
	bool IsAsyncBuilding() const { return false; }
};
