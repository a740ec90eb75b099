/*
 * Holds the small helpers on which the other templates build: moving and forwarding, swapping,
 * alignment, classes that cannot be copied, values restored at the end of a scope, and raw storage
 * for objects.
 */
#pragma once

#include "HAL/UnrealMemory.h"
#include "Misc/EnumClassFlags.h"
#include "Templates/UnrealTypeTraits.h"

#include <initializer_list>
#include <new>
#include <utility>

template<typename T> FORCEINLINE constexpr std::remove_reference_t<T>&& MoveTemp(T&& Obj) noexcept
{
	static_assert(std::is_lvalue_reference_v<T>, "the argument is a temporary already");
	static_assert(!std::is_const_v<std::remove_reference_t<T>>, "a constant cannot be moved from");
	return static_cast<std::remove_reference_t<T>&&>(Obj);
}

/* Accepts constants and temporaries, unlike MoveTemp. The result for a constant is still const, so
   it is normally copied. */
template<typename T> FORCEINLINE constexpr std::remove_reference_t<T>&& MoveTempIfPossible(T&& Obj) noexcept
{
	return static_cast<std::remove_reference_t<T>&&>(Obj);
}

/* T must be written out by the caller. For an lvalue it is a reference type, and T&& collapses to
   an lvalue reference. */
template<typename T> FORCEINLINE constexpr T&& Forward(std::remove_reference_t<T>& Obj) noexcept { return static_cast<T&&>(Obj); }
template<typename T> FORCEINLINE constexpr T&& Forward(std::remove_reference_t<T>&& Obj) noexcept { return static_cast<T&&>(Obj); }

template<typename T> T CopyTemp(T& Val) { return const_cast<const T&>(Val); }
template<typename T> T CopyTemp(const T& Val) { return Val; }
template<typename T> T&& CopyTemp(T&& Val) { return static_cast<T&&>(Val); }

template<typename T> inline constexpr void Swap(T& A, T& B)
{
	if constexpr (std::is_move_constructible_v<T> && std::is_move_assignable_v<T>)
	{
		T Temp = static_cast<T&&>(A);
		A = static_cast<T&&>(B);
		B = static_cast<T&&>(Temp);
	}
	else
	{
		/* Exchanges the raw bytes of types that cannot be moved. This does not suit objects that
		   store their own address. */
		FMemory::Memswap(&A, &B, sizeof(T));
	}
}

/* Returns a reference to a char array of the same length, so sizeof gives the number of elements
   without a call: 5 for an int32[5]. A pointer does not compile. */
template<typename T, SIZE_T N> char (&ArrayCountHelper(const T (&)[N]))[N + 0];
#define UE_ARRAY_COUNT(array) (sizeof(ArrayCountHelper(array)) + 0)

/* Rounds up, and Alignment must be a power of two. Align(13, 8) computes 20 & ~7 = 16, and 16
   stays 16. */
template<typename T> FORCEINLINE constexpr T Align(T Val, uint64 Alignment) { return (T)(((uint64)Val + Alignment - 1) & ~(Alignment - 1)); }
template<typename T> FORCEINLINE constexpr bool IsAligned(T Val, uint64 Alignment) { return !((uint64)Val & (Alignment - 1)); }

template<typename T> constexpr std::add_const_t<T>& AsConst(T& Obj) { return Obj; }

/** The base of classes that must not be copied. */
class FNoncopyable
{
protected:
	FNoncopyable() = default;
	/* Protected and not virtual, so nobody can delete an object through a pointer to this base. */
	~FNoncopyable() = default;
	FNoncopyable(const FNoncopyable&) = delete;
	FNoncopyable& operator=(const FNoncopyable&) = delete;
};
#define UE_NONCOPYABLE(TypeName) \
	TypeName(TypeName&&) = delete; \
	TypeName(const TypeName&) = delete; \
	TypeName& operator=(const TypeName&) = delete; \
	TypeName& operator=(TypeName&&) = delete;

/** Sets a variable, and restores its old value at the end of the scope. */
template<typename RefType, typename AssignedType = RefType> struct TGuardValue : private FNoncopyable
{
	TGuardValue(RefType& ReferenceValue, const AssignedType& NewValue)
		: RefValue(ReferenceValue)
		, OriginalValue(ReferenceValue)
	{
		/* OriginalValue has been copied by now, so this cannot overwrite the value to restore. The
		   guard keeps a reference, so the variable must outlive it. */
		RefValue = NewValue;
	}
	~TGuardValue() { RefValue = OriginalValue; }
	const AssignedType& operator*() const { return OriginalValue; }

private:
	RefType& RefValue;
	AssignedType OriginalValue;
};

/** Memory for a T, which the user constructs and destroys himself. */
template<typename ElementType> struct TTypeCompatibleBytes
{
	ElementType* GetTypedPtr() { return reinterpret_cast<ElementType*>(Pad); }
	const ElementType* GetTypedPtr() const { return reinterpret_cast<const ElementType*>(Pad); }
	/* Bytes with the size and alignment of the type. GetTypedPtr only converts the address, so an
	   object must be constructed here before it is used. */
	alignas(ElementType) uint8 Pad[sizeof(ElementType)];
};
template<int32 Size, uint32 Alignment> struct TAlignedBytes
{
	alignas(Alignment) uint8 Pad[Size];
};
