#pragma once

#include "PrimitiveSceneProxy.h"
#include "RHIFeatureLevel.h"
#include "RenderTransform.h"

class UInstancedStaticMeshComponent;

/** Whether a buffer may keep more memory than it needs. */
enum class EResizeBufferFlags : uint8
{
	None,
	AllowSlackOnGrow,
	AllowSlackOnReduce,
};

/** The instances of a mesh in the order in which the renderer draws them. This shell only keeps their transforms. */
class FStaticMeshInstanceData
{
public:
	explicit FStaticMeshInstanceData(bool bInUseHalfFloat = false) {}

	void AllocateInstances(int32 InNumInstances, int32 InNumCustomDataFloats, EResizeBufferFlags BufferFlags, bool DestroyExistingInstances)
	{
		Transforms.SetNum(InNumInstances);
	}
	void SetInstance(int32 InstanceIndex, const FMatrix44f& Transform, float RandomInstanceID) { Transforms[InstanceIndex] = Transform; }
	int32 GetNumInstances() const { return Transforms.Num(); }
	void GetInstanceTransform(int32 InstanceIndex, FMatrix44f& Transform) const { Transform = Transforms[InstanceIndex]; }

private:
	TArray<FMatrix44f> Transforms;
};

/** The renderer's buffer for the instances of one component. */
struct FPerInstanceRenderData
{
	FStaticMeshInstanceData InstanceBuffer;

	/** Takes over the instances of a buffer that another thread has filled. */
	void UpdateFromPreallocatedData(FStaticMeshInstanceData& InOther) { InstanceBuffer = MoveTemp(InOther); }
};

/** The renderer's copy of an instanced mesh component. This shell only keeps the transforms of the instances. */
class ENGINE_API FInstancedStaticMeshSceneProxy : public FPrimitiveSceneProxy
{
public:
	FInstancedStaticMeshSceneProxy(UInstancedStaticMeshComponent* InComponent, ERHIFeatureLevel::Type InFeatureLevel);

	/** The transforms of the instances in this frame and in the frame before, relative to the component. */
	TArray<FRenderTransform> InstanceTransforms;
	TArray<FRenderTransform> PrevInstanceTransforms;
};
