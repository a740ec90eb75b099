#pragma once

// Helpers for generated code. Only generated code includes this header.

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

// The offset of an interface within the objects of a class. As a macro it is folded to a constant, so the tables need no start-up code.
#define REFLECTED_INTERFACE_OFFSET(Class, Interface) int32(reinterpret_cast<PTRINT>(static_cast<Interface*>(reinterpret_cast<Class*>(0x1000))) - 0x1000)

namespace ReflectedTypes
{
	/** Returns the content implementation of an event, or null if the native one is to run. */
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

	/** Calls ProcessEvent on behalf of a const member function. */
	inline void CallEvent(const UObject* Object, UFunction* Function, void* Parms) { const_cast<UObject*>(Object)->ProcessEvent(Function, Parms); }

	/** Returns the native interface pointer of an object, or null if its class does not implement the interface natively. */
	template<typename InterfaceType> InterfaceType* NativeInterface(const UObject* Object)
	{
		return static_cast<InterfaceType*>(const_cast<UObject*>(Object)->GetNativeInterfaceAddress(InterfaceType::UClassType::StaticClass()));
	}

	/** Fails a check when an interface event is called directly, which would bypass a content implementation. */
	inline void RefuseDirectCall(const TCHAR* Function) { checkf(false, TEXT("%s is an event: call it by its Execute_ function"), Function); }

	/** Returns the operations that construct, copy, compare and serialize a struct. They are never destroyed, because types outlive static objects. */
	template<typename StructType> ICppStructOps* StructOps()
	{
		alignas(TCppStructOps<StructType>) static char Memory[sizeof(TCppStructOps<StructType>)];
		static ICppStructOps* const Ops = ::new (Memory) TCppStructOps<StructType>();
		return Ops;
	}
}
