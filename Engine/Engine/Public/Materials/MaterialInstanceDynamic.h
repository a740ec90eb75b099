#pragma once

#include "Materials/MaterialInstance.h"
#include "MaterialInstanceDynamic.generated.h"

/** A material instance whose parameters change while the game runs. A shell: it keeps the values that it is given. */
UCLASS(BlueprintType)
class ENGINE_API UMaterialInstanceDynamic : public UMaterialInstance
{
	GENERATED_BODY()

public:
	static UMaterialInstanceDynamic* Create(UMaterialInterface* ParentMaterial, UObject* InOuter);

	void SetScalarParameterValue(FName ParameterName, float Value) { ScalarValues.Add(ParameterName, Value); }
	void SetVectorParameterValue(FName ParameterName, FLinearColor Value) { VectorValues.Add(ParameterName, Value); }

	/** These return zero for a parameter that was never set. */
	float K2_GetScalarParameterValue(FName ParameterName) const { return ScalarValues.FindRef(ParameterName); }
	FLinearColor K2_GetVectorParameterValue(FName ParameterName) const;

	UPROPERTY()
	TObjectPtr<UMaterialInterface> Parent;

private:
	TMap<FName, float> ScalarValues;
	TMap<FName, FLinearColor> VectorValues;
};
