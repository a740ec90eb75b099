#pragma once

#include "Components/SceneComponent.h"
#include "Rendering/KROptimizationSettings.h"
#include "KRColoredInstanceManager.generated.h"

class UHierarchicalInstancedStaticMeshComponent;
class UStaticMeshComponent;

/** Draws all mesh proxies of a world that have the same mesh and the same override materials. The buildable subsystem creates the managers. */
UCLASS()
class TESSELLARIS_API UKRColoredInstanceManager : public USceneComponent
{
	GENERATED_BODY()

public:
	/** Creates the instanced mesh component, with the mesh and the materials of the source. */
	void SetupInstanceList( UStaticMeshComponent* source, uint8 numCustomDataFloats );

	// TODO(Rendering): add, remove and colour the instances; UpdateMaterialColors colours all of them from their slots again.
	void UpdateMaterialColors() {}

	UHierarchicalInstancedStaticMeshComponent* GetInstanceComponent() const { return mInstanceComponent; }
	EDistanceCullCategory GetCullCategory() const { return mCullCategory; }

private:
	UPROPERTY( EditAnywhere, Category = "Instancing" )
	TObjectPtr<UHierarchicalInstancedStaticMeshComponent> mInstanceComponent;

	EDistanceCullCategory mCullCategory = EDistanceCullCategory::KRDDC_NEVERCULL;
};
