/*
 * Finds a collection's parameters by name and reads their values for an instance, where a value
 * held by the instance takes precedence over the collection's default.
 */
#include "Materials/MaterialParameterCollectionInstance.h"

#include "Materials/MaterialParameterCollection.h"

const FCollectionScalarParameter* UMaterialParameterCollection::GetScalarParameterByName(FName ParameterName) const
{
	// The result points into the array, so adding or removing parameters can invalidate it. Of
	// several entries with the same name, the first wins.
	return ScalarParameters.FindByPredicate([=](const FCollectionScalarParameter& Parameter) { return Parameter.ParameterName == ParameterName; });
}

const FCollectionVectorParameter* UMaterialParameterCollection::GetVectorParameterByName(FName ParameterName) const
{
	return VectorParameters.FindByPredicate([=](const FCollectionVectorParameter& Parameter) { return Parameter.ParameterName == ParameterName; });
}

template<class T, class ParameterType> static bool FindParameter(const TMap<FName, T>& Values, const ParameterType* Default, FName Name, T& OutValue)
{
	if (const T* Value = Values.Find(Name))
	{
		OutValue = *Value;
		return true;
	}
	// If neither source has the name, OutValue stays as the caller left it and the result is
	// false.
	if (Default)
	{
		OutValue = Default->DefaultValue;
	}
	return Default != nullptr;
}

bool UMaterialParameterCollectionInstance::GetScalarParameterValue(FName ParameterName, float& OutParameterValue) const
{
	// Without a collection there is no default, but a value stored in the instance is still found.
	return FindParameter(ScalarParameterValues, Collection ? Collection->GetScalarParameterByName(ParameterName) : nullptr, ParameterName, OutParameterValue);
}

bool UMaterialParameterCollectionInstance::GetVectorParameterValue(FName ParameterName, FLinearColor& OutParameterValue) const
{
	return FindParameter(VectorParameterValues, Collection ? Collection->GetVectorParameterByName(ParameterName) : nullptr, ParameterName, OutParameterValue);
}
