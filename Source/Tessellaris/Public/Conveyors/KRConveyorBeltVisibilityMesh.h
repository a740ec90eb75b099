#pragma once

#include "Components/StaticMeshComponent.h"
#include "KRConveyorBeltVisibilityMesh.generated.h"

/** An unseen box around a belt, through which the renderer tells whether the belt is in view. */
// TODO(Conveyors): its mesh, its render settings and ReportVisibility.
UCLASS()
class TESSELLARIS_API UKRConveyorBeltVisibilityMesh : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	UKRConveyorBeltVisibilityMesh();
};
