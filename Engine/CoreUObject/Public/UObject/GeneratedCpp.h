#pragma once

// What generated code calls. Included by generated code only.

#include <cstddef>
#include <new>
#include <type_traits>
#include <utility>

#include "Misc/AssertionMacros.h"
#include "UObject/Class.h"
#include "UObject/GeneratedTypes.h"
#include "UObject/Object.h"
#include "UObject/StructOpsTypeTraits.h"
#include "UObject/UObjectGlobals.h"

// Where an interface lies in the objects of a class. A macro, because the compiler folds it: the tables need no start-up code.
#define REFLECTED_INTERFACE_OFFSET(Class, Interface) int32(reinterpret_cast<PTRINT>(static_cast<Interface*>(reinterpret_cast<Class*>(0x1000))) - 0x1000)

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
	inline void CallEvent(const UObject* Object, UFunction* Function, void* Parms) { const_cast<UObject*>(Object)->ProcessEvent(Function, Parms); }

	/** The I part of an object whose class implements the interface natively, else null. */
	template<typename InterfaceType> InterfaceType* NativeInterface(const UObject* Object)
	{
		return static_cast<InterfaceType*>(const_cast<UObject*>(Object)->GetNativeInterfaceAddress(InterfaceType::UClassType::StaticClass()));
	}

	/** Answers a call of an interface's event that would pass by content's body. */
	inline void RefuseDirectCall(const TCHAR* Function) { checkf(false, TEXT("%s is an event: call it by its Execute_ function"), Function); }

	/** How values of a structure are made, copied, compared and serialised. Never destroyed: types outlive static objects. */
	template<typename StructType> ICppStructOps* StructOps()
	{
		alignas(TCppStructOps<StructType>) static char Memory[sizeof(TCppStructOps<StructType>)];
		static ICppStructOps* const Ops = ::new (Memory) TCppStructOps<StructType>();
		return Ops;
	}
}
