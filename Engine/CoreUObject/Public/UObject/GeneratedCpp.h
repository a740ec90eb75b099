#pragma once

// What generated code calls. Included by generated code only.

#include <cstddef>
#include <new>
#include <type_traits>

#include "UObject/Class.h"
#include "UObject/GeneratedTypes.h"
#include "UObject/Object.h"
#include "UObject/UObjectGlobals.h"

namespace ReflectedTypes
{
	/** The body that content gave an event, or null where the native one is to run. */
	inline UFunction* FindContentBody(const UObject* Object, const FName& Name)
	{
		const UClass* Class = Object->GetClass();
		if (Class->HasAnyClassFlags(CLASS_Native))
		{
			return nullptr;
		}
		UFunction* Function = Class->FindFunctionByName(Name);
		return Function && !Function->GetOwnerClass()->HasAnyClassFlags(CLASS_Native) ? Function : nullptr;
	}

	/** Lets ProcessEvent run on the object of a const call. */
	inline void CallEvent(const UObject* Object, UFunction* Function, void* Parms)
	{
		const_cast<UObject*>(Object)->ProcessEvent(Function, Parms);
	}

	/** The I part of an object whose class implements the interface natively, else null. */
	template <typename InterfaceType>
	InterfaceType* NativeInterface(const UObject* Object)
	{
		return static_cast<InterfaceType*>(const_cast<UObject*>(Object)->GetNativeInterfaceAddress(InterfaceType::UClassType::StaticClass()));
	}
}
