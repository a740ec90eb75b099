#pragma once

#include "Components/StaticMeshComponent.h"
#include "KRColoredInstanceMeshProxy.generated.h"

/** The mesh component of a building, meant to be drawn as one instance of a mesh that all such buildings share. */
UCLASS( meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRColoredInstanceMeshProxy : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	// TODO(Rendering): the instancing itself (SetInstanced, SetCustomizationData, SetHasPowerData). Until then this is a plain mesh.

	/** Whether the mesh is always drawn by itself. */
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	bool mBlockInstancing = false;
};
