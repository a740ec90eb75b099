#pragma once

#include "Containers/EnumAsByte.h"
#include "Containers/Map.h"
#include "Containers/Set.h"
#include "Containers/StringConv.h"
#include "Templates/SubclassOf.h"
#include "UObject/Class.h"
#include "UObject/NoExportTypes.h"
#include "UObject/ScriptInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/UnrealType.h"

#include <stdexcept>
#include <string>

/** Names a C++ type, so that an overload of HoldsValue can be chosen for it. */
template<class T> struct TValueKind
{};

/** Returns whether each value of the property is a T. */
template<class T> bool HoldsValue(const FProperty& Property) { return Property.ElementSize == sizeof(T) && HoldsValue(Property, TValueKind<T>()); }

template<class T>
	requires std::is_arithmetic_v<T>
bool HoldsValue(const FProperty& Property, TValueKind<T>)
{
	return dynamic_cast<const TNumericProperty<T>*>(&Property) != nullptr;
}

template<class T>
	requires std::is_enum_v<T>
bool HoldsValue(const FProperty& Property, TValueKind<T>)
{
	const FEnumProperty* const Enum = CastField<FEnumProperty>(&Property);
	return Enum && Enum->GetEnum() == StaticEnum<T>();
}

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TEnumAsByte<T>>)
{
	const FByteProperty* const Byte = CastField<FByteProperty>(&Property);
	return Byte && Byte->Enum == StaticEnum<T>();
}

inline bool HoldsValue(const FProperty& Property, TValueKind<bool>)
{
	return Property.IsA<FBoolProperty>() && CastField<FBoolProperty>(&Property)->IsNativeBool();
}
inline bool HoldsValue(const FProperty& Property, TValueKind<FName>) { return Property.IsA<FNameProperty>(); }
inline bool HoldsValue(const FProperty& Property, TValueKind<FString>) { return Property.IsA<FStrProperty>(); }
inline bool HoldsValue(const FProperty& Property, TValueKind<FText>) { return Property.IsA<FTextProperty>(); }

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TObjectPtr<T>>)
{
	return Property.GetClass() == FObjectProperty::StaticClass() && CastField<FObjectProperty>(&Property)->PropertyClass == T::StaticClass();
}
template<class T> bool HoldsValue(const FProperty& Property, TValueKind<T*>) { return HoldsValue<TObjectPtr<T>>(Property); }

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TWeakObjectPtr<T>>)
{
	const FWeakObjectProperty* const Reference = CastField<FWeakObjectProperty>(&Property);
	return Reference && Reference->PropertyClass == T::StaticClass();
}

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TSoftObjectPtr<T>>)
{
	return Property.GetClass() == FSoftObjectProperty::StaticClass() && CastField<FSoftObjectProperty>(&Property)->PropertyClass == T::StaticClass();
}

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TSubclassOf<T>>)
{
	const FClassProperty* const Reference = CastField<FClassProperty>(&Property);
	return Reference && Reference->MetaClass == T::StaticClass();
}

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TSoftClassPtr<T>>)
{
	const FSoftClassProperty* const Reference = CastField<FSoftClassProperty>(&Property);
	return Reference && Reference->MetaClass == T::StaticClass();
}

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TScriptInterface<T>>)
{
	const FInterfaceProperty* const Interface = CastField<FInterfaceProperty>(&Property);
	return Interface && Interface->InterfaceClass == T::UClassType::StaticClass();
}

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TArray<T>>)
{
	const FArrayProperty* const Array = CastField<FArrayProperty>(&Property);
	return Array && HoldsValue<T>(*Array->Inner);
}

template<class T> bool HoldsValue(const FProperty& Property, TValueKind<TSet<T>>)
{
	const FSetProperty* const Set = CastField<FSetProperty>(&Property);
	return Set && HoldsValue<T>(*Set->ElementProp);
}

template<class TKey, class TValue> bool HoldsValue(const FProperty& Property, TValueKind<TMap<TKey, TValue>>)
{
	const FMapProperty* const Map = CastField<FMapProperty>(&Property);
	return Map && HoldsValue<TKey>(*Map->KeyProp) && HoldsValue<TValue>(*Map->ValueProp);
}

/** Every other type is a struct. */
template<class T> bool HoldsValue(const FProperty& Property, TValueKind<T>)
{
	const FStructProperty* const Struct = CastField<FStructProperty>(&Property);
	return Struct && Struct->Struct == TBaseStructure<T>::Get();
}

/** Stands for a bool of an object, which may share its byte with others. */
class FBoolValue
{
public:
	FBoolValue(const FBoolProperty& InProperty, void* InContainer, int32 InIndex)
		: Property(InProperty)
		, Container(InContainer)
		, Index(InIndex)
	{}

	operator bool() const { return Property.GetPropertyValue_InContainer(Container, Index); }
	void operator=(bool bValue) const { Property.SetPropertyValue_InContainer(Container, bValue, Index); }

private:
	const FBoolProperty& Property;
	void* const Container;
	const int32 Index;
};

/** Ends the running test, which then fails with this message. */
[[noreturn]] inline void EndTest(const UStruct* Type, const TCHAR* Name, const FString& Fault)
{
	throw std::logic_error(TCHAR_TO_UTF8(*FString::Printf(TEXT("%s::%s %s"), *Type->GetName(), Name, *Fault)));
}

/** Returns a property of the type. Ends the test if there is none of this name, or if the index is beyond a member declared [N]. */
inline FProperty& PropertyOf(const UStruct* Type, const TCHAR* Name, int32 Index = 0)
{
	FProperty* const Property = Type->FindPropertyByName(Name);
	if (!Property)
	{
		EndTest(Type, Name, TEXT("does not exist"));
	}
	if (Index < 0 || Index >= Property->ArrayDim)
	{
		EndTest(Type, Name, FString::Printf(TEXT("has %d elements and no index %d"), Property->ArrayDim, Index));
	}
	return *Property;
}

/**
 * Returns a property of a struct, which its type may keep to itself: as a T&, or as an FBoolValue for a bool.
 * Ends the test if there is no property of this name, or if its value is no T.
 */
template<class T> decltype(auto) ValueOf(const UStruct* Type, void* Struct, const TCHAR* Name, int32 Index = 0)
{
	const FProperty& Property = PropertyOf(Type, Name, Index);
	if constexpr (std::is_same_v<T, bool>)
	{
		if (const FBoolProperty* const Bool = CastField<FBoolProperty>(&Property))
		{
			return FBoolValue(*Bool, Struct, Index);
		}
	}
	else if (HoldsValue<T>(Property))
	{
		return *Property.ContainerPtrToValuePtr<T>(Struct, Index);
	}
	EndTest(Type, Name, FString::Printf(TEXT("is a %s, for which the test takes another type"), *Property.GetCPPType()));
}

/** Returns a property of an object, which its class may keep to itself. */
template<class T> decltype(auto) ValueOf(UObject* Object, const TCHAR* Name, int32 Index = 0) { return ValueOf<T>(Object->GetClass(), Object, Name, Index); }
