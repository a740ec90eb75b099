#pragma once

#include "CoreTypes.h"

#include <type_traits>

/** The standard's traits under the names that the engine's users know. They hold `Value`. */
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

/** Whether a value of all zero bytes equals a default-constructed one. */
template<typename T> struct TIsZeroConstructType
{
	static constexpr bool Value = std::is_enum_v<T> || std::is_arithmetic_v<T> || std::is_pointer_v<T>;
};

/** Whether T holds nothing that a byte-wise dump and read back would lose. */
template<typename T> struct TCanBulkSerialize
{
	static constexpr bool Value = std::is_arithmetic_v<T> && !std::is_same_v<T, bool>;
};

/** How a look-up takes its key: pointers as pointers to const, everything else by reference. */
template<typename T> struct TTypeTraits
{
	using ConstPointerType = const T&;
};
template<typename T> struct TTypeTraits<T*>
{
	using ConstPointerType = const T*;
};

/** Whether containers of T are sorted by what the elements show to. */
template<typename T> inline constexpr bool TIsSortedByTarget = std::is_pointer_v<T>;

/** Names Type only once Dependency is known: lets templates use types that are complete at their users only. */
template<typename Type, typename... Dependency> struct TDependentType
{
	using Result = Type;
};
