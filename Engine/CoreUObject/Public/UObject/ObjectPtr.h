/*
 * The member pointer here wraps one raw pointer and converts to and from it implicitly, so code
 * can mix the two forms. Comparison, hashing, casting and serialization all work on that single
 * address. The layout matters as much as the interface, because serialization treats the wrapper
 * as a plain object pointer.
 */
#pragma once

#include <type_traits>

#include "Serialization/Archive.h"
#include "Templates/Casts.h"
#include "Templates/TypeHash.h"

class UClass;
class UObject;

/** A strong object reference for use as a member. It has the size and speed of a raw pointer. */
template<typename T> struct TObjectPtr
{
	using ElementType = T;

	TObjectPtr() = default;
	constexpr TObjectPtr(TYPE_OF_NULLPTR) {}
	FORCEINLINE TObjectPtr(T* InObject)
		: Object(InObject)
	{}
	/* Only pointers that convert implicitly, such as derived to base, are accepted. Excluding U
	   equal to T leaves same-type copies to the implicit copy constructor. */
	template<typename U, std::enable_if_t<!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>, int> = 0>
	TObjectPtr(const TObjectPtr<U>& Other)
		: Object(Other.Get())
	{}
	template<typename U, std::enable_if_t<!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>, int> = 0>
	TObjectPtr(U* InObject)
		: Object(InObject)
	{}

	FORCEINLINE TObjectPtr& operator=(T* InObject)
	{
		Object = InObject;
		return *this;
	}
	FORCEINLINE TObjectPtr& operator=(TYPE_OF_NULLPTR)
	{
		Object = nullptr;
		return *this;
	}
	template<typename U, std::enable_if_t<!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>, int> = 0> TObjectPtr& operator=(const TObjectPtr<U>& Other)
	{
		Object = Other.Get();
		return *this;
	}

	FORCEINLINE T* Get() const { return Object; }
	FORCEINLINE T* operator->() const { return Object; }
	FORCEINLINE T& operator*() const { return *Object; }
	FORCEINLINE operator T*() const { return Object; }
	explicit operator UPTRINT() const { return reinterpret_cast<UPTRINT>(Object); }
	/* Going down to a derived class must be written out, and it is a static_cast without a runtime
	   check. The caller must already know the object's class; Cast is the form that tests it. */
	template<typename U, std::enable_if_t<!std::is_convertible_v<T*, U*> && std::is_base_of_v<T, U>, int> = 0> explicit operator U*() const
	{
		return static_cast<U*>(Object);
	}

	bool operator!() const { return !Object; }
	explicit operator bool() const { return Object != nullptr; }
	bool IsNull() const { return !Object; }

	friend bool operator==(const TObjectPtr& A, const TObjectPtr& B) { return A.Object == B.Object; }
	template<typename U> friend bool operator==(const TObjectPtr& A, const TObjectPtr<U>& B) { return (const void*)A.Get() == (const void*)B.Get(); }
	template<typename U> friend bool operator==(const TObjectPtr& A, U* B) { return A.Object == B; }
	friend bool operator==(const TObjectPtr& A, TYPE_OF_NULLPTR) { return !A.Object; }
	/* The constraint matches types by the presence of GetEvenIfUnreachable, which keeps raw
	   pointers out of this overload. The comparison itself uses Get, so a weak pointer whose Get
	   returns null equals a null TObjectPtr. */
	template<typename WeakType>
		requires requires(const WeakType& Weak) { Weak.GetEvenIfUnreachable(); }
	friend bool operator==(const TObjectPtr& A, const WeakType& B)
	{
		return (const void*)A.Object == (const void*)B.Get();
	}

	/* Hashes the address and not the object's contents, so changing the object leaves its place in
	   a map or set intact. */
	friend uint32 GetTypeHash(const TObjectPtr& Value) { return PointerHash(Value.Object); }

private:
	T* Object = nullptr;
};

/* Adding a member would stop the build here, before it could break the reinterpret_cast in
   operator<< below. */
static_assert(sizeof(TObjectPtr<UObject>) == sizeof(void*));

/** Lets maps and sets of TObjectPtr be searched with raw pointers, including pointers to const. */
template<typename T> struct TTypeTraits<TObjectPtr<T>>
{
	using ConstPointerType = const T*;
};
template<typename T> inline constexpr bool TIsSortedByTarget<TObjectPtr<T>> = true;

template<typename T> struct TIsTObjectPtr
{
	enum
	{
		Value = false
	};
};
template<typename T> struct TIsTObjectPtr<TObjectPtr<T>>
{
	enum
	{
		Value = true
	};
};

/** An untyped TObjectPtr, for archives. */
struct FObjectPtr
{
	UObject* Object = nullptr;

	UObject* Get() const { return Object; }
};

/* The archive receives a reference to the stored pointer itself, so a loading archive can write
   the result straight into the member. */
template<typename T> FArchive& operator<<(FArchive& Ar, TObjectPtr<T>& Value) { return Ar << reinterpret_cast<UObject*&>(Value); }

template<typename T> FORCEINLINE T* ToRawPtr(const TObjectPtr<T>& Ptr) { return Ptr.Get(); }
template<typename T> FORCEINLINE T* ToRawPtr(T* Ptr) { return Ptr; }

/* For an lvalue this returns a reference to the same array, without a copy, and its elements keep
   their type. */
template<typename ArrayType> FORCEINLINE decltype(auto) ObjectPtrDecay(ArrayType&& Array) { return Array; }
template<typename T> FORCEINLINE T* ObjectPtrDecay(const TObjectPtr<T>& Ptr) { return Ptr.Get(); }

template<typename To, typename From> FORCEINLINE To* Cast(const TObjectPtr<From>& Src) { return Cast<To>(Src.Get()); }
template<typename To, typename From> To* CastChecked(const TObjectPtr<From>& Src, ECastCheckedType::Type CheckType = ECastCheckedType::NullChecked)
{
	return CastChecked<To>(Src.Get(), CheckType);
}
