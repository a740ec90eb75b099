/*
 * Describes foliage drawn as static meshes. AInstancedFoliageActor::AddFoliage reads these values
 * when it creates the component of a type, so later changes do not reach a component that exists.
 */
#pragma once

#include "FoliageInstancedStaticMeshComponent.h"
#include "FoliageType.h"
#include "Templates/SubclassOf.h"
#include "FoliageType_InstancedStaticMesh.generated.h"

class UMaterialInterface;
class UStaticMesh;

/** Foliage whose instances are static meshes. */
UCLASS(hidecategories=Object, editinlinenew, MinimalAPI)
class FOLIAGE_API UFoliageType_InstancedStaticMesh : public UFoliageType
{
	GENERATED_BODY()

public:
	UFoliageType_InstancedStaticMesh(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Mesh)
	TObjectPtr<UStaticMesh> Mesh;

	/* The entry at an index replaces the mesh's material at that index; slots past the end keep
	   the mesh's own. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Mesh)
	TArray<TObjectPtr<UMaterialInterface>> OverrideMaterials;

	/** The class of the components that hold the instances. */
	UPROPERTY(EditAnywhere, Category=Mesh)
	TSubclassOf<UFoliageInstancedStaticMeshComponent> ComponentClass;

	UStaticMesh* GetStaticMesh() const { return Mesh; }
	virtual UObject* GetSource() const override;
};
