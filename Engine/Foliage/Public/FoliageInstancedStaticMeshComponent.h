#pragma once

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "FoliageInstancedStaticMeshComponent.generated.h"

/** The instances of one kind of foliage in one foliage actor. */
UCLASS(ClassGroup=Foliage, Blueprintable)
class FOLIAGE_API UFoliageInstancedStaticMeshComponent : public UHierarchicalInstancedStaticMeshComponent
{
	GENERATED_BODY()
};
