#pragma once

#include <type_traits>

#include "Serialization/Archive.h"
#include "Templates/TypeHash.h"

class UClass;
class UObject;

namespace SubclassOfDetail
{
	COREUOBJECT_API bool IsChildOf(const UClass* Class, const UClass* Base);
	/** Returns the object as a class, or null if it is not a class derived from Base. */
	COREUOBJECT_API UClass* AsChildOf(UObject* Object, const UClass* Base);
	COREUOBJECT_API UObject* GetDefaultObject(UClass* Class);
}

/** Holds a class that is T or derives from it. Any other class that is assigned reads back as null. */
template<typename T> class TSubclassOf
{
public:
	TSubclassOf() = default;
	TSubclassOf(TYPE_OF_NULLPTR) {}
	FORCEINLINE TSubclassOf(UClass* From)
		: Class(From)
	{}
	template<typename Other, std::enable_if_t<std::is_convertible_v<Other*, T*>, int> = 0>
	TSubclassOf(const TSubclassOf<Other>& From)
		: Class(From.Class)
	{}
	template<typename PtrType,
		std::enable_if_t<!std::is_pointer_v<PtrType> && std::is_convertible_v<PtrType, UClass*> && !std::is_base_of_v<TSubclassOf, PtrType>, int> = 0,
		typename = typename PtrType::ElementType>
	TSubclassOf(const PtrType& From)
		: Class(static_cast<UClass*>(From))
	{}

	TSubclassOf& operator=(UClass* From)
	{
		Class = From;
		return *this;
	}
	TSubclassOf& operator=(TYPE_OF_NULLPTR)
	{
		Class = nullptr;
		return *this;
	}
	template<typename Other, std::enable_if_t<std::is_convertible_v<Other*, T*>, int> = 0> TSubclassOf& operator=(const TSubclassOf<Other>& From)
	{
		Class = From.Class;
		return *this;
	}

	/** Returns the class, or null if it does not derive from T. */
	UClass* Get() const { return Class && SubclassOfDetail::IsChildOf(Class, T::StaticClass()) ? Class : nullptr; }
	UClass* DebugAccessRawClassPtr() const { return Class; }
	UClass* operator*() const { return Get(); }
	UClass* operator->() const { return Get(); }
	operator UClass*() const { return Get(); }

	T* GetDefaultObject() const
	{
		UClass* Valid = Get();
		return Valid ? (T*)(SubclassOfDetail::GetDefaultObject(Valid)) : nullptr;
	}

	friend uint32 GetTypeHash(const TSubclassOf& Value) { return PointerHash(Value.Class); }

	friend FArchive& operator<<(FArchive& Ar, TSubclassOf& Value) { return Ar << reinterpret_cast<UObject*&>(Value.Class); }

private:
	UClass* Class = nullptr;

	template<typename Other> friend class TSubclassOf;
};
