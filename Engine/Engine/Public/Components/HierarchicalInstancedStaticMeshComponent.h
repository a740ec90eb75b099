#pragma once

#include "Components/InstancedStaticMeshComponent.h"
#include "HierarchicalInstancedStaticMeshComponent.generated.h"

/** An instanced mesh for large numbers of instances. Removing an instance moves the last one to its index. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API UHierarchicalInstancedStaticMeshComponent : public UInstancedStaticMeshComponent
{
	GENERATED_BODY()

public:
	virtual bool RemoveInstance(int32 InstanceIndex) override { return RemoveAtSwap(InstanceIndex); }
	virtual bool RemoveInstances(const TArray<int32>& InstancesToRemove) override;
	bool BuildTreeIfOutdated(bool Async, bool ForceUpdate) { return false; }
};
