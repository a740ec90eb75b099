#pragma once

#include "ValueOf.h"

/**
 * Changes a protected value of an object, as content would. Ends the test if the property does not exist or cannot hold the value.
 * A reference takes any object that its class allows.
 */
template<class T> void SetValue(UObject* Object, const TCHAR* Name, T Value)
{
	if constexpr (std::is_convertible_v<T, const UObject*>)
	{
		const FObjectPropertyBase* const Reference = CastField<FObjectPropertyBase>(&PropertyOf(Object->GetClass(), Name));
		UObject* const Referenced = Value;
		if (!Reference || !Reference->Accepts(Referenced))
		{
			EndTest(Object->GetClass(), Name, TEXT("cannot refer to ") + GetPathNameSafe(Referenced));
		}
		Reference->SetObjectPropertyValue_InContainer(Object, Referenced);
	}
	else
	{
		ValueOf<T>(Object, Name) = MoveTemp(Value);
	}
}
