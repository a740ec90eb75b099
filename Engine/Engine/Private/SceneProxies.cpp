/*
 * Copies the instance transforms of a component into its scene proxy at construction, so later
 * changes of the component do not alter the copy.
 */
#include "Components/InstancedStaticMeshComponent.h"
#include "InstancedStaticMesh.h"

const FRenderTransform FRenderTransform::Identity;

FPrimitiveSceneProxy::~FPrimitiveSceneProxy() = default;

FInstancedStaticMeshSceneProxy::FInstancedStaticMeshSceneProxy(UInstancedStaticMeshComponent* InComponent, ERHIFeatureLevel::Type InFeatureLevel)
{
	FTransform Transform;
	// The first index without an instance returns false and ends the loop; no instances give an
	// empty array.
	for (int32 Index = 0; InComponent->GetInstanceTransform(Index, Transform); ++Index)
	{
		InstanceTransforms.Emplace(Transform);
	}
	// Equal previous and current transforms mean that the instances start without motion.
	PrevInstanceTransforms = InstanceTransforms;
}
