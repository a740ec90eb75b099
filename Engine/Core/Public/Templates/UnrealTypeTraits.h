#pragma once

#include "CoreTypes.h"

#include <type_traits>

/** Declares traits of the standard library under the names that the engine gives them. Each has a constant `Value`. */
#define UE_DECLARE_TRAIT(Name, StandardName) \
	template<typename T> struct Name \
	{ \
		static constexpr bool Value = std::StandardName<T>::value; \
	};
UE_DECLARE_TRAIT(TIsPointer, is_pointer)
UE_DECLARE_TRAIT(TIsEnum, is_enum)
UE_DECLARE_TRAIT(TIsClass, is_class)
UE_DECLARE_TRAIT(TIsConst, is_const)
UE_DECLARE_TRAIT(TIsArray, is_array)
UE_DECLARE_TRAIT(TIsAbstract, is_abstract)
UE_DECLARE_TRAIT(TIsArithmetic, is_arithmetic)
UE_DECLARE_TRAIT(TIsIntegral, is_integral)
UE_DECLARE_TRAIT(TIsFloatingPoint, is_floating_point)
UE_DECLARE_TRAIT(TIsSigned, is_signed)
UE_DECLARE_TRAIT(TIsTrivial, is_trivial)
UE_DECLARE_TRAIT(TIsTriviallyCopyable, is_trivially_copyable)
UE_DECLARE_TRAIT(TIsTriviallyCopyConstructible, is_trivially_copy_constructible)
UE_DECLARE_TRAIT(TIsTriviallyCopyAssignable, is_trivially_copy_assignable)
UE_DECLARE_TRAIT(TIsTriviallyDestructible, is_trivially_destructible)
UE_DECLARE_TRAIT(TIsReferenceType, is_reference)
UE_DECLARE_TRAIT(TIsLValueReferenceType, is_lvalue_reference)
UE_DECLARE_TRAIT(TIsRValueReferenceType, is_rvalue_reference)
#undef UE_DECLARE_TRAIT

/** Whether a default-constructed value consists of zeros, so that it can be made by clearing memory. */
template<typename T> struct TIsZeroConstructType
{
	static constexpr bool Value = std::is_enum_v<T> || std::is_arithmetic_v<T> || std::is_pointer_v<T>;
};

/** Whether a T can be stored and restored by copying its bytes. */
template<typename T> struct TCanBulkSerialize
{
	static constexpr bool Value = std::is_arithmetic_v<T> && !std::is_same_v<T, bool>;
};

/** How functions that search for a key take it: pointers as pointers to const, and everything else by reference. */
template<typename T> struct TTypeTraits
{
	using ConstPointerType = const T&;
};
template<typename T> struct TTypeTraits<T*>
{
	using ConstPointerType = const T*;
};

/** Whether containers of T are sorted by what their elements point to. */
template<typename T> inline constexpr bool TIsSortedByTarget = std::is_pointer_v<T>;

/** Is the same as Type, but only known once Dependency is. So a template can use a type that is only complete where the template is used. */
template<typename Type, typename... Dependency> struct TDependentType
{
	using Result = Type;
};
