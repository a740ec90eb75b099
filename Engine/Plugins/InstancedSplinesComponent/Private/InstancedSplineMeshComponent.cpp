#include "InstancedSplineMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(InstancedSplineMeshComponent)

UInstancedSplineMeshComponent::UInstancedSplineMeshComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	NumCustomDataFloats = 2; // the distance along the spline at which a piece starts, and the end of the used part of the mesh
	BodyInstance.SetCollisionEnabled(ECollisionEnabled::NoCollision);
}

int32 UInstancedSplineMeshComponent::AddSplineInstance(const FVector& StartPos, const FVector& StartTangent, const FVector& EndPos, const FVector& EndTangent,
	bool bWithCustomData, bool bUpdateBounds, bool bMarkRenderStateDirty)
{
	FSplineMeshParams& Params = PerInstanceSplineData.AddDefaulted_GetRef();
	Params.StartPos = StartPos;
	Params.StartTangent = StartTangent;
	Params.EndPos = EndPos;
	Params.EndTangent = EndTangent;
	if (bMarkRenderStateDirty)
	{
		MarkRenderStateDirty();
	}
	return AddInstance(FTransform(StartPos));
}

void UInstancedSplineMeshComponent::ClearInstances()
{
	Super::ClearInstances();
	PerInstanceSplineData.Reset();
}
