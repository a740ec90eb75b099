#pragma once

#include "Materials/MaterialInterface.h"
#include "MaterialInstance.generated.h"

/** A material that overrides some parameters of its parent. */
UCLASS(abstract, BlueprintType, MinimalAPI)
class ENGINE_API UMaterialInstance : public UMaterialInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=MaterialInstance)
	TObjectPtr<UMaterialInterface> Parent;

protected:
	virtual const UMaterialInterface* GetParameterParent() const override { return Parent; }
};
