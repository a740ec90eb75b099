/*
 * Splits the preparation of grass into a part that works on plain arrays and a part that changes
 * the component. BuildTreeAnyThread is static and touches only its arguments, so it needs no
 * component and can run on a worker thread. AcceptPrebuiltTree and InitPerInstanceRenderData write
 * to the component itself.
 */
#include "GrassInstancedStaticMeshComponent.h"

#include "Engine/CollisionProfile.h"
#include "InstancedStaticMesh.h"

UGrassInstancedStaticMeshComponent::UGrassInstancedStaticMeshComponent() { BodyInstance.SetCollisionProfileName(UCollisionProfile::NoCollision_ProfileName); }

void UGrassInstancedStaticMeshComponent::InitPerInstanceRenderData(bool InitializeFromCurrentData, FStaticMeshInstanceData* InSharedInstanceBufferData)
{
	PerInstanceRenderData = MakeShared<FPerInstanceRenderData, ESPMode::ThreadSafe>();
	if (InSharedInstanceBufferData)
	{
		PerInstanceRenderData->UpdateFromPreallocatedData(*InSharedInstanceBufferData);
	}
}

void UGrassInstancedStaticMeshComponent::AcceptPrebuiltTree(TArray<FInstancedStaticMeshInstanceData>& InInstanceData, TArray<FClusterNode>& InClusterTree,
	int32 InOcclusionLayerNumNodes, int32 InNumBuiltRenderInstances)
{
	// The old instances go first, since AddInstances appends.
	ClearInstances();
	TArray<FTransform> Transforms;
	for (const FInstancedStaticMeshInstanceData& Instance : InInstanceData)
	{
		Transforms.Emplace(Instance.Transform);
	}
	AddInstances(Transforms, false);
	InInstanceData.Empty();
	InClusterTree.Empty();
}

void UGrassInstancedStaticMeshComponent::BuildTreeAnyThread(TArray<FMatrix>& InstanceTransforms, TArray<float>& InstanceCustomDataFloats,
	int32 NumCustomDataFloats, const FBox& MeshBox, TArray<FClusterNode>& OutClusterTree, TArray<int32>& OutSortedInstances,
	TArray<int32>& OutInstanceReorderTable, int32& OutOcclusionLayerNum, int32 MaxInstancesPerLeaf, bool InGenerateInstanceScalingRange)
{
	FBox Bounds(ForceInit);
	OutSortedInstances.Reset();
	for (int32 Index = 0; Index < InstanceTransforms.Num(); ++Index)
	{
		OutSortedInstances.Add(Index);
		Bounds += MeshBox.TransformBy(FTransform(InstanceTransforms[Index]));
	}
	// The stable sort keeps instances with equal X in their original order.
	OutSortedInstances.StableSort([&](int32 A, int32 B) { return InstanceTransforms[A].GetOrigin().X < InstanceTransforms[B].GetOrigin().X; });
	OutInstanceReorderTable.SetNum(OutSortedInstances.Num());
	for (int32 Position = 0; Position < OutSortedInstances.Num(); ++Position)
	{
		// Inverts the sorted list. Origins at X 30, 10 and 20 sort to 1, 2, 0, and the table
		// becomes 2, 0, 1.
		OutInstanceReorderTable[OutSortedInstances[Position]] = Position;
	}
	// Both ends of the node's range are inclusive, so three instances give 0 to 2, and none give 0
	// to -1.
	OutClusterTree = { { FVector3f(Bounds.Min), FVector3f(Bounds.Max), 0, InstanceTransforms.Num() - 1 } };
	OutOcclusionLayerNum = 1;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GrassInstancedStaticMeshComponent)
