#pragma once

#include "Components/InstancedStaticMeshComponent.h"
#include "KRConveyorItemInstanceComponent.generated.h"

/** Instanced items whose bounds have some slack, so that the bounds stay the same while the items move within them. */
UCLASS()
class TESSELLARIS_API UKRConveyorItemInstanceComponent : public UInstancedStaticMeshComponent
{
	GENERATED_BODY()

public:
	FBoxSphereBounds CalcBounds( const FTransform& localToWorld ) const override { return mCustomBounds; }

	/**
	 * Replaces the bounds unless they already contain the mesh at the transforms from start up to, but not including, end - 1.
	 * The transform at start always counts. Does nothing without a mesh or transforms, or while the component is not visible.
	 */
	void UpdateCustomBounds( const TArray<FTransform>& transforms, int32 start, int32 end );

	/** Tells the renderer about the bounds if they have changed since the last call. */
	void UpdateRenderState_internal();

private:
	FBoxSphereBounds mCustomBounds = FBoxSphereBounds( ForceInit );
	bool mIsRenderTransformDirty = false;
};
