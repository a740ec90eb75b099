#pragma once

#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"
#include "InstancedFoliage.generated.h"

class UHierarchicalInstancedStaticMeshComponent;

/** The instances that a foliage actor has of one kind of foliage. */
USTRUCT()
struct FOLIAGE_API FFoliageInfo
{
	GENERATED_BODY()

	/** Returns the component that holds the instances. */
	UHierarchicalInstancedStaticMeshComponent* GetComponent() const { return Component; }

private:
	friend class AInstancedFoliageActor;

	UPROPERTY()
	TObjectPtr<UHierarchicalInstancedStaticMeshComponent> Component;
};
