#include "Materials/MaterialInstanceDynamic.h"

#include "UObject/Package.h"

UMaterialInstanceDynamic* UMaterialInstanceDynamic::Create(UMaterialInterface* ParentMaterial, UObject* InOuter)
{
	UMaterialInstanceDynamic* const Instance = NewObject<UMaterialInstanceDynamic>(InOuter ? InOuter : GetTransientPackage());
	Instance->Parent = ParentMaterial;
	return Instance;
}

FLinearColor UMaterialInstanceDynamic::K2_GetVectorParameterValue(FName ParameterName) const
{
	const FLinearColor* const Value = VectorValues.Find(ParameterName);
	return Value ? *Value : FLinearColor::Transparent;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(MaterialInstanceDynamic)
