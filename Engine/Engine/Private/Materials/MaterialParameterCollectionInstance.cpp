#include "Materials/MaterialParameterCollectionInstance.h"

template<class T> static bool FindParameter(const TMap<FName, T>& Values, FName Name, T& OutValue)
{
	const T* Value = Values.Find(Name);
	if (Value)
	{
		OutValue = *Value;
	}
	return Value != nullptr;
}

bool UMaterialParameterCollectionInstance::GetScalarParameterValue(FName ParameterName, float& OutParameterValue) const
{
	return FindParameter(ScalarParameterValues, ParameterName, OutParameterValue);
}

bool UMaterialParameterCollectionInstance::GetVectorParameterValue(FName ParameterName, FLinearColor& OutParameterValue) const
{
	return FindParameter(VectorParameterValues, ParameterName, OutParameterValue);
}
