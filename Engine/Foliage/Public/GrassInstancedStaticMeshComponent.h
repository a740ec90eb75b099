#pragma once

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Templates/SharedPointer.h"
#include "GrassInstancedStaticMeshComponent.generated.h"

class FStaticMeshInstanceData;
struct FPerInstanceRenderData;

/** A node of the tree with which the renderer finds the visible instances. */
struct FClusterNode
{
	FVector3f BoundMin;
	FVector3f BoundMax;
	int32 FirstInstance;
	int32 LastInstance;
};

/** The transform of an instance, relative to its component. */
struct FInstancedStaticMeshInstanceData
{
	FMatrix Transform;
};

/** Grass, whose instances are prepared on another thread. Nothing collides with it. This shell keeps the instances that it was given. */
UCLASS(ClassGroup=Rendering)
class FOLIAGE_API UGrassInstancedStaticMeshComponent : public UHierarchicalInstancedStaticMeshComponent
{
	GENERATED_BODY()

public:
	UGrassInstancedStaticMeshComponent();

	/** The buffer from which the instances are drawn; null until InitPerInstanceRenderData. */
	TSharedPtr<FPerInstanceRenderData, ESPMode::ThreadSafe> PerInstanceRenderData;

	/** Creates the renderer's buffer, and moves the prepared one into it if there is one. */
	void InitPerInstanceRenderData(bool InitializeFromCurrentData, FStaticMeshInstanceData* InSharedInstanceBufferData = nullptr);

	/** Replaces all instances, and takes over their tree. The arrays are empty afterwards. */
	void AcceptPrebuiltTree(TArray<FInstancedStaticMeshInstanceData>& InInstanceData, TArray<FClusterNode>& InClusterTree, int32 InOcclusionLayerNumNodes,
		int32 InNumBuiltRenderInstances);

	/**
	 * Sorts instances for drawing, and builds their tree. This shell sorts them along the X axis, and gives them a single node.
	 * @param OutSortedInstances The index of the instance that is drawn at each position.
	 * @param OutInstanceReorderTable The position at which each instance is drawn.
	 */
	static void BuildTreeAnyThread(TArray<FMatrix>& InstanceTransforms, TArray<float>& InstanceCustomDataFloats, int32 NumCustomDataFloats, const FBox& MeshBox,
		TArray<FClusterNode>& OutClusterTree, TArray<int32>& OutSortedInstances, TArray<int32>& OutInstanceReorderTable, int32& OutOcclusionLayerNum,
		int32 MaxInstancesPerLeaf, bool InGenerateInstanceScalingRange);
};
