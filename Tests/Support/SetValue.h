#pragma once

#include "UObject/Class.h"
#include "UObject/UnrealType.h"

/** Changes a protected value of an object, as content would. */
template<class T> void SetValue(UObject* Object, const TCHAR* Name, T Value)
{
	*Object->GetClass()->FindPropertyByName(Name)->ContainerPtrToValuePtr<T>(Object) = Value;
}
