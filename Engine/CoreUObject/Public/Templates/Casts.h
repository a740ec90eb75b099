#pragma once

#include <type_traits>

#include "CoreTypes.h"
#include "UObject/ObjectMacros.h"

class IInterface;
class UClass;
class UObject;

template<class T> class TSubclassOf;

/** Detects native interface classes (IFoo). It is false for object classes, including those that implement an interface. */
template<typename T, typename = void> struct TIsIInterface
{
	enum
	{
		Value = false
	};
};
template<typename T> struct TIsIInterface<T, std::void_t<typename T::UClassType>>
{
	enum
	{
		Value = !std::is_convertible_v < T*,
		const UObject* >
	};
};

COREUOBJECT_API void CastLogError(const UObject* From, const UClass* To);

namespace CastsDetail
{
	template<typename From> FORCEINLINE UObject* ToObject(From* Src)
	{
		if constexpr (TIsIInterface<std::remove_const_t<From>>::Value)
		{
			return Src->_getUObject();
		}
		else
		{
			return (UObject*)(Src);
		}
	}
}

/** Casts the object to To, or returns null if it is not a To. To may be a native interface. */
template<typename To, typename From> FORCEINLINE To* Cast(From* Src)
{
	static_assert(sizeof(From) > 0 && sizeof(To) > 0, "Cast needs the whole type: include its header");
	if (!Src)
	{
		return nullptr;
	}
	if constexpr (TIsIInterface<std::remove_const_t<To>>::Value)
	{
		return static_cast<To*>(CastsDetail::ToObject(Src)->GetInterfaceAddress(std::remove_const_t<To>::UClassType::StaticClass()));
	}
	else if constexpr (std::is_base_of_v<std::remove_const_t<To>, std::remove_const_t<From>>)
	{
		return (To*)(Src);
	}
	else
	{
		auto* Object = CastsDetail::ToObject(Src);
		return Object && Object->IsA(std::remove_const_t<To>::StaticClass()) ? (To*)(Object) : nullptr;
	}
}

template<typename To, typename From> FORCEINLINE const To* Cast(const From* Src) { return Cast<To>(const_cast<From*>(Src)); }

namespace ECastCheckedType
{
	enum Type
	{
		NullAllowed,
		NullChecked
	};
}

/** Casts an object that must be a To. Anything else is a fatal error. */
template<typename To, typename From> To* CastChecked(From* Src, ECastCheckedType::Type CheckType = ECastCheckedType::NullChecked)
{
	To* Result = Cast<To>(Src);
	if (!Result && (Src || CheckType == ECastCheckedType::NullChecked))
	{
		if constexpr (TIsIInterface<std::remove_const_t<To>>::Value)
		{
			CastLogError(Src ? CastsDetail::ToObject(Src) : nullptr, std::remove_const_t<To>::UClassType::StaticClass());
		}
		else
		{
			CastLogError(Src ? CastsDetail::ToObject(Src) : nullptr, std::remove_const_t<To>::StaticClass());
		}
	}
	return Result;
}

template<typename To, typename From> const To* CastChecked(const From* Src, ECastCheckedType::Type CheckType = ECastCheckedType::NullChecked)
{
	return CastChecked<To>(const_cast<From*>(Src), CheckType);
}
