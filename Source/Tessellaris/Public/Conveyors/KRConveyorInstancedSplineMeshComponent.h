#pragma once

#include "InstancedSplineMeshComponent.h"
#include "KRConveyorInstancedSplineMeshComponent.generated.h"

class AKRBuildableConveyorBelt;

/** Draws the bent pieces of a belt. */
UCLASS( meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRConveyorInstancedSplineMeshComponent : public UInstancedSplineMeshComponent
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

	/** Does nothing: only a belt's visibility mesh feeds the item subsystem. */
	void ReportVisibility() const override {}

	/** Returns null before play begins, and if the owner is not a belt. */
	AKRBuildableConveyorBelt* GetOwnerBelt() const { return mOwnerBelt; }

private:
	UPROPERTY( Transient )
	TObjectPtr<AKRBuildableConveyorBelt> mOwnerBelt;
};
