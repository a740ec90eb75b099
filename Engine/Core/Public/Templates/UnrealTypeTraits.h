#pragma once

#include "CoreTypes.h"

#include <type_traits>

template<bool Predicate, typename Result = void> using TEnableIf = std::enable_if<Predicate, Result>;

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

template<typename A, typename B> struct TIsSame
{
	static constexpr bool Value = std::is_same_v<A, B>;
};
template<typename T> struct TIsPODType
{
	static constexpr bool Value = std::is_trivial_v<T> && std::is_standard_layout_v<T>;
};
template<typename T, typename... Args> struct TIsConstructible
{
	static constexpr bool Value = std::is_constructible_v<T, Args...>;
};
template<typename Derived, typename Base> struct TIsDerivedFrom
{
	static constexpr bool IsDerived = std::is_base_of_v<Base, Derived>;
	static constexpr bool Value = IsDerived;
};
template<typename From, typename To> struct TPointerIsConvertibleFromTo
{
	static constexpr bool Value = std::is_convertible_v<From*, To*>;
};

template<typename T> struct TRemoveConst
{
	using Type = std::remove_const_t<T>;
};
template<typename T> struct TRemoveCV
{
	using Type = std::remove_cv_t<T>;
};
template<typename T> struct TRemoveReference
{
	using Type = std::remove_reference_t<T>;
};
template<typename T> struct TRemovePointer
{
	using Type = std::remove_pointer_t<T>;
};
template<typename T> struct TDecay
{
	using Type = std::decay_t<T>;
};
template<typename T> struct TIdentity
{
	using Type = T;
	using type = T;
};
template<typename T> using TIdentity_T = typename TIdentity<T>::Type;

template<bool Predicate, typename TrueClass, typename FalseClass> struct TChooseClass
{
	using Result = std::conditional_t<Predicate, TrueClass, FalseClass>;
};

template<typename... Types> struct TAnd
{
	static constexpr bool Value = (true && ... && Types::Value);
};
template<typename... Types> struct TOr
{
	static constexpr bool Value = (false || ... || Types::Value);
};
template<typename Type> struct TNot
{
	static constexpr bool Value = !Type::Value;
};

template<typename From, typename To> struct TCopyQualifiersFromTo
{
	using ConstTo = std::conditional_t<std::is_const_v<From>, const To, To>;
	using Type = std::conditional_t<std::is_volatile_v<From>, volatile ConstTo, ConstTo>;
};
template<typename From, typename To> using TCopyQualifiersFromTo_T = typename TCopyQualifiersFromTo<From, To>::Type;

/** Whether an object may be moved by copying its bytes and forgetting the source. Containers rely on it; specialise it for a type that points into itself. */
template<typename T> struct TIsBitwiseRelocatable
{
	static constexpr bool Value = true;
};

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
	using ConstInitType = const T&;
	using ConstPointerType = const T&;
};
template<typename T> struct TTypeTraits<T*>
{
	using ConstInitType = T* const&;
	using ConstPointerType = const T*;
};

/** Whether containers of T are sorted by what the elements show to. */
template<typename T> inline constexpr bool TIsSortedByTarget = std::is_pointer_v<T>;

/** Names Type only once Dependency is known: lets templates use types that are complete at their users only. */
template<typename Type, typename... Dependency> struct TDependentType
{
	using Result = Type;
};
