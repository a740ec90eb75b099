#pragma once

#include "PrimitiveSceneProxy.h"
#include "RHIFeatureLevel.h"
#include "RenderTransform.h"

class UInstancedStaticMeshComponent;

/** The renderer's copy of an instanced mesh component. This shell only keeps the transforms of the instances. */
class ENGINE_API FInstancedStaticMeshSceneProxy : public FPrimitiveSceneProxy
{
public:
	FInstancedStaticMeshSceneProxy(UInstancedStaticMeshComponent* InComponent, ERHIFeatureLevel::Type InFeatureLevel);

	/** The transforms of the instances in this frame and in the frame before, relative to the component. */
	TArray<FRenderTransform> InstanceTransforms;
	TArray<FRenderTransform> PrevInstanceTransforms;
};
