#pragma once

#include "Components/PrimitiveComponent.h"
#include "MeshComponent.generated.h"

/** A component that shows a mesh, with materials that may replace those of the mesh. */
UCLASS(abstract, ShowCategories=(VirtualTexture))
class ENGINE_API UMeshComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, AdvancedDisplay, BlueprintReadOnly, Category=Rendering, meta=(DisplayName="Materials"))
	TArray<TObjectPtr<UMaterialInterface>> OverrideMaterials;

	virtual TArray<UMaterialInterface*> GetMaterials() const;
	virtual int32 GetMaterialIndex(FName MaterialSlotName) const { return INDEX_NONE; }
	virtual void SetMaterial(int32 ElementIndex, UMaterialInterface* Material) override;
	virtual void SetMaterialByName(FName MaterialSlotName, UMaterialInterface* Material);
	virtual UMaterialInterface* GetMaterial(int32 ElementIndex) const override
	{
		return OverrideMaterials.IsValidIndex(ElementIndex) ? OverrideMaterials[ElementIndex].Get() : nullptr;
	}
	void EmptyOverrideMaterials() { OverrideMaterials.Reset(); }

	/** These set a parameter on every slot that has a material, through the slot's dynamic material instance. */
	void SetScalarParameterValueOnMaterials(const FName ParameterName, const float ParameterValue);
	void SetVectorParameterValueOnMaterials(const FName ParameterName, const FVector ParameterValue);
};
