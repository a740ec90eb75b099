#include "Materials/MaterialInstanceDynamic.h"

#include "UObject/Package.h"

UMaterialInstanceDynamic* UMaterialInstanceDynamic::Create(UMaterialInterface* ParentMaterial, UObject* InOuter)
{
	UMaterialInstanceDynamic* const Instance = NewObject<UMaterialInstanceDynamic>(InOuter ? InOuter : GetTransientPackage());
	Instance->Parent = ParentMaterial;
	return Instance;
}

void UMaterialInstanceDynamic::CopyParameterOverrides(UMaterialInstance* MaterialInstance)
{
	if (const UMaterialInterface* const Source = MaterialInstance)
	{
		ScalarValues = Source->ScalarValues;
		VectorValues = Source->VectorValues;
		TextureValues = Source->TextureValues;
	}
}

float UMaterialInstanceDynamic::K2_GetScalarParameterValue(FName ParameterName) const
{
	float Value = 0.f;
	GetScalarParameterValue(ParameterName, Value);
	return Value;
}

FLinearColor UMaterialInstanceDynamic::K2_GetVectorParameterValue(FName ParameterName) const
{
	FLinearColor Value = FLinearColor::Transparent;
	GetVectorParameterValue(ParameterName, Value);
	return Value;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(MaterialInstanceDynamic)
