#pragma once

#include "Components/InstancedStaticMeshComponent.h"
#include "Components/SplineMeshComponent.h"
#include "InstancedSplineMeshComponent.generated.h"

/** Says what the material of a spline instance learns about its place on the spline. */
USTRUCT(BlueprintType)
struct FSplineDataSettings
{
	GENERATED_BODY()

	/** The first of the custom floats that hold it; -1 for none. */
	UPROPERTY(EditAnywhere, Category=SplineMesh)
	int32 CustomDataIndex = INDEX_NONE;
};

/** Draws many copies of one mesh, each bent along a cubic of its own. This shell keeps the cubics and bends nothing. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class INSTANCEDSPLINESCOMPONENT_API UInstancedSplineMeshComponent : public UInstancedStaticMeshComponent
{
	GENERATED_BODY()

public:
	UInstancedSplineMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Adds a piece, given in the component's space, and returns its instance index. The three flags only concern rendering. */
	int32 AddSplineInstance(const FVector& StartPos, const FVector& StartTangent, const FVector& EndPos, const FVector& EndTangent, bool bWithCustomData,
		bool bUpdateBounds, bool bMarkRenderStateDirty);
	virtual void ClearInstances() override;

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FVector SplineUpDir = FVector::UpVector;

	UPROPERTY(EditAnywhere, Category=SplineMesh)
	FSplineDataSettings SplineDataSettings;

	/** The cubic of each instance. */
	UPROPERTY(Transient)
	TArray<FSplineMeshParams> PerInstanceSplineData;
};
