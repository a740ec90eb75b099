#pragma once

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRFoliageInstancedSMC.generated.h"

/** The instances of one kind of plant or rock in a level. */
// TODO(World): derive from the engine's foliage component, join the significance octree, and have physics only with net significance.
UCLASS()
class TESSELLARIS_API UKRFoliageInstancedSMC : public UHierarchicalInstancedStaticMeshComponent, public IKRSignificanceInterface
{
	GENERATED_BODY()
};
