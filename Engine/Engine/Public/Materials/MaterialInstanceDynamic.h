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
	void SetTextureParameterValue(FName ParameterName, UTexture* Value) { TextureValues.Add(ParameterName, Value); }

	/** Replaces this instance's parameters by those that the other instance overrides. */
	void CopyParameterOverrides(UMaterialInstance* MaterialInstance);

	/** These return zero for a parameter that neither the instance nor a parent has. */
	float K2_GetScalarParameterValue(FName ParameterName) const;
	FLinearColor K2_GetVectorParameterValue(FName ParameterName) const;
};
